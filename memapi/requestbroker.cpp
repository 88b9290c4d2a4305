/*
 * Brings together requests that wait on one thread and messages that come in on another. A
 * PendingAnswer enters its matcher in the broker's list when it is made and removes it when it
 * goes; in between, its waiter sleeps until offer(), abort() or finish() has set the entry's
 * result. One mutex guards the list and the results. All waiters share one condition variable, so
 * each wakes at every notification and checks its own entry.
 */
#include "memapi/requestbroker.h"

#include "platform/apilock.h"

Result RequestBroker::request(Outbox::Bytes message, Matcher matcher, std::chrono::milliseconds timeout,
                              std::stop_token stop) {
    // The matcher is entered before the message is sent, so that even an immediate answer finds
    // it.
    return PendingAnswer(*this, std::move(matcher)).request(message, timeout, stop);
}

bool RequestBroker::offer(const ConsoleAnswer& answer) {
    std::lock_guard lock(mutex);
    for (Request& request : requests) {
        // An ended request stays listed until its PendingAnswer goes, but leaves further messages
        // to those behind it.
        if (request.result) continue;
        const Verdict verdict = request.matcher(answer);
        if (verdict.kind == Verdict::NotMine) continue;
        if (verdict.kind == Verdict::Done) {
            request.result = verdict.result;
            answered.notify_all();
        }
        return true;
    }
    return false;
}

void RequestBroker::abort(Result result) {
    std::lock_guard lock(mutex);
    for (Request& request : requests)
        if (!request.result) request.result = result;
    answered.notify_all();
}

PendingAnswer::PendingAnswer(RequestBroker& broker, Matcher matcher)
    : broker(broker) {
    std::lock_guard lock(broker.mutex);
    // A list, because its iterators stay valid while other requests come and go.
    awaited = broker.requests.insert(broker.requests.end(), {std::move(matcher)});
}

PendingAnswer::~PendingAnswer() {
    std::lock_guard lock(broker.mutex);
    broker.requests.erase(awaited);
}

Result PendingAnswer::request(const Outbox::Receipt& message, std::chrono::milliseconds timeout,
                              std::stop_token stop) {
    if (!broker.outbox.hasLeft(message, stop)) return stop.stop_requested() ? E_ABORT : kTimedOut;
    return wait(timeout, stop);
}

Result PendingAnswer::wait(std::chrono::milliseconds timeout, std::stop_token stop) {
    ApiLock::assertNoneHeld("Waiting for the console");
    const auto deadline = std::chrono::steady_clock::now() + timeout;
    // Passing through the mutex before notifying keeps a stop from falling between the waiter's
    // check and its sleep, where it would be missed. The callback is declared before the lock
    // below, so that the lock is released first: the callback's destructor waits for a running
    // call, which needs the mutex.
    const std::stop_callback wake(stop, [this] {
        { std::lock_guard lock(broker.mutex); }
        broker.answered.notify_all();
    });
    std::unique_lock lock(broker.mutex);
    broker.answered.wait_until(lock, deadline, [&] { return awaited->result || stop.stop_requested(); });
    if (awaited->result == S_OK) broker.outbox.noteAnswer();
    // A result that is there wins over a stop or a timeout at the same moment.
    if (awaited->result) return *awaited->result;
    return stop.stop_requested() ? E_ABORT : kTimedOut;
}

void PendingAnswer::finish(Result result) {
    std::lock_guard lock(broker.mutex);
    awaited->result = result;
    broker.answered.notify_all();
}
