#pragma once

// The rules by which editor and console get along, without threads, clocks or links.

// ---- How the two stand

enum class Standing {
    Blank,       // the session holds no work, and waits for the console's mix
    Filling,     // the console's mix has come; the session takes the libraries, too
    Together,    // mix and libraries were brought together
    MixOnly,     // the mix was brought together, the libraries weren't, or not since the last break
    Interrupted, // nobody knows what was done there in the break, or whether it is still the same console
    Apart,       // the two may differ in anything: offline until there is one mix again
};

// Events between editor and console.
enum class LinkEvent {
    NewSession,
    MixCame,
    Work, // the user here has changed something
    Break,
    MixProven,
    Return, // the mix is proven, and the console is the one from before: what it still owes comes now
    AllProven,
    Parting,
    Joining, // the user goes online without a synchronisation
    TransferOfAll,
    TransferOfMix,
};

Standing after(Standing now, LinkEvent event);
const char* nameOf(Standing standing); // for the log

// Sessions without work have nothing to lose to the console's.
constexpr bool holdsNoWork(Standing s) { return s == Standing::Blank || s == Standing::Filling; }
// One mix on both sides: a store makes the same entry here and there.
constexpr bool sharesMix(Standing s) {
    return s == Standing::Filling || s == Standing::Together || s == Standing::MixOnly;
}

// ---- How they stand to one entry of a library

enum class Bond {
    Unknown,   // the console may hold another entry
    Before,    // both had the same before a break, and nothing was heard of it since
    OnlyHere,  // the console has no such entry
    Another,   // the console holds another entry
    Common,    // carried by a transfer or proven equal, and changed on neither side alone since
    Commanded, // a store or a clear from here: not answered yet, or done there from another mix
    Posted,    // the entry's record is on the way to the console
    Repeated,  // the same act was done on both sides; where a fader crossed it, the console's level counts
    Awaited,   // the console has changed the entry; what it holds now is still to come
};

enum class EntryNews {
    // Acts of the user here
    Edited,    // the entry's title, its protection or an item was changed
    Commanded, // the entry was stored or cleared
    TakenBack, // the entry's last store was taken back
    Loaded,    // the entry came from a file, or from another number
    Posted,    // the entry's record was sent to the console
    // Answers of the console
    Confirmed,
    Refused, // the answer was no, or there was none
    // Acts of the console's user
    Touched,   // one detail was changed, here as well: no reason to take the whole entry
    Repeated,  // the entry was changed, and the same was done here
    Undone,    // the entry's last store was taken back, here as well
    Replaced,  // the entry was changed, which couldn't be repeated here
    Withstood, // the entry was changed, but has stayed as it was here
    Displaced, // another has come to its number, but not here
    Removed    // the entry was cleared, but has stayed here
};

// An act that has crossed one of the other side, such as two stores, leaves it Unknown until it is compared.
Bond after(Bond now, EntryNews news, Standing standing);

// Whether both are known to hold the same, or will when the messages have arrived.
constexpr bool isCommon(Bond b) { return b == Bond::Common || b == Bond::Posted || b == Bond::Repeated; }
// Whether an edit of the row here is meant for the console's entry, too.
constexpr bool isEditedThere(Bond b) { return isCommon(b) || b == Bond::Commanded; }
// Whether what the console's user does to it happens here as well.
constexpr bool follows(Bond b) { return isCommon(b) || b == Bond::Awaited; }

// ---- What follows from a difference. Never anything that the console would hear of.

enum class Ruling {
    AskAgain,    // a move at the console may have crossed the question
    AskWho,      // which console is there has to be known before anything is taken
    AskForScene, // a scene of this show tells whether it is this show's console
    Take,        // the console's value or entry replaces the one here
    Name,        // both sides stay as they are, and the user is told
    Part,        // the two are offline until the user says which of them counts
};

// The console after something from it may have got lost. Nobody knows for sure that it is still the same.
enum class Console {
    Unknown,
    Named,    // the console answers to the same name, as others of its model may
    Doubtful, // its name is the same, but one scene is another there
    Alike,    // it has the first scene of this show, and others may have begun with that, too
    Familiar, // it has a scene of this show
    Foreign,  // it has no scene of this show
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
