#pragma once

#include "memapi/times.h"

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <stop_token>
#include <thread>
#include <vector>

// The console takes a short burst of messages; after more than that, it needs a pause.
class Pacer {
public:
    using Time = std::chrono::steady_clock::time_point;

    static constexpr int burst = 48;
    static constexpr std::chrono::milliseconds pause{30};

    // How long the message that could go now must wait.
    std::chrono::milliseconds delay(Time now);
    // The console has answered the last message, so it has none before it left to read.
    void restart() { inARow = 0; }

private:
    std::optional<Time> previous;
    int inARow = 0;
};

// Sends the messages to the console, in the order in which they came, on a thread of its own.
//
// The port is slow and now and then refuses a message. A refused one is tried again before any other goes;
// when the port takes nothing for some seconds, it counts as broken and messages are lost until it works
// again.
class Outbox {
public:
    using Bytes = std::span<const std::uint8_t>;
    using Port = std::function<bool(Bytes)>;

    explicit Outbox(const LinkTimes& times = {})
        : times(times) {}
    ~Outbox();

    // The port takes one whole message and is called on the outbox's thread. Once this returns, the old port
    // is no longer in use. Not under the API lock.
    void setPort(Port port);

    // Never waits. False when there is no port.
    bool post(Bytes message);
    // Posts a message whose sender then waits with hasLeft(), which tells whether it was sent. A message that
    // the port refuses isn't tried again: the sender will ask anew.
    using Receipt = std::shared_ptr<std::optional<bool>>;
    Receipt postOnce(Bytes message);
    // Not under the API lock.
    bool hasLeft(const Receipt& message, std::stop_token stop = {});
    bool send(Bytes message, std::stop_token stop = {}) { return hasLeft(postOnce(message), stop); }

    // How many bytes were posted so far, and how many of them have left or were given up.
    std::size_t posted() const { return taken; }
    std::size_t done() const { return handled; }

    // The console has answered: it needs no pause on account of what it had been sent.
    void noteAnswer() { answered = true; }

    // What still waits is lost: whoever hears the port next may be another.
    void forget();

    // While the user is offline, a refused message is not tried again.
    void allowRetries(bool allow);

private:
    struct Mail {
        std::vector<std::uint8_t> bytes; // all messages, end to end
        std::vector<std::size_t> ends;
        std::vector<Receipt> receipts; // one per message, mostly null
    };

    bool put(Bytes message, Receipt receipt);
    void run();
    bool deliver(Bytes message, bool mayRetry);
    bool tryPort(Bytes message);
    void rest(std::chrono::milliseconds time);

    const LinkTimes times;
    std::mutex mutex;
    std::condition_variable changed;
    Mail waiting;
    bool hasPort = false;
    bool idle = true; // nothing waits or is under way
    bool stopping = false;
    bool retries = true;
    bool broken = false;
    std::size_t forgotten = 0; // so many of the bytes posted

    std::mutex portMutex; // held while the port works
    Port port;
    Pacer pacer;
    std::atomic<bool> answered = false;
    std::atomic<std::size_t> taken = 0, handled = 0;
    std::thread thread;
};
