/*
 * Reads numbers from displays and from what people type, and writes them into texts. A text is
 * first brought to one plain spelling and then split into amount, unit and sign. For a display,
 * the amount times the unit's factor is the result. For typed text, the unit must suit the
 * display, and the possible meanings are tried in order until one lies within the range.
 */
#include "utilities/numberformat.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace NS_Utilities {

namespace {

// Any marks a text without a unit as well as one whose unit is not in the table; the unit's name
// tells them apart.
enum class Quantity { Any, Frequency, Time, Level, Share, Ratio, Side };

// The factor leads to the base unit, so 1.5 s becomes 1500 ms.
struct Unit {
    QString name;
    Quantity quantity = Quantity::Any;
    double factor = 1;
};

// In lower case, because plain() lowers the text before it is looked up here.
const Unit units[] = {
    {"hz", Quantity::Frequency},      {"khz", Quantity::Frequency, 1000},
    {"k", Quantity::Frequency, 1000}, {"ms", Quantity::Time},
    {"s", Quantity::Time, 1000},      {"sec", Quantity::Time, 1000},
    {"db", Quantity::Level},          {"%", Quantity::Share},
    {":1", Quantity::Ratio},
};

struct Parts {
    double number = 0;
    Unit unit;
    // Also set for a side such as "L10". It matters for infinity, which without a sign may mean
    // either end.
    bool isSigned = false;
};

// "1,200" has a comma between thousands, "1,5" and "0,125" have it before decimal places.
double numberOf(QString digits) {
    static const QRegularExpression thousands(R"(^[1-9]\d{0,2}([, ]\d{3})+(\.|$))");
    // "12,345.5" becomes 12345.5. "0,125" does not match, as the first digit must not be 0, and
    // becomes 0.125 below.
    if (thousands.match(digits).hasMatch()) digits.remove(',').remove(' ');
    return digits.replace(',', '.').toDouble();
}

// Keyboards and displays have more than one sign for some things.
QString plain(const QString& text) {
    static const QRegularExpression minus(R"([\x{2212}\x{2013}])");
    static const QRegularExpression infinity(QStringLiteral("infinity|\u221E|") + infinitySign);
    static const QRegularExpression pointOfThousands(R"(^([-+]?\d+)k(\d+)$)"); // "1k6"
    // Lower case comes before the replacements, whose patterns know only small letters: "1K6"
    // turns into "1k6" and then "1.6k".
    return text.simplified()
        .toLower()
        .replace(minus, "-")
        .replace(infinity, "inf")
        .replace(pointOfThousands, "\\1.\\2k");
}

std::optional<Parts> partsOf(const QString& text) {
    static const QRegularExpression side(R"(^(?:([lr]) ?(\d+)|(\d+) ?([lr]))$)");
    static const QRegularExpression number(
        R"(^([-+]?) ?(?:([1-9]\d{0,2}(?:[, ]\d{3})+(?:\.\d*)?|\d+(?:[.,]\d*)?|[.,]\d+)|inf) ?(\D*|:1)$)");
    const QString typed = plain(text);
    if (typed == "hard") return Parts();
    if (typed == "c" || typed == "center" || typed == "centre") return Parts{0, {{}, Quantity::Side}};
    if (const auto found = side.match(typed); found.hasMatch()) {
        // Only one of the two groups has matched and the other is empty, so joining them gives the
        // digits. "L10" becomes -10, "10 R" becomes 10.
        const double way = (found.captured(2) + found.captured(3)).toDouble();
        const bool isLeft = found.captured(1) == "l" || found.captured(4) == "l";
        return Parts{isLeft ? -way : way, {{}, Quantity::Side}, true};
    }
    const QRegularExpressionMatch found = number.match(typed);
    if (!found.hasMatch()) return std::nullopt;
    const QString sign = found.captured(1), digits = found.captured(2), name = found.captured(3);
    // "inf" is matched outside the digits' group, which therefore stays empty.
    const double amount = digits.isEmpty() ? std::numeric_limits<double>::infinity() : numberOf(digits);
    // An unknown unit keeps its name with a factor of 1, so that suits() can still compare it with
    // the display's.
    const auto known = std::ranges::find(units, name, &Unit::name);
    return Parts{sign == "-" ? -amount : amount, known != std::end(units) ? *known : Unit{name},
                 !sign.isEmpty()};
}

bool isKnown(const Unit& unit) { return unit.name.isEmpty() || unit.quantity != Quantity::Any; }

// Whether a typed unit can be meant where the display shows the other.
bool suits(const Unit& typed, const Unit& shown) {
    // A side has no name either, but its quantity keeps it from passing as a plain number.
    if (typed.name.isEmpty() && typed.quantity == Quantity::Any) return true;
    if (typed.quantity != Quantity::Any && typed.quantity == shown.quantity) return true;
    if (!shown.name.isEmpty() || shown.quantity != Quantity::Any) return typed.name == shown.name;
    return typed.quantity == Quantity::Level || typed.quantity == Quantity::Share; // which some displays omit
}

// The values that a number may mean, the likeliest first.
std::vector<double> meanings(const Parts& typed, const Unit& shown, const Unit& least) {
    const double number = typed.number;
    // In a field from -Inf to 10 dB, "inf" fails as positive infinity and is taken as the negative
    // one.
    if (std::isinf(number) && !typed.isSigned) return {number, -number};
    if (!typed.unit.name.isEmpty()) return {number * typed.unit.factor};
    // Fields offer frequencies in hertz, and times as they are shown.
    if (shown.quantity == Quantity::Frequency) return {number, number * shown.factor};
    // With "1.5 s" shown and a range from 10 ms to 5 s, "500" is tried as 500000 ms and then as
    // 500 ms.
    return {number * shown.factor, number * least.factor};
}

} // namespace

QString formatNumber(const QString& format, double number) {
    static const QRegularExpression conversion("%[-+ 0#]*[0-9]{0,2}(\\.[0-9])?f");
    const QRegularExpressionMatch found = conversion.match(format);
    const auto literal = [](QString text) { return text.replace("%%", "%"); };
    if (!found.hasMatch()) return literal(format);
    // Only the matched conversion is handed to asprintf, which reads one double for it. A "%s"
    // elsewhere in the text stays plain text.
    return literal(format.left(found.capturedStart())) +
           QString::asprintf(found.captured().toLatin1().constData(), number) +
           literal(format.mid(found.capturedEnd()));
}

std::optional<double> readNumber(const QString& shown) {
    const std::optional<Parts> parts = partsOf(shown);
    return parts ? std::optional(parts->number * parts->unit.factor) : std::nullopt;
}

TypedNumber readTyped(const QString& typed, const NumberField& field) {
    const std::optional<Parts> parts = partsOf(typed);
    // A display that shows a word has the unit of its numbers.
    const std::optional<Parts> least = partsOf(field.lowest);
    std::optional<Parts> display = partsOf(field.shown);
    if (!display) display = least;
    const Unit shown = display ? display->unit : Unit();
    // If the lowest value is given but is a word, the field has no numbers, and whatever is typed
    // is refused here.
    const bool hasNumbers = field.lowest.isEmpty() || readNumber(field.lowest);
    if (!parts || !hasNumbers || !(display ? suits(parts->unit, shown) : isKnown(parts->unit)))
        return {{}, QStringLiteral("\u201C%1\u201D is not understood").arg(typed)};

    constexpr double endless = std::numeric_limits<double>::infinity();
    // Sorted, since a range may run downwards. An end that is empty or cannot be read leaves that
    // side open.
    const auto [lowest, highest] = std::minmax(
        {readNumber(field.lowest).value_or(-endless), readNumber(field.highest).value_or(endless)});
    for (const double number : meanings(*parts, shown, least ? least->unit : Unit()))
        if (number >= lowest && number <= highest)
            return {field.countsIn == NumberField::ShownUnit ? number / shown.factor : number, {}};
    return {{},
            QStringLiteral("\u201C%1\u201D is not between %2 and %3")
                .arg(typed, field.lowest, field.highest)
                .replace(infinitySign, QChar(0x221E))};
}

} // namespace NS_Utilities
