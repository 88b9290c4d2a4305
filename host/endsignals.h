#pragma once

#include <QSocketNotifier>

#include <functional>

// Turns the wish of the system or a terminal to end the program into an ordinary call in the event loop.
class EndSignals {
public:
    explicit EndSignals(std::function<void()> onEnd);
    ~EndSignals();
    EndSignals(const EndSignals&) = delete;
    EndSignals& operator=(const EndSignals&) = delete;

private:
    std::unique_ptr<QSocketNotifier> notifier;
};
