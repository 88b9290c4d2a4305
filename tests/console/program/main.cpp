#include "tests/console/desk/deskstore.h"
#include "tests/console/script.h"
#include "tests/console/simconsole.h"

#include <QtEndian>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <string_view>

#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

// A message travels as its length, 32 bits big-endian, and its bytes.
constexpr std::uint32_t LongestMessage = 64 * 1024;

bool writeAll(int fd, const QByteArray& data) {
    for (qsizetype at = 0; at < data.size();) {
        const ssize_t n = ::send(fd, data.constData() + at, std::size_t(data.size() - at), MSG_NOSIGNAL);
        if (n <= 0) return false;
        at += n;
    }
    return true;
}

// Whatever else stands there belongs to somebody.
void removeSocket(const char* path) {
    struct stat there;
    if (::lstat(path, &there) == 0 && S_ISSOCK(there.st_mode)) ::unlink(path);
}

int listenOn(const char* path) {
    sockaddr_un address{.sun_family = AF_UNIX};
    if (std::strlen(path) >= sizeof address.sun_path) {
        errno = ENAMETOOLONG;
        return -1;
    }
    std::strcpy(address.sun_path, path);
    removeSocket(path);
    const int fd = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (::bind(fd, reinterpret_cast<const sockaddr*>(&address), sizeof address) || ::listen(fd, 1)) return -1;
    return fd;
}

void print(const QByteArray& text) {
    std::puts(text.constData());
    std::fflush(stdout);
}

// The one editor that is connected at a time.
class Editor {
public:
    bool watched = false; // prints what it says at once

    int fd() {
        const std::lock_guard lock(mutex);
        return socket;
    }

    void connect(int newSocket) {
        const std::lock_guard lock(mutex);
        if (socket >= 0) ::close(socket);
        socket = newSocket;
        received.clear();
    }

    void send(const QByteArray& message) {
        char length[4];
        qToBigEndian(std::uint32_t(message.size()), length);
        const std::lock_guard lock(mutex);
        if (socket >= 0) writeAll(socket, QByteArray(length, sizeof length) + message);
    }

    // False when the editor has gone.
    bool read(SimConsole& console) {
        char buffer[16384];
        const ssize_t n = ::read(fd(), buffer, sizeof buffer);
        if (n <= 0) return false;
        received.append(buffer, n);
        while (received.size() >= 4) {
            const auto length = qFromBigEndian<std::uint32_t>(received.constData());
            if (length > LongestMessage) return false;
            if (received.size() < 4 + qsizetype(length)) break;
            const QByteArray message = received.mid(4, length);
            console.receive(message);
            if (watched) print("heard " + message.toHex(' '));
            received.remove(0, 4 + qsizetype(length));
        }
        return true;
    }

private:
    std::mutex mutex;
    int socket = -1;
    QByteArray received;
};

// False at "quit". Without an input it goes on until it is ended from outside.
bool readCommands(int& input, SimConsole& console, Editor& editor, QByteArray& pending) {
    char buffer[4096];
    const ssize_t n = ::read(input, buffer, sizeof buffer);
    if (n <= 0) input = -1;
    pending.append(buffer, std::max<ssize_t>(n, 0));
    for (qsizetype end; (end = pending.indexOf('\n')) >= 0; pending.remove(0, end + 1)) {
        const QByteArray line = pending.first(end).trimmed();
        if (line == "quit") return false;
        if (line == "watch") {
            editor.watched = true;
            print("ok");
        } else if (const QByteArray reply = runLine(console, line); !reply.isEmpty())
            print(reply);
    }
    return true;
}

} // namespace

int main(int argc, char** argv) {
    const std::string_view argument = argc == 2 ? argv[1] : "";
    if (argument.empty() || argument.starts_with('-')) {
        const bool asked = argument == "--help" || argument == "-h";
        std::fputs(
            "usage: simconsole SOCKET\nA console for the editor to connect to. Commands on standard input: "
            "try help, or watch.\n",
            asked ? stdout : stderr);
        return asked ? 0 : 2;
    }
    const int listener = listenOn(argv[1]);
    if (listener < 0) {
        const char* const reason =
            errno == EADDRINUSE ? "there is a file or folder of that name already" : std::strerror(errno);
        std::fprintf(stderr, "simconsole: can't listen on %s: %s\n", argv[1], reason);
        return 1;
    }
    Editor editor;
    SimConsole console([&](const QByteArray& message) { editor.send(message); },
                       std::make_unique<DeskStore>());
    console.setAliveEvery(std::chrono::seconds(1));
    print("listening");

    QByteArray pending;
    pollfd files[] = {{STDIN_FILENO, POLLIN, 0}, {listener, POLLIN, 0}, {-1, POLLIN, 0}};
    while (::poll(files, 3, -1) >= 0) {
        if (files[0].revents && !readCommands(files[0].fd, console, editor, pending)) break;
        if (files[1].revents)
            editor.connect(::accept4(listener, nullptr, nullptr, SOCK_CLOEXEC));
        else if (files[2].revents && !editor.read(console))
            editor.connect(-1);
        files[2].fd = editor.fd();
    }
    removeSocket(argv[1]);
}
