#include "widgets/forms/panel.h"

#include "widgets/controls/nameeditor.h"
#include "widgets/forms/readingorder.h"
#include "widgets/forms/registry.h"

#include <QApplication>
#include <QPainter>
#include <QPaintEvent>

namespace forms {

Panel::Panel(QWidget* parent, const char* name, Qt::WindowFlags flags)
    : QFrame(parent, flags) {
    setObjectName(name);
}

void Panel::paintEvent(QPaintEvent* event) {
    if (m_background.isNull()) return QFrame::paintEvent(event);
    QPainter painter(this);
    const qreal ratio = m_background.devicePixelRatio();
    const auto draw = [&](const QRectF& part) {
        painter.drawPixmap(part, m_background, QRectF(part.topLeft() * ratio, part.size() * ratio));
    };
    if (ratio != devicePixelRatioF() || ratio != int(ratio)) { // the picture's points don't meet the screen's
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        return draw(event->rect());
    }
    // Part by part: a clip of several is slow to draw in, and behind meters there is one ten times a second.
    for (const QRect& part : event->region()) {
        painter.setClipRect(part);
        draw(part);
    }
}

bool Panel::focusNextPrevChild(bool next) {
    QWidget* const from = QApplication::focusWidget();
    // A control that hides or is disabled passes the keys on to any other, where they would do harm.
    const bool lost = from && isAncestorOf(from) && !(from->isVisible() && from->isEnabled());
    if (lost && isVisible() && isEnabled() && focusPolicy() != Qt::NoFocus) {
        setFocus();
        return true;
    }
    // The outermost panel of a window knows them all.
    for (const QWidget* outer = this; !outer->isWindow() && outer->windowType() != Qt::SubWindow;) {
        outer = outer->parentWidget();
        if (qobject_cast<const Panel*>(outer)) return QFrame::focusNextPrevChild(next);
    }
    QWidget* const to = nextInReadingOrder(*this, next);
    if (!to || to == QApplication::focusWidget()) return false;
    to->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

static const bool panelJoined = join("QFrame", makerOf<Panel>());

} // namespace forms

#include "moc_panel.cpp"
