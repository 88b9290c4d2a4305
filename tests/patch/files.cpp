#include "tests/baddisk.h"
#include "tests/patch/patching.h"

#include "addons/patchlist/csvfiles.h"
#include "memapi/paramtext.h"
#include "memapi/vocabulary.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileDialog>
#include <QTemporaryDir>
#include <QTest>

namespace {

constexpr ParameterNamed in = "kPatchInInput/kPatchIn", slot5 = "kPatchOutSlotOutSrc/kSlotOut5";
constexpr ParameterNamed name = "kNameInputChannel/kNameShort1", rest = "kNameInputChannel/kNameShort2";
constexpr int Kick = 0x4B69636B, Drum = 0x4472756D, blanks = 0x20202020;

class PatchFiles : public ::testing::Test {
protected:
    PatchDesk desk{"talvo2_patchlist_addon"};
    QTemporaryDir folder;

    QString save() {
        return csvfiles::exportTo(desk.memory(), folder.path(),
                                  [](auto) { return csvfiles::Overwrite::Yes; });
    }
    QString load() {
        return csvfiles::importFrom(desk.memory(), folder.path(), [this](const QStringList& changes) {
            asked << changes.join(", ");
            return asked.size() > std::ssize(answers) ? csvfiles::Patches::Change
                                                      : answers[asked.size() - 1]();
        });
    }
    QStringList asked;
    std::vector<std::function<csvfiles::Patches()>> answers; // in turn; later ones agree
    QByteArray content(const char* file) {
        QFile source(folder.filePath(file));
        return source.open(QIODevice::ReadOnly) ? source.readAll() : QByteArray();
    }
    void write(const char* file, const QByteArray& content) {
        QFile target(folder.filePath(file));
        ASSERT_TRUE(target.open(QIODevice::WriteOnly));
        target.write(content);
    }
};

TEST_F(PatchFiles, bringBackWhatWasSaved) {
    desk.set(in, 0, 104);
    desk.set(in, 55, 113);
    desk.set(slot5, 2, 182);
    desk.set(name, 0, Kick);
    desk.set(rest, 0, Drum);
    EXPECT_EQ(save(), "");
    EXPECT_TRUE(content("INPATCH.CSV").startsWith("IN PATCH,SOURCE\r\nCH 1,S316\r\n"));
    EXPECT_TRUE(content("INNAME.CSV").startsWith("IN,NAME\r\n_01,Kick\r\n"));
    EXPECT_EQ(content("INNAME.CSV").size(), 489);
    desk.set(in, 0, 1);
    desk.set(in, 55, 0);
    desk.set(slot5, 2, 0);
    EXPECT_EQ(load(), "");
    EXPECT_EQ(desk.get(in, 0), 104);
    EXPECT_EQ(desk.get(in, 55), 113);
    EXPECT_EQ(desk.get(slot5, 2), 182);
    EXPECT_EQ(desk.get(rest, 0), Drum); // the name is still the same
    desk.memory().MAPI_performUndoRedo(true);
    EXPECT_EQ(desk.get(in, 0), 1);
    EXPECT_EQ(desk.get(slot5, 2), 0);
}

TEST_F(PatchFiles, areImportedAsFarAsTheUserWants) {
    const struct {
        const char* what;
        Answer answer;
        int name, patch; // then
    } cases[] = {{"Escape", [](QMessageBox& box) { QTest::keyClick(&box, Qt::Key_Escape); }, Drum, 1},
                 {"closed", [](QMessageBox& box) { box.close(); }, Drum, 1},
                 {"Cancel", [](QMessageBox& box) { box.button(QMessageBox::Cancel)->click(); }, Drum, 1},
                 {"Return", [](QMessageBox& box) { QTest::keyClick(&box, Qt::Key_Return); }, Kick, 1},
                 {"Yes", yes, Kick, 104}};
    desk.set(name, 0, Kick);
    desk.set(in, 0, 104);
    save();
    const auto window = desk.open(1);
    for (const auto& [what, answer, nameThen, patchThen] : cases) {
        desk.set(name, 0, Drum);
        desk.set(in, 0, 1);
        QTimer::singleShot(0, [&] {
            auto& dialog = dynamic_cast<QFileDialog&>(*QApplication::activeModalWidget());
            dialog.setDirectory(folder.path());
            QTest::keyClick(&dialog, Qt::Key_Return);
        });
        EXPECT_EQ(
            questionsDuring([&] { window->findChild<QAbstractButton*>("importButton")->click(); }, {answer})
                .size(),
            1);
        EXPECT_EQ(desk.get(name, 0), nameThen) << what;
        EXPECT_EQ(desk.get(in, 0), patchThen) << what;
    }
}

// The patches in a file are as old as the export.
TEST_F(PatchFiles, changePatchesOnlyIfTheUserAgrees) {
    using enum csvfiles::Patches;
    constexpr ParameterNamed insert = "kPatchInInsertInput/kPatchIn", omni = "kPatchOutOmniOutSrc/kOmniOut";
    desk.set(name, 0, Kick);
    save();
    const QString was3 = "OMNI 3: MIX1 -> MIX3";
    for (const auto answer : {Cancel, Keep, Change}) {
        SCOPED_TRACE(int(answer));
        desk.set(name, 0, Drum);
        for (const ParameterNamed& patch : {in, omni}) desk.set(patch, 2, 1);
        desk.set(insert, 2, 57);
        asked.clear();
        answers = {[&] { return answer; }};
        EXPECT_EQ(load(), "");
        EXPECT_EQ(asked, QStringList{"CH3: IN 1 -> IN 3, INS CH3: SLOT1-1 -> NONE, " + was3});
        EXPECT_EQ(desk.get(name, 0), answer == Cancel ? Drum : Kick);
        EXPECT_EQ(desk.get(omni, 2), answer == Change ? 3 : 1);
    }
    asked.clear();
    answers.clear();
    EXPECT_EQ(load(), "");
    EXPECT_EQ(asked, QStringList()) << "all patches are as in the files";

    // The files come from a larger console.
    desk.setModel48(false);
    for (const int channel : {2, 40}) desk.set(in, channel, 1);
    load();
    EXPECT_EQ(asked, QStringList{"CH3: IN 1 -> IN 3"});
    EXPECT_EQ(desk.get(in, 40), 41);
    desk.setModel48(true);
    asked.clear();

    // The console's user is at work, too.
    desk.set(omni, 2, 1);
    answers = {[&] {
                   desk.set(omni, 2, 2);
                   return Change;
               },
               [] { return Keep; }};
    load();
    EXPECT_EQ(asked, QStringList({was3, "OMNI 3: MIX2 -> MIX3"}));
    EXPECT_EQ(desk.get(omni, 2), 2);
}

// Both equalizers name the insert as their source, but only one is patched into it.
TEST_F(PatchFiles, bringBackTheEqualizerThatHasAnInsert) {
    constexpr ParameterNamed insert = "kPatchInInsertInput/kPatchIn";
    constexpr int has = patches::RackOuts, had = has + 2;
    for (const int rack : {0, 1}) desk.set("kRackMount/kRackMountType", rack, 1);
    for (const int output : {had, has}) desk.set(insert, 4, output);
    save();
    for (const int rack : {0, 1}) desk.set("kPatchOutRackSrc/kRackIn1", rack, 0);
    EXPECT_EQ(load(), "");
    EXPECT_EQ(desk.get(insert, 4), has);
}

TEST_F(PatchFiles, tellWhatTheyCouldntTake) {
    save();
    const QByteArray good = content("INPATCH.CSV");
    desk.set(in, 0, 7);
    const struct {
        QByteArray from, to;
        const char* told;
        int channel1;
    } cases[] = {
        {"CH 2,", "CH 3,", "line 3 should begin with \"CH 2,\"", 7},
        {"\r\n", "\n", "", 1}, // as other programs end their lines
        {"\r\n", "\r", "", 1},
        {"IN PATCH", "PATCH", "first line", 7},
        {"CH 1,AD 1", "CH 1,IN 1", "CH 1 (IN 1)", 7},
        {"CH 3,AD 3", "CH 3," + QByteArray(32, 'x'), "line 4 is too long", 1},
        {"CH 1,AD 1", "CH 1,RK1R and more", "", 106},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.to.toStdString());
        desk.set(in, 0, 7);
        write("INPATCH.CSV", QByteArray(good).replace(each.from, each.to));
        const QString told = load();
        EXPECT_TRUE(told.contains(each.told)) << qPrintable(told);
        EXPECT_EQ(told.isEmpty(), !*each.told);
        EXPECT_EQ(desk.get(in, 0), each.channel1);
    }
    QFile older(folder.filePath("INPATCH.CSV"));
    ASSERT_TRUE(older.open(QIODevice::Append) &&
                older.setFileTime(QDateTime::currentDateTime().addDays(-1), QFile::FileModificationTime));
    write("INPATCH.csv", good); // as spreadsheets call it
    EXPECT_EQ(load(), "INPATCH.csv: it was taken, as it is newer than INPATCH.CSV.");
    EXPECT_EQ(desk.get(in, 0), 1);
    QDir(folder.path()).removeRecursively();
    EXPECT_TRUE(load().contains("INNAME.CSV, STNAME.CSV"));
    EXPECT_EQ(save().count('\n'), 4); // a line for each file
}

TEST_F(PatchFiles, dontLeaveHalfOfAnOldName) {
    save();
    write("INNAME.CSV", "IN,NAME\r\n_02,Drum\r\n_03,\r\n_99,Vox\r\n");
    for (const int channel : {1, 2})
        for (const ParameterNamed& half : {name, rest}) desk.set(half, channel, Kick);
    EXPECT_EQ(load(),
              "INNAME.CSV: lines that name no channel, or end within a name, were left out: _99,Vox.");
    EXPECT_EQ(desk.get(name, 1), Drum);
    EXPECT_EQ(desk.get(name, 2), blanks); // emptied by the user
    for (const int channel : {1, 2}) EXPECT_EQ(desk.get(rest, channel), blanks);
}

// With a column of notes, and names that need quotation marks.
TEST_F(PatchFiles, takeTheNamesOfASpreadsheet) {
    save();
    write("INNAME.CSV",
          "IN,NAME,MIC\n_01,\"A,B\",\n_02,Vox,\n_03,Fl\xC3\xB6te,SM58\n_04,\"\"\"x\"\"\",\n,,\n");
    EXPECT_EQ(load(), "");
    QString names;
    for (int channel = 0; channel < 4; ++channel) appendCharacters(names, quint32(desk.get(name, channel)));
    EXPECT_EQ(names, "A,B Vox Fl t\"x\" ");
    write("INNAME.CSV", "\"IN\",\"NAME\"\n" + QByteArray(500, 'x'));
    EXPECT_EQ(load(), "INNAME.CSV: the first line should be IN,NAME instead of \"\"IN\",\"NAME\"\". Nothing "
                      "was taken from this file.");
}

// A spreadsheet's names are longer than the console's. No channel gets the half that has room. The mark with
// which a spreadsheet begins takes none.
TEST_F(PatchFiles, areTakenUpToTheirLastWholeRow) {
    for (const int channel : {0, 46, 47}) desk.set(name, channel, Kick);
    save();
    const QByteArray good = "\xEF\xBB\xBF" + content("INNAME.CSV").replace("Kick", "Drum");
    for (const auto& [longer, last] : {std::pair("Drums\r\n", Drum), {"Drums In\r\n", Kick}}) {
        SCOPED_TRACE(longer);
        for (const int channel : {0, 46, 47}) desk.set(name, channel, Kick);
        write("INNAME.CSV", QByteArray(good).replace("_01,Drum\r\n", QByteArray("_01,") + longer));
        const QString left = "Line 49 (_48,Drum) and all after it were left out.";
        EXPECT_EQ(load(), last == Drum ? "" : "INNAME.CSV: it is longer than the console's files. " + left);
        EXPECT_EQ(desk.get(name, 46), Drum);
        EXPECT_EQ(desk.get(name, 47), last);
    }
}

TEST_F(PatchFiles, giveNoChannelTheHalfNameThatTheyWereCutAt) {
    save();
    desk.set(name, 1, Kick);
    for (const auto& [end, taken] : {std::pair("Dr", Kick), {"", Kick}, {"Drum", Drum}}) {
        write("INNAME.CSV", QByteArray("IN,NAME\r\n_02,") + end);
        EXPECT_EQ(load().contains("end within a name"), taken == Kick) << end;
        EXPECT_EQ(desk.get(name, 1), taken) << end;
    }
}

TEST_F(PatchFiles, stayAsTheyWereWhenTheDiskIsBad) {
    save();
    const QByteArray old = content("INPATCH.CSV"); // the only one that is too long for a full disk
    desk.set(in, 0, 7);
    for (const auto& [fault, reason] : {std::pair(BadDisk::Full, "There is no room left on the disk"),
                                        {BadDisk::WornOut, "The disk can't keep it: Input/output error"}}) {
        const BadDisk disk(fault);
        EXPECT_TRUE(save().contains(QString("INPATCH.CSV: ") + reason));
        EXPECT_EQ(content("INPATCH.CSV"), old);
    }
}

TEST_F(PatchFiles, areOverwrittenAsTheUserSays) {
    using enum csvfiles::Overwrite;
    save();
    const QStringList all = QDir(folder.path()).entryList(QDir::Files);
    const auto writtenWith = [&](std::vector<csvfiles::Overwrite> answers) {
        for (const QString& file : all) write(file.toLatin1(), "old");
        std::size_t asked = 0;
        csvfiles::exportTo(desk.memory(), folder.path(), [&](auto) { return answers.at(asked++); });
        QString written;
        for (const auto& file : csvfiles::files()) written += content(file.name) == "old" ? '-' : 'w';
        return written;
    };
    EXPECT_EQ(writtenWith({Yes, No, Cancel}), "w----");
    EXPECT_EQ(writtenWith({No, YesToAll}), "-wwww");
}

} // namespace
