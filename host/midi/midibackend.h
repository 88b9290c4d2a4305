#pragma once

#include <QByteArray>
#include <QStringList>

#include <functional>

// A way to the outside: the machine's MIDI system, or a socket. One input and one output are open at a time.
class MidiBackend {
public:
    enum Direction { Input = 0, Output = 1 };

    virtual ~MidiBackend() = default;

    // Called once, with onMessage and onPortsChanged set. False, with the reason in trouble(), when it can't
    // work.
    virtual bool start() = 0;

    // Names are distinct within a direction and stay the same over restarts.
    virtual QStringList ports(Direction direction) = 0;
    // Takes the place of the port that was open.
    virtual bool open(Direction direction, const QString& name) = 0;
    virtual void close(Direction direction) = 0;
    // Sends one whole message, F0 to F7. Called by several threads; may block while the port is busy, and
    // returns false when the message could not be handed over.
    virtual bool send(const QByteArray& message) = 0;
    // Whether the back end leads to one console only, so that there is no port to choose.
    virtual bool isOneConsole() const { return false; }
    // Why there are no ports, for the user; empty while all is well.
    virtual QString trouble() = 0;

    // The back end calls these two on threads of its own.
    std::function<void(const QByteArray& message)> onMessage;
    std::function<void()> onPortsChanged;
};
