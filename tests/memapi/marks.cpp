#include "memapi/marks.h"

#include "schema/parameters.h"

#include <gtest/gtest.h>

// A setting of an input moves with it, whatever its module is called. One that belongs to no input stays.
TEST(Marks, FindWhatHasMovedWithItsChannel) {
    Marks marks;
    const Marks before = marks;
    marks.shifted(kInputs, 0, 3, 1);
    const struct {
        Module module;
        int place;
    } cases[] = {{kInputFader, 3},         {kSetupCueInput, 3}, {kSetupRecallSafeIn, 3},
                 {kBackupInputHA, 3},      {kInputHA, 0},       {kSceneFocusRecallInputPatch, 0},
                 {kSetupPasteFilterIn, 0}, {kSetupGPIInput, 0}, {kMixFader, 0}};
    for (const auto& [module, place] : cases) {
        const ParamAddress at = paramAddress(module, 0, 0);
        EXPECT_EQ(marks.find(at, before.ownersOf(at)), paramAddress(module, 0, place)) << module;
    }
}

// A stereo input moves with both of its sides.
TEST(Marks, FollowPairsThatMove) {
    Marks marks;
    const Marks before = marks;
    marks.shifted(kInputs, 48, 54, 2);
    for (const auto& [from, to] : {std::pair(48, 54), {49, 55}, {50, 48}, {54, 52}, {55, 53}})
        EXPECT_EQ(marks.placeOf(kInputs, before.at(kInputs, from)), to) << from;
}

// A user who has looked at a channel since it moved loses nothing when others move.
TEST(Marks, AMoveConcernsOnlyThoseThatMove) {
    Marks marks;
    marks.shifted(kInputs, 0, 3, 1);
    const Marks::Mark seen = marks.channelsAsAWhole();
    marks.shifted(kInputs, 10, 12, 1);
    EXPECT_FALSE(marks.isOthersSince(paramAddress(kInputFader, kFader, 2), seen));
    EXPECT_TRUE(marks.isOthersSince(paramAddress(kInputFader, kFader, 11), seen));
}
