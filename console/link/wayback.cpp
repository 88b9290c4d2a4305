#include "console/link/wayback.h"

#include "console/link/mixsettings.h"
#include "console/SourceFiles/mem_operation.h"
#include "console/SourceFiles/rules/channelcopypaste.h"
#include "console/SourceFiles/rules/mirrors.h"

#include <algorithm>
#include <set>

namespace {

// The value that takes a channel out of both the present link and the wanted one; nothing for settings that
// don't link channels.
std::optional<int> unlinked(const ParamValue& wanted, int present) {
    const int module = wanted.at.module;
    if (module == kGroupSelectorMask) {
        const int apart = present & wanted.value;
        if (wanted.at.parameter == kSelectorMask) return apart;
        // The sends to a bus follow as long as the one beside it is linked.
        return apart & ~int(LinkMasks::besides(unsigned(present ^ wanted.value)));
    }
    if (module == kGroupID_Input || modules::dynamicsLink.kindOf(module) || modules::eqLink.kindOf(module))
        return 0;
    return {};
}

class Trial {
public:
    Trial(CMixerMemory& memory, const std::vector<ParamValue>& wanted,
          const std::function<void(const ParamValue&)>& set)
        : memory(memory)
        , set(set) {
        for (const ParamValue& each : wanted) targets.push_back({each, targets.size()});
    }

    // The wanted values that keep others, or themselves, from getting where they belong.
    std::set<std::size_t> run() {
        const MemoryOperation undoneAtTheEnd(memory);
        const auto isLink = [this](const Target& target) { return unlinked(target.to, 0).has_value(); };
        const auto isNoLink = [&](const Target& target) { return !isLink(target); };
        // Links end first and begin last: in between, no partner follows.
        for (std::size_t i = 0; i < targets.size(); ++i)
            if (const auto apart = unlinked(targets[i].to, present(i)); apart && !isThere(i))
                bring(i, *apart);
        settle(isNoLink);
        for (std::size_t i = 0; i < targets.size(); ++i)
            if (isLink(targets[i])) bring(i, targets[i].to.value);
        // A channel that joins a group may have taken something over.
        settle(isNoLink);

        std::set<std::size_t> guilty;
        for (std::size_t i = 0; i < targets.size(); ++i)
            if (!isThere(i)) guilty.insert(rootOf(i));
        return guilty;
    }

    std::vector<ParamValue> order;

private:
    struct Target {
        ParamValue to;
        std::size_t movedBy; // the target whose coming back has moved this one away; itself if none has
    };

    int present(std::size_t i) const { return rawValue(memory, targets[i].to.at); }
    bool isThere(std::size_t i) const { return isAt(i, targets[i].to.value); }
    bool isAt(std::size_t i, int value) const {
        return present(i) == value || isReadFromFirstBus(memory, targets[i].to.at);
    }
    std::size_t rootOf(std::size_t i) const {
        while (targets[i].movedBy != i) i = targets[i].movedBy;
        return i;
    }

    // Goes round several times, as a value may follow from another that comes after it.
    void settle(const auto& which) {
        constexpr int rounds = 3;
        for (int round = 0; round < rounds; ++round)
            for (std::size_t i = 0; i < targets.size(); ++i)
                if (which(targets[i])) bring(i, targets[i].to.value);
    }

    void bring(std::size_t i, int value) {
        const ParamAddress at = targets[i].to.at;
        if (isAt(i, value)) return;
        order.push_back({at, value});
        for (const ParamValue& old : overwrittenBy(memory, [&] { set({at, value}); })) {
            if (old.at == at || !isSetting(old.at)) continue;
            const auto known =
                std::ranges::find(targets, old.at, [](const Target& each) { return each.to.at; });
            if (known == targets.end()) {
                targets.push_back({old, i});
            } else if (const auto moved = std::size_t(known - targets.begin());
                       known->movedBy == moved && old == known->to && rootOf(i) != moved) {
                known->movedBy = i;
            }
        }
    }

    CMixerMemory& memory;
    const std::function<void(const ParamValue&)>& set;
    std::vector<Target> targets; // first what is wanted, then what has moved on the way
};

} // namespace

WayBack findWayBack(CMixerMemory& memory, std::vector<ParamValue> wanted,
                    const std::function<void(const ParamValue&)>& set) {
    // The patches of inserts come after the equalizers' sources. They switch inserts on, each by itself,
    // while a switch takes its partner along: so the switches come last.
    std::ranges::stable_sort(wanted, {}, [](const ParamValue& each) {
        return patchOfInsert(each.at) ? 2 : modules::insertPatch.kindOf(each.at.module) ? 1 : 0;
    });
    WayBack way;
    for (;;) {
        Trial trial(memory, wanted, set);
        const std::set<std::size_t> guilty = trial.run();
        if (guilty.empty()) {
            way.order = std::move(trial.order);
            return way;
        }
        for (const std::size_t i : guilty) way.left.push_back(wanted[i]);
        std::erase_if(wanted, [&](const ParamValue& each) {
            const auto stays = [&](const ParamAddress& at) {
                return std::ranges::count(way.left, at, &ParamValue::at) > 0;
            };
            const auto type = rulingType(each.at), patch = patchOfInsert(each.at);
            return stays(each.at) || (type && stays(*type)) || (patch && stays(*patch));
        });
    }
}
