#include "console/link/undohistory.h"

#include "console/link/mixsettings.h"

#include <algorithm>

// ---- Steps

UndoStep::Change* UndoStep::find(const ParamAddress& at) {
    const std::size_t count = changes.size();
    for (std::size_t i = 0, place = found + 1; i < count; ++i, ++place) {
        if (place >= count) place = 0;
        if (changes[place].at == at) return &changes[found = place];
    }
    return nullptr;
}

bool UndoStep::isDone() const {
    return idle.isEmpty() &&
           std::ranges::all_of(changes, [](const Change& each) { return each.before == each.after; });
}

namespace {

void addTypes(UndoStep& step, const CMixerMemory& memory) {
    const auto add = [&](const ParamAddress& at) {
        if (!step.find(at)) step.changes.push_back({at, rawValue(memory, at), rawValue(memory, at)});
    };
    for (std::size_t i = 0; i < step.changes.size(); ++i) {
        if (const auto type = rulingType(step.changes[i].at)) add(*type);
        if (step.changes[i].before == step.changes[i].after) continue;
        for (const ParamAddress& at : settingsOfType(memory, step.changes[i].at)) add(at);
    }
}

void add(UndoStep& step, std::span<const ParamValue> overwritten, const CMixerMemory& memory) {
    bool complete = true;
    if (step.changes.empty()) step.changes.reserve(overwritten.size());
    for (const auto& [at, old] : overwritten) {
        const int now = rawValue(memory, at);
        if (UndoStep::Change* const known = step.find(at)) {
            complete &= known->before != known->after || known->before == now;
            known->after = now;
        } else {
            complete = false;
            step.changes.push_back({at, old, now});
        }
    }
    if (!complete) addTypes(step, memory);
}

} // namespace

// ---- Acts

void UndoHistory::beginAct(const void* ofRun, bool canBeUndone) {
    if (acts++) return;
    presentRun = ofRun;
    undoable = canBeUndone;
}

void UndoHistory::endAct() {
    if (--acts || grows != Grows::WithItsAct) return;
    grows = presentRun ? Grows::WithItsRun : Grows::No;
    run = presentRun;
}

void UndoHistory::endRun() {
    if (grows == Grows::WithItsRun) grows = Grows::No;
}

bool UndoHistory::goesOn(const ParamAddress& cause, std::span<const ParamValue> settings) const {
    if (grows == Grows::No || lists[Undo].empty()) return false;
    const UndoStep& step = lists[Undo].back();
    if (grows == Grows::AsExpected) return step.find(cause);
    if (grows == Grows::WithItsAct) return true;
    if (!acts || presentRun != run) return false;
    // Somebody else may have been here since. Of a value that was overwritten more than once, the first
    // counts.
    return std::ranges::all_of(settings, [&](const ParamValue& old) {
        const UndoStep::Change* const known = step.find(old.at);
        if (!known || known->after == old.value) return true;
        return std::ranges::count(settings.first(std::size_t(&old - settings.data())), old.at,
                                  &ParamValue::at) > 0;
    });
}

UndoStep* UndoHistory::record(const CMixerMemory& memory, const ParamAddress& cause,
                              std::vector<ParamValue> settings) {
    std::erase_if(settings, [](const ParamValue& old) { return !isSetting(old.at); });
    if (settings.empty()) return nullptr;
    if (acts && !undoable) {
        clear();
        return nullptr;
    }
    // Rules run before the change itself is stored.
    if (const auto own = std::ranges::find(settings, cause, &ParamValue::at); own != settings.end())
        std::rotate(settings.begin(), own, own + 1);
    const bool expected = grows == Grows::AsExpected;
    const bool isNew = !goesOn(cause, settings);
    UndoStep& step = isNew ? push(Undo, {}) : lists[Undo].back();
    add(step, settings, memory);
    grows = acts ? Grows::WithItsAct : expected && !isNew ? Grows::AsExpected : Grows::No;
    return &step;
}

void UndoHistory::expect(const CMixerMemory& memory, std::vector<ParamValue> before) {
    std::erase_if(before, [](const ParamValue& old) { return !isSetting(old.at); });
    UndoStep step;
    add(step, before, memory);
    if (step.changes.empty() || (!lists[Undo].empty() && lists[Undo].back().changes == step.changes)) return;
    push(Undo, std::move(step));
    grows = Grows::AsExpected;
}

// ---- The lists

UndoStep& UndoHistory::push(List list, UndoStep step) {
    std::deque<UndoStep>& into = lists[list];
    while (!into.empty() && into.back().isDone()) into.pop_back();
    grows = Grows::No;
    if (!step.number) step.number = ++steps;
    latest = list;
    into.push_back(std::move(step));
    if (into.size() > Limit) into.pop_front();
    return into.back();
}

const UndoStep* UndoHistory::newest(List list) const {
    const auto found = std::find_if(lists[list].rbegin(), lists[list].rend(),
                                    [](const UndoStep& step) { return !step.isDone(); });
    return found == lists[list].rend() ? nullptr : &*found;
}

bool UndoHistory::isNext(List list, unsigned number) const {
    const UndoStep* const next = newest(list);
    return next && next->number == number && (list == Undo || latest == Redo);
}

std::optional<UndoStep> UndoHistory::takeNewest(List list) {
    grows = Grows::No;
    while (!lists[list].empty()) {
        UndoStep step = std::move(lists[list].back());
        lists[list].pop_back();
        if (!step.isDone()) return step;
    }
    return std::nullopt;
}

void UndoHistory::clear() {
    grows = Grows::No;
    for (auto& steps : lists) steps.clear();
}

void UndoHistory::channelsReplaced(int kind, int first, int last) {
    endRun();
    for (auto& steps : lists)
        for (UndoStep& step : steps)
            for (UndoStep::Change& each : step.changes)
                each.isOthers |= ElementDesc[each.at.module].channels == kind && each.at.instance >= first &&
                                 each.at.instance <= last;
}

namespace {
bool hasChangedTypeOf(const ParamAddress& at, const UndoStep& step) {
    const auto type = rulingType(at);
    const UndoStep::Change* const change = type ? step.find(*type) : nullptr;
    return change && (change->before != change->after || hasChangedTypeOf(*type, step));
}
} // namespace

bool UndoHistory::stands(const CMixerMemory& memory, const UndoStep& step, const UndoStep::Change& change,
                         List list) const {
    if (change.isOthers) return false;
    const auto type = rulingType(change.at);
    if (const UndoStep::Change* const behind = type ? step.find(*type) : nullptr) {
        if (!stands(memory, step, *behind, list)) return false;
        if (hasChangedTypeOf(change.at, step)) return true; // whatever it is now, it means something else
    }
    const auto patch = patchOfInsert(change.at);
    const UndoStep::Change* const patched = patch ? step.find(*patch) : nullptr;
    if (patched && patched->before != patched->after && !stands(memory, step, *patched, list)) return false;
    const int now = rawValue(memory, change.at);
    if (now == change.after) return true;
    if (list == Undo || change.before == change.after) return false;
    for (auto later = lists[Undo].rbegin(); later != lists[Undo].rend(); ++later)
        if (const UndoStep::Change* const own = std::as_const(*later).find(change.at);
            own && own->before != own->after)
            return own->after == now && !own->isOthers;
    return false;
}
