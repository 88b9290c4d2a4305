#include "memapi/partingreason.h"

QString wordsFor(const PartingReason& reason) {
    using enum PartingReason::Kind;
    switch (reason.kind) {
    case SessionOpened:
        return "the session was opened from a file";
    case SessionBegun:
        return "the session was begun without the console's mix";
    case ChangedOffline:
        return "changes were made offline";
    case ChangedAlone:
        return reason.about + " was changed without the console";
    case MayBeChangedAlone:
        return reason.about + " may have been changed without the console";
    case RecalledAlone:
        return reason.about + " was recalled without the console";
    case AnotherConsole:
        return "another console has answered";
    case AnotherShow:
        return "the console's mix wasn't from this show";
    case CameBackEmpty:
        return "the console came back empty";
    case CameBackAsAtFirst:
        return "the console came back at scene 000, perhaps empty";
    case CameBackWithoutMix:
        return "the console came back without most of this mix";
    case BrokeOff:
        return "the transfer didn't finish";
    }
    return {};
}

QString lineFor(const PartingReason& reason) {
    const bool isLoss = reason.mixIsLost && reason.kind != PartingReason::BrokeOff;
    return wordsFor(reason) + (isLoss ? ": Re-Synchronize tells what it has by now" : "");
}
