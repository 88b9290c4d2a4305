#include "console/link/corvanimemapi.h"
#include "console/SourceFiles/libraries/library.h"
#include "platform/services.h"
#include "tests/console/desk/deskstore.h"
#include "tests/console/simconsole.h"

#include <benchmark/benchmark.h>

#include <QApplication>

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
class NearPort : public TMIDIProxyInOut {
public:
    explicit NearPort(CorvanIMemAPI& api)
        : api(api) {}
    int read(int length, const void* data, bool a, bool b) override {
        if (line) line->carry(length + 1);
        api.MAPI_readMIDIFromPort(0, data, length, a, b);
        return length;
    }
    bool send(int length, const unsigned char* data) override {
        if (line) line->carry(length);
        console->receive(QByteArray(reinterpret_cast<const char*>(data), length));
        return true;
    }
    QUuid portIdentity(int) override { return {}; }
    Result setPorts(const QUuid*, int) override { return S_OK; }
    void setPortFlag(unsigned char) override {}
    unsigned char portFlag() override { return 0; }

    SimConsole* console = nullptr;
    Line* line = nullptr;

private:
    CorvanIMemAPI& api;
};

void synchronise(benchmark::State& state, Line* line) {
    static int argc = 1;
    static char name[] = "talvo2_bench";
    static char* argv[] = {name, nullptr};
    qputenv("QT_QPA_PLATFORM", "offscreen");
    if (!qApp) static QApplication application(argc, argv);

    const bool upload = state.range(0);
    auto* const api = new CorvanIMemAPI;
    NearPort port(*api);
    port.line = line;
    auto store = std::make_unique<DeskStore>();
    const auto fill = [](CMixerMemory& memory) {
        for (int kind = 0; kind < kLibraryCount; ++kind) {
            CLibraryBase& library = *memory.library(kind);
            for (int entry = library.GetLastNumber() + 1; entry <= library.GetMaxNumber(); ++entry)
                library.Store(0, 0, entry, Change::None);
        }
    };
    if (!line) fill(upload ? api->image() : store->memory());
    SimConsole console(
        [&](const QByteArray& message) {
            port.read(int(message.size()) - 1, message.data() + 1, true, false);
        },
        std::move(store));
    port.console = &console;
    api->MAPI_associate(&port, nullptr, 0, nullptr);
    for (auto _ : state)
        if (const Result result = api->MAPI_totalRecall(nullptr, upload, 0, nullptr, nullptr))
            state.SkipWithError(("ended with " + std::to_string(result)).c_str());
    console.setSilent(true);
    console.settle();
    api->MAPI_associate(nullptr, nullptr, 0, nullptr);
    api->Release();
}

// The whole memory with every entry of every library in use, from the console (0) and to it (1).
void synchronise_all(benchmark::State& state) { synchronise(state, nullptr); }

// The same with empty libraries over a MIDI cable, which should never wait for the editor.
void synchronise_by_cable(benchmark::State& state) {
    Line line;
    synchronise(state, &line);
    state.counters["silent_s"] = line.silent().count();
}

} // namespace

BENCHMARK(synchronise_all)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();
BENCHMARK(synchronise_by_cable)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();
