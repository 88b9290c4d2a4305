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
    };
    for (const auto& c : cases) {
        Standing now = Blank;
        for (const LinkEvent event : c.events) now = after(now, event);
        EXPECT_EQ(now, c.then) << c.story;
    }
}
