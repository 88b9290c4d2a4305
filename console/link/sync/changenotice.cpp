#include "console/link/sync/changenotice.h"

static QString quoted(const std::string& title) {
    const QString text = QString::fromStdString(title).trimmed();
    return text.isEmpty() ? QStringLiteral("one without a title") : '"' + text + '"';
}

void ChangeNotice::lost(const QString& act) {
    tell(QStringLiteral("The %1 didn't get to the console").arg(act));
}

void ChangeNotice::replaced(const ParamAddress& value) {
    tell(QStringLiteral("The change of %1 was replaced at the console").arg(nameOf(value)));
}

void ChangeNotice::recalledNothing(const RecordNumber& entry) {
    tell(QStringLiteral("The recall of %1 changed nothing at the console").arg(nameOf(entry)));
}

void ChangeNotice::recalledAnother(const std::string& title, const std::string& meant) {
    tell(QStringLiteral("The console had moved its scenes: it recalled %1 instead of %2")
             .arg(quoted(title), quoted(meant)));
}

void ChangeNotice::metAnother(const char* what, const std::string& title) {
    tell(QStringLiteral("The console had moved its scenes: it %1 %2, which is still here")
             .arg(QLatin1String(what), quoted(title)));
}

QString ChangeNotice::text() const { return Clock::now() > since + times.notice ? QString() : latest; }

void ChangeNotice::tell(const QString& what) {
    latest = what;
    since = Clock::now();
}
