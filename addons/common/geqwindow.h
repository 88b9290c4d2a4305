#pragma once

#include "addons/common/geqform.h"
#include "addons/common/geqlink.h"
#include "addons/common/rackwindow.h"

class CFader;
class RackPatchBinding;

// The editor of the graphic equalizer in a rack. Without a lock it follows the one that is selected on the
// console.
class GeqWindow : public RackWindow {
public:
    GeqWindow(AddOn& addOn, const geq::Panel& panel, bool locked);

    // The entries of a plug-in: a locked window for each rack, one that follows, and the link dialog.
    template <const geq::Panel& panel> static std::vector<AddOnEntry> entries() {
        constexpr auto links = panel.sides.size() == 1 ? GeqLinkDialog::Racks : GeqLinkDialog::Sides;
        std::vector<AddOnEntry> all = rackEntries<GeqWindow, &panel>({.caption = "GEQ Editor - %1"});
        all.push_back({.caption = "GEQ LINKING",
                       .flags = TEditorMenuEntry::SingleWindow | TEditorMenuEntry::NoWorkspaceWindow |
                                TEditorMenuEntry::HandToCaller,
                       .open = opened<GeqLinkDialog, links>});
        return all;
    }

protected:
    void memoryAttached(IMemAPI& api) override;
    forms::View look(FollowedValues& values) override;
    void refresh() override;
    void showChannel() override;
    int selectedSide() const override;

private:
    void askFlat(const geq::Side& side);
    void askLink();

    const geq::Panel& panel;
    std::vector<RackPatchBinding*> patches;
    std::vector<std::pair<CFader*, bool>> faders; // and whether they have an effect
    std::vector<int> mounted;                     // what a question is about
};
