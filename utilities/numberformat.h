#pragma once

#include <QString>

namespace NS_Utilities {

// Writes a number into a text with one "%[flags][width][.precision]f" in it. Whatever else stands there is
// taken as it is, so that labels may come from anywhere; "%%" is a percent sign.
QString formatNumber(const QString& format, double number);

} // namespace NS_Utilities
