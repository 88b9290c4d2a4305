#pragma once

#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/hooks.h"

#include <algorithm>

// The address of a value, in the order of CElement: v.get({kMixFader, bus}), v.get({kSetupCue, 0, kCueLast}).
struct At {
    Module module;
    int index = 0;
    int parameter = 0;
};

// The memory as rules read and write it, all writes carrying the same change kinds.
//
// set() is for dependent values: it runs no further rules. setWithRules() is a change of its own, which other
// values may follow in turn. Which of the two a rule uses is part of the rule.
class Values {
public:
    Values(CMixerMemory& memory, ChangeKinds kinds)
        : memory(memory)
        , kinds(kinds) {}

    CMixerMemory& memory;
    const ChangeKinds kinds;

    CElement& element(Module module) const { return memory[module]; }
    int count(Module module) const { return element(module).instances(); }
    int parameters(Module module) const { return element(module).parameters(); }

    std::int32_t get(At at) const { return element(at.module).GetRawValue(at.index, at.parameter); }
    bool isOn(At at) const { return get(at) != 0; }
    bool anyOn(Module module) const;

    // True when the stored value was a different one.
    bool set(At at, std::int32_t value) const {
        return memory.SetValueOf(at.module, at.index, at.parameter, value, kinds) == Mem::Done;
    }
    bool copy(At from, At to) const { return set(to, get(from)); }
    void setAll(Module module, int parameter, std::int32_t value) const;
    // The whole contents of a module; both have the same parameters and instances.
    void copyModule(Module from, Module to) const;
    // The nearest value that is in range.
    std::int32_t limited(At at, std::int32_t value) const {
        const CElement& values = element(at.module);
        return std::clamp(value, values.GetMinValue(at.parameter, at.index),
                          values.GetMaxValue(at.parameter, at.index));
    }
    void setToDefault(At at) const { set(at, element(at.module).GetInstanceDefault(at.index, at.parameter)); }
    void setToTypeDefaults(Module module, int index) const;

    int setWithRules(At at, std::int32_t value, Origin origin = kFromRule) const {
        return element(at.module).SetValueInternal(at.index, at.parameter, value, kinds, origin);
    }
    // Lets everything follow a change that the caller then makes itself; returns the value to store.
    std::int32_t runRules(At at, std::int32_t value) const {
        return element(at.module).RunRelatedProcedure(at.index, at.parameter, value, kinds);
    }

    void mark(At at) const { mark(at, kinds); }
    void mark(At at, ChangeKinds which) const {
        element(at.module).MarkChanged(at.index, at.parameter, which);
    }
};

// A change under way, seen by the rule that lets other values follow it.
class Rule : public Values {
public:
    explicit Rule(const RuleContext& context)
        : Values(context.memory, context.kinds)
        , change(context.record) {}
    Rule(const Values& values, ParamRecord& change)
        : Values(values)
        , change(change) {}

    ParamRecord& change;

    Module module() const { return static_cast<Module>(change.module); }
    At changed() const { return {module(), change.instance, change.parameter}; }
    At sibling(int index) const { return {module(), index, change.parameter}; } // the same value elsewhere
    std::int32_t old() const { return get(changed()); }
    // For rules that need the new value in place; otherwise it is stored after the rule.
    void store() const { set(changed(), change.value); }

    // Nothing is stored, and the change comes to an end.
    void decline() { isDeclined = true; }
    bool declined() const { return isDeclined; }
    // A command rather than a value: it goes out to the console, but for one that is only tried out.
    void markCommand() const {
        if (kinds != Change::None) mark(changed(), Change::Observers | Change::Console);
    }
    // Sends the command, and stores nothing.
    void sendCommand() {
        markCommand();
        decline();
    }

private:
    bool isDeclined = false;
};
