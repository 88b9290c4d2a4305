/*
 * Moves faders gradually from the old mix to a recalled one. recall notes the levels, lets the act
 * set new ones, puts the faders back and plans their travels; each call of travel then writes
 * where they stand by the clock. Nothing moves between calls. A travel's `now` has to equal the
 * level in the memory, or stopMoved drops it.
 */
#include "tests/console/desk/fades.h"

#include "console/SourceFiles/rules/values.h"
#include "memapi/channelkinds.h"

std::map<wire::Address, int> Fades::levels() const {
    std::map<wire::Address, int> all;
    for (const ChannelKind kind : {kInputs, kMixes, kMatrices, kStereoOuts, kDCAs})
        for (int i = 0; i < channelsOf(kind).count; ++i) {
            const wire::Address a{modules::fader[kind], kFader, i};
            all[a] = level(a);
        }
    return all;
}

void Fades::setLevel(const wire::Address& a, int level) {
    ClientScope client(memory);
    client->suppressEditFlag = true; // nobody has edited the scene
    memory.SetValueOf(a.element, a.channel, a.parameter, level, Change::None);
}

bool Fades::fades(const wire::Address& fader) const {
    const Module times = modules::fadeTime[*modules::fader.kindOf(fader.element)];
    return memory[kSceneFadeTimeEnable].GetValue(0, kFadeLevelOn) &&
           memory[times].GetValue(fader.channel, kFadeLevelOn);
}

void Fades::setUnit(std::chrono::microseconds newUnit) {
    unit = newUnit;
    // An end at the clock's epoch is long past, so the next travel() takes these faders to their
    // goals. They don't move here.
    if (!unit.count())
        for (auto& [fader, travel] : travels) travel.end = {};
}

// The places that faders are on their way to count as the mix that is replaced. A fader that the recall
// leaves alone, because it is safe, travels on.
int Fades::recall(const std::function<int()>& act) {
    if (!unit.count()) return act();
    // Brings the levels up to this moment before they are noted.
    travel();
    const auto sounding = levels();
    for (const auto& [fader, travel] : travels) setLevel(fader, travel.to);
    const int result = act();
    const auto now = Clock::now();
    for (const auto& [fader, before] : sounding) {
        const int to = level(fader);
        // Still bound for the same goal: its old times stay, and only the level written for the
        // act is taken back.
        if (const auto old = travels.find(fader); old != travels.end() && old->second.to == to) {
            setLevel(fader, before);
            continue;
        }
        travels.erase(fader);
        if (to == before || !fades(fader)) continue;
        const CElement& times = memory[modules::fadeTime[*modules::fader.kindOf(fader.element)]];
        const auto start = now + times.GetValue(fader.channel, kFadeStartOffset) * unit;
        // With a unit of 100 ms, an offset of 5 and a time of 20, it leaves after 0.5 s and
        // arrives after 2.5 s.
        travels[fader] = {before, to, start, start + times.GetValue(fader.channel, kFadeTime) * unit, before};
        setLevel(fader, before);
    }
    return result;
}

std::vector<wire::Address> Fades::travel() {
    const auto now = Clock::now();
    std::vector<wire::Address> moved;
    for (auto each = travels.begin(); each != travels.end();) {
        auto& [fader, way] = *each;
        // The end is tested first, so a travel of no length never divides by zero.
        const double part = now >= way.end ? 1
                            : now <= way.start
                                ? 0
                                : std::chrono::duration<double>(now - way.start) / (way.end - way.start);
        // A quarter of the way from 600 to 1000 gives 700.
        const int level = way.from + int(part * (way.to - way.from));
        if (std::exchange(way.now, level) != level) {
            setLevel(fader, level);
            moved.push_back(fader);
        }
        each = now >= way.end ? travels.erase(each) : std::next(each);
    }
    return moved;
}

void Fades::stopMoved() {
    std::erase_if(travels, [this](const auto& each) { return level(each.first) != each.second.now; });
}
