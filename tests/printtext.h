#pragma once

#include <QString>

#include <algorithm>
#include <ostream>

// Every test program sees this first, so that a failed comparison shows texts and not their bytes.
inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }
inline void PrintTo(const QByteArray& bytes, std::ostream* out) {
    const bool readable =
        std::all_of(bytes.begin(), bytes.end(), [](char c) { return c >= ' ' && c <= '~'; });
    *out << '"' << (readable ? bytes : bytes.toHex(' ')).toStdString() << '"';
}
