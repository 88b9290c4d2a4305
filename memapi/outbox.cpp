#include "memapi/outbox.h"

#include "platform/apilock.h"

using namespace std::chrono;

milliseconds Pacer::delay(Time now) {
    milliseconds wait{0};
    if (previous && now - *previous < pause && ++inARow > burst) {
        inARow = 0;
        wait = pause;
    }
    previous = now + wait;
    return wait;
}

Outbox::~Outbox() {
    if (!thread.joinable()) return;
    {
        std::lock_guard lock(mutex);
        stopping = true;
    }
    changed.notify_all();
    thread.join();
}

void Outbox::setPort(Port newPort) {
    {
        std::unique_lock lock(mutex);
        if (hasPort) {
            ApiLock::assertNoneHeld("Taking the port away");
            changed.wait_for(lock, times.farewell, [this] { return idle; });
        }
        hasPort = bool(newPort);
        broken = false;
    }
    std::lock_guard lock(portMutex);
    port = std::move(newPort);
}

bool Outbox::post(Bytes message) { return put(message, nullptr); }

Outbox::Receipt Outbox::postOnce(Bytes message) {
    const auto receipt = std::make_shared<std::optional<bool>>();
    return put(message, receipt) ? receipt : std::make_shared<std::optional<bool>>(false);
}

bool Outbox::hasLeft(const Receipt& message, std::stop_token stop) {
    ApiLock::assertNoneHeld("Waiting for the port");
    const std::stop_callback wake(stop, [this] {
        { std::lock_guard lock(mutex); }
        changed.notify_all();
    });
    std::unique_lock lock(mutex);
    changed.wait(lock, [&] { return message->has_value() || stop.stop_requested(); });
    return message->value_or(false);
}

void Outbox::forget() {
    std::lock_guard lock(mutex);
    forgotten = taken;
}

void Outbox::allowRetries(bool allow) {
    std::lock_guard lock(mutex);
    retries = allow;
    broken = false;
}

bool Outbox::put(Bytes message, Receipt receipt) {
    std::unique_lock lock(mutex);
    if (!hasPort || stopping) return false;
    waiting.bytes.insert(waiting.bytes.end(), message.begin(), message.end());
    waiting.ends.push_back(waiting.bytes.size());
    waiting.receipts.push_back(std::move(receipt));
    taken += message.size();
    if (!idle) return true;
    idle = false;
    if (!thread.joinable()) thread = std::thread([this] { run(); });
    lock.unlock();
    changed.notify_all();
    return true;
}

void Outbox::run() {
    Mail mail;
    std::unique_lock lock(mutex);
    while (true) {
        if (waiting.ends.empty()) {
            idle = true;
            changed.notify_all();
            changed.wait(lock, [this] { return stopping || !waiting.ends.empty(); });
        }
        if (stopping) return;
        std::swap(mail, waiting);
        std::size_t begin = 0;
        for (std::size_t i = 0; i < mail.ends.size(); ++i) {
            std::optional<bool>* const receipt = mail.receipts[i].get();
            const Bytes message = Bytes(mail.bytes).subspan(begin, mail.ends[i] - begin);
            begin = mail.ends[i];
            const bool quit = stopping || handled < forgotten;
            lock.unlock();
            const bool sent = !quit && deliver(message, !receipt);
            lock.lock();
            handled += message.size();
            if (!receipt) continue;
            *receipt = sent;
            changed.notify_all();
        }
        mail.bytes.clear();
        mail.ends.clear();
        mail.receipts.clear();
    }
}

bool Outbox::deliver(Bytes message, bool mayRetry) {
    if (answered.exchange(false)) pacer.restart();
    if (const auto wait = pacer.delay(steady_clock::now()); wait.count()) rest(wait);
    const auto giveUp = steady_clock::now() + times.portBroken;
    while (!tryPort(message)) {
        {
            std::lock_guard lock(mutex);
            if (!mayRetry || !retries || broken || stopping || !hasPort) return false;
            broken = steady_clock::now() >= giveUp;
        }
        rest(times.portRetry);
        std::lock_guard lock(mutex);
        if (handled < forgotten) return false;
    }
    std::lock_guard lock(mutex);
    broken = false;
    return true;
}

bool Outbox::tryPort(Bytes message) {
    std::lock_guard lock(portMutex);
    return port && port(message);
}

void Outbox::rest(milliseconds time) {
    std::unique_lock lock(mutex);
    changed.wait_for(lock, time, [this] { return stopping; });
}
