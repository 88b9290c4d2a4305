// Rack mounting, the patches that lead through the racks, and the graphic EQs in them.

#include "console/SourceFiles/effects/effectrules.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/procedures.h"
#include "memapi/vocabulary.h"

namespace {
constexpr int kRacks = 8;

// Each rack has two neighbouring ports: rack 3, side 1 is RackOuts + 7.
struct RackPort {
    int rack, side;
};
constexpr int portOf(RackPort port) { return patches::RackOuts + 2 * port.rack + port.side; }

// The port of a rack with a graphic EQ: only these are patched into inserts as a whole.
std::optional<RackPort> geqPort(const Values& v, int patch) {
    // The range is checked before the mount is read, so port / 2 is a rack that exists. An offset
    // of 7 gives back rack 3, side 1.
    const int port = patch - patches::RackOuts;
    if (port < 0 || port >= 2 * kRacks || !holdsGEQ(v.get({kRackMount, port / 2}))) return {};
    return RackPort{port / 2, port % 2};
}

struct Insert {
    ChannelKind kind;
    int channel;
};
// Undoes firstInsertPort + channel, the sum that insertPatch writes into a rack's source. A patch
// in no kind's range comes from no insert.
std::optional<Insert> insertOfPort(int patch) {
    for (const ChannelKind kind : kChannelKinds) {
        const int channel = patch - channelsOf(kind).firstInsertPort;
        if (channel >= 0 && channel < channelsOf(kind).inserts) return Insert{kind, channel};
    }
    return {};
}
// Empty for modules that aren't insert patches and for channels past those that have an insert.
std::optional<Insert> insertOfPatch(const Rule& rule) {
    const auto kind = modules::insertPatch.kindOf(rule.module());
    if (!kind || rule.change.instance >= channelsOf(*kind).inserts) return {};
    return Insert{*kind, rule.change.instance};
}

// Patch and switch are written together, so an insert left without a patch is also off.
void patchInsert(const Values& v, Insert insert, int patch) {
    v.set({modules::insertPatch[insert.kind], insert.channel}, patch);
    v.set({modules::insert[insert.kind], insert.channel, kInsertOn}, patch != 0);
}

// Channel inputs only lose their patch, while inserts go through patchInsert and are switched off
// too.
void clearPatchesFrom(const Values& v, int port) {
    for (int i = 0; i < v.count(kPatchInInput); ++i)
        if (v.get({kPatchInInput, i}) == port) v.set({kPatchInInput, i}, 0);
    for (const ChannelKind kind : kChannelKinds)
        for (int i = 0; i < channelsOf(kind).count; ++i)
            if (v.get({modules::insertPatch[kind], i}) == port) patchInsert(v, {kind, i}, 0);
}

void resetEffect(const Values& v, int unit) {
    v.setToDefault({kEffect, unit, kEffectType}); // the others depend on it
    for (int p = 0; p < v.parameters(kEffect); ++p) v.setToDefault({kEffect, unit, p});
    copyTempoBase(v.memory, unit);
}
} // namespace

// Takes away what belonged to the old mount and prepares the new one. The change isn't stored yet,
// so both are at hand: the old mount decides what to unlink and unpatch, and either of them can
// call for a reset.
void rules::rackMount(Rule& rule) {
    const int rack = rule.change.instance, before = rule.old(), after = rule.change.value;
    if (holdsGEQ(before) || holdsGEQ(after)) {
        rule.setToTypeDefaults(kGEQ, rack);
        // The type must agree with the mount: type 0 is kGEQ31 and 1 is kTwoGEQ15, the same step
        // of one that changeType adds.
        if (after == kTwoGEQ15) rule.set({kGEQ, rack, kGEQType}, 1);
        for (const int side : {0, 1}) rule.set({kBackupKeySelectGEQ, 2 * rack + side}, 0);
    }
    // Racks link in pairs, and rack ^ 1 is the partner: 4 for 5, and 5 for 4. Both ends are
    // cleared so that none stays linked to a rack without its EQ.
    if (before == kGEQ31)
        for (const int r : {rack, rack ^ 1}) rule.set({kGEQ, r, kGEQLink}, 0);
    // Racks 4 to 7 hold the effect units 0 to 3. The unit is reset both when an effect arrives and
    // when it leaves.
    if (rack >= kFirstEffectRack && (before == kInternalEffect || after == kInternalEffect)) {
        const int unit = rack - kFirstEffectRack;
        resetEffect(rule, unit);
        if (after == kInternalEffect)
            rule.mark({kEffect, unit, kEffectType});
        else if (rule.isOn({kSetupCueEffect, unit}))
            rule.setWithRules({kSetupCueEffect, unit}, 0);
    }
    if (before == kParametricEQ) rule.setToTypeDefaults(kPEQ, rack);
    // Whatever was mounted before loses its patches on both sides, into the rack and out of it,
    // even if the new mount is of a like sort.
    if (before != kEmptyRack)
        for (const int side : {0, 1}) {
            rule.set({kPatchOutRackSrc, rack, side}, 0);
            clearPatchesFrom(rule, portOf({rack, side}));
        }
    if (rack >= kFirstEffectRack) {
        // The update below is given only the memory, not this rule, so the new mount has to be
        // stored before it can count.
        rule.store();
        updateEffectUnitAvailability(rule.memory, rule.kinds);
    }
}

// Patching a rack's output into an insert also patches the insert's output into the rack.
void rules::insertPatch(Rule& rule) {
    const auto insert = insertOfPatch(rule);
    if (!insert) return;
    const At insertOn{modules::insert[insert->kind], insert->channel, kInsertOn};
    if (const auto port = geqPort(rule, rule.change.value)) {
        // Comes before the switch is set: if this insert already had the port, clearing turns it
        // off, and the last step turns it on again.
        clearPatchesFrom(rule, rule.change.value);
        rule.set({kPatchOutRackSrc, port->rack, port->side},
                 channelsOf(insert->kind).firstInsertPort + insert->channel);
        rule.set(insertOn, 1);
    } else if (const auto left = geqPort(rule, rule.old())) {
        // The insert has gone from a graphic EQ to something else, so the rack side it left gets
        // no source any more.
        rule.set({kPatchOutRackSrc, left->rack, left->side}, 0);
        rule.set(insertOn, 0);
    }
}

// And the other way round.
void rules::rackSource(Rule& rule) {
    const RackPort port{rule.change.instance, rule.change.parameter};
    // Only a rack that now holds a graphic EQ is kept in step with inserts; other racks are
    // patched freely.
    if (!geqPort(rule, portOf(port))) return;
    if (const auto insert = insertOfPort(rule.change.value)) {
        clearPatchesFrom(rule, portOf(port));
        patchInsert(rule, *insert, portOf(port));
    } else if (const auto left = insertOfPort(rule.old())) {
        // The insert may have been patched to something else since, and that patch must stay.
        if (rule.get({modules::insertPatch[left->kind], left->channel}) == portOf(port))
            patchInsert(rule, *left, 0);
    }
}

// -- graphic EQs, one for each rack --

namespace {
constexpr int kBands = 31;

// Parameter numbers of one half, so that the same code can serve left and right.
struct Side {
    int on, flat, available, firstGain;
};
constexpr Side kLeft = {kGEQOnL, kGEQFlatL, kAvailableBandsL, kGEQGainL1};
constexpr Side kRight = {kGEQOnR, kGEQFlatR, kAvailableBandsR, kGEQGainR1};

// The two halves of a rack with 15 bands each may be linked.
bool halvesAreLinked(const Rule& rule) {
    // Both conditions count: a link value has no effect while the rack holds a single EQ.
    const int rack = rule.change.instance;
    return rule.get({kRackMount, rack}) == kTwoGEQ15 && rule.isOn({kGEQ, rack, kGEQLRLink});
}

// Racks with the same link number, other than 0, move together. The number is read from memory, so
// while a change of the link itself is handled this still finds the old partners.
void setLinkedRacks(const Rule& rule, int parameter, int value) {
    const int rack = rule.change.instance, link = rule.get({kGEQ, rack, kGEQLink});
    for (int r = 0; r < kRacks && link; ++r)
        if (r != rack && rule.get({kGEQ, r, kGEQLink}) == link) rule.set({kGEQ, r, parameter}, value);
}

void flatten(const Rule& rule, const Side& side) {
    const int rack = rule.change.instance;
    for (int p = side.firstGain; p < side.firstGain + kBands; ++p) {
        rule.set({kGEQ, rack, p}, 0);
        setLinkedRacks(rule, p, 0);
    }
    // With all gains at 0 no band is in use, so the count goes back to its maximum.
    rule.set({kGEQ, rack, side.available}, rule.element(kGEQ).GetMaxValue(side.available, rack));
}

void copyFaderAssign(const Rule& rule, int from, int to) {
    const Values shown(rule.memory, rule.kinds | Change::Observers);
    shown.copy({kBackupKeySelectGEQ, from}, {kBackupKeySelectGEQ, to});
}

void copySide(const Rule& rule, const Side& from, const Side& to) {
    const int rack = rule.change.instance;
    for (int band = 0; band < kBands; ++band)
        rule.copy({kGEQ, rack, from.firstGain + band}, {kGEQ, rack, to.firstGain + band});
    rule.copy({kGEQ, rack, from.available}, {kGEQ, rack, to.available});
    rule.copy({kGEQ, rack, from.on}, {kGEQ, rack, to.on});
    // The comparisons give 0 for left and 1 for right. They go by address, so callers must pass
    // kLeft and kRight themselves, not copies.
    copyFaderAssign(rule, 2 * rack + (&from == &kRight), 2 * rack + (&to == &kRight));
}

void changeType(Rule& rule) {
    const int rack = rule.change.instance, type = rule.get({kRackMount, rack});
    if (!holdsGEQ(type)) return;
    const CLibraryBase* library = rule.memory.library(kGEQLibrary);
    const CCollectionBase* factory = rule.memory.collection(kGEQCollection);
    // Two 15-band EQs keep their type while the library or the factory data meets this condition,
    // and the mount isn't touched.
    if (type == kTwoGEQ15 &&
        ((library && library->GetLastOperation() == 0) || (factory && factory->DeliveringFactoryData()))) {
        rule.change.value = 1;
        return;
    }
    // A type is really a choice of mount: 0 becomes kGEQ31 and 1 becomes kTwoGEQ15. The mount's
    // own rules run first, and what they return is stored.
    const At mount{kRackMount, rack};
    rule.set(mount, rule.runRules(mount, rule.change.value + 1));
}

void linkRacks(const Rule& rule) {
    // The changed rack's old number is still in memory here, which is how its partners are found
    // and released.
    if (!rule.change.value) {
        setLinkedRacks(rule, kGEQLink, 0);
        return;
    }
    // A link value is 1 + the rack to copy from: 3 copies rack 2 to its partner, rack 3. The
    // source gets the number first, so the loop over all parameters carries it to the partner as
    // well.
    const int source = rule.change.value - 1;
    rule.set({kGEQ, source, kGEQLink}, rule.change.value);
    for (int p = 0; p < rule.parameters(kGEQ); ++p) rule.copy({kGEQ, source, p}, {kGEQ, source ^ 1, p});
    copyFaderAssign(rule, 2 * source, 2 * (source ^ 1));
}

void changeGain(const Rule& rule) {
    const int rack = rule.change.instance, parameter = rule.change.parameter;
    // Relies on all left gains being numbered below the right ones.
    const bool left = parameter < kRight.firstGain;
    const Side &side = left ? kLeft : kRight, &other = left ? kRight : kLeft;
    const int before = rule.old();
    setLinkedRacks(rule, parameter, rule.change.value);
    if (rule.get({kRackMount, rack}) != kTwoGEQ15) return;

    const At available{kGEQ, rack, side.available};
    // A band is in use while its gain isn't 0. Going from 0 to 5 uses one more, from 5 to 0 one
    // less, and from 5 to 3 leaves the count alone.
    const int used = (rule.change.value != 0) - (before != 0);
    rule.set(available, rule.get(available) - used);
    if (!halvesAreLinked(rule)) return;
    // The same band of the other half lies at the same distance from that half's first gain.
    rule.set({kGEQ, rack, parameter - side.firstGain + other.firstGain}, rule.change.value);
    rule.copy(available, {kGEQ, rack, other.available});
}
} // namespace

void rules::graphicEQ(Rule& rule) {
    switch (rule.change.parameter) {
    case kGEQType:
        return changeType(rule);
    case kGEQLink:
        linkRacks(rule);
        return;
    case kGEQLRLink:
        // The value names the half that wins: 1 copies left over right, 2 right over left.
        if (rule.change.value == 1) copySide(rule, kLeft, kRight);
        if (rule.change.value == 2) copySide(rule, kRight, kLeft);
        return;
    case kGEQOnL:
        setLinkedRacks(rule, kGEQOnL, rule.change.value);
        [[fallthrough]];
    case kGEQOnR:
        if (halvesAreLinked(rule))
            rule.set({kGEQ, rule.change.instance, rule.change.parameter == kGEQOnL ? kGEQOnR : kGEQOnL},
                     rule.change.value);
        return;
    case kGEQFlatL:
    case kGEQFlatR: {
        ClientScope client(rule.memory);
        client->suppressNotify = false;
        // Flattening one half flattens the other too while they are linked.
        for (const Side* side : {&kLeft, &kRight})
            if (rule.change.parameter == side->flat || halvesAreLinked(rule)) flatten(rule, *side);
        return rule.sendCommand();
    }
    case kAvailableBandsL:
    case kAvailableBandsR:
        return rule.decline(); // counted here, not set
    }
    // Whatever has no case above is taken for a gain, so a new parameter of another sort needs its
    // own case.
    changeGain(rule);
}
