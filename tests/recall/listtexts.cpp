#include "console/SourceFiles/recall/listtexts.h"
#include "tests/libraries/fixture.h"

class ListTexts : public LibraryTest {};

TEST_F(ListTexts, CarryNames) {
    put(kNameInputChannel, 0, 0, 0x4B69636B);
    std::string text;
    csvWriteNames(memory, kNameInputChannel, 0, 2, text);
    EXPECT_TRUE(text.starts_with("_01,Kick\r\n_02,"));

    std::string_view read = "\n_03,Vo\r\n_3,Vox\r\n_09,Vox\r\n _04 ,\x01"
                            "bcdef\r\nnothing\r\n_05,end";
    EXPECT_EQ(csvReadNames(memory, kNameInputChannel, 10, 8, read), Mem::Done);
    EXPECT_EQ(get(kNameInputChannel, 12), 0x566F2020);
    EXPECT_EQ(get(kNameInputChannel, 13), 0x20626364);
    EXPECT_EQ(get(kNameInputChannel, 14), 0x656E6420);
    EXPECT_EQ(csvReadNames(memory, kNameInputChannel, 0, 8, read), kNothingRead);
}

TEST_F(ListTexts, CarryTitles) {
    store(7, 100);
    std::string_view read = "_007,Sunday\x02\r\n_008,empty entry\r\n_999,x\r\n";
    EXPECT_EQ(csvReadTitles(memory, kSceneLibrary, read), Mem::Done);
    EXPECT_EQ(library(kSceneLibrary).GetTitle(7), "Sunday\x7F         ");
    std::string text;
    csvWriteTitles(memory, kSceneLibrary, text);
    EXPECT_NE(text.find("_006,\r\n_007,Sunday"), text.npos);
    EXPECT_EQ(csvSectionSize(6), 11536);
    EXPECT_EQ(csvSectionSize(5), 1525);
}

TEST_F(ListTexts, CarryPatches) {
    std::string inputs, outputs;
    put(kPatchInInput, 0, 0, 10);
    put(kPatchOutSlotOutSrc, 1, 2, 31);
    csvWritePatches(memory, PatchList::Inputs, inputs);
    csvWritePatches(memory, PatchList::Outputs, outputs);
    EXPECT_TRUE(inputs.starts_with("CH 1,AD10\r\nCH 2,AD 2\r\n"));
    EXPECT_NE(outputs.find("\r\nS2 3,DI 1\r\n"), outputs.npos);

    std::string changed = inputs;
    changed.replace(changed.find("AD10"), 4, "AD 7");
    changed.replace(changed.find("CH 2,AD 2"), 9, "CH 2,what");
    std::string damaged = changed;
    damaged.replace(damaged.find("CH 3"), 4, "CH 4");
    std::string_view read = damaged;
    EXPECT_EQ(csvReadPatches(memory, PatchList::Inputs, read), kNothingRead);
    EXPECT_EQ(get(kPatchInInput), 10);
    read = changed;
    EXPECT_EQ(csvReadPatches(memory, PatchList::Inputs, read), Mem::Done);
    EXPECT_EQ(get(kPatchInInput, 0), 7);
    EXPECT_EQ(get(kPatchInInput, 1), 2);
    EXPECT_TRUE(read.empty());
}
