#include "tests/baddisk.h"
#include "tests/console/wire.h"
#include "tests/controls/listrow.h"
#include "tests/utilities/scripteddialogs.h"
#include "tests/windows/desk.h"

#include "addons/common/followedvalues.h"
#include "platform/persistentstream.h"
#include "platform/variantstream.h"
#include "utilities/container.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/lists/list.h"

#include <QAbstractButton>
#include <QApplication>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTest>

namespace {

enum Entry {
    Scenes = 1,
    InputChannels = 4,
    OutputChannels = 5,
    InputEqualizers = 6,
    OutputEqualizers = 7,
    Dynamics = 8,
    GraphicEqualizers = 9,
    Effects = 10
};

class LibraryWindows : public ::testing::Test {
protected:
    LibraryWindows()
        : lists(desk.add(TALVO_PLUGINS "/libtalvo2_libtemplate_addon.so"))
        , tabs(desk.add(TALVO_PLUGINS "/libtalvo2_library_addon.so")) {}

    void open(IGenericEditorPluginInterface& addOn, int entry) {
        window = desk.open(addOn, entry);
        window->show();
        QApplication::setActiveWindow(window.get());
        settle();
    }
    template <class Widget = QWidget> Widget& get(const char* name) { return partOf<Widget>(*window, name); }
    CListWidge& console() { return get<CListWidge>("cListInternal"); }
    CListWidge& file() { return get<CListWidge>("cListFile"); }
    CListWidgeItem& row(CListWidge& list, int number) {
        return *list.itemAt(number - list.itemAt(0)->getLibIndex());
    }
    void choose(CListWidge& list, int number) {
        list.setFocus();
        list.selectItem(&row(list, number));
    }
    void press(const char* name) {
        ASSERT_TRUE(get<QAbstractButton>(name).isEnabled()) << name;
        get<QAbstractButton>(name).click();
        settle();
    }
    void set(ParameterNamed parameter, int channel, int value) {
        desk.set(parameter, channel, value);
        settle();
    }
    int valueOf(ParameterNamed parameter, int channel) { return desk.get(parameter, channel); }
    // Changes come from a thread of the memory's own.
    bool says(const char* plate, const char* text) {
        return eventually([&] { return get(plate).accessibleName().contains(text); });
    }
    QByteArray record(CListWidge& list, int number) {
        QByteArray bytes;
        row(list, number).getBuffer(bytes);
        return bytes;
    }

    Desk desk;
    IGenericEditorPluginInterface& lists;
    IGenericEditorPluginInterface& tabs;
    ScriptedDialogs user;
    QTemporaryDir folder;
    std::unique_ptr<QWidget> window;
};

TEST_F(LibraryWindows, ShowWhatEachLibraryHolds) {
    const std::tuple<int, int, int> cases[] = {{Scenes, 301, 300},
                                               {InputChannels, 200, 199},
                                               {InputEqualizers, 199, 159},
                                               {OutputEqualizers, 199, 196},
                                               {Dynamics, 199, 158},
                                               {Effects, 199, 142},
                                               {2, 0, 0}};
    for (const auto& [entry, inConsole, inFile] : cases) {
        open(lists, entry);
        EXPECT_EQ(console().items().size(), std::size_t(inConsole)) << entry;
        EXPECT_EQ(file().items().size(), std::size_t(inFile)) << entry;
    }
    TEditorMenuEntry* const described = lists.createMenuEntry(12, nullptr);
    EXPECT_NE(described, nullptr);
    lists.freeMenuEntry(described);
    EXPECT_EQ(lists.createEditor(12, nullptr), nullptr);
}

TEST_F(LibraryWindows, ScenesAreKeptNamedGuardedAndTakenBack) {
    open(lists, Scenes);
    EXPECT_TRUE(says("currentEntry", "000"));
    set("kInputFader/kFader", 0, 300);
    EXPECT_TRUE(says("currentEntry", "EDITED"));
    choose(console(), 5);
    press("onoffStore");
    EXPECT_TRUE(says("currentEntry", "005"));
    EXPECT_TRUE(eventually([&] { return !get("currentEntry").accessibleName().contains("EDITED"); }));

    // By keyboard: edit the title, then protect the scene.
    QTest::keyClick(&console(), Qt::Key_F2);
    settle();
    QTest::keyClicks(QApplication::focusWidget(), "Opening");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    settle();
    QTest::keyClick(&console(), Qt::Key_Up, Qt::AltModifier);
    EXPECT_TRUE(says("currentEntry", "004"));
    QTest::keyClick(&console(), Qt::Key_Down, Qt::AltModifier);
    EXPECT_TRUE(says("currentEntry", "005"));
    EXPECT_EQ(row(console(), 5).columnText(1, false), "Opening");
    EXPECT_TRUE(says("chosenEntry", "005 Opening"));
    QTest::keyClick(&console(), Qt::Key_Backtab);
    ASSERT_EQ(QApplication::focusWidget(), &get("onoffProtect"));
    QTest::keyClick(&get("onoffProtect"), Qt::Key_Space);
    settle();
    EXPECT_TRUE(row(console(), 5).isProtected());
    EXPECT_FALSE(get<QAbstractButton>("onoffStore").isEnabled());
    EXPECT_FALSE(get<QAbstractButton>("onoffClear").isEnabled());
    press("onoffUndo");
    EXPECT_FALSE(row(console(), 5).isProtected());

    set("kInputFader/kFader", 0, 700);
    press("onoffRecall");
    EXPECT_EQ(valueOf("kInputFader/kFader", 0), 300);
    press("onoffUndo");
    EXPECT_EQ(valueOf("kInputFader/kFader", 0), 700);

    user.answers = {UserDialogs::Yes};
    press("onoffClear");
    EXPECT_FALSE(row(console(), 5).isValid());
    press("onoffUndo");
    EXPECT_EQ(row(console(), 5).columnText(1, false), "Opening");
    choose(console(), 9);
    writePicture(*window, "scenes");
}

TEST_F(LibraryWindows, RowsThatTheUserWorksWithStayWhenTheConsoleRecalls) {
    open(lists, Scenes);
    const QScrollBar& place = *console().verticalScrollBar();
    const auto staysAfterRecallOf = [&](int scene) {
        const int before = place.value();
        set("kBackupLibrary/kLibLast", 0, scene);
        EXPECT_TRUE(says("currentEntry", std::to_string(scene).c_str()));
        return place.value() == before;
    };
    QWidget& half = *console().parentWidget();
    half.setAttribute(Qt::WA_UnderMouse);
    EXPECT_TRUE(staysAfterRecallOf(200));
    half.setAttribute(Qt::WA_UnderMouse, false);
    choose(console(), 3);
    EXPECT_TRUE(staysAfterRecallOf(201));
    console().clearSelection();
    EXPECT_FALSE(staysAfterRecallOf(202));
    choose(console(), 202); // the one that sounds
    EXPECT_FALSE(staysAfterRecallOf(100));
}

TEST_F(LibraryWindows, MarksOfScenesAreClicked) {
    open(lists, Scenes);
    choose(console(), 2);
    press("onoffStore");
    auto& marks = get<CListWidge>("cListInternal2");
    const auto click = [&](int column, int part, bool twice = false) {
        const QRect cell = marks.visualRect(marks.model()->index(2, column));
        const QPoint at(cell.left() + part * 33 + 12, cell.center().y());
        QTest::mouseClick(marks.viewport(), Qt::LeftButton, {}, at);
        if (twice) QTest::mouseDClick(marks.viewport(), Qt::LeftButton, {}, at);
        settle();
        QObject* scene = nullptr;
        desk.memory().MAPI_libraryInfo(0, 2, &scene, nullptr, false, 0);
        return scene->property("lib_focusrecall").toInt();
    };
    enum { Comment = 3, Focus = 4 };
    enum { All, Rack, Out = 6, WithSend };
    EXPECT_EQ(click(Focus, WithSend), 0); // only together with the outputs
    EXPECT_EQ(click(Focus, Out), 32);
    EXPECT_EQ(click(Focus, WithSend), 96);
    EXPECT_EQ(click(Focus, Rack), 104);
    EXPECT_EQ(click(Focus, Out), 8);
    EXPECT_EQ(click(Focus, All), 0);
    EXPECT_EQ(click(Focus, All), 0);
    EXPECT_TRUE(get("onoffUndo").isEnabled()) << "the second click had nothing to do";

    click(Comment, 0, true);
    QTest::keyClicks(QApplication::focusWidget(), "Lights first");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    settle();
    EXPECT_EQ(marks.itemAt(2)->columnText(3, false), "Lights first");
    press("onoffProtect");
    EXPECT_EQ(click(Focus, Rack), 0);
    EXPECT_EQ(user.said, QStringList("Error|Protected"));
}

TEST_F(LibraryWindows, EntriesMoveToAFileToTheDiskAndBack) {
    open(lists, Scenes);
    choose(console(), 5);
    press("onoffStore");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return); // it is asked for a title
    const QByteArray scene = record(console(), 5);
    QTest::keyClick(&console(), Qt::Key_Down, Qt::AltModifier); // one place down
    settle();
    EXPECT_FALSE(row(console(), 5).isValid());
    EXPECT_EQ(record(console(), 6), scene);
    QTest::keyClick(&console(), Qt::Key_C, Qt::ControlModifier);
    choose(file(), 12);
    QTest::keyClick(&file(), Qt::Key_V, Qt::ControlModifier);
    settle();
    EXPECT_EQ(record(file(), 12), scene);
    choose(file(), 13); // of an empty row there is nothing to paste
    QTest::keyClick(&file(), Qt::Key_C, Qt::ControlModifier);
    choose(file(), 12);
    QTest::keyClick(&file(), Qt::Key_V, Qt::ControlModifier);
    settle();
    EXPECT_EQ(record(file(), 12), scene);
    EXPECT_TRUE(desk.memory().MAPI_xtnd(nullptr)->MAPI_libraryModified(0, nullptr));

    user.file = folder.filePath("show");
    press("onoffFileSave");
    EXPECT_EQ(get<CLabelDisplay>("lblDisplay").text(), "show.TVC");
    press("onoffFileClose");
    EXPECT_FALSE(row(file(), 12).isValid());
    EXPECT_EQ(get<CLabelDisplay>("lblDisplay").text(), "NO FILE");
    user.file += ".TVC";
    press("onoffFileOpen");
    EXPECT_EQ(record(file(), 12), scene);
    EXPECT_FALSE(get("onoffUndo").isEnabled()); // or this file would be saved with the entries of another
    EXPECT_EQ(user.said, QStringList());

    // The file's entries outlive the window, and so does what is known of it.
    open(lists, Scenes);
    EXPECT_EQ(get<CLabelDisplay>("lblDisplay").text(), "show.TVC");
    EXPECT_EQ(record(file(), 12), scene);
    QFile theirs(user.file);
    ASSERT_TRUE(theirs.open(QIODevice::Append) && theirs.write("a colleague's"));
    theirs.close();
    press("onoffFileSave");
    EXPECT_THAT(user.said, testing::ElementsAre(textWith("has been changed by somebody else")));
}

// Also into another session, whose windows are others.
TEST_F(LibraryWindows, WhatWasCopiedOutlivesItsEntryAndItsList) {
    open(lists, Scenes);
    choose(console(), 5);
    press("onoffStore");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    const QByteArray scene = record(console(), 5);
    QTest::keyClick(&console(), Qt::Key_C, Qt::ControlModifier);
    user.answers = {UserDialogs::Yes};
    press("onoffClear");
    open(lists, Scenes);
    choose(console(), 9);
    QTest::keyClick(&console(), Qt::Key_V, Qt::ControlModifier);
    EXPECT_TRUE(record(console(), 9) == scene);

    open(lists, GraphicEqualizers);
    choose(console(), 0); // the racks' own initial data
    QTest::keyClick(&console(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(user.said.back(), "Error|(0) Can't be copied");
}

TEST_F(LibraryWindows, TabLeadsThroughTheTextsOfScenes) {
    open(lists, Scenes);
    for (const int scene : {2, 3, 5}) {
        choose(console(), scene);
        press("onoffStore");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    }
    choose(console(), 3);
    press("onoffProtect");
    const auto type = [](const char* text, Qt::Key end) {
        QTest::keyClicks(QApplication::focusWidget(), text);
        QTest::keyClick(QApplication::focusWidget(), end);
        settle();
    };
    choose(console(), 2);
    QTest::keyClick(&console(), Qt::Key_F2);
    type("Overture", Qt::Key_Tab);
    type("Band only", Qt::Key_Tab);
    type("Duet", Qt::Key_Tab);
    type("Two vocals", Qt::Key_Backtab);
    type("Trio", Qt::Key_Backtab);
    type("No vocals", Qt::Key_Return);
    enum { Title = 1, Comment = 3 };
    const auto texts = [&](int scene) {
        return row(console(), scene).columnText(Title, false) + '|' +
               row(console(), scene).columnText(Comment, false);
    };
    EXPECT_EQ(texts(2), "Overture|No vocals");
    EXPECT_EQ(texts(5), "Trio|Two vocals");
    choose(console(), 5);
    QTest::keyClick(&console(), Qt::Key_F2);
    type("Finale", Qt::Key_Tab);
    type("All", Qt::Key_Tab);
    EXPECT_EQ(texts(5), "Finale|All");
    EXPECT_TRUE(console().hasFocus()); // there is no other scene

    // Both texts belong to the store that has asked for them.
    choose(console(), 8);
    press("onoffStore");
    type("Encore", Qt::Key_Tab);
    type("If they clap", Qt::Key_Return);
    EXPECT_EQ(texts(8), "Encore|If they clap");
    press("onoffUndo");
    EXPECT_FALSE(row(console(), 8).isValid());
}

// A file may come from a console whose libraries are larger.
TEST_F(LibraryWindows, AFileKeepsEntriesThatTheListHasNoRowFor) {
    open(lists, InputEqualizers);
    choose(file(), 50);
    press("onoffStore");
    const QByteArray curve = record(file(), 50);
    CMwtDataEncoder encoder;
    constexpr unsigned char ofInputEQ = 0x31;
    ASSERT_TRUE(encoder.Start(QByteArray("Larger"), ofInputEQ));
    for (const short number : {50, 900}) ASSERT_TRUE(encoder.SetData(ofInputEQ, number, curve));
    const QByteArray larger = encoder.End();
    const QString path = folder.filePath("larger.TVC");
    const auto content = [&path](QIODevice::OpenMode mode, const QByteArray& written = {}) {
        QFile file(path);
        EXPECT_TRUE(file.open(mode));
        return mode == QIODevice::WriteOnly ? QByteArray::number(file.write(written)) : file.readAll();
    };
    content(QIODevice::WriteOnly, larger);

    user.file = path;
    user.answers = {UserDialogs::No}; // the first entry isn't saved
    press("onoffFileOpen");
    EXPECT_EQ(record(file(), 50), curve);
    EXPECT_THAT(user.said, testing::Contains(textWith("doesn't have: 1.")));
    open(lists, InputEqualizers);
    user.file = folder.filePath("mine");
    press("onoffFileSave");
    EXPECT_EQ(content(QIODevice::ReadOnly), larger);
    EXPECT_TRUE(QFile::exists(user.file + ".TVC"));
}

TEST_F(LibraryWindows, AFileThatIsNotSavedStaysOpen) {
    open(lists, Scenes);
    choose(file(), 3);
    press("onoffStore");
    const QByteArray scene = record(file(), 3);
    user.file = folder.filePath("full.TVC");
    user.answers = {UserDialogs::Yes, UserDialogs::Cancel};
    {
        const BadDisk disk(BadDisk::WornOut);
        press("onoffFileClose");
    }
    EXPECT_FALSE(QFile::exists(user.file));
    press("onoffFileClose"); // the user thinks better of it
    EXPECT_EQ(record(file(), 3), scene);
    EXPECT_TRUE(desk.memory().MAPI_xtnd(nullptr)->MAPI_libraryModified(0, nullptr));
}

TEST_F(LibraryWindows, ARefusedStoreLeavesTheFileUnchanged) {
    open(lists, OutputChannels);
    choose(file(), 2);
    EXPECT_FALSE(get<QAbstractButton>("onoffStore").isEnabled()); // for the input channel that is selected
    file().Store();                                               // the console's user was quicker
    EXPECT_EQ(user.said, QStringList("Error|Different Kinds of Data"));
    EXPECT_EQ(get<CLabelDisplay>("lblDisplay").text(), "NO FILE");
}

TEST_F(LibraryWindows, ADamagedFileLeavesTheEntriesAlone) {
    open(lists, Dynamics);
    choose(file(), 42);
    press("onoffStore");
    user.file = folder.filePath("good.TVC");
    press("onoffFileSave");
    QFile saved(user.file);
    ASSERT_TRUE(saved.open(QIODevice::ReadOnly));
    const QByteArray good = saved.readAll();
    EXPECT_EQ(good.size(), 2628);
    EXPECT_EQ(good.left(16).toHex(), "010000000000002802003e40009e0000");

    // A click on the type counts as a change.
    enum { Type = 3 };
    const QRect type = file().visualRect(file().model()->index(0, Type));
    QTest::mouseClick(file().viewport(), Qt::LeftButton, {}, type.center());
    settle();
    EXPECT_EQ(get<CLabelDisplay>("lblDisplay").text(), "good.TVC *");
    press("onoffFileSave");

    const QByteArray kept = record(file(), 42);
    const auto load = [&](const QByteArray& bytes) {
        user.said.clear();
        user.file = folder.filePath("bad.TVC");
        QFile bad(user.file);
        EXPECT_TRUE(bad.open(QIODevice::WriteOnly) && bad.write(bytes) == bytes.size());
        bad.close();
        press("onoffFileOpen");
        return user.said.join('\n').toStdString();
    };
    for (const int length : {1, 47, 60, 1320, 1330, 2627}) {
        EXPECT_TRUE(
            load(good.left(length)).starts_with("Error|Different Kinds of Data!\n\nThe file is damaged"))
            << length;
        EXPECT_EQ(record(file(), 42), kept) << length;
    }
    EXPECT_TRUE(load(QByteArray(good).replace(8, 1, "\x03")).starts_with("Error|Version error.\n\nA later"));
    QByteArray other = good;
    other[10] = 0x31; // an equalizer library
    QByteArray session;
    PersistentStream stream(&session, QIODevice::WriteOnly);
    variantstream::write(stream, "Version;4.00;Name;TALVO Editor");
    for (const auto& [file, content] : {std::pair(other, "Input EQ Library"), {session, "Session"}})
        EXPECT_EQ(load(file), "Error|Different Kinds of Data!\n\nThe file belongs elsewhere. Choose another "
                              "one.\n\nIt holds: " +
                                  std::string(content));
    EXPECT_EQ(record(file(), 42), kept);
    EXPECT_EQ(get<CLabelDisplay>("lblDisplay").text(), "good.TVC");
}

TEST_F(LibraryWindows, OnlyWhatFitsTheTargetIsRecalled) {
    open(lists, Dynamics);
    enum { Gate = 1, Compressor = 3, DeEsser = 5 };
    const struct {
        int channel, dynamics, entry;
        bool fits;
    } cases[] = {{56, 0, Gate, false},     {0, 0, Gate, true},       {0, 1, Gate, false},
                 {0, 0, Compressor, true}, {0, 1, Compressor, true}, {0, 1, DeEsser, true},
                 {0, 0, DeEsser, false},   {56, 1, Compressor, true}};
    for (const auto& [channel, dynamics, entry, fits] : cases) {
        desk.set("kBackupKeySelect/kKeySelectSelCh", 0, channel); // which the window doesn't show yet
        window->setProperty("dynamicsId", dynamics);
        choose(console(), entry);
        EXPECT_EQ(get<QAbstractButton>("onoffRecall").isEnabled(), fits) << channel << dynamics << entry;
    }
    EXPECT_FALSE(get("onoffDynamics2").isEnabled());
    set("kBackupKeySelect/kKeySelectSelCh", 0, 0);
    EXPECT_EQ(window->property("dynamicsId"), 0) << "an output has no second dynamics to choose";
    press("onoffDynamics2");
    for (const auto& [channel, dynamics] : {std::pair(56, 0), std::pair(0, 1)}) {
        set("kBackupKeySelect/kKeySelectSelCh", 0, channel);
        EXPECT_EQ(window->property("dynamicsId"), dynamics);
    }

    open(lists, GraphicEqualizers);
    set("kRackMount/kRackMountType", 1, 1);
    set("kRackMount/kRackMountType", 2, 0);
    EXPECT_TRUE(eventually([&] { return get("onoffRackNo2").isEnabled(); }));
    EXPECT_FALSE(get("onoffRackNo3").isEnabled());
    press("onoffRackNo2");
    EXPECT_EQ(valueOf("kBackupKeySelect/kKeySelectGEQ", 0), 3);
    choose(console(), 0);
    EXPECT_TRUE(get<QAbstractButton>("onoffRecall").isEnabled());
}

// A microphone that is muted would be open, at another one's level.
TEST_F(LibraryWindows, AskWhenTheConsolesUserHasSelectedAnother) {
    constexpr ParameterNamed channel = "kBackupKeySelect/kKeySelectSelCh",
                             effect = "kBackupKeySelect/kKeySelectEff";
    const struct {
        int library, entry;
        ParameterNamed selection;
        const char *first, *second;
        QString question;
    } cases[] = {
        {InputChannels, 0, channel, "CH 1", "CH12",
         "Confirmation|Recall from Input Channel Library #000 to CH12?\n\nCH 1 was selected before."},
        {Dynamics, 3, channel, "CH 1", "CH12",
         "Confirmation|Recall from Dynamics Library #003 to CH12 DYNAMICS 1?\n\nCH 1 was selected before."},
        {Effects, 3, effect, "RACK 5", "RACK 7",
         "Confirmation|Recall from Effect Library #003 to RACK 7?\n\nRACK 5 was selected before."},
    };
    FakePreferences preferences(false, {{preference::TakeSelection, true}});
    desk.memory().MAPI_associate(nullptr, &preferences, 0, &desk);
    for (const int rack : {4, 6}) set("kRackMount/kRackMountType", rack, 3);
    for (const auto& [library, entry, selection, first, second, question] : cases) {
        SCOPED_TRACE(second);
        const bool isRack = library == Effects;
        const auto valueFor = [isRack](bool other) { return other ? (isRack ? 2 : 11) : 0; };
        const auto select = [&, selection = selection](bool other) { set(selection, 0, valueFor(other)); };
        const auto selectThere = [&, selection = selection](bool other) {
            const QByteArray message =
                wire::parameterChange(0, {selection.element, selection.parameter, 0}, valueFor(other));
            desk.memory().MAPI_setOnline(Online::Wanted);
            desk.memory().MAPI_processMIDI(message.data(), int(message.size()), false, false);
            desk.memory().MAPI_setOnline(0);
            settle();
        };
        const auto recallAsks = [&] {
            user.said.clear();
            press("onoffRecall");
            return user.said;
        };
        open(lists, library);
        select(false);
        EXPECT_TRUE(says("chosenEntry", first));
        choose(console(), entry);
        for (const bool other : {false, true, false}) {
            select(other);
            EXPECT_TRUE(says("chosenEntry", other ? second : first));
            EXPECT_EQ(recallAsks(), QStringList()) << "selected by himself";
        }
        selectThere(true);
        EXPECT_TRUE(says("chosenEntry", second));
        user.answers = {UserDialogs::No, UserDialogs::Yes};
        EXPECT_EQ(recallAsks(), QStringList(question));
        EXPECT_EQ(recallAsks(), QStringList(question));
        EXPECT_EQ(recallAsks(), QStringList()) << "the user has agreed";
        selectThere(false);
        const QRect clicked = console().visualRect(console().currentIndex());
        QTest::mouseClick(console().viewport(), Qt::LeftButton, {}, clicked.center());
        settle();
        EXPECT_EQ(recallAsks(), QStringList());
    }
    press("onoffRackNo7"); // chosen here, by its name
    user.said.clear();
    press("onoffRecall");
    EXPECT_EQ(user.said, QStringList());
}

// The console's user goes on while a question stands.
TEST_F(LibraryWindows, AQuestionIsAboutWhatWasSelectedWhenItWasAsked) {
    struct : ScriptedDialogs {
        Answer ask(QWidget*, const QString&, const QString& text) override {
            said << text;
            goOn();
            return Yes;
        }
        std::function<void()> goOn;
    } beside;
    FakePreferences preferences(false, {{preference::ConfirmStore, true}, {preference::ConfirmRecall, true}});
    desk.memory().MAPI_associate(nullptr, &preferences, 0, &desk);
    for (const int rack : {0, 1, 2}) set("kRackMount/kRackMountType", rack, 1);
    constexpr ParameterNamed channel = "kBackupKeySelect/kKeySelectSelCh",
                             side = "kBackupKeySelect/kKeySelectGEQ";
    constexpr int entry = 150, from = 0, to = 1, elsewhere = 2;
    const struct {
        int library;
        ParameterNamed selection, value;
        std::array<int, 3> selections;
        const char *source, *target;
    } cases[] = {{InputEqualizers, channel, "kInputEQ/kEQ4G", {0, 1, 2}, "from CH 1?", "to CH 2?"},
                 {InputChannels, channel, "kInputFader/kFader", {0, 1, 2}, "from CH 1?", "to CH 2?"},
                 {Dynamics,
                  channel,
                  "kInputDynamics2/kDynaThreshold",
                  {0, 1, 2},
                  "from CH 1 DYNAMICS 2?",
                  "to CH 2 DYNAMICS 2?"},
                 {GraphicEqualizers, side, "kGEQ/kGEQGainL1", {1, 3, 5}, "from RACK 1?", "to RACK 2?"}};
    for (const auto& [library, selection, value, selections, source, target] : cases) {
        SCOPED_TRACE(value.name);
        open(lists, library);
        beside.goOn = [&, selection = selection, other = selections[elsewhere]] { set(selection, 0, other); };
        window->setProperty("dynamicsId", 1);
        const int before = valueOf(value, elsewhere), other = before > 0 ? before - 50 : before + 50;
        set(value, from, other);
        for (const auto& [key, at, question] :
             {std::tuple("onoffStore", from, source), std::tuple("onoffRecall", to, target)}) {
            set(selection, 0, selections[at]);
            choose(console(), entry);
            press(key);
            EXPECT_THAT(std::exchange(beside.said, {}), testing::Contains(textWith(question)));
        }
        EXPECT_EQ(valueOf(value, to), other);
        EXPECT_EQ(valueOf(value, elsewhere), before);
    }
    beside.goOn = [&] { set("kRackMount/kRackMountType", to, 2); };
    set(side, 0, 3);
    press("onoffRecall");
    EXPECT_THAT(beside.said, testing::Contains("TALVO V2|Changed meanwhile: RACK 2."));
    EXPECT_EQ(valueOf("kRackMount/kRackMountType", to), 2);
    desk.memory().MAPI_associate(nullptr, nullptr, 0, &desk);
}

TEST_F(LibraryWindows, TellOfALinkGroupOnlyWhenTheChannelHasLeftIt) {
    FakePreferences preferences(false, {{preference::ConfirmRecall, true}});
    desk.memory().MAPI_associate(nullptr, &preferences, 0, &desk);
    open(lists, InputChannels);
    set("kBackupKeySelect/kKeySelectSelCh", 0, 0);
    set("kGroupID_Input/kGroupID", 0, 1);
    choose(console(), 0);
    for (const auto answer : {UserDialogs::No, UserDialogs::Yes}) {
        user.said.clear();
        user.answers = {answer};
        press("onoffRecall");
        const bool isLinked = valueOf("kGroupID_Input/kGroupID", 0);
        EXPECT_EQ(isLinked, answer == UserDialogs::No);
        EXPECT_EQ(user.said.contains("TALVO V2|Removed from the Channel Link group."), !isLinked);
    }
    desk.memory().MAPI_associate(nullptr, nullptr, 0, &desk);
}

TEST_F(LibraryWindows, ShareAWindowThatRemindsOfUnsavedFiles) {
    open(tabs, 5);
    EXPECT_EQ(desk.pagesOpened, 2); // the first page is always there
    for (const int kind : {5, 8}) desk.memory().MAPI_xtnd(nullptr)->MAPI_setLibraryModified(kind, true);
    EXPECT_TRUE(window->close());
    EXPECT_EQ(user.said, QStringList("TALVO V2|Library is not saved yet !\n\n(Input EQ/GEQ)"));
}

} // namespace
