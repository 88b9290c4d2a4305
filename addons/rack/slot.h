#pragma once

#include "addons/common/editorwindow.h"
#include "addons/rack/miniature.h"
#include "memapi/vocabulary.h"

class CPopup;
class RackPatchBinding;
class TNameObserver;

namespace rack {

// What each of the console's eight racks holds, with its switches, levels and patches. A double click on the
// module opens its editor: the one that follows the console, or with Ctrl one that keeps to this rack.
class Slot : public EditorWindow {
public:
    Slot(AddOn& addOn, int rack);

protected:
    void memoryAttached(IMemAPI& api) override;
    forms::View look(FollowedValues& values) override;
    void refresh() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void openEditor(bool locked);
    void leaveEffect();

    RackType module = kEmptyRack;
    std::vector<std::pair<QWidget*, std::vector<CPopup*>>> boxes; // with the popups from the top
    std::vector<QWidget*> modules;
    std::vector<RackPatchBinding*> patches;
    std::vector<Miniature::Side> singleSide{{13, 34}}, bothSides{{5, 20}, {32, 20}};
    Miniature* const single;
    Miniature* const both;
    TNameObserver* title = nullptr;
};

// The effect unit to select for a moment, so that the selection of this one is a change again.
int otherEffect(int unit, const std::array<bool, 4>& mounted);

QWidget* openedSlots(AddOn& addOn, Result&);

} // namespace rack
