#include "addons/selectedChannel/channelstate.h"

#include "addons/common/channels.h"
#include "addons/common/followedvalues.h"

namespace selected {

ChannelState readState(FollowedValues& values, int channel, bool locked) {
    using namespace channels;
    const Kind kind = kindOf(channel);
    const int module = moduleChannel(channel);
    // A parameter that each kind of channel has in a module of its own; null where a kind lacks it.
    struct OfKind {
        const char *input, *mix, *matrix, *stereo;
    };
    const auto value = [&](const OfKind& names) {
        const char* const name = kind & Inputs    ? names.input
                                 : kind == Mix    ? names.mix
                                 : kind == Matrix ? names.matrix
                                                  : names.stereo;
        return name ? values.value(name, module) : 0;
    };
    ChannelState state{.channel = channel, .locked = locked, .model48 = values.isModel48()};
    state.headAmp = value({"kBackupInputHA/kHAConnected"});
    state.lcr = value({"kInputStMonoLCR/kStMonoLCR", "kMixStMonoLCR/kStMonoLCR"});
    state.paired =
        value({"kInputPair/kPair", "kMixPair/kPair", "kMatrixPair/kPair", "kStereoPair/kPair"}) == 1;
    state.verticalPairs = values.value("kSetupPairMode/kPairMode", 0) == 1;
    state.highBand =
        value({"kInputEQ/kEQ4Type", "kMixEQ/kEQ4Type", "kMatrixEQ/kEQ4Type", "kStereoEQ/kEQ4Type"});
    state.lowBand =
        value({"kInputEQ/kEQ1Type", "kMixEQ/kEQ1Type", "kMatrixEQ/kEQ1Type", "kStereoEQ/kEQ1Type"});
    state.dynamics1.type = value({"kInputDynamics1/kDynaType", "kMixDynamics/kDynaType",
                                  "kMatrixDynamics/kDynaType", "kStereoDynamics/kDynaType"});
    state.dynamics1.on = value({"kInputDynamics1/kDynaOn", "kMixDynamics/kDynaOn", "kMatrixDynamics/kDynaOn",
                                "kStereoDynamics/kDynaOn"});
    state.dynamics2 = {value({"kInputDynamics2/kDynaType"}), value({"kInputDynamics2/kDynaOn"}) != 0};
    state.bandPass = value({"kInputDynamics1/kDynaFilterType"}) == 2;
    const char* const point =
        kind & Inputs ? "kSetupMeterSetup/kMeterSetupInpPoint" : "kSetupMeterSetup/kMeterSetupOutPoint";
    state.meterPoint = values.value(point, 0);
    for (int k = 0; k < int(state.mixPairs.size()); ++k) {
        state.mixPairs[k] = values.value("kMixPair/kPair", 2 * k) == 1;
        state.fixedMixes[k] = values.value("kMixBusType/kBusType", 2 * k) == 2;
    }
    for (int k = 0; k < int(state.matrixPairs.size()); ++k)
        state.matrixPairs[k] = values.value("kMatrixPair/kPair", 2 * k) == 1;
    return state;
}

} // namespace selected
