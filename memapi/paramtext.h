#pragma once

#include <QString>

// Texts of the console lie in consecutive parameters of four Latin-1 characters each, the first one in the
// highest byte. A zero ends the characters of its parameter.

inline constexpr int kCharactersPerParameter = 4;

// The parameter at this place of the text; behind the text's end there is padding.
inline quint32 packCharacters(QStringView text, int place, char16_t padding = u'\0') {
    quint32 packed = 0;
    for (qsizetype at = place * kCharactersPerParameter; at < (place + 1) * kCharactersPerParameter; ++at) {
        const char16_t character = at < text.size() ? text[at].unicode() : padding;
        packed = packed << 8 | (character > 0xFF ? 0 : character);
    }
    return packed;
}

// With the nearest of the console's letters, "Jorg" for "Jörg", or "?" where there is none. A line's end is a
// blank.
QString storable(const QString& text);

inline void appendCharacters(QString& text, quint32 packed) {
    for (; packed >> 24; packed <<= 8) text += QLatin1Char(char(packed >> 24));
}
