#pragma once

#include "editorhost/editor.h"
#include "editorhost/windows/mainwindow.h"
#include "editorhost/windows/userinterfaceserver.h"
#include "platform/settings.h"
#include "platform/workspace.h"
#include "tests/editorhost/fakehost.h"
#include "tests/events.h"

#include <QMdiSubWindow>

// The editor as a host has it, with its real memory and all plug-ins.
class WholeEditor {
public:
    WholeEditor()
        : editor(new CompIMPInitialise(TALVO_BIN)) {
        QSettings(userSettings()).clear();
        quint32 flags = 0;
        editor->Initialise(host.unknown(), &host, nullptr, nullptr, &flags);
    }
    ~WholeEditor() {
        hide();
        editor->Uninitialise();
        editor.reset();
    }

    CUserInterfaceServer& server() { return editor->userInterface(); }
    void show(const QSize& size) {
        page = std::make_unique<CForeignWindowWrapper>(frame.winId(), QRect({}, size));
        server().showIn(*page);
        frame.resize(size);
        frame.show();
        page->show();
        server().CS_restoreEditorWindows(true);
        settle();
    }
    void hide() {
        server().hide();
        page.reset();
    }
    QList<QMdiSubWindow*> frames() { return server().windows.workspace()->subWindowList(); }

    FakeHost host;
    QWidget frame;
    ComPtr<CompIMPInitialise> editor;
    std::unique_ptr<QMainWindow> page;
};
