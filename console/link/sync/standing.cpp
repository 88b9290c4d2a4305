#include "console/link/sync/standing.h"

Standing after(Standing now, LinkEvent event) {
    using enum Standing;
    switch (event) {
    case LinkEvent::NewSession:
        return Blank;
    case LinkEvent::MixCame:
        return now == Blank ? Filling : now;
    case LinkEvent::Work:
        // Without the console's mix, a notch would move a live fader to where it stands here.
        return now == Blank ? Apart : now == Filling ? Together : now;
    case LinkEvent::Break:
        return holdsNoWork(now) ? Blank : now == Apart ? Apart : Interrupted;
    case LinkEvent::MixProven:
        return now == Interrupted ? MixOnly : now;
    case LinkEvent::Return:
        return now == Interrupted ? Together : now;
    case LinkEvent::AllProven:
        return now == Apart ? Apart : Together;
    case LinkEvent::Parting:
        return Apart;
    case LinkEvent::Joining: // as after a break in which nobody here has done anything
        return now == Apart ? Interrupted : now;
    case LinkEvent::TransferOfAll:
        return Together;
    case LinkEvent::TransferOfMix:
        return now == Together || holdsNoWork(now) ? Together : MixOnly;
    }
    return now;
}

const char* nameOf(Standing standing) {
    using enum Standing;
    switch (standing) {
    case Blank:
        return "Blank";
    case Filling:
        return "Filling";
    case Together:
        return "Together";
    case MixOnly:
        return "MixOnly";
    case Interrupted:
        return "Interrupted";
    case Apart:
        return "Apart";
    }
    return "";
}

Bond after(Bond now, EntryNews news, Standing standing) {
    using enum Bond;
    // A command or a record from here that is under way may cross the news.
    const bool underWay = now == Commanded || now == Posted;
    switch (news) {
    case EntryNews::Edited:
        return now == Awaited ? Unknown : now; // nobody here has seen the entry that is still to come
    case EntryNews::Touched:
    case EntryNews::TakenBack: // it is again what it was
    case EntryNews::Undone:
        return now;
    case EntryNews::Commanded:
        return Commanded;
    case EntryNews::Posted:
        return Posted;
    case EntryNews::Confirmed:
        return now == Commanded && sharesMix(standing) ? Repeated : now;
    case EntryNews::Refused:
        return underWay ? Unknown : now;
    case EntryNews::Repeated:
        return underWay ? Unknown : now != Awaited && sharesMix(standing) ? Repeated : Awaited;
    case EntryNews::Replaced:
        return underWay ? Unknown : Awaited;
    case EntryNews::Withstood:
    case EntryNews::Displaced:
        return Another;
    case EntryNews::Removed:
        return OnlyHere;
    case EntryNews::Loaded:
        break;
    }
    return Unknown;
}
