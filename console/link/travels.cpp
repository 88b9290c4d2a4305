#include "console/link/travels.h"

#include <algorithm>
#include <utility>

void Travels::replace(const Faders& changed, const Faders& fading, Time until, bool isAlone) {
    if (isAlone)
        for (const ParamAddress& each : changed) faders.erase(each);
    if (faders.empty()) *this = {};
    if (fading.empty()) return;
    faders.insert(fading.begin(), fading.end());
    lookAt = lookAt == never ? until : std::max(lookAt, until);
    unsureUntil = std::max(unsureUntil, lookAt);
}

void Travels::delay(Time::duration by) {
    if (lookAt == never || faders.empty()) return;
    lookAt += by;
    unsureUntil = std::max(unsureUntil, lookAt);
}

void Travels::maySetOff(const Faders& some, Time until, Time now) {
    if (lookAt == never && now >= unsureUntil) faders.clear();
    faders.insert(some.begin(), some.end());
    unsureUntil = std::max(unsureUntil, until);
}

void Travels::timesCame(const Faders& fading, Time until) {
    if (lookAt == never) *this = {};
    faders.insert(fading.begin(), fading.end());
    lookAt = unsureUntil = lookAt == never ? until : std::max(lookAt, until);
}

void Travels::nothingFades() {
    if (lookAt == never) *this = {};
}

void Travels::found(const ParamAddress& fader, Time until, Time at) {
    faders.insert(fader);
    unsureUntil = std::max(unsureUntil, until);
    if (lookAt == never) lookAt = at;
}

void Travels::renumber(const PlaceOf& placeOf) {
    for (const ParamAddress& each : std::exchange(faders, {}))
        if (const auto place = placeOf(each)) faders.insert(*place);
}

void Travels::haveArrived(Time now) {
    lookAt = never;
    if (now >= unsureUntil) faders.clear();
}
