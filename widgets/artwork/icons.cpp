#include "widgets/artwork/recipes.h"
#include "widgets/artwork/theme.h"

#include <iterator>
#include <QLinearGradient>
#include <QPainter>
#include <QPainterPath>
#include <QStringList>

namespace art {
namespace {

// Line drawings on a grid of 32 by 32. A letter and its numbers: M and L as in a pen's moves, C a curve, Z
// closes, O an ellipse (centre, radii), R a rounded rectangle (corner, size, radius). Shapes are tinted,
// lines are not.
struct Drawing {
    const char* subject;
    const char* shapes;
    const char* lines;
};

// In the order of the console's list of channel icons.
constexpr Drawing drawings[] = {
    {"Kick", "O 16 15 13 13", "O 16 15 10 10 O 16 15 2 2 M 7 25 L 4 30 M 25 25 L 28 30"},
    {"Snare", "M 4 14 C 4 10 28 10 28 14 L 28 23 C 28 28 4 28 4 23 Z",
     "M 4 14 C 4 18 28 18 28 14 M 9 17 L 9 26 M 16 18 L 16 27 M 23 17 L 23 26 M 3 4 L 17 13 M 29 4 L 20 12"},
    {"Hi-Hat", "M 3 12 L 14 8 L 18 8 L 29 12 Z M 3 14.5 L 29 14.5 L 18 18 L 14 18 Z",
     "M 16 2 L 16 8 M 16 18 L 16 30 M 9 30 L 16 24 L 23 30"},
    {"Tom", "M 6 9 C 6 5 26 5 26 9 L 26 24 C 26 29 6 29 6 24 Z",
     "M 6 9 C 6 13 26 13 26 9 M 11 15 L 11 21 M 21 15 L 21 21 M 16 16 L 16 22"},
    {"DrumKit", "O 16 22 7.5 7.5 R 7 9 8 6 1.5 R 17 9 8 6 1.5",
     "M 1 7 L 8 4 M 24 4 L 31 7 M 4.5 6 L 4.5 30 M 27.5 6 L 27.5 30 O 16 22 2 2"},
    {"Perc.", "M 3 9 C 3 6 14 6 14 9 L 11.5 28 L 5.5 28 Z M 17 12 C 17 9 29 9 29 12 L 26.5 28 L 19.5 28 Z",
     "M 3 9 C 3 12 14 12 14 9 M 17 12 C 17 15 29 15 29 12"},
    {"A.Bass",
     "M 16 29 C 7 29 7 24 9 21 C 11 19 11 18 10 17 C 8 14 12 11 16 11 C 20 11 24 14 22 17 C 21 18 21 19 23 "
     "21 C "
     "25 24 25 29 16 29 Z",
     "M 16 2 L 16 24 M 16 29 L 16 32 M 13 4 L 19 4 M 13 7 L 19 7 M 13 24 L 19 24"},
    {"Strings",
     "M 12 30 C 5 30 5 26 7 23.5 C 8.5 22 8.5 21 8 20 C 6.5 17.5 9 15.5 12 15.5 C 15 15.5 17.5 17.5 16 20 C "
     "15.5 "
     "21 15.5 22 17 23.5 C 19 26 19 30 12 30 Z",
     "M 12 4 L 12 26 M 10 6 L 14 6 M 10 26 L 14 26 M 21 29 L 28 3 M 23 30 L 30 4 M 28 3 L 30 4"},
    {"E.Bass",
     "M 12 30 C 7 29 8 24 10.5 22 C 8 19 8 16 12 17 L 14 20 L 18 20 L 21 14 C 25 14 23 19 22 21.5 C 25 25 24 "
     "30 20 "
     "30 Z",
     "M 16 6 L 16 25 M 14 1 L 18 1 L 18 7 L 14 7 Z M 19.5 2 L 21 2 M 19.5 4.5 L 21 4.5 M 13 26 L 19 26"},
    {"A.Guitar",
     "M 16 30 C 7 30 7 23 10.5 20.5 C 12.5 19 11 17.5 11.5 16 C 12.5 12.5 19.5 12.5 20.5 16 C 21 17.5 19.5 "
     "19 21.5 "
     "20.5 C 25 23 25 30 16 30 Z",
     "O 16 20.5 2 2 M 16 6 L 16 18 M 14 1 L 18 1 L 18 6 L 14 6 Z M 13 26 L 19 26"},
    {"E.Guitar",
     "M 13 30 C 7 30 8 24 10 22 C 8 20 7 15 11 15 L 14 19 L 18 19 L 21 15 C 25 15 24 20 22 22 C 24 24 25 30 "
     "19 30 Z",
     "M 16 7 L 16 22 M 14 7 L 13 1 L 19 2 L 18 7 Z M 13 22.5 L 19 22.5 M 13 25.5 L 19 25.5"},
    {"BassAmp", "R 5 2 22 28 2",
     "M 5 9 L 27 9 O 16 19.5 7.5 7.5 O 16 19.5 2.5 2.5 M 9 5.5 L 11 5.5 M 15 5.5 L 17 5.5"},
    {"GuitarAmp", "R 2 6 28 22 2",
     "M 2 12 L 30 12 O 10 20 5 5 O 22 20 5 5 M 12 6 L 12 4 L 20 4 L 20 6 M 6 9 L 8 9 M 12 9 L 14 9"},
    {"Trumpet", "M 2 12 L 20 12 C 25 12 28 9 30 6 L 30 21 C 28 18 25 15 20 15 L 2 15 Z",
     "M 2 10 L 2 17 M 9 15 L 9 19 C 9 24 21 24 21 19 L 21 15 M 11 8 L 11 12 M 15 8 L 15 12 M 19 8 L 19 12"},
    {"Trombone", "M 8 8 L 20 8 C 25 8 28 6 30 3 L 30 17 C 28 13 25 11 20 11 L 8 11 Z",
     "M 8 8 C 3 8 3 19 8 19 L 26 19 M 2 26 L 26 26 C 31 26 31 19 26 19 M 2 24 L 2 28 M 17 11 L 17 19"},
    {"Saxophone", "M 12 5 L 14 5 L 16 20 C 16 25 20 25 20 20 L 19 13 L 29 11 L 26 22 C 25 31 12 32 11.5 22 Z",
     "M 12 5 C 11 2 7 2 5 5 L 3 5 M 14 11 L 17 11 M 14.5 15 L 17.5 15"},
    {"Piano", "M 4 29 L 4 8 C 4 2 14 2 15 9 C 16 15 19 14 23 15.5 C 27 17 28 20 28 29 Z",
     "M 4 23 L 28 23 M 9 23 L 9 29 M 14 23 L 14 29 M 19 23 L 19 29 M 24 23 L 24 29"},
    {"Organ", "R 3 14 4 14 1 R 8.5 8 4 20 1 R 14 3 4 25 1 R 19.5 8 4 20 1 R 25 14 4 14 1",
     "M 2 31 L 30 31 M 3 23 L 7 23 M 8.5 22 L 12.5 22 M 14 21 L 18 21 M 19.5 22 L 23.5 22 M 25 23 L 29 23"},
    {"Keyboard", "R 1 10 30 13 1.5",
     "M 1 14 L 31 14 M 6 18 L 6 23 M 11 14 L 11 23 M 16 18 L 16 23 M 21 18 L 21 23 M 26 14 L 26 23"},
    {"Male", "O 16 10 5.5 7 M 3 30 C 3 21 11 20 16 20 C 21 20 29 21 29 30 Z",
     "M 10.5 8 C 13 8 18 7 19 4.5 M 16 30 L 13 20.5 M 16 30 L 19 20.5"},
    {"Female", "O 16 10 5 6.5 M 5 30 C 5 22 11 21 16 21 C 21 21 27 22 27 30 Z",
     "M 8 20 C 10 17 8 12 9 8 C 10 1 22 1 23 8 C 24 12 22 17 24 20 M 11 9 C 14 9 17 7 17 4.5"},
    {"Choir", "O 16 8 4 5 O 6 12 3.5 4.5 O 26 12 3.5 4.5 M 8 30 C 8 18 12 16 16 16 C 20 16 24 18 24 30 Z",
     "M 1 30 C 1 22 3 19.5 7 19.5 M 31 30 C 31 22 29 19.5 25 19.5 O 16 10 1 1.2 O 6 14 0.8 1 O 26 14 0.8 1"},
    {"Dynamic", "O 22 9 7 7 M 15 10 L 21 16 L 7 29 L 3 25 Z",
     "M 17 4 L 27 14 M 26 3 L 16.5 13 M 12 18 L 14 20"},
    {"Condenser", "R 9 2 14 17 5 R 12 19 8 7 1",
     "M 9 11 L 23 11 M 13 3 L 13 11 M 16 2 L 16 11 M 19 3 L 19 11 M 16 26 L 16 31"},
    {"Wireless", "O 11 8 5 5 M 7.5 13 L 14.5 13 L 13 29 L 9 29 Z",
     "M 6 8 L 16 8 M 19 12 C 21 10 21 6 19 4 M 23 15 C 27 11 27 5 23 1 M 11 17 L 11 20 M 11 29 L 11 31"},
    {"Podium", "M 4 12 L 28 12 L 25 17 L 7 17 Z M 11 17 L 21 17 L 20 28 L 12 28 Z",
     "M 7 30.5 L 25 30.5 M 16 12 C 16 6 21 8 21 5 O 21 3.5 1.5 1.5"},
    {"Wedge", "M 2 26 L 11 7 L 30 13 L 30 26 Z", "O 16.5 17 5 4.5 O 16.5 17 1.5 1.5 M 24 16 L 26 22"},
    {"2way", "R 7 2 18 28 2", "O 16 8.5 3 3 O 16 20.5 6.5 6.5 O 16 20.5 2 2"},
    {"In-Ear", "O 12 11 7 7 R 17 12 8 6 2",
     "O 12 11 3 3 M 25 13 L 28 13 L 28 17 L 25 17 M 11 18 C 10 24 17 23 15 31"},
    {"Effector", "R 5 3 22 26 3",
     "O 11 9.5 2.5 2.5 O 21 9.5 2.5 2.5 M 5 16 L 27 16 O 16 22.5 3.5 3.5 M 16 5 L 16 6"},
    {"Media1", "O 16 16 13.5 13.5",
     "O 16 16 4 4 O 16 16 1 1 M 16 6 C 21 6 26 10 26 16 M 16 26 C 11 26 6 22 6 16"},
    {"Media2", "R 2 7 28 19 2",
     "O 10.5 15 3 3 O 21.5 15 3 3 M 13.5 15 L 18.5 15 M 8 26 L 10 21.5 L 22 21.5 L 24 26"},
    {"VTR", "R 2 11 19 14 2 M 21 16 L 30 11 L 30 25 L 21 20 Z",
     "O 7 6.5 3.5 3.5 O 15 6.5 3.5 3.5 M 6 16 L 10 16"},
    {"Mixer", "R 2 4 28 24 2",
     "M 8 8 L 8 24 M 16 8 L 16 24 M 24 8 L 24 24 M 5.5 18 L 10.5 18 M 13.5 12 L 18.5 12 M 21.5 20 L 26.5 20"},
    {"PC", "R 6 5 20 15 1.5 M 5 22 L 27 22 L 30 27 L 2 27 Z",
     "M 13 24.5 L 19 24.5 M 9 8 L 14 8 M 9 11 L 18 11"},
    {"Processor", "R 1 5 30 10 1.5 R 1 17 30 10 1.5",
     "M 5 10 L 14 10 O 20 10 1.5 1.5 O 26 10 1.5 1.5 M 5 22 L 14 22 O 20 22 1.5 1.5 O 26 22 1.5 1.5"},
    {"Audience", "O 6 18 3.5 3.5 O 16 18 3.5 3.5 O 26 18 3.5 3.5 O 11 8 3 3 O 21 8 3 3",
     "M 1 30 C 1 23 11 23 11 30 M 11 30 C 11 23 21 23 21 30 M 21 30 C 21 23 31 23 31 30 M 7 14 C 8 12 14 12 "
     "15 14 M "
     "17 14 C 18 12 24 12 25 14"},
    {"Star1",
     "M 16 2 L 20.1 11.4 L 30.3 12.4 L 22.6 19.2 L 24.8 29.1 L 16 23.9 L 7.2 29.1 L 9.4 19.2 L 1.7 12.4 L "
     "11.9 11.4 Z",
     ""},
    {"Star2", "O 16 16 14 14",
     "M 16 6 L 18.8 12.6 L 25.5 13 L 20.3 17.4 L 21.9 24 L 16 20.4 L 10.1 24 L 11.7 17.4 L 6.5 13 L 13.2 "
     "12.6 Z"},
    {"Blank", "", ""},
};

QPainterPath pathOf(const char* drawing) {
    QPainterPath path;
    const QStringList words = QString(drawing).split(' ', Qt::SkipEmptyParts);
    for (auto word = words.begin(); word != words.end();) {
        const char letter = (word++)->at(0).toLatin1();
        const auto next = [&] { return (word++)->toDouble(); };
        const auto point = [&] {
            const double x = next();
            return QPointF(x, next());
        };
        if (letter == 'M') {
            path.moveTo(point());
        } else if (letter == 'L') {
            path.lineTo(point());
        } else if (letter == 'C') {
            const QPointF first = point(), second = point();
            path.cubicTo(first, second, point());
        } else if (letter == 'Z') {
            path.closeSubpath();
        } else if (letter == 'O') {
            const QPointF centre = point(), radii = point();
            path.addEllipse(centre, radii.x(), radii.y());
        } else if (letter == 'R') {
            const QPointF corner = point(), size = point();
            const double radius = next();
            path.addRoundedRect(QRectF(corner, QSizeF(size.x(), size.y())), radius, radius);
        }
    }
    return path;
}

} // namespace

Recipe channelIcon() {
    return [](QPainter& painter, const Cell& cell) {
        const QColor ground = cell.column % 2 ? theme::outputName : theme::inputName;
        QLinearGradient light(0, 0, 0, cell.box.height());
        light.setColorAt(0, ground.lighter(115));
        light.setColorAt(0.7, ground);
        painter.fillRect(cell.box, light);

        const int subject = cell.column / 2;
        if (subject >= int(std::size(drawings))) return;
        // The channel's number and name stand to the left and below.
        constexpr qreal side = 34;
        painter.translate(cell.box.width() - side - 2, 2);
        painter.scale(side / 32, side / 32);
        const QColor ink(236, 242, 255);
        const QPen pen(ink, 1.3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
        painter.setPen(pen);
        painter.setBrush(QColor(ink.red(), ink.green(), ink.blue(), 60));
        painter.drawPath(pathOf(drawings[subject].shapes));
        painter.setBrush(Qt::NoBrush);
        painter.drawPath(pathOf(drawings[subject].lines));
    };
}

} // namespace art
