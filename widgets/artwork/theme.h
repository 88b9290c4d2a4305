#pragma once

#include <QColor>
#include <QFont>
#include <QString>

class QPainter;
class QRectF;

// The one look of the editor: every colour, font and radius that a picture or a control paints with.
namespace theme {

// Surfaces
inline constexpr QColor ground{31, 32, 42};
inline constexpr QColor panel{36, 37, 48};
inline constexpr QColor well{17, 18, 25};
inline constexpr QColor hairline{49, 51, 66};
inline constexpr QColor shadow{14, 15, 21};
inline constexpr QColor disabledWell{52, 54, 63};

// Grooves that a cap runs in
inline constexpr QColor groove{8, 9, 13};

// Menus and ordinary dialogs
inline constexpr QColor button{59, 62, 79};
inline constexpr QColor outline{67, 70, 90};
inline constexpr QColor menuText{200, 210, 221};
inline constexpr QColor disabledText{112, 118, 136};

// Texts
inline constexpr QColor legend{176, 190, 204};
inline constexpr QColor caption{98, 186, 186};
inline constexpr QColor value{236, 240, 244};
inline constexpr QColor dim{92, 96, 112};
inline constexpr QColor scale{128, 138, 156};
inline constexpr QColor pressedLegend{132, 140, 156}; // a pressed key's picture may stand for a disabled one
inline constexpr QColor disabledValue{128, 128, 128};
inline constexpr QColor darkLegend{16, 20, 26};

// Keys that are off
inline constexpr QColor keyTop{66, 70, 88};
inline constexpr QColor keyFoot{52, 55, 70};

// One colour for each function
inline constexpr QColor on{86, 200, 92};
inline constexpr QColor cue{255, 176, 46};
inline constexpr QColor select{150, 205, 255};
inline constexpr QColor alert{235, 72, 66}; // mutes, overloads, and what can't be taken back
inline constexpr QColor safe{78, 140, 255};
inline constexpr QColor processing{0, 188, 180};
inline constexpr QColor neutral{196, 206, 218};

// Buses by fours
inline constexpr QColor buses[4] = {{84, 190, 255}, {255, 150, 84}, {196, 140, 255}, {120, 220, 140}};
constexpr QColor bus(int number) { return buses[(number - 1) / 4 % 4]; } // numbers count from 1

// Name fields
inline constexpr QColor inputName{20, 64, 112};
inline constexpr QColor outputName{178, 86, 3};
inline constexpr QColor nameText{200, 200, 255};

// Graphs
inline constexpr QColor curve{51, 204, 0};
inline constexpr QColor curveArea{0, 122, 31};
inline constexpr QColor gateCurve{255, 255, 0};
inline constexpr QColor grid{30, 32, 43};
inline constexpr QColor gridStrong{44, 47, 62};
inline constexpr QColor gridZero{84, 92, 112};

// Lamps, meters and sends that are off
inline constexpr QColor unlit{72, 75, 90};
inline constexpr QColor meterUnlit{12, 13, 18};
inline constexpr QColor sendOff{88, 92, 108};

inline constexpr qreal radius = 2;
inline constexpr qreal legendSize = 7.5; // keys and values, in pixels
inline constexpr qreal captionSize = 7;
inline constexpr qreal scaleSize = 6.5; // numbers beside faders, meters and graphs

// The editor's face, unhinted, so that texts keep their widths at every scale.
QFont font(qreal pixels = legendSize);

// Draws one line of text, narrowed slightly when it would touch the rectangle's sides, with the console's
// sign for infinity as what it means. Returns its width.
qreal drawText(QPainter& painter, const QRectF& box, const QString& text, const QColor& colour,
               qreal pixels = legendSize, Qt::Alignment alignment = Qt::AlignCenter);

} // namespace theme
