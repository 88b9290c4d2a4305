/*
 * Works out the lowest or highest value of parameters whose range depends on other settings, such
 * as the dynamics type or the card in a slot. A hook is asked for one bound at a time, reads what
 * it depends on from memory and returns a number. The limit of the parameter's own type comes in
 * as context.record.value, and a hook hands it back where it has nothing to change. Hooks only
 * read, so a stored value isn't moved when its range shrinks. RangeHookTable lists them for use
 * elsewhere.
 */
#include "console/SourceFiles/effects/effectparameters.h"
#include "console/SourceFiles/rules/calendar.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/lookup.h"
#include "console/SourceFiles/rules/timecode.h"
#include "schema/hooks.h"

namespace {

// Lets a hook write both bounds side by side and pick the one asked for: Range{0, 3} gives 0 for
// the minimum and 3 for the maximum.
struct Range {
    std::int32_t minimum = 0, maximum = 0;

    constexpr std::int32_t operator[](Bound which) const {
        return which == Bound::Minimum ? minimum : maximum;
    }
};

// Another value of the same instance.
std::int32_t sibling(const RuleContext& context, int parameter) {
    return context.memory[context.record.module].GetRawValue(context.record.instance, parameter);
}

// For parameters whose type has the right minimum.
std::int32_t upTo(std::int32_t maximum, const RuleContext& context, Bound which) {
    return which == Bound::Minimum ? context.record.value : maximum;
}

// -- libraries --

// Entry numbers, as far as the library has what the number is kept for.
template <RecordKind::Option... options> std::int32_t entry(const RuleContext& context, Bound which) {
    const CLibraryBase* library = context.memory.library(context.record.instance);
    // Without a library both bounds are 0, so 0 is the only value.
    if (!library) return 0;
    // All options must be there; with none listed this is true. When one is missing, both bounds
    // are the first number and nothing else can be chosen.
    const bool kept = (library->Has(options) && ...);
    return which == Bound::Maximum && kept ? library->GetMaxNumber() : library->GetFirstNumber();
}

// The bound is ignored: minimum and maximum are equal, which pins the value.
std::int32_t firstCompressedByte(const RuleContext& context, Bound) {
    constexpr int ofScenes = 523;
    return context.record.instance == 0 ? ofScenes : kRecordHeaderSize;
}

// The kinds of channels that a library's entries are for, less one.
constexpr int kVariants[] = {0, 0, 0, 0, 2, 0, 2, 4};

// A table value of 2 stands for three kinds, numbered 0 to 2.
std::int32_t variant(const RuleContext& context, Bound which) {
    return Range{0, lookUp(kVariants, context.record.instance)}[which];
}

bool undoesRecalls(const RuleContext& context) {
    const CLibraryBase* library = context.memory.library(context.record.instance);
    return library && library->Has(RecordKind::RecallUndo);
}

// Pinned to 0 for a library that can't undo a recall.
std::int32_t variantOfUndo(const RuleContext& context, Bound which) {
    return undoesRecalls(context) ? variant(context, which) : 0;
}

// The module with the channels that an entry of the library goes to.
Module recalledInto(int library, int variant) {
    switch (library) {
    case kInputChannelLibrary:
    case kInputEQLibrary:
        return kInputFader;
    case kOutputChannelLibrary:
        return lookUp({kMixFader, kMatrixFader, kStereoFader}, variant, kNoModule);
    // Everything past the first two variants counts as stereo here, while an unknown variant of
    // the output channel library has no module.
    case kOutputEQLibrary:
        return lookUp({kMixFader, kMatrixFader}, variant, kStereoFader);
    case kDynamicsLibrary:
        // Variants 0 and 1 both go to input channels, so the output kinds start at 2.
        return lookUp({kInputFader, kInputFader, kMixFader, kMatrixFader, kStereoFader}, variant, kNoModule);
    case kGEQLibrary:
        return kGEQ;
    case kEffectLibrary:
        return kEffect;
    default:
        return kNoModule;
    }
}

std::int32_t channelOfUndo(const RuleContext& context, Bound which) {
    // The channel's range follows the variant stored beside it, so a new variant can change the
    // maximum.
    const Module module = recalledInto(context.record.instance, sibling(context, kLibRecallUndoVariant));
    if (which == Bound::Minimum || module == kNoModule || !undoesRecalls(context)) return 0;
    // The count itself is the maximum: a module with 56 instances gives 0 to 56.
    return context.memory[module].instances();
}

// -- channels and effects --

std::int32_t dynamics(const RuleContext& context, Bound which) {
    // The type is read from the same instance; limit is the bound that applies when the type calls
    // for no other.
    const std::int32_t type = sibling(context, kDynaType), limit = context.record.value;
    switch (context.record.parameter) {
    case kDynaRelease: // the de-esser has a frequency here
        return type == kDeEsser ? Range{72, 116}[which] : limit;
    case kDynaRatio:
        // Only the maximum is replaced for companders; the minimum stays that of the parameter's
        // type.
        return isCompander(type) ? upTo(14, context, which) : limit;
    case kDynaKnee: // the others have a width here
        return type == kCompressor || type == kExpander || type == kDeEsser ? upTo(5, context, which) : limit;
    case kDynaThreshold:
        // Every type but the gate has its minimum set to -540. The gate keeps its own, and the
        // maximum is the same for all.
        return which == Bound::Minimum && type != kGate ? -540 : limit;
    default:
        return limit;
    }
}

// Always the first four types, whatever the parameter's own type would allow.
std::int32_t typeOfInputGate(const RuleContext&, Bound which) { return Range{0, 3}[which]; }

std::int32_t effectParameter(const RuleContext& context, Bound which) {
    if (which == Bound::Minimum) return 0;
    // The parameter is counted from kEffectParam1. The maximum depends on the effect's type and
    // the sampling rate, so a change of either can move it.
    return effectParameterMax(sibling(context, kEffectType), context.record.parameter - kEffectParam1,
                              hasDoubleRate(context.memory));
}

// -- setup --

std::int32_t date(const RuleContext& context, Bound which) {
    if (which == Bound::Minimum) return 0;
    enum { Year, Month, Day };
    // One entry for each instance: year, month, day, hour, minute, second. Months count from 0, so
    // 11 is the last. The 0 for the day only holds its place, as the day is worked out below.
    constexpr int last[] = {255, 11, 0, 23, 59, 59};
    const CElement& date = context.memory[context.record.module];
    // The day's limit follows the year and month in memory at that moment.
    return context.record.instance == Day
               ? lastDayOfMonth(date.GetRawValue(Year, kDateTime), date.GetRawValue(Month, kDateTime))
               : lookUp(last, context.record.instance);
}

std::int32_t eventTime(const RuleContext& context, Bound which) {
    // One byte each for hours, minutes, seconds and frames: 0x17 is 23 and 0x3B is 59. At 30
    // frames a second the last time is 0x173B3B1D, with frame 29 in the lowest byte. The range
    // bounds the packed number as a whole.
    constexpr int lastSecond = 0x173B3B00; // 23:59:59
    const int frames = framesPerSecond(context.memory[kSetupTCEventParams].GetRawValue(0, kTCEventFrameRate));
    return Range{0, lastSecond + frames - 1}[which];
}

std::int32_t locateTime(const RuleContext& context, Bound which) {
    // With remote function 0 the parameter's own limits hold; the fixed ones are for the other
    // functions.
    if (context.memory[kSetupRemoteFunc].GetRawValue(0, kRemoteFunction) == 0) return context.record.value;
    return Range{0, context.record.parameter == kMachineLocTimeFrame ? 74 : 99}[which];
}

std::int32_t cascadeInput(const RuleContext& context, Bound which) {
    // Picked by kDIOCascadeFrom. Where both numbers are equal there is no choice: 0 for the second
    // and third entries, 1 for the last.
    constexpr Range ports[] = {{0, 4}, {0, 0}, {0, 0}, {2, 4}, {1, 1}};
    return lookUp(ports, sibling(context, kDIOCascadeFrom))[which];
}

std::int32_t cascadeOutput(const RuleContext& context, Bound which) {
    // The comparison serves as the maximum: 1 when the source selection is 0, otherwise 0.
    return Range{0, sibling(context, kDIOCascadeOutSrcSel) == 0}[which];
}

// The formats that the card in a slot can work in at high sampling rates.
struct SlotFormats {
    Range range = {0, 2};
    bool allWithClock = false; // from 0 on, while the console's word clock comes from this slot
};
constexpr SlotFormats kAnyFormat = {};
constexpr SlotFormats kDouble = {{1, 2}}, kSingleOnly = {{0, 0}}, kLower = {{0, 1}}, kHighest = {{2, 2}};
constexpr SlotFormats kClocked = {{1, 2}, true}, kClockedLower = {{1, 1}, true};

// Indexed by card ID, so the order must stay as it is. The same card may have other formats for
// output.
constexpr SlotFormats kInputFormats[] = {kDouble,     kDouble,    kDouble,    kAnyFormat, kHighest,
                                         kDouble,     kHighest,   kAnyFormat, kAnyFormat, kAnyFormat,
                                         kSingleOnly, kAnyFormat, kLower,     kLower,     kDouble,
                                         kDouble,     kClocked,   kClocked,   kLower,     kClockedLower};
constexpr SlotFormats kOutputFormats[] = {kDouble,    kDouble,     kDouble,    kHighest,   kAnyFormat,
                                          kDouble,    kAnyFormat,  kAnyFormat, kAnyFormat, kAnyFormat,
                                          kAnyFormat, kSingleOnly, kLower,     kLower,     kDouble,
                                          kDouble,    kDouble,     kDouble,    kLower,     kClockedLower};

// The table is a template argument, so input and output share the code but are separate hooks. An
// ID past the table gets kAnyFormat.
template <const auto& formats> std::int32_t slotFormat(const RuleContext& context, Bound which) {
    constexpr int firstSlotClock = 9, clocksPerSlot = 8;
    const int slot = context.record.instance;
    const auto [range, allWithClock] =
        lookUp(formats, context.memory[kBackupDIOSlot].GetRawValue(slot, kSlotCardID), kAnyFormat);
    // Word clock sources from 9 on belong to the slots, eight to each: 17 gives 8, and 8 / 8 is
    // slot 1.
    const int clock = context.memory[kSetupDIOParam].GetRawValue(0, kDIOWcMaster) - firstSlotClock;
    // The test for a negative clock is needed because division rounds toward zero: source 2 gives
    // -7, and -7 / 8 would pass for slot 0.
    if (which == Bound::Minimum && allWithClock && clock >= 0 && clock / clocksPerSlot == slot) return 0;
    return range[which];
}

std::int32_t preferenceChoice(const RuleContext& context, Bound which) {
    constexpr int last[] = {2, 2, 7, 2, 2, 2, 3, 1};
    // A preference past the table keeps its own maximum.
    return upTo(lookUp(last, context.record.instance, context.record.value), context, which);
}

std::int32_t preference(const RuleContext& context, Bound which) {
    constexpr int unused = 22;
    // The comparison gives 1 for a switch that can be on and 0 for the unused one.
    return Range{0, context.record.instance != unused}[which];
}

// -- keys, inputs and faders that trigger something --

std::int32_t triggerChannel(const RuleContext& context, Bound which) {
    constexpr Module triggers[] = {kSetupGPIOutput, kSetupGPIOutput, kSetupFaderStart, kSetupUserDefine};
    const Module module = lookUp(triggers, context.record.instance, kNoModule);
    // The range runs up to the count of instances, and is just 0 where no module fits.
    return which == Bound::Minimum || module == kNoModule ? 0 : context.memory[module].instances();
}

std::int32_t faderStart(const RuleContext& context, Bound which) {
    // any stands for the parameter's own limit, which the first parameter keeps with type 2.
    const std::int32_t type = sibling(context, kFaderStartType), any = context.record.value;
    const std::int32_t last =
        context.record.parameter == kFaderStartParam1 ? lookUp({0, 12, any, 1}, type) : lookUp({0, 12}, type);
    return upTo(last, context, which);
}

std::int32_t generalInput(const RuleContext& context, Bound which) {
    constexpr int last[] = {0, 10, 1, 97, 97, 97, 5, 99, 99};
    // The function stored beside it chooses the maximum: 10 for function 1, 97 for functions 3 to
    // 5.
    return upTo(lookUp(last, sibling(context, kGPIFunc)), context, which);
}

// What the first parameter of a user-defined key can be, by the key's function.
constexpr std::int32_t UdefParamMaxTable[] = {0, 4, 1, 1, 0, 4, 3,  4, 7, 0, 0,
                                              1, 1, 0, 7, 0, 0, 26, 8, 0, 1, 2};

// The others depend on the first.
std::int32_t lastOfUserDefined(std::int32_t function, std::int32_t first) {
    // Read without a sign, -1 is the highest number there is, so it sets no limit.
    constexpr std::int32_t any = -1; // these values have no sign
    // The first parameter is the index into each list: function 1 allows up to 300 when it is 2,
    // and only 0 when it is 0 or 1.
    switch (function) {
    case 1:
        return lookUp({0, 0, 300}, first);
    case 2:
        return lookUp({1, any}, first);
    case 3:
        return lookUp({0, any}, first);
    case 5:
        return lookUp({0, any, 8}, first);
    case 11:
        return lookUp({any}, first);
    case 18:
        return lookUp({0, 7, 0, 6, 5, 8, 1, 2, 2}, first);
    case 20:
        return 1;
    default:
        return 0;
    }
}

std::int32_t userDefinedKey(const RuleContext& context, Bound which) {
    const std::int32_t function = sibling(context, kUdefFunc), first = sibling(context, kUdefParam1);
    // The minimum is 0 but for one case: the second parameter of function 5 starts at 1 when the
    // first is 2. Its maximum is then 8, so it runs from 1 to 8.
    if (which == Bound::Minimum)
        return context.record.parameter == kUdefParam2 && function == 5 && first == 2;
    // The first parameter depends on the function alone; all later ones share a limit that also
    // depends on the first.
    return context.record.parameter == kUdefParam1 ? lookUp(UdefParamMaxTable, function)
                                                   : lastOfUserDefined(function, first);
}

} // namespace

// The entries come from the RANGE_HOOKS macro, so a hook added above is used only once the macro
// names it.
constexpr RangeHook RangeHookTable[] = {RANGE_HOOKS};
