#include "memapi/parameternamed.h"

int valueAt(IMemAPI& api, const IMemAPI::TSingleBaseAddress& at) {
    return api.MAPI_getValue(at.element, at.parameter, at.channel, 0, nullptr);
}

Result setValueAt(IMemAPI& api, const IMemAPI::TSingleBaseAddress& at, int value) {
    return api.MAPI_setValue(at.element, at.parameter, at.channel, value, api.MAPI_allChangeKinds(nullptr),
                             1);
}
