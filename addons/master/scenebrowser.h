#pragma once

#include "memapi/marks.h"
#include "memapi/vocabulary.h"

// Which scene the master window is about: the console's current one, or another that the user looks at before
// a recall or store. Only the latter makes it another; the console and its changes always win.
//
// Scenes get other numbers meanwhile. The one that the user looks at is followed, and given up when it is
// gone.
class SceneBrowser {
public:
    static constexpr int last = 300;
    static constexpr bool valid(int scene) { return scene >= 0 && scene <= last; }

    explicit SceneBrowser(IMemAPI* memory = nullptr)
        : memory(memory) {}

    int shown() const { return away ? meant.place().value_or(now) : now; }
    // The shown scene isn't the one that sounds.
    bool browsing() const { return away && meant.place(); }
    const Held& chosen() const { return meant; }
    // What is shown isn't the chosen one, but has come there by itself. The user may not have noticed.
    bool isAnother() const { return meant.place() != shown(); }

    void step(int by) {
        const int from = valid(shown()) ? shown() : 0;
        mean((from + by + last + 1) % (last + 1));
    }
    void giveUp() { mean(now); }
    // The console has recalled or stored a scene.
    void setCurrent(int scene) { mean(now = scene); }

private:
    void mean(int scene) {
        away = scene != now;
        meant = memory ? Held(*memory, Marks::ofEntries(kSceneLibrary), scene) : Held();
    }

    IMemAPI* memory;
    int now = 0;
    bool away = false;
    Held meant;
};
