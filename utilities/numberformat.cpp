#include "utilities/numberformat.h"

#include <QRegularExpression>

#include <limits>

namespace NS_Utilities {

namespace {

enum class Quantity { Any, Frequency, Time, Level, Share, Ratio };

struct Unit {
    QString name;
    Quantity quantity = Quantity::Any;
    double factor = 1;
};

const Unit units[] = {
    {"", Quantity::Any},     {"hz", Quantity::Frequency}, {"khz", Quantity::Frequency, 1000},
    {"ms", Quantity::Time},  {"s", Quantity::Time, 1000}, {"k", Quantity::Frequency, 1000},
    {"db", Quantity::Level}, {"%", Quantity::Share},      {":1", Quantity::Ratio},
};

struct Parts {
    double number;
    Unit unit;
    bool known; // the unit
};

std::optional<Parts> partsOf(const QString& text) {
    // The displays' fonts have the sign for infinity in the place of the euro sign.
    static const QRegularExpression form(
        R"(^([LR]?)\s*([-+]?)\s*(?:(\d+(?:[.,]\d*)?|[.,]\d+)|(inf|\x{20AC}|\x{221E}))\s*(\D*|:1)$)",
        QRegularExpression::CaseInsensitiveOption);
    const QString plain = text.simplified().toLower();
    if (plain == "center" || plain == "hard") return Parts{0, units[0], true};
    const QRegularExpressionMatch found = form.match(plain);
    if (!found.hasMatch()) return std::nullopt;
    double number = found.hasCaptured(4) && !found.captured(4).isEmpty()
                        ? std::numeric_limits<double>::infinity()
                        : found.captured(3).replace(',', '.').toDouble();
    if ((found.captured(1) == "l") != (found.captured(2) == "-")) number = -number;
    const QString name = found.captured(5).trimmed();
    for (const Unit& unit : units)
        if (unit.name == name) return Parts{number, unit, true};
    return Parts{number, {name}, false};
}

} // namespace

QString formatNumber(const QString& format, double number) {
    static const QRegularExpression conversion("%[-+ 0#]*[0-9]{0,2}(\\.[0-9])?f");
    const QRegularExpressionMatch found = conversion.match(format);
    const auto literal = [](QString text) { return text.replace("%%", "%"); };
    if (!found.hasMatch()) return literal(format);
    return literal(format.left(found.capturedStart())) +
           QString::asprintf(found.captured().toLatin1().constData(), number) +
           literal(format.mid(found.capturedEnd()));
}

std::optional<double> readNumber(const QString& typed, const QString& shown, NumberIn in) {
    const std::optional<Parts> number = partsOf(typed);
    if (!number) return std::nullopt;
    const Unit& unit = number->unit;
    if (unit.name.isEmpty()) return number->number;
    const std::optional<Parts> display = partsOf(shown);
    const Unit own = display ? display->unit : Unit();
    if (!number->known && unit.name != own.name) return std::nullopt;
    if (!own.name.isEmpty() && unit.quantity != own.quantity) return std::nullopt;
    return number->number * unit.factor / (in == NumberIn::ShownUnit ? own.factor : 1);
}

} // namespace NS_Utilities
