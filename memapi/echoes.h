#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <mutex>
#include <span>
#include <vector>

// Some consoles send back whatever they hear, which looks like the doing of their user.
//
// Consoles never ask. So a question that comes back proves an echo: from then on, each message that is the
// same as the next own one that is still to come back, is just that. An echo that got lost is noticed at the
// next question.
class Echoes {
public:
    using Bytes = std::span<const std::uint8_t>;

    // ---- Any thread

    void sending(Bytes message);
    void notSent(Bytes message); // after all
    // Whether this is an echo. With its first byte or without.
    bool take(Bytes message);

private:
    using Clock = std::chrono::steady_clock;
    struct Own {
        std::vector<std::uint8_t> message;
        Clock::time_point at;
    };

    std::mutex mutex; // a leaf
    std::deque<Own> own;
    bool areProven = false;
};
