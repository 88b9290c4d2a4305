#include "host/midi/portplace.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

// ALSA ends a name with the client's and port's numbers, which change with the order of plugging in.
QString lastingName(QString name) {
    static const QRegularExpression numbers(" \\d+:\\d+$");
    return name.remove(numbers);
}

} // namespace

std::vector<PortPlace> named(std::vector<PortPlace> there, const std::vector<PortPlace>& before) {
    for (PortPlace& place : there) {
        const auto same = std::ranges::find(before, place.address, &PortPlace::address);
        place.name = same == before.end() ? QString() : same->name;
    }
    for (PortPlace& place : there) {
        if (!place.name.isEmpty()) continue;
        const QString name = lastingName(place.address);
        QString distinct = name;
        for (int n = 2; std::ranges::find(there, distinct, &PortPlace::name) != there.end(); ++n)
            distinct = QString("%1 (%2)").arg(name).arg(n);
        place.name = distinct;
    }
    std::erase_if(there, [&](const PortPlace& place) {
        const auto last = std::ranges::find(before, place.name, &PortPlace::name);
        return last != before.end() && last->address != place.address;
    });
    return there;
}
