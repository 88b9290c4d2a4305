#pragma once

#include "host/midi/midibackend.h"
#include "host/midi/portplace.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

// The machine's MIDI ports, of ALSA and of a running JACK server.
//
// Their libraries may hang or crash when a server dies. So each of the two has a process that makes all calls
// (host/midi/process/). Nobody here waits for it, but for send(), which does so for a moment; and one that
// ends is replaced.
class SystemBackend : public MidiBackend {
public:
    // Ports are looked up so often that a loose plug isn't back before that is seen. To search for a server
    // takes longer. Without a port in use, the computer may rest.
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
    struct System;

    void watch();
    void startProcess(System& system);
    void hear(System& system);
    void endProcess(System& system);
    void publish();
    void connect(Direction direction, const PortPlace* place);

    const std::chrono::milliseconds lookEvery, searchEvery;
    const QByteArray program;
    std::mutex mutex; // guards the fields below; never held for longer than a moment
    std::condition_variable changed;
    std::vector<System> systems;
    std::vector<PortPlace> known[2];
    System* used[2] = {}; // for the open ports
    char inputNumber = 0; // counts up whenever another input is opened
    bool started = false;
    const int wake; // a descriptor that ends the thread's wait
    std::thread thread;
};
