#pragma once

#include "editorhost/plugins/editormenus.h"
#include "editorhost/windows/windowlist.h"
#include "platform/services.h"

#include <QObject>

#include <atomic>
#include <mutex>

class CompIMPInitialise;
class EditorFrame;
class QMainWindow;
class QWorkspace;

// How many of the system's window and picture handles the process has in use. Platforms without such a limit
// leave both at 0.
struct GuiResources {
    int pictures = 0;
    int windows = 0;
};

// Opens the editor windows and knows them by key; keeps them in the workspace, their list for projects, and
// the Windows menu. GUI thread, but for saving and loading the list.
class CUserInterfaceServer : public QObject, public IClientServices {
    Q_OBJECT

public:
    explicit CUserInterfaceServer(CompIMPInitialise& editor);
    ~CUserInterfaceServer() override;

    // The workspace, moved into the main window. It outlives the page.
    QWorkspace& workspaceIn(QMainWindow& main);
    // Builds the menus, and from now on opens windows.
    void showIn(QMenuBar& bar);
    // Closes the windows, keeps their list, and takes the workspace back.
    void hidePage();

    // Takes the list of open windows; saving from another thread writes what was taken last.
    void captureWindows();
    // A window is being opened or runs modally: plug-in code is at work further up the stack.
    bool busy() const { return depth > 0; }

    std::function<GuiResources()> guiResources = [] { return GuiResources(); };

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

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Request {
        bool show = true;
        bool alternative = false;
        bool handOver = false; // the caller runs a modal window itself
        const QRect* place = nullptr;
    };
    struct OpenWindow {
        QWidget* window;
        EditorKey key;
    };

    QWidget* open(TAddOnDescriptor& addOn, int entry, const Request& request);
    void openDefaults(TAddOnDescriptor& addOn);
    QWidget* create(IGenericEditorPluginInterface& maker, const TEditorMenuEntry& entry,
                    const EditorKey& key);
    void attach(IGenericEditorPluginInterface& maker, QWidget& window, quint16 flags);
    void putIntoWorkspace(QWidget& window, quint16 flags);
    void closeOtherEntries(IGenericEditorPluginInterface& maker, int entry, const EditorKey& key);
    // A hidden window returns to where the last one of the key was.
    void show(QWidget& window, const EditorKey* lastPlaceOf);
    bool roomForWindow(const QString& caption);

    QWidget* find(const EditorKey& key) const;
    EditorFrame* frameOf(const QWidget* window) const;
    bool isHidden(const QWidget* window) const;
    bool hasVisibleWindow() const;
    void forget(QObject* window);
    void destroyWindow(QWidget* window);
    void destroyHiddenWindows();

    void buildWindowsMenu();
    void closeActive();
    void closeAll();
    void arrange(void (QWorkspace::*how)());

    WindowList openWindows() const;
    void keepWindows(WindowList windows);
    bool postReopen(bool force);
    void reopenFirst();
    bool reopenNext();
    void finishReopening();
    void reopen(const SavedWindow& saved);

    CompIMPInitialise& editor;
    QPointer<QWorkspace> workspace;
    std::unique_ptr<EditorMenus> menus; // while the page is shown
    std::vector<OpenWindow> windows;
    QMap<QString, QRect> lastPlaces;
    int depth = 0;

    // Windows that wait to be opened, and the open ones as last captured.
    std::mutex listGuard;
    WindowList waiting;
    WindowList captured;
    std::atomic<bool> reopenPosted = false;
    std::atomic<bool> defaultsPending = true;
    std::atomic<bool> lastSessionWanted = true; // until a project brings its own list
};
