/*
 * Turns the settings for recall safe, focus and held select keys into marks on single values.
 * Tables name the parameters that belong to each group, and kSteps ties them to the modules with
 * the switches. Pass walks these steps once to take marks away for the focus and once to set them
 * for recall safe. markSafeValues starts from cleared marks and lets recall safe have the last
 * word; alignSafeMarks then works on its result, so it must be called second.
 */
#include "console/SourceFiles/recall/safemarks.h"

#include "memapi/vocabulary.h"

namespace {
// The bits of a channel's mode name the groups of values that it protects or brings.
enum Group {
    // These are bit positions within a mode: EQ and fader together are 1 << 1 | 1 << 4 = 18.
    // Moving an entry changes what modes already held in the memory mean.
    kEverything, // also what belongs to no other group
    kEQGroup,
    kDynamics1Group,
    kDynamics2Group,
    kFaderGroup,
    kOnGroup,
    kMixSendLevelGroup,
    kMixSendOnGroup,
    kMatrixSendLevelGroup,
    kMatrixSendOnGroup,
    // Has no entry in kChannelParts, since these values lie with the sources; bySends handles it.
    kSendsToBusGroup, // what others send to the channel
    kHeadAmpGroup,
    kAttenuatorGroup,
};
// A single bit, not a mask of all groups. It covers them because byMode tests it along with the
// bit of each part.
constexpr int kAllGroups = 1 << kEverything;

struct GroupPart {
    int group;
    Module module;
    ParameterRange parameters = {};
};

struct ChannelPart {
    int group;
    ByKind module;
    ParameterRange parameters = {};
};
// One table serves inputs and outputs. The positions of the sends stand in it twice, so they go
// with the levels as well as with everything; marking a value twice does no harm.
constexpr ChannelPart kChannelParts[] = {
    {kEverything, modules::stMonoLCR},
    {kEverything, modules::lcr},
    {kEverything, modules::insert},
    {kEverything, kInputDirectOut},
    {kEverything, kInputPan},
    {kEverything, modules::balance},
    {kEverything, kInputSurround},
    {kEverything, modules::mute},
    {kEverything, modules::dca},
    {kEverything, modules::toStereo},
    {kEverything, modules::toMono},
    {kEverything, kInputToMix, sends(kSendPos, kMixes)},
    {kEverything, modules::toMatrix, sends(kSendPos, kMatrices)},
    {kEQGroup, kInputHPF},
    {kEQGroup, modules::eq},
    {kDynamics1Group, kInputDynamics1},
    {kDynamics1Group, modules::dynamics.ofOutputs()},
    {kDynamics2Group, kInputDynamics2},
    {kFaderGroup, modules::fader},
    {kOnGroup, modules::on},
    {kMixSendLevelGroup, kInputToMix, sends(kSendLevel, kMixes)},
    {kMixSendLevelGroup, kInputToMixPan},
    {kMixSendLevelGroup, kInputToMix, sends(kSendPos, kMixes)},
    {kMixSendOnGroup, kInputToMix, sends(kSendOn, kMixes)},
    {kMatrixSendLevelGroup, modules::toMatrix, sends(kSendLevel, kMatrices)},
    {kMatrixSendLevelGroup, modules::toMatrixPan},
    {kMatrixSendLevelGroup, modules::toMatrix, sends(kSendPos, kMatrices)},
    {kMatrixSendOnGroup, modules::toMatrix, sends(kSendOn, kMatrices)},
    {kAttenuatorGroup, modules::attenuator},
};
// Settings that a kind doesn't have are in kNoModule, which takes no marks.
template <ChannelKind kind>
constexpr auto kPartsOf = [] {
    std::array<GroupPart, std::size(kChannelParts)> parts{};
    std::ranges::transform(kChannelParts, parts.begin(), [](const ChannelPart& part) {
        return GroupPart{part.group, part.module[kind], part.parameters};
    });
    return parts;
}();

// What all sources send to a bus; here the groups are the buses.
constexpr auto kSendsToMixes = [] {
    // Two parts for each mix: its switch and level, then its pan.
    std::array<GroupPart, 2 * channelsOf(kMixes).count> parts{};
    for (int mix = 0; mix < channelsOf(kMixes).count; ++mix) {
        parts[2 * mix] = {mix, kInputToMix, {sendParameter(mix, kSendOn), sendParameter(mix, kSendLevel)}};
        // Two neighbouring mixes share one pan: 4 and 5 both come to 2. It is therefore marked
        // when either of them is chosen.
        parts[2 * mix + 1] = {mix, kInputToMixPan, single(mix / 2)};
    }
    return parts;
}();
constexpr auto kSendsToMatrices = [] {
    // Six parts for each matrix: one for the input sends, two for those of mixes and stereo, three
    // for the pans. The pointer below counts on this, so another module in the loops needs a
    // larger factor.
    std::array<GroupPart, 6 * channelsOf(kMatrices).count> parts{};
    auto* part = parts.data();
    for (int matrix = 0; matrix < channelsOf(kMatrices).count; ++matrix) {
        *part++ = {matrix,
                   kInputToMatrix, // not the position, between the two
                   {sendParameter(matrix, kSendOn), sendParameter(matrix, kSendLevel), 2}};
        for (const Module module : {kMixToMatrix, kStereoToMatrix})
            *part++ = {matrix, module, {sendParameter(matrix, kSendOn), sendParameter(matrix, kSendLevel)}};
        // Matrices share their pans in twos as well: 2 and 3 both come to 1.
        for (const Module module : {kInputToMatrixPan, kMixToMatrixPan, kStereoToMatrixPan})
            *part++ = {matrix, module, single(matrix / 2)};
    }
    return parts;
}();

// From here on the group is a mere filler: steps chosen by instance or by one switch never read
// it.
constexpr GroupPart kRackParts[] = {{0, kRackMount}, {0, kGEQ}, {0, kPEQ}};
constexpr GroupPart kEffectParts[] = {{0, kEffect}};
constexpr GroupPart kDCAParts[] = {{0, kDCAMute}, {0, kDCAFader}};
constexpr GroupPart kWholeDCAParts[] = {{0, kDCAMute}, {0, kDCAFader}, {0, kDCAName}, {0, kIconDCA}};
constexpr GroupPart kMuteMasterParts[] = {{0, kSceneMuteMaster}};
constexpr GroupPart kInputNameParts[] = {{0, kNameInputChannel}, {0, kIconInputChannel}};
constexpr GroupPart kOutputNameParts[] = {{0, kNameMixModule},       {0, kNameMatrixModule},
                                          {0, kNameStereoOutModule}, {0, kIconMixChannel},
                                          {0, kIconMatrixChannel},   {0, kIconStereoChannel}};
constexpr GroupPart kInputPatchParts[] = {{0, kPatchInInput}, {0, kPatchInInsertInput}};
constexpr GroupPart kOutputPatchParts[] = {{0, kPatchInInsertMix},     {0, kPatchInInsertMatrix},
                                           {0, kPatchInInsertStereo},  {0, kPatchInCascadeMix},
                                           {0, kPatchInCascadeMatrix}, {0, kPatchInCascadeStereo},
                                           {0, kPatchInCascadeCue}};
constexpr GroupPart kOutputSourceParts[] = {
    {0, kPatchOutOmniOutSrc}, {0, kPatchOutSlotOutSrc}, {0, kPatchOutRackSrc}, {0, kPatchOutD2trSrc}};
constexpr GroupPart kHeadAmpParts[] = {{0, kInputHA}, {0, kInputPhase}, {0, kVESKA}};

enum class Chosen {
    ByMode,     // each channel has a switch and names its groups
    BySends,    // each bus has a switch and protects what is sent to it
    ByInstance, // each has a switch for all of its values
    ByOneSwitch
};

// kNoModule for safe or focus leaves the step out of that pass, though its parts still get their
// marks when a scene recalls its focus only.
struct Step {
    std::span<const GroupPart> parts;
    Chosen chosen;
    Module safe, focus;
    Module selectKeys = kNoModule;
    int firstInstance = 0; // of the switches
};
// Within one pass the order doesn't matter, as a pass either only sets marks or only clears them.
// Steps may share values: the DCA mutes and faders are in two, and either switch is enough to mark
// them.
constexpr Step kSteps[] = {
    {kPartsOf<kInputs>, Chosen::ByMode, kSetupRecallSafeIn, kSceneFocusRecallIn, kBackupSelPressIn},
    {kSendsToMixes, Chosen::BySends, kSetupRecallSafeMix, kSceneFocusRecallMix},
    {kPartsOf<kMixes>, Chosen::ByMode, kSetupRecallSafeMix, kSceneFocusRecallMix, kBackupSelPressMix},
    {kPartsOf<kMatrices>, Chosen::ByMode, kSetupRecallSafeMatrix, kSceneFocusRecallMatrix,
     kBackupSelPressMatrix},
    {kSendsToMatrices, Chosen::BySends, kSetupRecallSafeMatrix, kSceneFocusRecallMatrix},
    {kPartsOf<kStereoOuts>, Chosen::ByMode, kSetupRecallSafeStereo, kSceneFocusRecallStereo,
     kBackupSelPressStereo},
    {kRackParts, Chosen::ByInstance, kSetupRecallSafeRack, kSceneFocusRecallRack},
    {kEffectParts, Chosen::ByInstance, kSetupRecallSafeRack, kSceneFocusRecallRack, kNoModule,
     kFirstEffectRack},
    {kDCAParts, Chosen::ByInstance, kSetupRecallSafeDCA, kSceneFocusRecallDCA},
    {kWholeDCAParts, Chosen::ByInstance, kSetupRecallSafeDCAAll, kSceneFocusRecallDCAAll, kBackupSelPressDCA},
    {kMuteMasterParts, Chosen::ByOneSwitch, kSetupRecallSafeMuteMaster, kSceneFocusRecallMuteMaster},
    {kInputNameParts, Chosen::ByOneSwitch, kSetupRecallSafeInputName, kSceneFocusRecallInputName},
    {kOutputNameParts, Chosen::ByOneSwitch, kSetupRecallSafeOutputName, kSceneFocusRecallOutputName},
    {kInputPatchParts, Chosen::ByOneSwitch, kSetupRecallSafeInputPatch, kSceneFocusRecallInputPatch},
    {kOutputPatchParts, Chosen::ByOneSwitch, kSetupRecallSafeOutputPatch, kSceneFocusRecallOutputPatch},
    {kOutputSourceParts, Chosen::ByOneSwitch, kNoModule, kNoModule}, // alignOutputPatch goes source by source
    {kHeadAmpParts, Chosen::ByOneSwitch, kNoModule, kSceneFocusRecallHA},
};

// Pass reads the switches of both kinds through the recall safe names, which only works while the
// parameters have the same numbers.
static_assert(int{kRecallSafeOn} == int{kFocusRecallOn} && int{kRecallSafeMode} == int{kFocusRecallMode});

// One walk over the steps: the focus takes marks away, recall safe sets them.
class Pass {
public:
    // Keeps a reference, so the Values must outlive the pass.
    Pass(const Values& v, bool focus)
        : v(v)
        , focus(focus) {}

    void run(const Step& step) const {
        const Module switches = focus ? step.focus : step.safe;
        if (switches == kNoModule) return;
        switch (step.chosen) {
        case Chosen::ByMode:
            return byMode(step, switches);
        case Chosen::BySends:
            return bySends(step, switches);
        case Chosen::ByInstance:
            return byInstance(step, switches);
        case Chosen::ByOneSwitch:
            // Instance 0 holds the only switch, and it decides for all instances of the parts.
            if (v.isOn({switches, 0, kRecallSafeOn}))
                for (const GroupPart& part : step.parts) markAll(v, part, !focus);
            return;
        }
    }

    // Works without any switch, so markSafeValues can also use it to protect everything before the
    // focus opens its part.
    static void markAll(const Values& v, const GroupPart& part, bool on) {
        CElement& element = v.element(part.module);
        if (part.parameters.isAll()) return element.SetAllSafeMarks(on);
        for (int i = 0; i < element.instances(); ++i)
            part.parameters.forEach(v, part.module, [&](int p) { element.SetSafeMark(i, p, on); });
    }

private:
    // A held select key protects the whole channel.
    bool isHeld(const Step& step, int index) const {
        // Counts for recall safe only. In the focus pass a held key would do the opposite and open
        // the channel to the scene.
        return !focus && step.selectKeys != kNoModule && v.isOn({step.selectKeys, index, kSelPress});
    }
    void mark(const GroupPart& part, int index) const {
        // The focus clears the mark and recall safe sets it; this is the one difference in what
        // the passes write.
        part.parameters.forEach(v, part.module, [&](int p) { setSafe(v, {part.module, index, p}, !focus); });
    }

    void byMode(const Step& step, Module switches) const {
        for (int i = 0; i < v.count(switches); ++i) {
            const bool held = isHeld(step, i);
            if (!held && !v.isOn({switches, i, kRecallSafeOn})) continue;
            // A held key overrules both the switch and the mode, so a channel that is not switched
            // to safe is still protected as a whole.
            const int mode = held ? kAllGroups : v.get({switches, i, kRecallSafeMode});
            // With mode 2, EQ alone, an EQ part gives 2 & (1 | 2) = 2 and is marked, while a fader
            // part gives 2 & (1 | 16) = 0 and is not. Mode 1 marks every part.
            for (const GroupPart& part : step.parts)
                if (mode & (kAllGroups | 1 << part.group)) mark(part, i);
        }
    }
    // The group of a part is the index of the bus here. Only the bit for sends to the bus counts:
    // neither the bit for everything nor a held key reaches the values of the sources. A chosen
    // part is marked for all sources at once.
    void bySends(const Step& step, Module switches) const {
        for (const GroupPart& part : step.parts)
            if (v.isOn({switches, part.group, kRecallSafeOn}) &&
                v.get({switches, part.group, kRecallSafeMode}) & 1 << kSendsToBusGroup)
                markAll(v, part, !focus);
    }
    void byInstance(const Step& step, Module switches) const {
        // Switches and values may be numbered differently: the switch of rack kFirstEffectRack
        // belongs to effect 0. Earlier racks are passed over, as their difference would be
        // negative.
        for (int i = step.firstInstance; i < v.count(switches); ++i)
            if (isHeld(step, i) || v.isOn({switches, i, kRecallSafeOn}))
                for (const GroupPart& part : step.parts) mark(part, i - step.firstInstance);
    }

    const Values& v;
    const bool focus;
};
} // namespace

void clearSafeMarks(const Values& v) {
    // Relies on the modules of a scene being numbered from 0 up to this one. Modules with higher
    // numbers keep their marks.
    constexpr int lastOfScene = kVESKA;
    for (int module = 0; module <= lastOfScene; ++module) v.memory[module].SetAllSafeMarks(false);
}

void markSafeValues(const Values& v) {
    clearSafeMarks(v);
    if (recallsFocusOnly(v)) {
        // All parts are marked before the focus opens the first one. In a common loop, a later
        // step that shares values with an earlier one would close them again. Values that are in
        // no step stay unmarked here and come even with a focused recall.
        for (const Step& step : kSteps)
            for (const GroupPart& part : step.parts) Pass::markAll(v, part, true);
        for (const Step& step : kSteps) Pass(v, true).run(step);
    }
    // Comes after the focus, so that a protected value stays protected even when the scene's focus
    // names it.
    for (const Step& step : kSteps) Pass(v, false).run(step);
}

void alignSafeMarks(const Values& v, const RecordOperation& operation) {
    // Reads straight from the operation's record, because at this point the memory still holds the
    // live values.
    const IncomingScene scene(operation);
    alignPairs(v, scene);
    alignOutputPatch(v, scene);
    alignHeadAmps(v, scene, operation.entry);
}
