#include "bench/fixture.h"
#include "console/link/sync/agreement.h"
#include "console/SourceFiles/libraries/library.h"
#include "tests/console/desk/deskstore.h"
#include "tests/console/simconsole.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

#include <future>
#include <mutex>
#include <thread>

namespace {

// MIDI's 3,125 bytes a second, one message at a time each way. Knows how long nothing travelled.
class Line {
public:
    using Clock = std::chrono::steady_clock;

    void carry(int bytes) {
        {
            const std::lock_guard lock(mutex);
            if (travelling++ == 0 && bytesCarried) silence += Clock::now() - silentSince;
            bytesCarried += bytes;
        }
        std::this_thread::sleep_for(std::chrono::microseconds(320) * bytes);
        const std::lock_guard lock(mutex);
        if (--travelling == 0) silentSince = Clock::now();
    }
    std::chrono::duration<double> silent() const { return silence; }

private:
    std::mutex mutex;
    int travelling = 0;
    std::int64_t bytesCarried = 0;
    Clock::duration silence{};
    Clock::time_point silentSince;
};

// The port of an editor whose console runs in the same process.
class NearPort : public FastPort {
public:
    explicit NearPort(CorvanIMemAPI& api)
        : api(api) {}
    int read(int length, const void* data, bool a, bool b) override {
        const QByteArrayView message(static_cast<const char*>(data), length);
        if (!unanswered.isEmpty() && message.contains(unanswered)) return length;
        if (line) line->carry(length + 1);
        api.MAPI_readMIDIFromPort(0, data, length, a, b);
        return length;
    }
    bool send(int length, const unsigned char* data) override {
        // Of a parameter's change, these are its module.
        if (length > 8 && (data[2] & 0xF0) == 0x10 && (data[6] << 7 | data[7]) == expected) {
            expected = 0;
            arrival.set_value(Line::Clock::now());
        }
        if (line) line->carry(length);
        console->receive(QByteArray(reinterpret_cast<const char*>(data), length));
        return true;
    }

    void expect(int module) {
        arrival = {};
        expected = module;
    }
    Line::Clock::time_point taken() { return arrival.get_future().get(); }

    SimConsole* console = nullptr;
    Line* line = nullptr;
    QByteArray unanswered; // what the console says of this gets lost

private:
    CorvanIMemAPI& api;
    std::atomic<int> expected = 0;
    std::promise<Line::Clock::time_point> arrival;
};

// An editor whose console runs in the same process, at the far end of a line or right beside it.
struct Stage {
    Stage() {
        api->MAPI_associate(&port, nullptr, 0, nullptr);
        port.console = &console;
    }
    ~Stage() {
        console.setSilent(true);
        console.settle();
        api->MAPI_associate(nullptr, nullptr, 0, nullptr);
        api->Release();
    }
    bool synchronise(benchmark::State& state, bool upload) {
        const Result result = api->MAPI_totalRecall(nullptr, upload, 0, nullptr, nullptr);
        if (result) state.SkipWithError(("ended with " + std::to_string(result)).c_str());
        return !result;
    }

    CorvanIMemAPI* const api = new CorvanIMemAPI;
    NearPort port{*api};
    DeskStore* const store = new DeskStore;
    SimConsole console{[this](const QByteArray& message) {
                           port.read(int(message.size()) - 1, message.data() + 1, true, false);
                       },
                       std::unique_ptr<ConsoleStore>(store)};
};

void synchronise(benchmark::State& state, Line* line) {
    const bool upload = state.range(0);
    Stage stage;
    stage.port.line = line;
    const auto fill = [](CMixerMemory& memory) {
        for (int kind = 0; kind < kLibraryCount; ++kind) {
            CLibraryBase& library = *memory.library(kind);
            for (int entry = library.GetLastNumber() + 1; entry <= library.GetMaxNumber(); ++entry)
                library.Store(0, 0, entry, Change::None);
        }
    };
    if (!line) fill(upload ? stage.api->image() : stage.store->memory());
    for (auto _ : state) stage.synchronise(state, upload);
}

// The whole memory with every entry of every library in use, from the console (0) and to it (1).
void synchronise_all(benchmark::State& state) { synchronise(state, nullptr); }

// All live values over a MIDI cable, which should never wait for the editor.
void synchronise_by_cable(benchmark::State& state) {
    Line line;
    synchronise(state, &line);
    state.counters["silent_s"] = line.silent().count();
}

// A key that is pressed while a store is unanswered and everything is being compared, over a MIDI cable:
// until the cable takes its message.
void control_under_load(benchmark::State& state) {
    Stage stage;
    if (!stage.synchronise(state, false)) return;
    stage.console.sayAlive();
    while (!stage.api->fullyOnline()) QCoreApplication::processEvents();
    Line line;
    stage.port.line = &line;
    for (auto _ : state) {
        stage.api->agreement().messageLost();
        stage.port.unanswered = "RLibStr_";
        {
            const MemLocker lock(*stage.api);
            stage.api->image().library(0)->Store(0, 0, 5, Change::All);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(700));
        const auto pressed = Line::Clock::now();
        stage.port.expect(kInputOn);
        const int on = stage.api->MAPI_getValue(kInputOn, kChannelOn, 7, 0, nullptr);
        stage.api->MAPI_setValue(kInputOn, kChannelOn, 7, !on, Change::All, 1);
        state.SetIterationTime(std::chrono::duration<double>(stage.port.taken() - pressed).count());
    }
    stage.port.line = nullptr;
}

} // namespace

BENCHMARK(control_under_load)->Unit(benchmark::kMillisecond)->Iterations(10)->UseManualTime();
BENCHMARK(synchronise_all)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();
BENCHMARK(synchronise_by_cable)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();
