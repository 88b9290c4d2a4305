#include "console/link/corvanimemapi.h"

namespace {

constexpr int kTypes = 7;

struct Processor {
    short element;
    short channel;
};

// Where a channel's processor lies; channels run on through inputs, mixes, matrices and stereo outputs.
std::optional<Processor> processorOf(int channel, int variant) {
    struct Kind {
        int count;
        short element;
    };
    const Kind kinds[] = {{56, short(variant == 1 ? kInputDynamics2 : kInputDynamics1)},
                          {16, kMixDynamics},
                          {8, kMatrixDynamics},
                          {3, kStereoDynamics}};
    if (channel < 0) return {};
    for (const Kind& kind : kinds) {
        if (channel < kind.count) return Processor{kind.element, short(channel)};
        channel -= kind.count;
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
