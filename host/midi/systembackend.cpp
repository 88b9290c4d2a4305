#include "host/midi/systembackend.h"

#include "host/midi/process/words.h"
#include "host/midi/sysexassembler.h"

#include <QCoreApplication>
#include <QFile>

#include <algorithm>

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr std::chrono::milliseconds StartAtMost = 800ms, EndAtMost = 500ms;
constexpr auto SilentAfter = 5s; // a process without its system says so more often
// A computer that has stood still for a while, as one short of memory does, has missed only one look.
constexpr auto LookEvery = 100ms;
constexpr int LooksAtMost = 5;

bool tell(int socket, PortWord word, const QByteArray& rest) {
    const QByteArray packet = char(word) + rest;
    return ::send(socket, packet.constData(), std::size_t(packet.size()), MSG_NOSIGNAL | MSG_DONTWAIT) > 0;
}

} // namespace

// ALSA or JACK.
struct SystemBackend::System {
    const char* name;
    int socket = -1; // to its process
    pid_t process = 0;
    Clock::time_point startAt;
    Clock::time_point heardAt;
    bool there = false;
    bool busy = false; // with a message
    QStringList addresses[2];
    char heardNumber = 0;
    SysExAssembler assembler;
};

SystemBackend::SystemBackend(std::chrono::milliseconds lookEvery, std::chrono::milliseconds searchEvery)
    : lookEvery(lookEvery)
    , searchEvery(searchEvery)
    , program(QFile::encodeName(QCoreApplication::applicationDirPath() + "/talvo2_midi"))
    , wake(::eventfd(0, EFD_CLOEXEC)) {
    for (const char* const name : {"ALSA", "JACK"})
        systems.push_back({.name = name, .assembler = SysExAssembler([this](const QByteArray& message) {
                                             onMessage(message);
                                         })});
    thread = std::thread([this] { watch(); });
    std::unique_lock lock(mutex);
    changed.wait_for(lock, StartAtMost, [this] {
        return std::ranges::none_of(systems,
                                    [](const System& s) { return s.heardAt == Clock::time_point(); });
    });
}

bool SystemBackend::start() {
    const std::lock_guard lock(mutex);
    started = true;
    return true;
}

// The processes end by themselves. A JACK server may stand still if the next program comes while it still
// takes leave of this one, so that is waited for; but a process may hang.
SystemBackend::~SystemBackend() {
    ::eventfd_write(wake, 1);
    thread.join();
    ::close(wake);
    std::erase_if(systems, [](const System& system) { return system.socket < 0; });
    for (const System& system : systems) ::close(system.socket);
    const auto until = Clock::now() + EndAtMost;
    for (const System& system : systems)
        while (::waitpid(system.process, nullptr, WNOHANG) == 0 && Clock::now() < until)
            std::this_thread::sleep_for(5ms);
}

// ---- on a thread of its own

void SystemBackend::watch() {
    while (true) {
        std::vector<pollfd> all{{wake, POLLIN, 0}};
        auto wait = -1ms;
        for (System& system : systems) {
            if (system.socket < 0 && Clock::now() >= system.startAt) startProcess(system);
            all.push_back({system.socket, POLLIN, 0});
            if (system.socket < 0) wait = searchEvery;
        }
        ::poll(all.data(), all.size(), int(wait.count()));
        if (all[0].revents) return;
        for (std::size_t i = 0; i < systems.size(); ++i)
            if (all[i + 1].revents) hear(systems[i]);
    }
}

void SystemBackend::startProcess(System& system) {
    system.startAt = Clock::now() + searchEvery;
    int ends[2];
    if (::socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0) return;
    posix_spawn_file_actions_t files;
    ::posix_spawn_file_actions_init(&files);
    ::posix_spawn_file_actions_adddup2(&files, ends[1], STDIN_FILENO);
    // Whoever reads what the editor writes shouldn't have to wait for a process that hangs.
    for (const int output : {STDOUT_FILENO, STDERR_FILENO})
        ::posix_spawn_file_actions_addopen(&files, output, "/dev/null", O_WRONLY, 0);
    ::posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    // A session of its own, as Ctrl+C in the terminal only makes the editor ask.
    posix_spawnattr_t attributes;
    ::posix_spawnattr_init(&attributes);
    sigset_t mask;
    ::sigfillset(&mask);
    ::posix_spawnattr_setsigdefault(&attributes, &mask);
    ::sigemptyset(&mask);
    ::posix_spawnattr_setsigmask(&attributes, &mask);
    ::posix_spawnattr_setflags(&attributes,
                               POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
    QByteArray words[] = {program, system.name, QByteArray::number(qint64(lookEvery.count())),
                          QByteArray::number(qint64(searchEvery.count()))};
    char* arguments[] = {words[0].data(), words[1].data(), words[2].data(), words[3].data(), nullptr};
    const int error =
        ::posix_spawn(&system.process, program.constData(), &files, &attributes, arguments, environ);
    ::posix_spawnattr_destroy(&attributes);
    ::posix_spawn_file_actions_destroy(&files);
    ::close(ends[1]);
    const std::lock_guard lock(mutex);
    if (error)
        ::close(ends[0]);
    else
        system.socket = ends[0];
}

void SystemBackend::hear(System& system) {
    QByteArray packet(kLongestPacket, Qt::Uninitialized);
    const ssize_t size = ::recv(system.socket, packet.data(), std::size_t(packet.size()), 0);
    if (size <= 0) return endProcess(system);
    packet.truncate(size);
    const auto word = PortWord(packet[0]);
    std::unique_lock lock(mutex);
    if (word == PortWord::Received) {
        const char number = packet[1];
        if (number != inputNumber) return; // of the input before
        lock.unlock();
        if (std::exchange(system.heardNumber, number) != number) system.assembler.reset();
        system.assembler.feed(QByteArrayView(packet).sliced(2));
        return;
    }
    if (word == PortWord::Taken) {
        system.busy = false;
    } else {
        system.there = word == PortWord::Ports;
        for (QStringList& addresses : system.addresses) addresses.clear();
        for (const QByteArray& port : packet.sliced(1).split('\0'))
            if (!port.isEmpty()) system.addresses[port[0] == '>'].append(QString::fromUtf8(port.sliced(1)));
        lock.unlock();
        publish();
        lock.lock();
    }
    system.heardAt = Clock::now();
    changed.notify_all();
}

void SystemBackend::endProcess(System& system) {
    ::waitpid(system.process, nullptr, 0);
    {
        const std::lock_guard lock(mutex);
        ::close(std::exchange(system.socket, -1));
        system.there = system.busy = false;
        for (QStringList& addresses : system.addresses) addresses.clear();
        for (System*& use : used)
            if (use == &system) use = nullptr;
        changed.notify_all();
    }
    publish();
}

// Names the ports that are there now, and tells of each change. One that is back has gone first.
void SystemBackend::publish() {
    for (bool different = true; different;) {
        std::unique_lock lock(mutex);
        different = false;
        for (const Direction direction : {Input, Output}) {
            std::vector<PortPlace> there;
            for (std::size_t i = 0; i < systems.size(); ++i)
                for (const QString& address : systems[i].addresses[direction])
                    there.push_back({{}, address, int(i)});
            there = named(std::move(there), known[direction]);
            different = different || !std::ranges::equal(there, known[direction], {}, &PortPlace::address,
                                                         &PortPlace::address);
            known[direction] = std::move(there);
        }
        const bool isHeard = started;
        lock.unlock();
        if (different && isHeard) onPortsChanged();
    }
}

// ---- for everybody

QStringList SystemBackend::ports(Direction direction) {
    const std::lock_guard lock(mutex);
    QStringList names;
    for (const PortPlace& place : known[direction]) names.append(place.name);
    return names;
}

bool SystemBackend::open(Direction direction, const QString& name) {
    const std::lock_guard lock(mutex);
    const auto place = std::ranges::find(known[direction], name, &PortPlace::name);
    connect(direction, place == known[direction].end() ? nullptr : &*place);
    return used[direction];
}

void SystemBackend::close(Direction direction) {
    const std::lock_guard lock(mutex);
    connect(direction, nullptr);
}

// Under the lock. Without a place, nothing is open.
void SystemBackend::connect(Direction direction, const PortPlace* place) {
    const auto ask = [&](System& system, const QString& address) {
        return direction == Input ? tell(system.socket, PortWord::OpenInput, inputNumber + address.toUtf8())
                                  : tell(system.socket, PortWord::OpenOutput, address.toUtf8());
    };
    System* const before = used[direction];
    System* const now = place ? &systems[std::size_t(place->system)] : nullptr;
    if (direction == Input) ++inputNumber;
    if (before && before != now) ask(*before, {});
    used[direction] = now && ask(*now, place->address) ? now : nullptr;
}

// Returns as soon as the message is on its way and the one before it has been taken.
bool SystemBackend::send(const QByteArray& message) {
    std::unique_lock lock(mutex);
    const auto isFree = [this] { return !used[Output] || !used[Output]->busy; };
    for (int looks = 0; !changed.wait_for(lock, LookEvery, isFree);)
        if (++looks == LooksAtMost) return false;
    System* const system = used[Output];
    if (!system || !tell(system->socket, PortWord::Send, message)) return false;
    system->busy = true;
    return true;
}

QString SystemBackend::trouble() {
    const std::lock_guard lock(mutex);
    if (std::ranges::any_of(systems, &System::there)) return {};
    for (const System& system : systems)
        if (Clock::now() - system.heardAt > SilentAfter)
            return QString("%1 doesn't answer. If it stays so, restart this computer.").arg(system.name);
    return "No MIDI ports: this computer has no ALSA that you may use, and no JACK server running";
}
