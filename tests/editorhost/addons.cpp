/*
 * Runs the save/load and about plug-ins in a test editor and checks the menus they fill and what
 * their entries do. The fixture links the two libraries into a folder of its own, lets the editor
 * scan it, attaches what was found to the fake memory and shows the window. Tests then choose
 * entries by menu title and position, so the order of entries matters. What came of it is read
 * from the fake memory and from the replaced dialogs.
 */
#include "platform/settings.h"
#include "tests/editorhost/testeditor.h"
#include "utilities/layers.h"
#include "utilities/userdialogs.h"

#include <QAction>
#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QMenu>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

namespace {

// A window with a single layer, enough for the View menu to have something to list.
class LayeredWindow : public TestWindow, public layerBase {
public:
    explicit LayeredWindow(AddOn& owner)
        : TestWindow(owner) {}
    // Null ends the names, so index 0 is the only layer.
    const char* layerName(int index) override { return index == 0 ? "Send_Mix" : nullptr; }
    bool isLayerHidden(int) override { return false; }
    bool isLayerCollapsible(int) override { return true; }
    void setLayerHidden(int, bool) override {}
    int stripCount() override { return 1; }
    void setLayerMask(unsigned) override {}
    unsigned layerMask() override { return 1; }
    CLayerHandler* layerHandler() override { return &handler; }

private:
    CLayerHandler handler{this};
};

QWidget* openLayered(AddOn& addOn, Result&) { return new LayeredWindow(addOn); }

constexpr AddOnEntry entries[] = {{.menuPath = "&Windows[/]Strip", .open = openLayered}};

// Takes the place of the message boxes and file dialogs, which would wait for a user. Warnings and
// failures go into one list, so a test counts both.
struct Warnings : UserDialogs {
    void warn(QWidget*, const QString&, const QString& text) override { texts << text; }
    void fail(QWidget*, const QString&, const QString& text) override { texts << text; }
    // A name is always chosen, but of a file that isn't there, so opening gets as far as reading
    // it.
    QString fileToOpen(QWidget*, const QString&, const QString&, QString*) override { return "/missing.KTD"; }
    bool show(const QString& file) override {
        shown << file;
        return true;
    }
    QStringList texts;
    QStringList shown;
};

// The editor with the plug-ins that come with every installation.
class ShellAddOns : public ::testing::Test {
protected:
    ShellAddOns() {
        QSettings(userSettings()).clear();
        // Links, so that the scan finds these two and none of the other plug-ins built beside
        // them.
        for (const char* name : {"/libtalvo2_saveload_addon.so", "/libtalvo2_about_addon.so"})
            QFile::link(QString(ALL_ADDONS) + name, folder.path() + name);
        editor.editor->plugins().scan(folder.path());
        editor.editor->plugins().attach(&editor.memory(), &editor.windows());
        editor.show();
    }
    // The title must match with its ampersand. The helpers below use the result unchecked, so they
    // need a menu that exists.
    QMenu* menu(const QString& title) {
        for (QAction* action : editor.menuBar()->actions())
            if (action->text() == title) return action->menu();
        return nullptr;
    }
    QStringList textsOf(const QString& title) {
        QStringList texts;
        for (const QAction* action : menu(title)->actions())
            texts << action->text() + '|' + action->shortcut().toString();
        return texts;
    }
    // Separators count too: in Help, About has index 2.
    void choose(const QString& title, int index) {
        menu(title)->actions()[index]->trigger();
        settle();
    }

    QTemporaryDir folder;
    // Destroyed from the bottom up: the editor goes first, while its dialogs are still replaced
    // and its folder still exists.
    Warnings dialogs;
    DialogsReplaced replaced{dialogs};
    TestEditor editor{entries};
};

} // namespace

TEST_F(ShellAddOns, FillTheMenus) {
    QStringList titles;
    for (const QAction* action : editor.menuBar()->actions()) titles << action->text();
    EXPECT_EQ(titles, (QStringList{"&File", "&Edit", "&View", "&Help", "&Windows"}));
    EXPECT_EQ(textsOf("&File"), (QStringList{"New Session|Ctrl+N", "Open Session...|Ctrl+O",
                                             "Save Session...|Ctrl+S", "Save Session As...|"}));
    EXPECT_EQ(textsOf("&Edit"), (QStringList{"Undo|Ctrl+Z", "Redo|Ctrl+Y"}));
    EXPECT_EQ(textsOf("&Help"), (QStringList{"Help|F1", "|", "&About TALVO V2 Editor|"}));
}

// The fader would only jump back to the hand.
TEST_F(ShellAddOns, TakeNothingBackWhileTheMouseIsHeld) {
    QWindow& window = *editor.menuBar()->window()->windowHandle();
    // Sent to the window and not to a widget, so that the application itself knows a button is
    // down.
    QTest::mousePress(&window, Qt::LeftButton, {}, {5, 5});
    choose("&Edit", 0);
    EXPECT_TRUE(editor.memory().steps.isEmpty());
    QTest::mouseRelease(&window, Qt::LeftButton, {}, {5, 5});
    choose("&Edit", 0);
    EXPECT_EQ(editor.memory().steps, QList<bool>{true});
}

TEST_F(ShellAddOns, TakeOneStepBackForEachPress) {
    QWindow& window = *editor.menuBar()->window()->windowHandle();
    // One press followed by two repeats of a held key. Only the press may count, so one step is
    // kept and not three.
    for (const bool repeats : {false, true, true})
        QTest::simulateEvent(&window, true, Qt::Key_Z, Qt::ControlModifier, {}, repeats);
    EXPECT_EQ(editor.memory().steps, QList<bool>{true});
}

// An entry that is dark while its menu is open may be possible when its keys are pressed.
TEST_F(ShellAddOns, KeepTheirShortcutsWhateverAMenuShowed) {
    QMenu& windows = *menu("&Windows");
    const auto isUsable = [&](const char* keys) {
        // Needs a name: the iterator found below would point into a list already gone if this were
        // a temporary.
        const QList<QAction*> all = windows.actions();
        return (*std::ranges::find(all, QKeySequence(keys), &QAction::shortcut))->isEnabled();
    };
    // Emitting the signals plays the opening and closing of the menu without putting it on the
    // screen.
    emit windows.aboutToShow();
    EXPECT_FALSE(isUsable("Ctrl+T"));
    emit windows.aboutToHide();
    EXPECT_TRUE(isUsable("Ctrl+T"));
}

TEST_F(ShellAddOns, ActOnTheSession) {
    FakeMemory& memory = editor.memory();
    choose("&File", 0);
    EXPECT_EQ(memory.document->created, 1);
    choose("&Edit", 0);
    choose("&Edit", 1);
    EXPECT_EQ(memory.steps, (QList<bool>{true, false}));
    choose("&Help", 0);
    EXPECT_TRUE(dialogs.shown.value(0).endsWith("/MW_TALVO_V2.pdf"));

    // Called off by the user: nothing to say.
    memory.document->saveResult = memory.document->loadResult = E_ABORT;
    choose("&File", 1);
    choose("&File", 2);
    EXPECT_TRUE(dialogs.texts.isEmpty());
    memory.document->saveResult = memory.document->loadResult = E_FAIL;
    choose("&File", 1);
    choose("&File", 2);
    // Both entries failed, yet only opening adds a text.
    ASSERT_EQ(dialogs.texts.size(), 1); // the session itself tells why it isn't saved
    EXPECT_TRUE(dialogs.texts[0].startsWith("Load operation not complete due to an error.\n\n"));
    dialogs.texts.clear();
    // Now the document's real check runs and meets the missing file.
    memory.document->loadResult = S_OK; // of a file that can't even be read
    choose("&File", 1);
    ASSERT_EQ(dialogs.texts.size(), 1);
    EXPECT_TRUE(dialogs.texts[0].startsWith("Could not open '/missing.KTD'"));
}

TEST_F(ShellAddOns, ShowTheLayersOfTheWindowInFront) {
    // The menu is filled as it opens, so the signal must come before each look at it.
    emit menu("&View")->aboutToShow();
    EXPECT_TRUE(menu("&View")->isEmpty());
    editor.open(1);
    emit menu("&View")->aboutToShow();
    EXPECT_EQ(menu("&View")->actions().value(3)->text(), "Send-Mix");
}

TEST_F(ShellAddOns, TellTheVersion) {
    QString caption, version;
    // The about box is modal and holds up choose() until it closes. The timer is therefore set
    // beforehand and fires inside the box's own event loop, where it copies the texts and closes
    // the box.
    QTimer::singleShot(0, [&] {
        QWidget* about = QApplication::activeModalWidget();
        caption = about->windowTitle();
        version = about->findChild<QLabel*>("VersionTextLabel")->text();
        about->close();
    });
    choose("&Help", 2);
    EXPECT_EQ(caption, "About TALVO V2 Editor");
    EXPECT_EQ(version, "Quellon TALVO V2 Editor 2.5.1");
}
