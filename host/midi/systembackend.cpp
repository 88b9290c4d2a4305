#include "host/midi/systembackend.h"

#include "host/midi/names.h"
#include "host/midi/systemoutput.h"

#include <rtmidi/RtMidi.h>

#include <QFile>

#include <algorithm>

namespace {

constexpr char AlsaSequencer[] = "/dev/snd/seq";

std::string nameOfPort(MidiBackend::Direction direction) {
    return direction == MidiBackend::Input ? "From console" : "To console";
}

template <class Port> std::unique_ptr<Port> makePort(RtMidi::Api api) {
    try {
        return std::make_unique<Port>(api, kOwnClient);
    } catch (const RtMidiError&) {
        return nullptr;
    }
}

} // namespace

struct SystemBackend::System {
    explicit System(RtMidi::Api api)
        : api(api)
        , inputs(makePort<RtMidiIn>(api))
        , outputs(makePort<RtMidiOut>(api)) {}

    RtMidi* of(Direction direction) const {
        return direction == Input ? static_cast<RtMidi*>(inputs.get()) : outputs.get();
    }

    RtMidi::Api api;
    // Only for looking up names.
    std::unique_ptr<RtMidiIn> inputs;
    std::unique_ptr<RtMidiOut> outputs;
};

SystemBackend::SystemBackend(std::chrono::milliseconds lookEvery, std::chrono::milliseconds searchEvery)
    : lookEvery(lookEvery)
    , searchEvery(searchEvery)
    , assembler([this](const QByteArray& message) { onMessage(message); })
    , jack([this] { changed.notify_all(); }) {
    refresh();
}

bool SystemBackend::start() {
    thread = std::thread([this] { watch(); });
    return true;
}

SystemBackend::~SystemBackend() {
    {
        const std::lock_guard lock(mutex);
        ending = true;
    }
    changed.notify_all();
    if (thread.joinable()) thread.join();
    close(Input);
    close(Output);
}

void SystemBackend::watch() {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::seconds restless{10}; // after a port has gone
    constexpr std::chrono::milliseconds atRest{1000};
    std::unique_lock lock(mutex);
    auto lastInUse = Clock::now();
    while (true) {
        if (input || output) lastInUse = Clock::now();
        const bool rests = Clock::now() - lastInUse > restless;
        changed.wait_for(lock, rests ? std::max(lookEvery, atRest) : lookEvery,
                         [this] { return ending || jack.serverEnded(); });
        if (ending) return;
        if (!refresh()) continue;
        lock.unlock();
        onPortsChanged();
        lock.lock();
    }
}

// True when the ports are no longer the same.
bool SystemBackend::refresh() {
    if (jack.serverEnded()) leaveJack();
    const auto keep = [this](RtMidi::Api api, bool there) {
        const auto found = std::ranges::find(systems, api, [](const auto& s) { return s->api; });
        if (there && found == systems.end()) systems.push_back(std::make_unique<System>(api));
        if (!there && found != systems.end()) systems.erase(found);
    };
    const auto now = std::chrono::steady_clock::now();
    const bool search = now >= searchAt;
    if (search) searchAt = now + searchEvery;
    keep(RtMidi::LINUX_ALSA, QFile::exists(AlsaSequencer));
    keep(RtMidi::UNIX_JACK, !jackIsLost && jack.running(search));

    bool different = false;
    for (const Direction direction : {Input, Output}) {
        auto there = list(direction);
        different = different || !std::ranges::equal(there, known[direction], {}, &PortPlace::address,
                                                     &PortPlace::address);
        known[direction] = std::move(there);
    }
    return different;
}

std::vector<PortPlace> SystemBackend::list(Direction direction) const {
    std::vector<PortPlace> places;
    for (const auto& system : systems) {
        RtMidi* ports = system->of(direction);
        for (unsigned i = 0; ports && i < ports->getPortCount(); ++i) {
            const QString address = QString::fromStdString(ports->getPortName(i));
            if (!address.isEmpty() && !address.startsWith(kOwnClient))
                places.push_back({{}, address, system->api, i});
        }
    }
    return named(std::move(places), known[direction]);
}

QStringList SystemBackend::ports(Direction direction) {
    const std::lock_guard lock(mutex);
    QStringList names;
    for (const PortPlace& place : known[direction]) names.append(place.name);
    return names;
}

void SystemBackend::leaveJack() {
    std::erase_if(systems, [](const auto& s) { return s->api == RtMidi::UNIX_JACK; });
    for (const Direction direction : {Input, Output})
        if (apiOf[direction] == RtMidi::UNIX_JACK) release(direction);
    // With a client that can't be closed there is no way back to JACK.
    if (!jackIsLost) jack.leave();
}

bool SystemBackend::open(Direction direction, const QString& name) {
    const std::lock_guard lock(mutex);
    release(direction);
    if (jack.serverEnded()) return false;
    const auto places = list(direction); // not kept, or nobody would hear of what has changed
    const auto place = std::ranges::find(places, name, &PortPlace::name);
    if (place == places.end()) return false;
    const auto api = RtMidi::Api(place->api);
    try {
        if (direction == Input) {
            auto port = std::make_unique<RtMidiIn>(api, kOwnClient);
            port->ignoreTypes(false, true, true);
            assembler.reset();
            port->setCallback(
                [](double, std::vector<unsigned char>* bytes, void* self) {
                    static_cast<SystemBackend*>(self)->assembler.feed(
                        {reinterpret_cast<const char*>(bytes->data()), qsizetype(bytes->size())});
                },
                this);
            port->openPort(place->number, nameOfPort(direction));
            input = std::move(port);
        } else {
            auto port = std::make_unique<RtMidiOut>(api, kOwnClient);
            port->openPort(place->number, nameOfPort(direction));
            const std::lock_guard nobodySends(sending);
            output = std::make_unique<SystemOutput>(std::move(port));
        }
    } catch (const RtMidiError&) {
        return false;
    }
    apiOf[direction] = api;
    return true;
}

void SystemBackend::close(Direction direction) {
    const std::lock_guard lock(mutex);
    release(direction);
}

void SystemBackend::release(Direction direction) {
    if (direction == Input) {
        if (input) input->closePort();
        input.reset();
        return;
    }
    const std::lock_guard nobodySends(sending);
    if (output && output->stuck() && apiOf[Output] == RtMidi::UNIX_JACK) jackIsLost = true;
    output.reset();
}

bool SystemBackend::send(const QByteArray& message) {
    const std::lock_guard lock(sending);
    return output && !jack.serverEnded() && output->send(message);
}

QString SystemBackend::trouble() {
    const std::lock_guard lock(mutex);
    if (!systems.empty()) return {};
    return jack.silent() ? "JACK doesn't answer. Restart the machine to use its MIDI ports."
                         : "This machine offers no MIDI ports: it has neither ALSA nor a JACK server running";
}
