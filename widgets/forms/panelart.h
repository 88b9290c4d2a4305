#pragma once

#include "widgets/artwork/recipes.h"
#include "widgets/forms/formbuilder.h"

// Grounds of panels, drawn from the rows of their forms: what is printed beside a widget moves with it.
namespace forms {

// Where the widgets of a panel stand, in the panel's own coordinates.
class Plan {
public:
    Plan(const std::vector<Row>& rows, const QString& panel);

    QRectF at(const QString& object) const;
    const QRectF& whole() const { return m_whole; }

private:
    QHash<QString, QRectF> m_rectangles;
    QRectF m_whole;
};

using Print = std::function<void(QPainter&, const Plan&)>;

// `panel` is the frame's object name, or empty for the window. What no print covers shows the panel behind.
art::Recipe panelGround(const std::vector<Row>& rows, const QString& panel, const std::vector<Print>& prints);

namespace print {

// A plate a little lighter than the ground, with room around it.
Print plate(const QMarginsF& room);
// The common ground under everything.
Print ground();
// A section's name with a line to the end of the rectangle.
Print heading(const QString& text, const QRectF& box);
// Lines cut into the ground.
Print groove(const QPointF& from, const QPointF& to);
// Small words centred above or under a widget, or ending at its left edge.
Print above(const QString& object, const QString& text, qreal distance = 2, qreal aside = 0);
Print below(const QString& object, const QString& text, qreal distance = 1);
Print leftOf(const QString& object, const QString& text);
// Words in a box that is given relative to a widget's corner.
Print near(const QString& object, const QRectF& box, const QString& text);
// Prints the same for each member of a family: `each(8, [](int n) { return above(...); })`.
Print each(int count, const std::function<Print(int number)>& print);
// The edge of a recess that the widget fills.
Print recess(const QString& object);

// Scales. Levels are in dB; numbers stand at the given distance from the widget, to its left when negative.
Print faderScale(const QString& fader, int capHeight);
Print meterScale(const QString& meter, art::Levels table, const std::vector<int>& levels, qreal distance);
Print equalizerScale(const QString& graph);
Print dynamicsScale(const QString& graph);

} // namespace print
} // namespace forms
