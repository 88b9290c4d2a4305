#pragma once

#include <optional>

// Which scene the master window is about: the console's current one, or another that the user looks at before
// a recall or store. Only the latter makes it another; the console and its changes always win.
class SceneBrowser {
public:
    static constexpr int last = 300;
    static constexpr bool valid(int scene) { return scene >= 0 && scene <= last; }

    int shown() const { return browsed ? *browsed : now; }
    int current() const { return now; }
    // The shown scene isn't the one that sounds.
    bool browsing() const { return browsed.has_value(); }

    void step(int by) {
        const int from = valid(shown()) ? shown() : 0;
        browse((from + by + last + 1) % (last + 1));
    }
    void giveUp() { browsed.reset(); }
    // The console has recalled or stored a scene.
    void setCurrent(int scene) {
        now = scene;
        browsed.reset();
    }

private:
    void browse(int scene) {
        if (scene == now)
            browsed.reset();
        else
            browsed = scene;
    }

    int now = 0;
    std::optional<int> browsed;
};
