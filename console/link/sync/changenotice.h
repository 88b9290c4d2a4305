#pragma once

#include "console/link/sync/sharedmix.h"
#include "memapi/times.h"

#include <QStringList>

// What the status line tells, each thing for a time of its own. What differs only in its names is one
// sentence. Under the API lock.
class Notices {
public:
    using Clock = std::chrono::steady_clock;
    struct Sentence {
        QString ofOne, ofSeveral; // with %1 for the names
    };
    using Entry = std::pair<RecordNumber, QString>; // with its title
    using About = std::variant<std::monostate, ParamAddress, Entry>;

    // Whatever was told before of the same thing in the same words, it is told anew.
    void tell(const Sentence& sentence, const QString& name, std::chrono::seconds time, const About& = {});
    void tellOnly(const QString& text, std::chrono::seconds time); // and nothing from before
    template <class IsOver> void forget(const IsOver& isOver) {
        std::erase_if(all, [&](const Notice& each) { return isOver(each.about); });
    }
    QString text() const; // the newest first
    Clock::time_point toldAt() const { return all.empty() ? Clock::time_point() : all.back().at; }
    std::pair<Clock::time_point, QString> told() const { return {toldAt(), text()}; }

private:
    struct Notice {
        Sentence sentence;
        QString name;
        About about;
        Clock::time_point at, end;
    };
    std::vector<Notice> all; // the newest last
};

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
    void forgetMix();
    void forget() { notices = {}; }

    // The console's user has stored over this entry, or removed it.
    void gone(const RecordNumber& entry, const QString& title);
    // It has turned out to be still there.
    void notGone(const RecordNumber& entry, const QString& title);
    // An entry of this title stands there again, perhaps under another number.
    void isBack(const RecordNumber& entry, const QString& title);

    QString text() const { return notices.text(); }
    Notices::Clock::time_point toldAt() const { return notices.toldAt(); }

private:
    const LinkTimes& times;
    Notices notices;
};
