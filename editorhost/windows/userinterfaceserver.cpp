#include "editorhost/windows/userinterfaceserver.h"

#include "editorhost/editor.h"
#include "editorhost/windows/heldkeys.h"
#include "editorhost/windows/strayinput.h"
#include "editorhost/windows/windowsmenu.h"
#include "platform/appserver.h"
#include "platform/workspace.h"
#include "utilities/files.h"

#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>

CUserInterfaceServer::CUserInterfaceServer(CompIMPInitialise& editor)
    : windows(editor)
    , editor(editor)
    , saved(windows, editor.plugins()) {}

CUserInterfaceServer::~CUserInterfaceServer() = default;

void CUserInterfaceServer::showIn(QMainWindow& main) {
    main.setCentralWidget(&windows.makeWorkspace());
    new HeldKeys(&main);
    new StrayInput(&main);
    menus = std::make_unique<EditorMenus>(*main.menuBar());
    if (IMemAPI* memory = editor.memory())
        menus->build(editor.plugins(), *memory, [this](TAddOnDescriptor& addOn, int entry, bool alternative) {
            windows.open(addOn, entry, {.alternative = alternative});
        });
    addWindowCommands(*menus->menuFor("&Windows", 80), windows);
    editor.plugins().notify(IGenericEditorPluginInterface::MenusBuilt);
    windows.workspace()->show();
    saved.pageShown();
}

void CUserInterfaceServer::hide() {
    if (!menus) return;
    windows.destroyHidden();
    saved.pageHides();
    windows.closeAll();
    editor.plugins().notify(IGenericEditorPluginInterface::PageClosing);
    menus.reset();
    windows.workspace()->setParent(nullptr);
    windows.workspace()->hide();
}

Result CUserInterfaceServer::CS_workspace(QWidget** out) { return give(out, windows.workspace()); }

Result CUserInterfaceServer::CS_addOnFolder(IGenericEditorPluginInterface* addOn, QString* path) {
    const TAddOnDescriptor* found = editor.plugins().find(addOn);
    return found ? give(path, found->folder) : E_FAIL;
}

Result CUserInterfaceServer::CS_findAddOn(const GUID& classId, IGenericEditorPluginInterface** addOn) {
    const TAddOnDescriptor* found = editor.plugins().find(classId);
    return found ? give(addOn, found->plugin.get()) : E_FAIL;
}

Result CUserInterfaceServer::CS_findEditor(const GUID& classId, int windowId, QWidget** window) {
    return windowId < 1 ? E_FAIL : give(window, windows.find({windowId, classId}));
}

Result CUserInterfaceServer::CS_adoptWindow(QWidget* window, QWidget* parent, const QPoint& position,
                                            bool show) {
    return windows.adopt(window, parent, position, show);
}

Result CUserInterfaceServer::CS_openEditor(const GUID& classId, int entryId, QWidget** window,
                                           const QRect* geometry, bool show) {
    if (window) *window = nullptr;
    if (!windows.workspace() || !windows.workspace()->isVisible()) return E_FAIL;
    QWidget* opened = nullptr;
    if (classId.isNull())
        opened = windows.openDefaults();
    else if (TAddOnDescriptor* addOn = editor.plugins().find(classId))
        opened =
            windows.open(*addOn, entryId, {.show = show, .handOver = window != nullptr, .place = geometry});
    if (window) *window = opened;
    return opened ? S_OK : E_FAIL;
}

Result CUserInterfaceServer::CS_openPage(const GUID& classId, int entryId, QWidget* page, QWidget** window) {
    TAddOnDescriptor* addOn = page && windows.workspace() ? editor.plugins().find(classId) : nullptr;
    QWidget* opened = addOn ? windows.open(*addOn, entryId, {.page = page}) : nullptr;
    if (window) *window = opened;
    return opened ? S_OK : E_FAIL;
}

Result CUserInterfaceServer::CS_closeEditors(QWidget* window) {
    if (!onGuiThread()) return E_FAIL;
    if (window) {
        windows.close(window);
        return S_OK;
    }
    // All windows are closed to change what they show, and asked for again afterwards.
    saved.keep();
    windows.closeAll();
    windows.destroyHidden();
    return S_OK;
}

Result CUserInterfaceServer::CS_saveEditorWindows(QDataStream& stream) {
    saved.save(stream);
    return S_OK;
}

Result CUserInterfaceServer::CS_loadEditorWindows(QDataStream& stream) {
    if (const Result result = saved.load(stream); failed(result)) return result;
    // The caller may hold the memory's lock, and opening a port takes its time.
    postToGui(&windows, [this] { editor.openPreferredPorts(); });
    return S_OK;
}

Result CUserInterfaceServer::CS_restoreEditorWindows(bool now) {
    saved.reopen(!now);
    return S_OK;
}

Result CUserInterfaceServer::CS_findHostMenu(const QString& title, QMenu** menu) {
    return menus ? give(menu, menus->menuFor(title)) : E_FAIL;
}

Result CUserInterfaceServer::CS_findMenuById(int id, QMenu** menu) {
    if (!menu || !menus) return E_FAIL;
    *menu = menus->findById(id);
    return *menu ? S_OK : E_FAIL;
}

Result CUserInterfaceServer::CS_activeEditor(QWidget** window) {
    return give(window, windows.workspace() ? windows.workspace()->activeWindow() : nullptr);
}

Result CUserInterfaceServer::CS_refreshMidiPorts() {
    editor.refreshPorts();
    return S_OK;
}

Result CUserInterfaceServer::CS_closeMainWindow() {
    if (!windows.workspace()) return E_FAIL;
    // Later, as the caller may be in one of the windows that go with it.
    QWidget* main = windows.workspace()->window();
    postToGui(main, [main] { main->close(); });
    return S_OK;
}

Result CUserInterfaceServer::CS_showHelp(const QString& document) {
    static const char here = 0;
    NS_Utilities::ShowHelpDocumentation("TALVO V2", nullptr, document + ".pdf", &here);
    return S_OK;
}

void* CUserInterfaceServer::CS_hostHandle() { return static_cast<IUnknown*>(&editor); }

Result CUserInterfaceServer::CS_broadcastToAddOns(int message) { return editor.plugins().broadcast(message); }
