#pragma once

#include "tests/sync/desk.h"
#include "tests/undo/plainhistory.h"
#include "tests/undo/random.h"

// The console's user, who works near a setting that was just changed here. Each act returns its description.
class Colleague {
public:
    Colleague(Desk& desk, Random& random)
        : desk(desk)
        , random(random) {}

    std::string act(const ParamAddress& changed) {
        constexpr std::string (Colleague::*deeds[])(ParamAddress) = {&Colleague::set,
                                                                     &Colleague::setAnotherChannel,
                                                                     &Colleague::setNextParameter,
                                                                     &Colleague::setLinked,
                                                                     &Colleague::setPaired,
                                                                     &Colleague::setType,
                                                                     &Colleague::mix,
                                                                     &Colleague::move};
        return "the colleague " + (this->*anyOf(random, deeds))(changed);
    }

private:
    const CElement& elementOf(int module) {
        const MemLocker lock(*desk.api);
        return desk.api->image()[module];
    }
    std::string set(ParamAddress at) {
        const CElement& element = elementOf(at.module);
        const int value = between(random, element.GetMinValue(at.parameter, at.instance),
                                  element.GetMaxValue(at.parameter, at.instance));
        desk.console.edit({at.module, at.parameter, at.instance}, value);
        return "sets " + nameOf(at) + " to " + std::to_string(value);
    }
    std::string setAnotherChannel(ParamAddress at) {
        at.instance = std::uint16_t(below(random, ElementDesc[at.module].instances));
        return set(at);
    }
    std::string setNextParameter(ParamAddress at) {
        const int next = at.parameter + 1;
        if (next < int(ElementDesc[at.module].parameters.size()) && isSetting(at.module, next))
            at.parameter = std::uint16_t(next);
        return set(at);
    }
    std::string setPaired(ParamAddress at) {
        if ((at.instance ^ 1) < ElementDesc[at.module].instances) at.instance ^= 1;
        return set(at);
    }
    std::string setLinked(ParamAddress at) {
        const CElement& groups = elementOf(kGroupID_Input);
        const auto groupOf = [&](int input) { return groups.GetRawValue(input, kGroupID); };
        if (ElementDesc[at.module].instances != groups.instances()) return set(at);
        std::vector<int> partners;
        for (int input = 0; input < groups.instances(); ++input)
            if (input != at.instance && groupOf(input) == groupOf(at.instance)) partners.push_back(input);
        if (!partners.empty()) at.instance = std::uint16_t(anyOf(random, partners));
        return set(at);
    }
    std::string setType(ParamAddress at) { return set(typeBehind(at).value_or(at)); }
    std::string mix(ParamAddress at) {
        const int kind = kChannelsOfModule[at.module];
        if (kind < kInputs || kind > kStereoOuts) return set(at);
        const ByKind& what = below(random, 2) ? modules::on : modules::fader;
        return set(paramAddress(what[ChannelKind(kind)], 0, at.instance));
    }
    std::string move(ParamAddress at) {
        const int kind = kChannelsOfModule[at.module];
        if (kind < kInputs || kind > kMatrices) return set(at);
        constexpr int counts[] = {kFirstStereoInput, 16, 8};
        const int from = at.instance % counts[kind], to = below(random, counts[kind]);
        for (const auto& [start, end] : {std::pair(from, to), std::pair(to, from)})
            desk.console.command("ChCPMvCl", "CHMOVE__", {kind, start, end, 0});
        return "moves channel " + std::to_string(from) + " of kind " + std::to_string(kind) + " to " +
               std::to_string(to) + " and back";
    }

    Desk& desk;
    Random& random;
};
