// After the memory has got its initial values: what other modules derive from them.

#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/shorttext.h"

namespace {
constexpr ChangeKinds kInitial = Change::Recall | Change::Observers | ChangeKinds{0x008};

using Reset = void (*)(const Values&);
// Turns a function on Values into one that takes the memory, so that it fits the list as a plain
// pointer. Each reset gets a Values of its own with the initial kinds.
template <Reset reset> void run(CMixerMemory& memory) { reset(Values(memory, kInitial)); }

// A template on both modules, so that each pair becomes a function that run can take.
template <Module from, Module to> void copyModuleValues(const Values& v) { v.copyModule(from, to); }

// Sets a value by the module's own set operation, like a change from outside.
void request(const Values& v, At at, std::int32_t value, ChangeKinds kinds = kInitial) {
    v.element(at.module).SetValue(at.index, at.parameter, value, kinds, kFromApi);
}

void resetVESKAHost(const Values& v) { request(v, {kVESKAHost}, 1); }

// Parameters are copied by number, so both setup modules must number them alike. The type comes
// from a module of its own and goes to kVESKA.
void syncVESKASetup(const Values& v) {
    for (int unit = 0; unit < v.count(kVESKASetup); ++unit) {
        for (int p = 0; p < v.parameters(kVESKASetup); ++p)
            request(v, {kVESKASetup, unit, p}, v.get({kSetupVESKA, unit, p}));
        request(v, {kVESKA, unit, kVESKAType}, v.get({kSetupVESKAType, unit}));
    }
}

template <ChannelKind kind> void updateActive(const Values& v) { updateActiveOnMirrors(v, kind); }

void resetEncoderMode(const Values& v) {
    // With automatic restore on, the encoder mode stays as the memory holds it.
    if (!v.isOn({kBackupKeySelect, 0, kKeySelectGEQAutoRestore}))
        v.set({kBackupKeySelect, 0, kKeySelectEncMode}, 0);
}

void resetLibraryNumbers(const Values& v) {
    // The current number of each library starts as its last one, so kLibLast must be right before
    // this runs.
    for (int i = 0; i < v.count(kBackupLibrary); ++i)
        request(v, {kBackupLibrary, i, kLibNow}, v.get({kBackupLibrary, i, kLibLast}));
}

void updateLCRIndicators(const Values& v) {
    // Switches off all indicators, those of the cues included, before the first two are worked
    // out.
    for (int i = 0; i < v.count(kBackupIndicator); ++i) request(v, {kBackupIndicator, i}, 0);
    // The comparison serves as the instance: 0 for the inputs, 1 for the mixes.
    for (const Module module : {kInputLCR, kMixLCR})
        if (v.anyOn(module)) request(v, {kBackupIndicator, module == kMixLCR}, 1);
}

void setCompressStart(const Values& v) {
    // Asks for 0 but takes it through limited() for this address, and writes it without a mark.
    const At start{kBackupLibraryExtra, 0, kCompressStartOffset};
    Values(v.memory, Change::None).set(start, v.limited(start, 0));
}

void clearCollectionTitles(const Values& v) {
    // Titles before this instance are kept.
    constexpr int firstCollection = 11;
    for (int i = firstCollection; i < v.count(kBackupLibraryTitle); ++i)
        for (int p = 0; p < v.parameters(kBackupLibraryTitle); ++p)
            request(v, {kBackupLibraryTitle, i, p}, textWord(""));
}

void setLayoutVersions(const Values& v) {
    for (const int i : {0, 11, 35}) request(v, {kBackupLibraryVersion, i}, 1);
}

// Writes no value, only marks the module as changed.
void markPCCard(const Values& v) { v.mark({kBackupPCCard}); }

// How many patch points use each source.
void countPatchUse(const Values& v, Module counters, std::initializer_list<Module> patches) {
    // All counters are zeroed once before the first module, so that uses from several patch
    // modules add up.
    for (int i = 0; i < v.count(counters); ++i) request(v, {counters, i}, 0);
    for (const Module module : patches)
        for (int i = 0; i < v.count(module); ++i)
            for (int p = 0; p < v.parameters(module); ++p) {
                // The value of a patch point is the instance of its counter, so it must lie within
                // the counters. Two points with value 5 bring counter 5 to 2; points with value 0
                // are counted as well, in counter 0.
                const At counter{counters, v.get({module, i, p})};
                request(v, counter, v.get(counter) + 1);
            }
}
void countInputPatchUse(const Values& v) {
    countPatchUse(v, kBackupPatchAssignIn, {kPatchInInput, kPatchInInsertInput});
}
void countOutputPatchUse(const Values& v) {
    countPatchUse(v, kBackupPatchAssignOut,
                  {kPatchOutOmniOutSrc, kPatchOutSlotOutSrc, kPatchOutRackSrc, kPatchOutD2trSrc});
}

// Without a valid event number the next event is left untouched.
void resetTimecodeNext(const Values& v) {
    if (v.isOn({kSetupTCEventSetting, 0, kTCEventNumValid}))
        request(v, {kSetupTCEventSetting, 0, kTCEventNext}, 0);
}

void setGuestUserName(const Values& v) {
    // Unlike the other resets, this one writes with all kinds of change.
    const Values all(v.memory, Change::All);
    all.set({kUK_UserName_Guest, 0, kUserName1}, textWord("Gues"));
    // A word holds four characters, so the fifth letter goes into the second one. The length is
    // given because the text would otherwise end at the first zero.
    all.set({kUK_UserName_Guest, 0, kUserName2}, textWord({"t\0\0", 4}));
}
} // namespace

// Runs in this order through runDefaultProcedures2(), which skips the empty places. The fader and
// pan copies take what their source modules hold at that moment, so those must have their values
// before.
constexpr std::array<DefaultProcedure, 24> DefaultProcList2 = {
    run<resetVESKAHost>,
    run<syncVESKASetup>,
    run<updateActive<kMatrices>>,
    run<updateActive<kMixes>>,
    run<updateActive<kStereoOuts>>,
    nullptr,
    run<resetEncoderMode>,
    run<resetLibraryNumbers>,
    nullptr,
    run<copyModuleValues<kDCAFader, kBackupDCAFader>>,
    run<updateLCRIndicators>,
    run<copyModuleValues<kInputFader, kBackupInputFader>>,
    run<copyModuleValues<kInputPan, kBackupInputPan>>,
    run<setCompressStart>,
    run<clearCollectionTitles>,
    run<setLayoutVersions>,
    run<copyModuleValues<kMatrixFader, kBackupMatrixFader>>,
    run<copyModuleValues<kMixFader, kBackupMixFader>>,
    run<markPCCard>,
    run<countInputPatchUse>,
    run<countOutputPatchUse>,
    run<copyModuleValues<kStereoFader, kBackupStereoFader>>,
    run<resetTimecodeNext>,
    run<setGuestUserName>,
};
