#include "editorhost/windows/userinterfaceserver.h"

#include "editorhost/editor.h"
#include "editorhost/windows/editorframe.h"
#include "memapi/imemapi.h"
#include "platform/appserver.h"
#include "platform/persistentstream.h"
#include "platform/settings.h"
#include "platform/variantstream.h"
#include "platform/workspace.h"
#include "utilities/files.h"
#include "utilities/userdialogs.h"
#include "widgets/artwork/theme.h"

#include <algorithm>

#include <QEvent>
#include <QIODevice>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>

namespace {

constexpr char kProduct[] = "TALVO V2";
constexpr char kLastWindows[] = "/windows/last";
constexpr int kHandleQuota = 5000;
constexpr int kHandlesOfWindow = 1000;

class CountScope {
public:
    explicit CountScope(int& count)
        : count(count) {
        ++count;
    }
    ~CountScope() { --count; }
    CountScope(const CountScope&) = delete;
    CountScope& operator=(const CountScope&) = delete;

private:
    int& count;
};

bool has(quint16 flags, TEditorMenuEntry::Flags flag) { return flags & flag; }

// The list of windows names them by window id, which several entries may share.
int entryOfWindow(IGenericEditorPluginInterface& plugin, int windowId) {
    const int count = plugin.menuEntryCount(nullptr);
    for (int i = 1; i <= count; ++i)
        if (const MenuEntry entry = menuEntry(plugin, i, true); entry && windowIdOf(*entry, i) == windowId)
            return i;
    return windowId;
}

WindowList windowsOfLastSession() {
    const QByteArray bytes = userSettings().value(kLastWindows).toByteArray();
    PersistentStream stream(bytes);
    return readWindows(stream).value_or(WindowList());
}

void rememberForNextSession(const WindowList& windows) {
    QByteArray bytes;
    PersistentStream stream(&bytes, QIODevice::WriteOnly);
    writeWindows(stream, windows);
    userSettings().setValue(kLastWindows, bytes);
}

} // namespace

CUserInterfaceServer::CUserInterfaceServer(CompIMPInitialise& editor)
    : editor(editor) {}

CUserInterfaceServer::~CUserInterfaceServer() {
    menus.reset();
    while (!windows.empty()) destroyWindow(windows.back().window);
    delete workspace;
}

// ---- The page
// -----------------------------------------------------------------------------------------------

QWorkspace& CUserInterfaceServer::workspaceIn(QMainWindow& main) {
    if (!workspace) {
        workspace = new QWorkspace;
        workspace->setObjectName(kProduct);
        workspace->setBackground(theme::shadow);
        workspace->setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
        workspace->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
        if (editor.memory()) editor.memory()->MAPI_setWorkspace(workspace);
    }
    main.setCentralWidget(workspace);
    return *workspace;
}

void CUserInterfaceServer::showIn(QMenuBar& bar) {
    menus = std::make_unique<EditorMenus>(bar);
    if (IMemAPI* memory = editor.memory())
        menus->build(editor.plugins(), *memory, [this](TAddOnDescriptor& addOn, int entry, bool alternative) {
            open(addOn, entry, {.alternative = alternative});
        });
    buildWindowsMenu();
    editor.plugins().notify(IGenericEditorPluginInterface::MenusBuilt);
}

void CUserInterfaceServer::hidePage() {
    if (!menus) return;
    destroyHiddenWindows();
    if (!defaultsPending) {
        captureWindows();
        keepWindows(captured);
        rememberForNextSession(captured);
    }
    closeAll();
    editor.plugins().notify(IGenericEditorPluginInterface::PageClosing);
    menus.reset();
    workspace->setParent(nullptr);
    workspace->hide();
}

// ---- Opening
// ------------------------------------------------------------------------------------------------

QWidget* CUserInterfaceServer::open(TAddOnDescriptor& addOn, int index, const Request& request) {
    if (!editor.memory() || !workspace) return nullptr;
    const MenuEntry entry = menuEntry(*addOn.plugin, index, request.alternative);
    if (!entry) return nullptr;
    const CountScope working(depth);

    IGenericEditorPluginInterface& maker = entry->entryInterface ? *entry->entryInterface : *addOn.plugin;
    const EditorKey key{windowIdOf(*entry, index), entry->classId};
    const quint16 flags = entry->flags;
    const bool modal = has(flags, TEditorMenuEntry::NoWorkspaceWindow);

    if (has(flags, TEditorMenuEntry::Exclusive)) closeOtherEntries(maker, index, key);
    if (!modal && !has(flags, TEditorMenuEntry::NoMemoryLock)) CAppServer::PrepareForBusyAction();

    QPointer<QWidget> window = has(flags, TEditorMenuEntry::SingleWindow) ? find(key) : nullptr;
    if (window && frameOf(window) && frameOf(window)->isMinimized()) frameOf(window)->showNormal();
    if (!window) {
        window = create(maker, *entry, key);
        if (!window) return nullptr;
        attach(maker, *window, flags);
        if (modal && !(request.handOver && has(flags, TEditorMenuEntry::HandToCaller))) {
            if (IEditorExtensions* face = maker.editorExtensionsOf(window, nullptr)) face->runModal();
            if (window) window->deleteLater();
            return nullptr;
        }
        if (!modal) {
            putIntoWorkspace(*window, flags);
            if (request.place) frameOf(window)->setPlace(*request.place);
        }
    }
    maker.initializeEditor(window, entry->initId ? entry->initId : index);
    if (window && request.show && !modal) show(*window, request.place ? nullptr : &key);
    return window;
}

void CUserInterfaceServer::openDefaults(TAddOnDescriptor& addOn) {
    const int count = addOn.plugin->menuEntryCount(nullptr);
    for (int i = 1; i <= count; ++i)
        if (const MenuEntry entry = menuEntry(*addOn.plugin, i, false);
            entry && has(entry->flags, TEditorMenuEntry::OpenByDefault))
            open(addOn, i, {});
}

QWidget* CUserInterfaceServer::create(IGenericEditorPluginInterface& maker, const TEditorMenuEntry& entry,
                                      const EditorKey& key) {
    if (!roomForWindow(entry.caption ? *entry.caption : kProduct)) return nullptr;
    QWidget* window = maker.createEditor(key.windowId, nullptr);
    if (!window) return nullptr;

    QFont font = window->font();
    font.setPointSize(8);
    window->setFont(font);
    window->setAttribute(Qt::WA_DeleteOnClose, !has(entry.flags, TEditorMenuEntry::HideOnClose));
    windows.push_back({window, key});
    window->installEventFilter(this);
    connect(window, &QObject::destroyed, this, &CUserInterfaceServer::forget);
    return window;
}

void CUserInterfaceServer::attach(IGenericEditorPluginInterface& maker, QWidget& window, quint16 flags) {
    IEditorExtensions* face = maker.editorExtensionsOf(&window, nullptr);
    if (!face) return;
    // The controls of one window all show the same moment.
    std::optional<MemLocker> lock;
    if (!has(flags, TEditorMenuEntry::NoMemoryLock)) lock.emplace(*editor.memory());
    face->attachMemAPI(editor.memory());
}

void CUserInterfaceServer::putIntoWorkspace(QWidget& window, quint16 flags) {
    Qt::WindowFlags frameFlags = Qt::SubWindow;
    if (window.minimumSize() == window.maximumSize())
        frameFlags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint |
                      Qt::WindowMinimizeButtonHint | Qt::WindowCloseButtonHint;
    if (has(flags, TEditorMenuEntry::StaysOnTop)) frameFlags |= Qt::WindowStaysOnTopHint;
    new EditorFrame(window, *workspace, frameFlags);
}

void CUserInterfaceServer::closeOtherEntries(IGenericEditorPluginInterface& maker, int entry,
                                             const EditorKey& key) {
    const int count = maker.menuEntryCount(nullptr);
    for (int i = 1; i <= count; ++i) {
        if (i == entry) continue;
        const MenuEntry other = menuEntry(maker, i, false);
        if (!other) continue;
        const EditorKey otherKey{windowIdOf(*other, i), other->classId};
        QWidget* window = otherKey == key ? nullptr : find(otherKey);
        if (window) CS_closeEditors(window);
    }
}

void CUserInterfaceServer::show(QWidget& window, const EditorKey* lastPlaceOf) {
    EditorFrame* frame = frameOf(&window);
    if (frame && frame->isHidden() && lastPlaceOf) {
        const auto place = lastPlaces.constFind(lastPlaceOf->text());
        const bool taken = std::any_of(windows.begin(), windows.end(), [&](const OpenWindow& each) {
            return each.key == *lastPlaceOf && each.window != &window && !isHidden(each.window);
        });
        if (place != lastPlaces.constEnd() && !taken) frame->setPlace(*place);
    }
    window.show();
    if (!frame) return;
    frame->show();
    workspace->setActiveSubWindow(frame);
}

bool CUserInterfaceServer::roomForWindow(const QString& caption) {
    const GuiResources used = guiResources();
    if (std::max(used.pictures, used.windows) + kHandlesOfWindow < kHandleQuota) return true;
    destroyHiddenWindows();
    UserDialogs::current().warn(
        workspace->parentWidget(), caption,
        "No more editor windows can be opened at this time.\n\nPlease try closing other "
        "windows, and try again.");
    return false;
}

// ---- The open windows
// ---------------------------------------------------------------------------------------

QWidget* CUserInterfaceServer::find(const EditorKey& key) const {
    const auto found =
        std::find_if(windows.begin(), windows.end(), [&](const OpenWindow& each) { return each.key == key; });
    return found != windows.end() ? found->window : nullptr;
}

EditorFrame* CUserInterfaceServer::frameOf(const QWidget* window) const {
    return qobject_cast<EditorFrame*>(window->parentWidget());
}

// Pages of a tab window are hidden while another one shows, but they live on with it.
bool CUserInterfaceServer::isHidden(const QWidget* window) const {
    const EditorFrame* frame = frameOf(window);
    return frame && frame->isHidden();
}

bool CUserInterfaceServer::hasVisibleWindow() const {
    return std::any_of(windows.begin(), windows.end(), [this](const OpenWindow& each) {
        return frameOf(each.window) && !isHidden(each.window);
    });
}

bool CUserInterfaceServer::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::DeferredDelete) {
        destroyWindow(static_cast<QWidget*>(watched));
        return true;
    }
    if (event->type() == QEvent::Close) {
        const auto* window = static_cast<QWidget*>(watched);
        for (const OpenWindow& each : windows)
            if (each.window == window && frameOf(window))
                lastPlaces[each.key.text()] = frameOf(window)->place();
    }
    return false;
}

void CUserInterfaceServer::forget(QObject* window) {
    std::erase_if(windows, [window](const OpenWindow& each) { return each.window == window; });
    if (menus && workspace && !workspace->activeWindow()) workspace->setFocus();
}

// All controls of the window leave the memory in one go.
void CUserInterfaceServer::destroyWindow(QWidget* window) {
    IMemAPI* memory = editor.memory();
    if (!memory) {
        delete window;
        return;
    }
    const MemLocker lock(*memory);
    memory->MAPI_suspendNotifications(true);
    delete window;
    memory->MAPI_suspendNotifications(false);
}

void CUserInterfaceServer::destroyHiddenWindows() {
    const std::vector<OpenWindow> before = windows;
    for (const OpenWindow& each : before) {
        // One may have gone with another.
        const bool there = std::any_of(windows.begin(), windows.end(),
                                       [&](const OpenWindow& now) { return now.window == each.window; });
        if (there && isHidden(each.window)) destroyWindow(each.window);
    }
}

// ---- The Windows menu
// ---------------------------------------------------------------------------------------

void CUserInterfaceServer::buildWindowsMenu() {
    QMenu* menu = menus->menuFor("&Windows", 80);
    QAction* const pluginItems = menu->isEmpty() ? nullptr : menu->actions().first();
    QList<QAction*> commands;
    const auto add = [&](const QString& text, const char* shortcut, int id, auto command) {
        auto* action = new QAction(text, menu);
        action->setShortcut(QKeySequence(shortcut));
        action->setData(id);
        connect(action, &QAction::triggered, this, command);
        menu->insertAction(pluginItems, action);
        commands << action;
    };
    add(tr("Close"), "Ctrl+W", 82, [this] { closeActive(); });
    add(tr("Close All"), "Ctrl+Alt+W", 81, [this] { closeAll(); });
    menu->insertSeparator(pluginItems);
    add(tr("Tile"), "Ctrl+T", 84, [this] { arrange(&QWorkspace::tileSubWindows); });
    add(tr("Cascade"), "Ctrl+Alt+T", 83, [this] { arrange(&QWorkspace::cascadeSubWindows); });
    if (pluginItems) menu->insertSeparator(pluginItems);

    connect(menu, &QMenu::aboutToShow, this, [this, commands] {
        for (QAction* each : commands) each->setEnabled(hasVisibleWindow());
    });
    // A disabled item's shortcut is dead, also for a window that opens later.
    connect(menu, &QMenu::aboutToHide, this, [commands] {
        for (QAction* each : commands) each->setEnabled(true);
    });
}

void CUserInterfaceServer::closeActive() {
    if (QMdiSubWindow* frame = workspace ? workspace->currentSubWindow() : nullptr) frame->close();
}

void CUserInterfaceServer::closeAll() {
    if (workspace) workspace->closeAllSubWindows();
}

void CUserInterfaceServer::arrange(void (QWorkspace::*how)()) {
    if (workspace) (workspace->*how)();
}

// ---- The list of windows
// ------------------------------------------------------------------------------------

WindowList CUserInterfaceServer::openWindows() const {
    WindowList list;
    if (!workspace) return list;
    for (QMdiSubWindow* each : workspace->subWindowList(QMdiArea::StackingOrder)) {
        auto* frame = qobject_cast<EditorFrame*>(each);
        QWidget* window = frame && !frame->isHidden() ? frame->widget() : nullptr;
        const auto known = std::find_if(windows.begin(), windows.end(),
                                        [&](const OpenWindow& other) { return other.window == window; });
        auto* face = dynamic_cast<IEditorExtensions*>(window);
        IGenericEditorPluginInterface* addOn = nullptr;
        if (known == windows.end() || !face || failed(face->getAddOn(&addOn))) continue;

        SavedWindow saved{known->key, frame->place(), {}, quint32(frame->windowState())};
        if (failed(face->getPrivateData(&saved.privateData)) || !variantstream::hasForm(saved.privateData))
            saved.privateData = {};
        list.push_back(std::move(saved));
    }
    return list;
}

void CUserInterfaceServer::captureWindows() {
    WindowList list = openWindows();
    const std::lock_guard lock(listGuard);
    // Those that are still to be opened belong to the project as well.
    list.insert(list.end(), waiting.begin(), waiting.end());
    captured = std::move(list);
}

void CUserInterfaceServer::keepWindows(WindowList list) {
    const std::lock_guard lock(listGuard);
    waiting = std::move(list);
}

Result CUserInterfaceServer::CS_saveEditorWindows(QDataStream& stream) {
    if (onGuiThread()) captureWindows();
    const std::lock_guard lock(listGuard);
    writeWindows(stream, captured);
    return S_OK;
}

Result CUserInterfaceServer::CS_loadEditorWindows(QDataStream& stream) {
    std::optional<WindowList> list = readWindows(stream);
    if (!list) return E_FAIL;
    keepWindows(std::move(*list));
    lastSessionWanted = false;
    // The caller may hold the memory's lock, and opening a port takes its time.
    postToGui(this, [this] { editor.openPreferredPorts(); });
    return S_OK;
}

Result CUserInterfaceServer::CS_restoreEditorWindows(bool now) {
    postReopen(!now);
    return S_OK;
}

bool CUserInterfaceServer::postReopen(bool force) {
    bool any = false;
    {
        const std::lock_guard lock(listGuard);
        any = !waiting.empty();
    }
    if ((any || force || defaultsPending) && !reopenPosted.exchange(true))
        postToGui(this, [this] { reopenFirst(); });
    return any;
}

void CUserInterfaceServer::reopenFirst() {
    if (!menus) {
        reopenPosted = false; // asked again when the page shows
        return;
    }
    CAppServer::PrepareForBusyAction();
    if (defaultsPending.exchange(false) && lastSessionWanted) keepWindows(windowsOfLastSession());
    if (!reopenNext())
        for (TAddOnDescriptor& addOn : editor.plugins()) openDefaults(addOn);
}

// One window a turn of the event loop, so that the program stays alive meanwhile.
bool CUserInterfaceServer::reopenNext() {
    std::optional<SavedWindow> next;
    if (menus) {
        const std::lock_guard lock(listGuard);
        if (!waiting.empty()) {
            next = std::move(waiting.front());
            waiting.erase(waiting.begin());
        }
    }
    if (next) reopen(*next);
    postToGui(this, [this, more = next.has_value()] { more ? void(reopenNext()) : finishReopening(); });
    return next.has_value();
}

void CUserInterfaceServer::finishReopening() {
    reopenPosted = false;
    destroyHiddenWindows();
    editor.plugins().notify(IGenericEditorPluginInterface::WindowsReopened);
}

void CUserInterfaceServer::reopen(const SavedWindow& saved) {
    TAddOnDescriptor* addOn = editor.plugins().find(saved.key.classId);
    if (!addOn) return;
    const int entry = entryOfWindow(*addOn->plugin, saved.key.windowId);
    QWidget* window = open(*addOn, entry, {.alternative = true, .place = &saved.place});
    if (auto* data = dynamic_cast<IPersistPrivateData*>(window)) data->setPrivateData(saved.privateData);
}

// ---- Services
// -----------------------------------------------------------------------------------------------

Result CUserInterfaceServer::CS_workspace(QWidget** out) {
    if (!out) return E_FAIL;
    *out = workspace;
    return S_OK;
}

Result CUserInterfaceServer::CS_addOnFolder(IGenericEditorPluginInterface* addOn, QString* path) {
    const TAddOnDescriptor* found = editor.plugins().find(addOn);
    if (!found || !path) return E_FAIL;
    *path = found->folder;
    return S_OK;
}

Result CUserInterfaceServer::CS_findAddOn(const GUID& classId, IGenericEditorPluginInterface** addOn) {
    const TAddOnDescriptor* found = editor.plugins().find(classId);
    if (!found || !addOn) return E_FAIL;
    *addOn = found->plugin.get();
    return S_OK;
}

Result CUserInterfaceServer::CS_findEditor(const GUID& classId, int windowId, QWidget** window) {
    if (!window || windowId < 1) return E_FAIL;
    *window = find({windowId, classId});
    return S_OK;
}

Result CUserInterfaceServer::CS_adoptWindow(QWidget* window, QWidget* parent, const QPoint& position,
                                            bool show) {
    if (!window || (!parent && !workspace)) return E_FAIL;
    if (EditorFrame* frame = frameOf(window)) frame->releaseWindow();
    if (parent)
        window->setParent(parent);
    else
        putIntoWorkspace(*window, 0);
    QWidget* moved = parent ? window : window->parentWidget();
    moved->move(position);
    if (show) window->show();
    return S_OK;
}

Result CUserInterfaceServer::CS_openEditor(const GUID& classId, int entryId, QWidget** window,
                                           const QRect* geometry, bool show) {
    if (window) *window = nullptr;
    if (!workspace || !workspace->isVisible()) return E_FAIL;
    if (classId.isNull()) {
        for (TAddOnDescriptor& addOn : editor.plugins()) openDefaults(addOn);
        return S_OK;
    }
    TAddOnDescriptor* addOn = editor.plugins().find(classId);
    if (!addOn) return E_FAIL;
    QWidget* opened = open(*addOn, entryId, {.show = show, .handOver = window != nullptr, .place = geometry});
    if (window) *window = opened;
    return opened ? S_OK : E_FAIL;
}

Result CUserInterfaceServer::CS_closeEditors(QWidget* window) {
    if (!onGuiThread()) return E_FAIL;
    if (window) {
        EditorFrame* frame = frameOf(window);
        (frame ? frame : window)->close();
        return S_OK;
    }
    // Whoever closes them all, to change what they show, asks for them again afterwards.
    captureWindows();
    keepWindows(captured);
    closeAll();
    destroyHiddenWindows();
    return S_OK;
}

Result CUserInterfaceServer::CS_findHostMenu(const QString& title, QMenu** menu) {
    if (!menu || !menus) return E_FAIL;
    *menu = menus->menuFor(title);
    return S_OK;
}

Result CUserInterfaceServer::CS_findMenuById(int id, QMenu** menu) {
    if (!menu || !menus) return E_FAIL;
    *menu = menus->findById(id);
    return *menu ? S_OK : E_FAIL;
}

Result CUserInterfaceServer::CS_activeEditor(QWidget** window) {
    if (!window) return E_FAIL;
    *window = workspace ? workspace->activeWindow() : nullptr;
    return S_OK;
}

Result CUserInterfaceServer::CS_refreshMidiPorts() {
    editor.refreshPorts();
    return S_OK;
}

Result CUserInterfaceServer::CS_closeMainWindow() {
    if (!workspace) return E_FAIL;
    // Later, as the caller may be in one of the windows that go with it.
    QWidget* main = workspace->window();
    postToGui(main, [main] { main->close(); });
    return S_OK;
}

Result CUserInterfaceServer::CS_showHelp(const QString& document) {
    static const char here = 0;
    NS_Utilities::ShowHelpDocumentation(kProduct, nullptr, document + ".pdf", &here);
    return S_OK;
}

void* CUserInterfaceServer::CS_hostHandle() { return static_cast<IUnknown*>(&editor); }

Result CUserInterfaceServer::CS_broadcastToAddOns(int message) { return editor.plugins().broadcast(message); }

#include "moc_userinterfaceserver.cpp"
