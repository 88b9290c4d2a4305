#include "console/link/files/sessionfiles.h"
#include "console/link/files/userkeyfile.h"
#include "console/link/libraries/libraryoperations.h"
#include "platform/persistentstream.h"
#include "tests/link/fixture.h"
#include "tests/utilities/scripteddialogs.h"

#include <QFile>
#include <QTemporaryDir>
#include <QWidget>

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
    const QList selection{wire::parameterChange(0, {kBackupKeySelect, kKeySelectSelCh, 0}, 7)};
    EXPECT_EQ(link.console.messages(), form == SessionFiles::ConsoleFile ? QList<QByteArray>() : selection);

    EXPECT_EQ(save(link, form).size(), bytes.size());
}

TEST_P(SessionFile, IsReadWholeOrNotAtAll) {
    const int form = GetParam();
    Link link;
    const QByteArray whole = save(link, form);
    link.set(kInputEQ, kEQ4G, 5, 70);
    // An editor's file may end behind the selections.
    const qsizetype needed = form == SessionFiles::ConsoleFile ? whole.size() : whole.size() - 13;
    for (qsizetype length = 0; length < needed; length += 1 + length / 40)
        EXPECT_NE(load(link, whole.first(length), form), S_OK) << length;
    EXPECT_EQ(link.value(kInputEQ, kEQ4G, 5), 70);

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

TEST(SessionDocument, StaysWhenAnotherFileIsNone) {
    const QTemporaryDir folder;
    ScriptedDialogs user;
    Link link;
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
              QStringList("Library file has been modified. Close TALVO V2 Editor anyway?\n\n(Scene/GEQ)"));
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
