#include "editorhost/windows/editorwindows.h"

#include "editorhost/editor.h"
#include "editorhost/windows/editorframe.h"
#include "memapi/imemapi.h"
#include "platform/variantstream.h"
#include "platform/workspace.h"
#include "utilities/userdialogs.h"
#include "widgets/artwork/theme.h"

#include <algorithm>

#include <QEvent>
#include <QScopedValueRollback>

namespace {

constexpr char kProduct[] = "TALVO V2";
constexpr int kHandleQuota = 5000;
constexpr int kHandlesOfWindow = 1000;

bool has(quint16 flags, TEditorMenuEntry::Flags flag) { return flags & flag; }

} // namespace

EditorWindows::EditorWindows(CompIMPInitialise& editor)
    : editor(editor) {}

EditorWindows::~EditorWindows() {
    while (!windows.empty()) destroy(windows.back().window);
    delete area;
}

QWorkspace* EditorWindows::workspace() const { return area; }

QWorkspace& EditorWindows::makeWorkspace() {
    if (!area) {
        area = new QWorkspace;
        area->setObjectName(kProduct);
        area->setBackground(theme::shadow);
        area->setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
        area->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
        area->viewport()->installEventFilter(this);
        connect(area, &QMdiArea::subWindowActivated, this, &EditorWindows::fillRoomAgain);
        if (editor.memory()) editor.memory()->MAPI_setWorkspace(area);
    }
    return *area;
}

QWidget* EditorWindows::open(TAddOnDescriptor& addOn, int index, const OpenRequest& request) {
    if (!editor.memory() || !area) return nullptr;
    if (index == 0) return openDefaultsOf(addOn, request, TEditorMenuEntry::OpenByDefault);
    const MenuEntry entry = menuEntry(*addOn.plugin, index, request.alternative);
    if (!entry) return nullptr;
    const QScopedValueRollback working(depth, depth + 1);

    IGenericEditorPluginInterface& maker = entry->entryInterface ? *entry->entryInterface : *addOn.plugin;
    const EditorKey key{windowIdOf(*entry, index), entry->classId};
    const quint16 flags = entry->flags;
    const bool modal = has(flags, TEditorMenuEntry::NoWorkspaceWindow);

    if (has(flags, TEditorMenuEntry::Exclusive)) closeOtherEntries(maker, index, key);
    if (!modal && !has(flags, TEditorMenuEntry::NoMemoryLock)) CAppServer::PrepareForBusyAction();

    QPointer<QWidget> window = has(flags, TEditorMenuEntry::SingleWindow) ? find(key) : nullptr;
    if (!window) {
        window = create(maker, *entry, key);
        if (!window) return nullptr;
        attach(maker, *window, flags);
        if (modal && !(request.handOver && has(flags, TEditorMenuEntry::HandToCaller))) {
            if (IEditorExtensions* face = maker.editorExtensionsOf(window, nullptr)) face->runModal();
            if (window) window->deleteLater();
            return nullptr;
        }
        if (!modal && !request.page) putIntoWorkspace(*window, flags);
    }
    if (request.page && window->parentWidget() != request.page) adopt(window, request.page, {}, request.show);
    maker.initializeEditor(window, entry->initId ? entry->initId : index);
    // What it shows tells how large it gets.
    if (auto* data = dynamic_cast<IPersistPrivateData*>(window.data()); data && request.privateData.isValid())
        data->setPrivateData(request.privateData);
    if (!window || modal) return window;
    if (EditorFrame* frame = frameOf(window)) place(*frame, key, request);
    if (request.show) show(*window);
    return window;
}

QWidget* EditorWindows::create(IGenericEditorPluginInterface& maker, const TEditorMenuEntry& entry,
                               const EditorKey& key) {
    if (!roomForWindow(entry.caption ? *entry.caption : kProduct)) return nullptr;
    QWidget* window = maker.createEditor(key.windowId, nullptr);
    if (!window) return nullptr;

    QFont font = window->font();
    font.setPointSize(8);
    window->setFont(font);
    // A dialog may go on working after its question; whoever runs it deletes it.
    window->setAttribute(Qt::WA_DeleteOnClose, !has(entry.flags, TEditorMenuEntry::HideOnClose) &&
                                                   !has(entry.flags, TEditorMenuEntry::NoWorkspaceWindow));
    windows.push_back({window, key});
    window->installEventFilter(this);
    connect(window, &QObject::destroyed, this, &EditorWindows::forget);
    return window;
}

void EditorWindows::attach(IGenericEditorPluginInterface& maker, QWidget& window, quint16 flags) {
    IEditorExtensions* face = maker.editorExtensionsOf(&window, nullptr);
    if (!face) return;
    // The controls of one window all show the same moment.
    std::optional<MemLocker> lock;
    if (!has(flags, TEditorMenuEntry::NoMemoryLock)) lock.emplace(*editor.memory());
    face->attachMemAPI(editor.memory());
}

void EditorWindows::putIntoWorkspace(QWidget& window, quint16 flags) {
    Qt::WindowFlags frameFlags = Qt::SubWindow;
    if (window.minimumSize() == window.maximumSize())
        frameFlags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint |
                      Qt::WindowMinimizeButtonHint | Qt::WindowCloseButtonHint;
    if (has(flags, TEditorMenuEntry::StaysOnTop)) frameFlags |= Qt::WindowStaysOnTopHint;
    auto* const frame = new EditorFrame(window, *area, frameFlags);
    connect(frame, &EditorFrame::placeWanted, this, [this, frame] {
        stand(*frame);
        scrollHome();
    });
    connect(frame, &EditorFrame::limitsChanged, this, [this, frame] { follow(*frame); });
    connect(frame, &EditorFrame::letGo, this, [this, frame] {
        takeBack(*frame);
        follow(*frame);
        fillRoomAgain();
    });
    // Being in front is part of its state, too.
    connect(frame, &QMdiSubWindow::windowStateChanged, this, &EditorWindows::leaveMinimised,
            Qt::QueuedConnection);
}

void EditorWindows::closeOtherEntries(IGenericEditorPluginInterface& maker, int entry, const EditorKey& key) {
    for (const auto& [index, other] : menuEntries(maker, false)) {
        const EditorKey otherKey{windowIdOf(*other, index), other->classId};
        QWidget* window = index == entry || otherKey == key ? nullptr : find(otherKey);
        if (window) close(window);
    }
}

void EditorWindows::show(QWidget& window) {
    EditorFrame* frame = frameOf(&window);
    const bool isNew = isHidden(&window);
    window.show();
    if (!frame) return;
    frame->show();
    if (isNew) stand(*frame); // where it is low, its own bar for scrolling makes it wider
    area->setActiveSubWindow(frame);
}

bool EditorWindows::roomForWindow(const QString& caption) {
    const GuiResources used = guiResources();
    if (std::max(used.pictures, used.windows) + kHandlesOfWindow < kHandleQuota) return true;
    destroyHidden();
    UserDialogs::current().warn(
        area->parentWidget(), caption,
        "No more editor windows can be opened at this time.\n\nPlease try closing other "
        "windows, and try again.");
    return false;
}

QWidget* EditorWindows::find(const EditorKey& key) const {
    const auto found = std::ranges::find(windows, key, &OpenWindow::key);
    return found != windows.end() ? found->window : nullptr;
}

EditorFrame* EditorWindows::frameOf(const QWidget* window) const {
    return qobject_cast<EditorFrame*>(window->parentWidget());
}

QList<EditorFrame*> EditorWindows::frames() const {
    QList<EditorFrame*> open;
    for (QMdiSubWindow* each : area->subWindowList(QMdiArea::StackingOrder))
        if (auto* frame = qobject_cast<EditorFrame*>(each); frame && !frame->isHidden()) open << frame;
    return open;
}

// Pages of a tab window are hidden while another one shows, but they live on with it.
bool EditorWindows::isHidden(const QWidget* window) const {
    const EditorFrame* frame = frameOf(window);
    return frame && frame->isHidden();
}

bool EditorWindows::anyVisible() const { return area && !frames().isEmpty(); }

bool EditorWindows::eventFilter(QObject* watched, QEvent* event) {
    // Also when scroll bars appear, which a window may do that is still in somebody's hand.
    if (event->type() == QEvent::Resize && area && watched == area->viewport()) followViewSoon.request();
    if (event->type() == QEvent::DeferredDelete) {
        destroy(static_cast<QWidget*>(watched));
        return true;
    }
    if (event->type() == QEvent::Close) {
        const auto* window = static_cast<QWidget*>(watched);
        const EditorFrame* frame = frameOf(window);
        for (const OpenWindow& each : windows)
            if (frame && each.window == window) lastWishes[each.key.text()] = frame->wish();
    }
    return false;
}

void EditorWindows::forget(QObject* window) {
    std::erase_if(windows, [window](const OpenWindow& each) { return each.window == window; });
    if (!area || !area->isVisible()) return;
    leaveMinimised();
    if (!area->activeWindow()) area->setFocus();
}

// Nobody works in a window that is put away; the one before it is used next.
void EditorWindows::leaveMinimised() {
    if (!area || !area->currentSubWindow() || !area->currentSubWindow()->isMinimized()) return;
    const QList<QMdiSubWindow*> used = area->subWindowList(QMdiArea::ActivationHistoryOrder);
    const auto last = std::find_if(used.rbegin(), used.rend(), [](const QMdiSubWindow* frame) {
        return !frame->isHidden() && !frame->isMinimized();
    });
    if (last != used.rend()) area->setActiveSubWindow(*last);
}

// All controls of the window leave the memory in one go.
void EditorWindows::destroy(QWidget* window) {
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

void EditorWindows::destroyHidden() {
    const std::vector<OpenWindow> before = windows;
    for (const auto& [window, key] : before)
        // A window may have gone with another one.
        if (std::ranges::count(windows, window, &OpenWindow::window) && isHidden(window)) destroy(window);
}

WindowList EditorWindows::list() const {
    WindowList found;
    if (!area) return found;
    for (const EditorFrame* frame : frames()) {
        QWidget* window = frame->widget();
        const auto known = std::ranges::find(windows, window, &OpenWindow::window);
        auto* face = dynamic_cast<IEditorExtensions*>(window);
        IGenericEditorPluginInterface* addOn = nullptr;
        if (known == windows.end() || !face || failed(face->getAddOn(&addOn))) continue;

        Qt::WindowStates state = frame->windowState();
        state.setFlag(Qt::WindowMaximized, frame->wish().maximised);
        SavedWindow saved{known->key, frame->savedPlace(), {}, quint32(state)};
        if (failed(face->getPrivateData(&saved.privateData)) || !variantstream::hasForm(saved.privateData))
            saved.privateData = {};
        found.push_back(std::move(saved));
    }
    return found;
}

// Opens the plug-in's entries that have all of the flags.
QWidget* EditorWindows::openDefaultsOf(TAddOnDescriptor& addOn, const OpenRequest& request, quint16 flags) {
    QWidget* last = nullptr;
    for (const auto& [index, entry] : menuEntries(*addOn.plugin, request.alternative))
        if ((entry->flags & flags) == flags)
            if (QWidget* window = open(addOn, index, request)) last = window;
    return last;
}

QWidget* EditorWindows::openDefaults() {
    QWidget* last = nullptr;
    // The others find their places beside those that stay on top.
    for (const int flags : {TEditorMenuEntry::StaysOnTop, TEditorMenuEntry::Flags(0)})
        for (TAddOnDescriptor& addOn : editor.plugins())
            if (QWidget* window = openDefaultsOf(addOn, {}, quint16(flags | TEditorMenuEntry::OpenByDefault)))
                last = window;
    return last;
}

Result EditorWindows::adopt(QWidget* window, QWidget* parent, const QPoint& position, bool show) {
    if (!window || (!parent && !area)) return E_FAIL;
    if (EditorFrame* frame = frameOf(window)) frame->releaseWindow();
    if (parent) {
        window->setParent(parent);
        window->move(position);
    } else {
        putIntoWorkspace(*window, 0);
        EditorFrame& frame = *frameOf(window);
        frame.setWish({{position, frame.wish().place.size()}});
        stand(frame);
    }
    if (show) window->show();
    return S_OK;
}

void EditorWindows::close(QWidget* window) {
    EditorFrame* frame = frameOf(window);
    (frame ? frame : window)->close();
}

void EditorWindows::closeAll() {
    if (area) area->closeAllSubWindows();
}
