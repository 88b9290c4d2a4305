#include "tests/addons/loadedaddon.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

namespace {

constexpr char kAddOn[] = "talvo2_selectedChannel_addon";

// From the request until the window is painted.
void open_selected_channel(benchmark::State& state) {
    LoadedAddOn desk(kAddOn);
    desk.open(1); // paints the pictures, which stay
    for (auto _ : state) {
        const auto window = desk.open(1);
        window->show();
        QCoreApplication::processEvents();
    }
}
BENCHMARK(open_selected_channel)->Unit(benchmark::kMillisecond);

// From the console's selection of another channel until it is painted, through all kinds of channels.
void step_channel(benchmark::State& state) {
    LoadedAddOn desk(kAddOn);
    const auto window = desk.open(1);
    window->show();
    int channel = 0;
    for (auto _ : state) {
        channel = (channel + 17) % 83;
        desk.set("kBackupKeySelect/kKeySelectSelCh", 0, channel);
        while (window->property("channel") != channel) QCoreApplication::processEvents();
        QCoreApplication::processEvents();
    }
}
BENCHMARK(step_channel)->Unit(benchmark::kMillisecond);

} // namespace
