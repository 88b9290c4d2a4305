#pragma once

#include "memapi/outbox.h"
#include "platform/result.h"

#include <atomic>
#include <condition_variable>
#include <functional>
#include <list>

// A message of the console that may answer a request: the address of a parameter that the console has set, or
// the bytes of any other message.
struct ConsoleAnswer {
    short element = -1;
    short parameter = -1;
    short channel = -1;
    std::span<const std::uint8_t> bytes;
};

// A request's decision on a message.
struct Verdict {
    enum Kind { NotMine, GoesOn, Done };
    Kind kind = NotMine;
    Result result = S_OK;

    static constexpr Verdict notMine() { return {}; }
    static constexpr Verdict goesOn() { return {GoesOn}; } // mine, but more must come
    static constexpr Verdict done(Result result) { return {Done, result}; }
};

// Called on the thread that reads the port, under the API lock. It must not start a request nor wait.
using Matcher = std::function<Verdict(const ConsoleAnswer&)>;

// Everything that is asked of the console and waits for an answer.
//
// Any number of requests may be under way; a message goes to the first that takes it. No request may be made
// under the API lock, because the answer could not come in.
class RequestBroker {
public:
    explicit RequestBroker(Outbox& outbox)
        : outbox(outbox) {}

    // Sends a message and waits for its answer. The result is the matcher's; kTimedOut when none came within
    // the time after the message had left, or when it couldn't be sent; E_ABORT when stopped.
    Result request(Outbox::Bytes message, Matcher matcher, std::chrono::milliseconds timeout,
                   std::stop_token stop = {});

    // Whether a request took the message.
    bool offer(const ConsoleAnswer& answer);

    // Ends every request that is under way.
    void abort(Result result = E_ABORT);

private:
    friend class PendingAnswer;
    struct Request {
        Matcher matcher;
        std::optional<Result> result; // once it has ended
    };

    Outbox& outbox;
    std::mutex mutex; // a leaf below the API lock
    std::condition_variable answered;
    std::list<Request> requests;
};

// An answer that is expected from now on. For answers that come of more than one message; otherwise
// RequestBroker::request() does.
class PendingAnswer {
public:
    PendingAnswer(RequestBroker& broker, Matcher matcher);
    ~PendingAnswer();
    PendingAnswer(const PendingAnswer&) = delete;
    PendingAnswer& operator=(const PendingAnswer&) = delete;

    // As RequestBroker::request(). The message may have been posted already, where it had to have its place
    // among others.
    Result request(const Outbox::Receipt& message, std::chrono::milliseconds timeout, std::stop_token stop);
    Result request(Outbox::Bytes message, std::chrono::milliseconds timeout, std::stop_token stop = {}) {
        return request(broker.outbox.postOnce(message), timeout, std::move(stop));
    }
    // An answer that has come before counts.
    Result wait(std::chrono::milliseconds timeout, std::stop_token stop = {});
    bool send(Outbox::Bytes message, std::stop_token stop = {}) { return broker.outbox.send(message, stop); }
    void finish(Result result);

private:
    RequestBroker& broker;
    std::list<RequestBroker::Request>::iterator awaited;
};
