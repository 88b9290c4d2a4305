#include "platform/appserver.h"

#include "platform/apilock.h"

#include <QCoreApplication>
#include <QCursor>
#include <QGuiApplication>
#include <QPointer>
#include <QSemaphore>
#include <QThread>
#include <QTimer>

#include <atomic>

QMutex CAppServer::s_lock;

CAppServer& CAppServer::Instance() {
    static CAppServer service;
    return service;
}

// The application belongs to the program that hosts the editor, so there is nothing to tear down with the
// last user.
void CAppServer::release() {}

void CAppServer::PrepareForBusyAction() {
    static bool shown = false;
    if (!onGuiThread() || shown || !qobject_cast<QGuiApplication*>(qApp)) return;
    shown = true;
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    QTimer::singleShot(0, qApp, [] {
        QGuiApplication::restoreOverrideCursor();
        shown = false;
    });
}

QObject* CAppServer::dispatcher() { return QCoreApplication::instance(); }

bool onGuiThread() { return qApp && QThread::currentThread() == qApp->thread(); }

void postToGui(QObject* context, std::function<void()> call) {
    QObject* dispatcher = CAppServer::dispatcher();
    if (!dispatcher) return;
    // The guard is asked on the GUI thread only, where its object may also be deleted.
    QMetaObject::invokeMethod(
        dispatcher,
        [guard = QPointer<QObject>(context), call = std::move(call)] {
            if (guard) call();
        },
        Qt::QueuedConnection);
}

bool callOnGui(std::function<void()> call, int timeoutMs) {
    if (onGuiThread()) {
        call();
        return true;
    }
    ApiLock::assertNoneHeld("Waiting for the GUI thread");
    QObject* dispatcher = CAppServer::dispatcher();
    if (!dispatcher) return false;
    auto done = std::make_shared<QSemaphore>();
    QMetaObject::invokeMethod(
        dispatcher,
        [call = std::move(call), done] {
            call();
            done->release();
        },
        Qt::QueuedConnection);
    return done->tryAcquire(1, timeoutMs);
}

struct CoalescedCall::State {
    State(QObject* context, std::function<void()> call)
        : context(context)
        , call(std::move(call)) {}

    QObject* context;
    std::function<void()> call;
    std::atomic<bool> pending = false;
};

CoalescedCall::CoalescedCall(QObject* context, std::function<void()> call)
    : state(std::make_shared<State>(context, std::move(call))) {}

CoalescedCall::~CoalescedCall() { state->call = nullptr; }

void CoalescedCall::request() {
    if (state->pending.exchange(true)) return;
    postToGui(state->context, [state = state] {
        state->pending = false;
        // A copy, since the call may delete its owner.
        if (auto call = state->call) call();
    });
}
