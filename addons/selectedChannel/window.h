#pragma once

#include "addons/common/channelwindow.h"
#include "addons/selectedChannel/form.h"
#include "addons/selectedChannel/view.h"

class CSearchablePopup;

// One channel of the console with everything that belongs to it. The main view follows the console's selected
// channel; a locked view keeps a channel of its own.
//
// Values are the controls' own affair. How the window is arranged and what its controls are bound to follows
// from the state of the channel alone: see derive().
class selectedChannel : public ChannelWindow {
    Q_OBJECT
    Q_PROPERTY(int channel READ channel WRITE setchannel)

public:
    selectedChannel(AddOn& addOn, bool locked);

    Result getPrivateData(QVariant* data) override;
    Result setPrivateData(const QVariant& data) override;

protected:
    void memoryAttached(IMemAPI& api) override;
    forms::View look(FollowedValues& values) override;
    void refresh() override;

private:
    void joinControls();
    void addLibraryButtons();
    void addPatches(IMemAPI& api);
    void recallDynamics(int type, int processor);

    std::vector<CSearchablePopup*> patches;
};
