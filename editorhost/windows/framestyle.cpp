#include "editorhost/windows/framestyle.h"

#include "editorhost/windows/editorframe.h"
#include "widgets/artwork/theme.h"

#include <QApplication>
#include <QPainter>
#include <QStyleOption>

namespace {

struct Button {
    QStyle::SubControl control;
    bool shown;
    void (*draw)(QPainter& painter, const QRectF& box);
};

void drawMinimise(QPainter& painter, const QRectF& box) {
    painter.drawLine(box.bottomLeft(), box.bottomRight());
}
void drawMaximise(QPainter& painter, const QRectF& box) { painter.drawRect(box); }
void drawRestore(QPainter& painter, const QRectF& box) {
    const qreal step = box.width() / 4;
    painter.drawRect(box.adjusted(0, step, -step, 0));
    painter.drawPolyline(
        QPolygonF{box.topLeft() + QPointF(step, 0), box.topRight(), box.bottomRight() - QPointF(0, step)});
}
void drawClose(QPainter& painter, const QRectF& box) {
    painter.drawLine(box.topLeft(), box.bottomRight());
    painter.drawLine(box.topRight(), box.bottomLeft());
}

std::array<Button, 4> buttonsOf(const QStyleOptionTitleBar& bar, const EditorFrame* frame) {
    const bool mayMinimise = bar.titleBarFlags & Qt::WindowMinimizeButtonHint;
    const bool mayMaximise =
        bar.titleBarFlags & Qt::WindowMaximizeButtonHint && (!frame || frame->mayBeLarger());
    const bool fillsRoom = frame && frame->wish().maximised;
    const bool minimised = bar.titleBarState & Qt::WindowMinimized;
    return {
        {{QStyle::SC_TitleBarMinButton, mayMinimise && !minimised, drawMinimise},
         {QStyle::SC_TitleBarMaxButton, mayMaximise, fillsRoom ? drawRestore : drawMaximise},
         {QStyle::SC_TitleBarNormalButton, mayMinimise && minimised, drawRestore},
         {QStyle::SC_TitleBarCloseButton, bool(bar.titleBarFlags & Qt::WindowSystemMenuHint), drawClose}}};
}

} // namespace

FrameStyle& FrameStyle::instance() {
    static auto* const style = [] {
        auto* made = new FrameStyle;
        made->setParent(qApp);
        return made;
    }();
    return *style;
}

void FrameStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                                    QPainter* painter, const QWidget* widget) const {
    const auto* bar = qstyleoption_cast<const QStyleOptionTitleBar*>(option);
    if (control != CC_TitleBar || !bar)
        return QProxyStyle::drawComplexControl(control, option, painter, widget);

    const bool active = bar->titleBarState & QStyle::State_Active;
    const auto place = [&](SubControl part) { return subControlRect(CC_TitleBar, bar, part, widget); };
    painter->save();
    QLinearGradient light(bar->rect.topLeft(), bar->rect.bottomLeft());
    light.setColorAt(0, active ? theme::keyTop : theme::panel);
    light.setColorAt(1, active ? theme::keyFoot : theme::ground);
    painter->fillRect(bar->rect, light);
    painter->fillRect(QRect(bar->rect.left(), bar->rect.bottom() - 1, bar->rect.width(), 2),
                      active ? theme::processing : theme::hairline);

    const QRect menu = place(SC_TitleBarSysMenu);
    bar->icon.paint(painter, QRect(QPoint(), QSize(16, 16)).translated(menu.center() - QPoint(8, 8)));
    painter->setPen(active ? theme::value : theme::legend);
    const QRect label = place(SC_TitleBarLabel).adjusted(4, 0, -4, 0);
    painter->drawText(label, Qt::AlignVCenter | Qt::AlignLeft,
                      painter->fontMetrics().elidedText(bar->text, Qt::ElideRight, label.width()));

    painter->setRenderHint(QPainter::Antialiasing);
    for (const Button& button : buttonsOf(*bar, qobject_cast<const EditorFrame*>(widget))) {
        if (!button.shown) continue;
        const QRectF box = place(button.control);
        const bool pointed = bar->activeSubControls & button.control;
        if (pointed) {
            painter->setPen(Qt::NoPen);
            painter->setBrush(button.control == SC_TitleBarCloseButton ? theme::alert : theme::hairline);
            painter->drawRoundedRect(box, theme::radius, theme::radius);
        }
        painter->setBrush(Qt::NoBrush);
        painter->setPen(QPen(active || pointed ? theme::value : theme::dim, 1.2));
        button.draw(*painter, QRectF(0, 0, 8, 8).translated(box.center() - QPointF(4, 4)));
    }
    painter->restore();
}

void FrameStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                               const QWidget* widget) const {
    if (element != PE_FrameWindow) return QProxyStyle::drawPrimitive(element, option, painter, widget);
    painter->setPen(theme::shadow);
    painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
    painter->setPen(option->state & State_Active ? theme::keyTop : theme::hairline);
    painter->drawRect(option->rect.adjusted(1, 1, -2, -2));
}
