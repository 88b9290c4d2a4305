#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/recordlayout.h"
#include "tests/console/blocks.h"

#include <gtest/gtest.h>

#include <algorithm>

// Every bulk block, file and stored entry depends on these: one storage width wrong, and none can be read.
TEST(Records, HaveTheSizesThatConsolesSend) {
    constexpr int collections[kCollectionCount] = {
        1576, 152, 3856, 40, 4128, 392, 12328, 64, 64, 64,  64, 44,  44,  44,  44, 44, 160, 96,
        96,   180, 152,  48, 388,  464, 92,    76, 48, 844, 76, 156, 156, 148, 56, 56, 520, 520};
    const std::vector<int> libraries[kLibraryCount] = {
        {wire::sceneSize()},  {704},      {360}, {328}, {172, 124, 164}, {64}, {64, 64, 64},
        {44, 44, 44, 44, 44}, {160, 152}, {164}, {164}};

    for (int i = 0; i < kCollectionCount; ++i)
        EXPECT_EQ(recordSize(CollectionDesc[i]), collections[i]) << "collection " << i;
    for (int i = 0; i < kLibraryCount; ++i) {
        ASSERT_EQ(LibraryDesc[i].kinds.size(), libraries[i].size());
        for (std::size_t kind = 0; kind < libraries[i].size(); ++kind)
            EXPECT_EQ(recordSize(LibraryDesc[i].kinds[kind]), libraries[i][kind])
                << "library " << i << ", kind " << kind;
    }
    EXPECT_EQ(recordSize(CollectionDesc[2], 0, true), 15328);
}

// A value that lies one byte beside its place leaves most records as long as they are.
TEST(Records, HoldEachValueWhereConsolesLookForIt) {
    std::uint32_t places = 0;
    const auto add = [&](const RecordKind& kind) {
        forEachValue(kind, kind.layout, [&](const RecordValues& each) {
            for (const int part :
                 {int(each.field.module), each.parameter, each.offset, each.count, int(each.kind)})
                places = places * 31 + std::uint32_t(part);
        });
    };
    std::ranges::for_each(CollectionDesc, add);
    for (const LibraryDescription& library : LibraryDesc) std::ranges::for_each(library.kinds, add);
    EXPECT_EQ(places, 2285714130u) << "right only if a console was seen to have it so";
}

// A stored scene is used in place of the live one, so its values must lie where the live ones do.
TEST(Records, ASceneMirrorsTheLiveStorage) {
    std::size_t checked = 0, parameters = 0;
    for (const ElementDescription& element : ElementDesc)
        if (element.area == StorageArea::Scene) parameters += element.parameters.size();
    forEachValue(LibraryDesc[0].kinds[0], 1, [&](const RecordValues& values) {
        if (values.field.mode == InstanceMode::Context) return;
        const auto& parameter = ElementDesc[values.field.module].parameters[values.parameter];
        EXPECT_EQ(values.offset, kRecordHeaderSize + static_cast<int>(parameter.offset)) << parameter.name;
        ++checked;
    });
    EXPECT_EQ(checked, parameters);
    EXPECT_EQ(ElementDesc[kMixPair].parameters[0].offset + kRecordHeaderSize, 523);
}

TEST(Records, ChecksumCoversAllWordsButTheLast) {
    std::vector<std::byte> record(64);
    EXPECT_EQ(computeRecordChecksum(record), 0xFFFFFFFFu);
    EXPECT_FALSE(hasValidChecksum(record));
    stampChecksum(record);
    EXPECT_TRUE(hasValidChecksum(record));
    record[40] = std::byte{1};
    EXPECT_FALSE(hasValidChecksum(record));
    EXPECT_FALSE(hasValidChecksum(std::span(record).first(30)));
}

TEST(Records, AnEarlierLayoutIsRewritten) {
    const RecordKind& monitor = CollectionDesc[24];
    const int oldSize = recordSize(monitor, 0);
    std::vector<std::byte> old(oldSize), current(recordSize(monitor)), again;
    for (int i = 20; i < oldSize - 4; ++i) old[i] = std::byte(i);
    old[0] = std::byte{'T'};
    stampChecksum(old);

    ASSERT_EQ(convertRecord(monitor, old, current), Mem::Done);
    EXPECT_EQ(current[0], std::byte{'T'});
    EXPECT_EQ(current[17], std::byte{1});
    EXPECT_TRUE(hasValidChecksum(current));
    int newFields = 0;
    forEachValue(monitor, 1, [&](const RecordValues& values) {
        if (values.field.module != kSetupMonitor || values.parameter != kMonitorDigitalAssign) return;
        EXPECT_EQ(current[values.offset], std::byte{0});
        ++newFields;
    });
    EXPECT_EQ(newFields, 1);

    again = current;
    EXPECT_EQ(convertRecord(monitor, current, again), Mem::NoLayout);
    EXPECT_EQ(convertRecord(monitor, std::span(old).first(oldSize - 4), again), Mem::WrongSize);
    old[50] = ~old[50];
    EXPECT_EQ(convertRecord(monitor, old, again), Mem::BadChecksum);
    EXPECT_EQ(again, current);
    // Where the switches of an old scene lie isn't known: it is refused, not guessed.
    std::vector<std::byte> scene(wire::sceneSize()), target(scene.size());
    stampChecksum(scene);
    EXPECT_EQ(convertRecord(LibraryDesc[0].kinds[0], scene, target), Mem::NoLayout);
}
