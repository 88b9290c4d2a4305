#pragma once

#include "memapi/address.h"

#include <chrono>
#include <functional>
#include <optional>
#include <set>

// Which faders may be on their way after recalls, and until when. Knows neither the console nor the time:
// both are passed in.
class Travels {
public:
    using Time = std::chrono::steady_clock::time_point;
    using Faders = std::set<ParamAddress>;
    static constexpr Time never = Time::max();

    // A recall changes these faders, and some of them take until then. All others go on as before. So do
    // these while the console may still be at an earlier recall: that may leave others alone than here.
    void replace(const Faders& changed, const Faders& fading, Time until, bool isAlone);
    // The console has begun that much later.
    void delay(Time::duration by);
    // Nobody here knows which of these travel.
    void maySetOff(const Faders& some, Time until, Time now);
    // Now that is known.
    void timesCame(const Faders& fading, Time until);
    void nothingFades();
    // One was elsewhere than it was shown, and may go on. So it is soon looked at again.
    void found(const ParamAddress& fader, Time until, Time lookAt);

    // Channels have got other numbers.
    using PlaceOf = std::function<std::optional<ParamAddress>(const ParamAddress&)>;
    void renumber(const PlaceOf& placeOf);

    // It isn't where it is shown.
    bool isElsewhere(const ParamAddress& fader) const { return lookAt != never && contains(fader); }
    // Nobody here knows where it is.
    bool mayMove(const ParamAddress& fader, Time now) const { return now < unsureUntil && contains(fader); }
    bool contains(const ParamAddress& fader) const { return faders.contains(fader); }
    // When all must have arrived. They are to be asked for then.
    Time arrival() const { return lookAt; }
    void haveArrived(Time now);

private:
    Faders faders;
    Time lookAt = never, unsureUntil{};
};
