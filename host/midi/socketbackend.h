#pragma once

#include "host/midi/midibackend.h"
#include "host/midi/sysexassembler.h"

#include <condition_variable>
#include <mutex>
#include <thread>

// A console behind a Unix stream socket. Each way, a message is its length, 32 bits big-endian, and its
// bytes. When the other side goes away, its port does too; it comes back with the other side.
class SocketBackend : public MidiBackend {
public:
    explicit SocketBackend(QString path);
    ~SocketBackend() override;

    // False when nobody listens.
    bool start() override;
    QStringList ports(Direction direction) override;
    bool open(Direction direction, const QString& name) override;
    void close(Direction direction) override;
    bool send(const QByteArray& message) override;
    bool isOneConsole() const override { return true; }
    QString trouble() override;

private:
    int dial();
    void run();
    void readAll(int fd);

    const QString path;
    SysExAssembler assembler;
    std::mutex mutex; // guards the fields below
    std::condition_variable changed;
    int socket = -1;
    bool opened[2] = {};
    bool ending = false;
    QString lastError;
    std::mutex sending;
    std::thread thread;
};
