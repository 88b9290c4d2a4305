/*
 * Patches outputs through the popups of the selected-channel window and compares the console's
 * memory, the popup texts and the questions asked. A source is moved by writing its number to the
 * new port and 0 to its old ones. The last two tests change the channel or destroy the window
 * while a question is open, when the popup's handler is still waiting for the answer. Each test
 * clears the output patches first, because leftovers would add to the questions.
 */
#include "tests/events.h"
#include "tests/questions.h"
#include "tests/selectedchannel/desk.h"
#include "widgets/controls/popup.h"

#include <gtest/gtest.h>

namespace {

constexpr char omni[] = "kPatchOutOmniOutSrc/kOmniOut";
constexpr char slot5[] = "kPatchOutSlotOutSrc/kSlotOut5";
constexpr int Mix1 = 56;

TEST(Patches, areShownAndMovedByTheirSource) {
    Desk desk;
    desk.unpatchOutputs();
    desk.select(4);
    const auto window = desk.open(Desk::MainView);
    auto& direct = in<CPopup>(window, "DirectPopup");
    // Source 35 is the direct out of channel 4: they count from 31 for channel 0.
    desk.set(slot5, 1, 35);
    ASSERT_TRUE(eventually([&] { return direct.text() == "SLOT2-5"; }));
    // Items 1 to 16 are the omni outs, followed by 16 outputs for each slot, so SLOT2-5 is 16 + 16
    // + 5 = 37.
    EXPECT_EQ(direct.currentSelection(), 37);

    // All destinations of the source are given up for the new one, and undo takes it back as one step.
    desk.set(omni, 7, 35);
    // Desk sets this entry to 1, with which the move would stop at a question.
    desk.preferences.values[13] = 0;
    direct.setSelectionConfirm(3);
    // Item 3 is OMNI 3, which the memory counts as 2.
    EXPECT_EQ(desk.get(omni, 2), 35);
    EXPECT_EQ(desk.get(slot5, 1), 0);
    EXPECT_EQ(desk.get(omni, 7), 0);
    desk.memory().MAPI_performUndoRedo(true);
    EXPECT_EQ(desk.get(omni, 2), 0);
    EXPECT_EQ(desk.get(slot5, 1), 35);
    EXPECT_EQ(desk.get(omni, 7), 35);
}

TEST(Patches, areAskedForBeforeOneIsLost) {
    Desk desk;
    desk.unpatchOutputs();
    desk.select(Mix1);
    desk.set(omni, 0, 1);
    desk.set(omni, 1, 2);
    const auto window = desk.open(Desk::MainView);
    auto& port = in<CPopup>(window, "csOutPatchPopup");
    // Only prepares the choice, because it has to run inside questionsDuring, which deals with the
    // box while setSelectionConfirm is still busy. The item is captured by value as the inner
    // function outlives this call.
    const auto choose = [&](int item) { return [&port, item] { port.setSelectionConfirm(item); }; };
    EXPECT_EQ(port.text(), "OMNI 1");

    // Two losses are named here: MIX 1 leaves OMNI 1, and MIX 2 would be pushed off OMNI 2. After
    // a no, the popup must return to the old port as well as the memory.
    EXPECT_EQ(questionsDuring(choose(2), {no}),
              QStringList{"Change patch?\n[MIX 1] : OMNI 1 -> OMNI 2\n\n"
                          "MIX2 is already patched to OMNI 2.\n\n"
                          "Yes to cancel the current MIX 1 output patches."});
    EXPECT_EQ(desk.get(omni, 0), 1);
    EXPECT_EQ(port.text(), "OMNI 1");

    EXPECT_EQ(questionsDuring(choose(3), {yes}),
              QStringList{"Change patch?\n[MIX 1] : OMNI 1 -> OMNI 3\n\n"
                          "Yes to cancel the current MIX 1 output patches."});
    EXPECT_EQ(desk.get(omni, 0), 0);
    EXPECT_EQ(desk.get(omni, 2), 1);

    // A recorder may hang at the others.
    for (const int other : {4, 6}) desk.set(omni, other, 1);
    desk.set(slot5, 1, 1);
    // OMNI 5 already carries MIX 1 and is the target, so it is reported apart from OMNI 7 and
    // SLOT2-5, which a yes would clear.
    EXPECT_EQ(questionsDuring(choose(5), {no}),
              QStringList{"Change patch?\n[MIX 1] : OMNI 3 -> OMNI 5\n\n"
                          "MIX1 is already patched to OMNI 5.\n\n"
                          "Yes to cancel the current MIX 1 output patches.\n\n"
                          "Yes also takes it off OMNI 7, SLOT2-5."});
    // Takes the extra destinations away again; OMNI 5 in particular must be free for the next mix.
    for (const int other : {4, 6}) desk.set(omni, other, 0);
    desk.set(slot5, 1, 0);

    desk.select(Mix1 + 5); // goes nowhere yet
    ASSERT_TRUE(eventually([&] { return port.text() == "NONE"; }));
    // Neither the mix nor the port has a patch to lose, so no box may appear. MIX 6 has source
    // number 6, which the port then holds.
    EXPECT_EQ(questionsDuring(choose(5), {}), QStringList());
    EXPECT_EQ(desk.get(omni, 4), 6);
    desk.preferences.values[5] = 1;
    EXPECT_EQ(questionsDuring(choose(6), {no}).size(), 1);
}

TEST(Patches, stayWhenTheChannelChangesUnderTheQuestion) {
    Desk desk;
    desk.unpatchOutputs();
    desk.select(0);
    desk.set("kPatchInInput/kPatchIn", 0, 1);
    desk.set("kPatchInInput/kPatchIn", 1, 2);
    desk.set(omni, 0, 31);
    const auto window = desk.open(Desk::MainView);
    // Plays the console: it selects channel 1 while the box is open, without pressing a button.
    const auto console = [&](QMessageBox&) { desk.select(1); };
    for (const auto& [popup, item] : {std::pair("csInPatchPopup", 9), {"DirectPopup", 9}}) {
        // The round before ended on channel 1, so the second popup needs channel 0 back before it
        // is used.
        desk.select(0);
        ASSERT_TRUE(eventually([&] { return channelOf(window) == 0; }));
        settle();
        EXPECT_EQ(
            questionsDuring([&] { in<CPopup>(window, popup).setSelectionConfirm(item); }, {console}).size(),
            1)
            << popup;
        EXPECT_EQ(channelOf(window), 1);
    }
    // Neither the channel that was asked about nor the one that took its place may be changed.
    // Item 9 would have ended up in omni 8, which stays at 0.
    EXPECT_EQ(desk.get("kPatchInInput/kPatchIn", 0), 1);
    EXPECT_EQ(desk.get("kPatchInInput/kPatchIn", 1), 2);
    EXPECT_EQ(desk.get(omni, 0), 31);
    EXPECT_EQ(desk.get(omni, 8), 0);
}

// After the box closes, the handler returns into a popup that no longer exists, so it may not
// touch the popup or the window, nor carry out the patch.
TEST(Patches, surviveTheEndOfTheWindowUnderTheQuestion) {
    Desk desk;
    desk.unpatchOutputs();
    desk.set(omni, 0, 31);
    // Not const like the windows elsewhere, since it is destroyed from inside the question.
    auto window = desk.open(Desk::MainView);
    EXPECT_EQ(questionsDuring([&] { in<CPopup>(window, "DirectPopup").setSelectionConfirm(2); },
                              {[&](QMessageBox&) { window.reset(); }})
                  .size(),
              1);
    EXPECT_EQ(desk.get(omni, 0), 31);
}

} // namespace
