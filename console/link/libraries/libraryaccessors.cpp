#include "console/link/libraries/libraryaccessors.h"

#include "console/link/corvanimemapi.h"
#include "console/link/mixsettings.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/SourceFiles/rules/shorttext.h"
#include "memapi/vocabulary.h"
#include "platform/workspace.h"

#include <QElapsedTimer>
#include <QLoggingCategory>

#include <functional>

namespace {

Q_LOGGING_CATEGORY(times, "talvo.times", QtWarningMsg)

constexpr int kTitleLength = 16, kCommentLength = 32;
constexpr std::int32_t blanks = 0x20202020;

constexpr struct {
    int code;
    const char* text;
} faults[] = {{Mem::Locked, "Read only  or  Protected."},
              {-15, "Insufficient memory capacity."},
              {-13, "Effect is unavailable."},
              {Mem::EffectNotAllowed, "Effect is unavailable."},
              {Mem::ProtectedEntry, "Protected."},
              {Mem::NotConvertible, "Different kinds of data."},
              {Mem::ReadOnlyPreset, "Read only."},
              {Mem::NotAvailable, "Not available."},
              {Mem::UserRefused, "The present user may not do this."}};

QString textOf(int code) {
    if (code == Mem::Done) return {};
    const auto* const fault = std::ranges::find(faults, code, [](const auto& known) { return known.code; });
    return QLatin1String(fault == std::end(faults) ? "Unknown Error" : fault->text);
}

std::string_view textIn(const QByteArray& text, int length) {
    return {text.constData(), std::size_t(std::min<qsizetype>(text.size(), length))};
}

QByteArray bytesOf(std::string_view text) { return {text.data(), qsizetype(text.size())}; }

// Where a record keeps its type, by the library and the kind of the record.
std::optional<ParamAddress> typeField(int library, int recordKind) {
    constexpr std::uint16_t dynamics[] = {kInputDynamics1, kInputDynamics2, kMixDynamics, kMatrixDynamics,
                                          kStereoDynamics};
    switch (library) {
    case kInputChannelLibrary:
    case kOutputChannelLibrary:
        return ParamAddress{kBackupLibraryExtra, kVariant, 0};
    case kDynamicsLibrary:
        if (recordKind < 0 || recordKind >= int(std::size(dynamics))) return {};
        return ParamAddress{dynamics[recordKind], kDynaType, 0};
    case kGEQLibrary:
        return ParamAddress{kGEQ, kGEQType, 0};
    case kEffectLibrary:
        return ParamAddress{kEffect, kEffectType, 0};
    default:
        return {};
    }
}

// The settings that the user edits in a row.
constexpr struct {
    Module module;
    int first, last;   // parameters
    std::int32_t none; // what a new entry begins with
} rowItems[] = {{kBackupLibraryTitle, kTitle1, kTitle4, blanks},
                {kSceneComment, kComment1, kComment8, 0},
                {kSceneFocusRecallMaster, kFocusRecallMode, kFocusRecallMode, 0},
                {kSceneFadeTimeEnable, kFadeLevelOn, kFadeLevelOn, 0}};

bool isTitle(const ParamValue& item) { return item.at.module == kBackupLibraryTitle; }
bool isFading(const ParamValue& item) { return item.at.module == kSceneFadeTimeEnable; }

std::vector<ParamValue> newRowItems(int library) {
    std::vector<ParamValue> items;
    for (const auto& [module, first, last, none] : rowItems)
        for (int parameter = first; parameter <= last; ++parameter)
            if (library == kSceneLibrary || module == kBackupLibraryTitle)
                items.push_back({paramAddress(module, parameter, 0), none});
    return items;
}

std::vector<ParamValue> rowItemsOf(const CLibraryBase& library, std::span<const std::byte> record) {
    std::vector<ParamValue> items;
    for (const auto& [module, first, last, none] : rowItems)
        for (int parameter = first; parameter <= last; ++parameter) {
            const ParamAddress at = paramAddress(module, parameter, 0);
            if (const auto value = library.GetRecordField(at, record)) items.push_back({at, *value});
        }
    return items;
}

std::optional<std::int32_t> valueIn(const std::vector<ParamValue>& items, const ParamAddress& at) {
    const auto found = std::ranges::find(items, at, &ParamValue::at);
    return found == items.end() ? std::nullopt : std::optional(found->value);
}

// Of an entry that was empty, all. Texts as a whole: in the live values, the words that are equal may be of
// another one.
std::vector<ParamValue> changedParts(const std::vector<ParamValue>& items,
                                     const std::vector<ParamValue>& before) {
    std::vector<ParamValue> changed;
    std::ranges::copy_if(items, std::back_inserter(changed), [&](const ParamValue& part) {
        return before.empty() || std::ranges::any_of(before, [&](const ParamValue& item) {
                   return item.at.module == part.at.module && !std::ranges::count(items, item);
               });
    });
    return changed;
}

// Years count from 2000, months and days from 0.
SceneItems::DateTime stored(const QDateTime& time) {
    const QDate date = time.date();
    const QTime clock = time.time();
    return {std::uint8_t(date.year() - 2000), std::uint8_t(date.month() - 1), std::uint8_t(date.day() - 1),
            std::uint8_t(clock.hour()),       std::uint8_t(clock.minute()),   std::uint8_t(clock.second())};
}

} // namespace

// ---- What both have in common

CMixerMemory& ILibAccessor::memory() const { return api.image(); }
CLibraryBase& ILibAccessor::library() const { return *memory().library(kind); }

std::optional<LiveRecord> ILibAccessor::destination(int variant) {
    const auto found = targetDestination(memory(), kind, variant);
    error = found ? QString() : QStringLiteral("Different Kinds of Data");
    return found;
}

bool ILibAccessor::answer(int code) {
    error = textOf(code);
    return code == Mem::Done;
}

std::optional<int> ILibAccessor::GetEntryType(int entry) {
    const auto address = typeField(kind, recordKind(entry));
    return address ? field(entry, *address) : std::nullopt;
}

std::optional<int> ILibAccessor::GetHAPhantom(int entry) {
    return kind == kInputChannelLibrary ? field(entry, {kInputHA, kHAPhantom, 0}) : std::nullopt;
}

QByteArray ILibAccessor::GetComment(int entry) {
    const auto text = get<std::string>(entry, &SceneItems::GetComment);
    return text ? QByteArray(text->c_str()).left(kCommentLength) : QByteArray();
}

bool ILibAccessor::SetComment(int entry, const QByteArray& text) {
    return write(entry, &SceneItems::SetComment, textIn(text, kCommentLength));
}

QDateTime ILibAccessor::GetDateTime(int entry) {
    if (IsEntryInRange(entry)) return {}; // nobody has stored it
    const auto stored = get<SceneItems::DateTime>(entry, &SceneItems::GetDateTime);
    if (!stored) return {};
    const auto& [year, month, day, hour, minute, second] = *stored;
    return {QDate(2000 + year, month + 1, day + 1), QTime(hour, minute, second)};
}

bool ILibAccessor::SetDateTime(int entry, const QDateTime& time) {
    if (!time.isValid()) return answer(Mem::NotAvailable);
    return write(entry, &SceneItems::SetDateTime, stored(time));
}

int ILibAccessor::currentEntry() const {
    return memory().marks.placeOfLive(kind, memory()[kBackupLibrary].GetRawValue(kind, kLibLast));
}

// Whether a scene fades is stored as it is in the mix, like the levels.
ILibAccessor::RowValues ILibAccessor::rowToStore(std::span<const std::byte> before) const {
    RowValues row = before.empty() ? newRowItems(kind) : rowItemsOf(library(), before);
    const bool isTitled = before.empty() && !titleBelongsToCurrent();
    std::erase_if(row, [&](const auto& item) { return isFading(item) || (isTitled && isTitle(item)); });
    return row;
}

bool ILibAccessor::titleBelongsToCurrent() const {
    const auto title = library().GetTitle(kNoEntry);
    return !memory()[kBackupLibrary].GetRawValue(kind, kLibEditTitleFlag) ||
           title == api.titleFromRow(kind) || title == library().GetTitle(currentEntry());
}

// ---- The console's entries

bool CLibAccessMapi::shown(int code) {
    if (!answer(code)) return false;
    api.MAPI_forceRecursiveUpdate(api.MAPI_workspace(nullptr));
    api.distributeSoon();
    return true;
}

bool CLibAccessMapi::MayChange() {
    return library().IsLockedForUser(kRequested, kStore) ? answer(Mem::UserRefused) : true;
}

ILibAccessor::RowValues CLibAccessMapi::RowItems(int entry, bool isReplaced) const {
    RowValues items = rowItemsOf(library(), library().GetEntryRecord(entry));
    if (isReplaced) std::erase_if(items, isFading);
    return items;
}

// The console's current entry may be another one under the same number, unless this one is on its way there.
bool CLibAccessMapi::isLive(int entry) const {
    if (entry != currentEntry()) return false;
    return !api.fullyOnline() || api.libraryLink().isPending(kind, entry) ||
           api.agreement().isEditedThere({kind, entry});
}

bool CLibAccessMapi::isTheirs(int entry) const {
    if (entry != currentEntry() || isLive(entry)) return false;
    const auto isKnown = [this](const ParamValue& item) {
        return api.agreement().agreesOn(
            paramAddress(item.at.module, item.at.parameter, liveInstance(item.at)));
    };
    return !library().IsEntryUsed(entry) ||
           (kind == kSceneLibrary && api.agreement().wasSame({kind, entry}) &&
            std::ranges::all_of(RowItems(entry, true), isKnown));
}

// The next store of the current entry, by whichever user, must not undo what was edited in its row.
ILibAccessor::RowValues CLibAccessMapi::EntryChanged(int entry, const RowValues& before,
                                                     const RowValues* takenBack) {
    if (!isLive(entry)) return {};
    RowValues edited = changedParts(RowItems(entry), before);
    RowValues live = edited;
    for (auto& [at, value] : live) value = memory()[at.module].GetRawValue(liveInstance(at), at.parameter);
    if (takenBack) { // what somebody has changed since stays
        const RowValues others = changedParts(live, before);
        std::erase_if(edited, [&](const auto& item) { return valueIn(others, item.at); });
        for (auto& [at, value] : edited) value = valueIn(*takenBack, at).value_or(value);
    }
    bringToLife(edited);
    if (valueIn(edited, paramAddress(kBackupLibraryTitle, kTitle1, 0)))
        api.titleFromRow(kind) = *library().GetTitle(kNoEntry);
    return live;
}

// The mix may no longer be that of its scene. The console can't tell by itself.
void CLibAccessMapi::ContentsReplaced(int entry) {
    if (kind != kSceneLibrary || entry != currentEntry()) return;
    const auto isEdited = [this] { return memory()[kBackupLibrary].GetRawValue(kind, kLibEditFlag); };
    const int before = isEdited();
    library().UpdateEditFlag(Change::FromConsole);
    if (const int now = isEdited(); now != before)
        api.MAPI_transmitValue(kBackupLibrary, kLibEditFlag, short(kind), unsigned(now));
}

int CLibAccessMapi::liveInstance(const ParamAddress& item) const {
    return item.module == kBackupLibraryTitle ? kind : 0;
}

void CLibAccessMapi::setLive(const ParamAddress& at, int value) {
    api.MAPI_setValue(short(at.module), short(at.parameter), short(at.instance), value, Change::All, 1);
}

// A store takes from the live values what the rows show.
void CLibAccessMapi::bringToLife(const RowValues& items) {
    ClientScope client(memory());
    client->suppressEditFlag = true;
    for (const auto& [at, value] : items) {
        const ParamAddress live = paramAddress(at.module, at.parameter, liveInstance(at));
        setLive(live, value);
        // There it may still be that of another entry. Other values that are unsure are sent anyway.
        if (isTitle({at, value}) && !api.agreement().agreesOn(live))
            api.MAPI_transmitValue(short(live.module), short(live.parameter), short(live.instance),
                                   unsigned(value));
    }
}

// Where the live row is theirs, only what was edited here, and may never have got there, is added to it. But
// a title that was typed since is meant for the next entry.
void CLibAccessMapi::chooseRow(int entry) {
    RowValues row = rowToStore(library().GetEntryRecord(entry));
    if (isTheirs(entry))
        std::erase_if(row, [&](const ParamValue& item) {
            return !api.agreement().isEditedHere({kind, entry}, item.at) &&
                   (!isTitle(item) || titleBelongsToCurrent());
        });
    else if (library().IsEntryUsed(entry) && isLive(entry))
        std::erase_if(row, std::not_fn(isTitle));
    const std::string title = api.agreement().titleThere({kind, entry}).value_or(std::string());
    if (!title.empty() && api.agreement().isOnlyThere({kind, entry}))
        for (auto& [at, value] : row)
            if (at.module == kBackupLibraryTitle)
                value = textWord(title.substr(4 * std::size_t(at.parameter - kTitle1)));
    bringToLife(row);
}

// The patches and head amps that a scene is recalled with are entries of libraries themselves. If they have
// changed since they were stored, they are stored along with the scene, under its title.
void CLibAccessMapi::storeLinked(int patchLibrary, int linkModule) {
    CLibraryBase& patches = *memory().library(patchLibrary);
    const CElement& state = memory()[kBackupLibrary];
    const bool edited = state.GetRawValue(patchLibrary, kLibEditFlag);
    int entry = state.GetRawValue(patchLibrary, kLibLast);
    if (const int free = patches.FindFirstFreeEntry(); edited && free <= patches.GetMaxNumber()) entry = free;

    bool on = true;
    if (edited || !patches.IsEntryUsed(entry)) {
        for (int part = kTitle1; part <= kTitle4; ++part)
            setLive(paramAddress(kBackupLibraryTitle, part, patchLibrary),
                    memory()[kBackupLibraryTitle].GetRawValue(0, part));
        // A patch that couldn't be stored must not come back as another one.
        on = patches.Store(0, 0, entry, Change::All) == Mem::Done;
    } else {
        on = memory()[linkModule].GetRawValue(0, kLinkOn);
    }
    setLive(paramAddress(linkModule, kLinkNo, 0), entry + 1);
    setLive(paramAddress(linkModule, kLinkOn, 0), on);
}

bool CLibAccessMapi::StoreEntry(int entry, int variant) {
    const auto from = destination(variant);
    if (!from) return false;
    // A refused store must not cost an entry of the patch libraries.
    if (library().IsPresetEntry(entry)) return answer(Mem::ReadOnlyPreset);
    if (library().IsProtected(entry)) return answer(Mem::ProtectedEntry);
    // The scene takes the time from the live values. The console is told it along with the command.
    if (kind == kSceneLibrary)
        SceneItems(memory()).SetDateTime(kNoEntry, stored(QDateTime::currentDateTime()), Change::None);
    const bool isOnlyThere = isTheirs(entry) && !library().IsEntryUsed(entry);
    if (isOnlyThere && kind == kSceneLibrary && api.agreement().isInDoubt()) // its mix is still to come
        return answer(api.libraryLink().storeThere(entry, *from) ? Mem::Done : Mem::NotAvailable);
    chooseRow(entry);
    if (kind == kSceneLibrary) {
        storeLinked(kInputPatchLibrary, kSceneInPatchLink);
        storeLinked(kOutputPatchLibrary, kSceneOutPatchLink);
        storeLinked(kHeadAmpLibrary, kSceneHALink);
    }
    // A stored effect takes the title of its entry. If that has none yet, the rack goes on showing its own.
    RowValues name;
    if (kind == kEffectLibrary &&
        QByteArray::fromStdString(*library().GetTitle(kNoEntry)).trimmed().isEmpty())
        for (int part = kTitle1; part <= kTitle4; ++part) {
            const ParamAddress at = paramAddress(kEffect, part, from->channel);
            name.push_back({at, rawValue(memory(), at)});
        }
    if (!shown(library().Store(from->part, from->channel, entry, Change::All))) return false;
    for (const auto& [at, value] : name) setLive(at, value);
    return true;
}

bool CLibAccessMapi::RecallEntry(int entry, int variant) {
    const auto to = destination(variant);
    if (!to) return false;
    QElapsedTimer time;
    time.start();
    recalled = 0; // it may change nothing
    undone = false;
    if (kind == kSceneLibrary && api.agreement().isOnlyThere({kind, entry})) {
        if (library().IsLockedForUser(kRequested, kRecall)) return answer(Mem::UserRefused);
        return answer(api.libraryLink().recallThere(entry, *to) ? Mem::Done : Mem::NotAvailable);
    }
    if (!answer(api.recall(kind, *to, entry, &recalled))) return false;
    qCDebug(times, "*** Elapsed time for Recall operation %d msecs", int(time.elapsed()));
    return true;
}

// The console does the same by a command, while the scene from before would take seconds over a MIDI cable.
bool CLibAccessMapi::StoreUndo(int entry, const QByteArray& before) {
    if (!api.libraryLink().isLastStoreThere(kind, entry)) return false;
    QByteArray kept(library().GetRecordSize(), '\0');
    const bool isKept =
        (library().CanUndo() & CLibraryBase::OfStore) &&
        memory()[kBackupLibrary].GetRawValue(kind, kLibStoreUndoNum) == entry &&
        library().GetUndoData(CLibraryBase::OfStore, std::as_writable_bytes(std::span(kept))) == Mem::Done;
    return isKept && kept == before && shown(library().StoreUndo(Change::All, kRequested));
}

// A recall into a channel or rack is taken back like any other act of the user.
bool CLibAccessMapi::RecallUndo() {
    if (kind == kSceneLibrary) {
        if (!shown(library().RecallUndo(Change::All, true, kRequested))) return false;
        api.mixOvertaken();
        return true;
    }
    if (!CanUndoRecall()) return answer(Mem::NotAvailable);
    undone = api.isNextStep(UndoHistory::Undo, recalled);
    return answer(api.MAPI_performUndoRedo(undone) == S_OK ? Mem::Done : Mem::NotAvailable);
}

bool CLibAccessMapi::CanUndoRecall() const {
    if (kind == kSceneLibrary)
        return (library().CanUndo() & CLibraryBase::OfRecall) && api.agreement().knowsLastRecall();
    return api.isNextStep(UndoHistory::Undo, recalled) ||
           (undone && api.isNextStep(UndoHistory::Redo, recalled));
}

// No entry changes, so the live values stay as they are.
bool CLibAccessMapi::Reorder(int first, const QList<int>& from) {
    std::vector<QByteArray> records;
    for (int place = first; place < first + from.size(); ++place) {
        if (!from.contains(place)) return answer(Mem::OutOfRange);
        if (library().IsPresetEntry(place)) return answer(Mem::ReadOnlyPreset);
        if (library().IsProtected(place)) return answer(Mem::ProtectedEntry);
        const int source = from[place - first];
        records.push_back(library().IsEntryUsed(source) ? ExportData(source) : QByteArray());
    }
    // A current entry that is gone has left its number, under which no other may come.
    const auto called = [&] { return memory()[kBackupLibrary].GetRawValue(kind, kLibLast); };
    const int current = currentEntry() < 0 ? called() : currentEntry();
    memory().marks.moved(Marks::ofEntries(kind), first, {from.data(), std::size_t(from.size())});
    const Marks moved = memory().marks;
    for (int place = first; const QByteArray& record : records) {
        if (!record.isEmpty())
            ImportData(place, record);
        else if (library().IsEntryUsed(place))
            ClearEntry(place);
        memory().marks.stayed(Marks::ofEntries(kind), place, moved);
        ++place;
    }

    const auto follow = [&](short module, short parameter, int instance, int entry) {
        const auto moved = from.indexOf(entry);
        if (moved >= 0)
            api.MAPI_setValue(module, parameter, short(instance), first + int(moved), Change::All,
                              module != kBackupLibrary);
    };
    // The console is told these along with the entry.
    for (const short number : {kLibNow, kLibLast}) follow(kBackupLibrary, number, kind, current);
    memory().marks.callLive(kind, called());
    for (int rack = 0; kind == kEffectLibrary && rack < memory()[kBackupEffectLibrary].instances(); ++rack)
        follow(kBackupEffectLibrary, kEffectLibLast, rack,
               memory()[kBackupEffectLibrary].GetRawValue(rack, kEffectLibLast));
    api.libraryLink().movedEntries().reordered(kind, first, {from.begin(), from.end()});
    return answer(Mem::Done);
}

bool CLibAccessMapi::ClearEntry(int entry) {
    if (library().IsPresetEntry(entry)) return answer(Mem::ReadOnlyPreset);
    return answer(kind == kSceneLibrary ? library().EditClear(entry, true, Change::All)
                                        : library().Clear(entry, Change::All));
}

QByteArray CLibAccessMapi::ExportData(int entry) {
    QByteArray record(library().GetRecordSize(), '\0');
    return answer(library().ExportEntry(entry, std::as_writable_bytes(std::span(record)))) ? record
                                                                                           : QByteArray();
}

bool CLibAccessMapi::ImportData(int entry, const QByteArray& record) {
    return shown(library().LoadEntry(entry, std::as_bytes(std::span(record)), Change::All, true));
}

QByteArray CLibAccessMapi::GetTitle(int entry) {
    const auto title = library().GetTitle(entry);
    return title ? bytesOf(*title) : QByteArray();
}

bool CLibAccessMapi::SetTitle(int entry, const QByteArray& title) {
    return shown(library().SetEntryTitle(entry, textIn(title, kTitleLength), Change::All));
}

bool CLibAccessMapi::SetProtect(int entry, bool on) {
    return shown(library().SetAttribute(entry, on, Change::All));
}

std::optional<int> CLibAccessMapi::field(int entry, const ParamAddress& address) {
    std::int32_t value = 0;
    if (!answer(library().GetEntryParam(entry, address, value))) return {};
    return value;
}

bool CLibAccessMapi::setField(int entry, const ParamAddress& address, int value) {
    return answer(library().SetEntryParam(entry, address, value, Change::All));
}

// ---- The entries of files

bool CLibAccessFile::StoreEntry(int entry, int variant) {
    const auto from = destination(variant);
    if (!from) return false;
    Record present(std::size_t(library().GetRecordSize()));
    if (!answer(library().StoreToRecord(from->part, from->channel, present))) return false;
    const Record before = std::exchange(record, std::move(present));
    for (const auto& [at, value] : rowToStore(before)) setField(entry, at, value);
    if (kind == kSceneLibrary) SetDateTime(entry, QDateTime::currentDateTime());
    return true;
}

bool CLibAccessFile::RecallEntry(int, int variant) {
    if (record.empty()) return answer(Mem::NotAvailable);
    const auto to = destination(variant);
    if (!to) return false;
    if (!answer(library().WriteRecord(to->part, to->channel, Change::All, record, true, kRequested)))
        return false;
    api.MAPI_flushUndoBuffers(); // it can't be taken back
    api.distributeSoon();
    return true;
}

bool CLibAccessFile::ClearEntry(int) {
    record.clear();
    return answer(Mem::Done);
}

QByteArray CLibAccessFile::ExportData(int) {
    return {reinterpret_cast<const char*>(record.data()), qsizetype(record.size())};
}

bool CLibAccessFile::ImportData(int, const QByteArray& data) {
    const auto bytes = std::as_bytes(std::span(data));
    const int recordKind = library().kindOf(bytes);
    if (recordKind < 0) return answer(Mem::NotConvertible);
    if (data.size() != library().GetRecordSize() && data.size() != library().GetKindRecordSize(recordKind))
        return answer(Mem::WrongSize);
    record.assign(bytes.begin(), bytes.end());
    record.resize(std::size_t(library().GetRecordSize()));
    return answer(Mem::Done);
}

QByteArray CLibAccessFile::GetTitle(int) {
    if (record.empty()) return QByteArray(kTitleLength, ' ');
    if (!library().CheckRecordChecksum(record)) {
        answer(Mem::BadChecksum);
        return {};
    }
    return {reinterpret_cast<const char*>(record.data()), kTitleLength};
}

bool CLibAccessFile::SetTitle(int, const QByteArray& title) {
    if (record.empty()) return answer(Mem::NotAvailable);
    const auto text = std::as_bytes(std::span(textIn(title, kTitleLength)));
    std::fill_n(record.begin(), kTitleLength, std::byte{' '});
    std::ranges::copy(text, record.begin());
    library().UpdateRecordChecksum(record);
    return answer(Mem::Done);
}

bool CLibAccessFile::GetProtect(int entry) {
    return !record.empty() && library().CheckRecordChecksum(record) &&
           (field(entry, attribute).value_or(0) & 1);
}

std::optional<int> CLibAccessFile::field(int, const ParamAddress& address) {
    if (record.empty()) return {};
    return library().GetRecordField(address, record);
}

bool CLibAccessFile::setField(int, const ParamAddress& address, int value) {
    if (record.empty()) return answer(Mem::NotAvailable);
    const int result = library().SetRecordParam(record, address, value, Change::None);
    return answer(result == Mem::Unchanged ? Mem::Done : result);
}
