#include "host/window/look.h"

#include <QApplication>
#include <QFontDatabase>
#include <QPalette>
#include <QStyleFactory>

namespace {

constexpr QColor Ground{31, 32, 42}, Panel{36, 37, 48}, Well{17, 18, 25}, Key{59, 62, 79};
constexpr QColor Legend{200, 210, 221}, Value{236, 240, 244}, Dim{92, 96, 112}, Accent{150, 205, 255},
    Dark{16, 20, 26};

} // namespace

void applyLook(QApplication& application) {
    QApplication::setStyle(QStyleFactory::create("Fusion"));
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
    QApplication::setPalette(palette);
    if (QFontDatabase::families().contains("DejaVu Sans Condensed")) {
        QFont font("DejaVu Sans Condensed");
        font.setPixelSize(12);
        QApplication::setFont(font);
    }
    application.setApplicationDisplayName("TALVO V2 Editor");
}

const char kFrameStyle[] = R"(
QMenuBar { background: #11121b; color: #c8d2dd; border-bottom: 1px solid #313342; padding: 2px 4px; }
QMenuBar::item { padding: 4px 10px; border-radius: 3px; background: transparent; }
QMenuBar::item:selected, QMenuBar::item:pressed { background: #3b3e4f; color: #ecf0f4; }
QMenu { background: #242530; color: #c8d2dd; border: 1px solid #43465a; padding: 4px; }
QMenu::item { padding: 5px 28px 5px 14px; border-radius: 3px; }
QMenu::item:selected { background: #96cdff; color: #10141a; }
QMenu::item:disabled { color: #5c6070; background: transparent; }
QMenu::separator { height: 1px; background: #313342; margin: 4px 6px; }
QStatusBar { background: #11121b; color: #b0becc; border-top: 1px solid #313342; }
QStatusBar::item { border: none; }
QDialog { background: #1f202a; }
QGroupBox { border: 1px solid #313342; border-radius: 4px; margin-top: 10px; padding: 10px 8px 6px 8px;
            background: #242530; }
QGroupBox::title { subcontrol-origin: margin; left: 10px; padding: 0 4px; color: #62baba; }
)";
