#include "editorhost/midi/eventbuffer.h"

#include <algorithm>

MPEventBuffer::MPEventBuffer(std::size_t capacity)
    : ring(std::max<std::size_t>(capacity, 16)) {}

bool MPEventBuffer::push(HostEvent event) {
    {
        const std::lock_guard lock(guard);
        if (used == ring.size()) return false;
        ring[(head + used) % ring.size()] = std::move(event);
        ++used;
    }
    filled.notify_one();
    return true;
}

std::size_t MPEventBuffer::pop(std::span<HostEvent> out, std::stop_token stop) {
    std::unique_lock lock(guard);
    filled.wait(lock, stop, [this] { return used > 0; });
    if (stop.stop_requested()) return 0;
    const std::size_t taken = std::min(used, out.size());
    for (std::size_t i = 0; i < taken; ++i) {
        out[i] = std::exchange(ring[head], {});
        head = (head + 1) % ring.size();
    }
    used -= taken;
    return taken;
}

void MPEventBuffer::clear() {
    const std::lock_guard lock(guard);
    std::fill(ring.begin(), ring.end(), HostEvent());
    head = used = 0;
}

std::size_t MPEventBuffer::count() const {
    const std::lock_guard lock(guard);
    return used;
}
