/*
 * Checks that the patchers turn the patch values in memory into lists of sources and destinations
 * that refer to each other. The lists follow memory only when SyncFromMemory is called, so each
 * round of stored values needs a new call before it is compared.
 */
#include "tests/rules/rulescase.h"

TEST(Patcher, FollowsThePatchValues) {
    Console& console = Console::fresh();
    CPatcher &in = console.memory.inputPatcher(), &out = console.memory.outputPatcher();
    EXPECT_EQ(in.sources().size(), 120u);
    EXPECT_EQ(in.destinations().size(), 161u);
    EXPECT_EQ(out.sources().size(), 182u);
    EXPECT_EQ(out.destinations().size(), 82u);
    for (const CPatcher* patcher : {&in, &out})
        for (const CPatchPortDst& port : patcher->destinations())
            EXPECT_TRUE(console.memory[port.patch.module].has(port.patch.instance, port.patch.parameter));

    // Clears the inputs first, so that source 56 gets just the two that follow.
    for (int i = 0; i < 56; ++i) console.put({kPatchInInput, i, 0, 0});
    console.put({kPatchInInput, 3, 0, 57});
    console.put({kPatchInInput, 1, 0, 57});
    console.put({kPatchInInput, 0, 0, 200}); // no such source
    // A change to such a value is refused for rack 0 in the request tests, but put() passes the
    // rules by and the patcher shows what is stored.
    console.put({kPatchOutRackSrc, 2, kRackIn2, 31});
    in.SyncFromMemory(console.memory);
    out.SyncFromMemory(console.memory);
    // Patch value 0 means no source and value n means source n - 1, so 57 is found at 56. The
    // reference is used again after the second sync, which therefore has to keep the sources in
    // place.
    const CPatchPortSrc& slot = in.sources()[56];
    EXPECT_STREQ(slot.kind, "SLOT1 IN");
    EXPECT_EQ(slot.number, 0);
    // Ascending order, although input 3 was stored first.
    EXPECT_EQ(slot.destinations, (std::vector{1, 3}));
    EXPECT_EQ(in.destinations()[3].source, 56);
    EXPECT_FALSE(in.destinations()[0].source);
    const CPatchPortSrc& direct = out.sources()[30];
    EXPECT_STREQ(direct.kind, "DIRECT");
    ASSERT_EQ(direct.destinations.size(), 1u);
    EXPECT_STREQ(out.destinations()[direct.destinations[0]].kind, "RACK3 IN");

    console.put({kPatchInInput, 3, 0, 0});
    in.SyncFromMemory(console.memory);
    EXPECT_EQ(slot.destinations, std::vector{1});
    EXPECT_FALSE(in.destinations()[3].source);
}
