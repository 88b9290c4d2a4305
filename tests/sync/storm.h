#pragma once

#include "tests/sync/desk.h"

#include <random>

// Two users who do whatever they like, one after the other: at the editor and at the console.
class TwoUsers {
public:
    TwoUsers(Desk& desk, unsigned seed)
        : desk(desk)
        , random(seed) {}

    void workAtTheEditor(int actions);
    void workAtTheConsole(int actions);

    // What was done, for finding out about a difference. The newest comes last.
    QStringList log;

private:
    struct Place {
        int library, part, channel, entry;
    };
    Place anyPlace();
    wire::Address anyParameter();
    int below(int count) { return count < 1 ? 0 : int(random() % unsigned(count)); }
    int between(int lowest, int highest);
    void note(const QString& what);

    Desk& desk;
    std::mt19937 random;
};
