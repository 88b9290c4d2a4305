#pragma once

#include <atomic>
#include <functional>

struct _jack_client;

// Knows whether a JACK server runs. RtMidi can't tell: its ports go on as if nothing had happened when the
// server ends.
//
// After that end every client of this process must be closed before the next one is opened, or the JACK
// library crashes. So: close the ports, then call leave(), then look for the server again.
class JackWatch {
public:
    // Called on a thread of JACK's.
    explicit JackWatch(std::function<void()> onEnd);
    ~JackWatch() { leave(); }
    JackWatch(const JackWatch&) = delete;
    JackWatch& operator=(const JackWatch&) = delete;

    bool serverEnded() const { return ended; }
    void leave();
    // Looks for a server when there was none.
    bool running();

private:
    std::function<void()> onEnd;
    _jack_client* client = nullptr;
    std::atomic<bool> ended = false;
};
