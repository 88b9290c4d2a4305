/*
 * Times how a grid bound to the running memory handles mouse moves, from sending the event until
 * the event queue has been worked off. Setup, binding and first painting happen before the loop.
 */
#include "bench/fixture.h"
#include "widgets/controls/grid/grid.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QMouseEvent>

namespace {

// A mouse move to another cell of the input patch, painted.
void grid_cursor(benchmark::State& state) {
    // Declared before the grid, so the grid goes first when both are destroyed.
    Running memory;
    CGrid grid;
    grid.setOrientation(CGrid::ChannelsDown);
    grid.setValueAsBitMask(false);
    grid.setHorCount(56);
    grid.setVerCount(120);
    grid.setCursorThickness(13);
    QPixmap ball(9, 9);
    ball.fill(Qt::green);
    grid.setBallImg(ball);
    grid.setNamedAddress("FEkPatchInInput/kPatchIn");
    memory.api->MAPI_bindProxy(&grid, 0);
    grid.show();
    QEnterEvent enter({}, {}, {});
    QCoreApplication::sendEvent(&grid, &enter);
    QCoreApplication::processEvents();
    int cell = 0;
    for (auto _ : state) {
        // Runs from 0 to 49 and round again, so the pointer goes diagonally from (5, 5) to (1475,
        // 740) and never stays put.
        cell = (cell + 1) % 50;
        const QPointF at(cell * 30 + 5, cell * 15 + 5);
        QMouseEvent move(QEvent::MouseMove, at, grid.mapToGlobal(at), Qt::NoButton, {}, {});
        QCoreApplication::sendEvent(&grid, &move);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(grid_cursor)->Unit(benchmark::kMicrosecond);

} // namespace
