#pragma once

#include <QByteArray>

#include <memory>
#include <thread>

class RtMidiOut;

// An open output port that sends on a thread of its own. RtMidi waits without end for a JACK server that has
// died; only this thread is lost then.
class SystemOutput {
public:
    explicit SystemOutput(std::unique_ptr<RtMidiOut> port);
    ~SystemOutput();

    // Returns when the message has been handed to the system.
    bool send(const QByteArray& message);
    // The port never took a message, and can't be closed any more.
    bool stuck() const;

private:
    struct State;
    static void run(const std::shared_ptr<State>& state);

    std::shared_ptr<State> state;
    std::thread thread;
};
