#include "console/link/corvanimemapi.h"

#include "console/SourceFiles/rules/channelkind.h"

namespace {

constexpr int kTypes = 7;

} // namespace

// The type brings what it begins with, here and in the console alike, so it alone is set and sent.
Result CorvanIMemAPI::MAPI_recallDynamicsLibrary(int index, short channel, short variant) {
    const auto selected = selectedChannel(channel);
    if (!selected) return E_FAIL;
    const int modules[] = {variant == 1 ? kInputDynamics2 : kInputDynamics1, kMixDynamics, kMatrixDynamics,
                           kStereoDynamics};
    const int type = index >= 0 && index < kTypes ? index : 0;
    return MAPI_setValue(short(modules[selected->kind]), kDynaType, short(selected->index), type, Change::All,
                         1);
}
