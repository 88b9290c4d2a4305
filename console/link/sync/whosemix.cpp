#include "console/link/sync/whosemix.h"

SinceMixWasProven after(SinceMixWasProven now, MixNews news, unsigned touches) {
    switch (news) {
    case MixNews::Proven:
        return {};
    case MixNews::Begun:
        now.fills = true;
        break;
    case MixNews::Joined:
        return {.missed = touches, .itsMixIsMeant = now.itsMixIsMeant, .fills = true};
    case MixNews::Transferred: // it is the console that the user has chosen
        now.explained = true;
        break;
    case MixNews::Meant:
    case MixNews::SeenEmpty:
        now.itsMixIsMeant = true;
        break;
    case MixNews::SeenMade:
        now.itsMixIsMeant = false;
        break;
    case MixNews::MuchChanged: // once something was missed, it may be another console that tells
        now.explained |= !now.missed;
        break;
    case MixNews::RecallLost:
        now.missesMix = true;
        break;
    case MixNews::Came:
        now.missesMix = false;
        break;
    case MixNews::Taken:
        now.anyIsTaken = true;
        break;
    case MixNews::Missed:
        if (!now.missed) now.missed = touches;
        now.console = Console::Unknown;
        now.explained = false;
        break;
    case MixNews::BreakAmidLibraries:
        now.restIsToCome = true;
        [[fallthrough]];
    case MixNews::Break: // whatever the user has chosen, he has meant the mix that was there
        now.fills = now.itsMixIsMeant = now.anyIsTaken = false;
        break;
    case MixNews::PortGone:
        now.portWasGone = true;
        now.itsMixIsMeant = false;
        break;
    case MixNews::NameFits:
        now.console = Console::Named;
        break;
    case MixNews::SceneFits:
        now.console = Console::Familiar;
        break;
    case MixNews::FirstSceneFits:
        now.console = Console::Alike;
        break;
    case MixNews::SceneDiffers:
        now.console = Console::Doubtful;
        break;
    case MixNews::NoSceneFits:
        now.console = Console::Foreign;
        break;
    }
    return now;
}
