// The change marks and safe marks of CElement.
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/mirrors.h"

#include <algorithm>
#include <bit>

namespace {

// Shares the 16-bit word with the kinds of change, so no kind may use this bit.
constexpr std::uint16_t listed = 0x8000; // the address is in CMixerMemory::changed
// Recall is marked for groups of parameters, in groupMarks, and so never in the mark of a value.
constexpr ChangeKinds perValue = Change::All & ~Change::Recall;
// The kinds for which takeChanged hands out addresses.
constexpr ChangeKinds distributed = Change::Observers | Change::Console;

} // namespace

// An element that tracks nothing answers Done even for a wrong address, as do kinds it does not
// track.
int CElement::MarkChanged(int index, int parameter, ChangeKinds kinds) {
    if (!description.trackedKinds) return Mem::Done;
    if (!kinds || !has(index, parameter)) return Mem::OutOfRange;
    return tracked(kinds) ? MarkChangedUnchecked(index, parameter, kinds) : Mem::Done;
}

int CElement::MarkChangedUnchecked(int index, int parameter, ChangeKinds kinds) {
    // Work on a stored scene concerns nobody who looks at the live one.
    if (!description.trackedKinds || !memory.contextIsLive()) return Mem::Done;
    if (!has(index, parameter)) return Mem::OutOfRange;
    if (tracked(kinds) & Change::Recall) {
        // Parameters with the same change bit share one mark. With 3 change bits, instance 2 and
        // bit 1 use mark 2 * 3 + 1 = 7. What the vector returns refers to the bit, so assigning to
        // it changes the mark itself.
        auto group = groupMarks[index * description.changeBits + GetParamChangeBit(parameter)];
        // Counted before the mark is set, so marking twice counts once.
        marked[0] += !group;
        group = true;
    }
    mark(index, parameter, tracked(kinds) & perValue);
    if (kinds & Change::Observers && decidesAboutSends(number))
        markSendsThatFollow(memory, paramAddress(number, parameter, index));
    memory.postChange(kKindsMarked, kinds,
                      {static_cast<std::int32_t>(tracked(kinds)), number, parameter, index});
    return Mem::Done;
}

// Keeps two rules: an address is in the list at most once, and marked[n] is the number of values
// that carry kind bit n.
void CElement::mark(int index, int parameter, ChangeKinds kinds) {
    std::uint16_t& mark = marks[position(index, parameter)];
    if ((kinds & distributed) && !(mark & listed)) {
        memory.changed.push_back(paramAddress(number, parameter, index));
        mark |= listed;
    }
    // Counts only bits that are new. If the mark is 0010 and kinds is 0110, fresh is 0100 and
    // marked[2] goes up by one.
    for (ChangeKinds fresh = kinds & ~mark; fresh; fresh &= fresh - 1) ++marked[std::countr_zero(fresh)];
    mark |= kinds;
}

// The address stays in the list even when its last kind goes; takeChanged sorts it out later.
void CElement::unmark(std::uint16_t& mark, ChangeKinds kinds) {
    for (ChangeKinds old = kinds & mark & perValue; old; old &= old - 1) --marked[std::countr_zero(old)];
    mark &= ~(kinds & perValue);
}

// Fills the marks without posting events and, unlike MarkChangedUnchecked, whatever context the
// client has.
int CElement::MarkAllChanged(ChangeKinds kinds) {
    if (!description.trackedKinds) return Mem::Done;
    if (!kinds) return Mem::OutOfRange;
    if (tracked(kinds) & Change::Recall) {
        groupMarks.assign(groupMarks.size(), true);
        marked[0] = static_cast<int>(groupMarks.size());
    }
    if (const ChangeKinds each = tracked(kinds) & perValue)
        for (int i = 0; i < instances(); ++i)
            for (int p = 0; p < parameters(); ++p) mark(i, p, each);
    return Mem::Done;
}

// Looks only at the lowest of the tracked kinds: for 0110 that is marked[1]. The counts spare a
// search through the marks.
bool CElement::HasChangeKinds(ChangeKinds kinds) const {
    return tracked(kinds) && marked[std::countr_zero(tracked(kinds))] > 0;
}

bool CElement::IsChanged(int index, int parameter, ChangeKinds kinds, bool clear) {
    if (!tracked(kinds) || !has(index, parameter)) return false;
    // A number and its negative share only the lowest set bit, so 0110 gives 0010. Only this kind
    // is tested, and cleared if asked for.
    const ChangeKinds lowest = tracked(kinds) & -tracked(kinds);
    const bool changed = lowest == Change::Recall
                             ? groupMarks[index * description.changeBits + GetParamChangeBit(parameter)]
                             : (marks[position(index, parameter)] & lowest) != 0;
    if (changed && clear) ClearChanged(index, parameter, lowest);
    return changed;
}

int CElement::ClearChanged(int index, int parameter, ChangeKinds kinds) {
    if (!description.trackedKinds) return Mem::Done;
    if (!kinds || !has(index, parameter)) return Mem::OutOfRange;
    if (tracked(kinds) & Change::Recall) {
        // Takes the recall mark away from all parameters that share this change bit.
        auto group = groupMarks[index * description.changeBits + GetParamChangeBit(parameter)];
        marked[0] -= group;
        group = false;
    }
    unmark(marks[position(index, parameter)], kinds);
    return Mem::Done;
}

int CElement::ResetChangeBitmaps(ChangeKinds kinds) {
    if (!description.trackedKinds) return Mem::Done;
    if (!kinds) return Mem::OutOfRange;
    if (tracked(kinds) & Change::Recall) {
        groupMarks.assign(groupMarks.size(), false);
        marked[0] = 0;
    }
    // Each mark goes through unmark to keep the counts right.
    for (std::uint16_t& mark : marks) unmark(mark, kinds);
    return Mem::Done;
}

bool CElement::IsSafeMarked(int index, int parameter) const {
    return !safeMarks.empty() && has(index, parameter) && safeMarks[position(index, parameter)];
}

void CElement::SetSafeMark(int index, int parameter, bool on) {
    if (safeMarks.empty() || !has(index, parameter)) return;
    auto mark = safeMarks[position(index, parameter)];
    // Adds 1, 0 or -1, so the count stays exact when the mark is already as wanted.
    safeMarked += on - mark;
    mark = on;
}

void CElement::SetAllSafeMarks(bool on) {
    const std::size_t wanted = on ? safeMarks.size() : 0;
    // The count alone tells whether all marks are already as wanted. Without safe marks both
    // numbers are 0 and nothing happens.
    if (safeMarked == wanted) return;
    safeMarks.assign(safeMarks.size(), on);
    safeMarked = wanted;
}

// Here because only this file knows how a mark remembers that its address is listed.
void CMixerMemory::takeChanged(std::vector<ParamAddress>& addresses) {
    // The two vectors change places, so new changes go into the caller's emptied one and its
    // memory is used again.
    addresses.clear();
    addresses.swap(changed);
    std::erase_if(addresses, [this](const ParamAddress& address) {
        CElement& element = (*this)[address.module];
        std::uint16_t& mark = element.marks[element.position(address.instance, address.parameter)];
        // Without this the next change of the value would not get into the list. The kinds stay
        // marked until someone clears them; addresses whose kinds were cleared in the meantime are
        // left out.
        mark &= ~listed;
        return !(mark & distributed);
    });
}
