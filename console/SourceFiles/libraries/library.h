#pragma once

#include "console/SourceFiles/libraries/collection.h"

#include <memory>
#include <string>
#include <string_view>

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
    int GetNumPresetEntries() const { return GetLastNumber() - GetFirstNumber() + 1; }
    int GetCapacity() const { return GetMaxNumber() - GetFirstNumber() + 1; }
    bool IsPresetEntry(int entry) const { return entry <= GetLastNumber(); }
    bool Has(RecordKind::Option option) const { return kindAt(0).options & option; }
    // Whether an entry holds data. With verify the record itself is asked, not the mark.
    bool IsEntryUsed(int entry, bool verify = false) const;
    int FindFirstFreeEntry() const; // GetMaxNumber() + 1 when all are in use
    std::string GetEntryNumberText(int entry) const;

    // -- store and recall --
    int Store(int kind, int channel, int entry, ChangeKinds, Origin = kFromRule);
    // An entry may carry one of these flags, and then names no number: the used entry before or after the last
    // recalled one. Only for scenes and effects.
    static constexpr int Next = 0x1000, Previous = 0x2000;
    // With libraryAccess the rules see a library at work, not a user.
    int Recall(int kind, int channel, int entry, ChangeKinds, bool libraryAccess = false, Origin = kFromRule);
    // The entry that a recall is writing into the memory just now.
    std::optional<int> GetLastOperation() const { return recalling; }
    int RunAfterRecallProc(int kind, int channel, int entry, ChangeKinds);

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
    // For files: the buffer of one kind of undo. Set the values of kBackupLibrary first.
    int GetUndoData(Undo, std::span<std::byte> buffer) const;
    int SetUndoData(Undo, std::span<const std::byte> data);

    // -- the records of entries --
    // In its own size; nothing for an entry that is not in use.
    std::span<const std::byte> GetEntryRecord(int entry) const;
    std::optional<int> GetEntryKind(int entry) const;
    // The whole record, with 0 behind it up to GetRecordSize().
    int ExportEntry(int entry, std::span<std::byte> buffer) const;
    // Replaces an entry; force: even when protected. Values out of range are limited, damaged records refused.
    int LoadEntry(int entry, std::span<const std::byte> data, ChangeKinds, bool force, Origin = kFromRule);
    std::optional<std::int32_t> GetEntryField(int entry, const ParamAddress&) const;
    int SetEntryField(int entry, const ParamAddress&, std::int32_t value);

    // Single values, of scenes with all rules that follow a change. force: even when protected.
    int SetEntryParam(int entry, const ParamAddress&, std::int32_t value, ChangeKinds, bool force = false,
                      Origin = kFromRule);
    // The default of the instance when the answer is not Mem::Done.
    int GetEntryParam(int entry, const ParamAddress&, std::int32_t& value);
    // One parameter of all instances, in the machine's byte order; of scenes only.
    int SetEntryParamArray(int entry, int module, int parameter, std::span<const std::byte>, ChangeKinds,
                           bool force = false);
    int GetEntryParamArray(int entry, int module, int parameter, std::span<std::byte>);
    // Parameters first to last of one instance, as CElement::ReadParamBlock has them; of scenes only.
    int SetEntryBlock(int entry, int module, int instance, int first, int last, std::span<const std::byte>,
                      ChangeKinds, bool force = false, Origin = kFromRule);
    int GetEntryBlock(int entry, int module, int instance, int first, int last, std::span<std::byte>);

    // For work on a stored scene in place of the live one, see CMixerMemory::SelectEntryContext. Whoever writes
    // calls UpdateEntryChecksum afterwards.
    std::span<std::byte> GetEntryContext(int entry);
    void UpdateEntryChecksum(int entry);

    // -- the order in which the scenes are listed: storage numbers, 16 bits each, most significant byte first --
    int GetNumberMapSize() const; // 0 for libraries without
    int GetNumberMap(std::span<std::byte> buffer) const;
    int SetNumberMap(std::span<const std::byte> map);

    // -- power-up --
    void ResetNumberMap();
    void ClearUserEntries();
    void ResetEntryMarks();
    void RebuildEntryMarks();

    int ReadRecord(int kind, int channel, std::span<std::byte> buffer) override;
    int WriteRecord(int kind, int channel, ChangeKinds, std::span<const std::byte> data, bool withProcedures,
                    Origin) override;

private:
    struct State;

    const LibraryDescription& description;
    std::unique_ptr<State> state;
    std::optional<int> recalling;
};
