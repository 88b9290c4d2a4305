#include "console/SourceFiles/libraries/library.h"

#include "console/SourceFiles/effects/effectrules.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/libraries/factorypresets.h"
#include "console/SourceFiles/libraries/outputconversion.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/mem_operation.h"
#include "console/SourceFiles/recall/safemarks.h"
#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/shorttext.h"
#include "memapi/livemark.h"

#include <algorithm>
#include <cstdio>
#include <numeric>

CLibraryBase::CLibraryBase(CMixerMemory& memory, int number)
    : CCollectionBase(memory, number, LibraryDesc[number].kinds)
    , description(LibraryDesc[number])
    , entries(static_cast<std::size_t>(GetMaxNumber() - GetLastNumber()) * GetRecordSize())
    , used(GetMaxNumber() + 1) {
    if (!Has(RecordKind::EditBuffers)) return;
    numberMap.resize(GetMaxNumber() + 1);
    std::iota(numberMap.begin(), numberMap.end(), std::uint16_t{0});
}

CLibraryBase::~CLibraryBase() = default;

void CLibraryBase::BuildPresets(FactoryPresets& factory) {
    std::vector<std::vector<std::byte>> built(GetNumRecordKinds());
    std::vector<std::byte> record(GetRecordSize());
    for (int kind = 0; kind < GetNumRecordKinds(); ++kind)
        for (int entry = 0; entry <= GetLastNumber(); ++entry) {
            const std::string title = factory.show(number(), kind, entry);
            RecordOperation request{memory, *this, kind, 0, entry, kind, Change::None};
            capture(request, record);
            std::ranges::copy(std::as_bytes(std::span(title)), record.begin());
            UpdateRecordChecksum(record);
            built[kind].insert(built[kind].end(), record.begin(), record.begin() + GetKindRecordSize(kind));
        }
    presets = std::move(built);
}

// -- records --

std::span<std::byte> CLibraryBase::slot(int entry) {
    const std::size_t size = GetRecordSize(), index = storageOf(entry) - GetLastNumber() - 1;
    return std::span(entries).subspan(index * size, size);
}
std::span<const std::byte> CLibraryBase::slot(int entry) const {
    return const_cast<CLibraryBase*>(this)->slot(entry);
}

std::span<const std::byte> CLibraryBase::preset(int kind, int entry) const {
    if (kind >= static_cast<int>(presets.size())) return {}; // while they are made
    const std::size_t size = GetKindRecordSize(kind);
    return std::span(presets[kind]).subspan(entry * size, size);
}

std::span<const std::byte> CLibraryBase::GetEntryRecord(int entry) const {
    if (!IsEntryUsed(entry)) return {};
    return IsPresetEntry(entry) ? preset(0, entry) : ownSize(slot(entry));
}

std::span<std::byte> CLibraryBase::GetEntryContext(int entry) {
    const std::span<const std::byte> record =
        isEntry(entry) && !IsPresetEntry(entry) ? slot(entry) : GetEntryRecord(entry);
    return {const_cast<std::byte*>(record.data()), record.size()};
}

CLibraryBase::StoredRecord CLibraryBase::take(int entry) const {
    const std::span<const std::byte> record = slot(entry);
    return {{record.begin(), record.end()}, IsEntryUsed(entry)};
}

void CLibraryBase::put(int entry, std::span<const std::byte> record, bool isUsed) noexcept {
    std::ranges::copy(record, slot(entry).begin());
    used[storageOf(entry)] = isUsed;
    memory.marks.contentsReplaced(Marks::ofEntries(number()), entry);
}

void CLibraryBase::empty(int entry) noexcept {
    std::ranges::fill(slot(entry), std::byte{0});
    used[storageOf(entry)] = false;
    memory.marks.replaced(Marks::ofEntries(number()), entry, entry);
}

bool CLibraryBase::IsEntryUsed(int entry, bool verify) const {
    if (!isEntry(entry)) return false;
    if (IsPresetEntry(entry)) return true;
    return verify ? CheckRecordChecksum(slot(entry)) : used[storageOf(entry)];
}

int CLibraryBase::FindFirstFreeEntry() const {
    int entry = GetLastNumber() + 1;
    while (IsEntryUsed(entry)) ++entry;
    return entry;
}

std::string CLibraryBase::GetEntryNumberText(int entry) const {
    char text[16];
    std::snprintf(text, sizeof text, "%3d.", entry);
    return isEntry(entry) ? text : "";
}

std::optional<int> CLibraryBase::GetEntryKind(int entry) const {
    const std::span<const std::byte> record = GetEntryRecord(entry);
    return record.empty() ? std::nullopt : std::optional(kindOf(record));
}

int CLibraryBase::ExportEntry(int entry, std::span<std::byte> buffer) const {
    if (!isEntry(entry)) return Mem::OutOfRange;
    if (static_cast<int>(buffer.size()) < GetRecordSize()) return Mem::BufferTooSmall;
    std::ranges::fill(buffer, std::byte{0});
    std::ranges::copy(GetEntryRecord(entry), buffer.begin());
    return Mem::Done;
}

int CLibraryBase::refusal(int entry, bool force) const {
    if (!isEntry(entry)) return Mem::OutOfRange;
    if (IsPresetEntry(entry)) return Mem::ReadOnlyPreset;
    return IsProtected(entry) && !force ? Mem::ProtectedEntry : Mem::Done;
}

int CLibraryBase::refusalToChange(int entry, bool force) const {
    return isEntry(entry) && !IsEntryUsed(entry) ? Mem::NotAvailable : refusal(entry, force);
}

int CLibraryBase::LoadEntry(int entry, std::span<const std::byte> data, ChangeKinds kinds, bool force,
                            Origin origin) {
    if (const int refused = refusal(entry, force)) return refused;
    if (IsLockedForUser(origin, kLoad)) return Mem::UserRefused;
    std::vector<std::byte> record(GetRecordSize());
    if (const int result = ImportRecord(data, record)) return result;
    limitValues(record);

    MemoryOperation operation(memory);
    noteUndo(OfRecall, {}, kinds);
    noteNoEdit(kinds);
    if (storeUndo.entry == entry) noteUndo(OfStore, {}, kinds);
    memory.post(kEntryLoaded, kinds, {number(), entry, kNoEntry});
    put(entry, record);
    if (storeUndo.entry == entry) storeUndo.entry.reset();
    recallUndo.record.clear();
    editUndo.status = 0;
    operation.commit();
    return Mem::Done;
}

int CLibraryBase::Clear(int entry, ChangeKinds kinds, Origin origin) {
    if (!numberMap.empty()) return Mem::NotAvailable; // see EditClear
    if (!isEntry(entry)) return Mem::OutOfRange;
    if (!IsEntryUsed(entry)) return Mem::BadChecksum;
    if (const int refused = refusal(entry, false)) return refused;
    if (IsLockedForUser(origin, kStore)) return Mem::UserRefused;
    empty(entry);
    memory.post(kEntryCleared, kinds, {number(), entry});
    return Mem::Done;
}

void CLibraryBase::UpdateEntryChecksum(int entry) {
    if (isEntry(entry) && !IsPresetEntry(entry)) UpdateRecordChecksum(slot(entry));
}

// -- what the memory keeps about the library --

std::int32_t CLibraryBase::noted(int parameter) const {
    return memory[kBackupLibrary].GetRawValue(number(), parameter);
}

void CLibraryBase::note(int parameter, std::int32_t value, ChangeKinds kinds) {
    memory.SetValueOf(kBackupLibrary, number(), parameter, value, kinds);
}

void CLibraryBase::noteRecalled(int channel, int entry, ChangeKinds kinds) {
    note(kLibNow, entry, kinds);
    note(kLibLast, entry, kinds);
    memory.marks.replaced(Marks::ofEntries(number()), kLiveMark, kLiveMark);
    if (number() == kEffectLibrary)
        memory.SetValueOf(kBackupEffectLibrary, channel, kEffectLibLast, entry, kinds);
}

// -- titles and protection --

std::string CLibraryBase::currentTitle() const {
    std::array<std::byte, kRecordTitleSize + 1> text;
    memory[kBackupLibraryTitle].ReadParamBlock(number(), kTitle1, kTitle4, text);
    return {reinterpret_cast<const char*>(text.data()), kRecordTitleSize};
}

void CLibraryBase::setCurrentTitle(std::string_view title, ChangeKinds kinds) {
    for (int i = 0; i < 4; ++i)
        memory.SetValueOf(kBackupLibraryTitle, number(), kTitle1 + i, textWord(title.substr(4 * i)), kinds);
}

static std::string padded(std::string_view title) {
    std::string text(title.substr(0, kRecordTitleSize));
    text.resize(kRecordTitleSize, ' ');
    return text;
}

std::optional<std::string> CLibraryBase::GetTitle(int entry) const {
    if (entry == kNoEntry) return currentTitle();
    if (!isEntry(entry)) return {};
    const std::span<const std::byte> record = GetEntryRecord(entry);
    if (record.empty()) return padded("");
    return std::string(reinterpret_cast<const char*>(record.data()), kRecordTitleSize);
}

int CLibraryBase::SetEntryTitle(int entry, std::string_view title, ChangeKinds kinds, Origin origin) {
    if (IsLockedForUser(origin, kStore)) return Mem::UserRefused;
    const std::string text = padded(title);
    if (entry == kNoEntry) {
        setCurrentTitle(text, kinds);
        return Mem::Done;
    }
    if (const int refused = refusalToChange(entry, false)) return refused;
    std::ranges::copy(std::as_bytes(std::span(text)), slot(entry).begin());
    UpdateEntryChecksum(entry);
    memory.post(kEntryTitleSet, kinds, {number(), entry});
    return Mem::Done;
}

bool CLibraryBase::IsProtected(int entry) const {
    if (!isEntry(entry)) return true;
    const std::span<const std::byte> record = GetEntryRecord(entry);
    return !record.empty() && (record[kRecordAttributeOffset] & std::byte{1}) != std::byte{0};
}

int CLibraryBase::SetAttribute(int entry, bool protect, ChangeKinds kinds, Origin origin) {
    if (const int refused = refusalToChange(entry, true)) return refused;
    if (IsLockedForUser(origin, kStore)) return Mem::UserRefused;
    std::byte& attribute = slot(entry)[kRecordAttributeOffset];
    attribute = (attribute & ~std::byte{1}) | std::byte{protect};
    UpdateEntryChecksum(entry);
    memory.post(kEntryAttributeChanged, kinds, {number(), entry, protect});
    return Mem::Done;
}

// -- store and recall --

void CLibraryBase::captureEntry(RecordOperation& request, std::span<std::byte> record) const {
    capture(request, record);
    request.record = record;
    if (const RecordProcedure after = StoreProcTable2[kindAt(request.kind).storeProcedure2]) after(request);
    UpdateRecordChecksum(record);
}

int CLibraryBase::Store(int kind, int channel, int entry, ChangeKinds kinds, Origin origin) {
    constexpr int consoleFlag = 0x8000; // comes with the libraries that have a single entry to choose
    if (number() == kInputPatchLibrary || number() == kOutputPatchLibrary || number() == kHeadAmpLibrary)
        entry &= ~consoleFlag;
    if (const int refused = refusal(entry, false)) return refused;
    if (IsLockedForUser(origin, kStore)) return Mem::UserRefused;
    if (!hasRecord(kind, channel)) return Mem::OutOfRange;

    const bool replaces = IsEntryUsed(entry);
    std::vector<std::byte> record(GetRecordSize());
    std::vector<std::byte> replaced =
        Has(RecordKind::StoreUndo) && replaces ? take(entry).record : std::vector<std::byte>();
    // Taking back the last edit of the list must not cost this scene.
    const bool endsEdit = editUndo.status && (replaces || entry == editUndo.entry || entry == GetMaxNumber());

    MemoryOperation operation(memory);
    operation->suppressNotify = true;
    note(kLibNow, entry, kinds);
    if (number() == kEffectLibrary)
        memory.SetValueOf(kBackupEffectLibrary, channel, kEffectLibLast, entry, kinds);
    if (Has(RecordKind::StoreUndo)) {
        noteUndo(OfStore, replaced.empty() ? std::nullopt : std::optional(entry), kinds);
        if (!replaced.empty()) memory.post(kStoreDone, kinds, {number(), entry, 0, OfStore});
    }
    if (endsEdit) noteNoEdit(kinds);

    RecordOperation request{memory, *this, kind, channel, entry, kind, kinds};
    captureEntry(request, record);

    const bool movesOn = noted(kLibLast) != entry;
    note(kLibLast, entry, kinds);
    memory.marks.replaced(Marks::ofEntries(number()), kLiveMark, kLiveMark);
    if (movesOn) noteUndo(OfRecall, {}, kinds);
    note(kLibEditFlag, 0, kinds);
    note(kLibEditTitleFlag, 0, kinds);
    memory.post(kEntryStored, kinds, {number(), entry, kind, channel});

    put(entry, record);
    if (Has(RecordKind::StoreUndo)) {
        storeUndo.entry = replaced.empty() ? std::nullopt : std::optional(entry);
        storeUndo.record.swap(replaced);
    }
    if (movesOn) recallUndo.record.clear();
    if (endsEdit) editUndo.status = 0;
    operation.commit();
    return Mem::Done;
}

int CLibraryBase::entryToRecall(int channel, int entry) const {
    const int flags = entry & 0xF000, asked = entry & 0xFFF;
    if (entry < 0 || entry > 0xFFFF) return Mem::OutOfRange;
    const bool steps = number() == kSceneLibrary || number() == kEffectLibrary;
    if (!steps && (flags & ~0x8000)) return Mem::OutOfRange;
    if ((flags & (Next | Previous)) == 0) return asked;

    const int last = number() == kSceneLibrary
                         ? noted(kLibLast)
                         : memory[kBackupEffectLibrary].GetRawValue(channel, kEffectLibLast);
    if (flags & Next) {
        for (int next = last + 1; next <= GetMaxNumber(); ++next)
            if (IsEntryUsed(next)) return next;
        return Mem::OutOfRange;
    }
    for (int previous = last - 1; previous > 0; --previous)
        if (IsEntryUsed(previous)) return previous;
    return Mem::NotAvailable;
}

// The record of an entry as one of the kind that is asked for.
int CLibraryBase::recordToRecall(int kind, int entry, std::vector<std::byte>& record) const {
    if (!isEntry(entry)) return Mem::OutOfRange;
    const std::span<const std::byte> stored =
        IsPresetEntry(entry) ? preset(kind, entry) : GetEntryRecord(entry);
    if (!hasValidChecksum(stored)) return Mem::BadChecksum;
    const int storedKind = kindOf(stored);
    if (loadBigEndian<std::uint16_t>(stored.data() + kRecordLayoutOffset) != kindAt(storedKind).layout)
        return Mem::NoLayout;
    if (storedKind != kind && number() == kOutputChannelLibrary) {
        record = OutChannelRecordConversion(memory, stored, kind);
        return Mem::Done;
    }
    // Equalisers and dynamics have the same values in the same places for all channels.
    if (GetKindRecordSize(storedKind) != GetKindRecordSize(kind)) return Mem::NotConvertible;
    record.assign(stored.begin(), stored.end());
    record[kRecordKindOffset] = static_cast<std::byte>(kind);
    return Mem::Done;
}

int CLibraryBase::Recall(int kind, int channel, int entry, ChangeKinds kinds, bool libraryAccess,
                         Origin origin) {
    if (IsLockedForUser(origin, kRecall)) return Mem::UserRefused;
    if (!hasRecord(kind, channel)) return Mem::OutOfRange;
    entry = entryToRecall(channel, entry);
    if (entry < 0) return entry;
    std::vector<std::byte> record;
    if (const int result = recordToRecall(kind, entry, record)) return result;
    if (number() == kEffectLibrary &&
        !fitsEffectUnit(GetRecordField({kEffect, kEffectType}, record).value_or(0), channel)) {
        noteRecalled(channel, entry, kinds);
        return Mem::EffectNotAllowed;
    }
    memory.post(kRecallStarting, kinds, {number(), entry, kind, channel});

    MemoryOperation operation(memory);
    if (libraryAccess) operation->libraryAccess = true;
    if (number() == kSceneLibrary) operation->suppressEditFlag = true;
    operation->suppressNotify = true;
    operation->forcePatchCheck = origin != kFromRule;
    std::vector<std::byte> overwritten;
    const int refusals = memory.userLevelLock().refusals();
    const bool undoable = Has(RecordKind::RecallUndo) && !isPreviewing();
    {
        const QScopedValueRollback<std::optional<int>> underWay(recalling, entry);
        const int before = noted(kLibLast);
        note(kLibNow, entry, kinds);
        if (undoable) {
            RecordOperation present{memory, *this, kind, channel, kNoEntry, kind, kinds};
            overwritten.resize(GetRecordSize());
            capture(present, overwritten);
            noteUndo(OfRecall, before, kinds);
            note(kLibRecallUndoVariant, kind, kinds);
            note(kLibRecallUndoCh, channel, kinds);
        }
        RecordOperation request{
            memory, *this, kind, channel, entry, IsPresetEntry(entry) ? kind : *GetEntryKind(entry), kinds};
        request.record = record;
        request.origin =
            number() == kSceneLibrary ? kFromRule : origin; // who may recall scenes may change all
        writeToMemory(request);
        applyEffectRulesAfterRecall(memory, number(), channel);
    }
    // The console would recall what is kept back here.
    if (memory.userLevelLock().refusals() != refusals) return Mem::UserRefused;
    setCurrentTitle(*GetTitle(entry), kinds);
    noteRecalled(channel, entry, kinds);
    note(kLibEditFlag, 0, kinds);
    note(kLibEditTitleFlag, 0, kinds);
    memory.post(kEntryRecalled, kinds, {number(), entry, kind, channel});
    if (undoable) {
        recallUndo.record.swap(overwritten);
        recallUndo.kind = kind;
        recallUndo.channel = channel;
    }
    operation.commit();
    return Mem::Done;
}

int CLibraryBase::RunAfterRecallProc(int kind, int channel, int entry, ChangeKinds kinds) {
    if (!hasRecord(kind, channel)) return Mem::OutOfRange;
    std::vector<std::byte> record;
    if (const int result = recordToRecall(kind, entry, record)) return result;
    RecordOperation request{memory, *this, kind, channel, entry, kind, kinds};
    request.record = record;
    if (const RecordProcedure after = RecallProcTable2[kindAt(kind).afterRecall]) after(request);
    return Mem::Done;
}

void CLibraryBase::UpdateEditFlag(ChangeKinds kinds) {
    const std::span<const std::byte> scene =
        GetEntryRecord(memory.marks.placeOfLive(number(), noted(kLibLast)));
    std::vector<std::byte> mix(GetRecordSize());
    ReadRecord(0, 0, mix);
    markSafeValues(Values(memory, Change::None)); // a recall has left them alone
    const auto differs = [&](const RecordValues& values) {
        const CElement& element = memory[values.field.module];
        if (!values.field.recalled || !element.EditsScene(values.parameter)) return false;
        const std::byte* const ours = mix.data() + values.offset;
        const std::byte* const stored = scene.data() + values.offset;
        for (int i = 0; i < values.count; ++i)
            if (loadStored(ours, values.kind, i) != loadStored(stored, values.kind, i) &&
                !element.IsSafeMarked(i, values.parameter))
                return true;
        return false;
    };
    note(kLibEditFlag, scene.empty() || std::ranges::any_of(layouts[0].values, differs), kinds);
}

int CLibraryBase::RecallUndo(ChangeKinds kinds, bool libraryAccess, Origin origin) {
    if (!(CanUndo() & OfRecall)) return Mem::NotAvailable;
    if (IsLockedForUser(origin, kRecall)) return Mem::UserRefused;
    const int entry = noted(kLibRecallUndoNum), last = noted(kLibLast);
    const int kind = recallUndo.kind, channel = recallUndo.channel;
    memory.post(kLibraryUndoStarting, kinds, {number(), entry, 1, OfRecall});

    MemoryOperation operation(memory);
    if (libraryAccess) operation->libraryAccess = true;
    operation->suppressNotify = true;
    operation->forcePatchCheck = origin != kFromRule;
    std::vector<std::byte> present(GetRecordSize()), back = recallUndo.record;
    {
        const QScopedValueRollback<std::optional<int>> underWay(recalling, entry);
        RecordOperation redo{memory, *this, kind, channel, kNoEntry, kind, kinds};
        capture(redo, present);
        RecordOperation request{memory, *this, kind, channel, last, kind, kinds};
        request.undo = true;
        request.withProcedures = false;
        request.record = back;
        writeToMemory(request);
        applyEffectRulesAfterRecall(memory, number(), channel);
    }
    noteUndo(OfRecall, last, kinds);
    noteRecalled(channel, entry, kinds);
    note(kLibEditFlag, 1, kinds);
    memory.post(kStoreDone, kinds, {number(), last, 1, OfRecall});
    recallUndo.record.swap(present);
    operation.commit();
    return Mem::Done;
}

int CLibraryBase::ReadRecord(int kind, int channel, std::span<std::byte> buffer) {
    if (static_cast<int>(buffer.size()) < GetRecordSize()) return Mem::BufferTooSmall;
    return CCollectionBase::ReadRecord(kind, channel, buffer);
}

int CLibraryBase::StoreToRecord(int kind, int channel, std::span<std::byte> record) {
    if (!hasRecord(kind, channel)) return Mem::OutOfRange;
    if (static_cast<int>(record.size()) < GetRecordSize()) return Mem::BufferTooSmall;
    MemoryOperation operation(memory);
    RecordOperation request{memory, *this, kind, channel, kNoEntry, kind, Change::FromConsole};
    captureEntry(request, record);
    operation.commit();
    return Mem::Done;
}

int CLibraryBase::WriteRecord(int kind, int channel, ChangeKinds kinds, std::span<const std::byte> data,
                              bool withProcedures, Origin origin) {
    if (IsLockedForUser(origin, kCurrentScene)) return Mem::UserRefused;
    return CCollectionBase::WriteRecord(kind, channel, kinds, data, withProcedures, origin);
}

void CLibraryBase::finishWriting(int kind, int channel, ChangeKinds kinds) {
    const Values values(memory, kinds);
    updateAllActiveOnMirrors(values);
    values.set({kBackupIndicator, 0}, values.anyOn(kInputLCR));
    values.set({kBackupIndicator, 1}, values.anyOn(kMixLCR));
    updateEffectUnitAvailability(memory, kinds); // at the present sampling rate
    for (int unit = 0; unit < kEffectUnits; ++unit) followTempoBase(memory, unit);
    memory.post(kLibraryChanged, kinds, {number(), kNoEntry, kind, channel});
}
