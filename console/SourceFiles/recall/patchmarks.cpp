// Protects patches from a recall: those of the outputs source by source, as input and output patches are
// protected apart, and the head amps behind protected inputs.

#include "console/SourceFiles/recall/safemarks.h"
#include "console/SourceFiles/rules/headamps.h"

namespace {
constexpr Module kOutputSources[] = {kPatchOutOmniOutSrc, kPatchOutSlotOutSrc, kPatchOutRackSrc,
                                     kPatchOutD2trSrc};

// Direct and insert outs of inputs belong to the input patch, all else that an output carries to the other.
enum class PatchSide { None, Input, Output };
PatchSide sideOf(std::int32_t source) {
    if (source == 0) return PatchSide::None;
    return patches::isOutOfInput(source) ? PatchSide::Input : PatchSide::Output;
}

// Either what the focus brings, or what recall safe keeps.
struct PatchChoice {
    bool brings;
    bool inputs, outputs;

    bool of(PatchSide side) const { return side == PatchSide::Input ? inputs : outputs; }
};

void alignSource(const Values& v, const IncomingScene& scene, const PatchChoice& choice, At at) {
    const std::int32_t live = v.get(at), incoming = scene.get(at);
    // The source that stays or comes, and the one that goes for it.
    const PatchSide wanted = sideOf(choice.brings ? incoming : live);
    const PatchSide replaced = sideOf(choice.brings ? live : incoming);
    const PatchSide decides = wanted == PatchSide::None ? replaced : wanted;
    if (decides == PatchSide::None) return;
    if (choice.of(decides)) return setSafe(v, at, !choice.brings);

    // The output would lose its source to the other patch, which is the chosen one, without getting a new
    // one.
    const bool torn = wanted != PatchSide::None && replaced != PatchSide::None && wanted != replaced;
    const bool keptByOutputs = choice.brings && wanted == PatchSide::Input &&
                               v.isOn({kSetupRecallSafeOutputPatch, 0, kRecallSafeOn});
    if (!torn || keptByOutputs) return;
    v.set(at, 0);
    if (!choice.brings) setSafe(v, at);
}

void alignSources(const Values& v, const IncomingScene& scene, const PatchChoice& choice) {
    if (!choice.inputs && !choice.outputs) return;
    for (const Module module : kOutputSources) {
        CElement& element = v.element(module);
        if (choice.inputs && choice.outputs) {
            element.SetAllSafeMarks(!choice.brings);
            continue;
        }
        for (int i = 0; i < element.instances(); ++i)
            for (int p = 0; p < element.parameters(); ++p) alignSource(v, scene, choice, {module, i, p});
    }
}

void protectExternalInput(const Values& v, int unit, int channel) {
    for (const int first : {kVESKAGain1, kVESKAHPF1, kVESKAHPFFreq1, kVESKAPhantom1})
        setSafe(v, {kVESKA, unit, first + channel});
}

// A scene knows head amps by the slots of its time: where another one is there now its values mean nothing.
void protectMovedUnits(const Values& v, const IncomingScene& scene, int entry) {
    constexpr int channels = 8;
    bool moved = false;
    for (int unit = 0; unit < v.count(kSetupVESKA); ++unit) {
        if (scene.get({kVESKASetup, unit, kVESKAPort}) == v.get({kSetupVESKA, unit, kVESKAPort})) continue;
        moved = true;
        for (int channel = 0; channel < channels; ++channel) protectExternalInput(v, unit, channel);
    }
    constexpr ChangeKinds headAmpsDiffer = 0x100;
    if (moved) v.memory.post(kPreRecallStep, headAmpsDiffer, {0, entry, 1});
}
} // namespace

void alignOutputPatch(const Values& v, const IncomingScene& scene) {
    const auto isOn = [&v](Module module) { return v.isOn({module, 0, kRecallSafeOn}); };
    if (recallsFocusOnly(v))
        alignSources(v, scene,
                     {.brings = true,
                      .inputs = isOn(kSceneFocusRecallInputPatch),
                      .outputs = isOn(kSceneFocusRecallOutputPatch)});
    alignSources(v, scene,
                 {.brings = false,
                  .inputs = isOn(kSetupRecallSafeInputPatch),
                  .outputs = isOn(kSetupRecallSafeOutputPatch)});
}

void alignHeadAmps(const Values& v, const IncomingScene& scene, int entry) {
    if (entry != 0) protectMovedUnits(v, scene, entry);
    for (int input = 0; input < channelsOf(kInputs).count; ++input) {
        constexpr int all = 0x001, headAmp = 0x800; // of the mode
        const bool held = v.isOn({kBackupSelPressIn, input, kSelPress});
        const bool safe = v.isOn({kSetupRecallSafeIn, input, kRecallSafeOn}) &&
                          v.get({kSetupRecallSafeIn, input, kRecallSafeMode}) & (all | headAmp);
        if (!held && !safe) continue;
        setSafe(v, {kInputPhase, input, kPhase});
        // The head amp that feeds it after the recall.
        const At patch{kPatchInInput, input, kPatchIn};
        const auto fed = headAmpInputAt(v, isSafe(v, patch) ? v.get(patch) : scene.get(patch));
        if (!fed) continue;
        if (fed->unit != HeadAmp::Console) {
            protectExternalInput(v, fed->unit, fed->channel);
            continue;
        }
        for (const int p : {kHAPhantom, kHAGain}) setSafe(v, {kInputHA, fed->channel, p});
    }
}
