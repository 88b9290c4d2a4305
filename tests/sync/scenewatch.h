#pragma once

#include "tests/sync/desk.h"

#include <array>
#include <atomic>
#include <map>
#include <set>

// Gives each scene that is stored a mark of its own, and sees to it that a mark leaves a memory only by a
// user's act on that very scene, or by a transfer that he has confirmed.
//
// Acts of both users on one number, of which one couldn't know of the other, count for all that either side
// holds there.
class SceneWatch {
public:
    enum Side { Here, There };
    using Act = std::function<void()>;
    // Where a scene carries its mark. It is a live value, so that it goes wherever the scene does.
    static constexpr wire::Address markedAt{kNameStereoOutModule, kNameShort1, 2};

    explicit SceneWatch(Desk& desk);
    ~SceneWatch();

    // For the store that comes next. One that the console doesn't hear of has no number.
    int newMark(int number = 0);
    int lastMark() const;

    // The editor's user replaces or clears the scene that he sees under this number; without one, whichever
    // he takes back. Warned, he does the same to whatever the console holds there. The act says whether it
    // was done.
    void replaceHere(int number, bool warned, const std::function<bool()>& act);
    // The user here gives scenes other numbers. Until both sides hold the same, a scene need only be in one
    // memory.
    void reorderHere(std::span<const int> numbers, std::span<const int> warnedOf, const Act& act);
    // The console's user does something, and the console tells of it. The act may be aimed at a number, and
    // shift all behind it. An undo names none.
    void actThere(int number, bool shifts, const Act& act);
    // All scenes of one side make room for others: a confirmed transfer, another session, another show.
    void replaceAll(Side side, const Act& act);
    // The console holds what the editor can't know of.
    void hide();
    // Whether both have long known that the console holds another scene under this number.
    bool differs(int number);
    // Nobody could have saved this one.
    void giveUp(int mark);
    // Each side has heard of all that was done on the other.
    void allIsHeard();

    // The scenes that have disappeared since the last verdict.
    QStringList verdict();
    // Earlier acts excuse no missing scene any more.
    void bothHoldTheSame();
    // Numbers and marks of both sides, for finding out about it.
    QString text();

private:
    static constexpr int kNumbers = 301;
    using Marks = std::array<int, kNumbers>; // 0 where there is no scene

    Marks marks(Side side);
    void look();
    void actedOn(Side side, int number, int mark);

    Desk& desk;
    int marksGiven = 0;
    std::array<std::atomic<int>, kNumbers> lastGiven{};
    std::atomic<int> lastStoredThere = 0;
    struct {
        std::map<int, int> held;    // marks, and the number under which each was last seen
        std::set<int> released;     // marks that may go
        std::map<int, int> unheard; // numbers on which its user has acted, and the mark that he has left
        std::set<int> claimed;      // numbers whose scenes may go
        bool replaced = false;      // just now, as a whole
    } sides[2];
    std::set<int> undoneThere; // numbers, of which the editor knows only when it has compared all scenes
    bool hidden = false, undoUnderWay = false, eitherWillDo = false;
};
