#include "console/SourceFiles/effects/effectparameters.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/dynamicspresets.h"
#include "console/SourceFiles/rules/lookup.h"
#include "console/SourceFiles/rules/shorttext.h"
#include "memapi/vocabulary.h"
#include "schema/hooks.h"

namespace {

std::int32_t sibling(const RuleContext& context, int parameter) {
    return context.memory[context.record.module].GetRawValue(context.record.instance, parameter);
}

std::int32_t minimum(const RuleContext& context) {
    const ParamRecord& of = context.record;
    return context.memory[of.module].GetMinValue(of.parameter, of.instance);
}

// -- presets --

// What the parameters from kDynaAttack on begin with in each type, unless a preset says it.
constexpr std::int32_t kPlainDynamics[][8] = {
    // attack, range, hold, decay or release, ratio, gain, knee or width, threshold
    {0, -56, 116, 71, 6, 0, 2, -260},   // gate: 10 ms and 300 ms
    {30, -20, 189, 93, 6, 0, 2, -260},  // ducking: 500 ms and 1 s
    {30, -56, 116, 64, 6, 0, 2, -100},  // compressor: 200 ms
    {1, -56, 116, 52, 6, 0, 2, -260},   // expander: 100 ms
    {1, -56, 116, 64, 6, 180, 5, -100}, // compander, hard: 0 dB is the most, 6 dB wide
    {30, -56, 116, 64, 6, 180, 5, -100}, {1, -56, 116, 96, 6, 0, 2, -100}, // de-esser: from 4 kHz on
};

std::int32_t dynamics(const RuleContext& context) {
    const ParamRecord& of = context.record;
    if (of.parameter < kDynaAttack) return of.value;
    return presetOfDynamics(context.memory, sibling(context, kDynaType), of.module, of.parameter)
        .value_or(of.value);
}

// Of the unit's effect type, as its preset has them.
std::int32_t effectParameter(const RuleContext& context) {
    return effectParameterDefault(sibling(context, kEffectType), context.record.parameter - kEffectParam1);
}
std::int32_t effectTitle(const RuleContext& context) {
    const EffectType* type = effectType(sibling(context, kEffectType));
    if (!type) return context.record.value;
    return textWord(std::string_view(type->name, 16).substr(4 * context.record.parameter, 4));
}

// -- values by instance --

std::int32_t typeOfUnit(const RuleContext& context) {
    constexpr int types[] = {0, 1, 3, 7};
    return lookUp(types, context.record.instance);
}

std::int32_t rackType(const RuleContext& context) {
    return context.record.instance < kFirstEffectRack ? kGEQ31 : kInternalEffect;
}

template <int count, int first, int others> std::int32_t firstOnes(const RuleContext& context) {
    return context.record.instance < count ? first : others;
}

template <Module busTypes> std::int32_t sendSwitch(const RuleContext& context) {
    const int bus = busOfSend(context.record.parameter);
    return context.memory[busTypes].GetRawValue(bus, kBusType) == kFixedLevelBus ? 0 : context.record.value;
}

// -- names: the first word, the second is empty --

constexpr int kEffectReturns = 12; // the mixes from here on feed effects

constexpr std::int32_t nameOfInput(int input) {
    return isStereoInput(input) ? sideName("Rt", input - kFirstStereoInput) : numberedName("ch", input + 1);
}
constexpr std::int32_t nameOfMix(int mix) {
    return mix < kEffectReturns ? numberedName("MX", mix + 1) : numberedName("Fx", mix - kEffectReturns + 1);
}
constexpr std::int32_t nameOfMatrix(int matrix) { return numberedName("MT", matrix + 1); }
constexpr std::int32_t nameOfStereoOut(int output) {
    constexpr std::int32_t names[] = {textWord("ST L"), textWord("ST R"), textWord("MONO")};
    return lookUp(names, output);
}

template <std::int32_t (*nameOf)(int)> std::int32_t name(const RuleContext& context) {
    return context.record.parameter == kNameShort1 ? nameOf(context.record.instance) : 0;
}

} // namespace

constexpr DefaultHook DefaultHookTable[] = {DEFAULTS_HOOKS};

std::optional<std::int32_t> presetOfDynamics(const CMixerMemory& memory, int type, int module,
                                             int parameter) {
    const ParamAddress address = paramAddress(module, parameter, 0);
    if (const CLibraryBase* library = memory.library(kDynamicsLibrary))
        if (const auto preset = library->GetEntryField(lookUp(kPresetsOfDynamics, type, 1), address))
            return preset;
    if (type < 0 || type >= static_cast<int>(std::size(kPlainDynamics)) || parameter < kDynaAttack ||
        parameter > kDynaThreshold)
        return {};
    return kPlainDynamics[type][parameter - kDynaAttack];
}
