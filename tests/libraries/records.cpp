/*
 * Tests the records in which settings travel as blocks, for collections and libraries alike.
 * Values are read from the live memory into a record, changed there or damaged, and written back
 * to the same memory or another. A record changed by hand needs its checksum renewed before it is
 * written, or it is refused for that and the check meant is never reached.
 */
#include "tests/libraries/fixture.h"

class Collections : public LibraryTest {
protected:
    // Sizes the buffer by the collection itself, since a wrong size is refused. It uses EXPECT
    // because the assertions that leave a function need one that returns nothing.
    std::vector<std::byte> read(int number, int record) {
        std::vector<std::byte> data(memory.collection(number)->GetRecordSize());
        EXPECT_EQ(memory.collection(number)->ReadRecord(0, record, data), Mem::Done);
        return data;
    }
};

// Records of one memory make another one equal, in every value that a console or a file gets.
TEST_F(Collections, CarryTheirValuesToAnotherMemory) {
    CMixerMemory other;
    other.Init();
    other.Reset(true);
    // With rules on, writing one value could change others, and the records would differ for that
    // reason.
    other.SetApplyRules(false);
    for (int number = 0; number < kCollectionCount; ++number) {
        const RecordKind& kind = CollectionDesc[number];
        // Puts the values that a recall takes over to their maximum, so that they differ from
        // those of a fresh memory wherever the range allows it.
        for (const RecordField& field : kind.fields)
            for (int p = field.firstParameter; field.recalled && p <= field.lastParameter; ++p)
                for (int i = 0; i < memory[field.module].instances(); ++i)
                    put(field.module, i, p, memory[field.module].GetMaxValue(p, i));
        // Each memory knows for itself what can be undone there.
        for (const int list : {0, 1}) put(kSetupTCEventSetting, list, kTCEventCanUndo, 0);
        // With a field that takes its instance from the record, the second try is record 2;
        // otherwise it is the last one.
        const bool channels = std::ranges::count(kind.fields, InstanceMode::Record, &RecordField::mode) > 0;
        const int last = channels ? 2 : kind.records - 1;
        for (int record : {0, last}) {
            std::vector<std::byte> data = read(number, record);
            EXPECT_EQ(memory.collection(number)->ValidateRecord(data), Mem::Done) << number;
            ASSERT_EQ(
                other.collection(number)->WriteRecord(0, record, Change::FromConsole, data, false, kFromRule),
                Mem::Done);
            // Read back from the other memory and compared as bytes, so that a value lost on the
            // way in or out shows.
            std::vector<std::byte> back(data.size());
            other.collection(number)->ReadRecord(0, record, back);
            EXPECT_EQ(back, data) << "collection " << number << ", record " << record;
        }
    }
}

// Nothing that a value may be is taken for damage, or a loaded scene would lose it.
TEST_F(Collections, AllowedValuesAreValid) {
    // Two rounds, with the values at their lowest and at their highest. The limits are asked for
    // each instance, as they may differ.
    for (const bool highest : {false, true}) {
        for (int m = 0; m < kModuleCount; ++m)
            for (int p = 0; memory[m].area() != StorageArea::None && p < memory[m].parameters(); ++p)
                for (int i = 0; i < memory[m].instances(); ++i)
                    put(m, i, p, highest ? memory[m].GetMaxValue(p, i) : memory[m].GetMinValue(p, i));
        // One count runs through both: numbers from kLibraryCount on are collections, and
        // kLibraryCount itself is collection 0.
        for (int number = 0; number < kLibraryCount + kCollectionCount; ++number) {
            CCollectionBase& of =
                number < kLibraryCount ? library(number) : *memory.collection(number - kLibraryCount);
            std::vector<std::byte> record(of.GetRecordSize());
            for (int kind = 0; kind < of.GetNumRecordKinds(); ++kind) {
                // Reads the live values as a record of this kind; no stored entry is involved.
                ASSERT_EQ(of.ReadRecord(kind, 0, record), Mem::Done);
                EXPECT_EQ(of.ValidateRecord(record), Mem::Done) << number << ", kind " << kind;
            }
        }
    }
}

TEST_F(Collections, ShareAModuleAmongTheirRecords) {
    // The 48 instances are shared by records of 12. Record 2 therefore covers 24 to 35: after the
    // write, 23 and 36 are still 0, while 24 and 35 are 5.
    for (int i = 0; i < 48; ++i) put(kSetupUserDefine, i, kUdefFunc, 0);
    std::vector<std::byte> third = read(1, 2);
    for (int i = 0; i < 12; ++i)
        EXPECT_EQ(memory.collection(1)->SetRecordField(
                      {kSetupUserDefine, kUdefFunc, static_cast<std::uint16_t>(i)}, 5, third),
                  Mem::Done);
    // The fields were changed inside the record, so its old checksum no longer fits.
    memory.collection(1)->UpdateRecordChecksum(third);
    ASSERT_EQ(memory.collection(1)->WriteRecord(0, 2, Change::All, third, true, kFromRule), Mem::Done);
    for (int i = 0; i < 48; ++i)
        EXPECT_EQ(get(kSetupUserDefine, i, kUdefFunc), i >= 24 && i < 36 ? 5 : 0) << i;
}

// The memory stays as it was, whatever is wrong with a block from outside.
TEST_F(Collections, RefuseDamagedRecords) {
    CCollectionBase& monitor = *memory.collection(24);
    const std::vector<std::byte> good = read(24, 0);
    const std::vector<std::byte> before(memory.area(StorageArea::Setup).begin(),
                                        memory.area(StorageArea::Setup).end());
    // Takes the record by value and looks at the whole set-up area after the refusal, not just at
    // the values of this collection.
    const auto refused = [&](std::vector<std::byte> data, int code) {
        EXPECT_EQ(monitor.WriteRecord(0, 0, Change::All, data, true, kFromRule), code);
        EXPECT_TRUE(std::ranges::equal(before, memory.area(StorageArea::Setup)));
    };
    std::vector<std::byte> data = good;
    // One bit is changed and the checksum left alone.
    data[40] ^= std::byte{1};
    refused(data, Mem::BadChecksum);
    data = good;
    data[kRecordLayoutOffset + 1] = std::byte{2};
    // With a checksum that fits again, the refusal can come only from the layout. The same goes
    // for the kind below.
    stampChecksum(data);
    refused(data, Mem::NoLayout);
    data = good;
    data[kRecordKindOffset] = std::byte{1};
    stampChecksum(data);
    refused(data, Mem::OutOfRange);
    refused({good.begin(), good.end() - 4}, Mem::WrongSize);
    refused({}, Mem::WrongSize);
    // Reading is strict too: a buffer one byte short is refused, and so is record 1, as this
    // collection has only record 0.
    EXPECT_EQ(monitor.ReadRecord(0, 0, std::span(data).first(data.size() - 1)), Mem::OutOfRange);
    EXPECT_EQ(monitor.ReadRecord(0, 1, data), Mem::OutOfRange);
}

TEST_F(Collections, BlocksAreNotSentBack) {
    std::vector<std::byte> data = read(24, 0);
    // Turns 0 into 1 or 1 into 0, so that the write has a real change to mark.
    memory.collection(24)->SetRecordField({kSetupCue, 1}, 1 - get(kSetupCue, 0, 1), data);
    stampChecksum(data);
    // Clears the marks left from before, so that those found below come from this write.
    memory[kSetupCue].ResetChangeBitmaps(Change::All);
    memory.collection(24)->WriteRecord(0, 0, Change::All, data, true, kFromRule);
    EXPECT_TRUE(memory[kSetupCue].IsChanged(0, 1, Change::Observers));
    // Written with Change::All, and still not marked for the console, or the block would go back
    // to it.
    EXPECT_FALSE(memory[kSetupCue].IsChanged(0, 1, Change::Console));
    EXPECT_TRUE(told(kCollectionChanged));
}

TEST_F(Collections, AWrongNumberOfInputsIsMended) {
    std::vector<std::byte> scene = recordOf(kSceneLibrary, 0);
    // No inputs at all is a wrong number that validation puts right in the record itself: it
    // becomes 56, and the checksum is renewed.
    library(kSceneLibrary).SetRecordField({kNumModules, kInputModuleNum}, 0, scene);
    stampChecksum(scene);
    EXPECT_EQ(library(kSceneLibrary).ValidateRecord(scene), Mem::Done);
    EXPECT_EQ(library(kSceneLibrary).GetRecordField({kNumModules, kInputModuleNum}, scene), 56);
    EXPECT_TRUE(hasValidChecksum(scene));
    // A fader out of range is not mended by validation but reported, unlike the number of inputs.
    library(kSceneLibrary).SetRecordField({kInputFader, kFader}, 5000, scene);
    stampChecksum(scene);
    EXPECT_EQ(library(kSceneLibrary).ValidateRecord(scene), Mem::OutOfRange);
    // From a file it is taken, but without the value that no fader has.
    EXPECT_EQ(library(kSceneLibrary).LoadEntry(4, scene, Change::All, false), Mem::Done);
    EXPECT_EQ(faderOf(4), memory[kInputFader].GetDefaultValue(kFader));
}

// The rights of the console's user don't matter for what the console itself tells.
TEST_F(Collections, TheSetUpComesWithoutTheRightToChangeIt) {
    put(kSetupVESKA, 0, kVESKAPort, 1);
    put(kSetupVESKA, 1, kVESKAPort, 2);
    const std::vector<std::byte> setup = read(0, 0);
    // The live ports are now the reverse of those in the record, so both have to change.
    put(kSetupVESKA, 0, kVESKAPort, 2);
    put(kSetupVESKA, 1, kVESKAPort, 1);
    // Takes the right to the set-up from a user of level 2. The write is marked as coming from the
    // console and from a rule, so it must pass without a refusal being told.
    put(kUK_Mixer_Setup, 0, kCurrentKey, 0);
    put(kUK_UserLevel, 0, kUserLevel, 2);
    events.clear();
    EXPECT_EQ(memory.collection(0)->WriteRecord(0, 0, Change::FromConsole, setup, false, kFromRule),
              Mem::Done);
    EXPECT_EQ(get(kSetupVESKA, 0, kVESKAPort), 1);
    EXPECT_EQ(get(kSetupVESKA, 1, kVESKAPort), 2);
    EXPECT_FALSE(told(kChangeRefused));
}
