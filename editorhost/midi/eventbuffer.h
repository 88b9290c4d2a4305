#pragma once

#include "platform/host.h"

#include <condition_variable>
#include <mutex>
#include <span>
#include <stop_token>
#include <vector>

// A ring of the host's events on their way to the thread that delivers them. Whoever puts one in never waits.
class MPEventBuffer {
public:
    explicit MPEventBuffer(std::size_t capacity);

    // False when the ring is full; the event is lost.
    bool push(HostEvent event);
    // Waits for events and takes as many as there are and fit. 0 once a stop was requested.
    std::size_t pop(std::span<HostEvent> out, std::stop_token stop);
    void clear();
    std::size_t count() const;

private:
    mutable std::mutex guard;
    std::condition_variable_any filled;
    std::vector<HostEvent> ring;
    std::size_t head = 0;
    std::size_t used = 0;
};
