#include "console/link/sync/whosemix.h"

#include <gtest/gtest.h>

#include <vector>

TEST(WhoseMix, IsDoubtedAgainAfterEachBreak) {
    using enum MixNews;
    const struct {
        const char* story;
        std::vector<MixNews> news; // each after one more touch
        SinceMixWasProven then;
    } cases[] = {
        {"a recall explains the mix, until something got lost", {MuchChanged, Missed}, {.missed = 2}},
        {"and none does after that", {Missed, MuchChanged}, {.missed = 1}},
        {"but a transfer does, whatever was lost in it",
         {Missed, Transferred},
         {.missed = 1, .explained = true}},
        {"nobody knows who is there after another loss", {Missed, SceneFits, Missed}, {.missed = 1}},
        {"a scene was recalled before a plug was knocked",
         {Meant, PortGone, Missed},
         {.missed = 3, .portWasGone = true}},
        {"the user has taken the console's mix before a break",
         {Joined, Taken, Meant, Break, Missed},
         {.missed = 1}},
        {"a recall got lost in it", {RecallLost, Break, Missed}, {.missed = 3, .missesMix = true}},
        {"a second break while scenes were to come",
         {BreakAmidLibraries, Missed, Break, Missed},
         {.missed = 2, .restIsToCome = true}},
        {"he goes online with a console that has lost its mix",
         {Missed, SeenEmpty, Joined},
         {.missed = 3, .itsMixIsMeant = true, .fills = true}},
        {"or that had one again when he looked", {SeenEmpty, SeenMade, Joined}, {.missed = 3, .fills = true}},
        {"all is well", {BreakAmidLibraries, Missed, RecallLost, PortGone, NameFits, Proven}, {}},
    };
    for (const auto& c : cases) {
        SinceMixWasProven now;
        unsigned touches = 0;
        for (const MixNews news : c.news) now = after(now, news, ++touches);
        EXPECT_TRUE(now == c.then) << c.story;
    }
}
