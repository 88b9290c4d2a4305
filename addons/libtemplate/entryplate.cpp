#include "addons/libtemplate/entryplate.h"

#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"

#include <QPainter>

void drawSign(QPainter& painter, const QRectF& box, qreal tip) {
    painter.setBrush(theme::on);
    painter.drawPolygon(
        QPolygonF({box.topLeft(), box.topRight() - QPointF(tip, 0), QPointF(box.right(), box.center().y()),
                   box.bottomRight() - QPointF(tip, 0), box.bottomLeft()}));
}

EntryPlate::EntryPlate(Role role, QWidget* parent, const char* name)
    : QWidget(parent)
    , m_role(role) {
    setObjectName(name);
    setMinimumSize(200, 38);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void EntryPlate::show(const Text& text) {
    if (text == m_text) return;
    m_text = text;
    setAccessibleName(
        QStringList{text.caption, text.number, text.title, text.remark, text.place}.join(' ').simplified());
    update();
}

void EntryPlate::paintEvent(QPaintEvent*) {
    constexpr qreal sign = 62, tip = 9, placeWidth = 88;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRectF box = rect();
    const bool current = m_role == Current, empty = m_text.number.isEmpty();
    painter.setPen(Qt::NoPen);
    if (current || empty) {
        art::drawWell(painter, box);
    } else {
        painter.setBrush(theme::select);
        painter.drawRoundedRect(box, theme::radius, theme::radius);
    }
    if (current && !empty) {
        painter.setPen(Qt::NoPen);
        drawSign(painter, {box.left() + 2, box.top() + 2, sign, box.height() - 4}, tip);
    }
    const QColor words = current || empty ? theme::value : theme::darkLegend;
    const QRectF number(box.left() + 2, box.top(), sign - tip + 2, box.height());
    theme::drawText(painter, number, m_text.number, theme::darkLegend, 24);

    const qreal left = empty ? 8 : sign + 8, right = box.right() - (m_text.place.isEmpty() ? 4 : placeWidth);
    const QRectF caption(left, 3, right - left, 11);
    theme::drawText(painter, caption, m_text.caption, current || empty ? theme::caption : theme::darkLegend,
                    9, Qt::AlignLeft);
    theme::drawText(painter, {left, 14, right - left, box.height() - 15}, m_text.title, words, 16,
                    Qt::AlignLeft);
    if (!m_text.place.isEmpty()) {
        const QRectF place(right + 8, 3, placeWidth - 12, 11);
        theme::drawText(painter, place, "FOR", empty ? theme::caption : theme::darkLegend, 9, Qt::AlignLeft);
        theme::drawText(painter, {place.left(), 14, place.width(), box.height() - 15}, m_text.place, words,
                        16, Qt::AlignLeft);
    }
    if (m_text.remark.isEmpty()) return;
    const QRectF label(right - 56, 3, 56, 13);
    painter.setPen(Qt::NoPen);
    painter.setBrush(current ? theme::cue : theme::darkLegend);
    painter.drawRoundedRect(label, theme::radius, theme::radius);
    theme::drawText(painter, label, m_text.remark, current ? theme::darkLegend : theme::select, 9.5);
}
