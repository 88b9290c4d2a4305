/*
 * Tests the libraries through the memory that owns them: storing and recalling, undo, the editing
 * of the scene list, and access to single values of a stored entry. Most tests put live values,
 * store them, change something, and then read both the live values and the records back. The code
 * that an operation returns is checked as closely as its effect, since each reason for a refusal
 * has its own. Calls marked kRequested are held to the rights of the user.
 */
#include "tests/libraries/fixture.h"

class Library : public LibraryTest {};

// Two scenes with different faders, 100 and 200, show by the fader alone which one is live.
TEST_F(Library, ScenesAreStoredAndRecalled) {
    store(5, 100);
    store(8, 200);
    EXPECT_EQ(noted(kLibLast), 8);
    EXPECT_EQ(library(kSceneLibrary).Recall(0, 0, 5, Change::All), Mem::Done);
    EXPECT_EQ(get(kInputFader), 100);
    ASSERT_TRUE(told(kEntryRecalled));
    EXPECT_EQ(told(kEntryRecalled)->payload[1], 5);

    // Steps from 5 to the next scene in use, which is 8; the unused 6 and 7 are passed over.
    EXPECT_EQ(library(kSceneLibrary).Recall(0, 0, CLibraryBase::Next, Change::All), Mem::Done);
    EXPECT_EQ(get(kInputFader), 200);
    // Nothing is stored behind 8. The two ends answer differently: OutOfRange here, NotAvailable
    // when going back from 5.
    EXPECT_EQ(library(kSceneLibrary).Recall(0, 0, CLibraryBase::Next, Change::All), Mem::OutOfRange);
    EXPECT_EQ(library(kSceneLibrary).Recall(0, 0, CLibraryBase::Previous, Change::All), Mem::Done);
    EXPECT_EQ(library(kSceneLibrary).Recall(0, 0, CLibraryBase::Previous, Change::All), Mem::NotAvailable);

    // The last recall went from 8 to 5, so its undo brings back the fader of 8 and its number. A
    // second undo takes back the first, and 100 is live again.
    EXPECT_EQ(library(kSceneLibrary).RecallUndo(Change::All), Mem::Done);
    EXPECT_EQ(get(kInputFader), 200);
    EXPECT_EQ(noted(kLibLast), 8);
    EXPECT_EQ(library(kSceneLibrary).RecallUndo(Change::All), Mem::Done);
    EXPECT_EQ(get(kInputFader), 100);
    // The preview takes the undo of a recall out of what CanUndo offers, though the recall itself
    // was not touched.
    put(kBackupKeySelect, 0, kKeySelectPreview, 1);
    EXPECT_FALSE(library(kSceneLibrary).CanUndo() & CLibraryBase::OfRecall);
}

TEST_F(Library, RefusalsChangeNothing) {
    store(5, 100);
    library(kSceneLibrary).SetAttribute(5, true, Change::All);
    // Storing and protecting have told events of their own; from here on, the list shows what the
    // refusals tell.
    events.clear();
    const auto before = recordOf(kSceneLibrary, 5);
    const int now = noted(kLibNow);
    CLibraryBase& scenes = library(kSceneLibrary);
    EXPECT_EQ(scenes.Store(0, 0, 5, Change::All), Mem::ProtectedEntry);
    // Scene 0 is a preset, and 301 is one past the last scene.
    EXPECT_EQ(scenes.Store(0, 0, 0, Change::All), Mem::ReadOnlyPreset);
    EXPECT_EQ(scenes.Store(0, 0, 301, Change::All), Mem::OutOfRange);
    // The first argument is the kind of record, and scenes have no kind 1.
    EXPECT_EQ(scenes.Store(1, 0, 6, Change::All), Mem::OutOfRange);
    // Scene 6 was never stored. A recall calls that a bad checksum, while giving it a title
    // answers NotAvailable.
    EXPECT_EQ(scenes.Recall(0, 0, 6, Change::All), Mem::BadChecksum);
    EXPECT_EQ(scenes.SetEntryTitle(5, "x", Change::All), Mem::ProtectedEntry);
    EXPECT_EQ(scenes.SetEntryTitle(6, "x", Change::All), Mem::NotAvailable);
    EXPECT_EQ(scenes.EditClear(5, false, Change::All), Mem::ProtectedEntry);
    // Nothing has been copied or cut yet, so there is nothing to paste.
    EXPECT_EQ(scenes.EditPaste(7, Change::All), Mem::NotAvailable);
    // Scenes are cleared with EditClear. Clear turns them down before protection comes into it, or
    // the answer would be ProtectedEntry.
    EXPECT_EQ(scenes.Clear(5, Change::All), Mem::NotAvailable);
    EXPECT_EQ(library(kInputEQLibrary).Clear(3, Change::All), Mem::ReadOnlyPreset);
    EXPECT_EQ(library(kInputEQLibrary).Clear(60, Change::All), Mem::BadChecksum);

    // From here on the user lacks the rights to recall and to store scenes. The values are put
    // directly and tell no event, as the check below confirms.
    put(kUK_UserLevel, 0, kUserLevel, 2);
    put(kUK_SceneList_Recall, 0, 1, 0);
    put(kUK_SceneList_Store_Sort, 0, 1, 0);
    EXPECT_TRUE(events.empty());
    // Scene 5 exists and could be recalled; it is the mark kRequested that brings in the rights.
    EXPECT_EQ(scenes.Recall(0, 0, 5, Change::All, false, kRequested), Mem::UserRefused);
    EXPECT_EQ(scenes.Store(0, 0, 7, Change::All, kRequested), Mem::UserRefused);
    EXPECT_EQ(scenes.EditCopy(5, Change::All, kRequested), Mem::UserRefused);
    // One event for each of the three requests. The refusals further up told none.
    EXPECT_EQ(events.size(), 3u);
    EXPECT_EQ(told(kChangeRefused)->payload[0], 8);
    // The record is compared byte by byte, so a title or a mark changed in passing would show as
    // well.
    EXPECT_EQ(recordOf(kSceneLibrary, 5), before);
    EXPECT_EQ(noted(kLibNow), now);
}

// The right to recall entries is none to change the channel.
TEST_F(Library, ARecallKeepsToTheRightsOfTheUser) {
    put(kInputEQ, 3, kEQ1G, 50);
    library(kInputEQLibrary).Store(0, 3, 100, Change::All);
    put(kUK_UserLevel, 0, kUserLevel, 2);
    put(kUK_LibraryList_Recall, 0, 1, 1);
    // Channel 7 is the one channel without the right; the other 55 have it.
    for (int i = 0; i < 56; ++i) put(kUK_Input_Processing, i, 1, i != 7);
    const int before = get(kInputEQ, 7, kEQ1G);
    events.clear();
    EXPECT_EQ(library(kInputEQLibrary).Recall(0, 7, 100, Change::All, false, kRequested), Mem::UserRefused);
    EXPECT_EQ(get(kInputEQ, 7, kEQ1G), before);
    // One refusal is told once, not once for each value of the channel.
    EXPECT_EQ(std::ranges::count(events, kChangeRefused, &MemEventRecord::event), 1);
    EXPECT_EQ(told(kChangeRefused)->payload[0], 2);
    // The same entry goes into channel 8, which proves that the right to channel 7 was missing and
    // not the one to the library.
    EXPECT_EQ(library(kInputEQLibrary).Recall(0, 8, 100, Change::All, false, kRequested), Mem::Done);
    EXPECT_EQ(get(kInputEQ, 8, kEQ1G), 50);
}

// A damaged scene is refused as a whole: nothing of it reaches the faders.
TEST_F(Library, ADamagedSceneIsNotRecalled) {
    store(5, 100);
    // Differs from the 100 in the scene, so that a recall that got part of the way would be seen.
    put(kInputFader, 0, kFader, 300);
    // Flips one bit in the stored record itself, past the functions that would renew the checksum.
    library(kSceneLibrary).GetEntryContext(5)[700] ^= std::byte{1};
    events.clear();
    EXPECT_EQ(library(kSceneLibrary).Recall(0, 0, 5, Change::All), Mem::BadChecksum);
    EXPECT_EQ(get(kInputFader), 300);
    EXPECT_TRUE(events.empty());
    // Works out anew which entries are in use by looking at the records, so the damaged one drops
    // out.
    library(kSceneLibrary).RebuildEntryMarks();
    EXPECT_FALSE(library(kSceneLibrary).IsEntryUsed(5));
}

TEST_F(Library, ChannelsTakeTheEntriesOfOthers) {
    put(kInputEQ, 3, kEQ1G, 50);
    ASSERT_EQ(library(kInputEQLibrary).Store(0, 3, 100, Change::All), Mem::Done);
    // Stored from channel 3 and recalled into 40: an entry doesn't belong to the channel it came
    // from. Channels run from 0 to 55, so 56 is refused.
    ASSERT_EQ(library(kInputEQLibrary).Recall(0, 40, 100, Change::All), Mem::Done);
    EXPECT_EQ(get(kInputEQ, 40, kEQ1G), 50);
    EXPECT_EQ(library(kInputEQLibrary).Recall(0, 56, 100, Change::All), Mem::OutOfRange);

    put(kMixFader, 2, kFader, 700);
    put(kMixEQ, 2, kEQ1G, -30);
    put(kMixToMatrix, 2, 4, 1);
    // Kind 0 is a mix and kind 1 a matrix. Entry 9 goes from mix 2 to matrix 5, and from there on
    // as entry 10.
    ASSERT_EQ(library(kOutputChannelLibrary).Store(0, 2, 9, Change::All), Mem::Done);
    ASSERT_EQ(library(kOutputChannelLibrary).Recall(1, 5, 9, Change::All), Mem::Done);
    EXPECT_EQ(get(kMatrixFader, 5), 700);
    EXPECT_EQ(get(kMatrixEQ, 5, kEQ1G), -30);
    ASSERT_EQ(library(kOutputChannelLibrary).Store(1, 5, 10, Change::All), Mem::Done);
    // Filled with ones, so that the 48 zeros behind the record of 124 bytes prove that the export
    // wrote to the very end: 172 - 124 = 48.
    std::vector<std::byte> exported(172, std::byte{1});
    ASSERT_EQ(library(kOutputChannelLibrary).ExportEntry(10, exported), Mem::Done);
    EXPECT_TRUE(hasValidChecksum(std::span(exported).first(124)));
    EXPECT_EQ(std::ranges::count(std::span(exported).subspan(124), std::byte{0}), 48);
    EXPECT_EQ(library(kOutputChannelLibrary).LoadEntry(11, exported, Change::All, false), Mem::Done);
    // Values that a mix has and a matrix lacks come back as their defaults.
    ASSERT_EQ(library(kOutputChannelLibrary).Recall(0, 7, 11, Change::All), Mem::Done);
    EXPECT_EQ(get(kMixFader, 7), 700);
    // Mix 2 had 1 here, but the way through the matrix has lost it, and the default takes its
    // place.
    EXPECT_EQ(get(kMixToMatrix, 7, 4), memory[kMixToMatrix].GetInstanceDefault(0, 4));
}

TEST_F(Library, EffectsThatNeedTwoUnitsStayOut) {
    put(kEffect, 0, kEffectType, 41);
    ASSERT_EQ(library(kEffectLibrary).Store(0, 0, 150, Change::All), Mem::Done);
    const int before = get(kEffect, 3, kEffectType);
    // The same entry is refused for unit 3 and taken by unit 2.
    EXPECT_EQ(library(kEffectLibrary).Recall(0, 3, 150, Change::All), Mem::EffectNotAllowed);
    EXPECT_EQ(get(kEffect, 3, kEffectType), before);
    // The number is noted for the unit even though its effect stays as it was.
    EXPECT_EQ(get(kBackupEffectLibrary, 3), 150);
    EXPECT_EQ(library(kEffectLibrary).Recall(0, 2, 150, Change::All), Mem::Done);
}

// Goes through the presets of all libraries in each kind of record they have.
TEST_F(Library, PresetsAreComplete) {
    for (int number = 0; number < kLibraryCount; ++number)
        for (int entry = library(number).GetFirstNumber(); entry <= library(number).GetLastNumber(); ++entry)
            for (int kind = 0; kind < library(number).GetNumRecordKinds(); ++kind) {
                EXPECT_EQ(library(number).Recall(kind, 0, entry, Change::All), Mem::Done)
                    << number << ' ' << entry;
                // Validation works on a copy, because it may mend the record it is given.
                std::vector<std::byte> record = recordOf(number, entry);
                EXPECT_EQ(library(number).ValidateRecord(record), Mem::Done) << number << ' ' << entry;
            }
    // Titles are filled up to 16 characters with spaces; an unused scene has nothing but spaces.
    EXPECT_EQ(library(kEffectLibrary).GetTitle(49), "Reserved        ");
    EXPECT_EQ(library(kSceneLibrary).GetTitle(0), "Initial Data    ");
    EXPECT_EQ(library(kSceneLibrary).GetTitle(7), "                ");
    EXPECT_EQ(library(kSceneLibrary).GetEntryNumberText(300), "300.");
}

// The numbers in the memory may come from a file or the console; the buffers behind them do not.
TEST_F(Library, UndoNeedsItsOwnBuffer) {
    store(5, 100);
    store(5, 200);
    // The undo swaps the two versions of scene 5: the first brings back 100, the second 200 again.
    EXPECT_EQ(library(kSceneLibrary).StoreUndo(Change::All), Mem::Done);
    EXPECT_EQ(faderOf(5), 100);
    EXPECT_EQ(library(kSceneLibrary).StoreUndo(Change::All), Mem::Done);
    EXPECT_EQ(faderOf(5), 200);
    EXPECT_EQ(library(kSceneLibrary).Recall(0, 0, 5, Change::All), Mem::Done);
    store(6, 300); // from here on the recall can't be taken back
    // Claims by number alone that something can be undone, as a loaded file might. The recall must
    // still be refused.
    put(kBackupLibrary, kSceneLibrary, kLibUndoStatus, 7);
    EXPECT_EQ(library(kSceneLibrary).RecallUndo(Change::All), Mem::NotAvailable);
    // A preset, a scene stored over, one stored in an empty place, and one never stored: whatever
    // number the memory names, no undo comes of it.
    for (const int entry : {0, 5, 6, 300}) {
        put(kBackupLibrary, kSceneLibrary, kLibStoreUndoNum, entry);
        EXPECT_EQ(library(kSceneLibrary).StoreUndo(Change::All), Mem::NotAvailable);
    }
    EXPECT_EQ(faderOf(5), 200);
}

TEST_F(Library, AClearedSceneIsToldToTheConsole) {
    store(7, 1);
    events.clear();
    EXPECT_EQ(library(kSceneLibrary).EditClear(7, true, Change::All), Mem::Done);
    ASSERT_TRUE(told(kEditCleared));
    // The event has to carry the mark for the console among its kinds.
    EXPECT_TRUE(told(kEditCleared)->kinds & Change::Console);
}

// The last scene leaves the list when another one comes in; it must be there again after the undo.
TEST_F(Library, AnInsertionLosesNoScene) {
    store(10, 100);
    store(300, 999);
    CLibraryBase& scenes = library(kSceneLibrary);
    scenes.EditCopy(10, Change::All);
    // Scenes from 5 on move up by one: 10 becomes 11, and 300 leaves the list. The empty 299 takes
    // its place, hence the -1.
    ASSERT_EQ(scenes.EditInsert(5, Change::All), Mem::Done);
    EXPECT_EQ(faderOf(5), 100);
    EXPECT_EQ(faderOf(11), 100);
    EXPECT_EQ(faderOf(300), -1);
    ASSERT_EQ(scenes.EditUndo(Change::All), Mem::Done);
    EXPECT_EQ(faderOf(300), 999);
    EXPECT_EQ(faderOf(5), -1);
    // The insertion would push scene 300 out, so its protection forbids it, though the new scene
    // goes to 5.
    scenes.SetAttribute(300, true, Change::All);
    EXPECT_EQ(scenes.EditInsert(5, Change::All), Mem::ProtectedEntry);

    // The order counts, not where the records lie.
    ASSERT_EQ(scenes.EditCut(7, false, Change::All), Mem::Done);
    // The stored scenes outlast this reset. The cut moved what lay behind 7 down by one, so 10 is
    // found at 9 and 300 at 299.
    memory.Reset(false);
    EXPECT_EQ(faderOf(9), 100);
    EXPECT_EQ(faderOf(299), 999);
}

TEST_F(Library, OnlyAnOrderOfAllScenesIsTaken) {
    store(5, 100);
    CLibraryBase& scenes = library(kSceneLibrary);
    std::vector<std::byte> map(scenes.GetNumberMapSize()), old(map.size());
    scenes.GetNumberMap(map);
    old = map;
    // The map has two bytes for each place, the high one first. Bytes 11 and 13 are the low bytes
    // of places 5 and 6, so the swap exchanges these two scenes.
    std::swap(map[11], map[13]);
    EXPECT_EQ(scenes.SetNumberMap(map), Mem::Done);
    EXPECT_EQ(faderOf(6), 100);
    // Written to place 10: 1 and 6 would then be there twice and another scene nowhere, and the
    // other two numbers are no scenes at all.
    for (const int wrong : {1, 6, 301, 0xFFFF}) {
        storeBigEndian(map.data() + 20, static_cast<std::uint16_t>(wrong));
        EXPECT_EQ(scenes.SetNumberMap(map), Mem::WrongSize);
    }
    EXPECT_EQ(scenes.SetNumberMap(std::span(map).first(600)), Mem::WrongSize);
    // The refused maps have left the order of the one accepted before.
    EXPECT_EQ(faderOf(6), 100);
}

TEST_F(Library, SceneItemsAreChangedWithoutARecall) {
    SceneItems items(memory);
    store(5, 100);
    auto loose = recordOf(kSceneLibrary, 5);
    // The same calls must work on a stored scene, on kNoEntry, and on a loose record that lies in
    // no library.
    for (SceneItems::Scene scene :
         {SceneItems::Scene(5), SceneItems::Scene(kNoEntry), SceneItems::Scene(loose)}) {
        EXPECT_EQ(items.SetInPatchLink(scene, {2, true}, Change::All), Mem::Done);
        EXPECT_EQ(items.SetInPatchLink(scene, {3, true}, Change::All), Mem::OutOfRange);
        EXPECT_EQ(items.SetComment(scene, "Intro", Change::All), Mem::Done);
        // A comment holds 32 characters. "Intro" comes back with 27 zeros behind it, and 33
        // characters are refused rather than cut.
        EXPECT_EQ(items.SetComment(scene, std::string(33, 'x'), Change::All), Mem::OutOfRange);
        EXPECT_EQ(items.SetMidiMessage(scene, {{1, 2, 3}, true}, Change::All), Mem::Done);
        EXPECT_EQ(items.SetDateTime(scene, {1, 2, 3, 4, 5, 6}, Change::All), Mem::Done);
        // Outputs end at 11 and their values at 4; this call and the next are one past each.
        EXPECT_EQ(items.SetGPIOut(scene, 12, 1, Change::All), Mem::OutOfRange);
        EXPECT_EQ(items.SetGPIOut(scene, 11, 5, Change::All), Mem::OutOfRange);
        EXPECT_EQ(items.SetGPIOut(scene, 11, 4, Change::All), Mem::Done);
        SceneItems::Link link;
        SceneItems::Midi midi;
        SceneItems::DateTime time;
        std::string comment;
        int value = 0;
        EXPECT_EQ(items.GetInPatchLink(scene, link), Mem::Done);
        EXPECT_EQ(items.GetComment(scene, comment), Mem::Done);
        EXPECT_EQ(items.GetMidiMessage(scene, midi), Mem::Done);
        EXPECT_EQ(items.GetDateTime(scene, time), Mem::Done);
        EXPECT_EQ(items.GetGPIOut(scene, 11, value), Mem::Done);
        // The refused calls in between have left no trace: the link is 2 and not 3, the output 4
        // and not 5.
        EXPECT_TRUE(link.number == 2 && link.on && midi.messages[2] == 3 && midi.on && time[5] == 6 &&
                    value == 4);
        EXPECT_EQ(comment, "Intro" + std::string(27, '\0'));
    }
    // The link was set in three scenes, but the event is told once.
    EXPECT_EQ(std::ranges::count(events, kSceneInPatchLinkSet, &MemEventRecord::event), 1);
    // A change inside a record has to renew its checksum, or the scene would count as damaged at
    // the next recall.
    EXPECT_TRUE(library(kSceneLibrary).IsEntryUsed(5, true) && hasValidChecksum(loose));
    EXPECT_TRUE(memory.contextIsLive());

    library(kSceneLibrary).SetAttribute(5, true, Change::All);
    EXPECT_EQ(items.SetDateTime(5, {}, Change::All), Mem::ProtectedEntry);
    EXPECT_EQ(items.SetInPatchLink(0, {}, Change::All), Mem::ReadOnlyPreset);
    EXPECT_EQ(library(kSceneLibrary).SetEntryParam(5, {kInputFader}, 5, Change::All), Mem::ProtectedEntry);
    // The attribute can be changed even while it protects the entry; otherwise protection could
    // never be lifted this way. It also makes the next two answers speak of the address and not of
    // protection.
    EXPECT_EQ(library(kSceneLibrary).SetEntryParam(5, {kBackupLibraryAttribute}, 0, Change::All), Mem::Done);
    EXPECT_EQ(library(kSceneLibrary).SetEntryParam(5, {kInputFader, 0, 999}, 5, Change::All),
              Mem::OutOfRange);
    EXPECT_EQ(library(kSceneLibrary).SetEntryParam(5, {16383, 9, 9}, 5, Change::All), Mem::OutOfRange);
}

// Rules reach beyond the scene, into the meters, mirrors and set-up of the live one.
TEST_F(Library, WorkOnAStoredSceneLeavesTheLiveOneAlone) {
    store(5, 100);
    std::vector<std::byte> before;
    const StorageArea areas[] = {StorageArea::Scene, StorageArea::Setup, StorageArea::Backup};
    for (const StorageArea area : areas)
        before.insert(before.end(), memory.area(area).begin(), memory.area(area).end());
    // The live fader must not follow the 55. The change of the pair below is the harder case, as
    // it has effects on other values.
    EXPECT_EQ(library(kSceneLibrary).SetEntryParam(5, {kInputFader}, 55, Change::All), Mem::Done);
    EXPECT_EQ(library(kSceneLibrary).SetEntryParam(5, {kMixPair}, 1, Change::All), Mem::Done);
    std::vector<std::byte> after;
    for (const StorageArea area : areas)
        after.insert(after.end(), memory.area(area).begin(), memory.area(area).end());
    EXPECT_EQ(faderOf(5), 55);
    // Compares the three areas byte by byte, whichever value a rule might have reached.
    EXPECT_EQ(after, before);
}

// Reaches into an entry in two ways, as a block and as an array of a parameter, without recalling
// it.
TEST_F(Library, ValuesOfOtherEntriesAreReachedInTheirRecords) {
    CLibraryBase& equalisers = library(kInputEQLibrary);
    put(kInputEQ, 3, kEQ1G, -50);
    put(kInputEQ, 3, kEQ2G, 60);
    ASSERT_EQ(equalisers.Store(0, 3, 100, Change::All), Mem::Done);
    std::array<std::byte, 9> words;
    ASSERT_EQ(equalisers.GetEntryBlock(100, kInputEQ, 0, kEQ1G, kEQ1G, words), Mem::Done);
    // The value is in the first four bytes, high byte first. Four bytes of room are still too few
    // for the block, as the next call shows.
    EXPECT_EQ(loadBigEndian<std::int32_t>(words.data()), -50);
    EXPECT_EQ(equalisers.GetEntryBlock(100, kInputEQ, 0, kEQ1G, kEQ1G, std::span(words).first(4)),
              Mem::BufferTooSmall);
    // Replaces the value alone; the bytes behind it go back as they were read.
    storeBigEndian(words.data(), 70);
    EXPECT_EQ(equalisers.SetEntryBlock(100, kInputEQ, 0, kEQ1G, kEQ1G, words, Change::All), Mem::Done);
    EXPECT_EQ(equalisers.GetEntryField(100, {kInputEQ, kEQ1G}), 70);

    std::array<std::byte, 2> value;
    ASSERT_EQ(equalisers.GetEntryParamArray(100, kInputEQ, kEQ2G, value), Mem::Done);
    // The bytes of one gain are written unchanged to another, which thereby takes over its 60.
    EXPECT_EQ(equalisers.SetEntryParamArray(100, kInputEQ, kEQ1G, value, Change::All), Mem::Done);
    EXPECT_EQ(equalisers.GetEntryField(100, {kInputEQ, kEQ1G}), 60);
    EXPECT_EQ(equalisers.SetEntryParamArray(100, kInputEQ, kEQ1G, {}, Change::All), Mem::BufferTooSmall);
    // A fader is no part of an equaliser's record, so it has no place there.
    EXPECT_EQ(equalisers.GetEntryParamArray(100, kMixFader, kFader, value), Mem::OutOfRange);
    EXPECT_EQ(equalisers.SetEntryParamArray(3, kInputEQ, kEQ1G, value, Change::All), Mem::ReadOnlyPreset);
    EXPECT_TRUE(equalisers.IsEntryUsed(100, true));
}
