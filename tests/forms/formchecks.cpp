#include "tests/forms/formchecks.h"

#include "console/SourceFiles/dictionary.h"
#include "widgets/artwork/art.h"

#include <QImage>
#include <QRegularExpression>

namespace formchecks {
namespace {

// A variant: how many channels it covers (but for the first), the channel's code, and perhaps what it names.
bool isSoundVariant(const QString& variant, bool first) {
    static const QRegularExpression form("^([0-9A-F]{2})?([0-9A-F]{2})(k\\w+)?(?:/(?:[@#]?(k\\w+))?)?$",
                                         QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = form.match(variant);
    if (!match.hasMatch() || match.captured(1).isEmpty() != first) return false;
    const QByteArray module = match.captured(3).toLatin1();
    const QByteArray parameter = match.captured(4).toLatin1();
    ModuleParamRef found;
    return module.isEmpty() || lookupModuleParam(found, module.constData(),
                                                 parameter.isEmpty() ? nullptr : parameter.constData());
}

int visibleDifferences(const QImage& one, const QImage& other) {
    int count = 0;
    for (int y = 0; y < one.height(); ++y)
        for (int x = 0; x < one.width(); ++x)
            count += std::abs(qGray(one.pixel(x, y)) - qGray(other.pixel(x, y))) > 25;
    return count;
}

} // namespace

QStringList badAddresses(const std::vector<forms::Row>& rows) {
    QStringList faults;
    for (const forms::Row& row : forms::expanded(rows)) {
        const QStringList variants = row.address.split(';', Qt::SkipEmptyParts);
        for (int i = 0; i < variants.size(); ++i)
            if (!isSoundVariant(variants[i], i == 0)) faults << row.object + ": " + variants[i];
    }
    return faults;
}

QStringList misfittingPictures(const std::vector<forms::Row>& rows) {
    const QSet<QString> sized{"COnOffButton", "CPopup", "CDial", "CHADial", "StateDisplayWidget", "CMeter"};
    QStringList faults;
    for (const forms::Row& row : forms::expanded(rows)) {
        for (const forms::Image& image : row.pictures) {
            const art::Picture* picture = art::find(image.name);
            const bool decides = sized.contains(row.type) && QString(image.property) != "meterBgndImage";
            if (!picture || (decides && picture->cell != row.rectangle.size()))
                faults << row.object + ": " + image.name;
        }
    }
    return faults;
}

QStringList outsideTheirParents(const std::vector<forms::Row>& rows, QSize window,
                                const QSet<QString>& allowed) {
    constexpr int roundingOfCaptions = 1;
    QHash<QString, QSize> sizes{{"", window}};
    QStringList faults;
    for (const forms::Row& row : forms::expanded(rows)) {
        const QRect room =
            QRect({}, sizes.value(row.parent)).adjusted(0, 0, roundingOfCaptions, roundingOfCaptions);
        if (!room.contains(row.rectangle) && !allowed.contains(row.object)) faults << row.object;
        sizes.insert(row.object, row.rectangle.size());
    }
    return faults;
}

QStringList looksTooMuchAlike(const QStringList& pictures) {
    QStringList faults;
    for (const QString& name : pictures) {
        const PictureStrip strip = art::strip(name);
        const bool turns = strip.rows() > 20; // knobs: neighbours are nearly equal
        const int needed = turns ? 1 : 4;
        for (int row = 1; row < strip.rows(); ++row)
            for (int other = turns ? row - 1 : 0; other < row; ++other)
                if (visibleDifferences(strip.frame(row).toImage(), strip.frame(other).toImage()) < needed)
                    faults << QString("%1: rows %2 and %3").arg(name).arg(other).arg(row);
    }
    return faults;
}

} // namespace formchecks
