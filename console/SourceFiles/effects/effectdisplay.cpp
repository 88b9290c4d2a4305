/*
 * Translates the effect parameter numbers that windows use into addresses in the mixer memory, and
 * reads, describes and sets the values behind them. Numbers below kFirstSpecialNumber are
 * parameters of the loaded type; the others are special values, buttons and meters found through
 * specialEffectNumber(). The setters and the change marks start with GetParamInfo(), whose address
 * decides what follows. A parameter, a time or the tempo is set on an EffectRecord copy of the
 * unit, which the rules adjust before write() stores the differences; other special values go
 * straight to store(). The type is read from memory in each call, so nothing is cached here.
 */
#include "console/SourceFiles/effects/effectdisplay.h"

#include "console/SourceFiles/effects/effectchange.h"
#include "console/SourceFiles/effects/effecttempo.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/effects/spatialeffects.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/lookup.h"

#include <algorithm>
#include <limits>

namespace {

using Special = SpecialEffectNumber;

// The range tests below and the differences taken from kPlayState and kTurnRight need these runs
// to stay consecutive: kProgress is 71, the times are 103 to 106, the turns 107 and 108.
enum Number : int {
    kTempo = 66,
    kPlay = 69,
    kRecord,
    kProgress,
    kPads = 73,
    kLastPad = 78,
    kBandSolo = 81,
    kLastBandSolo = 83,
    kClean = 87,
    kDrive,
    kCurve,
    kStick = 93,
    kPlayState,
    kStopState,
    kReturnState,
    kLoopFlag,
    kRoomTime = 103,
    kStartTime,
    kPassingTime,
    kEndTime,
    kTurnRight,
    kTurnLeft,
};

constexpr bool isWithin(int number, int first, int last) { return number >= first && number <= last; }
constexpr bool isNumbered(int number) { return number < kFirstSpecialNumber; }
constexpr bool isPad(int number) { return isWithin(number, kPads, kLastPad); }
constexpr bool isTime(int number) { return isWithin(number, kRoomTime, kEndTime); }
constexpr bool isTurn(int number) { return number == kTurnRight || number == kTurnLeft; }
constexpr bool isState(int number) { return isWithin(number, kPlayState, kReturnState); }
constexpr bool isSwitch(int number) {
    return isWithin(number, kBandSolo, kLastBandSolo) || number == kClean || number == kDrive ||
           number == kStick;
}
// What lights each of the buttons of an automation.
constexpr std::int32_t stateOf(int number) { return lookUp({2, 0, 1}, number - kPlayState); }

// A run of numbers maps to a run of parameters: the third number of a run lands two parameters
// after special.parameter. An empty address has module 0, which the callers test for.
ParamAddress addressOf(const Special& special, int unit, int number) {
    if (special.module == kNoModule) return {};
    const bool one = isState(number) || isTurn(number); // several buttons for one value
    const int parameter = special.parameter + (one ? 0 : number - special.first);
    // Values in kBackupKeySelect are addressed at instance 0, whichever unit asks.
    const int instance = special.module == kBackupKeySelect ? 0 : unit;
    return paramAddress(special.module, parameter, instance);
}

// The 27 low bits set, or 134217727; setTime() clamps to it before packing.
constexpr std::int32_t kLongestTime = 0x7FFFFFF;

} // namespace

// -- reading --

std::optional<int> CEffectDisp::NumberOf(const ParamAddress& at) const {
    // Only addresses in the effect module are looked up, so a special value kept in another module
    // yields no number here.
    if (at.module != kEffect || !hasUnit(at.instance)) return {};
    const int number = effectNumberOfAddress(type(at.instance), at.module, at.parameter);
    return number == kNoEffectNumber ? std::nullopt : std::optional(number);
}

std::int32_t CEffectDisp::parameter(int unit, int parameter) const {
    const int type = this->type(unit);
    const EffectKind kind = effectKind(type, parameter);
    // The three Samples entries of the freeze layout have no value of their own to read: 12, 13
    // and 14 become 5, 6 and 7, which are Start, End and Loop.
    if (kind == EffectKind::Samples) parameter -= 7;
    const std::int32_t value = memory[kEffect].GetRawValue(unit, kEffectParam1 + parameter);
    // The longest recording depends on the sample rate, so a stored point can lie beyond the
    // present maximum. It is capped only in what is returned; the memory keeps its value.
    const bool point = isFreezePoint(kind) || kind == EffectKind::Samples;
    return point ? std::min(value, effectParameterMax(type, parameter, hasDoubleRate(memory))) : value;
}

// Turns a stored value into what the number shows. Buttons that share one value each read 1 only
// while it holds their own setting, so with 2 stored the play button reads 1 and the stop button
// 0.
std::int32_t CEffectDisp::specialValue(int unit, int number, const ParamAddress& at) const {
    const std::int32_t stored = memory[at.module].GetRawValue(at.instance, at.parameter);
    if (isPad(number)) return parameter(unit, at.parameter - kEffectParam1);
    if (isState(number)) return stored == stateOf(number);
    // Right is stored as 0 and left as 1.
    if (isTurn(number)) return stored == number - kTurnRight;
    if (number == kLoopFlag) return (stored & kTimeFlag) != 0;
    if (isTime(number))
        return unpackTime(stored, memory[at.module].GetRawValue(at.instance, at.parameter + 1));
    return stored;
}

std::optional<EffectParamInfo> CEffectDisp::GetParamInfo(int unit, int number) const {
    if (!hasUnit(unit)) return {};
    const int type = this->type(unit);
    const bool doubleRate = hasDoubleRate(memory);
    if (isNumbered(number)) {
        const int p = effectParameterOfNumber(type, number);
        const EffectParameterKind* const kind = effectParameter(type, p);
        if (!kind) return {};
        return EffectParamInfo{kind->label, parameter(unit, p), 0, effectParameterMax(type, p, doubleRate),
                               paramAddress(kEffect, kEffectParam1 + p, unit)};
    }
    const Special* const special = specialEffectNumber(type, number);
    if (!special) return {};
    EffectParamInfo info{special->label, 0, 0, 0, addressOf(*special, unit, number), special->control};
    // Without an address there is nothing to read, so value and range stay 0 and only label and
    // control are of use.
    if (!info.where.module) return info;
    info.value = specialValue(unit, number, info.where);
    // The tempo alone starts above the common minimum given here; AddToParam() relies on this
    // range for its clamping.
    info.min = number == kTempo ? kLowestTempo : 0;
    if (isPad(number))
        info.max = effectParameterMax(type, info.where.parameter - kEffectParam1, doubleRate);
    else if (number == kProgress)
        info.max = doubleRate ? 0x3FFFF : 0x1FFFF;
    else if (isTime(number))
        info.max = kLongestTime;
    else if (special->text == Special::OffOn || isState(number) || isTurn(number) || number == kLoopFlag)
        info.max = 1;
    else
        info.max = memory[info.where.module].GetMaxValue(info.where.parameter, info.where.instance);
    return info;
}

std::optional<EffectText> CEffectDisp::GetParamText(int unit, int number,
                                                    std::optional<std::int32_t> other) const {
    if (!hasUnit(unit)) return {};
    const int type = this->type(unit);
    // Shared by numbered parameters and pads, so that both read alike. A value passed in replaces
    // the stored one without being limited.
    const auto parameterText = [&](int p) -> std::optional<EffectText> {
        const EffectKind kind = effectKind(type, p);
        if (kind == EffectKind::None) return {};
        return effectText(EffectTextContext::of(memory, unit), kind, other ? *other : parameter(unit, p));
    };
    if (isNumbered(number)) return parameterText(effectParameterOfNumber(type, number));

    const Special* const special = specialEffectNumber(type, number);
    if (!special || special->text == Special::NoText) return {};
    const ParamAddress at = addressOf(*special, unit, number);
    if (isPad(number)) return parameterText(at.parameter - kEffectParam1);
    const std::int32_t value = other ? *other : specialValue(unit, number, at);
    EffectText text;
    switch (special->text) {
    case Special::OffOn:
        text.putWhole(value == 1 ? "ON" : "OFF");
        break;
    case Special::ReductionMeter: {
        constexpr const char* meters[] = {"L + R", "LS+RS", "  C  ", " LFE "};
        // The names are padded to five characters; a value outside the four gives no text at all.
        const char* const name = lookUp(meters, value);
        if (!name) return {};
        text.putWhole(name);
        break;
    }
    default: {
        std::string digits = std::to_string(value);
        // Pads to three characters: 7 becomes two blanks and the digit. The inner minimum keeps
        // the unsigned subtraction from wrapping when there are more than three digits.
        digits.insert(0, 3 - std::min<std::size_t>(3, digits.size()), ' ');
        text.putWhole(special->text == Special::Percent ? digits + '%' : digits);
    }
    }
    return text;
}

std::optional<std::int32_t> CEffectDisp::GetParamDefault(int unit, int number) const {
    const auto info = GetParamInfo(unit, number);
    if (!info || !info->where.module) return {};
    return memory[info->where.module].GetInstanceDefault(info->where.instance, info->where.parameter);
}

EffectRangeTexts CEffectDisp::GetRangeTexts(int unit, int number) const {
    const int type = this->type(unit);
    return effectRangeTexts(EffectTextContext::of(memory, unit),
                            effectKind(type, effectParameterOfNumber(type, number)));
}

// -- setting --

int CEffectDisp::SetParam(int unit, int number, std::int32_t value, ChangeKinds kinds, Origin origin) {
    const auto info = GetParamInfo(unit, number);
    if (!info) return Mem::OutOfRange;
    const ParamAddress& at = info->where;
    if (isNumbered(number)) return setParameter(unit, at.parameter - kEffectParam1, value, kinds, origin);
    // Pads, play, record and progress can be read but not set, nor can anything without an
    // address.
    if (!at.module || isPad(number) || isWithin(number, kPlay, kProgress)) return Mem::NotAvailable;

    const std::int32_t stored = memory[at.module].GetRawValue(at.instance, at.parameter);
    if (isState(number)) {
        if (value != 1) return Mem::NotAvailable; // a button can only be pressed
        return store(at, stateOf(number), kinds, origin);
    }
    // Larger values count as on.
    if (isSwitch(number)) return store(at, std::min(value, 1), kinds, origin);
    // Switching one turn button off selects the other: 0 for the right button compares equal to
    // its 0 and stores 1, which is left.
    if (isTurn(number)) return store(at, std::clamp(value, 0, 1) == number - kTurnRight, kinds, origin);
    // The flag shares its value with part of a packed time, so the other bits are kept. Only the
    // lowest bit of the new value counts.
    if (number == kLoopFlag) return store(at, (stored & ~kTimeFlag) | (value & 1) * kTimeFlag, kinds, origin);
    if (!isTime(number) && number != kTempo) return store(at, value, kinds, origin);

    // Asked here with the caller's origin, because the stores that follow run as kFromRule.
    if (memory[kEffect].IsLockedForUserLevel(origin, unit, at.parameter, value)) return Mem::Locked;
    if (isTime(number)) return setTime(unit, number, at, value, kinds);
    const EffectRecord before = EffectRecord::read(memory, unit);
    EffectRecord after = before;
    changeEffectTempo(memory, unit, after, value);
    // The dependent values go first, with -1 so that none of them counts as the one sent. A
    // refusal ends the call before the tempo is stored.
    if (const int refused = write(unit, before, after, -1, kinds)) return refused;
    // The rules may have limited the tempo, so the record's value is stored and not the requested
    // one.
    return store(at, after.tempo, kinds, kFromRule);
}

int CEffectDisp::setParameter(int unit, int parameter, std::int32_t value, ChangeKinds kinds, Origin origin) {
    // Asked once and before anything is written.
    if (memory[kEffect].IsLockedForUserLevel(origin, unit, kEffectParam1 + parameter, value))
        return Mem::Locked;
    // The untouched copy is what write() compares with to find everything the rules have moved.
    const EffectRecord before = EffectRecord::read(memory, unit);
    EffectRecord after = before;
    if (!changeEffectValue(memory, unit, after, parameter, value)) return Mem::OutOfRange;
    return write(unit, before, after, parameter, kinds);
}

int CEffectDisp::setTime(int unit, int number, const ParamAddress& at, std::int32_t time, ChangeKinds kinds) {
    const EffectRecord before = EffectRecord::read(memory, unit);
    EffectRecord after = before;
    const int first = at.parameter - kEffectParam1;
    // Must come before packTime(), or it would wipe out the part of the new time kept in this
    // value.
    if (number == kPassingTime || number == kEndTime) after.values[first] = 0; // these have no flag
    packTime(std::clamp(time, 0, kLongestTime), after.values[first], after.values[first + 1]);
    // Runs on the copy once both halves of the time are in place, so its corrections are stored in
    // the same pass.
    settleSpatialEffect(after, first);
    return write(unit, before, after, first, kinds);
}

// Stores what the rules have changed. What a type keeps behind its last parameter goes out to the console
// too: no display there sets it.
int CEffectDisp::write(int unit, const EffectRecord& before, const EffectRecord& after, int sent,
                       ChangeKinds kinds) {
    const int parameters = effectParameters(after.type);
    int result = Mem::Done;
    for (int p = 0; p < static_cast<int>(after.values.size()); ++p) {
        // Setting a value to what it already is therefore stores nothing and returns Mem::Done.
        if (after.values[p] == before.values[p]) continue;
        // For a type with 14 parameters, a changed value at index 14 or above goes to the console,
        // while one at 0 to 13 does so only if it is the one sent.
        const bool toConsole = p == sent || p >= parameters;
        const int stored = store(paramAddress(kEffect, kEffectParam1 + p, unit), after.values[p],
                                 toConsole ? kinds : kinds & ~Change::Console, kFromRule);
        // The first failure is reported, but the loop goes on with the remaining values.
        if (result == Mem::Done) result = stored;
    }
    return result;
}

// Storing an equal value counts as success, so callers needn't tell Mem::Unchanged from Mem::Done.
int CEffectDisp::store(const ParamAddress& at, std::int32_t value, ChangeKinds kinds, Origin origin) {
    const int result = memory[at.module].SetValueInternal(at.instance, at.parameter, value, kinds, origin);
    return result == Mem::Unchanged ? Mem::Done : result;
}

int CEffectDisp::AddToParam(int unit, int number, std::int32_t step, ChangeKinds kinds, Origin origin) {
    const auto info = GetParamInfo(unit, number);
    if (!info) return Mem::OutOfRange;
    // Added in 64 bits so that a large step can't overflow: 90 plus 20 with a maximum of 100 gives
    // 100.
    const std::int64_t value =
        std::clamp<std::int64_t>(std::int64_t{info->value} + step, info->min, info->max);
    return SetParam(unit, number, static_cast<std::int32_t>(value), kinds, origin);
}

int CEffectDisp::SetSwitchParam(int unit, int number, bool on, ChangeKinds kinds, Origin origin) {
    const auto info = GetParamInfo(unit, number);
    if (!info) return Mem::OutOfRange;
    // A value such as 5 is left alone and still reported as done.
    if (info->value != 0 && info->value != 1) return Mem::Done;
    return SetParam(unit, number, on, kinds, origin);
}

// -- change marks --

bool CEffectDisp::IsParamChanged(int unit, int number, ChangeKinds kinds, bool clear) {
    const auto info = GetParamInfo(unit, number);
    if (!info) return false;
    if (number == kCurve) { // drawn from all bands
        constexpr int bandParameters = 24;
        bool changed = false;
        // The or-assignment doesn't stop at the first hit, so with clear set the marks of all 24
        // parameters are cleared and not just the first one found.
        for (int p = 0; p < bandParameters; ++p)
            changed |= memory[kEffect].IsChanged(unit, kEffectParam1 + p, kinds, clear);
        return changed;
    }
    const ParamAddress& at = info->where;
    return at.module && memory[at.module].IsChanged(at.instance, at.parameter, kinds, clear);
}

// Buttons and meters have no address to mark and give Mem::OutOfRange, like an unknown number.
int CEffectDisp::MarkParamChanged(int unit, int number, ChangeKinds kinds) {
    const auto info = GetParamInfo(unit, number);
    if (!info || !info->where.module) return Mem::OutOfRange;
    return memory[info->where.module].MarkChanged(info->where.instance, info->where.parameter, kinds);
}

// Clears the mark without looking at it; IsParamChanged() can test and clear in one call.
int CEffectDisp::ClearParamChanged(int unit, int number, ChangeKinds kinds) {
    const auto info = GetParamInfo(unit, number);
    if (!info || !info->where.module) return Mem::OutOfRange;
    return memory[info->where.module].ClearChanged(info->where.instance, info->where.parameter, kinds);
}
