#pragma once

#include "addons/common/editorface.h"
#include "addons/common/followedvalues.h"
#include "addons/selectedChannel/form.h"
#include "addons/selectedChannel/view.h"
#include "memapi/simplenotifier.h"
#include "platform/appserver.h"

class CPopup;
class CSearchablePopup;

// One channel of the console with everything that belongs to it. The main view follows the console's selected
// channel, and selects there what is chosen here; a locked view keeps a channel of its own.
//
// Values are the controls' own affair. How the window is arranged and what its controls are bound to follows
// from the state of the channel alone: see derive(). The window reads that state again when a part of it has
// changed, at most once per turn of the event loop.
class selectedChannel : public forms::Panel, public EditorFace {
    Q_OBJECT
    Q_PROPERTY(int channel READ channel WRITE setchannel)

public:
    selectedChannel(AddOn& addOn, bool locked);

    int channel() const { return current; }

    Result getPrivateData(QVariant* data) override;
    Result setPrivateData(const QVariant& data) override;

public Q_SLOTS:
    void setchannel(int channel);

Q_SIGNALS:
    // Open questions about patches are about the channel that was shown before.
    void closePatchConfirmDialog();

protected:
    void memoryAttached(IMemAPI& api) override;

private:
    void joinControls();
    void addLibraryButtons();
    void addPatches(IMemAPI& api);
    void follow(int channel);
    void step(int by);

    void refresh();
    void showChannel();
    void showIcon();
    void apply(const selected::View& view, bool moved);
    void bindControls(const selected::View& view, bool moved);
    void applyChoices(CPopup& popup, const selected::Choices& choices, bool first);
    void recallDynamics(int type, int processor);

    const bool locked;
    const forms::Ui ui;
    int current = 0;
    int shownChannel = -1;
    selected::View shownView;
    bool arranging = false; // what popups report now is not the user's choice

    std::vector<CSearchablePopup*> patches;
    CSimpleNotifier selection; // the console's
    FollowedValues values{[this] { arrange.request(); }};
    CoalescedCall arrange{this, [this] { refresh(); }};
};
