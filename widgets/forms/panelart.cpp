#include "widgets/forms/panelart.h"

#include "memapi/faderlaw.h"
#include "widgets/artwork/scales.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"

#include <QPainter>

namespace forms {

Plan::Plan(const std::vector<Row>& rows, const QString& panel) {
    // Parents come before their children, so each rectangle is known when it is needed.
    QHash<QString, QPointF> corners{{panel, {}}};
    for (const Row& row : expanded(rows)) {
        if (row.object == panel) {
            m_whole = QRectF({}, row.rectangle.size());
        } else if (corners.contains(row.parent)) {
            const QRectF place = QRectF(row.rectangle).translated(corners.value(row.parent));
            corners.insert(row.object, place.topLeft());
            m_rectangles.insert(row.object, place);
        }
    }
}

QRectF Plan::at(const QString& object) const {
    const auto found = m_rectangles.constFind(object);
    if (found == m_rectangles.constEnd()) throw std::logic_error("the panel has no " + object.toStdString());
    return *found;
}

art::Recipe panelGround(const std::vector<Row>& rows, const QString& panel,
                        const std::vector<Print>& prints) {
    return [plan = Plan(rows, panel), prints](QPainter& painter, const art::Cell&) {
        for (const Print& print : prints) {
            painter.save();
            print(painter, plan);
            painter.restore();
        }
    };
}

namespace print {
namespace {

constexpr qreal lineHeight = 9;

void drawWords(QPainter& painter, const QRectF& box, const QString& text,
               Qt::Alignment alignment = Qt::AlignCenter) {
    theme::drawText(painter, box, text, theme::caption, theme::captionSize, alignment);
}

// One mark of a scale with its number, which stands beyond the mark.
void drawMark(QPainter& painter, qreal x, qreal y, int length, int number, const QColor& colour) {
    painter.fillRect(QRectF(std::min(x, x + length), y, std::abs(length), 1), colour);
    const qreal width = 16;
    const QRectF box(length < 0 ? x + length - 2 - width : x + length + 1, y - 4, width, lineHeight);
    theme::drawText(painter, box, QString::number(std::abs(number)), colour, theme::scaleSize,
                    length < 0 ? Qt::AlignRight : Qt::AlignLeft);
}

} // namespace

Print plate(const QMarginsF& room) {
    return [room](QPainter& painter, const Plan& plan) {
        const QRectF face = plan.whole().marginsRemoved(room);
        painter.setPen(Qt::NoPen);
        painter.setBrush(theme::shadow);
        painter.drawRoundedRect(face.adjusted(0, 1, 0, 1), 4, 4);
        painter.setBrush(theme::hairline);
        painter.drawRoundedRect(face, 4, 4);
        painter.setBrush(theme::panel);
        painter.drawRoundedRect(face.adjusted(0, 1, 0, 0), 4, 4);
    };
}

Print ground() {
    return
        [](QPainter& painter, const Plan&) { painter.fillRect(painter.clipBoundingRect(), theme::ground); };
}

Print heading(const QString& text, const QRectF& box) {
    return [=](QPainter& painter, const Plan&) {
        painter.translate(box.topLeft());
        art::heading({text})(painter, {QRectF({}, box.size())});
    };
}

Print groove(const QPointF& from, const QPointF& to) {
    return [=](QPainter& painter, const Plan&) { art::drawGroove(painter, from, to); };
}

Print above(const QString& object, const QString& text, qreal distance, qreal aside) {
    return [=](QPainter& painter, const Plan& plan) {
        const QRectF at = plan.at(object);
        drawWords(painter, {at.center().x() + aside - 40, at.top() - distance - lineHeight, 80, lineHeight},
                  text);
    };
}

Print below(const QString& object, const QString& text, qreal distance) {
    return [=](QPainter& painter, const Plan& plan) {
        const QRectF at = plan.at(object);
        drawWords(painter, {at.center().x() - 40, at.bottom() + distance, 80, lineHeight}, text);
    };
}

Print leftOf(const QString& object, const QString& text) {
    return [=](QPainter& painter, const Plan& plan) {
        const QRectF at = plan.at(object);
        drawWords(painter, {at.left() - 84, at.center().y() - lineHeight / 2, 80, lineHeight}, text,
                  Qt::AlignRight);
    };
}

Print near(const QString& object, const QRectF& box, const QString& text) {
    return [=](QPainter& painter, const Plan& plan) {
        drawWords(painter, box.translated(plan.at(object).topLeft()), text, Qt::AlignLeft);
    };
}

Print each(int count, const std::function<Print(int)>& print) {
    std::vector<Print> prints;
    for (int number = 1; number <= count; ++number) prints.push_back(print(number));
    return [prints](QPainter& painter, const Plan& plan) {
        for (const Print& one : prints) one(painter, plan);
    };
}

Print recess(const QString& object) {
    return [object](QPainter& painter, const Plan& plan) {
        art::drawWell(painter, plan.at(object).adjusted(-1, -1, 1, 1));
    };
}

Print faderScale(const QString& fader, int capHeight) {
    return [=](QPainter& painter, const Plan& plan) {
        const QRectF at = plan.at(fader);
        const int travel = int(at.height()) - capHeight;
        for (const int level : {10, 5, 0, -5, -10, -20, -30, -40, -60}) {
            const int position = faderPosition(faderValueAtLevel(100 * level), travel);
            const qreal y = at.top() + travel - position + std::floor(capHeight / 2.0);
            drawMark(painter, at.left() - 1, y, level == 0 ? -6 : -4, level,
                     level == 0 ? theme::value : theme::scale);
        }
    };
}

Print meterScale(const QString& meter, art::Levels table, const std::vector<int>& levels, qreal distance) {
    return [=](QPainter& painter, const Plan& plan) {
        const QRectF at = plan.at(meter);
        const qreal x = distance < 0 ? at.left() + distance : at.right() + distance;
        for (const int decibels : levels) {
            const int length = meterlevels::lengthAt(table, meterlevels::levelOf(decibels));
            drawMark(painter, x, at.bottom() - length, distance < 0 ? -2 : 2, decibels, theme::scale);
        }
    };
}

Print equalizerScale(const QString& graph) {
    return [graph](QPainter& painter, const Plan& plan) {
        const QRectF at = plan.at(graph);
        const std::pair<double, const char*> frequencies[] = {
            {20, "20"}, {100, "100"}, {1000, "1k"}, {10000, "10k"}};
        for (const auto& [hertz, text] : frequencies) {
            const qreal x = at.left() + scales::frequencyX(hertz, int(at.width())) + 0.5;
            theme::drawText(painter, {x - 12, at.bottom() + 2, 24, lineHeight}, text, theme::scale,
                            theme::scaleSize);
        }
        for (const int gain : {18, 12, 6, 0, -6, -12, -18}) {
            const qreal y = at.top() + scales::gainY(gain, int(at.height()));
            const QString text = gain > 0 ? QString("+%1").arg(gain) : QString::number(gain);
            theme::drawText(painter, {at.left() - 23, y - 4, 20, lineHeight}, text, theme::scale,
                            theme::scaleSize, Qt::AlignRight);
        }
    };
}

Print dynamicsScale(const QString& graph) {
    return [graph](QPainter& painter, const Plan& plan) {
        const QRectF at = plan.at(graph);
        for (const int level : {0, -20, -40, -60}) {
            const qreal way = scales::dynamicsAt(level, int(at.width()));
            const QString text = QString::number(level);
            theme::drawText(painter, {at.left() - 18, at.bottom() - way - 5, 15, lineHeight}, text,
                            theme::scale, theme::scaleSize, Qt::AlignRight);
            theme::drawText(painter, {at.left() + way - 10, at.bottom() + 2, 20, lineHeight}, text,
                            theme::scale, theme::scaleSize);
        }
    };
}

} // namespace print
} // namespace forms
