#pragma once

#include "addons/common/channelplate.h"
#include "addons/common/editorwindow.h"
#include "addons/selectedChannel/form.h"
#include "addons/selectedChannel/view.h"
#include "memapi/simplenotifier.h"

class CPopup;
class CSearchablePopup;

// One channel of the console with everything that belongs to it. The main view follows the console's selected
// channel, and selects there what is chosen here; a locked view keeps a channel of its own.
//
// Values are the controls' own affair. How the window is arranged and what its controls are bound to follows
// from the state of the channel alone: see derive().
class selectedChannel : public EditorWindow {
    Q_OBJECT
    Q_PROPERTY(int channel READ channel WRITE setchannel)

public:
    selectedChannel(AddOn& addOn, bool locked);

    Result getPrivateData(QVariant* data) override;
    Result setPrivateData(const QVariant& data) override;

public Q_SLOTS:
    void setchannel(int channel);

Q_SIGNALS:
    // Open questions about patches are about the channel that was shown before.
    void closePatchConfirmDialog();

protected:
    void memoryAttached(IMemAPI& api) override;
    forms::View look(FollowedValues& values) override;
    void refresh() override;
    void showChannel() override;

private:
    void joinControls();
    void addLibraryButtons();
    void addPatches(IMemAPI& api);
    void followSelection(int channel);
    void step(int by);
    void recallDynamics(int type, int processor);

    const bool locked;
    ChannelPlate plate;
    std::vector<CSearchablePopup*> patches;
    CSimpleNotifier selection; // the console's
};
