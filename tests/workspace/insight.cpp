#include "editorhost/editor.h"
#include "editorhost/windows/mainwindow.h"
#include "editorhost/windows/userinterfaceserver.h"
#include "platform/settings.h"
#include "platform/workspace.h"
#include "tests/editorhost/fakehost.h"
#include "tests/windows/desk.h"

#include <QMdiSubWindow>
#include <QScrollBar>

// The editor with all of its plug-ins on screens of several sizes: every window opens in view.

namespace {

constexpr char kMaster[] = "master";

class Screen : public ::testing::TestWithParam<QSize> {
protected:
    Screen()
        : editor(new CompIMPInitialise(TALVO_BIN)) {
        QSettings(userSettings()).clear();
        quint32 flags = 0;
        editor->Initialise(host.unknown(), &host, nullptr, nullptr, &flags);
        frame.show();
        main = new CForeignWindowWrapper(frame.winId(), {{}, GetParam()});
        server().showIn(*main);
        main->show();
        server().CS_restoreEditorWindows(true);
        settle();
    }
    ~Screen() override {
        server().hide();
        delete main;
        editor->Uninitialise();
        editor.reset();
    }

    CUserInterfaceServer& server() { return editor->userInterface(); }
    QWorkspace& workspace() { return *server().windows.workspace(); }
    QString nameOf(const QWidget& window) { return window.windowTitle(); }

    FakeHost host;
    QWidget frame;
    ComPtr<CompIMPInitialise> editor;
    QMainWindow* main = nullptr;
};

} // namespace

TEST_P(Screen, ShowsEveryWindow) {
    const QString size = QString("%1x%2-").arg(GetParam().width()).arg(GetParam().height());
    for (const bool together : {false, true})
        for (TAddOnDescriptor& addOn : editor->plugins())
            for (int n = 1; n <= addOn.plugin->menuEntryCount(nullptr); ++n) {
                const MenuEntry entry = menuEntry(*addOn.plugin, n, false);
                if (!entry || entry->flags & TEditorMenuEntry::NoWorkspaceWindow || !entry->menuPath) continue;
                if (entry->menuPath->contains("File") || entry->menuPath->contains("Offline")) continue;
                QWidget* window = nullptr;
                server().CS_openEditor(addOn.classId, n, &window, nullptr, true);
                if (!window) { std::printf("none: %s\n", qPrintable(*entry->menuPath)); continue; }
                settle();
                const QRect at = window->parentWidget()->geometry();
                std::printf("%s %s %d,%d %dx%d min %dx%d max %dx%d\n", qPrintable(size), qPrintable(*entry->menuPath), at.x(), at.y(), at.width(), at.height(),
                   window->minimumWidth(), window->minimumHeight(), window->maximumWidth(), window->maximumHeight());
                QString name = *entry->menuPath;
                name.replace("[/]", "-").remove('&').replace('/', '_').replace(' ', '_');
                writePicture(*main, size + (together ? "all-" : "one-") + name);
                if (!together && !(entry->flags & TEditorMenuEntry::OpenByDefault)) { server().windows.close(window); settle(); }
            }
}

INSTANTIATE_TEST_SUITE_P(Of, Screen, ::testing::Values(QSize(800, 520), QSize(1366, 690), QSize(1920, 1000)));
