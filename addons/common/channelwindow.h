#pragma once

#include "addons/common/channelplate.h"
#include "addons/common/editorwindow.h"
#include "memapi/simplenotifier.h"

// A window with a channel's plate, between keys for the channels beside it. It follows the console's selected
// channel, and selects there what is chosen here; a locked one keeps a channel of its own.
class ChannelWindow : public EditorWindow {
    Q_OBJECT

public Q_SLOTS:
    // The user's choice; channels that the console lacks are ignored.
    void setchannel(int channel);

protected:
    struct Names {
        const char *icon, *label, *previous, *next;
    };
    ChannelWindow(AddOn& addOn, const forms::Form& form, const Names& names, bool locked = false);

    void memoryAttached(IMemAPI& api) override;
    void refresh() override;
    void showChannel() override { plate.show(*memory(), channel()); }

    const bool locked;

private:
    ChannelPlate plate;
    CSimpleNotifier selection; // the console's
};
