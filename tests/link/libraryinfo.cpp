#include "console/link/liverecords.h"
#include "tests/link/fixture.h"

#include <QDateTime>

namespace {

class LibraryInfo : public testing::Test {
protected:
    QObject& entry(int kind, int number, bool fromFile = false) {
        QObject* object = nullptr;
        EXPECT_EQ(link.api->MAPI_libraryInfo(kind, number, &object, nullptr, fromFile, 0), S_OK);
        return *object;
    }
    void select(int channel) { link.set(kBackupKeySelect, kKeySelectSelCh, 0, channel); }

    Link link;
};

} // namespace

TEST_F(LibraryInfo, NamesEachEntryOnce) {
    EXPECT_EQ(&entry(3, 5), &entry(3, 5));
    EXPECT_NE(&entry(3, 5), &entry(3, 5, true));
    QObject* object = &link.api->document();
    TLibraryRange range;
    EXPECT_EQ(link.api->MAPI_libraryInfo(1, 1, &object, &range, false, 0), S_OK); // patches have no windows
    EXPECT_EQ(object, nullptr);
    EXPECT_EQ(range.recordSize, 704u);
    EXPECT_EQ(link.api->MAPI_libraryInfo(7, 0, nullptr, &range, false, 0), S_OK);
    EXPECT_EQ(std::tuple(range.first, range.highest, range.lastFixed), std::tuple(1, 199, 41));
    EXPECT_EQ(link.api->MAPI_libraryInfo(-2, 0, nullptr, &range, false, 0), S_OK);
    EXPECT_EQ(std::tuple(range.highest, range.recordSize), std::tuple(4, 152u));
    EXPECT_EQ(link.api->MAPI_libraryInfo(11, 0, nullptr, &range, false, 0), E_FAIL);
    EXPECT_EQ(link.api->MAPI_libraryInfo(-37, 0, nullptr, &range, false, 0), E_FAIL);
}

TEST(LibraryDestinations, DependOnLibraryAndChannel) {
    using To = std::optional<LiveRecord>;
    const struct {
        int library, channel, variant;
        To to;
    } cases[] = {{0, 83, 0, To({0, 0})},  {3, 55, 0, To({0, 55})}, {3, 56, 0, To()}, {4, 55, 0, To()},
                 {4, 75, 0, To({1, 3})},  {6, 82, 0, To({2, 2})},  {6, 83, 0, To()}, {7, 9, 1, To({1, 9})},
                 {7, 71, 1, To({2, 15})}, {8, 7, 0, To({0, 7})},   {8, 8, 0, To()},  {9, 3, 0, To({0, 3})},
                 {9, -1, 0, To()},        {1, 0, 0, To()},         {10, 0, 0, To()}};
    for (const auto& [library, channel, variant, to] : cases)
        EXPECT_EQ(recallDestination(library, channel, variant), to) << library << ' ' << channel;
}

TEST_F(LibraryInfo, StoresAndRecallsWhereTheConsoleIs) {
    select(5);
    link.set(kInputEQ, kEQ4G, 5, 120);
    QObject& curve = entry(5, 60);
    curve.setProperty("lib_store", 0);
    EXPECT_TRUE(curve.property("lib_valid").toBool());
    select(9);
    curve.setProperty("lib_recall_lib", 0);
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 9), 120);

    select(60); // a mix
    curve.setProperty("lib_recall_lib", 0);
    EXPECT_EQ(curve.property("lib_recallstoreerr"), "Different Kinds of Data");
    EXPECT_FALSE(curve.property("lib_has_undo").toBool());
    EXPECT_TRUE(entry(5, 40).property("lib_read_only").toBool());
    EXPECT_FALSE(entry(5, 41).property("lib_read_only").toBool());
}

TEST_F(LibraryInfo, TakesBackWhatWasDoneToTheEntry) {
    QObject& scene = entry(0, 5);
    link.set(kInputFader, kFader, 0, 300);
    scene.setProperty("lib_store", 0);
    const QByteArray first = scene.property("lib_buffer").toByteArray();
    scene.setProperty("lib_clear_undo", true);
    scene.setProperty("lib_undo", true); // has nothing to take back
    link.set(kInputFader, kFader, 0, 400);
    scene.setProperty("lib_title", "Overture");
    scene.setProperty("lib_comment", QString(40, 'x'));
    scene.setProperty("lib_store", 0);
    const QByteArray last = scene.property("lib_buffer").toByteArray();

    for (int round = 0; round < 2; ++round) {
        scene.setProperty("lib_undo", true);
        EXPECT_EQ(scene.property("lib_buffer").toByteArray(), first) << round;
        scene.setProperty("lib_undo", true);
        EXPECT_EQ(scene.property("lib_buffer").toByteArray(), last) << round;
    }
    scene.setProperty("lib_clear", true);
    EXPECT_FALSE(scene.property("lib_valid").toBool());
    scene.setProperty("lib_undo", true);
    EXPECT_TRUE(scene.property("lib_valid").toBool());

    // UNDO after a recall brings back the mix, not the entry.
    scene.setProperty("lib_clear_undo", true);
    link.set(kInputFader, kFader, 0, 77);
    scene.setProperty("lib_recall_lib", 0);
    EXPECT_NE(link.value(kInputFader, kFader, 0), 77);
    scene.setProperty("lib_undo", true);
    EXPECT_EQ(link.value(kInputFader, kFader, 0), 77);
}

TEST_F(LibraryInfo, KnowsWhatASceneCarries) {
    for (const bool fromFile : {false, true}) {
        SCOPED_TRACE(fromFile);
        QObject& scene = entry(0, 5, fromFile);
        scene.setProperty("lib_title", "nothing there");
        EXPECT_EQ(scene.property("lib_recallstoreerr"), "Not available.");
        EXPECT_EQ(scene.property("lib_in_patch_num"), -2);
        EXPECT_EQ(scene.property("lib_midi_msg").toByteArray(), QByteArray());
        const QDateTime before = QDateTime::currentDateTime().addSecs(-1);
        scene.setProperty("lib_store", 0);
        EXPECT_GE(scene.property("lib_data_time").toDateTime(), before);

        const std::pair<const char*, QVariant> items[] = {
            {"lib_title", "Overture        "},
            {"lib_comment", "house lights out"},
            {"lib_in_patch_num", 0},
            {"lib_out_patch_num", -1},
            {"lib_ha_patch_num", 1},
            {"lib_remote", 1},
            {"lib_transport", 2},
            {"lib_gpi_11", 1},
            {"lib_focusrecall", 1},
            {"lib_fadetime_level_on", true},
            {"lib_tx_on", true},
            {"lib_protect", true},
        };
        for (const auto& [name, value] : items) EXPECT_TRUE(scene.setProperty(name, value)) << name;
        for (const auto& [name, value] : items) EXPECT_EQ(scene.property(name), value) << name;
        scene.setProperty("lib_protect", false);
        scene.setProperty("lib_midi_msg", QByteArray("\x00\x90\x00\x3C", 4));
        EXPECT_EQ(scene.property("lib_midi_msg").toByteArray(),
                  QByteArray("\x00\x90\x00\x3C", 4).leftJustified(40, '\0'));
        EXPECT_EQ(scene.property("lib_remote_string"), "MMC");
        EXPECT_EQ(scene.property("lib_read_only"), false);
    }
    EXPECT_FALSE(entry(0, 0).property("lib_data_time").toDateTime().isValid());
}

TEST_F(LibraryInfo, KeepsTheEntriesOfFilesApart) {
    select(5);
    link.set(kInputHA, kHAPhantom, 5, 1);
    QObject& stored = entry(3, 8, true);
    stored.setProperty("lib_store", 0);
    EXPECT_EQ(stored.property("lib_ha_phantom"), 1);
    EXPECT_FALSE(entry(3, 8).property("lib_valid").toBool());

    const QByteArray record = stored.property("lib_buffer").toByteArray();
    QObject& loaded = entry(3, 9, true);
    loaded.setProperty("lib_buffer", record.chopped(4));
    EXPECT_FALSE(loaded.property("lib_valid").toBool());
    loaded.setProperty("lib_buffer", record);
    link.set(kInputHA, kHAPhantom, 5, 0);
    select(7);
    loaded.setProperty("lib_recall_lib", 0);
    EXPECT_EQ(link.value(kInputHA, kHAPhantom, 7), 1);

    // From the file to the console
    entry(3, 9).setProperty("lib_buffer", record);
    EXPECT_EQ(entry(3, 9).property("lib_buffer").toByteArray(), record);
}

TEST_F(LibraryInfo, StoresChangedPatchesAlongWithAScene) {
    const auto links = [&](int number) {
        return std::pair(entry(0, number).property("lib_in_patch_num").toInt(),
                         entry(0, number).property("lib_out_patch_num").toInt());
    };
    link.api->MAPI_setParameterText(kBackupLibraryTitle, kTitle1, kTitle4, 0, "Overture        ", Change::All,
                                    0);
    link.set(kBackupLibrary, kLibEditFlag, 1, 1); // the input patch isn't that of its library any more
    entry(0, 5).setProperty("lib_store", 0);
    EXPECT_EQ(links(5).first, 1);
    EXPECT_EQ(entry(0, 5).property("lib_in_patch_string"), "Overture        ");
    // Nothing has changed since.
    entry(0, 6).setProperty("lib_store", 0);
    EXPECT_EQ(links(6), links(5));

    // A protected scene keeps them all.
    entry(0, 6).setProperty("lib_protect", true);
    link.set(kBackupLibrary, kLibEditFlag, 1, 1);
    entry(0, 6).setProperty("lib_store", 0);
    EXPECT_EQ(entry(0, 6).property("lib_recallstoreerr"), "Protected.");
    EXPECT_EQ(link.value(kBackupLibrary, kLibEditFlag, 1), 1);

    // The library is full, and the entry that would be replaced protected.
    const MemLocker lock(*link.api);
    CLibraryBase& patches = *link.api->image().library(1);
    for (int number = 1; number <= patches.GetMaxNumber(); ++number)
        ASSERT_EQ(patches.Store(0, 0, number, Change::None), 0);
    patches.SetAttribute(patches.GetMaxNumber(), true, Change::None);
    link.set(kBackupLibrary, kLibEditFlag, 1, 1);
    entry(0, 7).setProperty("lib_store", 0);
    EXPECT_EQ(link.value(kSceneInPatchLink, kLinkOn, 0), 0);
}
