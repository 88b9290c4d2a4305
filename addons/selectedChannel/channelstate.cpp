#include "addons/selectedChannel/channelstate.h"

#include "addons/common/followedvalues.h"
#include "memapi/channels.h"

namespace selected {

ChannelState readState(FollowedValues& values, int channel, bool locked) {
    using namespace channels;
    const Kind kind = kindOf(channel);
    const int module = moduleChannel(channel);
    // Each kind of channel has its own module, whose kind "*" stands for.
    const auto value = [&](const char* pattern, unsigned kinds = Inputs | Outputs) {
        return kind & kinds ? values.value(QString(pattern).replace('*', infoOf(channel).module), module) : 0;
    };
    ChannelState state{.channel = channel, .locked = locked, .model48 = values.isModel48()};
    state.headAmp = value("kBackupInputHA/kHAConnected", Inputs);
    state.lcr = value("k*StMonoLCR/kStMonoLCR", Inputs | Mix);
    state.paired = value("k*Pair/kPair") == 1;
    state.verticalPairs = values.value("kSetupPairMode/kPairMode", 0) == 1;
    state.highBand = value("k*EQ/kEQ4Type");
    state.lowBand = value("k*EQ/kEQ1Type");
    const bool input = kind & Inputs;
    state.dynamics1.type = value(input ? "kInputDynamics1/kDynaType" : "k*Dynamics/kDynaType");
    state.dynamics1.on = value(input ? "kInputDynamics1/kDynaOn" : "k*Dynamics/kDynaOn");
    state.dynamics2.type = value("kInputDynamics2/kDynaType", Inputs);
    state.dynamics2.on = value("kInputDynamics2/kDynaOn", Inputs);
    state.bandPass = value("kInputDynamics1/kDynaFilterType", Inputs) == 2;
    state.meterPoint = values.value(
        input ? "kSetupMeterSetup/kMeterSetupInpPoint" : "kSetupMeterSetup/kMeterSetupOutPoint", 0);
    for (int k = 0; k < int(state.mixPairs.size()); ++k) {
        state.mixPairs[k] = values.value("kMixPair/kPair", 2 * k) == 1;
        state.fixedMixes[k] = values.value("kMixBusType/kBusType", 2 * k) == 2;
    }
    for (int k = 0; k < int(state.matrixPairs.size()); ++k)
        state.matrixPairs[k] = values.value("kMatrixPair/kPair", 2 * k) == 1;
    return state;
}

} // namespace selected
