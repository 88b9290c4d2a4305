#pragma once

#include <QString>

#include <optional>
#include <span>

// Display kinds -10 to -1 show a raw value as a number with its unit; the others name a table of texts.
std::optional<QString> numberText(int kind, int value);

// The raw value behind a number that the user typed for such a kind. Nothing for kinds that name a table.
std::optional<int> valueOfNumber(int kind, float shown);

// The index of the entry nearest to a number, in a table that rises or falls throughout; of two equally near
// ones that of the greater number. The number itself for an empty table, the entry for one with a single
// entry.
int nearestEntry(std::span<const float> numbers, float shown);

// Displays show infinity as one character, NS_Utilities::infinitySign.
void markInfinity(QString& text);
