#pragma once

#include "console/SourceFiles/mem_client.h"
#include "console/SourceFiles/memorydescription.h"
#include "console/SourceFiles/memorytypes.h"
#include "console/SourceFiles/rules/hooks.h"
#include "memapi/modulechannels.h"

#include <QScopedValueRollback>
#include <span>
#include <vector>

class CMixerMemory;

// The values of one module: every parameter over all of its instances.
//
// An address outside the module never reaches the storage: reads return 0 or the default, everything else
// returns Mem::OutOfRange. Whoever calls holds the API lock.
//
//   SetValueInternal   a change with all its rules, marked for those who have yet to learn of it
//   SetValue           the same without marks
//   PutValue           stores, and nothing else
// Rules write dependent values with CMixerMemory::SetValueOf: no range, no further rules, but marked.
class CElement {
public:
    CElement(CMixerMemory& memory, int module);
    virtual ~CElement() = default;
    CElement(const CElement&) = delete;
    CElement& operator=(const CElement&) = delete;

    int module() const { return number; }
    int instances() const { return description.instances; }
    int parameters() const { return static_cast<int>(description.parameters.size()); }
    bool has(int index, int parameter) const {
        return static_cast<unsigned>(index) < description.instances &&
               static_cast<unsigned>(parameter) < description.parameters.size();
    }
    StorageArea area() const { return description.area; }

    // -- reading --
    std::int32_t GetRawValue(int index, int parameter) const;
    // The value that users see: redirected, and the default where the stored one is out of range.
    std::int32_t GetValue(int index, int parameter, bool raw = false) const;
    std::int32_t GetLimitedValue(int index, int parameter, bool raw = false) const; // without redirection

    std::int32_t GetMinValue(int parameter, int index) const;
    std::int32_t GetMaxValue(int parameter, int index) const;
    std::int32_t GetValueRange(std::int32_t& minimum, int parameter, int index) const; // returns the maximum
    std::int32_t GetInstanceDefault(int index, int parameter) const;
    std::int32_t GetDefaultValue(int parameter) const { return typeOrNone(parameter).defaultValue; }
    StorageKind GetIndParamKind(int parameter) const { return typeOrNone(parameter).kind; }
    int GetIndParamSize(int parameter) const { return widthOf(GetIndParamKind(parameter)); }
    int GetParamByteSize(int parameter) const; // 1 for a bit
    int GetParamChangeBit(int parameter) const;
    PairGroup GetParamPairGroup(int parameter) const { return typeOrNone(parameter).pairGroup; }
    PairReset GetParamPairReset(int parameter) const { return typeOrNone(parameter).pairReset; }
    int channelKind() const { return kChannelsOfModule[number]; }

    // -- writing --
    int SetValueInternal(int index, int parameter, std::int32_t value, ChangeKinds kinds, Origin origin);
    virtual int SetValue(int index, int parameter, std::int32_t value, ChangeKinds kinds, Origin origin);
    virtual int PutValue(int index, int parameter, std::int32_t value, ChangeKinds kinds);
    virtual int ChangeValue(int index, int parameter, std::int32_t value,
                            ChangeKinds kinds); // only when it differs
    struct IndexedValue {
        std::int32_t value;
        int index;
    };
    // One parameter of several instances; returns how many changed.
    int SetValueList(int parameter, std::span<const IndexedValue> values, ChangeKinds kinds);
    // While what it returns exists, values are stored without being limited to their range.
    [[nodiscard]] QScopedValueRollback<bool> UncheckedAccess() {
        return QScopedValueRollback(uncheckedAccess, true);
    }

    // The value that the module's related procedure would store.
    std::int32_t RunRelatedProcedure(int index, int parameter, std::int32_t value, ChangeKinds kinds);
    bool EditsScene(int parameter) const; // whether a change leaves the mix another than its scene
    bool IsLockedForUserLevel(Origin origin, int index, int parameter, std::int32_t value);
    void PostChangeRefused(int code);

    // -- one parameter over all instances, in the machine's byte order --
    int GetParamDataSize(int parameter, int count) const;
    int GetParamArray(int parameter, std::span<std::byte> buffer) const;
    int SetParamArray(int parameter, std::span<const std::byte> buffer, ChangeKinds kinds);

    // -- values as they are stored --
    int GetParamStorageSize(int parameter) const;
    int CopyParamStorage(int parameter, CElement& target, int targetParameter) const;
    // Parameters first to last of one instance, one after the other; a 0 byte follows what is read.
    int ReadParamBlock(int index, int first, int last, std::span<std::byte> buffer) const;
    int WriteParamBlock(int index, int first, int last, std::span<const std::byte> buffer, ChangeKinds kinds,
                        Origin origin);

    // All instances of a parameter in the current client's image, or in the live one.
    const std::byte* StoredValues(int parameter) const { return storage(parameter); }
    // How records come into the image: as they are, without limits, rules or events, but marked.
    virtual void PutStoredValue(int index, int parameter, std::int32_t value, ChangeKinds kinds);

    // -- change marks --
    int MarkChanged(int index, int parameter, ChangeKinds kinds);
    int MarkChangedUnchecked(int index, int parameter, ChangeKinds kinds);
    int MarkAllChanged(ChangeKinds kinds);
    // Looks at the lowest of the kinds that the module tracks, as HasChangeKinds does.
    bool IsChanged(int index, int parameter, ChangeKinds kinds, bool clear = false);
    bool HasChangeKinds(ChangeKinds kinds) const;
    int ClearChanged(int index, int parameter, ChangeKinds kinds);
    int ResetChangeBitmaps(ChangeKinds kinds);

    // -- values that a scene recall leaves alone --
    bool IsSafeMarked(int index, int parameter) const;
    void SetSafeMark(int index, int parameter, bool on);
    void SetAllSafeMarks(bool on);
    bool HasSafeMarks() const { return safeMarked > 0; }

    // -- channel pairs, on the element of the pairing module --
    enum class PairMode { Copy, Reset };
    int SetPairOn(int channel1, int channel2, PairMode mode, ChangeKinds kinds);
    int SetPairOff(int channel1, int channel2, ChangeKinds kinds);

    // -- an interface for others: nothing in this program calls these --
    // Of the value type; 0 for a parameter out of range.
    std::int32_t GetTypeMin(int parameter) const { return typeOrNone(parameter).minimum; }
    std::int32_t GetTypeMax(int parameter) const { return typeOrNone(parameter).maximum; }
    bool HasDefaultHook(int parameter) const { return typeOrNone(parameter).defaultHook != 0; }
    int GetStorageSize() const;
    int ReadParamStorage(int parameter, std::span<std::byte> buffer) const;
    // Where a scene value lies in a scene's image. Mem::OutOfRange for values of other areas.
    struct Location {
        int offset = 0, width = 0, bit = 0;
    };
    int GetStorageLocation(int index, int parameter, Location& location) const;

private:
    friend class CMixerMemory;

    bool hasParameter(int parameter) const {
        return static_cast<unsigned>(parameter) < description.parameters.size();
    }
    const ValueTypeRecord& typeOf(int parameter) const {
        return ValueTypeTable[description.parameters[parameter].valueType];
    }
    const ValueTypeRecord& typeOrNone(int parameter) const { return valueTypeOf(number, parameter); }
    // All instances of a parameter, in the current client's image or in the live one.
    std::byte* storage(int parameter) const;
    std::byte* liveStorage(int parameter) const;
    std::int32_t bound(Bound which, int index, int parameter) const;
    std::int32_t limited(std::int32_t value, int index, int parameter) const;
    bool inRange(std::int32_t value, int index, int parameter) const;
    void overwrite(int index, int parameter, std::int32_t value);
    void fill(int parameter, std::int32_t value);
    void fillWithDefaults();
    void SetEditFlag(int parameter);
    bool runProcedure(ParamRecord& record, ChangeKinds kinds); // false when it declines the change
    int blockSize(int index, int first, int last) const;       // 0 for a bad address

    std::size_t position(int index, int parameter) const {
        return static_cast<std::size_t>(index) * description.parameters.size() + parameter;
    }
    ChangeKinds tracked(ChangeKinds kinds) const { return kinds & description.trackedKinds; }
    void mark(int index, int parameter, ChangeKinds kinds);
    void unmark(std::uint16_t& mark, ChangeKinds kinds);

    CMixerMemory& memory;
    const ElementDescription& description;
    const int number;
    std::byte* liveValues = nullptr; // of the whole area
    bool uncheckedAccess = false;

    // Per value, the kinds 1 to 10 that are marked; the top bit tells that the value is in the memory's list
    // of changed addresses.
    std::vector<std::uint16_t> marks;
    std::vector<bool> groupMarks; // kind 0: instance x change bits + change bit
    std::vector<bool> safeMarks;
    std::size_t safeMarked = 0;     // how many of them are set
    int marked[Change::Count] = {}; // how many marks of each kind are set
};
