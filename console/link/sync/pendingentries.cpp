#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/synchronizer.h"
#include "platform/appserver.h"
#include "platform/pages.h"
#include "platform/plugin.h"
#include "platform/services.h"
#include "utilities/input.h"

#include <QPointer>
#include <QWidget>

// Entries that have come from a file: the user is shown how they are sent.

void CorvanIMemAPIQObject::scheduleSelectiveReception() {
    onGui([this] { selectiveReception.start(api.times.selectiveReception); });
}

void CorvanIMemAPIQObject::startSelectiveBulkReception() {
    // The dialog that shows the transfer takes the keyboard and the mouse. Questions don't hold it up: one
    // may be whether to end.
    if (api.synchronizer().running() || NS_Utilities::handsAtWork()) return scheduleSelectiveReception();
    sendPendingEntries();
}

void CorvanIMemAPIQObject::sendPendingEntries() {
    SharedSyncSelection selection;
    {
        const ApiLocker lock(api.mutex());
        if (!api.libraryLink().hasPending()) return api.libraryLink().forgetPending();
        selection = api.libraryLink().pendingEntries();
    }
    QPointer<QWidget> window;
    if (api.fullyOnline() && api.MAPI_cs()) {
        QWidget* opened = nullptr;
        api.MAPI_cs()->CS_openEditor(CLSID_Master, kReSynchronize, &opened, nullptr, false);
        window = opened;
    }
    if (auto* const face = dynamic_cast<IEditorExtensions*>(window.data())) {
        window->setProperty("recall_selective", QVariant::fromValue(selection));
        window->setProperty("recall_upload", true);
        face->runModal();
        if (window) window->deleteLater();
    }
    const ApiLocker lock(api.mutex());
    api.libraryLink().forgetPending();
}
