#include "console/link/sleepwatch.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"

#include <QCoreApplication>

SleepWatch::SleepWatch(CorvanIMemAPI& api)
    : api(api)
    , known(api.times.asleep()) {
    QCoreApplication::instance()->installEventFilter(this);
}

bool SleepWatch::hasSlept() const {
    constexpr std::chrono::seconds shortest{1}; // that anything can be missed in
    return api.times.asleep() - known.load() >= shortest;
}

void SleepWatch::look() {
    if (!hasSlept()) return;
    const ApiLocker lock(api.mutex()); // nobody goes on before this is done
    if (!hasSlept()) return;
    known = api.times.asleep();
    if (!(api.MAPI_online() & Online::Answers)) return;
    api.switchOnline(0, Online::Answers);
    // Whether it is still there will turn out. Until then a hand asks, and isn't taken for work done offline.
    api.switchOnline(Online::Answers, 0);
    api.document().consoleResponded();
}
