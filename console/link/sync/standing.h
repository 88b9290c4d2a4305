#pragma once

// How editor and console stand to each other, and to one entry of a library. Whatever happens between them is
// an event, and after() tells how they stand then. It knows no threads, clocks or links.

#include "memapi/partingreason.h"

#include <optional>

// ---- How the two stand

enum class Standing {
    Blank,       // the session holds no work, and waits for the console's mix
    Filling,     // the console's mix has come; the session takes the libraries, too
    Together,    // mix and libraries were brought together
    MixOnly,     // the mix was brought together, the libraries weren't, or not since the last break
    Interrupted, // nobody knows what was done there in the break, or whether it is still the same console
    Apart,       // the two may differ in anything: offline until there is one mix again
};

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

// What is known since the mix was proven equal, or another one counts
struct SinceMixWasProven {
    // Something from the console may have got lost, the first time after so many touches.
    std::optional<unsigned> missed;
    bool recallIsLost = false; // the console has recalled another scene than the one that sounds here
    bool portWasGone = false;  // for a moment, and its plug may be in another console
    bool restIsToCome =
        false; // the libraries were still coming when the cable broke: this console's do so again

    Console console = Console::Unknown;
    bool itsMixIsMeant = false; // by one of the users, be it empty
    bool isChosen = false;      // its mix, by the user here: it counts, whichever console that is
    bool anyIsTaken = false;    // of its values, which the file here may lack
    bool explained = false;     // it is known why the mix may differ in anything

    bool operator==(const SinceMixWasProven&) const = default;
};

struct LinkState {
    Standing standing = Standing::Blank;
    PartingReason reason;                      // why they are apart, or were the last time
    Standing beforeTransfer = Standing::Blank; // how they stood before the last one
    bool hasTakenMix = false;                  // the session without work has had a console's mix
    bool entriesAreKnown = true;               // and it is known which entries that has
    SinceMixWasProven since;
};

enum class LinkEvent {
    NewSession, // without any work in it
    Parting,    // for a reason that is told
    // Acts of the user here
    Work,      // of any kind
    Joining,   // he goes online with the console's mix, whichever console that is
    SeenMade,  // he is told that the console has a mix
    SeenEmpty, // or that it has none, and may go online with it
    // Transfers of the mix that he has chosen
    TransferOfAll,
    TransferOfMix, // without the libraries
    Transferred,
    TransferRefused, // by the console, before anything was moved
    TransferBrokeOff,
    // Recalls of a mix
    Recalled,        // on both sides
    RecalledUnheard, // here, and the console may not have heard of it
    RecalledThere,   // and nobody here has seen yet what that has brought
    RecallLost,      // there, without a word here
    // What the console tells
    MixCame,     // an answer with its whole mix, which may be out of date
    MixKnown,    // its mix stands here, too
    Taken,       // something of its mix was taken
    Meant,       // its mix has a setting that somebody has made
    MuchChanged, // something that may change all of the mix
    // Losses
    Missed, // something from the console, perhaps
    Break,
    BreakAmidLibraries, // while they were still coming
    PortGone,           // for a moment
    // What is proven by now
    EntriesCounted, // which ones the console has
    MixProven,      // to be equal
    AllProven,
};

// `touches`: how many there have been by now.
LinkState after(LinkState now, LinkEvent event, unsigned touches = 0, const PartingReason& why = {});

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
