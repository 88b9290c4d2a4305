/*
 * Two widgets that replace the stock painting in one case and otherwise leave it to their Qt base
 * class: the label when it has text, the frame when either roundness is above zero.
 */
#include "widgets/controls/decoration.h"

#include "widgets/artwork/theme.h"
#include "widgets/controls/plain.h"
#include "widgets/forms/registry.h"

#include <QPainter>

CTransLabel::CTransLabel(QWidget* parent, const char* name)
    : QLabel(parent) {
    setObjectName(name);
}

void CTransLabel::paintEvent(QPaintEvent* event) {
    if (text().isEmpty()) return QLabel::paintEvent(event);
    QPainter painter(this);
    const QColor colour = isEnabled() ? palette().color(foregroundRole()) : theme::disabledValue;
    theme::drawText(painter, contentsRect(), text(), colour, plain::textSize(*this), alignment());
}

CFrame::CFrame(QWidget* parent, const char* name)
    : QFrame(parent) {
    setObjectName(name);
}

void CFrame::setRoundness(unsigned& side, unsigned roundness) {
    // A negative number passed as unsigned becomes huge and is ignored too.
    if (roundness <= 99) paintWith(*this, side, roundness);
}

void CFrame::paintEvent(QPaintEvent* event) {
    if (m_xRoundness == 0 && m_yRoundness == 0) return QFrame::paintEvent(event);
    const qreal half = lineWidth() / 2.0;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // A pen of width 0 would still draw a one-pixel line in Qt, hence NoPen.
    painter.setPen(lineWidth() ? QPen(palette().color(foregroundRole()), lineWidth()) : QPen(Qt::NoPen));
    painter.setBrush(m_inside.isValid() ? QBrush(m_inside) : QBrush(Qt::NoBrush));
    painter.drawRoundedRect(QRectF(frameRect()).adjusted(half, half, -half, -half), m_xRoundness,
                            m_yRoundness, Qt::RelativeSize);
}

FORM_CLASS(CTransLabel)
FORM_CLASS(CFrame)

#include "moc_decoration.cpp"
