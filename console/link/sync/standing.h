#pragma once

// The rules by which editor and console get along, without threads, clocks or links.

// ---- How the two stand

enum class Standing {
    Blank,       // the session holds no work, and waits for the console's mix
    Filling,     // that has come; it takes the rest, too
    Together,    // mix and libraries were brought together
    MixOnly,     // the libraries weren't, or not since the last break
    Interrupted, // nobody knows who did what during the break, or whether it is still the same console
    Apart,       // they may differ in anything: offline until there is one mix again
};

// Events between editor and console.
enum class LinkEvent {
    NewSession,
    MixCame,
    Work, // the user here has changed something
    Break,
    MixProven,
    Return, // the same, and whose the mix is: what was still to come from there comes now
    AllProven,
    Parting,
    Joining, // without a synchronisation
    TransferOfAll,
    TransferOfMix,
};

Standing after(Standing now, LinkEvent event);
const char* nameOf(Standing standing); // for the log

constexpr bool holdsNoWork(Standing s) { return s == Standing::Blank || s == Standing::Filling; }
// So that a store makes the same entry on both sides.
constexpr bool sharesMix(Standing s) {
    return s == Standing::Filling || s == Standing::Together || s == Standing::MixOnly;
}

// ---- How they stand to one entry of a library

enum class Bond {
    Unknown,   // the console may hold another one
    OnlyHere,  // the console has none
    Another,   // it holds another one
    Common,    // carried by a transfer or proven equal, and changed on neither side alone since
    Commanded, // stored or cleared from here: not answered yet, or done there from another mix
    Posted,    // its record is on the way there
    Repeated,  // the same was done on both sides; where a fader crossed that, the console's level counts
    Awaited,   // changed there; what it holds now is still to come
};

enum class EntryNews {
    // The user here
    Edited,    // its title, its protection or an item
    Commanded, // a store or a clear
    TakenBack, // its last store
    Loaded,    // from a file, or from another number
    Posted,
    // The console's answer
    Confirmed,
    Refused, // or none
    // The console's user
    Touched,  // a detail, which was changed here as well: no reason to take the whole entry
    Repeated, // the same was done here
    Undone,   // so was this, of its last store
    Replaced, // that couldn't be done here
    Withstood // the entry here has stayed as it was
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
    AskAgain,    // as a move there may have crossed the question
    AskWho,      // is there, before anything is taken
    AskForScene, // of this show: whether the console has it as well
    Take,        // the console's
    Name,        // both stay as they are
    Part,        // until the user says which of them counts
};

// Whether it is still the same, as far as anybody knows since something from it may have got lost.
enum class Console {
    Unknown,
    Named,    // it answers to the same name, as others of its model may
    Doubtful, // that, but one scene is another there
    Familiar, // it has a scene of this show
    Foreign,  // it hasn't
};

struct LiveDifference {
    int values = 1;           // with those that were just taken
    bool changedHere = false; // one of them, last of all
    bool unheard = false;     // and the console may never have heard of that
    bool single = false;      // it was asked for by itself, not with its record
    int times = 1;            // in a row that the console has given this very answer
    bool recall = false;      // another scene sounds there
    bool explained = true;    // by what was told
    bool touched = true;      // so are all of them
    bool moreFollows = false; // the libraries, which only this show's console has
    Console console = Console::Familiar;
};
// Live values follow the console, whoever changed them last: that is what the audience hears. But after a
// break the two part if one of them was changed here; and it must be the same console. Its name tells that of
// others of its kind only if they are of another model, so if there are many differences it must have a scene
// of this show as well.
Ruling ruleOn(const LiveDifference& found, Standing standing);

struct EntryDifference {
    Bond bond = Bond::Unknown;
    bool emptyHere = false; // taking the console's costs nothing
    bool touched = false;   // since it was proven
    bool crossed = false;   // whatever differs in it was touched around its last store
};
// Whether nothing that was told explains it. It may be of another show, and so may all others.
bool isStrange(const EntryDifference& found);
// An entry here is replaced by the console's only where the console's user has replaced one that both had in
// common. Any other that differs is named.
Ruling ruleOn(const EntryDifference& found, Standing standing);
