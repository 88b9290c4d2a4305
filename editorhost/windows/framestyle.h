#pragma once

#include <QProxyStyle>

// Draws the frames of editor windows; only the window in front has a lit line under its title.
class FrameStyle : public QProxyStyle {
public:
    static FrameStyle& instance();

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
};
