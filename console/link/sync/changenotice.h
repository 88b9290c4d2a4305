#pragma once

#include "console/link/sync/sharedmix.h"
#include "memapi/times.h"

#include <QStringList>

#include <algorithm>

// Tells the user, for a while, that a change made here didn't last, and which entries the console's user has
// taken from both sides. Under the API lock.
class ChangeNotice {
public:
    explicit ChangeNotice(const LinkTimes& times)
        : times(times) {}

    void lost(const QString& what); // on its way to the console: the change "of CH 1 Fader", "to scene 5"
    void replaced(const ParamAddress& value);
    // The console had just given the channel another number.
    void hitAnother(const ParamAddress& value, const ParamAddress& meant);
    void recalledNothing(const RecordNumber& entry); // into the console's channel or rack
    // The console's user had given its scenes other numbers before a command got there.
    void metAnother(const QString& what);
    // That was about the mix before.
    void forgetMix() { latest.clear(); }
    void forget();

    // The console's user has stored over this entry, or removed it.
    void gone(const RecordNumber& entry, const QString& title);
    // It has turned out to be still there.
    void notGone(const RecordNumber& entry, const QString& title) {
        std::erase(entriesGone, std::pair(entry, title));
    }
    // An entry of this title stands there again, perhaps under another number.
    void isBack(const RecordNumber& entry, const QString& title);

    QString text() const;
    std::chrono::steady_clock::time_point toldAt() const { return std::max(since, goneSince); }

private:
    using Clock = std::chrono::steady_clock;
    void tell(const QString& what);
    bool isGoneTold() const;

    const LinkTimes& times;
    QString latest;
    QStringList lostChanges;                                   // that it tells of
    std::vector<std::pair<RecordNumber, QString>> entriesGone; // with their titles
    Clock::time_point since, goneSince;
};
