/*
 * Sets the colours, font, icon and widget style of the application. applyLook() installs a proxy
 * over Fusion and a palette from the theme's colours; from then on Qt calls the proxy when widgets
 * are polished or drawn. Polishing is where dialogs get an event filter and menus their style
 * sheet, while scroll bars are painted by the proxy itself. frameStyle() stands apart: it is a
 * style sheet that the caller has to set.
 */
#include "host/window/look.h"

#include "widgets/artwork/menustyle.h"

#include <QApplication>
#include <QCursor>
#include <QDialog>
#include <QEvent>
#include <QFontDatabase>
#include <QMenu>
#include <QPainter>
#include <QPalette>
#include <QProxyStyle>
#include <QStyleOptionSlider>

namespace {

// Many window managers give a question a minimise key, which hides the whole program with it. That one does
// nothing; the main window's hides both.
class StaysWithItsWindow : public QObject {
    using QObject::QObject;

    // The cast holds because polish() installs this filter on dialogs alone. A pointer still
    // inside the dialog's frame is taken to mean that its own key was pressed; with the pointer
    // elsewhere, as over the main window's key, the dialog stays minimised.
    bool eventFilter(QObject* watched, QEvent* event) override {
        auto& dialog = static_cast<QWidget&>(*watched);
        if (event->type() == QEvent::WindowStateChange && dialog.isMinimized() &&
            dialog.frameGeometry().contains(QCursor::pos()))
            dialog.showNormal();
        return false;
    }
};

class Style : public QProxyStyle {
public:
    Style()
        : QProxyStyle("Fusion") {}
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returned) const override {
        // Buttons say what they do; small pictures beside the words only add clutter.
        if (hint == SH_DialogButtonBox_ButtonsHaveIcons) return 0;
        // Nobody sees the wheel change a closed list: it was to scroll, or to turn a dial.
        if (hint == SH_ComboBox_AllowWheelScrolling) return 0;
        return QProxyStyle::styleHint(hint, option, widget, returned);
    }
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override {
        // Null for an option of another type; Fusion then draws the control.
        const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (control != CC_ScrollBar || !bar)
            return QProxyStyle::drawComplexControl(control, option, painter, widget);
        drawScrollBar(*bar, *painter, widget);
    }
    // Menus that belong to no menu bar look like the others.
    void polish(QWidget* widget) override {
        QProxyStyle::polish(widget);
        // A widget may be polished again, but a filter installed twice still runs once.
        if (qobject_cast<QDialog*>(widget)) widget->installEventFilter(&dialogs);
        // A menu with a sheet of its own keeps it. The test also ends the repeated polishing that
        // setting a sheet can bring about.
        if (qobject_cast<QMenu*>(widget) && widget->styleSheet().isEmpty())
            widget->setStyleSheet(theme::menuStyle());
    }
    using QProxyStyle::polish;

private:
    // In plain colours: while a window is dragged over the edge, the slider has another length each time, and
    // gradients would cost more than the window.
    void drawScrollBar(const QStyleOptionSlider& bar, QPainter& painter, const QWidget* widget) const {
        // Fusion's own geometry, so that what is painted lies where the mouse finds it.
        const auto place = [&](SubControl part) { return subControlRect(CC_ScrollBar, &bar, part, widget); };
        const auto fill = [&](SubControl part) {
            const bool pointed = bar.activeSubControls & part;
            // State_Sunken is told of the bar as a whole; only the part that is active too is
            // painted as held.
            const bool held = pointed && bar.state & State_Sunken;
            painter.fillRect(place(part).adjusted(1, 1, -1, -1), held      ? theme::keyFoot
                                                                 : pointed ? theme::dim
                                                                           : theme::keyTop);
        };
        painter.fillRect(bar.rect, theme::well);
        // With nothing to scroll, the slider is left out.
        if (bar.maximum > bar.minimum) fill(SC_ScrollBarSlider);
        const bool upright = bar.orientation == Qt::Vertical;
        const std::pair<SubControl, PrimitiveElement> ends[] = {
            {SC_ScrollBarSubLine, upright ? PE_IndicatorArrowUp : PE_IndicatorArrowLeft},
            {SC_ScrollBarAddLine, upright ? PE_IndicatorArrowDown : PE_IndicatorArrowRight}};
        for (const auto& [part, arrow] : ends) {
            fill(part);
            QStyleOption box = bar;
            // An arrow button 16 pixels wide gets a filled box of 14 and an arrow of 10.
            box.rect = place(part).adjusted(3, 3, -3, -3);
            box.palette = QApplication::palette(); // its picture is kept for each
            drawPrimitive(arrow, &box, &painter, widget);
        }
    }

    StaysWithItsWindow dialogs;
};

// Three faders.
QIcon programIcon() {
    constexpr int Size = 64;
    constexpr QColor Caps[] = {theme::buses[0], theme::buses[1], theme::on};
    // Measured from the top, so the middle cap, at 14, stands highest.
    constexpr int Levels[] = {34, 14, 24};
    QPixmap picture(Size, Size);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme::ground);
    painter.drawRoundedRect(QRect(0, 0, Size, Size), 10, 10);
    for (int i = 0; i < 3; ++i) {
        // Centres at 14, 32 and 50: the middle one halves the 64 pixels, and caps 14 wide leave 4
        // between them.
        const int x = 14 + i * 18;
        painter.setBrush(theme::button);
        painter.drawRoundedRect(QRect(x - 2, 8, 4, 48), 2, 2);
        painter.setBrush(Caps[i]);
        painter.drawRoundedRect(QRect(x - 7, Levels[i], 14, 12), 3, 3);
    }
    return QIcon(picture);
}

} // namespace

void applyLook() {
    QApplication::setStyle(new Style); // the application owns it
    QApplication::setWindowIcon(programIcon());
    // This constructor works out the roles not named below from the two colours.
    QPalette palette(theme::button, theme::ground);
    palette.setColor(QPalette::Base, theme::well);
    palette.setColor(QPalette::AlternateBase, theme::panel);
    palette.setColor(QPalette::ToolTipBase, theme::panel);
    for (const auto role : {QPalette::WindowText, QPalette::ButtonText})
        palette.setColor(role, theme::menuText);
    for (const auto role : {QPalette::Text, QPalette::ToolTipText, QPalette::BrightText})
        palette.setColor(role, theme::value);
    palette.setColor(QPalette::PlaceholderText, theme::disabledText);
    palette.setColor(QPalette::Link, theme::select);
    palette.setColor(QPalette::Highlight, theme::select);
    palette.setColor(QPalette::HighlightedText, theme::darkLegend);
    // setColor() without a group writes the disabled colours too, so these must come after it.
    for (const auto role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text})
        palette.setColor(QPalette::Disabled, role, theme::disabledText);
    palette.setColor(QPalette::Disabled, QPalette::Button, theme::panel);
    QApplication::setPalette(palette);
    // Where the font isn't installed, the application's present one stays instead of a substitute
    // of other widths.
    if (QFontDatabase::families().contains("DejaVu Sans Condensed")) {
        QFont font("DejaVu Sans Condensed");
        font.setPixelSize(12);
        QApplication::setFont(font);
    }
}

// The title is placed in the group box's margin, so the 10px at the top keep room for it.
QString frameStyle() {
    return theme::styleSheet(R"(
QStatusBar { background: @well; color: @legend; border-top: 1px solid @hairline; }
QStatusBar::item { border: none; }
QDialog { background: @ground; }
QGroupBox { border: 1px solid @hairline; border-radius: 4px; margin-top: 10px; padding: 10px 8px 6px 8px;
            background: @panel; }
QGroupBox::title { subcontrol-origin: margin; left: 10px; padding: 0 4px; color: @caption; }
)");
}
