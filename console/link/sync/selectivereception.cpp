#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/synchronizer.h"
#include "console/link/times.h"
#include "platform/appserver.h"
#include "platform/plugin.h"
#include "platform/services.h"

#include <QPointer>
#include <QWidget>

// Entries that one side has changed as a whole: the user is shown their transfer.

namespace {
constexpr QUuid kMasterPlugin = uuid(0x2786BF57, 0x952C, 0x403C, 0xADDE, 0x93E0F040CC0B);
constexpr int kSynchronizationWindow = 3;
} // namespace

void CorvanIMemAPIQObject::scheduleSelectiveReception() {
    onGui([this] { selectiveReception.start(linkTimes.selectiveReception); });
}

void CorvanIMemAPIQObject::startSelectiveBulkReception() {
    if (api.synchronizer().running()) return scheduleSelectiveReception();
    LibraryLink::Direction direction = LibraryLink::FromConsole;
    SharedSyncSelection selection;
    {
        const ApiLocker lock(api.mutex());
        LibraryLink& libraries = api.libraryLink();
        if (!libraries.hasPending(LibraryLink::FromConsole)) direction = LibraryLink::ToConsole;
        if (!libraries.hasPending(direction)) return;
        selection = libraries.takePending(direction);
        if (libraries.hasPending(LibraryLink::ToConsole)) scheduleSelectiveReception();
    }
    QPointer<QWidget> window;
    if (api.fullyOnline() && api.MAPI_cs()) {
        QWidget* opened = nullptr;
        api.MAPI_cs()->CS_openEditor(kMasterPlugin, kSynchronizationWindow, &opened, nullptr, false);
        window = opened;
    }
    auto* const face = dynamic_cast<IEditorExtensions*>(window.data());
    if (!face) {
        api.synchronizer().fellOutOfStep(); // these entries stay different
        return;
    }
    window->setProperty("recall_selective", QVariant::fromValue(selection));
    window->setProperty("recall_upload", direction == LibraryLink::ToConsole);
    face->runModal();
    if (window) window->deleteLater();
}
