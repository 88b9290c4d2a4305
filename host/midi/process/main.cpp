// The process in which the editor calls one of the machine's MIDI systems: talvo2_midi ALSA|JACK LOOK SEARCH,
// with a socket to the editor as its standard input, and how often to look for ports and for the system in
// milliseconds.
//
// When a JACK server has died, a call into its library may crash or never return, and a thread that the
// library cancels leaves locked what it had locked, be it the heap. So this process ends with the server, or
// when a call hangs, and the editor starts another.

#include "host/midi/process/words.h"

#include <jack/jack.h>
#include <jack/session.h>
#include <rtmidi/RtMidi.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Milliseconds = std::chrono::milliseconds;

namespace {

// By this name other programs see the editor among the MIDI ports.
constexpr char OwnClient[] = "TALVO V2";
// Seconds. A JACK server is busy for half a minute with programs that were killed.
constexpr unsigned HangsAfter = 60;

// A JACK port takes about 32 KB in one period, and what is more is lost without a word. So the next message
// waits until the ones before it have surely gone: 5 ms for 4 KB.
constexpr auto TimePerByte = 1200ns;
constexpr auto BurstWithoutPause = 1ms;
// JACK may still read the buffer of a port that has just been closed.
constexpr auto RestBeforeDeletion = 50ms;

void tell(PortWord word, std::string_view rest = {}) {
    std::string packet(1, char(word));
    packet += rest;
    ::send(STDIN_FILENO, packet.data(), packet.size(), MSG_NOSIGNAL);
}

// Waits for the editor's next packet, which is empty when none comes in time. False when the editor has gone.
bool hear(Milliseconds atMost, std::string_view* packet) {
    static char bytes[kLongestPacket];
    *packet = {};
    pollfd editor{STDIN_FILENO, POLLIN, 0};
    const int ready = ::poll(&editor, 1, int(atMost.count()));
    ::alarm(HangsAfter); // until the next one is waited for
    if (ready <= 0) return true;
    const ssize_t size = ::recv(STDIN_FILENO, bytes, sizeof bytes, 0);
    if (size > 0) *packet = {bytes, std::size_t(size)};
    return size > 0;
}

using JackClient = std::unique_ptr<jack_client_t, int (*)(jack_client_t*)>;

// Null when no server runs. RtMidi can't tell: its ports go on as if nothing had happened when the server
// ends.
JackClient watchJack() {
    JackClient watch(jack_client_open(OwnClient, JackNoStartServer, nullptr), jack_client_close);
    if (!watch) return watch;
    jack_on_shutdown(
        watch.get(), [](void*) { ::_exit(0); }, nullptr);
    jack_activate(watch.get());
    return watch;
}

// Its device may be there without the system behind it, or without the right to use it.
bool hasAlsa() {
    try {
        const RtMidiIn any(RtMidi::LINUX_ALSA, OwnClient);
        return true;
    } catch (const RtMidiError&) {
        return false;
    }
}

bool answers(jack_client_t* watch) {
    char* const id = jack_get_uuid_for_client_name(watch, jack_get_client_name(watch));
    jack_free(id);
    return id;
}

class Ports {
public:
    explicit Ports(RtMidi::Api api)
        : api(api) {
        renewInput();
        renewOutput();
    }

    ~Ports() {
        close(input);
        close(output);
    }

    // A JACK server that has stood still may have dropped a program, which hears nothing of that. So each
    // opening begins anew.
    void renewInput() {
        close(input);
        input = std::make_unique<RtMidiIn>(api, OwnClient);
        input->ignoreTypes(false, true, true);
        input->setCallback(
            [](double, std::vector<unsigned char>* bytes, void* self) {
                std::string received(1, static_cast<Ports*>(self)->number);
                received.append(bytes->begin(), bytes->end());
                tell(PortWord::Received, received);
            },
            this);
    }

    void renewOutput() {
        close(output);
        output = std::make_unique<RtMidiOut>(api, OwnClient);
    }

    bool inUse() const { return input->isPortOpen() || output->isPortOpen(); }

    // Tells which ports are there, and opens a wanted one that has come.
    void look() {
        const std::string names =
            look(*input, "From console", wantedInput, '<') + look(*output, "To console", wantedOutput, '>');
        if (names != std::exchange(told, names) || !hasTold) tell(PortWord::Ports, names);
        hasTold = true;
    }

    void heed(std::string_view packet) {
        const std::string_view rest = packet.substr(1);
        switch (PortWord(packet[0])) {
        case PortWord::OpenInput:
            renewInput();
            number = rest[0];
            wantedInput = rest.substr(1);
            return look();
        case PortWord::OpenOutput:
            renewOutput();
            wantedOutput = rest;
            return look();
        case PortWord::Send:
            send(rest);
            return tell(PortWord::Taken);
        default:
            return;
        }
    }

private:
    template <class Port> static void close(std::unique_ptr<Port>& port) {
        if (!port) return;
        if (port->isPortOpen()) port->closePort();
        std::this_thread::sleep_for(RestBeforeDeletion);
        port.reset();
    }

    static std::string look(RtMidi& port, const char* ownName, const std::string& wanted, char direction) {
        std::string names;
        for (unsigned i = 0, count = port.getPortCount(); i < count; ++i) {
            const std::string name = port.getPortName(i);
            if (name.empty() || name.starts_with(OwnClient)) continue;
            names += direction + name + '\0';
            if (name != wanted || port.isPortOpen()) continue;
            try {
                port.openPort(i, ownName);
            } catch (const RtMidiError&) { // perhaps the next time
            }
        }
        return names;
    }

    void send(std::string_view message) {
        if (!output->isPortOpen()) return;
        if (lineIsFree > Clock::now() + BurstWithoutPause) std::this_thread::sleep_until(lineIsFree);
        try {
            output->sendMessage(reinterpret_cast<const unsigned char*>(message.data()), message.size());
        } catch (const RtMidiError&) { // lost, as on a cable
        }
        lineIsFree = std::max(lineIsFree, Clock::now()) + message.size() * TimePerByte;
    }

    const RtMidi::Api api;
    std::unique_ptr<RtMidiIn> input;
    std::unique_ptr<RtMidiOut> output;
    std::atomic<char> number = 0;
    std::string wantedInput, wantedOutput, told;
    bool hasTold = false;
    Clock::time_point lineIsFree;
};

} // namespace

int main(int argc, char** argv) {
    if (argc != 4) return 2;
    const bool isJack = std::string_view(argv[1]) == "JACK";
    const Milliseconds lookEvery(std::atoi(argv[2])), searchEvery(std::atoi(argv[3]));
    ::alarm(HangsAfter);
    std::string_view packet;
    JackClient watch(nullptr, jack_client_close);
    while (isJack ? !(watch = watchJack()) : !hasAlsa()) {
        tell(PortWord::Absent);
        if (!hear(searchEvery, &packet)) return 0;
    }

    constexpr auto restless = 10s; // after a port has gone
    constexpr Milliseconds atRest = 1s;
    Ports ports(isJack ? RtMidi::UNIX_JACK : RtMidi::LINUX_ALSA);
    // A server that ends while clients are opened isn't told of.
    if (watch && !answers(watch.get())) ::_exit(0);
    auto lookAt = Clock::now(), lastInUse = lookAt;
    while (true) {
        const auto now = Clock::now();
        if (ports.inUse()) lastInUse = now;
        if (now >= lookAt) {
            ports.look();
            lookAt = now + (now - lastInUse > restless ? std::max(lookEvery, atRest) : lookEvery);
        }
        if (!hear(std::chrono::ceil<Milliseconds>(lookAt - now), &packet)) return 0;
        if (!packet.empty()) ports.heed(packet);
    }
}
