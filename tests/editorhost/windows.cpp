#include "editorhost/windows/heldkeys.h"
#include "editorhost/windows/strayinput.h"
#include "platform/appserver.h"
#include "platform/persistentstream.h"
#include "platform/settings.h"
#include "platform/variantstream.h"
#include "tests/byhand.h"
#include "tests/editorhost/testeditor.h"
#include "utilities/input.h"
#include "utilities/userdialogs.h"
#include "widgets/controls/editoropener.h"
#include "widgets/controls/labeldisplay.h"

#include <QAbstractItemView>
#include <QAction>
#include <QCheckBox>
#include <QCompleter>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QScrollBar>
#include <QTest>

namespace {

using Entry = TEditorMenuEntry;

int modalRuns = 0;

class ModalWindow : public QDialog, public EditorFace {
public:
    explicit ModalWindow(AddOn& owner)
        : EditorFace(owner) {}
    Result runModal() override {
        ++modalRuns;
        return S_OK;
    }

protected:
    void memoryAttached(IMemAPI&) override {}
};

QWidget* openModal(AddOn& addOn, Result&) { return new ModalWindow(addOn); }

// A bar for scrolling takes room of its own where the window is low.
class StripsWindow : public TestWindow {
public:
    explicit StripsWindow(AddOn& owner)
        : TestWindow(owner) {
        resize(300, 2000);
        setMaximumSize(size());
    }

protected:
    void resizeEvent(QResizeEvent*) override { setMaximumSize(height() < 2000 ? 314 : 300, 2000); }
};

QWidget* openStrips(AddOn& addOn, Result&) { return new StripsWindow(addOn); }

enum { Single = 1, Many, Kept, Modal, Exclusive, Shared, SharedToo, Default, OnTop, Strips };
constexpr AddOnEntry entries[] = {
    {.menuPath = "&Windows[/]Group[/]Single", .windowKey = "SINGLE__", .open = openTestWindow},
    {.menuPath = "&Windows[/]Group[/]Many", .flags = 0, .open = openTestWindow},
    {.shortcut = "Ctrl+K", .menuPath = "&Windows[/]Kept", .flags = 0x101, .open = openTestWindow},
    {.flags = 0x28, .open = openModal},
    {.flags = Entry::SingleWindow | Entry::Exclusive, .open = openTestWindow},
    {.windowId = 20, .open = openTestWindow},
    {.windowId = 20, .initId = 5, .open = openTestWindow},
    {.menuPath = "&File[/]First", .groupOrder = 100, .flags = 0x41, .open = openTestWindow},
    {.flags = Entry::StaysOnTop, .open = openTestWindow},
    {.flags = 0, .open = openStrips},
};

class Windows : public ::testing::Test {
protected:
    Windows() { QSettings(userSettings()).clear(); }
    TestEditor editor{entries};
};

QStringList texts(const QMenu* menu) {
    QStringList result;
    for (const QAction* action : menu->actions()) result << (action->isSeparator() ? "-" : action->text());
    return result;
}

QRect placeOf(QWidget* window) { return {window->parentWidget()->pos(), window->size()}; }

} // namespace

TEST_F(Windows, MenusAreSortedAndOpenTheirEntries) {
    editor.show();
    const QList<QAction*> bar = editor.menuBar()->actions();
    ASSERT_EQ(bar.size(), 2);
    EXPECT_EQ(bar[0]->text(), "&File");
    EXPECT_EQ(texts(bar[1]->menu()),
              (QStringList{"Close", "Close All", "-", "Tile", "Cascade", "-", "Group", "Kept"}));
    EXPECT_EQ(texts(bar[1]->menu()->actions()[6]->menu()), (QStringList{"Many", "Single"}));
    EXPECT_EQ(editor.memory().windowKeys, QStringList("SINGLE__"));
    EXPECT_EQ(editor.addOn->events, (QList<int>{0, 2}));

    bar[1]->menu()->actions().last()->trigger();
    EXPECT_EQ(editor.shown().size(), 2); // with the default window
}

TEST_F(Windows, EntriesSayHowTheirWindowsBehave) {
    editor.show();
    editor.addOn->initialized.clear();
    QWidget* single = editor.open(Single);
    EXPECT_EQ(editor.open(Single), single);
    EXPECT_NE(editor.open(Many), editor.open(Many));
    QWidget* shared = editor.open(Shared);
    EXPECT_EQ(editor.open(SharedToo), shared);
    EXPECT_EQ(editor.addOn->initialized, (QList<int>{1, 1, 2, 2, 6, 5}));

    // Handed to whoever asks for the window, else run and deleted.
    QPointer<QWidget> modal = editor.open(Modal);
    EXPECT_TRUE(modal);
    EXPECT_EQ(modalRuns, 0);
    delete modal;
    EXPECT_EQ(editor.windows().CS_openEditor(kTestAddOn, Modal, nullptr, nullptr, true), E_FAIL);
    EXPECT_EQ(modalRuns, 1);

    // The host's own request succeeds though no window is left of a dialog.
    const auto state = editor.face<IEditorState>(IID_IEditorState);
    EXPECT_EQ(state->openWindow(kTestAddOn, Modal), S_OK);
    EXPECT_EQ(modalRuns, 2);
    EXPECT_EQ(state->openWindow(kTestAddOn, 99), E_FAIL);

    constexpr int allDefaults = 0;
    EXPECT_EQ(editor.open(allDefaults), editor.open(Default));

    QWidget* alone = editor.open(Exclusive);
    settle();
    EXPECT_FALSE(editor.shown().contains(single));
    EXPECT_TRUE(editor.shown().contains(alone));
}

TEST_F(Windows, ASecondWindowStaysInView) {
    editor.show();
    const QSize room = editor.workspace()->viewport()->size();
    const QRect large({0, 0}, room - QSize(60, 60));
    editor.open(Many, &large);
    QWidget* second = editor.open(Many);
    EXPECT_TRUE(QRect({0, 0}, room).contains(second->parentWidget()->geometry()));
}

TEST_F(Windows, ItsOwnBarForScrollingPutsNoneOverTheEdge) {
    editor.show();
    const QSize room = editor.workspace()->viewport()->size();
    constexpr int withoutBar = 308;
    const QRect beside({0, 0}, room - QSize(withoutBar, 0));
    editor.open(Many, &beside);
    const QWidget* const strips = editor.open(Strips);
    settle();
    EXPECT_EQ(strips->width(), 314);
    EXPECT_TRUE(QRect({0, 0}, room).contains(strips->parentWidget()->geometry()));
}

TEST_F(Windows, AChosenWindowComesIntoView) {
    editor.show();
    QWidget* window = editor.open(Single);
    window->parentWidget()->move(-5000, 10);
    editor.open(Single);
    EXPECT_EQ(window->parentWidget()->pos(), QPoint(0, 10));
}

// The keyboard goes with the focus: to a window that somebody has looked at.
TEST_F(Windows, ComeBackInTheOrderInWhichTheyWereUsed) {
    editor.show();
    QWidget* const first = editor.open(Single);
    QWidget* const second = editor.open(Many);
    QWidget* const third = editor.open(Many);
    for (QWidget* const window : {second, first, third})
        editor.workspace()->setActiveSubWindow(static_cast<QMdiSubWindow*>(window->parentWidget()));
    editor.open(Many)->parentWidget()->showMinimized(); // it is put away
    settle();
    EXPECT_EQ(editor.workspace()->activeWindow(), third);
    for (QWidget* const before : {first, second}) {
        editor.workspace()->activeWindow()->close();
        settle();
        EXPECT_EQ(editor.workspace()->activeWindow(), before);
    }
}

// As X11 may tell of it: released and pressed again at the same moment.
TEST(HeldKeys, ActOnce) {
    QWidget window;
    const HeldKeys ofOneEditor(nullptr), ofAnother(nullptr);
    QCheckBox onKey(&window);
    int turns = 0;
    QObject::connect(&onKey, &QCheckBox::toggled, [&] { ++turns; });
    window.show();
    QApplication::setActiveWindow(&window);
    onKey.setFocus();
    settle();
    const auto tell = [&](QEvent::Type type, quint64 time) {
        QKeyEvent event(type, Qt::Key_Space, {}, " ");
        event.setTimestamp(time);
        event.ignore();
        QObject* const to =
            type == QEvent::ShortcutOverride ? static_cast<QObject*>(&onKey) : window.windowHandle();
        QCoreApplication::sendEvent(to, &event);
        return event.isAccepted();
    };
    tell(QEvent::KeyPress, 1000);
    for (const int time : {1600, 1640}) {
        tell(QEvent::KeyRelease, time);
        EXPECT_TRUE(tell(QEvent::ShortcutOverride, time)); // as no shortcut
        tell(QEvent::KeyPress, time);
    }
    EXPECT_EQ(turns, 0);
    tell(QEvent::KeyRelease, 1680);
    EXPECT_FALSE(tell(QEvent::ShortcutOverride, 1760)); // the next press
    EXPECT_EQ(turns, 1);
    tell(QEvent::KeyPress, 1760);
    tell(QEvent::KeyRelease, 1800);
    EXPECT_TRUE(eventually([&] { return turns == 2; }));
}

// Somebody types names where no field has the keys.
TEST(StrayInput, TypedIntoNothingPressesNothing) {
    const StrayInput filter(nullptr);
    QWidget window;
    QCheckBox onKey(&window), muteKey(&window);
    window.show();
    QApplication::setActiveWindow(&window);
    onKey.setFocus();
    const auto type = [](const char* text) { QTest::keyClicks(QApplication::focusWidget(), text); };
    type("Tom 1");
    EXPECT_FALSE(onKey.isChecked());
    QTest::keyClick(&onKey, Qt::Key_Tab);
    type(" ");
    EXPECT_TRUE(muteKey.isChecked()) << "Tab and the space bar press a key";
}

// A title that is typed too soon, or a Ctrl+N that is held, would give up what nobody has saved.
TEST(StrayInput, OnlyALetterByItselfAnswersAQuestionAndOnlyOnceThatCanHaveBeenRead) {
    const StrayInput filter(nullptr);
    const struct {
        const char* what;
        const char* typed; // one letter each 800 ms
        bool isRead, isHeld, answers;
    } cases[] = {{"too soon", "n", false, false, false},
                 {"held", "n", true, true, false},
                 {"a text", "Band Nine", true, false, false},
                 {"the name of a file, behind an answer that came too soon", "nband2\r", false, false, false},
                 {"an answer", "n", true, false, true},
                 {"after a slip of the finger", "mnnnnn", true, false, true}};
    quint64 now = 1000;
    for (const auto& c : cases) {
        QMessageBox question(QMessageBox::Question, "", "Save changes?",
                             QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
        question.open();
        question.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&question));
        if (c.isRead) QTest::qWait(1050);
        now += 10'000;
        for (const QChar letter : QString(c.typed)) {
            if (question.isHidden()) break;
            const int key = letter == '\r' ? int(Qt::Key_Return) : letter.toUpper().unicode();
            for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                QKeyEvent event(type, key, {}, letter, c.isHeld);
                event.setTimestamp(now);
                QSpontaneKeyEvent::setSpontaneous(&event);
                qApp->notify(QApplication::focusWidget(), &event);
            }
            QTest::qWait(150); // its button is shown pressed
            now += 800;
        }
        EXPECT_EQ(question.isHidden(), c.answers) << c.what;
    }
}

// A question is answered by keys, and what it opens may be a field at once.
TEST(StrayInput, LosesNoAnswerAndNothingThatIsTypedAfterIt) {
    const StrayInput filter(nullptr);
    QWidget list;
    QLineEdit title(&list);
    title.setAttribute(Qt::WA_InputMethodEnabled, false); // as those in lists
    list.show();
    const std::pair<std::vector<Qt::Key>, QMessageBox::StandardButton> answers[] = {
        {{Qt::Key_Right, Qt::Key_Right, Qt::Key_Space}, QMessageBox::Cancel},
        {{Qt::Key_Right, Qt::Key_Left, Qt::Key_Return}, QMessageBox::Yes},
        {{Qt::Key_N}, QMessageBox::No},
        {{Qt::Key_Return}, QMessageBox::Yes}};
    for (const auto& [keys, expected] : answers) {
        QMessageBox question(QMessageBox::Question, "", "Store?",
                             QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel);
        question.setDefaultButton(QMessageBox::Yes);
        question.open();
        question.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&question));
        if (keys.front() == Qt::Key_N) QTest::qWait(1050); // it is read
        for (const Qt::Key key : keys) QTest::keyClick(QApplication::focusWidget(), key);
        ASSERT_TRUE(eventually([&] { return !question.isVisible(); })) << expected;
        EXPECT_EQ(question.result(), expected);
        QApplication::setActiveWindow(&list);
        title.clear();
        title.setFocus();
        QTest::keyClicks(&title, "Song 1\r");
        EXPECT_EQ(title.text(), "Song 1") << expected;
    }
}

// As a name is typed in a file dialog, a list of proposals comes and goes, and gets a letter now and then.
TEST(StrayInput, LosesNoLetterOfANameThatHasProposals) {
    const StrayInput filter(nullptr);
    QWidget dialog;
    QLineEdit name(&dialog);
    QCompleter proposals({"band4"});
    name.setCompleter(&proposals);
    dialog.show();
    QApplication::setActiveWindow(&dialog);
    name.setFocus();
    QTest::keyClicks(&name, "ba");
    proposals.popup()->hide();
    QTest::keyClick(proposals.popup(), Qt::Key_N);
    EXPECT_EQ(name.text(), "ban");
}

// A letter that was tried in vain doesn't close the keyboard to whoever goes on trying.
TEST(StrayInput, AKeyPressesAgainSomeTimeAfterTheLastLetter) {
    const StrayInput filter(nullptr);
    QWidget window;
    QCheckBox onKey(&window);
    window.show();
    QApplication::setActiveWindow(&window);
    onKey.setFocus();
    const auto strike = [&onKey](Qt::Key key, const char* text, quint64 time) {
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, {}, text);
            event.setTimestamp(time);
            QSpontaneKeyEvent::setSpontaneous(&event);
            qApp->notify(&onKey, &event);
        }
        return onKey.isChecked();
    };
    strike(Qt::Key_C, "c", 1000);
    for (const quint64 time : {1100, 2500, 3900}) EXPECT_FALSE(strike(Qt::Key_Space, " ", time));
    EXPECT_TRUE(strike(Qt::Key_Space, " ", 4100));
}

// Nobody presses 48V who stops to think of the second word of a name. An answer to a question waits less.
TEST(StrayInput, AWordIsOverSoonerWhereNobodyTypes) {
    const StrayInput filter(nullptr);
    QWidget strip;
    QDialog question;
    const struct {
        QWidget& window;
        Qt::Key key;
        quint64 pause; // ms, after a word that no field took
        bool presses;
    } cases[] = {{strip, Qt::Key_Space, 100, false},
                 {strip, Qt::Key_Space, 2500, false},
                 {strip, Qt::Key_Space, 3100, true},
                 {question, Qt::Key_Return, 100, false},
                 {question, Qt::Key_Return, 500, true}};
    quint64 now = 1000;
    for (const auto& c : cases) {
        QPushButton button(&c.window);
        int clicks = 0;
        QObject::connect(&button, &QPushButton::clicked, [&] { ++clicks; });
        const auto strike = [&](Qt::Key key, const QString& text) {
            for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                QKeyEvent event(type, key, {}, text);
                event.setTimestamp(now);
                QSpontaneKeyEvent::setSpontaneous(&event);
                qApp->notify(&button, &event);
            }
        };
        c.window.show();
        button.show();
        QApplication::setActiveWindow(&c.window);
        button.setFocus();
        now += 10'000;
        for (const QChar letter : QString("Kick"))
            strike(Qt::Key(letter.toUpper().unicode()), letter), now += 90;
        now += c.pause - 90;
        strike(c.key, " ");
        EXPECT_EQ(clicks, c.presses) << c.key << ' ' << c.pause;
    }
}

// Questions, for example, follow each other at one place.
TEST(StrayInput, QuickHandsGetThroughWhatADoubleClickDoesNot) {
    const StrayInput filter(nullptr);
    QWidget window;
    QPushButton last(&window), middle(&window), first(&window);
    for (QPushButton* each : {&last, &middle, &first})
        QObject::connect(each, &QPushButton::clicked, each, &QWidget::hide);
    window.show();
    settle();
    const QPoint at = first.rect().center();
    const auto click = [&](int time) {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            qt_handleMouseEvent(window.windowHandle(), at, window.mapToGlobal(at),
                                type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton,
                                Qt::LeftButton, type, {}, time);
        settle();
    };
    click(1000);
    EXPECT_TRUE(first.isHidden());
    click(1150);
    EXPECT_TRUE(middle.isVisible());
    click(1450);
    EXPECT_TRUE(middle.isHidden());
    EXPECT_TRUE(last.isVisible());
}

TEST_F(Windows, AKeptWindowReturnsToItsPlace) {
    editor.show();
    QWidget* window = editor.open(Kept);
    putByHand(*static_cast<QMdiSubWindow*>(window->parentWidget()), {40, 50, 400, 300});
    settle();
    ASSERT_EQ(window->parentWidget()->geometry(), QRect(40, 50, 400, 300));
    const QRect place = placeOf(window);
    // By the frame's button, by the window itself, and by the menu.
    const std::function<void()> closers[] = {
        [&] { window->parentWidget()->close(); }, [&] { window->close(); },
        [&] { QTest::keyClick(&editor.frame, Qt::Key_W, Qt::ControlModifier); }};
    for (const auto& close : closers) {
        editor.frame.activateWindow();
        editor.workspace()->setActiveSubWindow(static_cast<QMdiSubWindow*>(window->parentWidget()));
        close();
        settle();
        EXPECT_FALSE(window->isVisible());
        EXPECT_TRUE(window->parentWidget()->isHidden());
        EXPECT_EQ(editor.open(Kept), window);
        settle();
        EXPECT_TRUE(window->isVisible());
        EXPECT_EQ(placeOf(window), place);
    }
}

TEST_F(Windows, AClosedWindowTakesItsFrameAlong) {
    editor.show();
    for (const bool byFrame : {true, false}) {
        QPointer<QWidget> window = editor.open(Single);
        QPointer<QWidget> frame = window->parentWidget();
        (byFrame ? frame : window)->close();
        settle();
        EXPECT_FALSE(window);
        EXPECT_FALSE(frame);
    }
}

TEST_F(Windows, TooManyHandlesStopNewWindows) {
    struct : UserDialogs {
        void warn(QWidget*, const QString&, const QString& text) override { warnings << text; }
        QStringList warnings;
    } dialogs;
    const DialogsReplaced replaced(dialogs);
    editor.show();
    editor.windows().windows.guiResources = [] { return GuiResources{3999, 0}; };
    EXPECT_TRUE(editor.open(Single));
    editor.windows().windows.guiResources = [] { return GuiResources{0, 4001}; };
    EXPECT_FALSE(editor.open(Many));
    EXPECT_EQ(dialogs.warnings,
              QStringList("No more editor windows can be opened at this time.\n\nPlease try "
                          "closing other windows, and try again."));
}

TEST_F(Windows, AWindowMovesIntoAPageAndBack) {
    editor.show();
    QWidget page;
    page.show();
    QWidget* window = editor.open(Single);
    editor.windows().CS_adoptWindow(window, &page, {3, 4}, true);
    settle();
    EXPECT_EQ(window->parentWidget(), &page);
    EXPECT_TRUE(window->isVisible());
    QWidget* found = nullptr;
    editor.windows().CS_findEditor(kTestAddOn, Single, &found);
    EXPECT_EQ(found, window);
    editor.windows().CS_adoptWindow(window, nullptr, {}, true);
    settle();
    EXPECT_TRUE(editor.shown().contains(window));
}

// As the name of a channel strip opens the channel's own window.
TEST_F(Windows, ALabelOpensTheWindowOfItsChannel) {
    struct : TMemProxy {
        void process(const Q_UINT8*, int, Q_UINT32) override {}
        void connectMemAPI() override {}
    } control;
    control.memAPI = &editor.memory();
    control.setMemAPIaddress(1, 0, 7);
    editor.show();
    editor.frame.activateWindow();
    CHotspotLabel label(nullptr);
    new EditorOpener(&label, &control, kTestAddOn, Single, 0, 10);
    Q_EMIT label.hotspotDoubleClicked_iMod(NS_Utilities::ShiftButton);
    QWidget* window = nullptr;
    editor.windows().CS_findEditor(kTestAddOn, Single, &window);
    EXPECT_FALSE(window);
    for (const bool alreadyOpen : {false, true}) {
        Q_EMIT label.hotspotDoubleClicked_iMod(0);
        settle();
        editor.windows().CS_findEditor(kTestAddOn, Single, &window);
        ASSERT_TRUE(window) << alreadyOpen;
        EXPECT_TRUE(window->isVisible());
        EXPECT_EQ(window->property("channel"), 17);
        EXPECT_EQ(editor.workspace()->activeWindow(), window) << alreadyOpen;
        editor.open(Many);
        window->parentWidget()->showMinimized();
    }
}

// ---- Across pages, projects and program starts

TEST_F(Windows, TheListHoldsFourValuesAWindow) {
    editor.show();
    settle();
    editor.windows().CS_closeEditors(nullptr);
    static_cast<TestWindow*>(editor.open(Single))->tab = 3;
    editor.open(Shared);
    editor.open(Kept)->parentWidget()->close();
    settle();

    QByteArray bytes;
    PersistentStream out(&bytes, QIODevice::WriteOnly);
    editor.windows().CS_saveEditorWindows(out);
    EXPECT_TRUE(bytes.endsWith(QByteArray::fromHex("00000000ffffffff").repeated(4)));
    PersistentStream in(bytes);
    QVariantList values;
    while (!in.atEnd()) values << variantstream::read(in);
    // Closing them all keeps the first one waiting for the next time.
    ASSERT_EQ(values.size(), 12 + 4);
    EXPECT_EQ(values[0].toString().size(), 40);
    EXPECT_EQ(values[1].toRect().size(), QSize(300, 200));
    EXPECT_EQ(values[2], 3);
    EXPECT_TRUE(values[4].toString().startsWith("20;"));
}

TEST_F(Windows, AProjectsWindowsReplaceThoseOfTheLastPage) {
    editor.show();
    editor.windows().CS_closeEditors(nullptr);
    const QRect place(30, 40, 320, 240);
    static_cast<TestWindow*>(editor.open(Many, &place))->tab = 4;
    QByteArray project;
    PersistentStream out(&project, QIODevice::WriteOnly);
    PersistentStream nothing(QByteArray::fromHex("00000000ffffffff").repeated(4));
    editor.windows().CS_loadEditorWindows(nothing); // the default window no longer waits
    editor.windows().CS_saveEditorWindows(out);
    editor.open(Single);
    editor.open(Shared);
    editor.hide();

    PersistentStream in(project);
    EXPECT_EQ(editor.windows().CS_loadEditorWindows(in), S_OK);
    editor.show();
    ASSERT_EQ(editor.shown().size(), 1);
    EXPECT_EQ(static_cast<TestWindow*>(editor.shown().first())->tab, 4);
    EXPECT_EQ(placeOf(editor.shown().first()), place);
}

TEST_F(Windows, DamagedListsChangeNothing) {
    const QByteArray four = QByteArray::fromHex("00000010 00000001").repeated(4);
    const QByteArray cases[] = {{},
                                four.repeated(1001),
                                QByteArray::fromHex("00000040 00000000"),
                                QByteArray::fromHex("00000003 7ffffffe 0041")};
    for (const QByteArray& bytes : cases) {
        PersistentStream in(bytes);
        EXPECT_EQ(editor.windows().CS_loadEditorWindows(in), E_FAIL);
    }
    editor.show();
    EXPECT_EQ(editor.shown().size(), 1);
}

TEST(WindowsOfLastSession, CanBeReachedThoughABitHasFlipped) {
    const std::array edges{30, 40, 349, 279};
    for (int bit = 0; bit < 4 * 32; ++bit) {
        std::array<int, 4> damaged = edges;
        damaged[bit / 32] ^= 1u << bit % 32;
        QByteArray bytes;
        PersistentStream out(&bytes, QIODevice::WriteOnly);
        const QPoint corner(damaged[0], damaged[1]), opposite(damaged[2], damaged[3]);
        writeWindows(out, {{.place = QRect(corner, opposite)}});
        PersistentStream in(bytes);
        const std::optional<WindowList> windows = readWindows(in);
        ASSERT_TRUE(windows && windows->size() == 1) << bit;
        EXPECT_TRUE(QRect(0, 0, 16384, 16384).intersects(windows->front().place)) << bit;
    }
}

TEST(WindowsOfLastSession, AreOpenAgain) {
    QSettings(userSettings()).clear();
    const QRect place(70, 60, 310, 210);
    for (const bool second : {false, true}) {
        TestEditor editor(entries);
        editor.show();
        if (second) {
            ASSERT_EQ(editor.shown().size(), 2);
            EXPECT_EQ(placeOf(editor.shown().last()), place);
        } else {
            editor.open(Single, &place);
        }
    }
}

TEST_F(Windows, OneThatIsAskedForWhileTheOthersComeBackStandsInFront) {
    editor.show();
    editor.open(Single);
    editor.open(Many);
    editor.hide();
    QWidget* wanted = nullptr;
    editor.beginToShow();
    postToGui(&editor.frame, [&] { wanted = editor.open(Kept); });
    settle();
    EXPECT_EQ(editor.shown().size(), 4);
    EXPECT_EQ(editor.workspace()->activeWindow(), wanted);
}

TEST_F(Windows, AMaximisedWindowComesBackMaximised) {
    editor.show();
    const auto frameOf = [](QWidget* window) { return static_cast<QMdiSubWindow*>(window->parentWidget()); };
    frameOf(editor.open(Single))->showMaximized();
    settle();
    editor.hide();
    editor.show();
    ASSERT_EQ(editor.shown().size(), 2);
    EXPECT_EQ(editor.workspace()->currentSubWindow()->geometry(), editor.workspace()->viewport()->rect());
}

// Its own place is kept beside, and nothing but its user changes that.
TEST_F(Windows, AMaximisedWindowGoesBackToItsPlace) {
    editor.show();
    const QRect place(150, 20, 310, 210);
    const auto frame = [&] { return static_cast<QMdiSubWindow*>(editor.open(Single)->parentWidget()); };
    editor.open(Single, &place);
    QMdiArea& area = *editor.workspace();
    const auto drag300 = [&] { drag(*frame(), {100, 12}, {300, 0}); };
    const std::function<void()> whatHappens[] = {
        [&] {
            static_cast<QMdiSubWindow*>(editor.open(Many)->parentWidget())->move(area.width() - 50, 0);
            area.horizontalScrollBar()->setValue(40);
        },
        drag300,
        [&] { editor.hide(), editor.show(); },
        [&] { area.resize(area.width() - 90, area.height() - 90); },
    };
    for (const auto& happens : whatHappens) {
        frame()->showMaximized();
        settle();
        happens();
        settle();
        frame()->showMaximized();
        settle();
        EXPECT_EQ(placeOf(frame()->widget()), place) << &happens - whatHappens;
    }
}

TEST_F(Windows, OneThatIsLetGoOverTheEdgeComesBackWhole) {
    editor.show();
    const QRect place(40, 20, 310, 210);
    auto* const frame = static_cast<QMdiSubWindow*>(editor.open(Single, &place)->parentWidget());
    const QRect view = editor.workspace()->viewport()->rect();
    drag(*frame, {100, 12}, {view.width() - 150, 0});
    settle();
    EXPECT_EQ(frame->geometry().topRight(), QPoint(view.right(), place.top()));
    EXPECT_EQ(editor.workspace()->viewport()->rect(), view);
}

// Those of before have no word for it.
TEST_F(Windows, OneAsLargeAsTheWorkspaceIsMaximised) {
    editor.show();
    QWidget* const first = editor.open(Many);
    const QSize view = editor.workspace()->viewport()->size();
    const QRect all({}, view - (first->parentWidget()->size() - first->size()));
    auto* const frame = static_cast<QMdiSubWindow*>(editor.open(Single, &all)->parentWidget());
    EXPECT_EQ(frame->size(), view);
    frame->showMaximized();
    EXPECT_EQ(frame->widget()->size(), QSize(300, 200));
}

TEST_F(Windows, OneThatIsAsLargeAsItGetsStaysWhereItIs) {
    editor.show();
    const QRect place(150, 20, 310, 210);
    QWidget* const window = editor.open(Single, &place);
    auto* const frame = static_cast<QMdiSubWindow*>(window->parentWidget());
    window->setMaximumSize(window->size());
    settle();
    frame->showMaximized();
    EXPECT_EQ(placeOf(window), place);
    putByHand(*frame, {frame->pos(), frame->size() / 2});
    EXPECT_LT(window->width(), window->maximumWidth());
    frame->showMaximized();
    EXPECT_EQ(placeOf(window), place);
}

TEST_F(Windows, OneOnTopCoversNothingWhenTheScreenGetsSmaller) {
    editor.show();
    QMdiArea& area = *editor.workspace();
    const QRect view = area.viewport()->rect(), corner(view.width() - 100, 0, 100, 100);
    auto* const top = static_cast<QMdiSubWindow*>(editor.open(OnTop, &corner)->parentWidget());
    const QRect beside(top->x() - 310, 20, 310, 210);
    auto* const other = static_cast<QMdiSubWindow*>(editor.open(Single, &beside)->parentWidget());
    ASSERT_FALSE(other->geometry().intersects(top->geometry()));
    area.resize(area.width() - 40, area.height());
    settle();
    EXPECT_TRUE(area.viewport()->rect().contains(top->geometry()));
    EXPECT_FALSE(other->geometry().intersects(top->geometry()));
}

TEST_F(Windows, AMaximisedWindowLeavesRoomForThoseOnTop) {
    editor.show();
    const QRect corner(0, 0, 100, 100), normal(150, 20, 310, 210);
    auto* const top = static_cast<QMdiSubWindow*>(editor.open(OnTop, &corner)->parentWidget());
    const QRect room = editor.workspace()->viewport()->rect().adjusted(top->width(), 0, 0, 0);
    const auto frame = [&] { return static_cast<QMdiSubWindow*>(editor.open(Single)->parentWidget()); };
    editor.open(Single, &normal);
    frame()->showMaximized();
    EXPECT_EQ(frame()->geometry(), room);
    EXPECT_EQ(editor.open(Many)->size(), QSize(300, 200)); // the next one is as large as ever
    frame()->close();
    settle();
    EXPECT_EQ(frame()->geometry(), room);
    frame()->showMaximized(); // the same button
    EXPECT_EQ(placeOf(frame()->widget()), normal);
    frame()->showMaximized();
    editor.workspace()->setActiveSubWindow(top);
    top->close();
    settle();
    EXPECT_EQ(frame()->geometry(), editor.workspace()->viewport()->rect());
}
