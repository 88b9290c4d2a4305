#pragma once

#include "widgets/artwork/art.h"
#include "widgets/artwork/theme.h"
#include "widgets/graphs/meterlevels.h"

#include <QColor>
#include <vector>

// The ways in which pictures are painted. A catalogue row names one and gives it what is special about the
// picture; the state or position comes from the cell's row.
namespace art {

// A line drawing on a key, inside its legend's box.
using Glyph = std::function<void(QPainter&, const QRectF& box, const QColor& colour)>;

// Keys. Rows: on, off, pressed, disabled. With two rows the key has no state of its own and shows pressed and
// normal. Without a row for disabled, controls grey the one of their state.
Recipe key(const QString& legend, const QColor& lit);
Recipe key(const Glyph& glyph, const QColor& lit);

// The recipe's rows from the bottom up, for buttons that swap their images.
Recipe swapped(const Recipe& recipe);

namespace glyph {
Glyph arrow(int degrees); // 0 points right, then clockwise
Glyph polarity();
Glyph highShelf();
Glyph lowShelf();
Glyph highPass();
Glyph lowPass();
} // namespace glyph

// A rotary control seen from above; rows run from -135 to +135 degrees. The ring is filled from the left end
// or from twelve o'clock; or it only marks the pointer's place, for knobs that serve both kinds of values.
enum class RingFrom { left, centre, pointer };
Recipe knob(const QColor& ring, RingFrom from = RingFrom::left);

// A fader's cap; the line across it is what one reads.
Recipe faderCap(const QColor& line = Qt::white);
// The groove that a cap of the given size runs in.
Recipe faderSlot(QSize control, int capHeight);

// Printed words, a text for each row. A heading draws a line on to the end of its width.
Recipe caption(const std::vector<QString>& texts, Qt::Alignment alignment = Qt::AlignCenter);
// Captions side by side, each as wide as the control under it.
Recipe captionsInColumns(const std::vector<QString>& texts, int width, int pitch);
// L and R under pairs of meters, in row 1 only. `lefts` are the middles of the left meters.
Recipe pairLetters(const std::vector<qreal>& lefts, qreal toRight);
Recipe heading(const std::vector<QString>& texts);
// Headings beside each other, each from its left to its right end.
struct HeadingPart {
    std::vector<QString> texts;
    qreal left, right;
};
Recipe headings(const std::vector<HeadingPart>& parts);
// A bus number in its colour, or any other coloured word.
Recipe number(const QString& text, const QColor& colour);

// The recess under a value.
Recipe valueBox();

// One word or dot that lights. Rows: off, on.
Recipe lamp(const QString& text, const QColor& lit);
Recipe dot(const QColor& lit);
// The mark of a set cell in a grid, plain to see on the cursor's bars as well.
Recipe ball(const QColor& colour);
// A column of words, all lit or all dark: controls compose the two pictures.
Recipe bits(const std::vector<QString>& texts, const QColor& lit, bool on);
// Lamps: steps of gain reduction, row 0 none; and the states of a gate: off, closed, reducing, open.
Recipe reductionSteps();
Recipe gateStates();

// Level meters: the lit picture is shown in part, over the unlit one.
using Levels = std::span<const meterlevels::Step>;
Recipe levelMeter(Levels table, bool lit);
Recipe reductionMeter(Levels table, bool lit, const QColor& colour = theme::cue);
Recipe overLamp(bool lit);

// A send's level bar (filled after the fader, outlined before it, grey when off) and the mark at its end.
Recipe sendBar(const QColor& bus, bool on, bool preFader);
Recipe sendCap();

// Grounds of graphs; axes are those of the widgets that draw on them.
Recipe equalizerGraph(QSize widget);
Recipe dynamicsGraph();
// Handles on a curve, a row for each; the last row is the high-pass filter's.
Recipe curveHandle();

// The picture of what a channel carries; even columns are inputs, odd ones outputs.
Recipe channelIcon();

} // namespace art
