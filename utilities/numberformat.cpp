#include "utilities/numberformat.h"

#include <QRegularExpression>

namespace NS_Utilities {

QString formatNumber(const QString& format, double number) {
    static const QRegularExpression conversion("%[-+ 0#]*[0-9]{0,2}(\\.[0-9])?f");
    const QRegularExpressionMatch found = conversion.match(format);
    const auto literal = [](QString text) { return text.replace("%%", "%"); };
    if (!found.hasMatch()) return literal(format);
    return literal(format.left(found.capturedStart())) +
           QString::asprintf(found.captured().toLatin1().constData(), number) +
           literal(format.mid(found.capturedEnd()));
}

} // namespace NS_Utilities
