#pragma once

#include "tests/sync/desk.h"

#include <functional>
#include <random>

// One thing that a user did, and can do again.
struct Step {
    bool atConsole;
    QString text;
    std::function<int(Desk&)> act;
};
// On a new pair of memories.
Comparison replay(std::span<const Step>);
// The fewest steps that still leave a difference; none when it doesn't come back.
std::vector<Step> reduced(std::vector<Step>);

// Two users who do whatever they like, one after the other: at the editor and at the console.
class TwoUsers {
public:
    // They turn to nothing but the modules whose names contain one of these texts, and there to a few
    // neighbours, or to all when there is none.
    TwoUsers(Desk& desk, unsigned seed, const QStringList& only = {});

    void workAtTheEditor(int actions);
    void workAtTheConsole(int actions);

    // What was done, for finding out about a difference. The newest comes last.
    std::vector<Step> steps;

private:
    struct Place {
        int library, part, channel, entry;
    };
    static int workOnLibrary(Desk&, const Place&, int what, bool flag, const std::string& title);
    void pairAtTheEditor();
    void copyChannelAtTheConsole();
    Place anyPlace();
    wire::Address anyParameter();
    int below(int count) { return count < 1 ? 0 : int(random() % unsigned(count)); }
    int anyOf(int instances);
    int between(int lowest, int highest);
    void take(Step step);

    Desk& desk;
    std::vector<int> modules;
    const bool everywhere;
    const int firstNeighbour;
    std::mt19937 random;
};
