/*
 * Adapts effects, graphic equalizers and head amps around a store or a recall of their records.
 * What runs before a recall clears or saves live values that the incoming ones would disturb, and
 * what runs after it puts them back or fits the new values to the units in place. beforeHeadAmps
 * and afterHeadAmps work as a pair: the unit types travel between them in the operation's scratch
 * and saved members.
 */
#include "console/SourceFiles/recall/proceduretables.h"
#include "console/SourceFiles/rules/headamps.h"
#include "memapi/vocabulary.h"

namespace {

// -- graphic equalizers --

struct GEQSide {
    int available, firstGain, lastGain;
};
constexpr GEQSide kLeft{kAvailableBandsL, kGEQGainL1, kGEQGainL31};
constexpr GEQSide kRight{kAvailableBandsR, kGEQGainR1, kGEQGainR31};

void flatten(const Values& v, int rack, const GEQSide& side) {
    for (int p = side.firstGain; p <= side.lastGain; ++p) v.set({kGEQ, rack, p}, 0);
}

// The bands that are left over are counted while the gains come in, so all begins flat.
void clearSide(const RecordOperation& recall, const GEQSide& side, const GEQSide& other) {
    const int rack = recall.channel;
    const Values v(recall.memory, recallKinds(recall.kinds));
    // The first gain stands for the whole side: if the user may not change it, nothing is cleared,
    // not even the count of free bands.
    if (v.element(kGEQ).IsLockedForUserLevel(recall.origin, rack, side.firstGain, 0)) return;
    const auto freeBands = [&](const GEQSide& of) {
        v.set({kGEQ, rack, of.available}, v.element(kGEQ).GetMaxValue(of.available, rack));
    };
    freeBands(side);
    // In any other kind of mount only the count of free bands is reset, and the gains stay as they
    // are.
    if (v.get({kRackMount, rack, kRackMountType}) != kTwoGEQ15) return;
    flatten(v, rack, side);
    // Linked sides are cleared together, so recalling one of them leaves no old gains in the
    // other.
    if (!v.isOn({kGEQ, rack, kGEQLRLink})) return;
    freeBands(other);
    flatten(v, rack, other);
}

// -- head amps --

void copyTitle(const Values& v, At from, At to, Origin origin) {
    for (int word = 0; word < 4; ++word)
        v.setWithRules({to.module, to.index, to.parameter + word},
                       v.get({from.module, from.index, from.parameter + word}), origin);
}

void roundGainsUp(const Values& v, int unit) {
    for (int gain = kVESKAGain1; gain <= kVESKAGain8; ++gain) {
        const At at{kVESKA, unit, gain};
        v.set(at, v.limited(at, (v.get(at) + kHeadAmpStep - 1) / kHeadAmpStep * kHeadAmpStep));
    }
}

// The slots may be filled otherwise than when the entry was stored.
void tellMovedUnits(const Values& v, const RecordOperation& recall) {
    // One bit for each unit whose recorded port differs from the present one: units 0 and 2 give 1
    // | 4 = 5.
    int moved = 0;
    for (int unit = 0; unit < v.count(kVESKASetup); ++unit)
        if (v.get({kVESKASetup, unit, kVESKAPort}) != v.get({kSetupVESKA, unit, kVESKAPort}))
            moved |= 1 << unit;
    if (moved) v.memory.post(kPreRecallStep, recall.kinds, {kHeadAmpLibrary, recall.entry, moved});
}

// Entries 0 and 1 are also those that a scene can be linked to.
void linkScene(const RecordOperation& recall) {
    // An undo brings back an earlier state, so the library's own undo number tells which entry
    // that was.
    const int entry = recall.undo
                          ? recall.memory[kBackupLibrary].GetRawValue(kHeadAmpLibrary, kLibRecallUndoNum)
                          : recall.entry;
    if (entry != 0 && entry != 1) return;
    const bool preview = Values(recall.memory, Change::None).isOn({kBackupKeySelect, 0, kKeySelectPreview});
    const ChangeKinds kinds = recall.memory.rawAccess ? recall.kinds
                              : preview               ? recallKinds(Change::All)
                                                      : Change::All;
    // The link counts from 1: entry 0 is written as 1 and entry 1 as 2. Other entries have
    // returned above and leave the link alone.
    Values(recall.memory, kinds).setWithRules({kSceneHALink, 0, kLinkNo}, entry + 1, recall.origin);
}
} // namespace

// The effect in a rack has a title of its own.
void recall::storeEffect(RecordOperation& store) {
    if (store.entry != kNoEntry)
        copyTitle(Values(store.memory, store.kinds), {kBackupLibraryTitle, kEffectLibrary, kTitle1},
                  {kEffect, store.channel, kTitle1}, store.origin);
}
void recall::afterEffect(RecordOperation& recall) {
    // A whole block already carries the title in its own values; the library's title would
    // overwrite it.
    if (!isWholeBlock(recall))
        copyTitle(Values(recall.memory, recallKinds(recall.kinds)),
                  {kBackupLibraryTitle, kEffectLibrary, kTitle1}, {kEffect, recall.channel, kTitle1},
                  recall.origin);
}

void recall::beforeGEQ(RecordOperation& recall) {
    beforeGEQLeft(recall);
    beforeGEQRight(recall);
}
void recall::beforeGEQLeft(RecordOperation& recall) { clearSide(recall, kLeft, kRight); }
void recall::beforeGEQRight(RecordOperation& recall) { clearSide(recall, kRight, kLeft); }

void recall::storeHeadAmps(RecordOperation& store) {
    // Puts the present ports into the record's copy, which tellMovedUnits compares with the live
    // ones at recall.
    Values(store.memory, Change::None).copyModule(kSetupVESKA, kVESKASetup);
}

// What is mounted stays what it is.
void recall::beforeHeadAmps(RecordOperation& recall) {
    if (isWholeBlock(recall)) return;
    const Values v(recall.memory, Change::None);
    for (int unit = 0; unit < v.count(kVESKA); ++unit)
        recall.scratch[unit] = v.get({kVESKA, unit, kVESKAType});
    // Tells afterHeadAmps that scratch is filled; without it the types there mean nothing and are
    // not written back.
    recall.saved = true;
}

void recall::afterHeadAmps(RecordOperation& recall) {
    if (isWholeBlock(recall)) return;
    const Values v(recall.memory, recallKinds(recall.kinds));
    // Has to come before the copy below, which overwrites the recorded ports with the live ones;
    // after it no unit would seem to have moved.
    if (recall.entry != 0) tellMovedUnits(v, recall);
    v.copyModule(kSetupVESKA, kVESKASetup);
    for (int unit = 0; unit < v.count(kVESKA); ++unit) {
        // The type in the setup decides, because the one in kVESKA may just have come in with the
        // record.
        if (v.get({kSetupVESKAType, unit, kVESKAType}) == kSteppedHeadAmp) roundGainsUp(v, unit);
        if (recall.saved) v.set({kVESKA, unit, kVESKAType}, recall.scratch[unit]);
    }
    linkScene(recall);
}
