#pragma once

#include "addons/common/rackwindow.h"

#include <QPointer>

namespace rackmodule {

// One rack of the console with the editor of what is mounted there, which is the window of another plug-in.
// A locked window keeps to its rack; the other one shows what is selected on the console, and selects there
// what the user chooses here.
class Window : public RackWindow {
public:
    Window(AddOn& addOn, bool locked);

    // The user's choice.
    void setChannel(int rack) override;
    void entryChosen(int entry) override;

protected:
    int selectedSide() const override;
    forms::View look(FollowedValues& values) override;

private:
    void selectOnConsole(int rack);
    void showEditor();

    int entry = 9; // of the editors inside
    int mounted = 0;
    // Made when first needed, by what they edit; only one is shown.
    std::array<QPointer<QWidget>, 4> editors;
    CoalescedCall showEditorSoon{this, [this] { showEditor(); }};
};

} // namespace rackmodule
