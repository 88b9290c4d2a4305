/*
 * Paints meters, rows of lamps and send bars. Level and reduction meters are painted at full
 * length, and their marks and colour borders take their places from the same table of lengths, so
 * they agree with each other. For lamps, the cell's row is the number that are lit.
 */
#include "widgets/artwork/recipes.h"
#include "widgets/artwork/theme.h"
#include "widgets/graphs/meterlevels.h"

#include <QPainter>

namespace art {
namespace {

// A row of small lamps, the first `count` of them lit.
void drawLamps(QPainter& painter, const QRectF& box, int lamps, int count, const QColor& lit) {
    const qreal pitch = box.width() / lamps;
    const qreal side = std::min(pitch - 1, box.height() - 2);
    for (int i = 0; i < lamps; ++i) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(i < count ? lit : theme::hairline.darker(120));
        painter.drawRoundedRect(QRectF(i * pitch, (box.height() - side) / 2, pitch - 1, side), 1, 1);
    }
}

// Thin dark marks every 6 dB let lengths be read without colours.
void drawMarks(QPainter& painter, const QRectF& box, Levels table) {
    // The last mark is at -84 dB. Lengths count from the foot of the meter, hence the subtraction
    // from the height.
    for (int decibels = -6; decibels > -90; decibels -= 6) {
        const int length = meterlevels::lengthAt(table, meterlevels::levelOf(decibels));
        painter.fillRect(QRectF(0, box.height() - length, box.width(), 0.5), theme::well);
    }
}

} // namespace

// The table is a span, which only points to its steps, so they must live as long as the recipe
// does.
Recipe levelMeter(Levels table, bool lit) {
    return [table, lit](QPainter& painter, const Cell& cell) {
        const auto rowOf = [&](int level) { return cell.box.height() - meterlevels::lengthAt(table, level); };
        painter.fillRect(cell.box, lit ? theme::on : theme::meterUnlit);
        if (!lit) return;
        // The whole cell already has the lowest zone's colour. The upper zones are laid over it
        // from the top down, the shorter one last, or the longer one would hide it.
        painter.fillRect(QRectF(0, 0, cell.box.width(), rowOf(meterlevels::levelOf(-18))), theme::cue);
        painter.fillRect(QRectF(0, 0, cell.box.width(), rowOf(meterlevels::topLevel - 1)), theme::alert);
        drawMarks(painter, cell.box, table);
    };
}

Recipe reductionMeter(Levels table, bool lit, const QColor& colour) {
    return [=](QPainter& painter, const Cell& cell) {
        painter.fillRect(cell.box, lit ? colour : theme::meterUnlit);
        if (lit) drawMarks(painter, cell.box, table);
    };
}

Recipe overLamp(bool lit) {
    return [lit](QPainter& painter, const Cell& cell) {
        painter.fillRect(cell.box, lit ? theme::alert : theme::meterUnlit);
    };
}

Recipe reductionSteps() {
    return [](QPainter& painter, const Cell& cell) {
        drawLamps(painter, cell.box, cell.rows - 1, cell.row, theme::cue);
    };
}

Recipe gateStates() {
    return [](QPainter& painter, const Cell& cell) {
        // The row is the index here, so a picture may have at most four rows. With four there are
        // three lamps: row 2 lights two of them in the third colour. Row 0 lights none, so its
        // colour is never seen.
        const QColor colours[] = {theme::unlit, theme::alert, theme::cue, theme::on};
        const int lamps = cell.rows - 1;
        drawLamps(painter, cell.box, lamps, cell.row, colours[cell.row]);
    };
}

Recipe sendBar(const QColor& bus, bool on, bool preFader) {
    return [colour = on ? bus : theme::sendOff, preFader](QPainter& painter, const Cell& cell) {
        const QRectF bar = cell.box.adjusted(0, 1, 0, -1);
        painter.fillRect(bar, colour);
        // Covering the inside leaves one point of colour at the left, top and bottom; the right
        // end stays open.
        if (preFader) painter.fillRect(bar.adjusted(1, 1, 0, -1), theme::well);
    };
}

Recipe sendCap() {
    return [](QPainter& painter, const Cell& cell) {
        painter.fillRect(QRectF(cell.box.center().x() - 0.5, 0, 1, cell.box.height()), Qt::white);
    };
}

} // namespace art
