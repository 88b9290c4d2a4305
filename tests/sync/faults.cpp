#include "tests/sync/desk.h"

#include <QSet>

#include <thread>

using namespace std::chrono_literals;

namespace {

// An answer that comes late counts for the next attempt.
constexpr LinkTimes impatient{.handsRest = 5ms,
                              .question = 200ms,
                              .pulse = 10s,
                              .consoleInformation = 10ms,
                              .parameter = 200ms,
                              .libraryCommand = 200ms,
                              .packetTaken = 200ms,
                              .wholeBlock = 200ms};

// The editor with a console that it can't rely on.
struct Trouble : Desk {
    explicit Trouble(const LinkTimes& times = impatient)
        : Desk(times) {
        goOnline();
    }
};

constexpr int forGood = 1'000'000; // messages

} // namespace

// Each message in turn is lost, comes late, twice, damaged or cut short, in both directions. It is asked for
// again, and the memories are the same in the end. TALVO_FAULTS=FIRST/STEP has every STEP-th message of them
// all in turn, and takes its time.
TEST(Faults, OfTheLineAreMadeUpFor) {
    using Fault = SimConsole::Fault;
    Trouble desk;
    desk.console.setValue({kInputFader, kFader, 3}, 500);
    ASSERT_EQ(desk.synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
    desk.quiet();
    const int messages = int(desk.console.heard().size());
    const QStringList every = qEnvironmentVariable("TALVO_FAULTS").split('/');
    int round = 0;
    for (const bool upload : {false, true})
        for (const Fault fault : {Fault::Drop, Fault::Repeat, Fault::Corrupt, Fault::Delay, Fault::Cut})
            for (const bool hearing : {false, true}) {
                constexpr int first = 5;
                const int end = messages, sample = first + (++round * 97) % (end - first);
                const int from = every.size() == 2 ? first + every[0].toInt() : sample;
                for (int skip = from; skip < end; skip += every.size() == 2 ? every[1].toInt() : end) {
                    desk.console.setValue({kInputFader, kFader, 3}, 500 + skip % 300);
                    if (hearing)
                        desk.console.setHearingFault(fault, 1, skip);
                    else
                        desk.console.setFault(fault, 1, skip);
                    EXPECT_EQ(desk.synchronise(upload, IMemAPIxtnd::WithoutLibraries), S_OK)
                        << upload << int(fault) << hearing << ' ' << skip;
                    EXPECT_EQ(desk.difference(), "") << upload << int(fault) << hearing << ' ' << skip;
                }
            }
}

TEST(Faults, EndWithTheirReason) {
    const struct {
        const char* what;
        std::function<void(Trouble&)> prepare;
        bool upload;
        Result error;
        const char* text;
    } cases[] = {
        {"says nothing", [](Trouble& d) { d.console.setSilent(true); }, false, kTimedOut, "Timeout error."},
        {"is starting up",
         [](Trouble& d) {
             d.console.setValue({kConsoleInfo, kStartupSyncStatus, 0}, 1);
             d.console.setFault(SimConsole::Fault::Drop); // has no time to answer at first
         },
         false, -666, "power up"},
        {"is loading",
         [](Trouble& d) {
             d.console.setValue({kConsoleInfo, kLoadingStatus, 0}, 1);
         },
         true, -665, "Data load"},
        {"has another password",
         [](Trouble& d) {
             d.console.setValue({kUK_Password_Admin, kPassword1, 0}, 0x41414141);
         },
         true, -664, "password"},
        {"refuses blocks", [](Trouble& d) { d.console.setRefusal(-11); }, true, -11, "Protected"},
    };
    for (const auto& c : cases) {
        Trouble desk(c.error == kTimedOut ? impatient : Desk::patient); // other answers count, however late
        desk.quiet(); // or a late answer from before would tell how the console was
        c.prepare(desk);
        EXPECT_EQ(desk.synchronise(c.upload), c.error) << c.what;
        EXPECT_EQ(desk.listener.status, c.error) << c.what;
        EXPECT_TRUE(desk.listener.text.contains(c.text)) << c.what << qPrintable(desk.listener.text);
        EXPECT_FALSE(desk.api->MAPI_online() & Online::InStep) << c.what;
    }
}

// The console is switched off at any stage. What then differs, the next synchronisation puts right.
TEST(Faults, AConsoleThatDiesEndsItWithAMessage) {
    // The messages of one stage are alike in their class and in the command that they give.
    const auto kindOf = [](const QByteArray& message) {
        const wire::Class kind = wire::kindOf(message);
        const bool named = (kind == wire::Change || kind == wire::Request) && message[5] == 0;
        return QByteArray::number(kind) + (named ? message.sliced(6, 8) : QByteArray());
    };
    Trouble desk;
    for (const bool upload : {false, true}) {
        const auto synchronisesWell = [&] {
            desk.console.forget();
            EXPECT_EQ(desk.synchronise(upload), S_OK);
        };
        desk.console.meanwhile([&] { desk.store.memory().library(5)->Store(0, 0, 42, Change::None); });
        synchronisesWell();
        QList<QByteArray> messages = desk.console.messages();
        // After an upload the editor only asks, and may have begun to compare.
        const auto isChange = [](const QByteArray& message) {
            return wire::kindOf(message) < wire::DumpRequest;
        };
        const auto last = std::find_if(messages.rbegin(), messages.rend(), isChange).base();
        if (upload) messages.erase(std::min(last + 1, messages.end()), messages.end());
        EXPECT_EQ(desk.difference(), "");

        QSet<QByteArray> seen;
        QList<int> stages;
        for (int i = 1; i < messages.size(); ++i) {
            const QByteArray step = kindOf(messages[i - 1]) + kindOf(messages[i]);
            if (!seen.contains(step)) stages << i;
            seen << step;
        }
        EXPECT_GE(stages.size(), 6);
        for (const int stage : stages) {
            SCOPED_TRACE(QStringLiteral("%1 %2").arg(upload).arg(stage).toStdString());
            desk.console.setHearingFault(SimConsole::Fault::Drop, forGood, stage);
            EXPECT_EQ(desk.synchronise(upload), kTimedOut);
            EXPECT_TRUE(desk.listener.text.contains("Timeout error.")) << qPrintable(desk.listener.text);
            EXPECT_FALSE(desk.api->MAPI_online() & Online::InStep);
            desk.set(kInputFader, kFader, 3, stage % 1000);
            EXPECT_EQ(desk.value(kInputFader, kFader, 3), stage % 1000);
            desk.console.setHearingFault(SimConsole::Fault::Drop, 0);
        }
        synchronisesWell();
        EXPECT_EQ(desk.difference(), "");
    }
}

// The console doesn't say which entries it has. Those that are to go may not be there at all.
TEST(Faults, ClearsWhatMayBeEmpty) {
    Trouble desk;
    EXPECT_EQ(desk.synchronise(true), S_OK);
    const QList<QByteArray> messages = desk.console.messages();
    const auto question =
        std::ranges::find_if(messages, [](const auto& m) { return m.contains("LibExistOUTEQ"); });
    desk.console.setHearingFault(SimConsole::Fault::Drop, 1, int(question - messages.begin()));
    EXPECT_EQ(desk.synchronise(true), S_OK) << qPrintable(desk.listener.text);
}

// The user stops it, wherever it is: the editor is free again at once, and the next one works.
TEST(Faults, StoppingTakesNoTime) {
    for (const int messages : {1, 100, 480, 500}) {
        Desk desk;
        desk.goOnline();
        // A busy machine may hold one up, but not each of them.
        qint64 quickest = 10'000;
        for (int attempt = 0; attempt < 5 && quickest >= 100; ++attempt) {
            desk.console.forget();
            desk.console.setHearingFault(SimConsole::Fault::Drop, forGood, messages);
            Result stop = S_OK;
            QElapsedTimer since;
            std::thread user([&] {
                desk.console.waitForMessages(std::size_t(messages) + 1); // the last of them won't be answered
                postToGui(&desk.api->document(), [&] {
                    since.start();
                    stop = kCancelledByUser;
                });
            });
            desk.api->MAPI_synchronize(nullptr, false, 0, &desk.listener, &stop, nullptr);
            quickest = std::min(quickest, since.elapsed());
            EXPECT_EQ(desk.listener.status, S_OK);
            user.join();
            desk.console.setHearingFault(SimConsole::Fault::Drop, 0);
        }
        EXPECT_LT(quickest, 100) << messages;
        EXPECT_EQ(desk.synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
    }
}

// A new document while a host's synchronisation runs, and the end of the program.
TEST(Faults, TheMemoryMayGoAmidASynchronisation) {
    std::atomic<Result> result = S_OK;
    std::thread host;
    {
        Desk desk;
        desk.goOnline();
        desk.console.setHearingFault(SimConsole::Fault::Drop, forGood, 100); // or it might be done before
        host = std::thread([&] { result = desk.api->MAPI_totalRecall(nullptr, false, 0, nullptr, nullptr); });
        ASSERT_TRUE(desk.console.waitForMessages(100));
        desk.api->rebuild();
        host.join();
        EXPECT_EQ(result, E_ABORT);
    }
}
