#pragma once

#include "console/SourceFiles/libraries/collection.h"
#include "memapi/vocabulary.h"

#include <memory>
#include <string>
#include <string_view>

class FactoryPresets;
class MemoryOperation;

// One of the console's eleven libraries: numbered entries that each hold a record.
//
// The first entries are presets, which are always there and can't be changed. Where an operation takes an
// Origin, kRequested and kFromApi ask for the rights of the present user and kFromRule doesn't. A refused
// operation changes nothing and tells nobody; events are posted when everything has its final state.
class CLibraryBase : public CCollectionBase {
public:
    CLibraryBase(CMixerMemory& memory, int number);
    ~CLibraryBase() override;

    // -- numbers --
    int GetFirstNumber() const { return description.firstEntry; }
    int GetMaxNumber() const { return description.lastEntry; }
    int GetLastNumber() const { return description.lastPreset; } // of the presets
    bool IsPresetEntry(int entry) const { return entry <= GetLastNumber(); }
    bool Has(RecordKind::Option option) const { return kindAt(0).options & option; }
    // Whether an entry holds data. With verify the record itself is asked, not the mark.
    bool IsEntryUsed(int entry, bool verify = false) const;
    int FindFirstFreeEntry() const; // GetMaxNumber() + 1 when all are in use

    // -- store and recall --
    int Store(int kind, int channel, int entry, ChangeKinds, Origin = kFromRule);
    // An entry may carry one of these flags, and then names no number: the used entry before or after the
    // last recalled one. Only for scenes and effects.
    static constexpr int Next = 0x1000, Previous = 0x2000;
    // With libraryAccess the rules see a library at work, not a user.
    int Recall(int kind, int channel, int entry, ChangeKinds, bool libraryAccess = false, Origin = kFromRule);
    // The entry that a recall is writing into the memory just now.
    std::optional<int> GetLastOperation() const { return recalling; }
    // Sets the edited flag by comparing the mix with the scene it is said to be. For when both came from
    // outside.
    void UpdateEditFlag(ChangeKinds);

    int Clear(int entry, ChangeKinds, Origin = kFromRule); // of all libraries but the scenes

    // -- titles and protection; kNoEntry is the title that belongs to the live values --
    std::optional<std::string> GetTitle(int entry) const; // always 16 characters
    int SetEntryTitle(int entry, std::string_view title, ChangeKinds, Origin = kFromRule);
    bool IsProtected(int entry) const;
    int SetAttribute(int entry, bool protect, ChangeKinds, Origin = kFromRule);

    // -- the list of scenes: the others move up or down --
    int EditCopy(int entry, ChangeKinds, Origin = kFromRule);
    int EditPaste(int entry, ChangeKinds, Origin = kFromRule);
    int EditClear(int entry, bool force, ChangeKinds, Origin = kFromRule); // force: even when protected
    int EditCut(int entry, bool force, ChangeKinds, Origin = kFromRule);
    int EditInsert(int entry, ChangeKinds, Origin = kFromRule);
    int EditUndo(ChangeKinds, Origin = kFromRule);
    void ForgetCopy(); // what is inserted next is an empty entry

    // -- undo: a second call brings back what the first one took --
    enum Undo { OfStore = 1, OfRecall = 2, OfClear = 4, OfEdit = 8 };
    int HasUndoBuffers() const;
    int CanUndo() const;
    int StoreUndo(ChangeKinds, Origin = kFromRule);
    int RecallUndo(ChangeKinds, bool libraryAccess = false, Origin = kFromRule);
    int ClearUndo(ChangeKinds, Origin = kFromRule);
    void DiscardStoreUndo();
    void DiscardRecallUndo();
    void DiscardEditUndo();
    void DiscardStoreUndoFor(int entry);
    void DiscardEditUndoFor(int entry);
    // The record that an undo brings back, in GetRecordSize() bytes, for whoever keeps it outside. It belongs
    // to the entry that kBackupLibrary names: give that back first.
    int GetUndoData(int which, std::span<std::byte> buffer) const;

    // -- the records of entries --
    // In its own size; nothing for an entry that is not in use.
    std::span<const std::byte> GetEntryRecord(int entry) const;
    std::optional<int> GetEntryKind(int entry) const;
    // The whole record, with 0 behind it up to GetRecordSize().
    int ExportEntry(int entry, std::span<std::byte> buffer) const;
    // Replaces an entry, of whatever kind the record is; force: even when protected. Values out of range are
    // limited, damaged records refused.
    int LoadEntry(int entry, std::span<const std::byte> data, ChangeKinds, bool force, Origin = kFromRule);
    std::optional<std::int32_t> GetEntryField(int entry, const ParamAddress&) const;
    // Stores into a record that belongs to no entry.
    int StoreToRecord(int kind, int channel, std::span<std::byte> record);

    // Single values, of scenes with all rules that follow a change. force: even when protected.
    int SetEntryParam(int entry, const ParamAddress&, std::int32_t value, ChangeKinds, bool force = false,
                      Origin = kFromRule);
    // Sets a value in a record that belongs to no entry.
    int SetRecordParam(std::span<std::byte> record, const ParamAddress&, std::int32_t value, ChangeKinds,
                       Origin = kFromRule);
    // The default of the instance unless the result is Mem::Done.
    int GetEntryParam(int entry, const ParamAddress&, std::int32_t& value);

    // Lets a change work on a stored scene instead of the live one, with all rules. Where these reach beyond
    // the scene, into what the live one has beside it, nothing stays. Nor does anything when the change
    // returns a code other than Mem::Done.
    int ChangeScene(int entry, bool force, Origin, const std::function<int()>& change);
    // Lets a change work on a scene's record that belongs to no entry.
    int ChangeImage(std::span<std::byte> record, const std::function<int()>& change);
    // For work on a stored scene in place of the live one, see CMixerMemory::SelectEntryContext. Whoever
    // writes calls UpdateEntryChecksum afterwards.
    std::span<std::byte> GetEntryContext(int entry);
    void UpdateEntryChecksum(int entry);

    // -- power-up --
    void ResetNumberMap();
    void ClearUserEntries();
    void ResetEntryMarks();
    void RebuildEntryMarks();

    int ReadRecord(int kind, int channel, std::span<std::byte> buffer) override;
    int WriteRecord(int kind, int channel, ChangeKinds, std::span<const std::byte> data, bool withProcedures,
                    Origin) override;
    // Makes the presets, once all libraries are there. Those of the scenes come last: they hold effects.
    void BuildPresets(FactoryPresets&);

    // -- an interface for others: nothing in this program calls these --
    int GetNumPresetEntries() const { return GetLastNumber() - GetFirstNumber() + 1; }
    int GetCapacity() const { return GetMaxNumber() - GetFirstNumber() + 1; }
    std::string GetEntryNumberText(int entry) const;
    int RunAfterRecallProc(int kind, int channel, int entry, ChangeKinds);
    int SetUndoData(int which, std::span<const std::byte> data);
    int SetEntryField(int entry, const ParamAddress&, std::int32_t value);
    // One parameter of all instances: of scenes in the machine's byte order, of others as the record has it.
    int SetEntryParamArray(int entry, int module, int parameter, std::span<const std::byte>, ChangeKinds,
                           bool force = false);
    int GetEntryParamArray(int entry, int module, int parameter, std::span<std::byte>);
    // Parameters first to last of one instance: of scenes as CElement::ReadParamBlock has them, of others in
    // words of 32 bits, most significant byte first, with a 0 behind those that are read.
    int SetEntryBlock(int entry, int module, int instance, int first, int last, std::span<const std::byte>,
                      ChangeKinds, bool force = false, Origin = kFromRule);
    int GetEntryBlock(int entry, int module, int instance, int first, int last, std::span<std::byte>);
    // The order in which the scenes are listed: storage numbers, 16 bits each, most significant byte first.
    int GetNumberMapSize() const; // 0 for libraries without
    int GetNumberMap(std::span<std::byte> buffer) const;
    int SetNumberMap(std::span<const std::byte> map);

protected:
    void finishWriting(int kind, int record, ChangeKinds) override;

private:
    struct StoredRecord {
        std::vector<std::byte> record; // in the size of the largest kind
        bool used = false;
    };

    // The record of each entry lies where the list of the scenes says; presets lie by themselves.
    bool isEntry(int entry) const { return entry >= 0 && entry <= GetMaxNumber(); }
    int storageOf(int entry) const {
        return numberMap.empty() || IsPresetEntry(entry) ? entry : numberMap[entry];
    }
    std::span<std::byte> slot(int entry); // of a user entry, in the size of the largest kind
    std::span<const std::byte> slot(int entry) const;
    std::span<const std::byte> preset(int kind, int entry) const;
    int refusal(int entry, bool force) const;         // why an entry can't be replaced, or Mem::Done
    int refusalToChange(int entry, bool force) const; // or what it holds can't be changed
    std::span<const std::byte> storedArray(int entry, int module, int parameter) const;
    StoredRecord take(int entry) const;
    void put(int entry, std::span<const std::byte> record, bool isUsed = true) noexcept;
    void putAnother(int entry, const StoredRecord& scene) noexcept;

    void empty(int entry) noexcept;

    // What the memory keeps about the library.
    std::int32_t noted(int parameter) const;
    void note(int parameter, std::int32_t value, ChangeKinds);
    void noteUndo(Undo, std::optional<int> entry, ChangeKinds);
    void noteNoEdit(ChangeKinds);
    void noteRecalled(int channel, int entry, ChangeKinds);
    std::string currentTitle() const;
    void setCurrentTitle(std::string_view title, ChangeKinds);

    void captureEntry(RecordOperation&, std::span<std::byte> record) const;
    int entryToRecall(int channel, int entry) const; // or a code
    int recordToRecall(int kind, int entry, std::vector<std::byte>& record) const;

    int checkEdit(int entry, bool force, Origin);
    void noteEdit(int status, int entry, ChangeKinds);
    int finishEdit(MemoryOperation&);
    void moveEntry(int from, int to) noexcept;
    void forgetUndo() noexcept;
    const std::vector<std::byte>* undoRecord(int which) const;
    bool isPreviewing() const;

    const LibraryDescription& description;
    std::vector<std::vector<std::byte>> presets; // for each kind, one after the other
    std::vector<std::byte> entries;              // the slots of all user entries
    std::vector<bool> used;                      // by storage number
    std::vector<std::uint16_t> numberMap;        // from entries to storage numbers; only the scenes have one
    std::optional<int> recalling;

    // Undo works only on what its buffer was filled for, whatever the memory has been told since.
    struct {
        std::vector<std::byte> record;
        std::optional<int> entry;
    } storeUndo;
    struct {
        std::vector<std::byte> record; // what a recall has overwritten
        int kind = 0, channel = 0;
    } recallUndo;
    StoredRecord copied;
    struct {
        int status = 0, entry = 0; // as kLibEditUndoStatus and kLibEditUndoNum tell them
        StoredRecord before;       // of the entry
        StoredRecord displaced;    // the last scene, when an insertion pushed it out
    } editUndo;
};
