#include "console/link/sync/rulings.h"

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
