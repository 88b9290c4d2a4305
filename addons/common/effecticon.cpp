#include "addons/common/effecticon.h"

#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"

#include <QPainter>
#include <QPainterPath>

#include <cmath>
#include <cstring>
#include <functional>
#include <numbers>

namespace {

// A letter for each of the shapes below; effects of two parts have both.
struct Icon {
    const char* shapes;
    const char* name;
};

constexpr Icon icons[effectIconCount] = {
    {"R", "HALL"},         {"R", "ROOM"},        {"R", "STAGE"},       {"R", "PLATE"},
    {"E", "EARLY REF"},    {"G", "GATE"},        {"V", "REVERSE"},     {"D", "MONO"},
    {"D", "STEREO"},       {"DM", "MOD DELAY"},  {"D", "L C R"},       {"D", "ECHO"},
    {"M", "CHORUS"},       {"M", "FLANGE"},      {"M", "SYMPHONIC"},   {"M", "PHASER"},
    {"P", "AUTO PAN"},     {"T", "TREMOLO"},     {"H", "HQ PITCH"},    {"H", "DUAL PITCH"},
    {"P", "ROTARY"},       {"T", "RING MOD"},    {"F", "MOD FILTER"},  {"X", "DISTORTION"},
    {"X", "AMP"},          {"F", "DYNA FILTER"}, {"M", "DYNA FLANGE"}, {"M", "DYNA PHASER"},
    {"RM", "REV+CHO"},     {"RM", "REV>CHO"},    {"RM", "REV+FLA"},    {"RM", "REV>FLA"},
    {"RM", "REV+SYM"},     {"RM", "REV>SYM"},    {"RP", "REV>PAN"},    {"DE", "DLY+ER"},
    {"DE", "DLY>ER"},      {"DR", "DLY+REV"},    {"DR", "DLY>REV"},    {"XD", "DIST>DLY"},
    {"F", "MULTI FILTER"}, {"Z", "FREEZE"},      {"R", "ST REVERB"},   {"R", "REVERB 5.1"},
    {"R", "OCTA"},         {"P", "PAN 5.1"},     {"M", "CHORUS 5.1"},  {"M", "FLANGE 5.1"},
    {"M", "SYMPHO 5.1"},   {"K", "M.BAND DYNA"}, {"K", "COMP 5.1"},    {"K", "COMPAND 5.1"},
    {"K", "TORVA"},        {"K", "TORVAS"},      {"K", "GALEN"},       {"K", "GALENS"},
    {"F", "MARLO"},        {"X", "REELO"},       {"R", "KESTA HALL"},  {"R", "KESTA ROOM"},
    {"R", "KESTA PLATE"},  {"K", "M.BAND COMP"}, {"E", "ROOM ER"},     {"P", "DOPPLER"},
    {"P", "ROTATION"},     {"M", "SPINDA"},      {"M", "VNTG PHASER"}, {"M", "DUAL PHASER"}};

// Strokes side by side whose heights follow a law over 0 to 1.
void bars(QPainter& painter, const QRectF& box, int count, const std::function<double(double)>& height) {
    for (int i = 0; i < count; ++i) {
        const double x = box.left() + (i + 0.5) * box.width() / count;
        const double length = box.height() * height(double(i) / (count - 1));
        painter.drawLine(QPointF(x, box.bottom()), QPointF(x, box.bottom() - length));
    }
}

void curve(QPainter& painter, const QRectF& box, const std::function<double(double)>& height) {
    QPainterPath path;
    constexpr int steps = 32;
    for (int i = 0; i <= steps; ++i) {
        const double at = double(i) / steps;
        const QPointF point(box.left() + at * box.width(), box.bottom() - height(at) * box.height());
        i ? path.lineTo(point) : path.moveTo(point);
    }
    painter.drawPath(path);
}

double wave(double at, double cycles) { return 0.5 + 0.45 * std::sin(2 * std::numbers::pi * cycles * at); }

void draw(QPainter& painter, const QRectF& box, char shape) {
    switch (shape) {
    case 'R':
        return bars(painter, box, 12, [](double at) { return std::exp(-2.5 * at); });
    case 'E':
        return bars(painter, box, 9,
                    [](double at) { return 0.35 + 0.6 * std::abs(std::cos(11 * at)) * (1 - at); });
    case 'G':
        return bars(painter, box, 12, [](double at) { return at < 0.7 ? 0.9 - 0.2 * at : 0.06; });
    case 'V':
        return bars(painter, box, 12, [](double at) { return at < 0.8 ? 0.1 + at : 0.06; });
    case 'D':
        return bars(painter, box, 4, [](double at) { return 1 - 0.75 * at; });
    case 'M':
        curve(painter, box, [](double at) { return wave(at, 2); });
        return curve(painter, box, [](double at) { return wave(at + 0.12, 2); });
    case 'P':
        painter.drawArc(box.adjusted(box.width() / 4, 1, -box.width() / 4, 0), 40 * 16, 280 * 16);
        return curve(painter, box, [](double at) { return 0.5 + 0 * at; });
    case 'T':
        return curve(painter, box, [](double at) { return 0.5 + (wave(at, 9) - 0.5) * std::sin(3.14 * at); });
    case 'H':
        curve(painter, box, [](double at) { return at < 0.5 ? 0.2 : 0.8; });
        return bars(painter, box, 2, [](double at) { return 0.2 + 0.6 * at; });
    case 'X':
        return curve(painter, box, [](double at) { return std::clamp(wave(at, 2) * 2 - 0.5, 0.1, 0.9); });
    case 'F':
        return curve(painter, box,
                     [](double at) { return 0.15 + 0.8 * std::exp(-30 * (at - 0.5) * (at - 0.5)); });
    case 'K':
        return curve(painter, box, [](double at) { return at < 0.5 ? 1.3 * at : 0.65 + 0.3 * (at - 0.5); });
    case 'Z':
        return painter.drawRect(box.adjusted(box.width() / 3, 3, -box.width() / 3, -3));
    }
}

} // namespace

art::Recipe effectIcon() {
    return [](QPainter& painter, const art::Cell& cell) {
        const Icon& icon = icons[cell.row % effectIconCount];
        art::drawWell(painter, cell.box);
        constexpr double words = 10;
        QRectF field = cell.box.adjusted(5, 4, -5, -words - 2);
        const int count = int(std::strlen(icon.shapes));
        if (count > 1) field.setWidth(field.width() / 2 - 3);
        painter.setBrush(Qt::NoBrush);
        painter.setPen(QPen(theme::processing, 1.4, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        for (int i = 0; i < count; ++i)
            draw(painter, field.translated(i * (field.width() + 6), 0), icon.shapes[i]);
        theme::drawText(painter,
                        {cell.box.left() + 1, cell.box.bottom() - words, cell.box.width() - 2, words - 1},
                        icon.name, theme::value, theme::captionSize);
    };
}
