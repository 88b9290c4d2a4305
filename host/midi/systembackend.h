#pragma once

#include "host/midi/jackwatch.h"
#include "host/midi/midibackend.h"
#include "host/midi/portplace.h"
#include "host/midi/sysexassembler.h"

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

class RtMidiIn;
class SystemOutput;

// The machine's MIDI ports, of ALSA and of a running JACK server.
class SystemBackend : public MidiBackend {
public:
    // RtMidi doesn't tell when ports come and go, so they are looked up again and again: so often that a
    // loose plug isn't back before that is seen. To search for a server takes longer. Without a port in use,
    // the computer may rest.
    explicit SystemBackend(std::chrono::milliseconds lookEvery = std::chrono::milliseconds(100),
                           std::chrono::milliseconds searchEvery = std::chrono::seconds(2));
    ~SystemBackend() override;

    bool start() override;
    QStringList ports(Direction direction) override;
    bool open(Direction direction, const QString& name) override;
    void close(Direction direction) override;
    bool send(const QByteArray& message) override;
    QString trouble() override;

private:
    struct System; // ALSA or JACK, while it is there

    void watch();
    bool refresh();
    std::vector<PortPlace> list(Direction direction) const;
    void release(Direction direction);
    void leaveJack();

    const std::chrono::milliseconds lookEvery, searchEvery;
    std::chrono::steady_clock::time_point searchAt;
    SysExAssembler assembler;
    std::mutex mutex; // guards the fields below, and RtMidi's look-ups
    std::condition_variable changed;
    JackWatch jack;
    bool jackIsLost = false;
    std::vector<std::unique_ptr<System>> systems;
    std::vector<PortPlace> known[2];
    int apiOf[2] = {}; // of the open ports
    std::unique_ptr<RtMidiIn> input;
    bool ending = false;
    std::mutex sending; // guards the output; taken after the other
    std::unique_ptr<SystemOutput> output;
    std::thread thread;
};
