#include "host/midi/systemoutput.h"

#include <rtmidi/RtMidi.h>

#include <condition_variable>
#include <mutex>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

// A JACK port takes about 32 KB in one period, and what is more is lost without a word. So the next message
// waits until the ones before it have surely gone: 5 ms for 4 KB.
constexpr auto TimePerByte = 1200ns;
constexpr auto BurstWithoutPause = 1ms;
// A port that takes nothing for so long never will. A computer that has stood still for a while, as one short
// of memory does, has missed only one look.
constexpr auto LookEvery = 100ms;
constexpr int LooksAtMost = 20;
// JACK may still read the buffer of a port that has just been closed.
constexpr auto RestBeforeDeletion = 50ms;

} // namespace

struct SystemOutput::State {
    std::unique_ptr<RtMidiOut> port;
    std::mutex mutex;
    std::condition_variable changed;
    enum { Idle, Full, Sent, Failed } slot = Idle;
    QByteArray message;
    bool ending = false, stuck = false;
};

SystemOutput::SystemOutput(std::unique_ptr<RtMidiOut> port)
    : state(std::make_shared<State>()) {
    state->port = std::move(port);
    thread = std::thread([state = state] { run(state); });
}

SystemOutput::~SystemOutput() {
    std::unique_lock lock(state->mutex);
    state->ending = true;
    state->changed.notify_all();
    const bool stuck = state->stuck;
    lock.unlock();
    if (stuck)
        thread.detach();
    else
        thread.join();
}

bool SystemOutput::send(const QByteArray& message) {
    std::unique_lock lock(state->mutex);
    const auto slotIs = [this](auto... wanted) { return ((state->slot == wanted) || ...) || state->stuck; };
    state->changed.wait(lock, [&] { return slotIs(State::Idle); });
    if (state->stuck) return false;
    state->slot = State::Full;
    state->message = message;
    state->changed.notify_all();
    const auto isTaken = [&] { return slotIs(State::Sent, State::Failed); };
    int looks = 0;
    while (!state->changed.wait_for(lock, LookEvery, isTaken))
        if (++looks == LooksAtMost) state->stuck = true;
    const bool sent = state->slot == State::Sent;
    if (!state->stuck) state->slot = State::Idle;
    state->changed.notify_all();
    return sent;
}

bool SystemOutput::stuck() const {
    const std::lock_guard lock(state->mutex);
    return state->stuck;
}

void SystemOutput::run(const std::shared_ptr<State>& state) {
    auto lineIsFree = Clock::now();
    std::unique_lock lock(state->mutex);
    while (true) {
        state->changed.wait(lock, [&] { return state->ending || state->slot == State::Full; });
        if (state->ending) break;
        const QByteArray message = state->message;
        lock.unlock();
        if (lineIsFree > Clock::now() + BurstWithoutPause) std::this_thread::sleep_until(lineIsFree);
        bool sent = true;
        try {
            state->port->sendMessage(reinterpret_cast<const unsigned char*>(message.constData()),
                                     size_t(message.size()));
        } catch (const RtMidiError&) {
            sent = false;
        }
        lineIsFree = std::max(lineIsFree, Clock::now()) + message.size() * TimePerByte;
        lock.lock();
        state->slot = sent ? State::Sent : State::Failed;
        state->changed.notify_all();
    }
    state->port->closePort();
    std::this_thread::sleep_for(RestBeforeDeletion);
    state->port.reset();
}
