#pragma once

#include <QEvent>
#include <QObject>

#include <atomic>
#include <chrono>

class CorvanIMemAPI;

// Notices that this computer has slept, before anything comes of what its user does then, or of what the
// console says. All clocks stood still, so no timer tells, and what the console has said meanwhile is lost:
// it is a break of the link like any other.
class SleepWatch : public QObject {
public:
    explicit SleepWatch(CorvanIMemAPI& api);
    void look(); // any thread
    // Whatever it is: the first thing that happens after a sleep tells of it.
    bool eventFilter(QObject*, QEvent*) override { return look(), false; }

private:
    bool hasSlept() const;

    CorvanIMemAPI& api;
    std::atomic<std::chrono::nanoseconds> known; // how long it had slept by then
};
