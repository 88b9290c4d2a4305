#include "console/SourceFiles/libraries/initialscene.h"

#include "console/SourceFiles/rules/channelkind.h"
#include "memapi/vocabulary.h"

namespace {
// The last four mixes feed the effects, whose outputs come back in the stereo inputs.
constexpr int kFirstEffectMix = 12, kFirstEffectPort = patches::RackOuts + 2 * kFirstEffectRack;
constexpr int kLeftSource = patches::BusOuts + kFirstStereo - kFirstMix;

int omniSource(int output) {
    if (output < kFirstEffectMix) return patches::BusOuts + output;
    constexpr int last[] = {patches::MonitorOuts, patches::MonitorOuts + 1, kLeftSource, kLeftSource + 1};
    return last[output - kFirstEffectMix];
}

int rackSource(int rack, int side) {
    return rack < kFirstEffectRack || side ? 0 : patches::BusOuts + kFirstEffectMix + rack - kFirstEffectRack;
}

// Where the scene differs from the defaults.
std::optional<std::int32_t> ownValue(int module, int index, int parameter) {
    const bool stereo = isStereoInput(index);
    switch (module) {
    case kInputPair:
        return stereo;
    case kStereoPair:
        return partnerOf(kStereoOuts, index).has_value();
    case kGroupID_Input:
        return stereo ? ownGroupOf(index) : 0;
    case kInputPan:
        if (parameter != kPanMode) return {};
        return stereo ? kBalanceMode : 0;
    case kPatchInInput:
        return stereo ? kFirstEffectPort + index - kFirstStereoInput : index + 1;
    case kPatchOutOmniOutSrc:
        return omniSource(index);
    case kPatchOutRackSrc:
        return rackSource(index, parameter);
    case kPatchOutD2trSrc:
        return kLeftSource + index;
    }
    return {};
}
} // namespace

std::int32_t initialSceneValue(const CElement& element, int index, int parameter) {
    return ownValue(element.module(), index, parameter)
        .value_or(element.GetInstanceDefault(index, parameter));
}
