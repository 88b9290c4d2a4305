#pragma once

#include <QByteArray>

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <random>
#include <thread>

// One direction of a MIDI cable, which may be as slow and as bad as real ones. By default each message is
// handed on at once.
class Cable {
public:
    using Clock = std::chrono::steady_clock;
    struct Nature {
        double secondsPerByte = 0; // whoever sends waits so long
        std::chrono::milliseconds delay{0};
        double faults = 0; // the part of all messages that is lost, late or doubled
    };

    explicit Cable(std::function<void(const QByteArray&)> deliver)
        : deliver(std::move(deliver))
        , thread([this](std::stop_token stop) { run(stop); }) {}

    void become(const Nature& newNature) {
        const std::lock_guard lock(mutex);
        nature = newNature;
    }
    // Loses everything for so long.
    void cut(std::chrono::milliseconds time) {
        const std::lock_guard lock(mutex);
        cutUntil = Clock::now() + time;
    }
    // Loses everything from now on, also what is under way.
    void pullOut() {
        const std::lock_guard lock(mutex);
        cutUntil = Clock::time_point::max();
        underWay.clear();
    }
    // Nothing comes out for so long, and then all of it at once.
    void stall(std::chrono::milliseconds time) {
        const std::lock_guard lock(mutex);
        stalledUntil = Clock::now() + time;
    }
    // This part of all messages loses some bytes in its middle.
    void garble(double part) {
        const std::lock_guard lock(mutex);
        garbled = part;
    }
    bool idle() const {
        const std::lock_guard lock(mutex);
        return underWay.empty() && !delivering;
    }
    // How many messages were lost, late or doubled so far.
    int spoiled() const {
        const std::lock_guard lock(mutex);
        return mishaps;
    }

    void carry(QByteArray message) {
        std::unique_lock lock(mutex);
        if (garbled > 0 && message.size() > 6 && std::uniform_real_distribution<>()(random) < garbled) {
            const int first = 1 + int(random() % unsigned(message.size() - 2));
            message.remove(first, std::min<int>(1 + int(random() % 4), int(message.size()) - 1 - first));
            ++mishaps;
        }
        if (nature.secondsPerByte > 0) {
            const std::chrono::duration<double> time(nature.secondsPerByte * double(message.size()));
            lock.unlock();
            std::this_thread::sleep_for(time);
            lock.lock();
        }
        if (Clock::now() < cutUntil) {
            ++mishaps;
            return;
        }
        const auto due = std::max(Clock::now() + nature.delay, stalledUntil);
        const bool direct = Clock::now() >= stalledUntil && nature.delay.count() == 0 && nature.faults == 0 &&
                            underWay.empty() && !delivering;
        if (direct) {
            lock.unlock();
            return deliver(message);
        }
        const bool spoils = std::uniform_real_distribution<>()(random) < nature.faults;
        mishaps += spoils;
        switch (spoils ? random() % 3 : 3) {
        case 0:
            return; // lost
        case 1:
            underWay.insert(underWay.end() - !underWay.empty(),
                            {due, message}); // before the one that it follows
            break;
        case 2:
            underWay.push_back({due, message});
            [[fallthrough]];
        default:
            underWay.push_back({due, message});
        }
        changed.notify_all();
    }

private:
    void run(std::stop_token stop) {
        std::unique_lock lock(mutex);
        while (changed.wait(lock, stop, [this] { return !underWay.empty(); }) && !stop.stop_requested()) {
            const auto next = std::move(underWay.front());
            underWay.pop_front();
            delivering = true;
            lock.unlock();
            std::this_thread::sleep_until(next.first);
            deliver(next.second);
            lock.lock();
            delivering = false;
        }
    }

    const std::function<void(const QByteArray&)> deliver;
    mutable std::mutex mutex;
    std::condition_variable_any changed;
    std::deque<std::pair<Clock::time_point, QByteArray>> underWay;
    bool delivering = false;
    int mishaps = 0;
    Nature nature;
    Clock::time_point cutUntil, stalledUntil;
    double garbled = 0;
    std::mt19937 random{7};
    std::jthread thread;
};
