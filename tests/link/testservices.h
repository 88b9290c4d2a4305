#pragma once

#include "platform/apilock.h"
#include "platform/services.h"
#include "platform/workspace.h"

#include <gtest/gtest.h>

#include <QMdiSubWindow>
#include <QPointer>

// Opens a plain window for whatever is asked for.
class TestServices : public IClientServices {
public:
    Result CS_workspace(QWidget**) override { return E_NOTIMPL; }
    Result CS_addOnFolder(IGenericEditorPluginInterface*, QString*) override { return E_NOTIMPL; }
    Result CS_findAddOn(const GUID&, IGenericEditorPluginInterface**) override { return E_NOTIMPL; }
    Result CS_findEditor(const GUID&, int, QWidget**) override { return E_NOTIMPL; }
    Result CS_adoptWindow(QWidget*, QWidget*, const QPoint&, bool) override { return E_NOTIMPL; }
    Result CS_openEditor(const GUID& id, int entry, QWidget** window, const QRect*, bool) override {
        opened.push_back({id, entry});
        if (!editor) {
            editor = new QWidget;
            editor->setFocusPolicy(Qt::StrongFocus);
            workspace.addSubWindow(editor)->setAttribute(Qt::WA_DeleteOnClose);
        }
        editor->show();
        workspace.setActiveSubWindow(qobject_cast<QMdiSubWindow*>(editor->parentWidget()));
        if (window) *window = editor;
        return S_OK;
    }
    Result CS_closeEditors(QWidget*) override {
        ApiLock::assertNoneHeld("Closing windows");
        ++closed;
        return S_OK;
    }
    Result CS_restoreEditorWindows(bool) override {
        ++restored;
        return S_OK;
    }
    Result CS_findHostMenu(const QString&, QMenu**) override { return E_NOTIMPL; }
    Result CS_findMenuById(int, QMenu**) override { return E_NOTIMPL; }
    Result CS_activeEditor(QWidget**) override { return E_NOTIMPL; }
    Result CS_refreshMidiPorts() override { return E_NOTIMPL; }
    Result CS_closeMainWindow() override { return E_NOTIMPL; }
    Result CS_showHelp(const QString&) override { return E_NOTIMPL; }
    Result CS_saveEditorWindows(QDataStream&) override { return S_OK; }
    Result CS_loadEditorWindows(QDataStream&) override { return S_OK; }
    void* CS_hostHandle() override { return nullptr; }
    Result CS_broadcastToAddOns(int) override { return E_NOTIMPL; }

    QWorkspace workspace;
    QPointer<QWidget> editor;
    std::vector<std::pair<QUuid, int>> opened;
    int closed = 0, restored = 0;
};
