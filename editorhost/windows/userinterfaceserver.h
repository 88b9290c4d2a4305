#pragma once

#include "editorhost/plugins/editormenus.h"
#include "editorhost/windows/editorwindows.h"
#include "editorhost/windows/savedwindows.h"
#include "platform/pages.h"
#include "platform/services.h"

class QMainWindow;

// What plug-ins and the memory ask of the editor's user interface: its menus, its windows and the list of
// them. GUI thread, but for saving and loading the list.
class CUserInterfaceServer : public IClientServices, public IPageServices {
public:
    explicit CUserInterfaceServer(CompIMPInitialise& editor);
    ~CUserInterfaceServer();

    // Fills the main window and, from now on, opens windows in it.
    void showIn(QMainWindow& main);
    // Closes the windows, keeps their list, and takes the workspace back.
    void hide();

    // While the page is shown, else null.
    QMenu* fileMenu() { return menus ? menus->menuAt({"&File"}) : nullptr; }

    // Before the memory is locked for saving on another thread.
    void captureWindows() { saved.capture(); }

    EditorWindows windows;

    Result CS_workspace(QWidget** workspace) override;
    Result CS_addOnFolder(IGenericEditorPluginInterface* addOn, QString* path) override;
    Result CS_findAddOn(const GUID& classId, IGenericEditorPluginInterface** addOn) override;
    Result CS_findEditor(const GUID& classId, int windowId, QWidget** window) override;
    Result CS_adoptWindow(QWidget* window, QWidget* parent, const QPoint& position, bool show) override;
    Result CS_openEditor(const GUID& classId, int entryId, QWidget** window, const QRect* geometry,
                         bool show) override;
    Result CS_closeEditors(QWidget* window) override;
    Result CS_restoreEditorWindows(bool now) override;
    Result CS_findHostMenu(const QString& title, QMenu** menu) override;
    Result CS_findMenuById(int id, QMenu** menu) override;
    Result CS_activeEditor(QWidget** window) override;
    Result CS_refreshMidiPorts() override;
    Result CS_closeMainWindow() override;
    Result CS_showHelp(const QString& document) override;
    Result CS_saveEditorWindows(QDataStream& stream) override;
    Result CS_loadEditorWindows(QDataStream& stream) override;
    void* CS_hostHandle() override;
    Result CS_broadcastToAddOns(int message) override;
    Result CS_openPage(const GUID& classId, int entryId, QWidget* page, QWidget** window) override;

private:
    CompIMPInitialise& editor;
    SavedWindows saved;
    std::unique_ptr<EditorMenus> menus; // while the page is shown
};
