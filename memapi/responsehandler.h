#pragma once

#include "memapi/requestbroker.h"

#include <optional>

class IMemAPI;

// One request as an object: a derived class recognises its answer in match() and reports it with
// msgReceived().
class TResponseHandler {
public:
    explicit TResponseHandler(IMemAPI& api)
        : api(api) {}
    virtual ~TResponseHandler() = default;

    // Sends the message, unless its length is below 1, and waits. Returns what msgReceived() was told, or
    // kTimedOut. For an answer that could come before this, call api.MAPI_setResponseHandler(this) first; the
    // object must then live until this has returned.
    virtual Result wait(const void* data, int length, int timeoutMs);

    // On the thread that reads the port, under the API lock.
    virtual void match(short /*element*/, short /*parameter*/, short /*channel*/) {}
    virtual void match(const unsigned char* /*data*/, int /*length*/) {}

    void msgReceived(Result result) { received = result; }

private:
    friend class StdIMemAPI;
    void expect(RequestBroker& broker);

    IMemAPI& api;
    std::optional<Result> received; // only touched within match()
    std::optional<PendingAnswer> answer;
};
