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

Ruling ruleOn(const LiveDifference& found) {
    constexpr int handful = 100; // that a hand may have changed on its own; a recall changes thousands
    constexpr int mostTaken = 3; // what is taken may bring others along, but that has to come to an end
    // What counted as the answer may be a move of the console's user that crossed the question.
    if (found.single && found.changedHere && found.times == 1) return Ruling::AskAgain;
    const bool isMuch = found.recall || found.values > handful || found.moreFollows;
    if (!found.explained && (isMuch || !found.touched) && found.console == Console::Unknown)
        return Ruling::AskWho;
    if (!found.explained && isMuch) {
        if (found.console < Console::Familiar) return Ruling::AskForScene;
        if (found.console == Console::Foreign && found.values > handful) return Ruling::Part;
    }
    // Once it was named, it gets one more try each time it is compared again.
    return found.times > mostTaken && found.times % 2 == 0 ? Ruling::Name : Ruling::Take;
}

bool isStrange(const EntryDifference& found) {
    if (found.bond == Bond::Repeated) return !found.crossed;
    return found.bond == Bond::Common && !found.touched;
}

Ruling ruleOn(const EntryDifference& found, Standing standing) {
    const bool told = found.bond == Bond::Awaited || (found.bond == Bond::Repeated && !isStrange(found));
    const bool costsNothing = holdsNoWork(standing) || (found.emptyHere && standing == Standing::Together);
    return told || costsNothing ? Ruling::Take : Ruling::Name;
}
