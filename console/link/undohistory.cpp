#include "console/link/undohistory.h"

#include "console/link/mixsettings.h"

#include <algorithm>
#include <set>

// ---- Steps

const UndoStep::Change* UndoStep::find(const ParamAddress& at) const {
    const auto found = std::ranges::find(changes, at, &Change::at);
    return found == changes.end() ? nullptr : &*found;
}

bool UndoStep::hasChanged() const {
    return std::ranges::any_of(changes, [](const Change& each) { return each.before != each.after; });
}

void UndoStep::addUnchanged(const CMixerMemory& memory, const ParamAddress& at) {
    if (!find(at)) changes.push_back({at, rawValue(memory, at), rawValue(memory, at)});
}

void UndoStep::add(const CMixerMemory& memory, std::span<const ParamValue> overwritten) {
    bool complete = true;
    std::size_t next = 0; // moves of a fader overwrite the same values in the same order
    for (const auto& [at, old] : overwritten) {
        const int now = rawValue(memory, at);
        if (next >= changes.size() || changes[next].at != at) {
            const Change* const known = find(at);
            next = known ? std::size_t(known - changes.data()) : changes.size();
        }
        if (next == changes.size()) changes.push_back({at, old, old});
        Change& change = changes[next++];
        complete &= change.before != change.after || change.before == now;
        change.after = now;
        change.isOthers = false;
    }
    for (std::size_t i = 0; i < changes.size() && !complete; ++i) {
        const Change each = changes[i];
        if (const auto type = rulingType(each.at)) addUnchanged(memory, *type);
        if (each.before == each.after) continue;
        for (const ParamAddress& at : settingsOfType(memory, each.at)) addUnchanged(memory, at);
        for (const ParamAddress& at : wordsOfText(each.at)) addUnchanged(memory, at);
    }
}

void UndoStep::follow(const CMixerMemory& memory, const Marks& then) {
    const auto placeOf = [&](int input) { return memory.marks.placeOf(kInputs, then.at(kInputs, input)); };
    const auto lost = std::erase_if(changes, [&](Change& each) {
        const Marks::Owners owners = then.ownersOf(each.at);
        const auto now = memory.marks.find(each.at, owners);
        if (!now || (*now != each.at && !CChannelCopyPaste::isMoved(each.at))) return true;
        for (std::int32_t* const value : {&each.before, &each.after})
            *value = CChannelCopyPaste::renumbered(each.at, *value, placeOf);
        each.at = *now;
        each.isOthers |=
            memory.marks.ownersOf(*now).settings != owners.settings && CChannelCopyPaste::isPasted(*now);
        return false;
    });
    if (lost && !hasChanged()) changes.clear();
}

bool UndoStep::hasChangedTypeOf(const ParamAddress& at) const {
    const auto type = rulingType(at);
    const Change* const change = type ? find(*type) : nullptr;
    return change && (change->before != change->after || hasChangedTypeOf(*type));
}

bool UndoStep::stands(const CMixerMemory& memory, const Change& change) const {
    const auto type = rulingType(change.at);
    if (const Change* const behind = type ? find(*type) : nullptr) {
        if (!stands(memory, *behind)) return false;
        if (hasChangedTypeOf(change.at)) return true; // whatever it is now, it means something else
    }
    const auto patch = patchOfInsert(change.at);
    const Change* const patched = patch ? find(*patch) : nullptr;
    if (patched && patched->before != patched->after && !stands(memory, *patched)) return false;
    const auto isAsLeft = [&](const Change& each) { return each.hasLeft(rawValue(memory, each.at)); };
    return isAsLeft(change) && std::ranges::all_of(wordsOfText(change.at), [&](const ParamAddress& word) {
               const Change* const its = find(word);
               return !its || isAsLeft(*its);
           });
}

// ---- Acts

void UndoHistory::beginAct(const void* run, bool canBeUndone, bool turns) {
    if (!act.depth++) act = {1, run ? run : &act, canBeUndone, turns};
}

void UndoHistory::endAct() {
    if (--act.depth) return;
    endRun(&act);
    act = {};
}

void UndoHistory::endRun(const void* of) {
    if (!lists[Undo].empty() && (!of || lists[Undo].back().run == of)) lists[Undo].back().run = nullptr;
}

void UndoHistory::follow(const CMixerMemory& memory) {
    if (channels.channelsAsAWhole() == memory.marks.channelsAsAWhole()) return;
    endRun();
    for (auto& list : lists)
        for (UndoStep& step : list) step.follow(memory, channels);
    channels = memory.marks;
}

// Decides which step a change belongs to.
UndoStep& UndoHistory::stepFor(const ParamAddress& cause, std::span<const ParamValue> overwritten) {
    if (lists[Undo].empty()) return push(Undo, {});
    UndoStep& last = lists[Undo].back();
    // Somebody else may have been here since. Of a value that was overwritten more than once, the first
    // counts.
    const auto isAsLeft = [&](const ParamValue& old) {
        const UndoStep::Change* const known = last.find(old.at);
        return !known || known->hasLeft(old.value) ||
               &*std::ranges::find(overwritten, old.at, &ParamValue::at) != &old;
    };
    const bool goesOn = (last.announced && last.find(cause)) ||
                        (act.run && act.run == last.run && std::ranges::all_of(overwritten, isAsLeft));
    return goesOn ? last : push(Undo, {});
}

UndoStep* UndoHistory::record(const CMixerMemory& memory, const ParamAddress& cause,
                              std::vector<ParamValue> settings) {
    follow(memory);
    std::erase_if(settings, [](const ParamValue& old) { return !isSetting(old.at); });
    if (settings.empty()) return nullptr;
    if (!act.canBeUndone) {
        clear();
        return nullptr;
    }
    // Rules run before the change itself is stored.
    if (const auto own = std::ranges::find(settings, cause, &ParamValue::at); own != settings.end())
        std::rotate(settings.begin(), own, own + 1);
    UndoStep& step = stepFor(cause, settings);
    step.add(memory, settings);
    step.run = act.run;
    return &step;
}

void UndoHistory::announce(const CMixerMemory& memory, std::vector<ParamValue> before) {
    std::erase_if(before, [](const ParamValue& old) { return !isSetting(old.at); });
    follow(memory);
    UndoStep step;
    step.announced = true;
    step.add(memory, before);
    const bool isNews = lists[Undo].empty() || lists[Undo].back().changes != step.changes;
    if (!step.changes.empty() && isNews) push(Undo, std::move(step));
}

void UndoHistory::joinRecalls() {
    auto& done = lists[Undo];
    if (done.size() < 2 || !done.back().isNone()) return;
    const UndoStep& again = done.back();
    UndoStep& first = *(done.end() - 2);
    const auto isOfBoth = [&](const UndoStep::Change& each) { return first.find(each.at); };
    if (!again.recall || again.recall != first.recall || std::ranges::none_of(again.changes, isOfBoth))
        return;
    first.number = again.number;
    done.pop_back();
}

void UndoHistory::leaveToOthers(const CMixerMemory& memory, std::span<const ParamValue> overwritten) {
    std::set<ParamAddress> others;
    for (const auto& [at, old] : overwritten)
        if (rawValue(memory, at) != old) others.insert(at);
    if (others.empty()) return;
    follow(memory);
    for (auto& list : lists)
        for (UndoStep& step : list)
            for (UndoStep::Change& each : step.changes) each.isOthers |= others.contains(each.at);
}

std::vector<ParamAddress> UndoHistory::correct(UndoStep& step, std::span<const ParamValue> told) {
    const auto changeIn = [](UndoStep& of, const ParamAddress& at) {
        return const_cast<UndoStep::Change*>(of.find(at));
    };
    const auto later = std::ranges::find(lists[Undo], step.number, &UndoStep::number) + 1;
    std::vector<ParamAddress> last;
    for (const auto& [at, theirs] : told) {
        const auto next =
            std::find_if(later, lists[Undo].end(), [&](const UndoStep& each) { return each.find(at); });
        if (next == lists[Undo].end()) {
            last.push_back(at);
        } else if (UndoStep::Change* const own = changeIn(step, at)) {
            int& begun = changeIn(*next, at)->before;
            if (begun == own->after) begun = own->after = theirs; // or somebody else was here in between
        }
    }
    return last;
}

// ---- The lists

const UndoStep* UndoHistory::newest(List list) const {
    const auto found = std::ranges::find_if_not(lists[list].rbegin(), lists[list].rend(), &UndoStep::isNone);
    return found == lists[list].rend() ? nullptr : &*found;
}

UndoStep* UndoHistory::find(unsigned number) {
    const auto found = std::ranges::find(lists[Undo], number, &UndoStep::number);
    return found == lists[Undo].end() ? nullptr : &*found;
}

UndoStep& UndoHistory::push(List list, UndoStep step) {
    while (!lists[list].empty() && lists[list].back().isNone()) lists[list].pop_back();
    if (!step.number) step.number = ++steps;
    lists[list].push_back(std::move(step));
    if (lists[list].size() > Limit) lists[list].pop_front();
    return lists[list].back();
}

std::optional<UndoStep> UndoHistory::takeNewest(List list) {
    std::optional<UndoStep> step;
    while (!lists[list].empty() && (!step || step->isNone())) {
        step = std::move(lists[list].back());
        lists[list].pop_back();
    }
    endRun();
    return step && !step->isNone() ? std::move(step) : std::nullopt;
}

bool UndoHistory::isNext(List list, unsigned number) const {
    const UndoStep *const next = newest(list), *const done = newest(Undo);
    return next && next->number == number && (!done || done->number <= number);
}

void UndoHistory::clear(std::optional<int> leftToLibrary) {
    for (auto& each : lists) each.clear();
    library = leftToLibrary;
}
