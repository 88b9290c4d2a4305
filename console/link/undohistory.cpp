#include "console/link/undohistory.h"

bool UndoHistory::push(List list, UndoStep step) {
    if (step == UndoStep()) return false; // from a control without a parameter, for one
    std::deque<UndoStep>& steps = lists[list];
    if (list == Undo && !steps.empty() && steps.back() == step) return false;
    ++changes;
    steps.push_back(std::move(step));
    if (steps.size() > Limit) steps.pop_front();
    return true;
}

std::optional<UndoStep> UndoHistory::takeNewest(List list) {
    if (lists[list].empty()) return std::nullopt;
    ++changes;
    UndoStep step = std::move(lists[list].back());
    lists[list].pop_back();
    return step;
}

void UndoHistory::clear() {
    ++changes;
    for (auto& steps : lists) steps.clear();
}
