#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "platform/appserver.h"
#include "platform/services.h"
#include "platform/workspace.h"
#include "utilities/input.h"

#include <QApplication>
#include <QMdiSubWindow>

namespace {
// Windows with an entry from here on are shown only after they were opened.
constexpr int kOpenedQuietly = 16384;

// No control takes the keys until the user chooses one.
void restKeys(const QWorkspace* workspace) {
    QWidget* const focused = workspace ? workspace->window()->focusWidget() : nullptr;
    if (focused) focused->clearFocus();
}
} // namespace

Result CorvanIMemAPI::MAPI_registerWindowControl(const char* key, const QUuid& classId, int entry,
                                                 unsigned short index) {
    if (!key || std::string_view(key).size() != 8) return E_FAIL;
    const ApiLocker lock(mutex());
    controlledWindows[{key, index}] = {classId, entry};
    return S_OK;
}

void CorvanIMemAPI::receiveWindowControl(SysExReader& operands) {
    const std::string key(operands.name());
    const int index = operands.word14();
    if (!operands.finish()) return;
    const auto found = controlledWindows.find({key, index});
    if (found == controlledWindows.end() || found->second.classId.isNull()) return;
    postToGui(documentObject, [this, window = found->second] { openControlledWindow(window); });
}

// A key of the console opens its window, and closes it when it is the active one. Whoever sits here may have
// his hands on the keyboard: he finishes what he is typing, and the keys that follow must not move a live
// fader.
void CorvanIMemAPI::openControlledWindow(const ControlledWindow& control) {
    const int entry = control.entry + 1;
    QWorkspace* const workspace = MAPI_workspace(nullptr);
    if (!MAPI_cs() || !workspace || entry <= 0 || NS_Utilities::isTyping()) return;
    CAppServer::PrepareForBusyAction();
    const bool quiet = entry >= kOpenedQuietly;
    QWidget* const active = workspace->activeWindow();
    const bool wasShown = active && !active->isHidden();
    QWidget* window = nullptr;
    MAPI_cs()->CS_openEditor(control.classId, entry, &window, nullptr, !quiet);
    if (!window) return;
    if (wasShown && window == active) {
        if (!NS_Utilities::cancelPopupWidgets() || QApplication::activeModalWidget()) return;
        // The next window gets the keys only once this one has gone.
        QObject::connect(
            workspace->activeSubWindow(), &QObject::destroyed, documentObject,
            [this] { restKeys(MAPI_workspace(nullptr)); }, Qt::QueuedConnection);
        return workspace->closeActiveSubWindow();
    }
    if (quiet) window->show();
    restKeys(workspace);
}
