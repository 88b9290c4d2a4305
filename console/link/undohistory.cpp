#include "console/link/undohistory.h"

bool UndoHistory::push(List list, const QByteArray& step) {
    if (step.isEmpty()) return false; // from a control without a parameter
    std::deque<QByteArray>& steps = lists[list];
    if (list == Undo && !steps.empty() && steps.back() == step) return false;
    ++changes;
    steps.push_back(step);
    if (steps.size() > Limit) steps.pop_front();
    return true;
}

std::optional<QByteArray> UndoHistory::takeNewest(List list) {
    if (lists[list].empty()) return std::nullopt;
    ++changes;
    QByteArray step = std::move(lists[list].back());
    lists[list].pop_back();
    return step;
}

void UndoHistory::clear() {
    ++changes;
    for (auto& steps : lists) steps.clear();
}
