/*
 * Owns the storage areas and the elements, libraries and collections that work on them, sets them
 * up in Init and returns them to their start state in Reset. Elements keep pointers into the
 * areas, so the areas are allocated first and later only overwritten in place. Dependent writes of
 * rules enter through SetValueOf. Events go straight to the callbacks or, while an operation is
 * open, into a waiting list. The context chosen here decides which scene image the current
 * client's elements address.
 */
#include "console/SourceFiles/mem_mixer.h"

#include "console/SourceFiles/libraries/factorypresets.h"

#include <algorithm>

ClientScope::ClientScope(CMixerMemory& memory)
    : record(memory.client())
    , saved(record) {}

std::unique_ptr<CElement> CMemAPIFactory::CreateElement(CMixerMemory& memory, int module) const {
    return std::make_unique<CElement>(memory, module);
}
std::unique_ptr<CLibraryBase> CMemAPIFactory::CreateLibrary(CMixerMemory& memory, int number) const {
    return std::make_unique<CLibraryBase>(memory, number);
}
std::unique_ptr<CCollectionBase> CMemAPIFactory::CreateCollection(CMixerMemory& memory, int number) const {
    return std::make_unique<CCollectionBase>(memory, number);
}

CMixerMemory::CMixerMemory()
    : levelLock(*this)
    , copyPaste(*this)
    , paste(*this)
    , patcherIn(CPatcher::Side::Input)
    , patcherOut(CPatcher::Side::Output) {}

// Anything the members post while they are being destroyed ends at the first test in post.
CMixerMemory::~CMixerMemory() { notificationEnabled = false; }

void CMixerMemory::Init(int clientCount, CElementClientState::CurrentClient currentClient,
                        const CMemAPIFactory& factory) {
    // Has to precede the elements: their constructor takes the address of its area and writes
    // defaults into it.
    for (std::size_t i = 0; i < areas.size(); ++i) areas[i].assign(AreaSizes[i], {});
    // A count of 0 or less still yields one client record.
    state.clients.assign(std::max(1, clientCount), {});
    state.currentClient = currentClient;
    state.liveContext = area(StorageArea::Scene).data();
    SetContext(state.liveContext, true);
    for (int i = 0; i < kModuleCount; ++i) elements.push_back(factory.CreateElement(*this, i));
    // From here on SetValue passes related procedures no kind outside Change::FromConsole,
    // whatever else the change carries.
    state.relatedKindMask = Change::FromConsole;
    for (int i = 0; i < kLibraryCount; ++i) libraries.push_back(factory.CreateLibrary(*this, i));
    for (int i = 0; i < kCollectionCount; ++i) collections.push_back(factory.CreateCollection(*this, i));
    {
        FactoryPresets presets(*this);
        for (const auto& library : libraries) library->BuildPresets(presets);
    }

    CElement& keys = (*this)[kBackupKeySelect];
    if (keys.GetRawValue(0, kKeySelectPreview) == 1)
        keys.SetValueInternal(0, kKeySelectPreview, 0, Change::All, kFromApi);
    SetApplyRules(true, true);
    for (const auto& element : elements) element->MarkAllChanged(0xB);
    runDefaultProcedures2(*this);
    notificationEnabled = true;
    for (ClientRecord& client : state.clients) client.suppressEditFlag = false;
    // With raw access off, GetLimitedValue checks ranges and PutValue can raise the edit flag.
    rawAccess = false;
    for (const auto& library : libraries) library->RebuildEntryMarks();
    patcherIn.SyncFromMemory(*this);
    patcherOut.SyncFromMemory(*this);
}

void CMixerMemory::Reset(bool withLibraries) {
    // Zeroes the bytes without resizing, so the elements' pointers and the live context stay
    // valid.
    for (auto& values : areas) std::ranges::fill(values, std::byte{0});
    for (auto library = libraries.rbegin(); library != libraries.rend(); ++library)
        (*library)->ResetNumberMap();
    if (withLibraries)
        for (const auto& library : libraries) {
            library->ClearUserEntries();
            library->ResetEntryMarks();
        }
    notificationEnabled = false;
    SetApplyRules(false, true);
    // Until this is lowered again, PutValue leaves the edit flag alone and GetLimitedValue returns
    // stored values without a range check.
    rawAccess = true;

    for (const auto& element : elements)
        if (element->area() == StorageArea::Setup || element->area() == StorageArea::Backup)
            element->fillWithDefaults();
    // A scene recall leaves marked values alone, so the marks have to go before the recall that
    // follows.
    for (const auto& element : elements) element->SetAllSafeMarks(false);
    libraries[0]->Recall(0, 0, 0, Change::Recall | Change::Observers);
    for (const int library : {0, 1, 2, 10})
        (*this)[kBackupLibrary].SetValue(library, kLibUndoStatus, 0, Change::All, kFromApi);
    for (const auto& collection : collections)
        collection->DeliverFactoryData(CCollectionBase::AllRecords, Change::None);
    runDefaultProcedures1(*this);
    runDefaultProcedures2(*this);

    rawAccess = false;
    // Rules come back before notification does, so kApplyRulesChanged is not announced for this
    // switch, nor for the one that turned them off.
    SetApplyRules(true, true);
    notificationEnabled = true;
    patcherIn.SyncFromMemory(*this);
    patcherOut.SyncFromMemory(*this);
}

CLibraryBase* CMixerMemory::library(int number) const {
    // The cast covers both ends with one comparison: -1 becomes 4294967295 and fails like any
    // number that is too high.
    return static_cast<unsigned>(number) < libraries.size() ? libraries[number].get() : nullptr;
}

CCollectionBase* CMixerMemory::collection(int number) const {
    return static_cast<unsigned>(number) < collections.size() ? collections[number].get() : nullptr;
}

std::span<std::byte> CMixerMemory::area(StorageArea area) {
    return area == StorageArea::None ? std::span<std::byte>() : areas[static_cast<int>(area)];
}

int CMixerMemory::SetValueOf(int module, int index, int parameter, std::int32_t value, ChangeKinds kinds) {
    CElement* target = element(module);
    if (!target || !target->has(index, parameter)) return Mem::OutOfRange;
    // Mem::Unchanged is nonzero as well, so a value that stays the same gets no mark.
    if (const int result = target->ChangeValue(index, parameter, value, kinds)) return result;
    target->MarkChangedUnchecked(index, parameter, kinds);
    return Mem::Done;
}

bool CMixerMemory::AddCallbackToAll(ChangeKinds mask, MemAPICallback callback) {
    bool added = true;
    // add stands before the && so that each list is tried even after one has refused.
    for (EventList& list : lists) added = list.add(mask, callback) && added;
    return added;
}

void CMixerMemory::post(MemEvent event, ChangeKinds kinds, const std::array<std::int32_t, 6>& payload) {
    if (!notificationEnabled || lists[event].empty()) return;
    const MemEventRecord record{event, this, payload, kinds};
    // While an operation is open, records wait in order. Only neighbouring refusals merge:
    // refused, refused, stored, refused leaves three records.
    if (operations == 0)
        lists[event].post(record);
    else if (event != kChangeRefused || waitingEvents.empty() || waitingEvents.back().event != kChangeRefused)
        waitingEvents.push_back(record); // one refusal stands for all values of a record
}

// Adds the current client's suppressNotify to the tests in post; callers that must be heard
// regardless use post directly.
void CMixerMemory::postChange(MemEvent event, ChangeKinds kinds, const std::array<std::int32_t, 6>& payload) {
    if (!lists[event].empty() && !client().suppressNotify) post(event, kinds, payload);
}

void CMixerMemory::SetApplyRules(bool on, bool allClients) {
    if (allClients)
        for (ClientRecord& each : state.clients) each.applyRules = on;
    client().applyRules = on;
    postChange(kApplyRulesChanged, Change::All, {on});
}

// Only the pointer is kept. The image must stay in place while a client works on it, because
// CElement::storage adds its offsets without a check.
void CMixerMemory::SetContext(std::byte* sceneImage, bool allClients) {
    if (allClients)
        for (ClientRecord& each : state.clients) each.context = sceneImage;
    client().context = sceneImage;
}

int CMixerMemory::SelectEntryContext(int entry) {
    const std::span<std::byte> record = library(0)->GetEntryContext(entry);
    // Elements address the whole scene area, so the record must hold it behind the header: a
    // header of 8 bytes and an area of 100 would need 108. A shorter or empty record leaves the
    // context as it was.
    if (record.size() < kRecordHeaderSize + areas[0].size()) return Mem::OutOfRange;
    // Parameter offsets count from the first scene value, so the context starts behind the header.
    SetContext(record.data() + kRecordHeaderSize);
    return Mem::Done;
}
