#include "tests/addons/loadedaddon.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

namespace {

// The strips of all 48 inputs, in three windows, until they are painted.
void open_input_overview(benchmark::State& state) {
    LoadedAddOn desk("talvo2_editor_mainLayer_addon");
    desk.open(1); // paints the pictures, which stay
    for (auto _ : state) {
        std::unique_ptr<QWidget> layers[3];
        for (int i = 0; i < 3; ++i) {
            layers[i] = desk.open(i + 1);
            layers[i]->show();
        }
        QCoreApplication::processEvents();
        state.PauseTiming();
        for (auto& layer : layers) layer.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(open_input_overview)->Unit(benchmark::kMillisecond);

} // namespace
