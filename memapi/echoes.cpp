#include "memapi/echoes.h"

#include <algorithm>

namespace {

constexpr std::chrono::seconds kLongest{30}; // that one is under way, over a MIDI cable behind long records

Echoes::Bytes withoutStart(Echoes::Bytes message) {
    return !message.empty() && message.front() == 0xF0 ? message.subspan(1) : message;
}

bool asks(Echoes::Bytes message) { return message.size() > 1 && message[1] & 0x20; }

} // namespace

void Echoes::sending(Bytes message) {
    const Bytes sent = withoutStart(message);
    const std::lock_guard lock(mutex);
    const auto now = Clock::now();
    while (!own.empty() && own.front().at + kLongest < now) {
        areProven &= !asks(own.front().message); // it would have come back
        own.pop_front();
    }
    own.push_back({{sent.begin(), sent.end()}, now});
}

void Echoes::notSent() {
    const std::lock_guard lock(mutex);
    if (!own.empty()) own.pop_back();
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
    const auto question = std::ranges::find_if(own, isHeard);
    if (question == own.end()) return false;
    areProven = true;
    own.erase(own.begin(), question + 1);
    return true;
}
