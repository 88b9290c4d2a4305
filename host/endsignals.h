#pragma once

#include <QSocketNotifier>

#include <functional>

// Turns the wish of the system or a terminal to end the program into an ordinary call in the event loop: with
// SIGTERM, SIGINT (Ctrl+C) or SIGHUP (the terminal is gone). Those that whoever has started the program wants
// ignored, as nohup does, stay so.
class EndSignals {
public:
    explicit EndSignals(std::function<void(int signal)> onSignal);
    ~EndSignals();
    EndSignals(const EndSignals&) = delete;
    EndSignals& operator=(const EndSignals&) = delete;

private:
    std::unique_ptr<QSocketNotifier> notifier;
};
