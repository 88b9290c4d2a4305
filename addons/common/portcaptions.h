#pragma once

#include "widgets/artwork/recipes.h"

// The heads of a patch grid's columns, from the names that the console gives its ports: "SLOT2-5" stands
// under SLOT2 as 5.
namespace portcaptions {

struct Caption {
    QString group, port;
};
Caption captionOf(const QString& port);

// Columns begin at 0, 14, 29, 43 and so on, as those of a CGrid do.
inline constexpr int cell = 13, height = 47, captionTop = 30;
inline constexpr char steps[] = "14;15";
constexpr int left(int column) { return (29 * column) / 2; }

// The groups' names over all columns, and the ports' under them in a strip of their own.
art::Recipe groups(const std::vector<Caption>& ports);
art::Recipe strip(const std::vector<Caption>& ports, bool lit, const QColor& colour);

} // namespace portcaptions
