#include "addons/rack/miniature.h"

#include "widgets/artwork/theme.h"

#include <QPainter>

namespace rack {

constexpr int highest = 150; // tenths of a decibel
constexpr int pitch = 8, knob = 3;

Miniature::Miniature(QWidget& module, std::vector<Side> sides)
    : QWidget(&module)
    , shown(std::move(sides)) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setGeometry(0, 0, pitch * (bandCount + 1), module.height());
    lower(); // behind the module's keys and meters
}

void Miniature::show(const std::vector<Side>& sides) {
    if (sides == shown) return;
    shown = sides;
    update();
}

int Miniature::knobTop(const Side& side, int gain) {
    return side.top + (highest - gain) * side.travel / (2 * highest);
}

void Miniature::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    for (const Side& side : shown) {
        const int zero = knobTop(side, 0) + knob / 2;
        painter.fillRect(pitch, zero, pitch * (bandCount - 1) + knob, 1, theme::gridZero);
        for (int band = 0; band < bandCount; ++band) {
            const int left = pitch * (band + 1), top = knobTop(side, side.gains[band]);
            painter.fillRect(left + 1, std::min(zero, top), 1, std::abs(top - zero), theme::unlit);
            painter.fillRect(left, top, knob, knob, side.on ? theme::on : theme::sendOff);
        }
    }
}

} // namespace rack
