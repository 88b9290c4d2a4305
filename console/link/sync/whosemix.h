#pragma once

// Whose mix counts, as far as it is known since the mix was proven equal.

#include "console/link/sync/standing.h"

#include <optional>

struct SinceMixWasProven {
    std::optional<unsigned> missed; // something from the console, perhaps, after so many touches
    bool itsMixIsMeant = false;     // by one of the users, be it empty
    bool anyIsTaken = false;        // of that
    bool missesMix = false;         // whose recall got lost
    Console console = Console::Unknown;
    bool explained = false;    // whatever the mix differs in
    bool fills = false;        // the console's counts, whoever it is, and the rest is still to come
    bool restIsToCome = false; // of the libraries, after a break: from the same console only
    bool portWasGone = false;  // and its plug may be in another console

    bool operator==(const SinceMixWasProven&) const = default;
};

enum class MixNews {
    Proven, // or another mix counts from now on
    // Acts of the users
    Begun,       // work here, while the rest of what the console has is still to come
    Joined,      // the user here goes online with the console's mix, whoever that is
    Transferred, // the mix that the user here has chosen
    Meant,       // the console's mix was recalled, or has a setting that somebody has made
    SeenEmpty,   // the user here is told that the console has none, and may go online with it
    SeenMade,    // or that it has one by now
    // What the console tells or sends
    MuchChanged,
    RecallLost, // it has recalled another scene than anybody here has heard of
    Came,       // its mix, or that was recalled here
    Taken,      // values of its mix, after something was missed
    // Breaks
    Missed,
    Break,
    BreakAmidLibraries, // while it had entries that were still to come
    PortGone,
    // Who is there
    NameFits,
    SceneFits,
    FirstSceneFits,
    SceneDiffers,
    NoSceneFits,
};

// `touches`: how many there have been by now.
SinceMixWasProven after(SinceMixWasProven now, MixNews news, unsigned touches);
