#include "memapi/marks.h"

#include "schema/parameters.h"

#include <gtest/gtest.h>

// Whatever it is called: an input's setting goes with it, what belongs to none stays where it is.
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
