#pragma once

#include <QMutex>
#include <QObject>

#include <functional>
#include <memory>

// Runs the GUI side of the editor inside the host's process.
class CAppServer {
public:
    // The service; each call is balanced by one release() on the answer.
    static CAppServer& Instance();
    void release();

    // Says that something longer follows on the GUI thread; the pointer shows it until the event loop runs
    // again.
    static void PrepareForBusyAction();

    // Lives on the GUI thread and runs every marshalled call. Null while no application exists.
    static QObject* dispatcher();

    // Guards what is shared by the whole process.
    static QMutex s_lock;
};

// Whether the caller is on the thread that owns the widgets.
bool onGuiThread();

// Runs a call on the GUI thread, after everything posted before it, and never blocks. The call is dropped
// when the context has been deleted by then. Safe from any thread, but only the GUI thread may delete the
// context.
void postToGui(QObject* context, std::function<void()> call);

// Runs a call on the GUI thread and waits for its end, at most the given time. False when the time ran out;
// the call may then still run later, so it must own everything it touches. Never use it under the API lock.
bool callOnGui(std::function<void()> call, int timeoutMs = 60000);

// At most one posted call at any time: further requests while one waits are absorbed by it.
class CoalescedCall {
public:
    CoalescedCall(QObject* context, std::function<void()> call);
    ~CoalescedCall();
    CoalescedCall(const CoalescedCall&) = delete;
    CoalescedCall& operator=(const CoalescedCall&) = delete;

    void request();

private:
    struct State;
    std::shared_ptr<State> state;
};
