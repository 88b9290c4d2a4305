#pragma once

#include "addons/common/rackpatch.h"
#include "addons/common/rackwindow.h"
#include "addons/effect/taptempo.h"
#include "addons/effect/view.h"
#include "memapi/simplenotifier.h"

#include <QElapsedTimer>
#include <QPointer>

// Edits one of the console's effect units. A locked window keeps to the unit that it was given, the other
// goes where the console's selection goes.
class EffectEditor : public RackWindow {
public:
    EffectEditor(AddOn& addOn, bool locked);

    void setChannel(int unit) override; // others than 0 to 3 are ignored
    void entryChosen(int entry) override;

protected:
    void memoryAttached(IMemAPI& api) override;
    forms::View look(FollowedValues& values) override;
    void refresh() override;
    int selectedSide() const override; // by its unit

private:
    void joinControls();
    bool hasUnit() const { return boundMemory() != nullptr; }
    void bindRack();
    void chooseType(int program);
    void choosePage(bool second);
    void tap();
    void showProgress(int position);

    // The editor that the loaded type has of its own.
    struct PageId {
        QUuid classId;
        int entry = 0;
        bool operator==(const PageId&) const = default;
    };
    void openPage();
    bool hasPage() const { return page && wantedPage == openedPage; }

    int kind; // the number of its entry, by which pages know whose they are
    effects::EffectState state{.unit = -1};
    std::vector<int> patchState; // what makes an open question meaningless when it changes
    std::vector<RackPatchBinding*> patches;
    CSimpleNotifier roomSize{this}, progress{this}; // bound with the window
    TapTempo tempo;
    QElapsedTimer sinceTap;

    PageId wantedPage, openedPage;
    QPointer<QWidget> page;
    CoalescedCall openPageSoon{this, [this] { openPage(); }};
};
