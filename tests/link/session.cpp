#include "console/link/files/sessionfiles.h"
#include "console/link/files/userkeyfile.h"
#include "console/link/protocol/bulkblocks.h"
#include "console/link/records.h"
#include "console/SourceFiles/effects/effectrules.h"
#include "console/SourceFiles/libraries/library.h"
#include "platform/persistentstream.h"
#include "tests/link/fixture.h"
#include "tests/utilities/scripteddialogs.h"
#include "utilities/container.h"

#include <QFile>
#include <QTemporaryDir>
#include <QWidget>

#include <map>
#include <random>

namespace {

constexpr int kAdministrator = kUK_Password_Admin;

class SessionFile : public testing::TestWithParam<int> {
protected:
    static QByteArray save(Link& link, int form) {
        QByteArray bytes;
        PersistentStream stream(&bytes, QIODevice::WriteOnly);
        EXPECT_EQ(link.api->document().DSL_saveToStream(stream, form), S_OK);
        return bytes;
    }
    static Result test(Link& link, const QByteArray& bytes, int form) {
        PersistentStream stream(bytes);
        return link.api->document().DSL_loadTest(stream, form);
    }
    static Result load(Link& link, const QByteArray& bytes, int form) {
        PersistentStream stream(bytes);
        return link.api->document().DSL_loadFromStream(stream, form);
    }
    ScriptedDialogs user;
    static QObject* scene(Link& link, int entry) {
        QObject* object = nullptr;
        link.api->MAPI_libraryInfo(0, entry, &object, nullptr, false, 0);
        return object;
    }
    static QString administrator(Link& link) {
        QString password;
        link.api->MAPI_password(&password, kAdministrator, 0, nullptr);
        return password;
    }
};

QByteArray headed(const char* version, const char* name) {
    QByteArray bytes;
    PersistentStream stream(&bytes, QIODevice::WriteOnly);
    stream << QVariant(QString("Version;%1;Name;%2").arg(version, name));
    return bytes;
}

// The records of a console file that are stored as they come. The set-up follows rules, which put right what
// doesn't go together.
std::map<std::pair<int, int>, QByteArray> recordsIn(const QByteArray& file) {
    constexpr int setUp[] = {0x51, 0x52, 0x53, 0x54, 0x4A};
    std::map<std::pair<int, int>, QByteArray> records;
    CMwtDataDecoder decoder;
    EXPECT_TRUE(decoder.Start(file));
    while (const auto record = decoder.GetData())
        if (std::ranges::find(setUp, record->kind) == std::end(setUp))
            records[{record->kind, record->tag}] = record->data;
    return records;
}

} // namespace

TEST_P(SessionFile, BringsTheWorkBack) {
    const int form = GetParam();
    QByteArray bytes, record;
    {
        Link link;
        link.set(kInputEQ, kEQ4G, 5, 120);
        link.set(kSetupMonitor, 0, 0, 1);
        scene(link, 7)->setProperty("lib_store", 0);
        scene(link, 7)->setProperty("lib_title", "Overture");
        scene(link, 7)->setProperty("lib_protect", true);
        record = scene(link, 7)->property("lib_buffer").toByteArray();
        link.set(kInputEQ, kEQ4G, 5, -20);
        link.set(kBackupKeySelect, kKeySelectSelCh, 0, 7);
        link.api->MAPI_setPassword(kAdministrator, "theirs", 0);
        bytes = save(link, form);
        EXPECT_EQ(administrator(link), "theirs");
    }
    Link link;
    link.goOnline();
    link.api->MAPI_setPassword(kAdministrator, "ours", 0);
    scene(link, 8)->setProperty("lib_store", 0); // not in the file
    link.quiet();
    link.console.forget();
    EXPECT_EQ(load(link, bytes, form), S_OK);
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), -20);
    EXPECT_EQ(link.value(kSetupMonitor, 0, 0), 1);
    EXPECT_EQ(scene(link, 7)->property("lib_title"), "Overture        ");
    EXPECT_EQ(scene(link, 7)->property("lib_buffer").toByteArray(), record);
    EXPECT_FALSE(scene(link, 8)->property("lib_valid").toBool());
    EXPECT_EQ(administrator(link), "ours");
    link.quiet();
    EXPECT_EQ(link.value(kBackupKeySelect, kKeySelectSelCh, 0), form == SessionFiles::ConsoleFile ? 0 : 7);
    EXPECT_EQ(link.console.messages(), QList<QByteArray>());

    EXPECT_EQ(save(link, form).size(), bytes.size());
}

// Values out of the known ranges too: a newer console may have more of them.
TEST_P(SessionFile, OpensWhateverAConsoleHasSent) {
    std::mt19937 random(GetParam());
    for (int round = 0; round < 3; ++round) {
        Link link;
        CorvanIMemAPI& api = *link.api;
        const auto change = [&](int kind, int from, int to) {
            const MemLocker lock(api);
            CCollectionBase& owner =
                *(kind < 0 ? api.image().collection(-kind - 1) : api.image().library(kind));
            std::vector<std::byte> record(std::size_t(owner.GetRecordSize()));
            if (api.MAPI_readBulkBlock(0, kind, from, 0, record.data(), unsigned(record.size()), nullptr))
                return;
            for (int i = 0; i < 20; ++i) record[28 + random() % (record.size() - 32)] = std::byte(random());
            owner.UpdateRecordChecksum(record);
            api.MAPI_writeBulkBlock(kind, to, 0, record.data(), unsigned(record.size()), true);
        };
        for (int i = 0; i < 20'000; ++i) {
            const int element = 1 + int(random() % (kModuleCount - 1));
            const int parameters = api.MAPI_numParameters(short(element), nullptr);
            if (!parameters) continue;
            const int channels = ElementDesc[std::size_t(element)].instances;
            const QByteArray message =
                wire::parameterChange(0, {element, int(random() % parameters), int(random() % channels)},
                                      int(random()) >> random() % 32);
            api.MAPI_processMIDI(message.data(), int(message.size()), false, false);
        }
        for (int i = 0; i < 20; ++i)
            for (const TBulkBlockInfo& row : bulkBlockTable(BulkTable::Console)) {
                change(row.kind, row.indexBase, row.indexBase + int(random() % row.count));
                if (row.kind >= 0) change(row.kind, row.indexBase, userEntriesOf(row.kind).first + i);
            }
        Link other;
        {
            // A session doesn't say which racks run.
            const MemLocker lock(api);
            const int rate = other.value(kBackupCurrentFs, kCurrentFs, 0);
            api.image().SetValueOf(kBackupCurrentFs, 0, kCurrentFs, rate, Change::None);
            updateEffectUnitAvailability(api.image());
        }
        const QByteArray bytes = save(link, GetParam());
        EXPECT_EQ(test(link, bytes, GetParam()), S_OK);
        EXPECT_EQ(load(other, bytes, GetParam()), S_OK);
        const auto sent = recordsIn(save(link, SessionFiles::ConsoleFile));
        auto opened = recordsIn(save(other, SessionFiles::ConsoleFile));
        for (const auto& [which, record] : sent)
            EXPECT_TRUE(opened[which] == record) << which.first << ", " << which.second;
    }
}

TEST_P(SessionFile, NeverHarmsWhateverItHolds) {
    const int form = GetParam();
    Link link;
    const QByteArray whole = save(link, form);
    link.set(kInputEQ, kEQ4G, 5, 70);
    for (qsizetype length = 0; length < whole.size(); length += 1 + length / 40)
        test(link, whole.first(length), form);
    std::mt19937 random(form);
    for (int i = 0; i < 300; ++i) {
        QByteArray changed = whole;
        changed[qsizetype(random() % whole.size())] ^= char(1 + random() % 255);
        test(link, changed, form);
    }
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 70);
}

INSTANTIATE_TEST_SUITE_P(Forms, SessionFile,
                         testing::Values(SessionFiles::EditorFile, SessionFiles::ConsoleFile,
                                         SessionFiles::HostProject));

TEST_F(SessionFile, BeginsWithWhatItIs) {
    Link link;
    const QByteArray bytes = save(link, SessionFiles::EditorFile);
    EXPECT_EQ(bytes.first(12).toHex(), "000000030000003c00560065");
    EXPECT_EQ(save(link, SessionFiles::ConsoleFile).sliced(16, 25),
              QByteArray("TALVO V2 [WIN, 2.5.1.18]", 25));

    const QByteArray rest = bytes.sliced(68);
    const struct {
        const char *version, *name;
        Result result;
    } cases[] = {{"4.00", "TALVO Editor", S_OK},
                 {"3.00", "TALVO Editor", S_OK},
                 {"4.10", "TALVO Editor", -9},
                 {"4.00", "Other Editor", -7}};
    for (const auto& [version, name, result] : cases)
        EXPECT_EQ(test(link, headed(version, name) + rest, SessionFiles::EditorFile), result)
            << version << name;
}

// The lists' UNDO would bring an entry of the old one back into the new one.
TEST_F(SessionFile, FromAProjectHasNothingToTakeBack) {
    Link link;
    link.goOnline();
    const auto open = [&](const QByteArray& bytes) {
        PersistentStream stream(bytes);
        return link.api->MAPI_loadViaStream(stream);
    };
    const QByteArray project = save(link, SessionFiles::HostProject);
    scene(link, 7)->setProperty("lib_store", 0);
    EXPECT_EQ(open(project.first(200)), E_FAIL);
    EXPECT_TRUE(link.api->fullyOnline()) << "although nothing was opened";
    EXPECT_TRUE(scene(link, 7)->property("lib_has_undo").toBool());
    EXPECT_EQ(open(project), S_OK);
    EXPECT_FALSE(link.api->fullyOnline());
    EXPECT_FALSE(scene(link, 7)->property("lib_has_undo").toBool());
}

TEST(SessionDocument, StaysWhenAnotherFileIsNone) {
    const QTemporaryDir folder;
    ScriptedDialogs user;
    Link link;
    link.api->rebuild(); // no console has scenes that are still to come
    CorvanIMemAPIQObject& document = link.api->document();
    link.set(kInputEQ, kEQ4G, 5, 70);
    user.file = folder.filePath("show");
    ASSERT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_FALSE(document.DSL_documentDirty());
    QFile::copy(folder.filePath("show.KTD"), folder.filePath("damaged.KTD"));
    QFile::resize(folder.filePath("damaged.KTD"), 5000);
    EXPECT_NE(document.DSL_loadFile(nullptr, folder.filePath("damaged.KTD")), S_OK);
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 70);
    EXPECT_EQ(document.DSL_documentName(), folder.filePath("show.KTD"));

    document.DSL_newDocument();
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 0);
    EXPECT_EQ(document.DSL_documentName(), "Untitled 2");
    EXPECT_EQ(document.DSL_loadFile(nullptr, folder.filePath("show.KTD")), S_OK);
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 70);
    EXPECT_FALSE(document.DSL_documentDirty());
}

TEST(SessionDocument, OpensTheRestOfADamagedFileIfTheUserWantsIt) {
    const QTemporaryDir folder;
    const QString show = folder.filePath("show.KTD");
    ScriptedDialogs user;
    Link link;
    CorvanIMemAPIQObject& document = link.api->document();
    const auto scenes = [&]() -> CLibraryBase& {
        const MemLocker lock(*link.api);
        return *link.api->image().library(0);
    };
    for (const int entry : {6, 7, 8}) {
        const MemLocker lock(*link.api);
        scenes().SetEntryTitle(kNoEntry, "Scene " + std::to_string(entry), Change::All);
        scenes().Store(0, 0, entry, Change::All);
    }
    link.set(kInputEQ, kEQ4G, 5, 70);
    user.file = show;
    ASSERT_EQ(document.DSL_save(nullptr, 0), S_OK);
    QFile file(show);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray whole = file.readAll();
    const auto scene7 = whole.indexOf("Scene 7");
    const auto library = whole.indexOf(QByteArray::fromHex("0100000000000008020012")); // of the next kind
    ASSERT_TRUE(scene7 > 0 && library > scene7);
    const auto open = [&](const QByteArray& bytes, UserDialogs::Answer answer) {
        user.said.clear();
        user.answers = {answer};
        file.close();
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        file.close();
        return document.DSL_loadFile(nullptr, show);
    };
    const auto with = [&](qsizetype at, char value) {
        return QByteArray(whole).replace(at, 1, QByteArray(1, value));
    };
    const struct {
        const char* what;
        QByteArray bytes;
        const char* told;
    } cases[] = {{"a value", with(scene7 + 500, 77), "\n\nScene 7: damaged\n\n"},
                 {"its type", with(scene7 - 8, 9), "\n\nScene 7: damaged\n\n"},
                 {"a later version", with(library + 8, 3), "\n\nLibrary Number: of a later version\n\n"},
                 {"a block's number", with(library + 25, 3), "\n\nLibrary Number: damaged\n\n"}};
    for (const auto& [what, bytes, told] : cases) {
        SCOPED_TRACE(what);
        link.set(kInputEQ, kEQ4G, 6, 35);
        document.DSL_setDocumentDirty(false);
        EXPECT_EQ(open(bytes, UserDialogs::No), E_ABORT);
        EXPECT_TRUE(user.said.value(0).contains(told)) << user.said.value(0).toStdString();
        EXPECT_EQ(link.value(kInputEQ, kEQ4G, 6), 35);

        EXPECT_EQ(open(bytes, UserDialogs::Yes), S_FALSE);
        EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 70);
        EXPECT_EQ(link.value(kInputEQ, kEQ4G, 6), 0);
        EXPECT_EQ(scenes().GetTitle(8), "Scene 8         ");
        EXPECT_EQ(scenes().IsEntryUsed(7), told[2] != 'S');
        // Saving doesn't cost the rest of the file.
        EXPECT_TRUE(document.DSL_documentDirty());
        EXPECT_FALSE(document.DSL_documentSaved());
    }
    // Nothing is said of scenes that a file never had.
    document.DSL_setDocumentDirty(false);
    EXPECT_EQ(open(whole.first(whole.indexOf("Scene 8") + 500), UserDialogs::No), E_ABORT);
    const QStringList told = user.said.value(0).split('\n');
    EXPECT_TRUE(told.value(2).startsWith("Scene 8: ") && told.value(3).startsWith("Current Scene: "))
        << user.said.value(0).toStdString();
    // A session that only lacks its windows is whole.
    document.DSL_setDocumentDirty(false);
    EXPECT_EQ(open(whole.chopped(10), UserDialogs::No), S_OK);
    EXPECT_EQ(user.said, QStringList());
    EXPECT_EQ(document.DSL_documentName(), show);
}

// The mix may have gone on since its scene was stored.
TEST(SessionDocument, TellsWhetherTheMixIsThatOfItsScene) {
    const struct {
        int scene;                             // 0: nothing has been done yet
        bool recalled, edited, isSafe = false; // the channel that sounds otherwise
    } cases[] = {
        {0, false, false}, {7, false, false}, {7, false, true}, {7, true, false}, {7, true, false, true}};
    for (const auto& [scene, recalled, edited, isSafe] : cases) {
        Link link, other;
        if (scene) {
            for (const int level : {300, 500}) link.set(kInputFader, kFader, 5, level);
            link.set(kInputEQ, kEQ4G, 5, 70);
            const MemLocker lock(*link.api);
            CLibraryBase& scenes = *link.api->image().library(0);
            scenes.Store(0, 0, scene, Change::All);
            link.set(kSetupRecallSafeIn, kRecallSafeMode, 5, 1);
            link.set(kSetupRecallSafeIn, kRecallSafeOn, 5, isSafe);
            if (recalled) link.set(kInputFader, kFader, 5, 400);
            if (recalled) scenes.Recall(0, 0, scene, Change::All);
        }
        if (edited) link.set(kInputEQ, kEQ4G, 5, 80);
        QByteArray bytes;
        PersistentStream writing(&bytes, QIODevice::WriteOnly);
        link.api->document().DSL_saveToStream(writing, SessionFiles::EditorFile);
        PersistentStream reading(bytes);
        EXPECT_EQ(other.api->document().DSL_loadFromStream(reading, SessionFiles::EditorFile), S_OK);
        EXPECT_EQ(other.value(kBackupLibrary, kLibLast, 0), scene);
        EXPECT_EQ(other.value(kBackupLibrary, kLibEditFlag, 0), edited);
    }
}

// The sampling rate decides which racks run. It is the console's, and no part of the session.
TEST(SessionDocument, ShowsTheRacksThatWorkAtThePresentRate) {
    constexpr int single = 1, twice = 3;
    for (const auto& [saved, opened] : {std::pair(twice, single), {single, twice}}) {
        Link link, other;
        for (const auto& [at, rate] : {std::pair(&link, saved), {&other, opened}})
            at->api->MAPI_setValueAndNotify(kBackupCurrentFs, kCurrentFs, 0, rate, Change::FromConsole);
        link.set(kEffect, kEffectMix, 0, 7);
        QByteArray bytes;
        PersistentStream writing(&bytes, QIODevice::WriteOnly);
        link.api->document().DSL_saveToStream(writing, SessionFiles::EditorFile);
        PersistentStream reading(bytes);
        ASSERT_EQ(other.api->document().DSL_loadFromStream(reading, SessionFiles::EditorFile), S_OK);
        EXPECT_EQ(other.value(kEffect, kEffectMix, 0), 7);
        for (const int unit : {1, 3})
            EXPECT_EQ(other.value(kEffect, kEffectUtility, unit), opened == single) << unit;
    }
}

TEST(SessionDocument, AsksForChangedLibraryFiles) {
    struct : ScriptedDialogs {
        bool confirm(QWidget*, const QString&, const QString& text) override {
            said << text;
            return yes;
        }
        bool yes = false;
    } user;
    Link link;
    link.set(kInputEQ, kEQ4G, 5, 70);
    link.api->document().DSL_setDocumentDirty(false);
    link.api->MAPI_setLibraryModified(8, true);
    link.api->MAPI_setLibraryModified(0, true);
    EXPECT_EQ(link.api->MAPI_setLibraryModified(1, true), E_FAIL);
    link.api->document().DSL_newDocument();
    EXPECT_EQ(user.said,
              QStringList("Library file has been modified. Close TALVO V2 Editor anyway?\n\n(Scene/GEQ)\n\n"
                          "Yes goes on, and what isn't saved of the library file is lost."));
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 70);
    // As before the program ends.
    EXPECT_EQ(link.api->document().DSL_discardCurrentDocument(nullptr, 0), E_ABORT);
    user.yes = true;
    link.api->MAPI_setLibraryFileName(8, "/shows/geq.TVC");
    EXPECT_EQ(link.api->document().DSL_load(nullptr, 0), E_ABORT); // no file was chosen after all
    EXPECT_TRUE(link.api->MAPI_libraryModified(8, nullptr));
    link.api->document().DSL_newDocument();
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 0);
    EXPECT_EQ(link.api->MAPI_libraryFileName(8, nullptr), QString());
    EXPECT_FALSE(link.api->MAPI_libraryModified(8, nullptr));
}

TEST(UserKeyFile, IsADocumentOfItsOwn) {
    const QTemporaryDir folder;
    ScriptedDialogs user;
    user.file = folder.filePath("anna");
    Link link;
    QWidget parent;
    const QString comment(32, 'c');
    link.api->MAPI_setParameterText(kUK_Comment_Create, kComment1, kComment8, 0, comment, Change::All, 0);
    link.api->MAPI_setPassword(kAdministrator, "secret", 0);
    EXPECT_EQ(link.api->MAPI_saveUserKeyFile(nullptr), E_FAIL);
    EXPECT_EQ(link.api->MAPI_saveUserKeyFile(&parent), S_OK);
    QFile file(folder.filePath("anna.TVU"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    EXPECT_EQ(bytes.sliced(16, 32), comment.toLatin1());
    EXPECT_FALSE(link.api->document().DSL_documentSaved());
    QString password;
    link.api->MAPI_password(&password, kAdministrator, 0, nullptr);
    EXPECT_EQ(password, "secret");
    PersistentStream stream(bytes);
    EXPECT_EQ(link.api->document().DSL_loadTest(stream, SessionFiles::ConsoleFile), -7);
    QByteArray session;
    PersistentStream writing(&session, QIODevice::WriteOnly);
    link.api->document().DSL_saveToStream(writing, SessionFiles::ConsoleFile);
    PersistentStream console(session);
    EXPECT_EQ(CUserKeyFile(*link.api).DSL_loadTest(console, 0), E_FAIL);

    // The file has a password of its own, apart from the console's.
    user.file = folder.filePath("berta");
    CUserKeyFile document(*link.api);
    document.password = "theirs";
    EXPECT_EQ(document.DSL_saveAs(&parent, 0), S_OK);
    document.password = "other";
    EXPECT_EQ(document.DSL_loadFile(&parent, folder.filePath("berta.TVU")), S_OK);
    EXPECT_EQ(document.password, "theirs");
    link.api->MAPI_password(&password, kAdministrator, 0, nullptr);
    EXPECT_EQ(password, "secret");
}
