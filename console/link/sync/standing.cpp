#include "console/link/sync/standing.h"

namespace {

LinkState apart(LinkState now, const PartingReason& why) {
    now.standing = Standing::Apart;
    now.reason = why;
    now.since = {};
    return now;
}

} // namespace

LinkState after(LinkState now, LinkEvent event, unsigned touches, const PartingReason& why) {
    using enum Standing;
    Standing& standing = now.standing;
    SinceMixWasProven& since = now.since;
    switch (event) {
    case LinkEvent::NewSession:
        return {};
    case LinkEvent::Parting:
        return apart(now, why);

    case LinkEvent::Work:
        // Without the console's mix, a notch would move a live fader to where it stands here.
        if (standing == Blank) return apart(now, {PartingReason::SessionBegun});
        if (standing != Filling) break;
        standing = Together;
        since.isChosen = true;
        break;
    case LinkEvent::Joining: // as after a break in which nobody here has done anything
        standing = Interrupted;
        since = {.missed = touches, .itsMixIsMeant = since.itsMixIsMeant, .isChosen = true};
        now.reason.mixIsLost = false;
        break;
    case LinkEvent::SeenMade: // and it may be any
        since.itsMixIsMeant = false;
        break;
    case LinkEvent::SeenEmpty:
        since.itsMixIsMeant = true;
        break;

    case LinkEvent::TransferOfMix:
    case LinkEvent::TransferOfAll:
        now.beforeTransfer = standing;
        if (event == LinkEvent::TransferOfAll || holdsNoWork(standing)) standing = Together;
        if (standing != Together) standing = MixOnly;
        since = {};
        break;
    case LinkEvent::Transferred: // it is the console that the user has chosen
        since.explained = true;
        break;
    case LinkEvent::TransferRefused: // so what held before still does
        if (now.beforeTransfer == Apart) return apart(now, now.reason);
        if (!sharesMix(now.beforeTransfer)) return after(now, LinkEvent::TransferBrokeOff);
        standing = now.beforeTransfer;
        break;
    case LinkEvent::TransferBrokeOff: // nor has it brought back a mix that was lost
        return apart(now, {.kind = PartingReason::BrokeOff, .mixIsLost = now.reason.mixIsLost});

    case LinkEvent::Recalled:
        since.itsMixIsMeant = true;
        [[fallthrough]];
    case LinkEvent::RecalledUnheard:
    case LinkEvent::MixKnown:
        since.recallIsLost = false;
        break;
    case LinkEvent::RecallLost:
        since.recallIsLost = true;
        break;
    case LinkEvent::RecalledThere:
        since.itsMixIsMeant = true;
        [[fallthrough]];
    case LinkEvent::MuchChanged: // once something was missed, it may be another console that tells
        since.explained |= !since.missed;
        break;
    case LinkEvent::MixCame:
        if (standing != Blank) break;
        standing = Filling;
        now.hasTakenMix = true;
        now.entriesAreKnown = false;
        break;
    case LinkEvent::Meant:
        since.itsMixIsMeant = true;
        break;
    case LinkEvent::Taken:
        since.anyIsTaken = true;
        break;

    case LinkEvent::Missed:
        if (!since.missed) since.missed = touches;
        since.console = Console::Unknown;
        since.explained = false;
        break;
    case LinkEvent::BreakAmidLibraries:
        since.restIsToCome = true;
        [[fallthrough]];
    case LinkEvent::Break: // whatever the user has chosen, he has meant the mix that was there
        if (standing != Apart) standing = holdsNoWork(standing) ? Blank : Interrupted;
        since.isChosen = since.itsMixIsMeant = since.anyIsTaken = false;
        break;
    case LinkEvent::PortGone:
        since.portWasGone = true;
        since.itsMixIsMeant = false;
        break;

    case LinkEvent::EntriesCounted:
        now.entriesAreKnown = true;
        break;
    case LinkEvent::MixProven:
        if (standing == Interrupted)
            standing = since.restIsToCome && since.console != Console::Foreign ? Together : MixOnly;
        since = {};
        now.reason.mixIsLost = false;
        break;
    case LinkEvent::AllProven:
        if (standing != Apart) standing = Together;
        break;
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
