#pragma once

#include "memapi/livemark.h"
#include "memapi/parameternamed.h"
#include "memapi/vocabulary.h"

// Which scene the master window is about: the console's current one, or another that the user has chosen
// since it was recalled or stored. The next recall or store ends that, whoever does it and of whichever
// scene. All this is asked of the memory each time, so it doesn't matter when the window hears of what.
//
// Scenes get other numbers meanwhile. The chosen one is followed, and given up when it is gone.
class SceneBrowser {
public:
    static constexpr int last = 300;
    static constexpr bool valid(int scene) { return scene >= 0 && scene <= last; }

    explicit SceneBrowser(IMemAPI* memory = nullptr)
        : memory(memory) {
        giveUp();
    }

    int shown() const { return browsing() ? meant.place().value_or(current()) : current(); }
    // The shown scene isn't the one that sounds.
    bool browsing() const { return away && mix.place() && meant.place(); }
    const Held& chosen() const { return meant; }
    // The scene shown isn't the chosen one, but has come there by itself. The user may not have noticed.
    bool isAnother() const { return movedTo() || meant.place() != shown(); }
    // Somebody has removed the scene that the user has chosen.
    bool isGone() const { return away && mix.place() && !meant.place(); }
    // Where the scene that sounds stands, while its number names another: -1 when it is gone.
    std::optional<int> movedTo() const {
        if (!memory || browsing()) return {};
        const MemLocker lock(*memory);
        const int place = placeOfSoundingScene(*memory, current());
        return place == current() ? std::nullopt : std::optional(place);
    }

    void step(int by) {
        const int from = valid(shown()) ? shown() : 0;
        mean((from + by + last + 1) % (last + 1));
    }
    void giveUp() { mean(current()); }

private:
    int current() const { return memory ? valueAt(*memory, "kBackupLibrary/kLibLast") : 0; }
    void mean(int scene) {
        away = scene != current();
        meant = held(scene);
        mix = held(kLiveMark);
    }
    Held held(int scene) const {
        return memory ? Held(*memory, Marks::ofEntries(kSceneLibrary), scene) : Held();
    }

    IMemAPI* memory;
    bool away = false;
    Held meant, mix; // and what sounded then
};
