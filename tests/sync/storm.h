#pragma once

#include "tests/sync/desk.h"

#include <functional>
#include <random>

// One thing that a user did, and can do again.
struct Step {
    bool atConsole;
    QString text;
    std::function<int(Desk&)> act;
    // Its effect on an entry of a library. An undo names none.
    enum Deed { Other, Edits, Recalls, Stores, Replaces, Shifts } deed = Other;
    int kind = 0, entry = 0;
};
// The changes that the editor has sent while only the console's user worked. By the time they arrive, he may
// have gone on.
QStringList sentBack(const Desk&);
// Entries from files, with the user's consent. Nothing when none wait. Something may happen while the window
// opens that sends them.
std::optional<Result> sendEntriesToFollow(
    Desk&, const std::function<void()>& meanwhile = [] {});
// On a new pair of memories.
Comparison replay(std::span<const Step>);
// The fewest steps that still leave a difference; none when it doesn't come back.
std::vector<Step> reduced(std::vector<Step>);

// Two users who do whatever they like, one after the other: at the editor and at the console.
class TwoUsers {
public:
    // With `only`, both users keep to the modules whose names contain one of these texts, and there to a few
    // neighbours. The name of a library makes them do every second thing with it, and nothing with the
    // others.
    TwoUsers(Desk& desk, unsigned seed, const QStringList& only = {});

    void workAtTheEditor(int actions);
    void workAtTheConsole(int actions);
    // Of which the console says only that something is another one now.
    void replaceAtTheConsole();
    Result synchronise(bool upload);
    void take(Step step);

    // For whoever has more to do with each step than to take it.
    std::function<int(Step&)> perform = [this](Step& step) { return step.act(desk); };
    // How the transfers of entries from files have ended.
    std::vector<Result> entriesSent;
    // All that was done, for finding out about a difference. The newest comes last.
    std::vector<Step> steps;

    struct Place {
        int library, part, channel, entry;
    };

private:
    void actAtTheEditor(int actions);
    void pairAtTheEditor();
    void copyChannelAtTheConsole();
    Place anyPlace();
    wire::Address anyParameter();
    int below(int count) { return count < 1 ? 0 : int(random() % unsigned(count)); }
    int anyOf(int instances);
    int between(int lowest, int highest);

    Desk& desk;
    std::vector<int> modules, usedLibraries;
    int libraryActionIn = 4; // things
    bool everywhere = false;
    const int firstNeighbour;
    std::mt19937 random;
};
