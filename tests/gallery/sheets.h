#pragma once

#include <QImage>
#include <QStringList>

namespace gallery {

// The named pictures with all their looks side by side, as they appear on a screen of that pixel ratio. Long
// rows of near-equal looks are thinned out.
QImage sheet(const QStringList& names, int pixelRatio);

} // namespace gallery
