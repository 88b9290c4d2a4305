/*
 * Turns match() of a derived class into a matcher for the broker: expect() enters it, and wait()
 * sends the message and blocks until a result was stored or the time is up.
 */
#include "memapi/responsehandler.h"

#include "memapi/imemapi.h"

void TResponseHandler::expect(RequestBroker& broker) {
    // A repeated call, such as that from wait(), keeps the first entry and with it an answer that
    // has already come.
    if (answer) return;
    answer.emplace(broker, [this](const ConsoleAnswer& message) {
        if (message.bytes.empty())
            match(message.element, message.parameter, message.channel);
        else
            match(message.bytes.data(), int(message.bytes.size()));
        // Unless match() has stored a result, the message is offered to the next request.
        return received ? Verdict::done(*received) : Verdict::notMine();
    });
}

Result TResponseHandler::wait(const void* data, int length, int timeoutMs) {
    api.MAPI_setResponseHandler(this);
    if (!answer) return kTimedOut;
    const std::span message(static_cast<const std::uint8_t*>(data), std::size_t(std::max(length, 0)));
    const bool sent = message.empty() || answer->send(message);
    const Result result = sent ? answer->wait(std::chrono::milliseconds(timeoutMs)) : kTimedOut;
    answer.reset(); // no more calls of match(), whose object may now go
    return result;
}
