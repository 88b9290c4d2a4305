#include "addons/common/followedvalues.h"

#include "memapi/channels.h"

#include <algorithm>

int FollowedValues::value(ParameterNamed parameter, int channel) {
    const unsigned key = observerKey(parameter.element, parameter.parameter, channel);
    if (keys.insert(key).second && before.erase(key) == 0) memAPI->MAPI_registerObserver(this, key);
    return memAPI->MAPI_getValue(parameter.element, parameter.parameter, short(channel), 0, nullptr);
}

bool FollowedValues::isSceneEdited() {
    return std::ranges::any_of(sceneParts,
                               [this](int part) { return value("kBackupLibrary/kLibEditFlag", part) != 0; });
}

bool FollowedValues::isModel48() {
    value("kBackupModelName/kModelName2", 0);
    return channels::isModel48(*memAPI);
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
