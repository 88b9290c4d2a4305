/*
 * Prepares the memory for a scene and brings what depends on it into line afterwards. beforeScene
 * keeps the tracked fader levels, takes over the focus and pairs from the record and marks the
 * values that the recall must leave alone. afterScene then moves the tracked faders, corrects the
 * cues and passes the new patch on. The levels kept in the tracking faders link the two, so both
 * have to run around the same recall.
 */
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/recall/proceduretables.h"
#include "console/SourceFiles/recall/safemarks.h"
#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/cue.h"
#include "console/SourceFiles/rules/headamps.h"
#include "memapi/faderlaw.h"
#include "memapi/vocabulary.h"

namespace {
constexpr ChannelKind kWithFaders[] = {kInputs, kMixes, kMatrices, kStereoOuts, kDCAs};

// A scene brings these itself, and they decide about all the rest.
void takeFocusAndPairs(const Values& v, const IncomingScene& scene) {
    // Copies a module from the record into the live memory ahead of the recall itself.
    const auto take = [&](Module module) {
        for (int p = 0; p < v.parameters(module); ++p) {
            // Each read from the scene switches the client's context back and forth, so a
            // parameter whose stored bytes all agree is skipped in one comparison.
            if (scene.hasLiveValues(module, p)) continue;
            for (int i = 0; i < v.count(module); ++i) v.set({module, i, p}, scene.get({module, i, p}));
        }
    };
    // Counts on the focus modules being numbered without a gap between these two.
    for (int focus = kSceneFocusRecallMaster; focus <= kSceneFocusRecallOutputPatch; ++focus)
        take(Module(focus));
    for (const ChannelKind kind : kChannelKinds) take(modules::pair[kind]);
    take(kSceneSurroundMode);
}

// -- tracking: a fader keeps its distance from what the scenes hold --

template <class Work> void forEachTracked(const Values& v, Work work) {
    for (const ChannelKind kind : kWithFaders) {
        for (int i = 0; i < channelsOf(kind).count; ++i)
            if (v.get({modules::tracking[kind], i, kTrackingOn}) == 1) work(kind, i);
    }
}

// Has to run while the memory still holds the live levels. moveTrackedFaders compares with them to
// see whether a fader really ends up elsewhere.
void keepTrackedFaders(const Values& v) {
    if (!v.isOn({kSetupTrackingRecallMaster, 0, kTrackingOn})) return;
    // This is only a note for later, so it is not to be announced as a change.
    const Values unmarked(v.memory, Change::None);
    forEachTracked(v, [&](ChannelKind kind, int i) {
        unmarked.copy({modules::fader[kind], i}, {modules::trackingFader[kind], i});
    });
}

void moveTrackedFaders(const Values& v) {
    const bool on = v.isOn({kSetupTrackingRecallMaster, 0, kTrackingOn});
    forEachTracked(v, [&](ChannelKind kind, int i) {
        const At fader{modules::fader[kind], i}, before{modules::trackingFader[kind], i};
        const int recalled = v.get(fader);
        // An offset of 25 becomes 250.
        const int offset = 10 * v.get({modules::tracking[kind], i, kTrackingOffset}); // in hundredths
        // A fader that is fully down stays down. A protected one was not replaced by the scene:
        // its level may already contain the offset, and adding it at each recall would make it
        // drift.
        if (on && recalled && offset && !isSafe(v, fader)) {
            const int moved = faderValueAtLevel(faderLevel(recalled) + offset);
            // If a fader stood at 700, the scene brings 650 and the offset leads back to 700,
            // nothing has moved in the end, so the mark of the recall is withdrawn.
            if (v.set(fader, moved) && moved == v.get(before))
                v.element(modules::fader[kind]).ClearChanged(i, kFader, Change::Recall);
        }
        // From now on this holds the scene's own level without the offset, also for faders that
        // were not moved.
        v.set(before, recalled);
    });
}

void resetTrackingOffsets(const Values& v) {
    // Either switch alone is enough to keep the offsets.
    for (const int switched : {kTrackingOn, kTrackingOffsetLock})
        if (v.isOn({kSetupTrackingRecallMaster, 0, switched})) return;
    for (const ChannelKind kind : kWithFaders) v.setAll(modules::tracking[kind], kTrackingOffset, 0);
}

// -- cues, whose channels may have changed --

bool fadesIn(const Values& v, Module fade, int index) {
    // All three must be other than zero; without a time or a start offset the fader counts as
    // having arrived.
    return v.isOn({fade, index, kFadeLevelOn}) && v.isOn({fade, index, kFadeTime}) &&
           v.isOn({fade, index, kFadeStartOffset});
}

// A raised fader releases the channel's cue, except while it is still on its way.
void releaseFaderCues(const Values& v) {
    if (!v.isOn({kSetupCue, 0, kFaderCueRelease})) return;
    for (const ChannelKind kind : kWithFaders) {
        for (int i = 0; i < channelsOf(kind).count; ++i)
            if (v.isOn({modules::cue[kind], i}) && v.isOn({modules::fader[kind], i}) &&
                !fadesIn(v, modules::fadeTime[kind], i))
                v.runRules({modules::cue[kind], i}, 0);
    }
}

void cuePartners(const Values& v, Module cue, Module pair) {
    // i ^ 1 is the other channel of a pair: 6 gives 7 and 7 gives 6. The comparison with the count
    // guards a last channel that has no partner.
    for (int i = 0; i < v.count(pair); ++i)
        if (v.isOn({cue, i}) && v.isOn({pair, i}) && (i ^ 1) < v.count(pair)) v.setWithRules({cue, i ^ 1}, 1);
}

void alignCues(const Values& v) {
    if (v.isOn({kSetupCue, 0, kCueLast})) return;
    const int active = v.get({kSetupCue, 0, kCueActive});
    // Only the kind of cue that is active now gets its partners. Key-in cues follow the pairs of
    // the first dynamics, which are held apart from those of the channels.
    if (active == kKeyInCue) cuePartners(v, kSetupCueKeyIn, kInputDyna1Pair);
    if (active == kInputCue) cuePartners(v, kSetupCueInput, kInputPair);
    if (active == kOutputCue)
        for (const ChannelKind kind : {kMixes, kMatrices, kStereoOuts})
            cuePartners(v, modules::cue[kind], modules::pair[kind]);
}

void releaseCuesOfEmptyRacks(const Values& v) {
    // Cues count the effects from 0 while mounts count all racks, hence the shift by
    // kFirstEffectRack.
    for (int effect = 0; effect < v.count(kSetupCueEffect); ++effect)
        if (v.isOn({kSetupCueEffect, effect}) &&
            v.get({kRackMount, effect + kFirstEffectRack, kRackMountType}) != kInternalEffect)
            v.setWithRules({kSetupCueEffect, effect}, 0);
}

// -- what the scene doesn't hold, but depends on it --

void resetFadersOfInitialScene(const Values& v) {
    if (v.isOn({kSetupPreference, kNominalFaders}))
        for (int i = 0; i < channelsOf(kInputs).count; ++i) v.setWithRules({kInputFader, i}, kNominalLevel);
}

void selectPairsForPaste(const Values& v) {
    // The right channel takes the switch of the left one, so the left one wins where they differ.
    for (const ChannelKind kind : {kMixes, kMatrices, kStereoOuts})
        for (int left = 0; left + 1 < channelsOf(kind).count; left += 2)
            if (isPaired(v, kind, left))
                v.setWithRules(pasteSwitch(kind, left + 1), v.get(pasteSwitch(kind, left)));
}

} // namespace

// A scene remembers which slots the external head amps were in.
void recall::storeScene(RecordOperation& store) {
    // The console does the same for its own scene.
    Values(store.memory, store.kinds & ~Change::Console).copyModule(kSetupVESKA, kVESKASetup);
}

void recall::beforeScene(RecordOperation& recall) {
    // With raw access neither marks nor levels are prepared, and marks from an earlier recall stay
    // as they are.
    if (recall.memory.rawAccess) return;
    const Values v(recall.memory, recallKinds(recall.kinds));
    // Skipped for an undo, just as afterScene then leaves the tracked faders where the undo puts
    // them.
    if (recall.entry != kNoEntry && !recall.undo) keepTrackedFaders(v);
    if (recall.withProcedures) {
        // Must precede the marking, which reads the focus and the pairs from the memory and would
        // otherwise follow those of the previous scene.
        takeFocusAndPairs(v, IncomingScene(recall));
        markSafeValues(v);
        alignSafeMarks(v, recall);
    } else {
        // Marks outlive a recall, so those of the last one would still hold values back here.
        clearSafeMarks(v);
    }
    // Follows both branches because each of them clears the marks. A recalled entry thus never
    // changes the mute masters, even if its focus includes them.
    if (recall.entry != kNoEntry)
        for (int i = 0; i < v.count(kSceneMuteMaster); ++i) setSafe(v, {kSceneMuteMaster, i});
}

void recall::afterScene(RecordOperation& recall) {
    const Values v(recall.memory, recallKinds(recall.kinds));
    updateAllActiveOnMirrors(v);
    // An undo may carry the number of the initial scene, but it brings back other values, which
    // must not be reset.
    if (recall.entry == 0 && !recall.undo) {
        resetFadersOfInitialScene(v);
        v.copyModule(kSetupVESKA, kVESKASetup);
    }
    if (recall.entry != kNoEntry) {
        if (!recall.undo) moveTrackedFaders(v);
        resetTrackingOffsets(v);
        v.element(kInputFader).CopyParamStorage(kFader, v.element(kRP_Input_Fader), kRP_Level);
    }
    // Runs after the tracked faders have moved, since it is their final level that decides whether
    // a cue is released.
    releaseFaderCues(v);
    v.setWithRules({kBackupIndicator, 0}, v.anyOn(kInputLCR));
    v.setWithRules({kBackupIndicator, 1}, v.anyOn(kMixLCR));

    // The corrections of the cues are announced as cue changes too, in addition to the kinds of
    // the recall.
    const Values cues(recall.memory, v.kinds | Change::Cue);
    alignCues(cues);
    releaseCuesOfEmptyRacks(cues);
    releaseKeyInCue(recall, cues.kinds);

    recall.memory.inputPatcher().SyncFromMemory(recall.memory);
    recall.memory.outputPatcher().SyncFromMemory(recall.memory);
    updateVESKAFromPatch(v);
    constexpr ChangeKinds pasteSelection = 0x008;
    // Reads the pairs as they are after the recall. It starts from the operation's own kinds
    // rather than from recallKinds.
    selectPairsForPaste(Values(recall.memory, recall.kinds | pasteSelection));
}
