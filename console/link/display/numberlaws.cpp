#include "console/link/display/numberlaws.h"

#include "memapi/valuetables.h"
#include "utilities/numberformat.h"

#include <algorithm>

std::optional<QString> numberText(int kind, int value) {
    const auto sign = [](int v) { return v > 0 ? "+" : ""; };
    switch (kind) {
    case valuetable::Percent:
        return QString::asprintf("%d%%", value);
    case valuetable::GateRange:
        return value == -70 ? QStringLiteral("-InfdB") : QString::asprintf("%ddB", value);
    case valuetable::Threshold:
        return QString::asprintf("%s%ddB", sign(value), value / 10);
    case valuetable::Tenths:
        return QString::asprintf("%s%2.1f", sign(value), value * 0.1);
    case valuetable::HundredthsOfMilliseconds:
        return QString::asprintf("%4.2fms", value * 0.01);
    case valuetable::SignedDecibels:
        return QString::asprintf("%s%2.1fdB", sign(value), value * 0.1);
    case valuetable::Attenuation:
        return QString::asprintf("%2.1fdB", value * 0.1);
    case valuetable::HeadAmpGain:
        return QString::asprintf("%s%ddB", sign(10 - value), 10 - value);
    case valuetable::AttackTime:
        return QString::asprintf("%dms", value);
    case valuetable::Decibels:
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

std::optional<int> valueOfNumber(int kind, float shown) {
    switch (kind) {
    case valuetable::Threshold:
    case valuetable::Tenths:
    case valuetable::SignedDecibels:
    case valuetable::Attenuation:
        return truncated(shown * 10);
    case valuetable::HundredthsOfMilliseconds:
        return truncated(shown * 100 + 0.001f);
    case valuetable::HeadAmpGain:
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
    if (const auto at = text.indexOf(QLatin1String("Inf")); at >= 0)
        text.replace(at, 3, NS_Utilities::infinitySign);
}
