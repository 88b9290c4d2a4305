#include "console/link/display/numberformat.h"

#include <algorithm>

std::optional<QString> formatNumber(int kind, int value) {
    const auto sign = [](int v) { return v > 0 ? "+" : ""; };
    switch (kind) {
    case -10:
        return QString::asprintf("%d%%", value);
    case -9:
        return value == -70 ? QStringLiteral("-InfdB") : QString::asprintf("%ddB", value);
    case -8:
        return QString::asprintf("%s%ddB", sign(value), value / 10);
    case -7:
        return QString::asprintf("%s%2.1f", sign(value), value * 0.1);
    case -6:
        return QString::asprintf("%4.2fms", value * 0.01);
    case -5:
        return QString::asprintf("%s%2.1fdB", sign(value), value * 0.1);
    case -4:
        return QString::asprintf("%2.1fdB", value * 0.1);
    case -3:
        return QString::asprintf("%s%ddB", sign(10 - value), 10 - value);
    case -2:
        return QString::asprintf("%dms", value);
    case -1:
        return QString::asprintf("%ddB", value);
    default:
        return std::nullopt;
    }
}

// Toward zero, and silence as the lowest value.
static int truncated(float number) {
    constexpr float most = 1e9f;
    return int(std::clamp(number, -most, most));
}

std::optional<int> parseNumber(int kind, float shown) {
    switch (kind) {
    case -8:
    case -7:
    case -5:
    case -4:
        return truncated(shown * 10);
    case -6:
        return truncated(shown * 100 + 0.001f);
    case -3:
        return truncated(10 - shown);
    default:
        return std::nullopt;
    }
}

int nearestEntry(std::span<const float> numbers, float shown) {
    if (numbers.empty()) return truncated(shown);
    if (numbers.size() == 1) return int(numbers[0]);

    const bool rising = numbers[1] > numbers[0];
    const auto above = std::ranges::partition_point(
        numbers, [&](float number) { return rising ? number < shown : number > shown; });
    if (above == numbers.begin()) return 0;
    if (above == numbers.end()) return int(numbers.size()) - 1;

    if (*above == shown) return int(above - numbers.begin()); // an infinite one has no distance
    const float toNext = std::abs(*above - shown);
    const float toPrevious = std::abs(*(above - 1) - shown);
    const bool next = toNext < toPrevious || (toNext == toPrevious && rising);
    return int(above - numbers.begin()) - (next ? 0 : 1);
}

void markInfinity(QString& text) {
    if (const auto at = text.indexOf(QLatin1String("Inf")); at >= 0) text.replace(at, 3, kInfinity);
}
