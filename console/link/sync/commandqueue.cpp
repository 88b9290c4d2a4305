#include "console/link/sync/commandqueue.h"

#include "console/link/times.h"

CommandQueue::CommandQueue(Outbox& outbox, RequestBroker& broker, Failed failed)
    : outbox(outbox)
    , broker(broker)
    , failed(std::move(failed)) {}

CommandQueue::~CommandQueue() {
    if (!thread.joinable()) return;
    thread.request_stop();
    thread.join();
}

void CommandQueue::post(Command command) {
    const Outbox::Bytes message(command.message.constData(), std::size_t(command.message.size()));
    auto place = std::make_unique<Outbox::Held>(outbox, message);
    {
        std::lock_guard lock(mutex);
        waiting.push_back({std::move(command), std::move(place)});
        if (!thread.joinable()) thread = std::jthread([this](std::stop_token stop) { run(stop); });
    }
    changed.notify_all();
}

void CommandQueue::run(std::stop_token stop) {
    std::unique_lock lock(mutex);
    while (changed.wait(lock, stop, [this] { return !waiting.empty(); }) && !stop.stop_requested()) {
        const Waiting next = std::move(waiting.front());
        waiting.pop_front();
        lock.unlock();
        send(next, stop);
        lock.lock();
    }
}

void CommandQueue::send(const Waiting& next, std::stop_token stop) {
    const Command& command = next.command;
    PendingAnswer answer(broker, [&](const ConsoleAnswer& message) {
        const auto result = readAnswer(command.answer, command.blockName, command.index, message.bytes);
        return result ? Verdict::done(*result) : Verdict::notMine();
    });
    const bool sent = next.place->send(stop);
    const Result result = sent ? answer.wait(linkTimes.libraryCommand, stop) : kTimedOut;
    if (result != S_OK && !stop.stop_requested()) failed(command.failure, result);
}
