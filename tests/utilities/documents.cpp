#include "tests/baddisk.h"
#include "tests/events.h"
#include "tests/utilities/scripteddialogs.h"
#include "utilities/container.h"
#include "utilities/docusaveload.h"

#include <QApplication>
#include <QDataStream>
#include <QDir>
#include <QFile>
#include <QLabel>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QVariant>

#include <sys/stat.h>

namespace {

class Document : public NS_Utilities::TDocuSaveLoad {
public:
    Document() {
        DSL_registerExtension(".KTD", "Editor File");
        DSL_registerExtension(".TVC", "Console File");
    }
    QString DSL_caption() override { return "Editor"; }
    void DSL_newDocument() override {}
    Result DSL_saveToStream(QDataStream& stream, int format) override {
        stream << text << format;
        if (changesMeanwhile) DSL_setDocumentDirty(true), DSL_replacedByOthers();
        return writerResult;
    }
    Result DSL_loadFromStream(QDataStream& stream, int) override {
        int format = 0;
        stream >> text >> format;
        return S_OK;
    }
    Result DSL_loadTest(QDataStream&, int) override { return testResult; }
    void DSL_clearDocument(int) override { text.clear(); }
    void DSL_setDocumentName(const QString& path) override {
        documentName = path;
        DSL_setDocumentSaved(true);
        DSL_setDocumentDirty(false);
    }
    const char* DSL_applicationName() override { return "Editor"; }

    QByteArray text = "a show";
    bool changesMeanwhile = false;
    Result writerResult = S_OK;
    Result testResult = S_OK;
};

class Documents : public testing::Test {
protected:
    QString path(const QString& name) const { return folder.filePath(name); }
    QByteArray content(const QString& name) const {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("none");
    }
    void put(const QString& name, const QByteArray& bytes) const {
        QFile file(path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(bytes);
    }
    QStringList files() const {
        return QDir(folder.path()).entryList(QDir::Files | QDir::Hidden, QDir::Name);
    }

    // In the real dialog.
    static QString chooseToSave(const QString& proposed, const std::function<void(QLineEdit&)>& type = {}) {
        QTimer hand;
        hand.callOnTimeout([&] { // until the dialog has read the folder
            QWidget* const dialog = QApplication::activeModalWidget();
            if (!dialog) return;
            auto* const name = dialog->findChild<QLineEdit*>("fileNameEdit");
            if (type) type(*name);
            QTest::keyClick(name, Qt::Key_Return);
        });
        hand.start(1);
        return UserDialogs().fileToSave(nullptr, "", proposed, "", nullptr);
    }

    QTemporaryDir folder;
    ScriptedDialogs user;
    Document document;
};

} // namespace

TEST_F(Documents, AFirstSaveNamesTheDocumentAndASecondNeedsNoDialog) {
    QDir(folder.path()).mkdir("a.b");
    user.file = path("a.b/show");
    document.DSL_setDocumentDirty(true);
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_EQ(user.allFilters, "Editor File( *.KTD);;Console File( *.TVC)");
    EXPECT_EQ(user.proposed, "Untitled 1");
    EXPECT_EQ(document.DSL_documentName(), path("a.b/show.KTD"));
    EXPECT_TRUE(document.DSL_documentSaved());
    EXPECT_FALSE(document.DSL_documentDirty());

    document.text = "changed";
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_EQ(user.fileDialogs, 1);
    EXPECT_TRUE(content("a.b/show.KTD").contains("changed"));
}

TEST_F(Documents, WhatChangesWhileTheyAreSavedIsStillToBeSaved) {
    user.file = path("show.KTD");
    document.changesMeanwhile = true;
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_TRUE(document.DSL_documentDirty());
    EXPECT_TRUE(document.DSL_documentSaved());
    document.text = "the next act";
    user.answers = {UserDialogs::Yes};
    EXPECT_EQ(document.DSL_discardCurrentDocument(nullptr, 0), S_OK);
    EXPECT_TRUE(user.said.join(' ').contains("has recalled a scene"));
    EXPECT_TRUE(content("show (before the break).KTD").contains("a show"));
}

// The stick that it should go to is full, or not there.
TEST_F(Documents, AreSomebodyElsesStillWhenTheyCouldNotBeSavedElsewhere) {
    user.file = path("show.KTD");
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    document.text = "the next act";
    document.DSL_replacedByOthers();
    user.file = path("stick/next.KTD");
    EXPECT_LT(document.DSL_saveAs(nullptr, 0), 0);
    user.file = path("show.KTD");
    user.answers = {UserDialogs::Yes, UserDialogs::Yes};
    EXPECT_EQ(document.DSL_discardCurrentDocument(nullptr, 0), S_OK);
    EXPECT_TRUE(user.said.join(' ').contains("has recalled a scene"));
    EXPECT_TRUE(content("show (before the break).KTD").contains("a show"));
}

TEST_F(Documents, WhatIsStillBeingTypedBelongsToThem) {
    QWidget window;
    QLineEdit title(&window);
    QObject::connect(&title, &QLineEdit::editingFinished, &window, [&] {
        document.text = title.text().toUtf8();
        document.DSL_setDocumentDirty(true);
    });
    window.show();
    window.activateWindow();
    const auto type = [&](const QString& text) {
        title.setFocus();
        title.insert(text);
        return eventually([&] { return title.hasFocus(); });
    };
    user.file = path("show.KTD");
    ASSERT_TRUE(type("Overture"));
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_TRUE(content("show.KTD").contains("Overture"));
    ASSERT_TRUE(type("Finale"));
    EXPECT_EQ(document.DSL_discardCurrentDocument(nullptr, 0), E_ABORT);
    EXPECT_THAT(user.said, testing::ElementsAre(textWith("Save changes to")));
}

TEST_F(Documents, AnExportLeavesNameAndState) {
    user.file = path("show.txt");
    user.filter = 1;
    document.DSL_setDocumentDirty(true);
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_THAT(files(), testing::ElementsAre("show.TVC"));
    EXPECT_EQ(document.DSL_documentName(), "Untitled 1");
    EXPECT_TRUE(document.DSL_documentDirty());
    EXPECT_FALSE(document.DSL_documentSaved());
}

TEST_F(Documents, ADateOrANameBehindADotIsNoExtension) {
    for (const char* name : {"Tour 25.12", "Tour 25.13", "Band feat. Anna", "Gala St.Anna", "Gala St.Martin",
                             "show.txt", "show.", "late.KTD.bak"}) {
        Document show;
        user.file = path(name);
        EXPECT_EQ(show.DSL_save(nullptr, 0), S_OK);
        user.answers = {UserDialogs::Yes};
    }
    EXPECT_THAT(files(), testing::UnorderedElementsAre("Tour 25.12.KTD", "Tour 25.13.KTD",
                                                       "Band feat. Anna.KTD", "Gala St.Anna.KTD",
                                                       "Gala St.Martin.KTD", "show.KTD", "late.KTD"));
}

// Qt's dialog takes what stands between quotation marks for one of several names.
TEST_F(Documents, ANameWithQuotationMarksStaysWhole) {
    const QString chosen = chooseToSave(path("show.KTD"), [](QLineEdit& name) {
        name.clear();
        QTest::keyClicks(&name, "Gala\" 2");
        QTest::keyClick(&name, Qt::Key_Home);
        QTest::keyClicks(&name, "\"The ");
    });
    EXPECT_EQ(chosen, path("'The Gala' 2"));
}

// Before the dialog has come forward.
TEST_F(Documents, AWholePathThatIsTypedAtOnceIsTheirs) {
    QDir(folder.path()).mkdir("tour");
    put("tour/gala.KTD", "a show");
    for (const QString name : {"tour/premiere", "tour/gala.KTD"}) {
        QTimer::singleShot(0, [&] {
            QWidget* const dialog = QApplication::activeModalWidget();
            auto* const typed = dialog->findChild<QLineEdit*>("fileNameEdit");
            QTest::keyClicks(typed, path(name));
            QTest::keyClick(typed, Qt::Key_Return);
            dialog->close();
        });
        const bool exists = QFileInfo::exists(path(name));
        const QString chosen = exists ? UserDialogs().fileToOpen(nullptr, "", "", nullptr)
                                      : UserDialogs().fileToSave(nullptr, "", "show.KTD", "", nullptr);
        EXPECT_EQ(chosen, path(name));
    }
}

// The stick with the show was pulled out.
TEST_F(Documents, WithoutTheirFolderTheyKeepTheirName) {
    QDir(folder.path()).mkdir("stick");
    const QString show = path("stick/show.KTD");
    EXPECT_EQ(chooseToSave(show), show);
    QDir(path("stick")).removeRecursively();
    EXPECT_EQ(chooseToSave(show), QDir::home().filePath("show.KTD"));
}

TEST_F(Documents, AMessageShowsEachNameAsItIs) {
    QString shown;
    QTimer::singleShot(0, [&] {
        QWidget* const box = QApplication::activeModalWidget();
        auto* const label = box->findChild<QLabel*>("qt_msgbox_label");
        label->setTextInteractionFlags(Qt::TextSelectableByMouse);
        label->setSelection(0, 9);
        shown = label->selectedText();
        box->close();
    });
    UserDialogs().warn(nullptr, "Editor", "show <b>.KTD");
    EXPECT_EQ(shown, "show <b>.");
}

TEST_F(Documents, AFileOpenedInLowerCaseIsSavedToTheSameFile) {
    user.file = path("show.KTD");
    document.DSL_save(nullptr, 0);
    QFile::rename(path("show.KTD"), path("show.ktd"));
    user.file = path("show.ktd");
    EXPECT_EQ(document.DSL_load(nullptr, 0), S_OK);
    EXPECT_EQ(document.text, "a show");
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_THAT(files(), testing::ElementsAre("show.ktd"));
}

TEST_F(Documents, AFailedSaveKeepsTheOldFileAndTellsTheUser) {
    struct Case {
        const char* message;
        BadDisk::Fault disk = BadDisk::None;
        int size = 2000; // less than a file buffers, or more
        Result writerResult = S_OK;
        const char* file = "show.KTD";
    };
    const Case cases[] = {
        {"Document \"%1\" not saved.\n\nThere is no room left on the disk", BadDisk::Full},
        {"Document \"%1\" not saved.\n\nThere is no room left on the disk", BadDisk::Full, 200'000},
        {"Document \"%1\" not saved.\n\nThe disk can't keep it: Input/output error", BadDisk::PulledOut},
        {"Document \"%1\" not saved.\n\nThe disk can't keep it: Input/output error", BadDisk::WornOut},
        {"Document \"%1\" not saved.", {}, 1, -3},
        {"Could not open '%1' for writing: ", {}, 1, S_OK, "missing/show.KTD"}};
    put("show.KTD", "old");
    for (const Case& c : cases) {
        SCOPED_TRACE(c.message);
        Document failing;
        failing.text = QByteArray(c.size, 'x');
        failing.writerResult = c.writerResult;
        const QString name = path(c.file);
        failing.DSL_setDocumentName(name);
        user.said.clear();
        {
            const BadDisk disk(c.disk);
            EXPECT_LT(failing.DSL_save(nullptr, 0), 0);
        }
        EXPECT_EQ(content("show.KTD"), "old");
        EXPECT_THAT(files(), testing::ElementsAre("show.KTD"));
        EXPECT_TRUE(failing.DSL_documentDirty());
        EXPECT_THAT(user.said, testing::ElementsAre(textWith("Editor|" + QString(c.message).arg(name))));
    }
}

// A console with another mix came back after a break, for one. Nobody is asked, and a second break leaves the
// copy of the first alone.
TEST_F(Documents, TheFileFromBeforeABreakStaysBesideTheNewOne) {
    user.file = path("show.KTD");
    document.text = QByteArray(2000, 'x');
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    for (const char* kept : {"show (before the break).KTD", "show (before the break) 2.KTD"}) {
        const QByteArray before = content("show.KTD");
        const QDateTime lastNight = QDateTime::currentDateTime().addDays(-1);
        QFile file(path("show.KTD"));
        ASSERT_TRUE(file.open(QIODevice::Append) && file.setFileTime(lastNight, QFile::FileModificationTime));
        file.close();
        document.text += '!';
        document.DSL_keepOlderFile();
        {
            const BadDisk disk(BadDisk::Full);
            user.file = path("elsewhere.KTD");
            EXPECT_LT(document.DSL_saveAs(nullptr, 0), 0);
            user.file = path("show.KTD");
            user.answers = {UserDialogs::Yes};
            EXPECT_LT(document.DSL_save(nullptr, 0), 0);
        }
        EXPECT_TRUE(content("show.KTD") == before);
        EXPECT_FALSE(files().contains(kept));
        user.answers = {UserDialogs::Yes}; // the same name again
        EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
        EXPECT_EQ(user.proposed, path("show 2.KTD"));
        EXPECT_TRUE(content(kept) == before);
        EXPECT_EQ(QFileInfo(path(kept)).lastModified(), lastNight);
        EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    }
    EXPECT_EQ(files().size(), 3);
}

// Until then he saves at home, or can't save at all.
TEST_F(Documents, TheOlderFileIsKeptOnceItsStickIsBack) {
    const QString stick = path("stick"), pocket = path("pocket");
    ASSERT_TRUE(QFile::link(stick, path("link")));
    const auto save = [&](const char* name) {
        user.file = path(name);
        user.answers = {UserDialogs::Yes};
        return document.DSL_saveAs(nullptr, 0);
    };
    for (const char* meanwhile : {"stick/show.KTD", "show.KTD", "link/show.KTD"}) {
        ASSERT_TRUE(QDir().mkdir(stick));
        EXPECT_EQ(save(*meanwhile == 'l' ? meanwhile : "stick/show.KTD"), S_OK);
        const QByteArray before = content("stick/show.KTD");
        document.text += " and more";
        document.DSL_keepOlderFile();
        ASSERT_TRUE(QDir().rename(stick, pocket));
        EXPECT_LT(document.DSL_save(nullptr, 0), 0);
        save(meanwhile);
        ASSERT_TRUE(QDir().rename(pocket, stick));
        EXPECT_EQ(save("stick/show.KTD"), S_OK);
        EXPECT_EQ(content("stick/show (before the break).KTD"), before) << meanwhile;
        QDir(stick).removeRecursively();
    }
}

// He saves a copy on a stick, and goes on in the file that he had.
TEST_F(Documents, TheOlderFileIsKeptAfterASaveElsewhere) {
    user.file = path("show.KTD");
    document.DSL_save(nullptr, 0);
    const QByteArray before = content("show.KTD");
    document.text = "newer";
    document.DSL_keepOlderFile();
    for (const char* name : {"stick.KTD", "show.KTD", "stick.KTD", "show.KTD"}) {
        user.file = path(name);
        user.answers = {UserDialogs::Yes};
        EXPECT_EQ(document.DSL_saveAs(nullptr, 0), S_OK);
    }
    EXPECT_EQ(content("show (before the break).KTD"), before);
    EXPECT_EQ(files().size(), 3);
}

// Two engineers share the show's folder.
TEST_F(Documents, WhoeverCouldOpenTheFileCanOpenTheNewOne) {
    std::vector<gid_t> groups(std::size_t(::getgroups(0, nullptr)));
    ::getgroups(int(groups.size()), groups.data());
    if (::geteuid() == 0) groups.push_back(12345);
    std::erase(groups, ::getegid());
    if (groups.empty()) GTEST_SKIP() << "this user has one group only";
    put("show.KTD", "old");
    const QByteArray name = QFile::encodeName(path("show.KTD"));
    ASSERT_EQ(::chown(name.constData(), uid_t(-1), groups.front()), 0);
    ASSERT_EQ(::chmod(name.constData(), 0660), 0);
    document.DSL_setDocumentName(path("show.KTD"));
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_NE(content("show.KTD"), "old");
    struct stat now {};
    ASSERT_EQ(::stat(name.constData(), &now), 0);
    EXPECT_EQ(now.st_gid, groups.front());
    EXPECT_EQ(now.st_mode & 0777, 0660u);
}

TEST_F(Documents, OverwritingIsAskedForAndGivingUpChangesNothing) {
    put("show.KTD", "old");
    user.file = path("show");
    user.answers = {UserDialogs::No};
    EXPECT_EQ(document.DSL_save(nullptr, 0), E_ABORT);
    EXPECT_EQ(content("show.KTD"), "old");
    EXPECT_EQ(user.said, QStringList("Overwrite File?|A file called " + path("show.KTD") +
                                     " already exists. Do you want to overwrite it?"));
    // A library may have been saved under that name.
    CMwtDataEncoder effects;
    effects.Start(QByteArray("desk"), 0x34);
    put("show.KTD", effects.End());
    user.answers = {UserDialogs::No, UserDialogs::Yes};
    EXPECT_EQ(document.DSL_save(nullptr, 0), E_ABORT);
    EXPECT_THAT(user.said, testing::Contains(textWith("\n\nIt holds: Effect Library")));
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);

    // Neither does giving up "save as".
    user.file.clear();
    EXPECT_EQ(document.DSL_saveAs(nullptr, 0), E_ABORT);
    EXPECT_TRUE(document.DSL_documentSaved());
}

// The new file stands beside the old one for a moment, under a longer name.
TEST_F(Documents, ALongNameCanBeSavedAgainOrNotAtAll) {
    for (const int length : {244, 245, 251}) {
        const QString name = path(QString(length, 'x') + ".KTD");
        document.DSL_setDocumentName(name);
        const Result first = document.DSL_save(nullptr, 0);
        EXPECT_EQ(QFile::exists(name), first == S_OK);
        document.DSL_setDocumentName(name);
        EXPECT_EQ(document.DSL_save(nullptr, 0), first) << length;
    }
    EXPECT_EQ(files().size(), 1);
}

// "show.bak" is the copy of a "show.KTD", which may have gone on since.
TEST_F(Documents, AFileWithAnotherExtensionIsNotSavedOverItsNeighbour) {
    user.file = path("show.KTD");
    ASSERT_EQ(document.DSL_save(nullptr, 0), S_OK);
    QFile::rename(path("show.KTD"), path("show.bak"));
    put("show.KTD", "newer");
    EXPECT_EQ(document.DSL_loadFile(nullptr, path("show.bak")), S_OK);
    user.answers = {UserDialogs::No};
    EXPECT_EQ(document.DSL_save(nullptr, 0), E_ABORT);
    EXPECT_EQ(content("show.KTD"), "newer");
    EXPECT_TRUE(document.DSL_documentSaved());
}

TEST_F(Documents, WorkThatOthersSavedMeanwhileIsNotLostUnasked) {
    user.file = path("show.KTD");
    document.DSL_save(nullptr, 0);
    Document other;
    other.DSL_loadFile(nullptr, user.file);
    other.text = "theirs";
    EXPECT_EQ(other.DSL_save(nullptr, 0), S_OK);
    EXPECT_EQ(other.DSL_save(nullptr, 0), S_OK);
    EXPECT_EQ(user.said, QStringList());

    user.answers = {UserDialogs::No, UserDialogs::Yes};
    EXPECT_EQ(document.DSL_save(nullptr, 0), E_ABORT);
    EXPECT_TRUE(content("show.KTD").contains("theirs"));
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_THAT(user.said, testing::SizeIs(2));
    QFile::remove(path("show.KTD"));
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
}

TEST_F(Documents, OnlyOrdinaryFilesAreOpened) {
    ASSERT_EQ(mkfifo(path("pipe.KTD").toUtf8(), 0600), 0);
    put("huge.KTD", "");
    QFile::resize(path("huge.KTD"), qint64(3) << 30);
    for (const char* name : {"pipe.KTD", "huge.KTD"}) {
        user.said.clear();
        EXPECT_EQ(document.DSL_loadFile(nullptr, path(name)), E_FAIL);
        EXPECT_TRUE(
            user.said.value(0).startsWith("Editor|Could not open '" + path(name) + "' for reading: It is "));
    }
    EXPECT_EQ(document.text, "a show");
}

TEST_F(Documents, AsLongAsNothingIsLoadedTheOldDocumentStays) {
    put("other.KTD", "");
    document.DSL_setDocumentName(path("mine.KTD"));
    enum Stop { AtQuestion, AtDialog, AtOpening, AtTest };
    for (const Stop stop : {AtQuestion, AtDialog, AtOpening, AtTest}) {
        SCOPED_TRACE(stop);
        document.DSL_setDocumentDirty(true);
        user.answers = {stop == AtQuestion ? UserDialogs::Cancel : UserDialogs::No};
        user.file = stop == AtDialog ? QString() : path(stop == AtOpening ? "missing.KTD" : "other.KTD");
        document.testResult = stop == AtTest ? -9 : S_OK;
        EXPECT_NE(document.DSL_load(nullptr, 0), S_OK);
        EXPECT_TRUE(document.DSL_documentDirty());
        EXPECT_TRUE(document.DSL_documentSaved());
        EXPECT_EQ(document.text, "a show");
    }
}

TEST_F(Documents, ContentsFromElsewhereLeaveTheFileBesideTheNewOne) {
    user.file = path("show.KTD");
    document.DSL_save(nullptr, 0);
    const QByteArray prepared = content("show.KTD");
    const auto replaceBy = [&](const QByteArray& text) {
        return document.DSL_replaceContents(nullptr, [&] {
            if (document.text != text) document.DSL_setDocumentDirty(true);
            document.text = text;
            return S_OK;
        });
    };
    replaceBy("a show"); // nothing new
    EXPECT_EQ(document.DSL_documentName(), path("show.KTD"));
    document.DSL_setDocumentDirty(true);
    user.answers = {UserDialogs::Cancel};
    EXPECT_EQ(replaceBy("blank"), E_ABORT);
    EXPECT_EQ(document.text, "a show");
    user.answers = {UserDialogs::No};
    replaceBy("a show"); // the changes are still there, and so is the offer
    EXPECT_TRUE(document.DSL_documentDirty() && document.DSL_documentSaved());

    // The newest show keeps the name.
    user.answers = {UserDialogs::Yes};
    replaceBy("the venue's");
    EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
    EXPECT_EQ(user.fileDialogs, 1);
    EXPECT_TRUE(content("show.KTD").contains("the venue's"));
    EXPECT_EQ(content("show (before the break).KTD"), prepared);

    // Unless only a part of it came.
    const QByteArray whole = content("show.KTD");
    const auto half = [&] { return document.DSL_setDocumentDirty(true), E_FAIL; };
    EXPECT_EQ(document.DSL_replaceContents(nullptr, half), E_FAIL);
    EXPECT_TRUE(document.DSL_documentName().startsWith("Untitled"));
    user.answers = {UserDialogs::No};
    EXPECT_EQ(document.DSL_save(nullptr, 0), E_ABORT);
    EXPECT_EQ(user.proposed, path("show 2.KTD"));
    EXPECT_EQ(content("show.KTD"), whole);
}

TEST_F(Documents, AFileThatEndsEarlyIsAFailure) {
    put("torso.KTD", QByteArray::fromHex("000000"));
    user.file = path("torso.KTD");
    EXPECT_EQ(document.DSL_load(nullptr, 0), E_FAIL);
    EXPECT_TRUE(document.DSL_documentDirty());
    EXPECT_FALSE(document.DSL_documentSaved());
}

TEST(DocumentHeading, IsComparedByKindAndWholeVersion) {
    using NS_Utilities::TDocuSaveLoad;
    const QVariant info("Version;2.5;Name;Session");
    EXPECT_TRUE(TDocuSaveLoad::DSL_checkFileFormat(2.0f, info));
    EXPECT_TRUE(TDocuSaveLoad::DSL_checkFileFormat(2.9f, info));
    EXPECT_FALSE(TDocuSaveLoad::DSL_checkFileFormat(3.0f, info));
    EXPECT_TRUE(TDocuSaveLoad::DSL_checkFileFormat(QString("Session"), info));
    EXPECT_FALSE(TDocuSaveLoad::DSL_checkFileFormat(QString("session"), info));
    EXPECT_FALSE(TDocuSaveLoad::DSL_checkFileFormat(2.0f, QVariant("Version;2.5;Name")));
}
