/*
 * Measures what many open windows of one add-on cost: opening forty of them, and changing a value
 * while nearly all of them are hidden. Both benchmarks fill their desk through openAll, which
 * returns once the pending events have been processed.
 */
#include "tests/addons/loadedaddon.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

namespace {

constexpr char kAddOn[] = "talvo2_selectedChannel_addon";
constexpr int kWindows = 40;
constexpr int kMainView = 1, kOwnChannel = 2;

using Windows = std::vector<std::unique_ptr<QWidget>>;

Windows openAll(LoadedAddOn& desk) {
    Windows windows;
    for (int i = 0; i < kWindows; ++i) {
        windows.push_back(desk.open(kMainView));
        windows.back()->show();
    }
    QCoreApplication::processEvents();
    return windows;
}

void open_forty_windows(benchmark::State& state) {
    LoadedAddOn desk(kAddOn);
    desk.open(kMainView); // paints the pictures, which stay
    for (auto _ : state) {
        Windows windows = openAll(desk);
        // Destroying the forty windows is kept out of the measured time.
        state.PauseTiming();
        windows.clear();
        state.ResumeTiming();
    }
}
BENCHMARK(open_forty_windows)->Unit(benchmark::kMillisecond);

// A value that 39 hidden windows show, and one of another channel that can be seen, until all have been told.
void change_with_hidden_windows(benchmark::State& state) {
    LoadedAddOn desk(kAddOn);
    Windows windows = openAll(desk);
    // Of the forty windows 39 stay, all hidden; the one opened next is the only one to be seen.
    windows.pop_back();
    for (const auto& window : windows) window->hide();
    const auto seen = desk.open(kOwnChannel);
    seen->setProperty("channel", 9);
    seen->show();
    for (int turn = 0; turn < 10; ++turn) QCoreApplication::processEvents();
    int value = 0;
    for (auto _ : state) {
        // Gives 21 to 99, then 20, so two turns in a row never set the same value.
        desk.set("kInputEQ/kEQ2F", 0, 20 + ++value % 80);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(change_with_hidden_windows)->Unit(benchmark::kMicrosecond);

} // namespace
