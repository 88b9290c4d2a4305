#pragma once

#include "console/link/sync/sharedmix.h"
#include "memapi/times.h"

// Tells the user, for a while, that a change made here didn't last. Under the API lock.
class ChangeNotice {
public:
    explicit ChangeNotice(const LinkTimes& times)
        : times(times) {}

    void lost(const QString& act); // on its way to the console
    void replaced(const ParamAddress& value);
    // The console had just given the channel another number.
    void hitAnother(const ParamAddress& value, const ParamAddress& meant);
    // The console's user has stored over it, or cleared it.
    void lost(const RecordNumber& entry, const std::string& title, bool isReplaced);
    void recalledNothing(const RecordNumber& entry); // into the console's channel or rack
    // The console's user had given its scenes other numbers before a command got there.
    void metAnother(const QString& what);
    void forget() { latest.clear(); }
    QString text() const;
    std::chrono::steady_clock::time_point toldAt() const { return since; }

private:
    using Clock = std::chrono::steady_clock;
    void tell(const QString& what);

    const LinkTimes& times;
    QString latest;
    Clock::time_point since;
};
