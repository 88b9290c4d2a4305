#pragma once

#include <chrono>
#include <ctime>

// How long this computer has slept since it was started. All other clocks stand still meanwhile.
inline std::chrono::nanoseconds timeAsleep() {
    const auto read = [](clockid_t clock) {
        timespec now{};
        clock_gettime(clock, &now);
        return std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec);
    };
    const auto withSleep = read(CLOCK_BOOTTIME); // first, or a delay in between would look like a sleep
    return withSleep - read(CLOCK_MONOTONIC);
}

// How long a memory and its link wait for what. Tests may be in a hurry.
struct LinkTimes {
    std::chrono::milliseconds consoleSilence{5000}; // between looks; it is gone after two without a sign
    std::chrono::milliseconds modelRetry{500};      // while a dialog keeps the windows from being rebuilt
    std::chrono::milliseconds meterRenewal{8000};   // the console stops sending levels some time after this
    std::chrono::milliseconds meterDisplay{100};
    std::chrono::milliseconds meterPoint{200}; // gathers several changes of the meter points

    // Between what was done and the question whether both sides hold the same.
    std::chrono::milliseconds handsRest{300};
    std::chrono::milliseconds question{2000};  // until its answer
    std::chrono::milliseconds heldTurn{500};   // that a hand may wait to see what it has done
    std::chrono::milliseconds pulse{250};      // between comparisons when nothing is open
    std::chrono::seconds longestRest{240};     // that a long record waits for hands to rest
    std::chrono::microseconds fadeUnit{10000}; // one step of the console's fade times
    std::chrono::milliseconds recall{2000};    // that the console may take before it has done one
    std::chrono::milliseconds recallLook{30};  // between questions whether it has
    std::chrono::seconds notice{60};           // that a change which didn't get there is told

    // Until the console has answered.
    std::chrono::milliseconds consoleInformation{300};
    std::chrono::milliseconds parameter{10000};
    std::chrono::milliseconds libraryCommand{10000};
    std::chrono::milliseconds packetTaken{30000};
    std::chrono::milliseconds wholeBlock{15000};
    std::chrono::milliseconds nextPacket{4000}; // of a block that can as well be asked for again

    std::chrono::milliseconds selectiveReception{1500}; // gathers entries that are to follow
    std::chrono::milliseconds retryPause{10};

    // The port now and then refuses a message.
    std::chrono::milliseconds portRetry{50};
    std::chrono::milliseconds portBroken{5000};
    std::chrono::milliseconds farewell{250}; // for what still waits when the port is taken away

    std::chrono::nanoseconds (*asleep)() = timeAsleep;
};
