/*
 * Holds one copied scene record together with the head amp settings that fed the inputs, and
 * writes chosen values of it into a stored scene. Copy has to succeed once before Paste has
 * anything to work with, and the same copy serves for several pastes. Paste makes all its writes
 * inside ChangeScene, and tells of the paste only when that has succeeded.
 */
#include "console/SourceFiles/recall/globalpaste.h"

#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/recall/pastechoice.h"
#include "console/SourceFiles/rules/headamps.h"
#include "memapi/vocabulary.h"

int CGlobalPaste::Copy(ChangeKinds kinds, Origin origin) {
    CLibraryBase& scenes = *memory.library(kSceneLibrary);
    if (scenes.IsLockedForUser(origin, kStore)) return Mem::UserRefused;
    std::vector<std::byte> record(scenes.GetRecordSize());
    // Reading into a local record leaves the earlier copy intact when the read fails.
    if (const int result = scenes.ReadRecord(0, 0, record)) return result;
    copied = std::move(record);

    const Values v(memory, Change::None);
    for (int input = 0; input < channelsOf(kInputs).count; ++input)
        if (const auto headAmp = inpatchToVESKA(memory, v.get({kPatchInInput, input})))
            headAmps[input] = {v.get(headAmp->phantom), v.get(headAmp->gain)};
    memory.post(kGlobalCopied, kinds, {0, 0, 1, 0});
    return Mem::Done;
}

int CGlobalPaste::Paste(int kind, int entry, ChangeKinds kinds, Origin origin) {
    CLibraryBase& scenes = *memory.library(kSceneLibrary);
    if (!HasData()) return Mem::NotAvailable;
    // The kind arrives as a plain number, so its range is checked before it is cast to Kind below.
    if (kind < Inputs || kind > PatchesAndNames || entry < 0 || entry > scenes.GetMaxNumber())
        return Mem::OutOfRange;
    if (scenes.IsPresetEntry(entry)) return Mem::ReadOnlyPreset;
    if (scenes.IsProtected(entry)) return Mem::ProtectedEntry;
    if (!scenes.IsEntryUsed(entry)) return Mem::NotAvailable;
    if (scenes.IsLockedForUser(origin, kStore)) return Mem::UserRefused;

    // ChangeScene runs this for the chosen entry, so patches and values are those of that scene,
    // not the live ones.
    const auto pasteAll = [&] {
        const Values v(memory, kinds);
        const IncomingScene source(memory, copied);
        for (const auto& [at, value] : choosePastedValues(v, source, Kind(kind))) v.set(at, value);
        if (kind != Inputs || !pastesHeadAmps(v)) return Mem::Done;
        // An input may be patched to another head amp in this scene: the settings go there.
        for (int input = 0; input < channelsOf(kInputs).count; ++input) {
            const auto headAmp = inpatchToVESKA(memory, v.get({kPatchInInput, input}));
            if (!headAmp || !v.isOn(pasteSwitch(kInputs, input))) continue;
            v.set(headAmp->phantom, headAmps[input].phantom);
            v.set(headAmp->gain, headAmps[input].gain);
        }
        return Mem::Done;
    };
    if (const int result = scenes.ChangeScene(entry, false, origin, pasteAll)) return result;
    // Undo data for this entry dates from before the paste, so it is dropped, but only once the
    // change has succeeded.
    scenes.DiscardStoreUndoFor(entry);
    scenes.DiscardEditUndoFor(entry);
    memory.post(kGlobalPasted, kinds, {kind, 0, 1, entry});
    return Mem::Done;
}
