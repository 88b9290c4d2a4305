/*
 * Loads the selected-channel add-on with its memory tied to fake preferences, and gives tests
 * short ways to clear the output patches and to select a channel on the console. The free
 * functions find parts of an opened window by object name and read which channel it shows, which
 * may lag behind the selection.
 */
#pragma once

#include "memapi/patchindex.h"
#include "tests/addons/loadedaddon.h"
#include "tests/link/fixture.h"

// The selected-channel plug-in with a memory and preferences.
class Desk : public LoadedAddOn {
public:
    enum Entry { MainView = 1, AdditionalView };
    static constexpr char selection[] = "kBackupKeySelect/kKeySelectSelCh";

    Desk()
        : LoadedAddOn("talvo2_selectedChannel_addon") {
        preferences.values = {{0, 0}, {5, 0}, {13, 1}};
        memory().MAPI_associate(nullptr, &preferences, 0, nullptr);
    }

    // A new console has its outputs patched.
    void unpatchOutputs() {
        for (int n = 0; n < 16; ++n) {
            set("kPatchOutOmniOutSrc/kOmniOut", n, 0);
            for (int slot = 0; slot < 3; ++slot) set(patches::slotOutputs.first.next(n), slot, 0);
        }
    }
    void select(int channel) { set(selection, 0, channel); }

    FakePreferences preferences{1};
};

template <class Widget = QWidget> Widget& in(const std::unique_ptr<QWidget>& window, const char* object) {
    return partOf<Widget>(*window, object);
}
// Asks isHidden rather than isVisible, because no child counts as visible while its window has not
// been shown.
inline bool shows(const std::unique_ptr<QWidget>& window, const char* object) {
    return !in(window, object).isHidden();
}
inline int channelOf(const std::unique_ptr<QWidget>& window) { return window->property("channel").toInt(); }
