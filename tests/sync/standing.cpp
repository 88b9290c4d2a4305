#include "console/link/sync/standing.h"

#include <gtest/gtest.h>

#include <vector>

TEST(Standing, FollowsTheEvening) {
    using enum Standing;
    using enum LinkEvent;
    const struct {
        const char* story;
        std::vector<LinkEvent> events; // of a new session
        Standing then;
    } cases[] = {
        {"started beside a console", {MixCame, MixProven, AllProven}, Together},
        {"a show is prepared before a console appears", {Work, MixCame, AllProven}, Apart},
        {"work begins while the libraries come", {MixCame, Work}, Together},
        {"the mix that came is of a console that is gone", {MixCame, Break, Work}, Apart},
        {"the mix agrees again after a break", {TransferOfAll, Break, MixProven}, MixOnly},
        {"everything does", {TransferOfAll, Break, MixProven, AllProven}, Together},
        {"another show is sent without its scenes", {Parting, TransferOfMix}, MixOnly},
        {"nor does the mix make up for a break", {TransferOfAll, Break, TransferOfMix}, MixOnly},
        {"the same show is sent without them", {TransferOfAll, TransferOfMix}, Together},
        {"nothing else brings two together", {Parting, Work, Break, MixProven, AllProven}, Apart},
        {"but that one of them goes online", {Parting, Joining, MixProven}, MixOnly},
        {"scenes that were to come before a break still do",
         {TransferOfAll, BreakAmidLibraries, MixProven},
         Together},
        {"the console refuses a show", {Parting, TransferOfAll, TransferRefused}, Apart},
        {"it refuses one whose mix it has",
         {Parting, TransferOfMix, TransferOfAll, TransferRefused},
         MixOnly},
        {"or one that it may have", {TransferOfAll, Break, TransferOfAll, TransferRefused}, Apart},
    };
    for (const auto& c : cases) {
        LinkState now;
        for (const LinkEvent event : c.events) now = after(now, event);
        EXPECT_EQ(now.standing, c.then) << c.story;
    }
}

TEST(Standing, IsDoubtedAgainAfterEachBreak) {
    using enum LinkEvent;
    const struct {
        const char* story;
        std::vector<LinkEvent> events; // each after one more touch
        SinceMixWasProven then;
    } cases[] = {
        {"a recall explains the mix, until something got lost", {MuchChanged, Missed}, {.missed = 2}},
        {"and none does after that", {Missed, MuchChanged}, {.missed = 1}},
        {"but a transfer does, whatever was lost in it",
         {Missed, Transferred},
         {.missed = 1, .explained = true}},
        {"a scene was recalled before a plug was knocked",
         {Recalled, PortGone, Missed},
         {.missed = 3, .portWasGone = true}},
        {"the user has taken the console's mix before a break",
         {Joining, Taken, Meant, Break, Missed},
         {.missed = 1}},
        {"a recall got lost in it", {RecallLost, Break, Missed}, {.missed = 3, .recallIsLost = true}},
        {"a second break while scenes were to come",
         {BreakAmidLibraries, Missed, Break, Missed},
         {.missed = 2, .restIsToCome = true}},
        {"he goes online with a console that has lost its mix",
         {Missed, SeenEmpty, Joining},
         {.missed = 3, .itsMixIsMeant = true, .isChosen = true}},
        {"or that had one again when he looked",
         {SeenEmpty, SeenMade, Joining},
         {.missed = 3, .isChosen = true}},
        {"all is well", {BreakAmidLibraries, Missed, RecallLost, PortGone, MixProven}, {}},
    };
    for (const auto& c : cases) {
        LinkState now;
        now.since.console = Console::Familiar; // which nobody knows any more after a loss
        unsigned touches = 0;
        for (const LinkEvent event : c.events) now = after(now, event, ++touches);
        EXPECT_TRUE(now.since == c.then) << c.story;
    }
}
