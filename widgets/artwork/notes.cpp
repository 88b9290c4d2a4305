#include "utilities/images.h"
#include "widgets/artwork/art.h"
#include "widgets/artwork/theme.h"

#include <QPainter>

// The values of effects that follow the tempo are notes. The memory gives them as pictures that it asks for
// by name: "talvo_000" to "talvo_014" from none to the longest one, and "talvo_100" to "talvo_112" for the
// speeds of modulators, which have no use for the shortest.

namespace art {
namespace {

struct Note {
    const char* text;
    int flags; // on the stem; none from the quarter on
};
constexpr Note notes[] = {{"----", 0},  {"1/32T", 3}, {"1/16T", 2}, {"1/16", 2}, {"1/8T", 1},
                          {"1/16.", 2}, {"1/8", 1},   {"1/4T", 0},  {"1/8.", 1}, {"1/4", 0},
                          {"1/4.", 0},  {"1/2", 0},   {"1/2.", 0},  {"1/1", 0},  {"2/1", 0}};
constexpr int half = 11, whole = 13, breve = 14; // the first of each length

void drawSign(QPainter& painter, int number) {
    const QRectF head(1, 6.2, 4.2, 3);
    painter.setPen(QPen(theme::value, 0.8));
    painter.setBrush(number < half ? QBrush(theme::value) : Qt::NoBrush);
    painter.drawEllipse(head);
    if (number >= breve) {
        painter.drawLine(QPointF(0.3, 5.4), QPointF(0.3, 10));
        painter.drawLine(QPointF(5.9, 5.4), QPointF(5.9, 10));
    }
    if (number >= whole) return;
    const QPointF top(head.right(), 1);
    painter.drawLine(QPointF(head.right(), head.center().y()), top);
    for (int flag = 0; flag < notes[number].flags; ++flag)
        painter.drawLine(top + QPointF(0, 1.7 * flag), top + QPointF(2.6, 1.7 * flag + 1.8));
    if (QByteArrayView(notes[number].text).endsWith('.')) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(theme::value);
        painter.drawEllipse(QPointF(7.4, 7.7), 0.8, 0.8);
    }
}

Recipe note(int number) {
    return [number](QPainter& painter, const Cell& cell) {
        constexpr qreal sign = 10;
        if (number) drawSign(painter, number);
        theme::drawText(painter, cell.box.adjusted(number ? sign : 0, 0, 0, 0), notes[number].text,
                        theme::value);
    };
}

bool addNotes() {
    constexpr int ofSpeeds = 100, shortestOfSpeeds = 2;
    constexpr QSize size(39, 11);
    std::vector<Picture> pictures;
    for (int number = 0; number < int(std::size(notes)); ++number) {
        pictures.push_back({QString::asprintf("talvo_%03d", number), note(number), size});
        if (number >= shortestOfSpeeds)
            pictures.push_back(
                {QString::asprintf("talvo_%03d", number - shortestOfSpeeds + ofSpeeds), note(number), size});
    }
    add(pictures);
    NS_Utilities::setImageFactory([](const QString& name) { return find(name) ? pixmap(name) : QPixmap(); });
    return true;
}

[[maybe_unused]] const bool added = addNotes();

} // namespace
} // namespace art
