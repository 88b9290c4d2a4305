#include "addons/selectedChannel/channelstate.h"

#include "addons/common/followedvalues.h"
#include "memapi/channels.h"

namespace selected {

ChannelState readState(FollowedValues& values, int channel, bool locked) {
    using namespace channels;
    const Kind kind = kindOf(channel);
    const int module = moduleChannel(channel);
    // Settings that a kind of channel lacks read as 0.
    const auto value = [&](const ByKind& modules, Parameter parameter) {
        const Module own = modules[infoOf(channel).moduleKind];
        return own == kNoModule ? 0 : values.value({own, parameter}, module);
    };
    ChannelState state{.channel = channel, .locked = locked, .model48 = values.isModel48()};
    state.headAmp = value(kBackupInputHA, kHAConnected);
    state.lcr = value(modules::stMonoLCR, kStMonoLCR);
    state.paired = value(modules::pair, kPair) == 1;
    state.verticalPairs = values.value("kSetupPairMode/kPairMode", 0) == 1;
    state.highBand = value(modules::eq, kEQ4Type);
    state.lowBand = value(modules::eq, kEQ1Type);
    constexpr ByKind dynamics1{kInputDynamics1, kMixDynamics, kMatrixDynamics, kStereoDynamics};
    state.dynamics1 = {value(dynamics1, kDynaType), value(dynamics1, kDynaOn) != 0};
    state.dynamics2 = {value(kInputDynamics2, kDynaType), value(kInputDynamics2, kDynaOn) != 0};
    state.bandPass = value(kInputDynamics1, kDynaFilterType) == 2;
    const Parameter meterPoint = kind & Inputs ? kMeterSetupInpPoint : kMeterSetupOutPoint;
    state.meterPoint = values.value({kSetupMeterSetup, meterPoint}, 0);
    for (int k = 0; k < int(state.mixPairs.size()); ++k) {
        state.mixPairs[k] = values.value("kMixPair/kPair", 2 * k) == 1;
        state.fixedMixes[k] = values.value("kMixBusType/kBusType", 2 * k) == 2;
    }
    for (int k = 0; k < int(state.matrixPairs.size()); ++k)
        state.matrixPairs[k] = values.value("kMatrixPair/kPair", 2 * k) == 1;
    return state;
}

} // namespace selected
