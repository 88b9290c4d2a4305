#include "console/link/sync/changenotice.h"

void ChangeNotice::lost(const QString& act) {
    tell(QStringLiteral("The %1 didn't get to the console").arg(act));
}

void ChangeNotice::replaced(const ParamAddress& value) {
    tell(QStringLiteral("The change of %1 was replaced at the console").arg(nameOf(value)));
}

void ChangeNotice::hitAnother(const ParamAddress& value, const ParamAddress& meant) {
    tell(QStringLiteral("%1 was changed instead of %2, which had just been moved at the console")
             .arg(nameOf(value), nameOf(meant)));
}

void ChangeNotice::lost(const RecordNumber& entry, const std::string& title, bool isReplaced) {
    tell(QStringLiteral("%1 \"%2\" was %3 at the console")
             .arg(nameOf(entry), QString::fromStdString(title).trimmed(),
                  isReplaced ? "replaced" : "cleared"));
}

void ChangeNotice::recalledNothing(const RecordNumber& entry) {
    tell(QStringLiteral("The recall of %1 changed nothing at the console").arg(nameOf(entry)));
}

void ChangeNotice::metAnother(const QString& what) {
    tell(QStringLiteral("The console had moved its scenes: ") + what);
}

QString ChangeNotice::text() const { return Clock::now() > since + times.notice ? QString() : latest; }

void ChangeNotice::tell(const QString& what) {
    latest = what;
    since = Clock::now();
}
