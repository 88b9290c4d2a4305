#include "host/midi/socketbackend.h"
#include "host/midi/systembackend.h"
#include "tests/bytes.h"
#include "tests/events.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <jack/jack.h>
#include <jack/session.h>
#include <rtmidi/RtMidi.h>

#include <csignal>
#include <cstring>
#include <random>

#include <sys/file.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

// The messages that came back, gathered from the back end's threads.
class Received {
public:
    void add(const QByteArray& message) {
        const std::lock_guard lock(mutex);
        all.append(message);
    }
    QList<QByteArray> take() {
        const std::lock_guard lock(mutex);
        return std::exchange(all, {});
    }
    qsizetype count() {
        const std::lock_guard lock(mutex);
        return all.size();
    }

private:
    std::mutex mutex;
    QList<QByteArray> all;
};

} // namespace

TEST(SocketBackend, ComesBackWithItsConsole) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("console");
    SocketBackend nobody(path);
    EXPECT_FALSE(nobody.start());
    EXPECT_TRUE(nobody.trouble().contains(path));

    const auto startConsole = [&](QProcess& console) {
        console.start(TALVO_BIN "/simconsole", {path});
        return console.waitForReadyRead();
    };
    Received received;
    std::atomic<int> changes = 0;
    SocketBackend backend(path);
    backend.onMessage = [&](const QByteArray& m) { received.add(m); };
    backend.onPortsChanged = [&] { ++changes; };
    const auto openBoth = [&] {
        return backend.open(MidiBackend::Input, {}) && backend.open(MidiBackend::Output, {});
    };
    const QByteArray request = bytes("F0 id 30 3E 1101003C00160005F7"), alive = bytes("F0 id 10 3E 117FF7");
    const auto answers = [&] {
        if (!backend.send(request)) return false;
        return eventually([&] {
            QList<QByteArray> got = received.take();
            got.removeAll(alive);
            return got == QList{bytes("F0 id 10 3E 1101003C001600050000000000F7")};
        });
    };
    {
        QProcess console;
        ASSERT_TRUE(startConsole(console));
        ASSERT_TRUE(backend.start());
        ASSERT_TRUE(openBoth());
        EXPECT_TRUE(answers());
        console.kill();
        console.waitForFinished();
    }
    const auto there = [&] { return !backend.ports(MidiBackend::Input).isEmpty(); };
    ASSERT_TRUE(eventually([&] { return !there() && changes > 0; }));
    EXPECT_FALSE(backend.send(request));

    QProcess console;
    ASSERT_TRUE(startConsole(console));
    ASSERT_TRUE(eventually([&] { return there() && changes > 1; }));
    ASSERT_TRUE(openBoth());
    EXPECT_TRUE(answers());
    console.kill();
    console.waitForFinished();
}

// As a bridge does whose console isn't there. Each change of the ports keeps the windows busy.
TEST(SocketBackend, TakesItsTimeWhereItIsHungUpOn) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("bridge");
    sockaddr_un address{.sun_family = AF_UNIX};
    qstrncpy(address.sun_path, path.toUtf8(), sizeof address.sun_path);
    const int listener = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    ASSERT_EQ(::bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(::listen(listener, 1), 0);
    std::atomic<int> changes = 0;
    {
        const std::jthread bridge([&] {
            for (int fd; (fd = ::accept(listener, nullptr, nullptr)) >= 0;) ::close(fd);
        });
        SocketBackend backend(path);
        backend.onPortsChanged = [&] { ++changes; };
        ASSERT_TRUE(backend.start());
        EXPECT_FALSE(eventually([&] { return changes > 4; }, 500));
        EXPECT_GT(changes, 0);
        ::shutdown(listener, SHUT_RDWR);
    }
    ::close(listener);
}

// Its device often belongs to a group that the user isn't in. To restart the machine doesn't help then.
TEST(SystemBackend, TakesAlsaForAbsentWhereItMayNotBeUsed) {
    qputenv("LD_PRELOAD", TALVO_BIN "/libtalvo2_closedalsa.so");
    qputenv("JACK_DEFAULT_SERVER", "none");
    {
        SystemBackend backend(100ms, 100ms);
        EXPECT_TRUE(eventually([&] { return !backend.trouble().startsWith("ALSA"); }));
    }
    qunsetenv("LD_PRELOAD");
    qunsetenv("JACK_DEFAULT_SERVER");
}

// The real MIDI road, as far as a machine without sound hardware has one: a JACK server with its dummy
// driver.
class Jack : public ::testing::Test {
protected:
    void SetUp() override {
        // JACK takes programs of the same name for one, also when each has a server of its own.
        ASSERT_TRUE(onlyOne.open(QFile::ReadWrite));
        ASSERT_EQ(::flock(onlyOne.handle(), LOCK_EX), 0);
        qputenv("JACK_DEFAULT_SERVER", name);
        startServer();
        if (listsPorts() == Hangs) {
            QDir(QString("/dev/shm/jack_db-%1").arg(::getuid())).removeRecursively();
            restartServer();
        }
        if (!eventually([this] { return listsPorts() == 0; }, 20'000))
            GTEST_SKIP() << "jackd can't run on this machine";
    }

    void TearDown() override {
        stopServer();
        qunsetenv("JACK_DEFAULT_SERVER");
    }

    // 0 once the server is ready. A JACK program that was killed can have left a lock behind, at which every
    // other waits for ever.
    static constexpr int Hangs = -1;
    int listsPorts() const {
        QProcess ports;
        ports.start("jack_lsp", {"-s", name});
        return ports.waitForFinished(20'000) ? ports.exitCode() : Hangs;
    }

    void startServer() {
        server.setChildProcessModifier([] { ::prctl(PR_SET_PDEATHSIG, SIGTERM); });
        server.setStandardOutputFile(QProcess::nullDevice());
        server.setStandardErrorFile(QProcess::nullDevice());
        server.start("jackd", QStringList{"-n", name} + manner +
                                  QStringList{"-r", "-d", "dummy", "-r", "48000", "-p", "256"});
    }

    void stopServer() {
        server.terminate();
        if (!server.waitForFinished(10'000)) server.kill();
        server.waitForFinished();
    }

    void restartServer() {
        stopServer();
        startServer();
    }

    const QByteArray name = "talvo-test-" + QByteArray::number(QCoreApplication::applicationPid());
    QFile onlyOne{QString("/dev/shm/talvo-tests-%1").arg(::getuid())};
    QStringList manner{"-S"}; // or single messages get lost
    QProcess server;
};

// Another program: sends back whatever it gets.
class Echo {
public:
    Echo()
        : in(RtMidi::UNIX_JACK, "Echo In")
        , out(RtMidi::UNIX_JACK, "Echo Out") {
        out.openVirtualPort("port");
        in.ignoreTypes(false, true, true);
        in.setCallback([](double, std::vector<unsigned char>* message,
                          void* self) { static_cast<Echo*>(self)->out.sendMessage(message); },
                       this);
        in.openVirtualPort("port");
    }
    ~Echo() {
        in.closePort();
        out.closePort();
        std::this_thread::sleep_for(50ms);
    }

private:
    RtMidiIn in;
    RtMidiOut out;
};

// A program that has the port open hears that it was away, whatever is connected to it now.
TEST_F(Jack, TellsOfAPortThatIsGoneForAMoment) {
    SystemBackend backend;
    std::atomic<int> absences = 0;
    const auto there = [&] { return backend.ports(MidiBackend::Output).contains("Echo In:port"); };
    backend.onPortsChanged = [&] { absences += !there(); };
    ASSERT_TRUE(backend.start());
    ASSERT_TRUE(eventually([&] { return backend.trouble().isEmpty(); }));
    auto echo = std::make_unique<Echo>();
    ASSERT_TRUE(eventually(there));
    for (int pulls = 1; pulls <= 3; ++pulls) {
        absences = 0;
        echo.reset();
        std::this_thread::sleep_for(300ms); // until a plug that is put in again is known
        echo = std::make_unique<Echo>();
        EXPECT_TRUE(eventually([&] { return absences > 0 && there(); })) << pulls;
    }
}

// Otherwise the server may stand still for seconds when the next one comes at once.
TEST_F(Jack, HasSeenTheEditorOffWhenThatEnds) {
    const std::unique_ptr<jack_client_t, int (*)(jack_client_t*)> other(
        jack_client_open("Other", JackNoStartServer, nullptr), jack_client_close);
    ASSERT_TRUE(other);
    const auto knowsEditor = [&] {
        char* const id = jack_get_uuid_for_client_name(other.get(), "TALVO V2");
        jack_free(id);
        return id != nullptr;
    };
    auto backend = std::make_unique<SystemBackend>();
    ASSERT_TRUE(eventually(knowsEditor));
    backend.reset();
    EXPECT_FALSE(knowsEditor());
}

TEST_F(Jack, CarriesLongMessagesWholeAndSurvivesItsServer) {
    SystemBackend backend(100ms, 100ms);
    Received received;
    backend.onMessage = [&](const QByteArray& m) { received.add(m); };
    backend.onPortsChanged = [] {};
    ASSERT_TRUE(backend.start());
    const auto there = [&] { return backend.ports(MidiBackend::Output).contains("Echo In:port"); };
    EXPECT_FALSE(backend.open(MidiBackend::Output, "Echo In:port"));
    ASSERT_TRUE(eventually([&] { return backend.trouble().isEmpty(); }));

    auto echo = std::make_unique<Echo>();
    ASSERT_TRUE(eventually(there));
    ASSERT_TRUE(backend.open(MidiBackend::Output, "Echo In:port"));
    ASSERT_TRUE(backend.open(MidiBackend::Input, "Echo Out:port"));

    QList<QByteArray> sent;
    for (int i = 0; i < 100; ++i) sent.append('\xF0' + QByteArray(4076, char(i)) + '\xF7');
    for (const QByteArray& message : sent) ASSERT_TRUE(backend.send(message));
    EXPECT_TRUE(eventually([&] { return received.count() >= sent.size(); })) << received.count();
    EXPECT_TRUE(received.take() == sent);

    echo.reset();
    EXPECT_TRUE(eventually([&] { return !there(); }));
    stopServer();
    // The caller goes on, whatever happens to the messages now.
    for (int i = 0; i < 20; ++i) backend.send(sent[0]);
    EXPECT_TRUE(eventually([&] { return !backend.trouble().isEmpty(); }));

    startServer();
    EXPECT_TRUE(eventually([&] { return backend.trouble().isEmpty(); }));
    echo = std::make_unique<Echo>();
    ASSERT_TRUE(eventually(there));
    ASSERT_TRUE(backend.open(MidiBackend::Output, "Echo In:port"));
    ASSERT_TRUE(backend.open(MidiBackend::Input, "Echo Out:port"));
    EXPECT_TRUE(backend.send(sent[0]));
    EXPECT_TRUE(eventually([&] { return received.take() == sent.first(1); }));
}

// Short of memory, it may do so for seconds. That says nothing about the port.
TEST_F(Jack, IsntGivenUpWhenTheWholeComputerStandsStill) {
    SystemBackend backend(100ms, 100ms);
    backend.onPortsChanged = [] {};
    ASSERT_TRUE(backend.start());
    ASSERT_TRUE(eventually([&] { return backend.trouble().isEmpty(); }));
    const Echo echo;
    ASSERT_TRUE(eventually([&] { return backend.open(MidiBackend::Output, "Echo In:port"); }));
    QProcess standstill;
    const QString all = QString("%1 %2").arg(server.processId()).arg(QCoreApplication::applicationPid());
    standstill.start("sh", {"-c", QString("kill -STOP %1; sleep 2.5; kill -CONT %1").arg(all)});
    const QByteArray message = '\xF0' + QByteArray(4076, 1) + '\xF7';
    while (!standstill.waitForFinished(0)) ASSERT_TRUE(backend.send(message));
    EXPECT_TRUE(backend.send(message));
}

// It may end, die or stand still at any moment, also while ports are opened. As such a server takes others
// along, the console is a program of its own.
TEST_F(Jack, HoldsNobodyUpWhateverBecomesOfItsServer) {
    // With -S, the server itself stands still for seconds after a stop, and now and then as programs come.
    manner.clear();
    restartServer();
    ASSERT_TRUE(eventually([this] { return listsPorts() == 0; }));
    const QString in = "Desk In:port", out = "Desk Out:port";
    Received received;
    auto backend = std::make_unique<SystemBackend>(100ms, 100ms);
    backend->onMessage = [&](const QByteArray& m) { received.add(m); };
    backend->onPortsChanged = [] {};
    ASSERT_TRUE(backend->start());
    const QByteArray request = bytes("F0 id 30 3E 1101003C00160005F7");
    const QByteArray answer = bytes("F0 id 10 3E 1101003C001600050000000000F7");
    qint64 longest = 0;
    const auto timed = [&](const auto& act) {
        QElapsedTimer time;
        time.start();
        act();
        longest = std::max(longest, time.elapsed());
    };
    const auto opens = [&] {
        bool both = false;
        timed([&] {
            backend->trouble();
            both = backend->ports(MidiBackend::Output).contains(in) &&
                   backend->open(MidiBackend::Input, out) && backend->open(MidiBackend::Output, in);
        });
        return both;
    };
    const auto answers = [&] {
        if (!opens()) return false;
        timed([&] { backend->send(request); });
        return eventually([&] { return received.take().contains(answer); }, 500);
    };
    std::minstd_rand chance(1);
    for (const int blow : {SIGTERM, SIGKILL, SIGSTOP, SIGTERM, SIGKILL, SIGSTOP}) {
        SCOPED_TRACE(strsignal(blow));
        QProcess console;
        console.start(TALVO_BIN "/simconsole_jack", {"Desk"});
        ASSERT_TRUE(console.waitForReadyRead());
        ASSERT_TRUE(eventually(answers));
        const QDeadlineTimer blowAt(chance() % 300), end(1000);
        const auto pid = pid_t(server.processId());
        for (bool isStruck = false; !end.hasExpired();) {
            if (blowAt.hasExpired() && !std::exchange(isStruck, true)) ::kill(pid, blow);
            opens();
            if (chance() % 4 == 0) timed([&] { backend->close(MidiBackend::Output); });
            timed([&] { backend->send(request); });
            std::this_thread::sleep_for(std::chrono::milliseconds(chance() % 20));
        }
        if (blow == SIGSTOP) {
            ::kill(pid, SIGCONT);
            EXPECT_TRUE(eventually(answers));
        }
        stopServer(); // first, as it waits for seconds for a program that was killed
        console.kill();
        console.waitForFinished();
        startServer();
        ASSERT_TRUE(eventually([this] { return listsPorts() == 0; }));
    }
    ::kill(pid_t(server.processId()), SIGSTOP);
    opens();
    timed([&] { backend.reset(); });
    ::kill(pid_t(server.processId()), SIGCONT);
    EXPECT_LT(longest, 1000);
}
