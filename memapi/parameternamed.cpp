#include "memapi/parameternamed.h"

#include <map>
#include <string>

IMemAPI::TSingleBaseAddress parameterNamed(IMemAPI& api, const char* name, int channel) {
    static std::map<std::string, TAddressTableRecord, std::less<>> known;
    auto found = known.find(std::string_view(name));
    if (found == known.end()) {
        TAddressTableRecord table[] = {{name}, {}};
        api.MAPI_resolveAddressTable(table);
        found = known.emplace(name, table[0]).first;
    }
    return {found->second.element, short(channel), found->second.parameter};
}

int valueAt(IMemAPI& api, const IMemAPI::TSingleBaseAddress& at) {
    return api.MAPI_getValue(at.element, at.parameter, at.channel, 0, nullptr);
}
int valueAt(IMemAPI& api, const char* name, int channel) {
    return valueAt(api, parameterNamed(api, name, channel));
}

Result setValueAt(IMemAPI& api, const IMemAPI::TSingleBaseAddress& at, int value) {
    return api.MAPI_setValue(at.element, at.parameter, at.channel, value, api.MAPI_allChangeKinds(nullptr),
                             1);
}
Result setValueAt(IMemAPI& api, const char* name, int channel, int value) {
    return setValueAt(api, parameterNamed(api, name, channel), value);
}
