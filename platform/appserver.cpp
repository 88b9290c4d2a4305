#include "platform/appserver.h"

#include "platform/apilock.h"

#include <QCoreApplication>
#include <QCursor>
#include <QEvent>
#include <QGuiApplication>
#include <QPointer>
#include <QThread>
#include <QTimer>

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>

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

namespace {

// The calls lie in a queue with a lock of our own and the events carry nothing, so that the hand-over from
// thread to thread is one that the thread sanitizer can follow. One event per call keeps their order among
// all others.
struct GuiCalls {
    struct Call {
        QPointer<QObject> guard;
        std::function<void()> call;
    };
    std::mutex mutex;
    std::deque<Call> calls;

    // Never destroyed: threads of the host may post until the process ends.
    static GuiCalls& all() {
        static auto* const queue = new GuiCalls;
        return *queue;
    }
};

class GuiCaller : public QObject {
public:
    GuiCaller() { moveToThread(qApp->thread()); }

    bool event(QEvent* event) override {
        GuiCalls& queue = GuiCalls::all();
        GuiCalls::Call next;
        {
            const std::lock_guard lock(queue.mutex);
            if (event->type() != QEvent::User) return QObject::event(event);
            next = std::move(queue.calls.front());
            queue.calls.pop_front();
        }
        // The guard is asked on the GUI thread only, where its object may also be deleted.
        if (next.guard) next.call();
        return true;
    }
};

} // namespace

void postToGui(QObject* context, std::function<void()> call) {
    if (!CAppServer::dispatcher()) return;
    static auto* const caller = new GuiCaller;
    auto event = std::make_unique<QEvent>(QEvent::User);
    {
        GuiCalls& queue = GuiCalls::all();
        const std::lock_guard lock(queue.mutex);
        queue.calls.push_back({context, std::move(call)});
    }
    QCoreApplication::postEvent(caller, event.release());
}

bool callOnGui(std::function<void()> call, int timeoutMs) {
    if (onGuiThread()) {
        call();
        return true;
    }
    ApiLock::assertNoneHeld("Waiting for the GUI thread");
    QObject* dispatcher = CAppServer::dispatcher();
    if (!dispatcher) return false;
    struct End {
        std::mutex mutex;
        std::condition_variable reached;
        bool done = false;
    };
    const auto end = std::make_shared<End>();
    postToGui(dispatcher, [call = std::move(call), end] {
        call();
        const std::lock_guard lock(end->mutex);
        end->done = true;
        end->reached.notify_all();
    });
    std::unique_lock lock(end->mutex);
    return end->reached.wait_for(lock, std::chrono::milliseconds(timeoutMs), [&] { return end->done; });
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
