#pragma once

#include "tests/sync/desk.h"

#include <random>

// Two users who do whatever they like, one after the other: at the editor and at the console.
class TwoUsers {
public:
    // They turn to nothing but the modules whose names contain one of these texts, or to all when there is
    // none.
    TwoUsers(Desk& desk, unsigned seed, const QStringList& only = {});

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
    std::vector<int> modules;
    std::mt19937 random;
};
