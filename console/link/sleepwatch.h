#pragma once

#include <QEvent>
#include <QObject>

#include <atomic>
#include <chrono>

class CorvanIMemAPI;

// Notices that this computer has slept, before the next input or message is handled. All clocks stood still,
// so no timer tells; and what the console has said meanwhile is lost, as in any break of the link.
class SleepWatch : public QObject {
public:
    explicit SleepWatch(CorvanIMemAPI& api);
    void look(); // any thread
    // Any event will do: the first one after a sleep tells of it.
    bool eventFilter(QObject*, QEvent*) override { return look(), false; }

private:
    bool hasSlept() const;

    CorvanIMemAPI& api;
    std::atomic<std::chrono::nanoseconds> known; // how long it had slept by then
};
