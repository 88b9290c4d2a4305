#include "console/link/corvanimemapi.h"

#include "console/SourceFiles/rules/channelkind.h"

namespace {

constexpr int kTypes = 7;

struct Processor {
    short element;
    short channel;
};

std::optional<Processor> processorOf(int channel, int variant) {
    const int modules[] = {variant == 1 ? kInputDynamics2 : kInputDynamics1, kMixDynamics, kMatrixDynamics,
                           kStereoDynamics};
    for (const ChannelKind kind : {kInputs, kMixes, kMatrices, kStereoOuts}) {
        const ChannelNumbers channels = channelsOf(kind);
        const int instance = channel - channels.firstSelection;
        if (instance >= 0 && instance < channels.count)
            return Processor{short(modules[kind]), short(instance)};
    }
    return {};
}

} // namespace

// The type brings what it begins with, here and in the console alike, so it alone is set and sent.
Result CorvanIMemAPI::MAPI_recallDynamicsLibrary(int index, short channel, short variant) {
    const std::optional<Processor> processor = processorOf(channel, variant);
    if (!processor) return E_FAIL;
    const int type = index >= 0 && index < kTypes ? index : 0;
    return MAPI_setValue(processor->element, kDynaType, processor->channel, type, Change::All, 1);
}
