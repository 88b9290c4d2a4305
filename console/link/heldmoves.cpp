#include "console/link/heldmoves.h"

#include "memapi/faderlaw.h"

#include <algorithm>

int HeldMoves::Move::doneFrom(int value) const {
    constexpr int scale = 5046; // as finely as the fader's law is divided
    switch (kind) {
    case Typed:
        return to;
    case Stepped:
        return value + to - from;
    case Dragged:
        return faderValue(faderPosition(value, scale) + faderPosition(to, scale) - faderPosition(from, scale),
                          scale);
    }
    return value;
}

bool HeldMoves::forgetBefore(Time time) {
    return std::erase_if(moves, [time](const Timed& each) { return each.at < time; });
}

int HeldMoves::doneFrom(int value, int lowest, int highest) const {
    for (const Timed& each : moves) value = std::clamp(each.move.doneFrom(value), lowest, highest);
    return value;
}
