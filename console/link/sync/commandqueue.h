#pragma once

#include "console/link/protocol/answers.h"
#include "memapi/requestbroker.h"

#include <QString>

#include <deque>
#include <memory>

// Sends the commands that the console answers, each once the one before has been answered.
//
// A command has its place among all other messages from the moment it is posted, so a fader that moves after a
// scene was stored moves after it on the console as well. Nobody but the queue's own thread waits.
class CommandQueue {
public:
    struct Command {
        SysExMessage message;
        AnswerLayout answer;
        std::string_view blockName;
        int index = 0;
        QString failure; // what to tell the user when the console refuses
    };
    // Told of a refusal or of a missing answer, on the queue's thread.
    using Failed = std::function<void(const QString& what, Result result)>;

    CommandQueue(Outbox& outbox, RequestBroker& broker, Failed failed);
    ~CommandQueue(); // not under the API lock
    CommandQueue(const CommandQueue&) = delete;
    CommandQueue& operator=(const CommandQueue&) = delete;

    void post(Command command);

private:
    struct Waiting {
        Command command;
        std::unique_ptr<Outbox::Held> place;
    };

    void run(std::stop_token stop);
    void send(const Waiting& next, std::stop_token stop);

    Outbox& outbox;
    RequestBroker& broker;
    const Failed failed;
    std::mutex mutex;
    std::condition_variable_any changed;
    std::deque<Waiting> waiting;
    std::jthread thread;
};
