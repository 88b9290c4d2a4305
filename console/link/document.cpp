#include "console/link/document.h"

#include "console/link/corvanimemapi.h"
#include "console/link/times.h"
#include "platform/appserver.h"
#include "platform/services.h"

#include <QApplication>

namespace {
constexpr unsigned kResponding = 2; // online bit
} // namespace

CorvanIMemAPIQObject::CorvanIMemAPIQObject(CorvanIMemAPI& api)
    : api(api) {
    connect(&watch, &QTimer::timeout, this, &CorvanIMemAPIQObject::consoleNotResponding);
    watch.start(linkTimes.consoleSilence);
}

template <class Action> void CorvanIMemAPIQObject::onGui(Action action) {
    if (onGuiThread())
        action();
    else
        postToGui(this, action);
}

void CorvanIMemAPIQObject::consoleResponded() {
    onGui([this] {
        watch.start(linkTimes.consoleSilence);
        api.switchOnline(kResponding, 0);
        emitOnlineChanged();
    });
}

void CorvanIMemAPIQObject::consoleNotResponding() {
    api.switchOnline(0, kResponding);
    emitOnlineChanged();
}

void CorvanIMemAPIQObject::emitOnlineChanged() {
    onGui([this] { emit onlineChanged(api.fullyOnline()); });
}

void CorvanIMemAPIQObject::emitFrequentServiceEvent() {
    onGui([this] { emit frequentServiceEvent(); });
}

void CorvanIMemAPIQObject::emitStartSynchronize() {
    onGui([this] { emit startSynchronize(); });
}

void CorvanIMemAPIQObject::emitSynchronized() {
    onGui([this] { emit synchronized(); });
}

void CorvanIMemAPIQObject::emitLibRecalled(int kind, int channel, int entry) {
    onGui([=, this] { emit libRecalled(kind, channel, entry); });
}

void CorvanIMemAPIQObject::emitLibAttrChanged(int kind, int channel, int entry) {
    onGui([=, this] { emit libAttrChanged(kind, channel, entry); });
}

bool CorvanIMemAPIQObject::eventFilter(QObject* watched, QEvent* event) {
    return api.captureForUndo(watched, event);
}

void CorvanIMemAPIQObject::toggleBlinkOnOffState() { api.toggleBlinkState(); }

void CorvanIMemAPIQObject::doKillUndo(int) { api.MAPI_flushUndoBuffers(); }

void CorvanIMemAPIQObject::doFrequencyChangedNotifications(int) { api.MAPI_forceRecursiveUpdate(nullptr); }

void CorvanIMemAPIQObject::doReleaseSelf() { api.Release(); }

// The console has said which model it is.
void CorvanIMemAPIQObject::doModelNameChange(int) {
    api.modelChanged();
    doUpdateModel();
}

// The windows are built for one model, so they are opened anew.
void CorvanIMemAPIQObject::doUpdateModel() {
    if (!api.MAPI_workspace(nullptr)) return;
    if (QApplication::activeModalWidget()) {
        QTimer::singleShot(linkTimes.modelRetry, this, &CorvanIMemAPIQObject::doUpdateModel);
        return;
    }
    IClientServices* const services = api.MAPI_cs();
    if (!services) return;
    api.MAPI_setIgnoreIntermediateChanges(true);
    services->CS_closeEditors(nullptr);
    services->CS_restoreEditorWindows(false);
    api.MAPI_setIgnoreIntermediateChanges(false);
}
