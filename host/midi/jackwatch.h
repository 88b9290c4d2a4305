#pragma once

#include <atomic>
#include <functional>
#include <future>

struct _jack_client;

// Knows whether a JACK server runs. RtMidi can't tell: its ports go on as if nothing had happened when the
// server ends.
//
// After that end every client of this process must be closed before the next one is opened, or the JACK
// library crashes. So: close the ports, then call leave(), then look for the server again.
//
// Programs that use JACK share a data base, and one that was killed at the wrong moment leaves it locked.
// Then a search for the server never ends, so it has a thread of its own.
class JackWatch {
public:
    // Called on a thread of JACK's.
    explicit JackWatch(std::function<void()> onEnd);
    ~JackWatch() { leave(); }
    JackWatch(const JackWatch&) = delete;
    JackWatch& operator=(const JackWatch&) = delete;

    bool serverEnded() const { return ended; }
    void leave();
    // May search for a server when there was none.
    bool running(bool maySearch);
    // The search for a server hangs.
    bool silent() const { return silence; }

private:
    std::function<void()> onEnd;
    std::future<_jack_client*> search;
    bool silence = false;
    _jack_client* client = nullptr;
    std::atomic<bool> ended = false;
};
