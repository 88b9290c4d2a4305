#include "console/link/sync/changenotice.h"

void ChangeNotice::lost(const QString& what) {
    const bool isRead = latest.isEmpty() || Clock::now() > since + times.notice;
    QStringList all = isRead ? QStringList() : lostChanges;
    if (!all.contains(what)) all << what;
    tell(QStringLiteral("The change %1 didn't get to the console").arg(all.join(", ")));
    lostChanges = all;
}

void ChangeNotice::replaced(const ParamAddress& value) {
    tell(QStringLiteral("The change of %1 was replaced at the console").arg(nameOf(value)));
}

void ChangeNotice::hitAnother(const ParamAddress& value, const ParamAddress& meant) {
    tell(QStringLiteral("%1 was changed instead of %2, which had just been moved at the console")
             .arg(nameOf(value), nameOf(meant)));
}

void ChangeNotice::recalledNothing(const RecordNumber& entry) {
    tell(QStringLiteral("The recall of %1 changed nothing at the console").arg(nameOf(entry)));
}

void ChangeNotice::metAnother(const QString& what) {
    tell(QStringLiteral("The console had moved its scenes: ") + what);
}

void ChangeNotice::forget() {
    forgetMix();
    entriesGone.clear();
}

void ChangeNotice::gone(const RecordNumber& entry, const QString& title) {
    if (!isGoneTold()) entriesGone.clear();
    if (std::ranges::count(entriesGone, std::pair(entry, title))) return;
    entriesGone.emplace_back(entry, title);
    goneSince = Clock::now();
}

void ChangeNotice::isBack(const RecordNumber& entry, const QString& title) {
    std::erase_if(entriesGone, [&](const auto& each) {
        return each.first.first == entry.first && each.second == title && !title.isEmpty();
    });
}

// Whatever is told later comes first, and these wait until it was read.
bool ChangeNotice::isGoneTold() const { return Clock::now() <= goneSince + 2 * times.notice; }

QString ChangeNotice::text() const {
    const QString ofMix = Clock::now() > since + times.notice ? QString() : latest;
    if (entriesGone.empty() || !isGoneTold() || (!ofMix.isEmpty() && since > goneSince)) return ofMix;
    QStringList names;
    for (const auto& [entry, title] : entriesGone)
        names << (title.isEmpty() ? nameOf(entry) : QStringLiteral("%1 \"%2\"").arg(nameOf(entry), title));
    return "Replaced or removed at the console: " + names.join(", ");
}

void ChangeNotice::tell(const QString& what) {
    latest = what;
    lostChanges.clear();
    since = Clock::now();
}
