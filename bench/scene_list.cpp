#include "tests/addons/loadedaddon.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

namespace {

// The scene list with 300 scenes in the console and 300 in the file, from the request until it is painted.
void scene_list(benchmark::State& state) {
    LoadedAddOn desk("talvo2_libtemplate_addon");
    for (const bool inFile : {false, true})
        for (int number = 1; number <= 300; ++number) {
            QObject* scene = nullptr;
            desk.memory().MAPI_libraryInfo(0, number, &scene, nullptr, inFile, 0);
            scene->setProperty("lib_store", -1);
        }
    desk.open(1); // paints the pictures, which stay
    for (auto _ : state) {
        const auto window = desk.open(1);
        window->show();
        QCoreApplication::processEvents();
    }
}
BENCHMARK(scene_list)->Unit(benchmark::kMillisecond);

} // namespace
