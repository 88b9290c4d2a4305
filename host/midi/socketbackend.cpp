#include "host/midi/socketbackend.h"

#include <QFile>
#include <QtEndian>

#include <cerrno>
#include <cstring>

#include <sys/socket.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr auto RetryEvery = 1s;
// A console that doesn't read for so long is gone.
constexpr timeval SendAtMost{2, 0};

bool writeAll(int fd, const QByteArray& data) {
    for (qsizetype at = 0; at < data.size();) {
        const ssize_t n = ::send(fd, data.constData() + at, size_t(data.size() - at), MSG_NOSIGNAL);
        if (n < 0 && errno == EINTR) continue;
        if (n <= 0) return false;
        at += n;
    }
    return true;
}

bool readExactly(int fd, char* data, size_t size) {
    return ::recv(fd, data, size, MSG_WAITALL) == ssize_t(size);
}

} // namespace

SocketBackend::SocketBackend(QString path)
    : path(std::move(path))
    , assembler([this](const QByteArray& message) {
        {
            const std::lock_guard lock(mutex);
            if (!opened[Input]) return;
        }
        onMessage(message);
    }) {}

SocketBackend::~SocketBackend() {
    {
        const std::lock_guard lock(mutex);
        ending = true;
        if (socket >= 0) ::shutdown(socket, SHUT_RDWR);
    }
    changed.notify_all();
    if (thread.joinable()) thread.join();
}

int SocketBackend::dial() {
    const QByteArray name = QFile::encodeName(path);
    sockaddr_un address{.sun_family = AF_UNIX};
    if (name.size() >= qsizetype(sizeof address.sun_path)) {
        errno = ENAMETOOLONG;
        return -1;
    }
    std::memcpy(address.sun_path, name.constData(), size_t(name.size()) + 1);
    const int fd = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (fd < 0) return -1;
    ::setsockopt(fd, SOL_SOCKET, SO_SNDTIMEO, &SendAtMost, sizeof SendAtMost);
    if (::connect(fd, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return fd;
    const int reason = errno;
    ::close(fd);
    errno = reason;
    return -1;
}

bool SocketBackend::start() {
    const int fd = dial();
    const std::lock_guard lock(mutex);
    if (fd < 0) {
        lastError = QString("Can't reach a console at %1: %2").arg(path, std::strerror(errno));
        return false;
    }
    socket = fd;
    thread = std::thread([this] { run(); });
    return true;
}

// Reads while connected, and dials again while not. Where a bridge stands in for a console that isn't there,
// it may hang up at once, every time.
void SocketBackend::run() {
    std::unique_lock lock(mutex);
    while (!ending) {
        const int fd = socket;
        lock.unlock();
        if (fd >= 0) {
            readAll(fd);
            const std::lock_guard nobodySends(sending);
            lock.lock();
            socket = -1;
            ::close(fd);
            lastError = QString("The console at %1 has gone").arg(path);
        } else {
            const int next = dial();
            lock.lock();
            socket = next;
            if (next >= 0) lastError.clear();
        }
        if (ending) break;
        if (fd != socket) {
            lock.unlock();
            onPortsChanged();
            lock.lock();
        }
        if (socket < 0) changed.wait_for(lock, RetryEvery, [this] { return ending; });
    }
    if (socket >= 0) ::close(socket);
}

void SocketBackend::readAll(int fd) {
    assembler.reset();
    char length[4];
    QByteArray message;
    while (readExactly(fd, length, sizeof length)) {
        const auto size = qFromBigEndian<quint32>(length);
        if (size > SysExAssembler::LongestMessage) return; // no console: this is something else's data
        message.resize(size);
        if (size && !readExactly(fd, message.data(), size)) return;
        assembler.feed(message);
    }
}

QStringList SocketBackend::ports(Direction) {
    const std::lock_guard lock(mutex);
    return socket < 0 ? QStringList() : QStringList("Console at " + path);
}

bool SocketBackend::open(Direction direction, const QString&) {
    const std::lock_guard lock(mutex);
    opened[direction] = socket >= 0;
    return opened[direction];
}

void SocketBackend::close(Direction direction) {
    const std::lock_guard lock(mutex);
    opened[direction] = false;
}

bool SocketBackend::send(const QByteArray& message) {
    const std::lock_guard oneAtATime(sending);
    int fd = -1;
    {
        const std::lock_guard lock(mutex);
        if (opened[Output]) fd = socket;
    }
    if (fd < 0) return false;
    char length[4];
    qToBigEndian(quint32(message.size()), length);
    if (writeAll(fd, QByteArray(length, sizeof length) + message)) return true;
    ::shutdown(fd, SHUT_RDWR); // half a message may be out: only a new connection is in step again
    return false;
}

QString SocketBackend::trouble() {
    const std::lock_guard lock(mutex);
    return lastError;
}
