#pragma once

// What follows from a difference between editor and console. Never anything that the console would hear of.

#include "console/link/sync/standing.h"

enum class Ruling {
    AskAgain,    // a move at the console may have crossed the question
    AskWho,      // which console is there has to be known before anything is taken
    AskForScene, // a scene of this show tells whether it is this show's console
    Take,        // the console's value or entry replaces the one here
    Name,        // both sides stay as they are, and the user is told
    Part,        // the two are offline until the user says which of them counts
};

struct LiveDifference {
    int values = 1;           // how many differ, with those whose answer is out of date
    bool changedHere = false; // the last to change one of them was the user here
    bool single = false;      // the value was asked for by itself, not with its record
    int times = 1;            // how often in a row the console has given this very answer
    bool recall = false;      // another scene sounds there
    bool explained = true;    // what was told explains the difference
    bool touched = true;      // somebody is known to have touched all that differs
    bool moreFollows = false; // the libraries are taken next, which only this show's console has
    Console console = Console::Familiar;
};
// Live values follow the console, whoever changed them last: that is what the audience hears. But it must be
// the same console. Its name tells that of others of its kind only if they are of another model, so if there
// are many differences it must have a scene of this show as well.
Ruling ruleOn(const LiveDifference& found);

struct EntryDifference {
    Bond bond = Bond::Unknown;
    bool emptyHere = false; // the entry here is empty: taking the console's costs nothing
    bool touched = false;   // somebody has touched the entry since it was proven
    bool crossed = false;   // whatever differs in it was touched around its last store
};
// Whether nothing that was told explains it. It may be of another show, and so may all others.
bool isStrange(const EntryDifference& found);
// An entry here is replaced by the console's only where the console's user has replaced one that both had in
// common. Any other that differs is named.
Ruling ruleOn(const EntryDifference& found, Standing standing);
