#include "editorhost/windows/savedwindows.h"

#include "editorhost/plugins/pluginlist.h"
#include "editorhost/windows/editorwindows.h"
#include "platform/appserver.h"
#include "platform/persistentstream.h"
#include "platform/settings.h"
#include "platform/workspace.h"

#include <algorithm>

#include <QMdiSubWindow>

namespace {

constexpr char kLastWindows[] = "/windows/last";

WindowList windowsOfLastStart() {
    const QByteArray bytes = userSettings().value(kLastWindows).toByteArray();
    PersistentStream stream(bytes);
    return readWindows(stream).value_or(WindowList());
}

void rememberForNextStart(const WindowList& windows) {
    QByteArray bytes;
    PersistentStream stream(&bytes, QIODevice::WriteOnly);
    writeWindows(stream, windows);
    changeUserSetting(kLastWindows, bytes);
}

// The list names windows by window id, which several entries may share.
int entryOfWindow(IGenericEditorPluginInterface& plugin, int windowId) {
    for (const auto& [index, entry] : menuEntries(plugin, true))
        if (windowIdOf(*entry, index) == windowId) return index;
    return windowId;
}

} // namespace

SavedWindows::SavedWindows(EditorWindows& windows, PluginList& plugins)
    : windows(windows)
    , plugins(plugins) {}

void SavedWindows::capture() {
    WindowList list = windows.list();
    const std::lock_guard lock(guard);
    // Windows that are still to be opened belong to the project as well.
    list.insert(list.end(), waiting.begin(), waiting.end());
    captured = std::move(list);
}

void SavedWindows::save(QDataStream& stream) {
    if (onGuiThread()) capture();
    const std::lock_guard lock(guard);
    writeWindows(stream, captured);
}

Result SavedWindows::load(QDataStream& stream) {
    std::optional<WindowList> list = readWindows(stream);
    if (!list) return E_FAIL;
    const std::lock_guard lock(guard);
    waiting = std::move(*list);
    projectLoaded = true;
    return S_OK;
}

void SavedWindows::keep() {
    capture();
    const std::lock_guard lock(guard);
    waiting = captured;
}

void SavedWindows::pageHides() {
    shown = false;
    if (firstTime) return;
    keep();
    rememberForNextStart(captured);
}

void SavedWindows::reopen(bool defaultsWanted) {
    {
        const std::lock_guard lock(guard);
        if (waiting.empty() && !defaultsWanted && !firstTime) return;
    }
    if (!reopening.exchange(true)) postToGui(this, [this] { begin(); });
}

void SavedWindows::begin() {
    if (!shown) {
        reopening = false; // asked again when the page shows
        return;
    }
    CAppServer::PrepareForBusyAction();
    lastInFront = windows.workspace()->currentSubWindow();
    if (firstTime.exchange(false) && !projectLoaded) {
        const std::lock_guard lock(guard);
        waiting = windowsOfLastStart();
    }
    bringForwardThoseOnTop();
    const std::optional<SavedWindow> first = takeWaiting();
    if (first)
        openWindow(*first);
    else
        windows.openDefaults();
    postToGui(this, [this] { openNext(); });
}

// The others then find their places beside them.
void SavedWindows::bringForwardThoseOnTop() {
    const std::lock_guard lock(guard);
    std::stable_partition(waiting.begin(), waiting.end(), [this](const SavedWindow& saved) {
        TAddOnDescriptor* addOn = plugins.find(saved.key.classId);
        if (!addOn) return false;
        const MenuEntry entry =
            menuEntry(*addOn->plugin, entryOfWindow(*addOn->plugin, saved.key.windowId), true);
        return entry && entry->flags & TEditorMenuEntry::StaysOnTop;
    });
}

void SavedWindows::openNext() {
    if (const std::optional<SavedWindow> next = takeWaiting()) {
        openWindow(*next);
        postToGui(this, [this] { openNext(); });
        return;
    }
    reopening = false;
    windows.destroyHidden();
    plugins.notify(IGenericEditorPluginInterface::WindowsReopened);
}

std::optional<SavedWindow> SavedWindows::takeWaiting() {
    const std::lock_guard lock(guard);
    if (!shown || waiting.empty()) return {};
    SavedWindow next = std::move(waiting.front());
    waiting.erase(waiting.begin());
    return next;
}

void SavedWindows::openWindow(const SavedWindow& saved) {
    TAddOnDescriptor* addOn = plugins.find(saved.key.classId);
    if (!addOn) return;
    QWorkspace& area = *windows.workspace();
    const QPointer<QMdiSubWindow> inFront = area.currentSubWindow();
    const int entry = entryOfWindow(*addOn->plugin, saved.key.windowId);
    const bool isMaximised = saved.state & Qt::WindowMaximized;
    windows.open(*addOn, entry,
                 {.alternative = true,
                  .place = &saved.place,
                  .maximised = isMaximised,
                  .privateData = saved.privateData});
    // A window that somebody has asked for meanwhile stays in front.
    if (inFront && inFront != lastInFront)
        area.setActiveSubWindow(inFront);
    else
        lastInFront = area.currentSubWindow();
}
