// The console's screen, keys and selected channel.

#include "console/SourceFiles/rules/surface.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/cue.h"
#include "console/SourceFiles/rules/procedures.h"
#include "console/SourceFiles/rules/shorttext.h"

namespace {
// All the surface state read here sits in instance 0 of kBackupKeySelect, so only the parameter
// varies.
constexpr At key(int parameter) { return {kBackupKeySelect, 0, parameter}; }

// -- navigation --

constexpr int kOvalbarStripBaseTable[] = {0, 8, 16, 24, 32, 40, 48, 56, 64, 72, 80, 83};
constexpr int kStereoKey = 10, kFreeKey = 11;
// Keys below kStereoKey cover eight channels each, which is why keyOf can divide by 8.
constexpr int kOvalbarStrips = 8;

// Channel 17 gives 17 / 8 = 2, the key whose strips start at 16 in the table. Numbers from
// kChannelCount on fall to the free key.
int keyOf(int channel) {
    return channel < kFirstStereo ? channel / 8 : channel < kChannelCount ? kStereoKey : kFreeKey;
}

// Every strip is written on each call, the unused ones with -1, so none keeps a channel of the key
// shown before.
void assignStrips(const Values& v, int parameter, int base) {
    const int used = base == kFirstStereo ? kChannelCount - kFirstStereo : kOvalbarStrips;
    for (int i = 0; i < kOvalbarStrips; ++i) v.set({kBackupOvalbar, i, parameter}, i < used ? base + i : -1);
}

void assignOvalbarPanelStrips(const Values& v, int navigationKey) {
    // The key may come from a stored lock or a changed value, so it is checked before it indexes
    // the table.
    if (navigationKey >= 0 && navigationKey <= kFreeKey)
        assignStrips(v, kPanelChStrip, kOvalbarStripBaseTable[navigationKey]);
}

void navigateTo(const Values& v, int channel) {
    const int navigationKey = keyOf(channel);
    // The channel is remembered under its key even when the preference is off, because
    // selectFromNavigation later reselects it from here.
    v.set({kBackupNavigationSel, navigationKey}, channel);
    if (v.get({kSetupPreference, kNavigationFollowsSelection}) != 1) return;
    assignOvalbarStrips(v, navigationKey);
    // set() runs no rules, so the navigation key's own rule does not fire. That is why the strips
    // are assigned by hand above, and why no channel is selected a second time.
    v.set(key(kKeySelectNavigationKey), navigationKey);
}

// -- the selected channel --

// With the faders flipped, a cued mix or matrix hands its cue to the one selected next.
void cueFollowsSelection(const Rule& rule, int before, ChannelKind kind, int bus) {
    // A cue that selects its channel settles the other cues itself.
    if (rule.memory.cueUpdateInProgress) return;
    bool anyCue = false;
    for (const CueModule& row : kCueModules) anyCue |= rule.anyOn(row.cue);
    if (!anyCue) return;

    // Both cue states have to be read before clearAllCues wipes them. The cue also stays if the
    // newly selected bus already had it.
    bool follows = rule.isOn({modules::cue[kind], bus});
    for (const ChannelKind from : {kMixes, kMatrices}) {
        // The former selection counts only if it lies within this kind; an input channel, for
        // example, gives a negative index and is skipped.
        const int index = before - channelsOf(from).firstSelection;
        follows |= index >= 0 && index < channelsOf(from).count && rule.isOn({modules::cue[from], index});
    }
    clearAllCues(rule);
    // The cue is switched on as a change of its own, so that whatever depends on it follows. If
    // neither bus was cued, all cues stay off.
    if (follows) rule.setWithRules({modules::cue[kind], bus}, 1);
}

struct SelectedKind {
    ChannelKind kind;
    int selected; // the parameters of kBackupKeySelect that keep the last one of its kind ...
    int encoder;  // ... and the bus whose sends the encoders, or flipped faders, show
};
constexpr SelectedKind kSelectedMix = {kMixes, kKeySelectMix, kKeySelectEncMix};
constexpr SelectedKind kSelectedMatrix = {kMatrices, kKeySelectMatrix, kKeySelectEncMatrix};

void selectBus(const Rule& rule, const SelectedKind& row, int bus) {
    // Read before the selection is overwritten, since cueFollowsSelection needs to know which bus
    // was left.
    const int before = rule.get(key(kKeySelectSelCh));
    rule.set(key(kKeySelectSelCh), channelsOf(row.kind).firstSelection + bus);
    rule.set(key(row.selected), bus);
    // Unflipped faders leave the encoder's bus and the cues alone; only the selection and the last
    // bus of this kind change.
    if (!rule.isOn(key(kKeySelectFaderFlip))) return;
    rule.set(key(kKeySelectFaderFlipSel), row.kind == kMatrices);
    rule.set(key(row.encoder), bus);
    cueFollowsSelection(rule, before, row.kind, bus);
}

// Splits one channel number by range: below the first mix it is an input, otherwise an output
// counted from the first mix. It writes through set(), so selecting never triggers the selection
// rule again.
void selectChannel(const Rule& rule, int channel) {
    const int output = channel - channelsOf(kMixes).firstSelection;
    if (output < 0) {
        rule.set(key(kKeySelectSelCh), channel);
        rule.set(key(kKeySelectIn), channel);
        // Each stereo pair keeps its own side. An offset of 3 from kFirstStereoInput gives 3 / 2 =
        // 1, the second pair, and the low bit of the channel is stored there.
        if (isStereoInput(channel))
            rule.set(key(kKeySelectStereoIn1 + (channel - kFirstStereoInput) / 2), channel & 1);
        return;
    }
    rule.set(key(kKeySelectOut), output);
    const int stereo = channel - channelsOf(kStereoOuts).firstSelection;
    const int matrix = channel - channelsOf(kMatrices).firstSelection;
    // Stereo outputs have to be tested before matrices: they are numbered above them, so their
    // matrix offset is not negative either.
    if (stereo >= 0) {
        rule.set(key(kKeySelectSelCh), channel);
        // A number past the stereo outputs still becomes the selected channel, but is not
        // remembered as a stereo one.
        if (stereo < channelsOf(kStereoOuts).count) rule.set(key(kKeySelectStereo), stereo);
        if (stereo < 2) rule.set(key(kKeySelectStereoA), stereo);
    } else if (matrix >= 0) {
        selectBus(rule, kSelectedMatrix, matrix);
    } else {
        selectBus(rule, kSelectedMix, output);
    }
}

void selectAndNavigate(const Rule& rule, int channel) {
    selectChannel(rule, channel);
    navigateTo(rule, channel);
}

void stopLearning(const Values& v, int remote) {
    // Relies on the learn parameters being numbered without gaps between these two.
    for (int p = kSetupRemoteOnLearn; p <= kSetupRemoteEncLearn; ++p) v.set({kSetupRemote, remote, p}, 0);
}

void selectFromNavigation(const Rule& rule, int navigationKey) {
    // Keys 0 to 6 follow the preference for inputs, the others that for outputs.
    const int preference = navigationKey < 7 ? kLayersSelectInputs : kLayersSelectOutputs;
    assignOvalbarStrips(rule, navigationKey);
    // The free key only changes the strips. For the others the channel last stored by navigateTo
    // is selected again, without navigating, since the key is already the one being set.
    if (navigationKey != kFreeKey && rule.get({kSetupPreference, preference}) == 1)
        selectChannel(rule, rule.get({kBackupNavigationSel, navigationKey}));
}

// -- the pages of the screen --

constexpr std::int32_t kGEQPage = textWord("GEQP");
constexpr bool isEffectPage(std::int32_t code) {
    return code == textWord("EFFA") || code == textWord("EFFL") || code == textWord("EFFP");
}

// What is switched off when its page is left.
constexpr std::pair<std::int32_t, At> kSwitchesOfPages[] = {
    {textWord("OGRC"), {kBackupUseCue, 0, kUseCueOutComp}},
    {textWord("OGRE"), {kBackupUseCue, 0, kUseCueOutEQ}},
    {textWord("IGRC"), {kBackupUseCue, 0, kUseCueInComp}},
    {textWord("IGRE"), {kBackupUseCue, 0, kUseCueInEQ}},
    {textWord("MDGP"), {kSetupGPICalibration, 0, kGPICalibOn}},
};

void leavePage(const Rule& rule, std::int32_t left) {
    for (const auto& [page, at] : kSwitchesOfPages)
        if (page == left) rule.set(at, 0);
    if (left == textWord("MDRM"))
        for (int i = 0; i < rule.count(kSetupRemote); ++i) stopLearning(rule, i);
    if (left == textWord("MDME")) releaseCues(rule, kSetupCueExternal);
    if (left == textWord("IGTP")) releaseCues(rule, kSetupCueKeyIn);
    // With automatic restore on, the encoder mode survives leaving the page.
    if (left == kGEQPage && !rule.isOn(key(kKeySelectGEQAutoRestore))) {
        rule.set(key(kKeySelectEncMode), 0);
        // The mark reports the mode even if it was 0 already and set() had nothing different to
        // store.
        rule.mark(key(kKeySelectEncMode));
    }
}
} // namespace

void assignOvalbarStrips(const Values& v, int navigationKey) {
    if (navigationKey < 0 || navigationKey > kFreeKey) return;
    // The free key changes the panel strips only; the strips of the display keep their channels.
    if (navigationKey == kFreeKey) return assignOvalbarPanelStrips(v, kFreeKey);
    assignStrips(v, kLCDChStrip, kOvalbarStripBaseTable[navigationKey]);
    // A negative lock means none. With lock 3 and key 5 the display strips start at 40, while the
    // panel strips stay as they were.
    const int lock = v.get(key(kKeySelectNavigationLock));
    if (lock < 0 || lock == navigationKey) assignOvalbarPanelStrips(v, navigationKey);
}

void rules::screenPage(Rule& rule) {
    if (rule.change.parameter != kLCDCurrentPage) return;
    // The rule runs before the new page is stored, so the memory still holds the page being left.
    const std::int32_t left = rule.old(), entered = rule.change.value;
    leavePage(rule, left);
    if (entered == kGEQPage) rule.mark(key(kKeySelectEncMode));
    // Moving among the three effect pages keeps the effect cue; only leaving the group releases
    // it.
    if (isEffectPage(left) && !isEffectPage(entered)) releaseCues(rule, kSetupCueEffect);
}

// Sorts a changed parameter to what has to follow it. The new value is not stored yet, so reading
// the memory gives the state before the change, and each case takes the new one from value.
void rules::surfaceKey(Rule& rule) {
    const int value = rule.change.value;
    const auto selectEncoder = [&](bool matrix) {
        const SelectedKind& row = matrix ? kSelectedMatrix : kSelectedMix;
        selectAndNavigate(rule, channelsOf(row.kind).firstSelection + rule.get(key(row.encoder)));
    };
    const bool flipped = rule.isOn(key(kKeySelectFaderFlip)),
               flipShowsMatrix = rule.isOn(key(kKeySelectFaderFlipSel));

    switch (rule.change.parameter) {
    case kKeySelectSelCh:
        selectAndNavigate(rule, value);
        break;
    case kKeySelectEncMix:
        // Turning a mix encoder moves the selection only while flipped faders show mixes; the
        // matrix case mirrors this.
        if (flipped && !flipShowsMatrix) selectAndNavigate(rule, kFirstMix + value);
        break;
    case kKeySelectEncMatrix:
        if (flipped && flipShowsMatrix) selectAndNavigate(rule, kFirstMatrix + value);
        break;
    case kKeySelectFaderFlip:
        // The stored flip is still off here, so selectBus selects the encoder's bus and returns
        // before touching cues.
        if (value) selectEncoder(flipShowsMatrix);
        break;
    case kKeySelectFaderFlipSel:
        if (flipped) selectEncoder(value);
        break;

    case kKeySelectLeftMeterLayer:
    case kKeySelectRightMeterLayer: {
        const int separate = rule.get({kSetupPreferenceByte, 0});
        // Only 1 and 2 let the two meter sides differ; with any other preference both take the new
        // layer.
        if (separate != 1 && separate != 2)
            for (const int side : {kKeySelectLeftMeterLayer, kKeySelectRightMeterLayer})
                rule.set(key(side), value);
        break;
    }
    case kKeySelectPeakHold:
        rule.set({kSetupMeterSetup, 0, kMeterSetupPeakHold}, value);
        break;

    case kKeySelectSelRmt1:
    case kKeySelectSelRmt2:
    case kKeySelectSelRmt3:
    case kKeySelectSelRmt4:
        // The four parameters are consecutive, so the third one gives remote 2.
        stopLearning(rule, rule.change.parameter - kKeySelectSelRmt1);
        break;
    case kKeySelectMuteDCAGroup:
        rule.set({kBackupMuteDCAAssignNum, 0, kAssignNum}, 0);
        for (int p = 0; p < rule.parameters(kBackupUseCue); ++p) rule.set({kBackupUseCue, 0, p}, 0);
        break;

    case kKeySelectNavigationKey:
        selectFromNavigation(rule, value);
        break;
    case kKeySelectNavigationLock:
        // When the lock is released the panel strips return to the current navigation key,
        // otherwise they go to the locked one.
        assignOvalbarPanelStrips(rule, value < 0 ? rule.get(key(kKeySelectNavigationKey)) : value);
        break;
    }
}

// The matrix sends need the mix layer that shows them; leaving them brings the former one back.
void rules::matrixShortCut(Rule& rule) {
    if (rule.change.parameter != kToMatrixShortCut) return;
    const At layer = key(kKeySelectMixLayer), changed{kBackupToMatrix, 0, kToMatrixLayerChanged};
    const bool enter = rule.change.value == 1;
    // Entering needs mix layer 0 and a selection of at most 95. Leaving acts only if entering had
    // changed the layer, so a layer the user chose is not overwritten.
    if (enter ? rule.get(key(kKeySelectSelCh)) > 95 || rule.get(layer) != 0 : rule.get(changed) != 1) return;
    // The rules of the layer run first and return the value to store; set() then stores it without
    // running them again.
    rule.set(layer, rule.runRules(layer, enter));
    rule.set(changed, enter);
}

void rules::mixShortCut(Rule& rule) {
    if (rule.change.parameter != kToMixShortCut) return;
    const At layer = key(kKeySelectMixLayer), changed{kBackupToMix, 0, kToMixLayerChanged};
    const bool enter = rule.change.value == 1;
    // The reverse of the matrix case: entering takes the layer from 1 to 0, and leaving puts 1
    // back if the flag says so.
    if (rule.get(enter ? layer : changed) != 1) return;
    rule.set(layer, !enter);
    rule.set(changed, enter);
}

// Starting to learn first stops every remote. The new 1 is stored after this rule, so it is the
// only learn switch left on.
void rules::remoteLearn(Rule& rule) {
    const int parameter = rule.change.parameter;
    if (parameter >= kSetupRemoteOnLearn && parameter <= kSetupRemoteEncLearn && rule.change.value == 1)
        for (int i = 0; i < rule.count(kSetupRemote); ++i) stopLearning(rule, i);
}
