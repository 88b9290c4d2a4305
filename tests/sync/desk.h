#pragma once

#include "console/link/sync/librarylink.h"
#include "console/SourceFiles/libraries/library.h"
#include "memapi/memproxy.h"
#include "memapi/undostep.h"
#include "platform/host.h"
#include "tests/console/desk/compare.h"
#include "tests/console/desk/deskstore.h"
#include "tests/link/fixture.h"

// Keeps what a synchronisation tells.
class Listener : public IMPClientProgressHandler {
public:
    Result progress(IUnknown*, int newDone, int newTotal, const char16_t* newText) override {
        EXPECT_TRUE(onGuiThread());
        done = newDone;
        total = newTotal;
        text = QString::fromUtf16(newText);
        texts += text;
        return S_OK;
    }
    Result setStatus(void*, Result code) override {
        status = code;
        return S_OK;
    }

    int done = 0, total = 0;
    QString text;
    QStringList texts;
    Result status = S_OK;
};

// The editor, with a whole console on its port.
class Desk : public Link {
public:
    // Compares at once, and nothing else than what a test is about. A hand waits, however late the answer is.
    static constexpr LinkTimes patient{.handsRest = std::chrono::milliseconds(5),
                                       .heldTurn = std::chrono::seconds(30),
                                       .pulse = std::chrono::seconds(10)};

    explicit Desk(const LinkTimes& times = patient)
        : Desk(times, new DeskStore) {}

    Result synchronise(bool upload, unsigned options = 0, const SyncSelection* selection = nullptr) {
        listener = {};
        return api->MAPI_totalRecall(selection, upload, options, &listener, nullptr);
    }
    // What the question before a synchronisation tells of the console.
    ConsoleContents lookAtConsole(IMemAPIxtnd::ConsolePart part) {
        QObject asker;
        std::optional<ConsoleContents> told;
        api->MAPI_lookAtConsole(&asker, part, [&](const ConsoleContents& seen) { told = seen; });
        EXPECT_TRUE(eventually([&] { return told.has_value(); }));
        return told.value_or(ConsoleContents());
    }
    // Compares both memories after everything under way has arrived.
    std::string difference() {
        quiet();
        const Comparison result = compareMemories(*api, store);
        EXPECT_GT(result.values, 10'000);
        return result.differences.join(QLatin1Char(0x0A)).toStdString();
    }
    void quick() {
        for (int i = 0; i < 3; ++i) {
            letPass(3);
            console.settle();
        }
    }
    // The console counts as gone when nothing has come between two looks.
    void loseConsole() {
        for (int looks = 0; looks < 2; ++looks) api->document().consoleNotResponding();
    }
    // The console gives no answer, for longer than they take.
    void fallSilent() {
        console.setSilent(true);
        EXPECT_TRUE(eventually([this] {
            const MemLocker lock(*api);
            api->agreement().comparer().asked();
            return api->agreement().comparer().isSilent();
        }));
    }
    // The MIDI port goes or comes, as the host tells.
    void plugPort(bool in) {
        const auto out = std::chrono::hours(in ? 0 : 1);
        toConsole.cut(out);
        fromConsole.cut(out);
        api->MAPI_MPNotify({kPortsChanged});
    }
    // Waits until the last act can be taken back, for which the console tells some values first.
    void hearOfRecall() {
        EXPECT_TRUE(eventually([this] {
            const MemLocker lock(*api);
            const UndoStep* const last = api->undoHistory().newest(UndoHistory::Undo);
            return !last || api->isNextStep(UndoHistory::Undo, last->number);
        }));
    }
    // Entries that the console has yet to get.
    bool hasPending() {
        const MemLocker lock(*api);
        return api->libraryLink().hasPending();
    }
    SharedSyncSelection pendingEntries() {
        const MemLocker lock(*api);
        return api->libraryLink().pendingEntries();
    }
    CLibraryBase& library(int kind) {
        const MemLocker lock(*api);
        return *api->image().library(kind);
    }
    // A notch of the wheel, by the same hand each time.
    Result notch(const wire::Address& at, int by) {
        const UserAct run(hand, UserAct::Turn);
        return set(at.element, at.parameter, at.channel, value(at.element, at.parameter, at.channel) + by);
    }
    // The same hand brings the value to where it is.
    Result bring(const wire::Address& at, int to) {
        const UserAct run(hand, UserAct::Jump);
        return set(at.element, at.parameter, at.channel, to);
    }

    DeskStore& store;
    Listener listener;

private:
    Desk(const LinkTimes& times, DeskStore* own)
        : Link(times, std::unique_ptr<ConsoleStore>(own))
        , store(*own) {
        hand.memAPI = api;
    }

    struct : TMemProxy {
        void process(const Q_UINT8*, int, Q_UINT32) override {}
        void connectMemAPI() override {}
    } hand;
};
