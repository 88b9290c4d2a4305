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
    // Of four channels.
    QString namesFrom(int channel) {
        QStringList names;
        for (const int end = channel + 4; channel < end; ++channel) {
            names << "";
            for (const ParameterNamed& half : {name, rest})
                appendCharacters(names.back(), quint32(desk.get(half, channel)));
            names.back() = names.back().trimmed();
        }
        return names.join('|');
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
    constexpr ParameterNamed main = "kPatchOutD2trSrc/kD2trOut"; // the last one in the files
    for (const auto answer : {Cancel, Keep, Change}) {
        SCOPED_TRACE(int(answer));
        desk.set(name, 0, Drum);
        for (const ParameterNamed& patch : {in, omni}) desk.set(patch, 2, 1);
        desk.set(insert, 2, 57);
        desk.set(main, 1, 0);
        asked.clear();
        answers = {[&] { return answer; }};
        EXPECT_EQ(load(), "");
        EXPECT_EQ(asked, QStringList{"2TROUT R: NONE -> ST R, " + was3 +
                                     ", CH3: IN 1 -> IN 3, INS CH3: SLOT1-1 -> NONE"});
        EXPECT_EQ(desk.get(name, 0), answer == Cancel ? Drum : Kick);
        EXPECT_EQ(desk.get(omni, 2), answer == Change ? 3 : 1);
    }
    asked.clear();
    answers.clear();
    EXPECT_EQ(load(), "");
    EXPECT_EQ(asked, QStringList()) << "all patches are as in the files";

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
        {"CH 3,AD 3", "CH 3," + QByteArray(32, 'x'), "CH 3 (xxx", 1},
        {"CH 1,AD 1", "CH 1,RK1R and more", "CH 1 (RK1R and more)", 7},
        {"CH 1,AD 1", "CH 1,RK1R,and more", "", 106},
        {"CH 1,AD 1", "CH 1,S2 10 ,", "", 82}, // as spreadsheets go on after "S2 9"
        {"CH 1,AD 1", "CH 1,S2 17", "CH 1 (S2 17)", 7},
        {"CH 1,AD 1", "ch 1;ad 2", "", 2},
        {"CH40,AD40", "CH40,", "CH40 ()", 1},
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
    write("INPATCH.csv", good + QByteArray(5 << 20, ','));
    EXPECT_TRUE(load().contains("too large"));
    QDir(folder.path()).removeRecursively();
    EXPECT_TRUE(load().contains("INNAME.CSV, STNAME.CSV"));
    EXPECT_EQ(save().count('\n'), 4); // a line for each file
}

TEST_F(PatchFiles, dontLeaveHalfOfAnOldName) {
    save();
    write("INNAME.CSV", "IN,NAME\r\n_02,Drum\r\n_03,\r\n_99,Vox\r\n_02,Bass\r\n_04,\xE6\x97\xA5\r\n");
    for (const int channel : {1, 2})
        for (const ParameterNamed& half : {name, rest}) desk.set(half, channel, Kick);
    EXPECT_EQ(load(),
              "INNAME.CSV: lines without a channel of their own, or without a whole name in the console's "
              "letters, were left out: _99,Vox; _02,Bass; _04,\xE6\x97\xA5.");
    EXPECT_EQ(desk.get(name, 1), Drum);
    EXPECT_EQ(desk.get(name, 2), blanks); // emptied by the user
    for (const int channel : {1, 2}) EXPECT_EQ(desk.get(rest, channel), blanks);
}

// With a column of notes, and names that need quotation marks.
TEST_F(PatchFiles, takeTheNamesOfASpreadsheet) {
    save();
    write("INNAME.CSV",
          "IN,NAME,MIC\n_01,\"A,B\",\n_02,HH,x\n_03,Fl\xC3\xB6te,SM58\n_04,\"\"\"x\"\"\",\n,,\n");
    EXPECT_EQ(load(), "");
    EXPECT_EQ(namesFrom(0), "A,B|HH|Flote|\"x\"");
    write("INNAME.CSV", "IN;NAME\n_01;HH\n_02;Vox, Jo\n_03;Ch\x9Cur\n_04;Stra\xDF"
                        "e\n");
    EXPECT_EQ(load(), "");
    EXPECT_EQ(namesFrom(0), "HH|Vox, Jo|Choeur|Strasse");
    write("INNAME.CSV", "IN,NAME;MIC\n_01,Bass;DI\n");
    EXPECT_EQ(load(), "");
    EXPECT_EQ(namesFrom(0), "Bass|Vox, Jo|Choeur|Strasse");
    // One that is only opened and saved cuts the second name, and takes marks from the fourth.
    for (const int half : {0, 1}) desk.set(name.next(half), 1, int(packCharacters(u"A,B Left", half)));
    desk.set(name, 3, int(packCharacters(u"\"x\" ", 0)));
    write("INNAME.CSV", "IN,NAME,\n_01,Bass,\n_02,A,B \n_04,x ,\n");
    EXPECT_EQ(load(), "");
    EXPECT_EQ(namesFrom(0), "Bass|A,B Left|Choeur|\"x\" sse");
    write("INNAME.CSV", "\"IN\",\"NAME\"\n" + QByteArray(500, 'x'));
    EXPECT_EQ(load(), "INNAME.CSV: the first line should be IN,NAME instead of \"\"IN\",\"NAME\"\". Nothing "
                      "was taken from this file.");
}

// A spreadsheet's names are longer than the console's, and so is its file.
TEST_F(PatchFiles, areTakenToTheEnd) {
    QByteArray names = "\xEF\xBB\xBFIN,NAME\r\n";
    for (int channel = 1; channel <= 48; ++channel)
        names += "_" + QByteArray::number(channel).rightJustified(2, '0') + ",Drums In\r\n";
    write("INNAME.CSV", names);
    EXPECT_EQ(load(), "");
    EXPECT_EQ(namesFrom(44), "Drums In|Drums In|Drums In|Drums In");
}

// The console's files have half of each name.
TEST_F(PatchFiles, leaveNobodyTheNameOfAnother) {
    const struct {
        const char* edit;
        std::vector<std::pair<QByteArray, QByteArray>> names, patches;
        QString then;
    } cases[] = {
        {"none", {}, {}, "Vox Mia|Vox Jan|Vox Eva|"},
        {"another name", {{"_13,ch13", "_13,Bass"}}, {}, "Vox Mia|Vox Jan|Vox Eva|"},
        {"a whole name", {{"_15,Vox ", "_15,Vox Pia"}}, {}, "Vox Mia|Vox Pia|Vox Eva|"},
        {"one less", {{"_15,Vox ", "_15,Git "}}, {}, "Vox Mia|Git|Vox Eva|"},
        {"one more", {{"_17,    ", "_17,Vox Ben"}}, {}, "Vox Mia|Vox Jan|Vox Eva|Vox Ben"},
        {"a row less", {{"_16,Vox ", "_16,    "}}, {}, "Vox|Vox||"},
        {"a row more", {{"_14,Vox ", "_14,Cong"}, {"_17,    ", "_17,Vox "}}, {}, "Cong|Vox|Vox|Vox"},
        {"two rows swapped", {}, {{"14,AD14", "14,AD15"}, {"15,AD15", "15,AD14"}}, "Vox|Vox|Vox Eva|"},
        {"another stage box",
         {},
         {{"14,AD14", "14,S1 1"}, {"15,AD15", "15,S1 2"}},
         "Vox Mia|Vox Jan|Vox Eva|"},
    };
    for (const auto& [edit, names, patches, then] : cases) {
        SCOPED_TRACE(edit);
        const QStringList before{"Vox Mia", "Vox Jan", "Vox Eva", ""};
        for (int i = 0; i < before.size(); ++i) {
            desk.set(in, 13 + i, 14 + i);
            for (const int half : {0, 1})
                desk.set(name.next(half), 13 + i, int(packCharacters(before[i], half, u' ')));
        }
        save();
        for (const auto& [file, edits] : {std::pair("INNAME.CSV", names), {"INPATCH.CSV", patches}}) {
            QByteArray edited = content(file);
            for (const auto& [from, to] : edits) edited.replace(from, to);
            write(file, edited);
        }
        EXPECT_EQ(load(), "");
        EXPECT_EQ(namesFrom(13), then);
    }
}

// Unless most of the names are the same: then it is the same band's list.
TEST_F(PatchFiles, nameWhatMayBeLeftOfAnotherBand) {
    const auto call = [&](int channel, const QString& whole) {
        for (const int half : {0, 1})
            desk.set(name.next(half), channel, int(packCharacters(whole, half, u' ')));
    };
    for (const char* whole : {"Vox Mia", "Tom1 Fl"}) {
        call(13, whole);
        const QByteArray list =
            "IN,NAME\r\n_01,Kick\r\n_02,Bass\r\n_14," + QByteArray(whole).first(4) + "\r\n";
        write("INNAME.CSV", list);
        EXPECT_TRUE(load().endsWith(QString(": %1.").arg(whole)));
        EXPECT_EQ(load(), "");
        // With whole names of a spreadsheet, too
        write("INNAME.CSV", QByteArray(list).replace("Kick", "Kick In").replace("Bass", "Bass DI"));
        load();
        EXPECT_EQ(load(), "") << "nothing changes";
        for (const int channel : {0, 1}) call(channel, "");
    }
}

TEST_F(PatchFiles, goBetweenConsolesOfBothSizes) {
    const auto prepare = [&](bool model48) {
        desk.setModel48(model48);
        for (const int channel : {0, 40}) {
            desk.set(name, channel, model48 ? Kick : Drum);
            desk.set(in, channel, model48 ? 40 : 7);
        }
    };
    for (const bool fromLarge : {true, false}) {
        SCOPED_TRACE(fromLarge);
        prepare(fromLarge);
        save();
        EXPECT_EQ(load(), "") << "its own files";
        prepare(!fromLarge);
        const QString told = load();
        EXPECT_EQ(told.contains("CH41 ("), fromLarge);
        EXPECT_EQ(told.isEmpty(), !fromLarge) << qPrintable(told);
        EXPECT_EQ(told.contains("CH 1 (AD40)"), fromLarge);
        EXPECT_EQ(told.contains("_41,Kick"), fromLarge);
        EXPECT_EQ(desk.get(name, 0), fromLarge ? Kick : Drum);
        EXPECT_EQ(desk.get(in, 0), 7);
        EXPECT_EQ(desk.get(name, 40), fromLarge ? Drum : Kick);
        EXPECT_EQ(desk.get(in, 40), fromLarge ? 7 : 40);
    }
}

TEST_F(PatchFiles, giveNoChannelTheHalfNameThatTheyWereCutAt) {
    save();
    desk.set(name, 1, Kick);
    for (const auto& [end, taken] : {std::pair("Dr", Kick), {"", Kick}, {"Drum", Drum}}) {
        write("INNAME.CSV", QByteArray("IN,NAME\r\n_02,") + end);
        EXPECT_EQ(load().contains("without a whole name"), taken == Kick) << end;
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
