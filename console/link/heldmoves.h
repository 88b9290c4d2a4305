#pragma once

#include <chrono>
#include <vector>

// The moves of a hand on a value while nobody here knows where that is. Once the console has told, they are
// done from there on. Moves that are too old by then would come as a leap, and don't count any more. The time
// is passed in.
class HeldMoves {
public:
    using Time = std::chrono::steady_clock::time_point;
    struct Move {
        enum Kind {
            Typed,   // or chosen, or brought to the mouse: it doesn't matter where the value was
            Stepped, // by so many values, with the wheel or a key
            Dragged  // along the scale of a fader, where a pixel is more or less than a value
        } kind;
        int from, to; // as it is shown

        int doneFrom(int value) const;
    };

    void add(const Move& move, Time now) { moves.push_back({move, now}); }
    // Forgets what was done before this time. Returns whether there was anything.
    bool forgetBefore(Time time);
    bool empty() const { return moves.empty(); }
    // Where the moves lead from this value, within these limits.
    int doneFrom(int value, int lowest, int highest) const;

private:
    struct Timed {
        Move move;
        Time at;
    };
    std::vector<Timed> moves;
};
