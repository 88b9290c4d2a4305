#include "host/window/look.h"

#include "platform/menustyle.h"

#include <QApplication>
#include <QFontDatabase>
#include <QMenu>
#include <QPainter>
#include <QPalette>
#include <QProxyStyle>
#include <QStyleOptionSlider>

namespace {

constexpr QColor Ground{31, 32, 42}, Panel{36, 37, 48}, Well{17, 18, 25}, Key{59, 62, 79};
constexpr QColor Legend{200, 210, 221}, Value{236, 240, 244}, Dim{112, 118, 136}, Accent{150, 205, 255},
    Dark{16, 20, 26};

// Buttons say what they do; small pictures beside the words only add clutter.
class Style : public QProxyStyle {
public:
    Style()
        : QProxyStyle("Fusion") {}
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returned) const override {
        if (hint == SH_DialogButtonBox_ButtonsHaveIcons) return 0;
        return QProxyStyle::styleHint(hint, option, widget, returned);
    }
    // Pictures of scroll bars are kept for each palette, and every window brings a new one: with the
    // program's own they stay few, however often windows open, and don't push others out of the cache.
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override {
        const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (control != CC_ScrollBar || !bar)
            return QProxyStyle::drawComplexControl(control, option, painter, widget);
        QStyleOptionSlider shared = *bar;
        shared.palette = QApplication::palette();
        shared.palette.setCurrentColorGroup(bar->palette.currentColorGroup());
        QProxyStyle::drawComplexControl(control, &shared, painter, widget);
    }
    // Menus that belong to no menu bar look like the others.
    void polish(QWidget* widget) override {
        QProxyStyle::polish(widget);
        if (qobject_cast<QMenu*>(widget) && widget->styleSheet().isEmpty()) widget->setStyleSheet(kMenuStyle);
    }
    using QProxyStyle::polish;
};

// Three faders.
QIcon programIcon() {
    constexpr int Size = 64;
    constexpr QColor Caps[] = {{84, 190, 255}, {255, 150, 84}, {86, 200, 92}};
    constexpr int Levels[] = {34, 14, 24};
    QPixmap picture(Size, Size);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Ground);
    painter.drawRoundedRect(QRect(0, 0, Size, Size), 10, 10);
    for (int i = 0; i < 3; ++i) {
        const int x = 14 + i * 18;
        painter.setBrush(Key);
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
    QPalette palette(Key, Ground);
    palette.setColor(QPalette::Base, Well);
    palette.setColor(QPalette::AlternateBase, Panel);
    palette.setColor(QPalette::ToolTipBase, Panel);
    for (const auto role : {QPalette::WindowText, QPalette::ButtonText}) palette.setColor(role, Legend);
    for (const auto role : {QPalette::Text, QPalette::ToolTipText, QPalette::BrightText})
        palette.setColor(role, Value);
    palette.setColor(QPalette::PlaceholderText, Dim);
    palette.setColor(QPalette::Link, Accent);
    palette.setColor(QPalette::Highlight, Accent);
    palette.setColor(QPalette::HighlightedText, Dark);
    for (const auto role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text})
        palette.setColor(QPalette::Disabled, role, Dim);
    palette.setColor(QPalette::Disabled, QPalette::Button, Panel);
    QApplication::setPalette(palette);
    if (QFontDatabase::families().contains("DejaVu Sans Condensed")) {
        QFont font("DejaVu Sans Condensed");
        font.setPixelSize(12);
        QApplication::setFont(font);
    }
}

const char kFrameStyle[] = R"(
QStatusBar { background: #11121b; color: #b0becc; border-top: 1px solid #313342; }
QStatusBar::item { border: none; }
QDialog { background: #1f202a; }
QGroupBox { border: 1px solid #313342; border-radius: 4px; margin-top: 10px; padding: 10px 8px 6px 8px;
            background: #242530; }
QGroupBox::title { subcontrol-origin: margin; left: 10px; padding: 0 4px; color: #62baba; }
)";
