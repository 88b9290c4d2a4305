#pragma once

#include <QByteArray>

#include <deque>
#include <optional>

// What undo and redo can still bring back. A step is a run of TParamInfo records: the values before a change.
class UndoHistory {
public:
    static constexpr std::size_t Limit = 1024; // of each list; the oldest step goes first

    enum List { Undo, Redo };

    // False when the step says nothing, or the same as the newest one of the undo list. The other list stays
    // as it is, so that redo remains possible after a new change.
    bool push(List list, const QByteArray& step);
    std::optional<QByteArray> takeNewest(List list);
    void clear();
    // Another number after each change of a list.
    unsigned version() const { return changes; }

private:
    std::deque<QByteArray> lists[2];
    unsigned changes = 0;
};
