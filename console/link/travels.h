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

    // A recall changes these faders, and some of them fade until then. All others go on as before. So do
    // these, unless the recall `isAlone`: an earlier one that the console is still at may leave others alone
    // than here.
    void replace(const Faders& changed, const Faders& fading, Time until, bool isAlone);
    // The console has begun its fades that much later.
    void delay(Time::duration by);
    // Nobody here knows which of these travel.
    void maySetOff(const Faders& some, Time until, Time now);
    // Now it is known which ones travel.
    void timesCame(const Faders& fading, Time until);
    void nothingFades();
    // A fader was found elsewhere than it was shown, and may go on. So it is soon looked at again.
    void found(const ParamAddress& fader, Time until, Time lookAt);

    // Channels have got other numbers.
    using PlaceOf = std::function<std::optional<ParamAddress>(const ParamAddress&)>;
    void renumber(const PlaceOf& placeOf);

    // Whether the fader isn't yet where it is shown.
    bool isElsewhere(const ParamAddress& fader) const { return lookAt != never && contains(fader); }
    // Whether nobody here knows where the fader is.
    bool mayMove(const ParamAddress& fader, Time now) const { return now < unsureUntil && contains(fader); }
    bool contains(const ParamAddress& fader) const { return faders.contains(fader); }
    // When all faders must have arrived, and are asked for.
    Time arrival() const { return lookAt; }
    void haveArrived(Time now);

private:
    Faders faders;
    Time lookAt = never, unsureUntil{};
};
