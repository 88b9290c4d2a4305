/*
 * Reads, limits and writes the values of one module, whose layout, types and hooks come from
 * tables. Scene values are addressed through the current client's context, so one call can work on
 * the live scene or on another image, while other areas have a single storage. A checked write
 * goes through SetValue: limit, request filter, user level lock, limit again, related procedure,
 * then PutValue, which stores, raises the edit flag and posts an event. Filter and procedure work
 * on one ParamRecord and may move it to another address, which is why the target is checked after
 * each of them.
 */
#include "console/SourceFiles/mem_element.h"

#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/mirrors.h"
#include "console/SourceFiles/rules/shorttext.h"
#include "console/SourceFiles/storedvalue.h"

#include <cassert>

CElement::CElement(CMixerMemory& memory, int module)
    : memory(memory)
    , description(ElementDesc[module])
    , number(module) {
    // A module without storage keeps liveValues null and gets no mark vectors, so GetRawValue and
    // PutValue test the area before an address is formed.
    if (area() == StorageArea::None) return;
    liveValues = memory.area(area()).data();
    // Types that are not flagged as filled keep the zeros that CMixerMemory::Init put into the
    // areas beforehand.
    for (int p = 0; p < parameters(); ++p)
        if (const ValueTypeRecord& type = typeOf(p); type.filled) fill(p, type.defaultValue);
    // One slot per value, in the order of position(): with 10 parameters, parameter 3 of instance
    // 2 has slot 2 * 10 + 3 = 23.
    const std::size_t values = std::size_t{description.instances} * description.parameters.size();
    if (description.trackedKinds) marks.resize(values);
    if (description.trackedKinds & Change::Recall)
        groupMarks.resize(description.instances * description.changeBits);
    if (area() == StorageArea::Scene) safeMarks.resize(values);
}

// Gives the start of the parameter's values for all instances; loadStored and storeValue pick the
// instance from there. Nothing is checked, so the parameter must exist and the area must have
// storage.
std::byte* CElement::liveStorage(int parameter) const {
    return liveValues + description.parameters[parameter].offset;
}

std::byte* CElement::storage(int parameter) const {
    if (area() != StorageArea::Scene) return liveStorage(parameter);
    return memory.state.client().context + description.parameters[parameter].offset;
}

void CElement::overwrite(int index, int parameter, std::int32_t value) {
    // The old value has to be read before the store replaces it. Writes into an image other than
    // the live one are not recorded.
    if (memory.overwritten && memory.contextIsLive())
        memory.overwritten->push_back(
            {paramAddress(number, parameter, index), GetRawValue(index, parameter)});
    storeValue(storage(parameter), typeOf(parameter).kind, index, value);
}

// Writes to the live image whatever context the client has selected, and leaves out limits, marks,
// events and the edit flag.
void CElement::fill(int parameter, std::int32_t value) {
    const StorageKind kind = typeOf(parameter).kind;
    for (int i = 0; i < instances(); ++i) storeValue(liveStorage(parameter), kind, i, value);
}

// Ignores the filled flag, unlike the constructor: Reset calls this after zeroing the areas and
// wants the default of each parameter.
void CElement::fillWithDefaults() {
    for (int p = 0; p < parameters(); ++p) fill(p, typeOf(p).defaultValue);
}

// -- reading --

std::int32_t CElement::GetRawValue(int index, int parameter) const {
    if (!has(index, parameter) || area() == StorageArea::None) return 0;
    return loadStored(storage(parameter), typeOf(parameter).kind, index);
}

std::int32_t CElement::GetValue(int index, int parameter, bool raw) const {
    if (!raw && has(index, parameter) && area() != StorageArea::None)
        if (const ReadRedirect redirect = ReadRedirectTable[typeOf(parameter).readRedirect]) {
            // The hook may rewrite record.value even when it returns false, so the stored value is
            // copied first. Neither result passes the range check of GetLimitedValue.
            ParamRecord record{number, index, parameter, GetRawValue(index, parameter)};
            const std::int32_t stored = record.value;
            RuleContext context{memory, record, Change::None};
            return redirect(context) ? record.value : stored;
        }
    return GetLimitedValue(index, parameter, raw);
}

std::int32_t CElement::GetLimitedValue(int index, int parameter, bool raw) const {
    if (area() == StorageArea::None || !hasParameter(parameter)) return 0;
    if (!has(index, parameter)) return GetDefaultValue(parameter);
    const std::int32_t value = GetRawValue(index, parameter);
    // Only the result is replaced; the storage keeps its value. With a range of 0 to 10, a default
    // of 5 and a stored 12 this returns 5, where limited() would give 10.
    if (raw || memory.rawAccess || inRange(value, index, parameter)) return value;
    return typeOf(parameter).maximum == kHighestText ? limitedLetters(value)
                                                     : GetInstanceDefault(index, parameter);
}

std::int32_t CElement::bound(Bound which, int index, int parameter) const {
    if (!hasParameter(parameter)) return 0;
    const ValueTypeRecord& type = typeOf(parameter);
    const std::int32_t limit = which == Bound::Minimum ? type.minimum : type.maximum;
    const RangeHook hook = RangeHookTable[type.rangeHook];
    if (!hook) return limit;
    // The hook receives the table's limit as the record's value, and its answer replaces that
    // limit for this instance without a further check.
    ParamRecord record{number, index, parameter, limit};
    return hook({memory, record, Change::None}, which);
}

std::int32_t CElement::GetMinValue(int parameter, int index) const {
    return bound(Bound::Minimum, index, parameter);
}
std::int32_t CElement::GetMaxValue(int parameter, int index) const {
    return bound(Bound::Maximum, index, parameter);
}

std::int32_t CElement::GetValueRange(std::int32_t& minimum, int parameter, int index) const {
    minimum = GetMinValue(parameter, index);
    return GetMaxValue(parameter, index);
}

bool CElement::inRange(std::int32_t value, int index, int parameter) const {
    const StorageKind kind = typeOf(parameter).kind;
    return !lessThan(kind, value, GetMinValue(parameter, index)) &&
           !lessThan(kind, GetMaxValue(parameter, index), value);
}

std::int32_t CElement::limited(std::int32_t value, int index, int parameter) const {
    const StorageKind kind = typeOf(parameter).kind;
    std::int32_t minimum;
    const std::int32_t maximum = GetValueRange(minimum, parameter, index);
    // With a range of 0 to 10, 12 becomes 10 and -3 becomes 0. For text the maximum is no useful
    // substitute, so the letters are limited instead.
    if (lessThan(kind, maximum, value)) return maximum == kHighestText ? limitedLetters(value) : maximum;
    return lessThan(kind, value, minimum) ? minimum : value;
}

std::int32_t CElement::GetInstanceDefault(int index, int parameter) const {
    if (!hasParameter(parameter)) return 0;
    const ValueTypeRecord& type = typeOf(parameter);
    std::int32_t value = type.defaultValue;
    if (const DefaultHook hook = DefaultHookTable[type.defaultHook]) {
        ParamRecord record{number, index, parameter, value};
        value = hook({memory, record, Change::None});
    }
    // A range hook can exclude the default: a default of 0 in a range of 1 to 8 comes back as 1.
    return limited(value, index, parameter);
}

int CElement::GetParamByteSize(int parameter) const {
    return hasParameter(parameter) ? std::max(1, GetIndParamSize(parameter)) : 0;
}
int CElement::GetParamChangeBit(int parameter) const {
    return hasParameter(parameter) ? description.parameters[parameter].changeBit : 0;
}

// -- writing --

int CElement::SetValueInternal(int index, int parameter, std::int32_t value, ChangeKinds kinds,
                               Origin origin) {
    if (!has(index, parameter)) return Mem::OutOfRange;
    // Makes SetValue mark the value after storing it. The rollback restores the previous state on
    // return, so nested calls do not lower the flag for an outer one.
    const QScopedValueRollback internal(memory.client().internalChange, true);
    return SetValue(index, parameter, value, kinds, origin);
}

int CElement::SetValue(int index, int parameter, std::int32_t value, ChangeKinds kinds, Origin origin) {
    if (!has(index, parameter)) return Mem::OutOfRange;
    const ValueTypeRecord& type = typeOf(parameter);
    if (!uncheckedAccess) value = limited(value, index, parameter);
    // Types with a mirror are compared by the value GetValue shows, the others by the stored one.
    // An equal value ends here, before rules, event and marks.
    if (value == (type.mirror ? GetValue(index, parameter) : GetRawValue(index, parameter)))
        return Mem::Unchanged;

    // Read once, so that the filter and the related procedure follow the same decision even if the
    // filter changes the flag.
    const bool applyRules = memory.client().applyRules;
    ParamRecord record{number, index, parameter, value};
    if (applyRules)
        if (const RequestFilter filter = RequestFilterTable[type.requestFilter]) {
            RuleContext context{memory, record, kinds};
            const int answer = filter(context);
            if (answer == Mem::Locked) PostChangeRefused(origin);
            // Zero lets the change go on. Mem::Handled is reported as done without a store here,
            // and other codes go back to the caller.
            if (answer) return answer == Mem::Handled ? Mem::Done : answer;
        }
    if (IsLockedForUserLevel(origin, index, parameter, value)) return Mem::Locked;

    CElement* target = memory.element(record.module);
    if (!target || !target->has(record.instance, record.parameter)) return Mem::OutOfRange;
    // A filter that steps a value may have stepped past the limit.
    if (!uncheckedAccess || record.value != value)
        record.value = target->limited(record.value, record.instance, record.parameter);
    if (applyRules && !target->runProcedure(record, memory.state.relatedKindMask & kinds))
        return Mem::Unchanged;
    // The procedure can move the record too. The instance and parameter are tested again even when
    // the module stayed the same.
    if (record.module != target->number) target = memory.element(record.module);
    if (!target || !target->has(record.instance, record.parameter)) return Mem::OutOfRange;

    if (const int result = target->PutValue(record.instance, record.parameter, record.value, kinds))
        return result;
    // Marks follow only a successful store, since a nonzero result of PutValue has already
    // returned.
    if (memory.client().internalChange)
        target->MarkChangedUnchecked(record.instance, record.parameter, kinds);
    return Mem::Done;
}

bool CElement::runProcedure(ParamRecord& record, ChangeKinds kinds) {
    const RelatedProcedure procedure = RelatedProcTable[description.relatedProcedure];
    if (!procedure) return true;
    constexpr int deepest = 64;
    // Procedures that set further values can come back here through other elements, so the depth
    // is counted in the memory. At 64 nested runs the next one is declined, and SetValue then
    // reports Mem::Unchanged.
    if (memory.ruleDepth >= deepest) {
        assert(!"rules follow each other without end");
        return false;
    }
    ++memory.ruleDepth;
    RuleContext context{memory, record, kinds};
    const bool goOn = procedure(context);
    --memory.ruleDepth;
    return goOn;
}

// The procedure works on a local record and its verdict is dropped; the resulting value is
// returned, not stored by this method.
std::int32_t CElement::RunRelatedProcedure(int index, int parameter, std::int32_t value, ChangeKinds kinds) {
    ParamRecord record{number, index, parameter, value};
    runProcedure(record, kinds);
    return record.value;
}

int CElement::PutValue(int index, int parameter, std::int32_t value, ChangeKinds kinds) {
    if (!has(index, parameter)) return Mem::OutOfRange;
    if (area() == StorageArea::None) return Mem::NotAvailable;
    // The store comes first, so that a callback for kValueStored already reads the new value.
    overwrite(index, parameter, value);
    if (!memory.rawAccess) SetEditFlag(parameter);
    memory.postChange(kValueStored, kinds, {value, number, parameter, index});
    return Mem::Done;
}

int CElement::ChangeValue(int index, int parameter, std::int32_t value, ChangeKinds kinds) {
    if (has(index, parameter) && area() != StorageArea::None &&
        GetRawValue(index, parameter) == asStored(typeOf(parameter).kind, value))
        return Mem::Unchanged;
    return PutValue(index, parameter, value, kinds);
}

int CElement::SetValueList(int parameter, std::span<const IndexedValue> values, ChangeKinds kinds) {
    if (!hasParameter(parameter)) return Mem::OutOfRange;
    const bool fader = number == kInputFader || number == kMixFader || number == kMatrixFader;
    int changed = 0;
    for (const auto& [value, index] : values) {
        // A bad instance ends the list with an error code instead of a count; values before it
        // stay stored and marked.
        if (!has(index, parameter)) return Mem::OutOfRange;
        const int result = ChangeValue(index, parameter, value, kinds);
        if (result == Mem::Done) {
            ++changed;
            MarkChangedUnchecked(index, parameter, kinds);
        } else if (result == Mem::Unchanged && fader) {
            // Faders get a Recall mark even when the value stays the same, but are not counted:
            // three values of which one is equal return 2.
            MarkChangedUnchecked(index, parameter, Change::Recall);
        }
    }
    return changed;
}

// Titles, comments and triggers are no edits of the mix, nor is what the memory works out by itself.
bool CElement::EditsScene(int parameter) const {
    if (typeOf(parameter).byProduct) return false;
    switch (number) {
    case kSceneReserved:
    case kSceneComment:
    case kSceneDateTime:
    case kSceneMuteMaster:
    case kVESKASetup:
    case kVESKAHost:
        return false;
    case kGEQ:
        return parameter != kGEQFlatL && parameter != kGEQFlatR;
    case kInputEQ:
    case kMixEQ:
    case kMatrixEQ:
    case kStereoEQ:
        return parameter != kEQFlat;
    case kEffect:
        // Relies on the order of the parameter numbers: those up to and including kTitle4 do not
        // count as edits.
        return parameter > kTitle4;
    default:
        return true;
    }
}

void CElement::SetEditFlag(int parameter) {
    if (area() != StorageArea::Scene || memory.client().suppressEditFlag) return;
    // The flag stays up from the first edit on: every later one ends here.
    if (*memory[kBackupLibrary].liveStorage(kLibEditFlag) != std::byte{0}) return;
    if (!memory.contextIsLive() || !EditsScene(parameter)) return;
    // This store comes back to SetEditFlag through PutValue, but the flag is already up by then,
    // so the nested call ends at the tests above.
    memory.SetValueOf(kBackupLibrary, 0, kLibEditFlag, 1, Change::All);
}

bool CElement::IsLockedForUserLevel(Origin origin, int index, int parameter, std::int32_t value) {
    return memory.levelLock.Refuses(origin, kChangeOfOneParameter, paramAddress(number, parameter, index),
                                    value);
}

// Uses post rather than postChange, so a refusal is announced even while the client's
// suppressNotify is set.
void CElement::PostChangeRefused(int code) { memory.post(kChangeRefused, Change::All, {code}); }
