#pragma once

#include <QByteArray>
#include <QByteArrayView>

#include <functional>

// Joins what a port delivers, in pieces of any size, to whole System Exclusive messages. Everything else is
// left out: other messages, real-time bytes in the middle of a message, and messages that were never
// finished.
class SysExAssembler {
public:
    static constexpr qsizetype LongestMessage = 64 * 1024;

    using Deliver = std::function<void(const QByteArray& message)>;
    explicit SysExAssembler(Deliver deliver)
        : deliver(std::move(deliver)) {}

    void feed(QByteArrayView bytes);
    void reset() { message.clear(); }

private:
    Deliver deliver;
    QByteArray message; // empty between messages
};
