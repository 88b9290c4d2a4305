#include "addons/common/followedvalues.h"

#include <string_view>
#include <unordered_map>

IMemAPI::TSingleBaseAddress parameterNamed(IMemAPI& api, const char* name) {
    static std::unordered_map<std::string_view, IMemAPI::TSingleBaseAddress> known; // names are literals
    const auto [found, isNew] = known.try_emplace(name);
    if (isNew) {
        TAddressTableRecord table[] = {{name}, {}};
        api.MAPI_resolveAddressTable(table);
        found->second = {table[0].element, -1, table[0].parameter};
    }
    return found->second;
}

int FollowedValues::value(const IMemAPI::TSingleBaseAddress& parameter, int channel) {
    const unsigned key = observerKey(parameter.element, parameter.parameter, channel);
    if (keys.insert(key).second && before.erase(key) == 0) memAPI->MAPI_registerObserver(this, key);
    return memAPI->MAPI_getValue(parameter.element, parameter.parameter, short(channel), 0, nullptr);
}

FollowedValues::Scope::Scope(FollowedValues& values, IMemAPI& api)
    : values(values)
    , lock(api) {
    values.memAPI = &api;
    values.before.swap(values.keys);
}

FollowedValues::Scope::~Scope() {
    for (const unsigned key : values.before) values.memAPI->MAPI_unregisterObserver(&values, key);
    values.before.clear();
}
