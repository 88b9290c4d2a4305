#pragma once

// What the editor and its process for a MIDI system tell each other, in packets. Each begins with one of
// these.
enum class PortWord : char {
    // To the process; a port without a name is closed.
    OpenInput,  // then the number of this act, and the name
    OpenOutput, // then the name
    Send,       // then a whole message; answered with Taken

    // From it:
    Absent,   // the machine hasn't the system, or no server of it
    Ports,    // then the names, each behind '<' (an input) or '>' and in front of a zero byte
    Taken,    // the next message may come
    Received, // then the number with which the input was opened, and what has come
};

inline constexpr int kLongestPacket = 66 * 1024;
