#include "tests/sync/crossing.h"

// Both users recall scenes whose faders take a while, and turn to the faders that are still on their way.
void Crossing::recallWithFades() {
    constexpr int scenes = 4, longest = 1500;
    const auto set = [this](int module, int parameter, int channel, int value) {
        const bool atConsole = below(2);
        users.take({atConsole,
                    QStringLiteral("%1 sets %2/%3/%4 to %5")
                        .arg(atConsole ? "console" : "editor")
                        .arg(module)
                        .arg(parameter)
                        .arg(channel)
                        .arg(value),
                    [=](Desk& d) {
                        if (!atConsole) return int(d.set(module, parameter, channel, value));
                        d.console.edit({module, parameter, channel}, value);
                        return 0;
                    }});
    };
    const auto moveFader = [&] { set(kInputFader, kFader, below(8), below(1024)); };
    const auto takeBack = [this](bool atConsole) {
        users.take({atConsole, QStringLiteral("%1 takes a recall back").arg(atConsole ? "console" : "editor"),
                    [=](Desk& d) {
                        if (!atConsole) return d.library(kSceneLibrary).RecallUndo(Change::All);
                        d.console.command("LibRclUd", "SCENE___", {0, 0});
                        return 0;
                    }});
    };

    for (int scene = 1; scene <= scenes; ++scene) {
        set(kSceneFadeTimeEnable, kFadeLevelOn, 0, below(4) > 0);
        set(kSceneFadeTimeEnable, kFadeTimeMaster, 0, below(longest));
        for (int channel = 0; channel < 8; ++channel)
            set(kInputFadeTime, kFadeLevelOn, channel, below(4) > 0);
        set(kSetupRecallSafeIn, kRecallSafeOn, below(8), below(2));
        for (int i = 0; i < 8; ++i) moveFader();
        letAllArrive();
        storeScene(below(2), scene);
    }
    letAllArrive();
    for (int i = 1 + below(12); i > 0; --i) {
        const int what = below(8);
        if (what < 4) recallScene(below(2), 1 + below(scenes));
        if (what == 4) moveFader();
        if (what == 5) takeBack(below(2));
        if (what == 6) storeScene(below(2), 1 + below(scenes));
        if (what == 7) workAtOnce(1);
        if (below(2)) letPass(below(400));
    }

    letAllArrive();
    letPass(20);
    // Nobody calls the mix the same before the last fader has arrived.
    const auto isSame = [this] { return desk.api->MAPI_online() & (Online::InStep | Online::MixAgrees); };
    eventually([&] { return isSame() || leftToUser(); }, 20'000);
    if (isSame() && nothingIsLost())
        desk.console.meanwhile([this] {
            if (desk.store.isFading()) faults += "The mix agrees, but a fader is still on its way";
        });
}
