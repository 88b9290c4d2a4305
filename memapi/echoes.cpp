#include "memapi/echoes.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::uint8_t kStart = 0xF0;        // of all that is for the console
constexpr std::chrono::seconds kLongest{30}; // that one is under way, over a MIDI cable behind long records

Echoes::Bytes withoutStart(Echoes::Bytes message) {
    return !message.empty() && message.front() == kStart ? message.subspan(1) : message;
}

bool asks(Echoes::Bytes message) { return message.size() > 1 && message[1] & 0x20; }

} // namespace

void Echoes::sending(Bytes message) {
    if (message.empty() || message.front() != kStart) return;
    const Bytes sent = withoutStart(message);
    const std::lock_guard lock(mutex);
    const auto now = Clock::now();
    while (!own.empty() && own.front().at + kLongest < now) {
        areProven &= !asks(own.front().message); // it would have come back
        own.pop_front();
    }
    own.push_back({{sent.begin(), sent.end()}, now});
}

void Echoes::notSent(Bytes message) {
    const std::lock_guard lock(mutex);
    if (!own.empty() && std::ranges::equal(own.back().message, withoutStart(message))) own.pop_back();
}

bool Echoes::take(Bytes message) {
    const Bytes heard = withoutStart(message);
    const std::lock_guard lock(mutex);
    const auto isHeard = [&](const Own& each) { return std::ranges::equal(each.message, heard); };
    if (!asks(heard)) {
        if (!areProven || own.empty() || !isHeard(own.front())) return false;
        own.pop_front();
        return true;
    }
    // No question came back before the first one. So this is the echo of the last that was asked, even if
    // earlier ones were the same.
    const auto first = std::ranges::find_if(own, isHeard);
    if (first == own.end()) return false;
    const auto last = std::find_if(own.rbegin(), own.rend(), isHeard).base();
    own.erase(own.begin(), std::exchange(areProven, true) ? first + 1 : last);
    return true;
}
