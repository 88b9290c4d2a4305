#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <deque>
#include <optional>
#include <vector>

// One act of the user.
struct UndoStep {
    // What the control holds that he took, or what a window was about to change, as the act has left it. It
    // tells which changes belong to the act; nothing of it is brought back for standing here.
    std::vector<ParamValue> captured;
    // What the act has changed, with all that followed, as it was before. A cause stands before its effects.
    std::vector<ParamValue> replaced;

    bool operator==(const UndoStep&) const = default;
};

// What undo and redo can still bring back.
class UndoHistory {
public:
    static constexpr std::size_t Limit = 1024; // of each list; the oldest step goes first

    enum List { Undo, Redo };

    // False when the step says nothing, or the same as the newest one of the undo list. The other list stays
    // as it is, so that redo remains possible after a new change.
    bool push(List list, UndoStep step);
    std::optional<UndoStep> takeNewest(List list);
    // The newest of the undo list, whose act may still be going on. Null when there is none.
    UndoStep* current() { return lists[Undo].empty() ? nullptr : &lists[Undo].back(); }
    void clear();
    // Another number after each step that comes or goes.
    unsigned version() const { return changes; }

private:
    std::deque<UndoStep> lists[2];
    unsigned changes = 0;
};
