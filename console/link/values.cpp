#include "console/link/corvanimemapi.h"

#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/dynamicspresets.h"

namespace {

constexpr bool isDynamics(int element) {
    return element == kInputDynamics1 || modules::dynamics.kindOf(element);
}

// Faders and send levels can also be reset to 0 dB.
constexpr std::optional<int> alternativeDefault(int element, int parameter) {
    const auto isLevelTo = [&](ChannelKind buses) {
        return parameter >= kFirstSend && partOfSend(parameter) == kSendLevel &&
               busOfSend(parameter) < channelsOf(buses).count;
    };
    const bool isLevel = (modules::fader.kindOf(element) && parameter == kFader) ||
                         (element == kInputToMix && isLevelTo(kMixes)) ||
                         (modules::toMatrix.kindOf(element) && isLevelTo(kMatrices));
    return isLevel ? std::optional(kNominalLevel) : std::nullopt;
}

} // namespace

// ---- Sizes

short CorvanIMemAPI::MAPI_numElements(Result* err) {
    report(err, S_OK);
    return kModuleCount;
}

short CorvanIMemAPI::MAPI_numParameters(short element, Result* err) {
    const CElement* found = elementAt(element);
    report(err, found ? S_OK : E_FAIL);
    return found ? short(found->parameters()) : 0;
}

short CorvanIMemAPI::MAPI_numChannels(short element, Result* err) {
    const CElement* found = elementAt(element);
    report(err, found ? S_OK : E_FAIL);
    if (!found) return 0;
    // The last four inputs of the cue are no channels.
    return short(element == kSetupCueInput ? channelsOf(kInputs).count : found->instances());
}

CElement* CorvanIMemAPI::elementAt(int element) const {
    return element < 1 ? nullptr : memory->element(element);
}

CElement* CorvanIMemAPI::elementAt(int element, int parameter, int channel) const {
    CElement* const found = elementAt(element);
    return found && found->has(channel, parameter) ? found : nullptr;
}

// ---- Reading

int CorvanIMemAPI::MAPI_getValue(short element, short parameter, short channel, int, Result* err) {
    const ApiLocker lock(mutex());
    const CElement* const found = elementAt(element, parameter, channel);
    if (!found) return 0;
    report(err, S_OK);
    if (const auto effect = effectValue(element, parameter, channel)) return effect->value;
    return found->GetValue(channel, parameter);
}

Result CorvanIMemAPI::MAPI_rawValue(unsigned* out, short element, short parameter, short channel) {
    const ApiLocker lock(mutex());
    if (const CElement* const found = elementAt(element, parameter, channel))
        *out = unsigned(found->GetValue(channel, parameter));
    return S_OK;
}

int CorvanIMemAPI::MAPI_minValue(short element, short parameter, short channel, Result* err) {
    channel = plainChannel(channel);
    const ApiLocker lock(mutex());
    const CElement* const found = elementAt(element, parameter, channel);
    if (!found) return 0;
    report(err, S_OK);
    if (const auto effect = effectValue(element, parameter, channel)) return effect->min;
    return found->GetMinValue(parameter, channel);
}

int CorvanIMemAPI::MAPI_maxValue(short element, short parameter, short channel, Result* err) {
    channel = plainChannel(channel);
    const ApiLocker lock(mutex());
    const CElement* const found = elementAt(element, parameter, channel);
    if (!found) return 0;
    report(err, S_OK);
    if (const auto effect = effectValue(element, parameter, channel)) return effect->max;
    if (isDynamics(element) && parameter == kDynaKnee && found->GetValue(channel, kDynaType) <= 1) return 5;
    return found->GetMaxValue(parameter, channel);
}

int CorvanIMemAPI::MAPI_defaultValue(short element, short parameter, short channel, bool alternative,
                                     Result* err) {
    const ApiLocker lock(mutex());
    const CElement* const found = elementAt(element, parameter, channel);
    std::optional<int> value;
    if (found)
        value = alternative ? alternativeDefault(element, parameter) : defaultOf(*found, parameter, channel);
    report(err, value ? S_OK : E_FAIL);
    return value.value_or(0);
}

int CorvanIMemAPI::defaultOf(const CElement& element, int parameter, int channel) const {
    const int module = element.module();
    if (parameter == kFader && (module == kMixFader || module == kMatrixFader || module == kDCAFader))
        return 0;
    if (isDynamics(module))
        if (const auto preset =
                presetOfDynamics(*memory, element.GetValue(channel, kDynaType), module, parameter))
            return *preset;
    if (module == kEffect) return element.GetInstanceDefault(channel, parameter); // that of the loaded type
    return element.GetDefaultValue(parameter);
}
