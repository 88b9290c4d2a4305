#pragma once

#include "console/SourceFiles/mem_mixer.h"
#include "tests/console/wire.h"

#include <chrono>
#include <functional>
#include <map>
#include <vector>

// The faders of a console that travel for a while after a scene was recalled. The memory holds them where
// they stand by now.
class Fades {
public:
    using Clock = std::chrono::steady_clock;

    explicit Fades(CMixerMemory& memory)
        : memory(memory) {}

    // What one step of the scenes' fade times takes. With 0, faders jump, and those under way arrive.
    void setUnit(std::chrono::microseconds newUnit);
    // The act recalls a scene or takes that back. The answer is its own.
    int recall(const std::function<int()>& act);
    // Moves them on; returns those that stand elsewhere now.
    std::vector<wire::Address> travel();
    bool underWay() const { return !travels.empty(); }
    // A fader that is set stops.
    void touched(const wire::Address& a) { travels.erase(a); }
    // So does whatever has moved one behind our back.
    void stopMoved();

private:
    struct Travel {
        int from, to;
        Clock::time_point start, end;
        int now;
    };
    std::map<wire::Address, int> levels() const;
    int level(const wire::Address& a) const { return memory[a.element].GetValue(a.channel, a.parameter); }
    void setLevel(const wire::Address& a, int level);
    bool fades(const wire::Address& fader) const;

    CMixerMemory& memory;
    std::chrono::microseconds unit{0};
    std::map<wire::Address, Travel> travels;
};
