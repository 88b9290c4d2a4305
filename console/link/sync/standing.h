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

// The console after something from it may have got lost. Nobody knows for sure that it is still the same.
enum class Console {
    Unknown,
    Named,    // the console answers to the same name, as others of its model may
    Doubtful, // its name is the same, but one scene is another there
    Alike,    // it has the first scene of this show, and others may have begun with that, too
    Familiar, // it has a scene of this show
    Foreign,  // it has no scene of this show
};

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
