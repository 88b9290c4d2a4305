#pragma once

#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/mem_client.h"
#include "console/SourceFiles/mem_element.h"
#include "console/SourceFiles/mem_events.h"
#include "console/SourceFiles/recall/globalpaste.h"
#include "console/SourceFiles/rules/channelcopypaste.h"
#include "console/SourceFiles/rules/patcher.h"
#include "console/SourceFiles/rules/userlevellock.h"
#include "memapi/marks.h"

#include <array>
#include <memory>
#include <vector>

// Makes the parts of a memory.
class CMemAPIFactory {
public:
    virtual ~CMemAPIFactory() = default;
    virtual std::unique_ptr<CElement> CreateElement(CMixerMemory& memory, int module) const;
    virtual std::unique_ptr<CLibraryBase> CreateLibrary(CMixerMemory& memory, int number) const;
    virtual std::unique_ptr<CCollectionBase> CreateCollection(CMixerMemory& memory, int number) const;
};

// The console's whole parameter memory as the editor holds it. It takes no lock: everything that reaches it
// runs under the API lock, and callbacks run inside the operation that posts their event.
//
// Construct, Init once, Reset, use.
class CMixerMemory {
public:
    CMixerMemory();
    virtual ~CMixerMemory();
    CMixerMemory(const CMixerMemory&) = delete;
    CMixerMemory& operator=(const CMixerMemory&) = delete;

    virtual void Init(int clientCount = 1, CElementClientState::CurrentClient currentClient = nullptr,
                      const CMemAPIFactory& factory = {});
    // Brings every value to its state after power-up; with libraries, also empties them. Posts no events.
    virtual void Reset(bool withLibraries);

    // The element of a module; any other number returns the reserved module, which nobody reads.
    CElement& operator[](int module) {
        return *elements[static_cast<unsigned>(module) < kModuleCount ? module : kReservedModule];
    }
    const CElement& operator[](int module) const { return const_cast<CMixerMemory&>(*this)[module]; }
    // The element of a number from outside, null when there is none.
    CElement* element(int module) {
        return static_cast<unsigned>(module) < kModuleCount ? elements[module].get() : nullptr;
    }
    // Null for a number out of range.
    CLibraryBase* library(int number) const;
    CCollectionBase* collection(int number) const;

    CElementClientState& clients() { return state; }
    ClientRecord& client() { return state.client(); }
    CUserLevelLock& userLevelLock() { return levelLock; }
    CChannelCopyPaste& channelCopyPaste() { return copyPaste; }
    CPatcher& inputPatcher() { return patcherIn; }
    CPatcher& outputPatcher() { return patcherOut; }

    Marks marks;

    // Whether somebody is known to work at it, with the rights that he has.
    virtual bool hasUser() const { return true; }

    // While set, reads skip range checks, stores raise no edited flag and the user level is not asked.
    bool rawAccess = true;
    // Set while a cue settles the others, so that selecting its channel doesn't start that again.
    bool cueUpdateInProgress = false;
    // While set, every live value that is stored leaves the one before it here.
    std::vector<ParamValue>* overwritten = nullptr;

    // How a rule writes a dependent value: as it is, without rules of its own, but marked with the kinds.
    // Mem::Unchanged when it was stored already.
    int SetValueOf(int module, int index, int parameter, std::int32_t value, ChangeKinds kinds);

    // -- events --
    bool notificationEnabled = false;
    EventList& events(int event) { return lists[event]; }
    // Tells the callbacks, unless notification is off. During a MemoryOperation the event waits for its end.
    void post(MemEvent event, ChangeKinds kinds, const std::array<std::int32_t, 6>& payload = {});
    // Posts an event of a single change: silent also while the current client suppresses those.
    void postChange(MemEvent event, ChangeKinds kinds, const std::array<std::int32_t, 6>& payload = {});

    // -- client state --
    void SetApplyRules(bool on, bool allClients = false);
    void SetContext(std::byte* sceneImage, bool allClients = false);
    // Lets the current client work on a stored scene instead of the live one.
    int SelectEntryContext(int entry);
    bool contextIsLive() { return client().context == state.liveContext; }

    // -- changed addresses --
    // Hands over every address that was marked for the observers or the console since the last call and still
    // is, each once, in the order of the changes.
    void takeChanged(std::vector<ParamAddress>& addresses);

    // The live values of an area, as they are stored.
    std::span<std::byte> area(StorageArea area);

    // -- an interface for others: nothing in this program calls these --
    CGlobalPaste& globalPaste() { return paste; }
    bool AddCallbackToAll(ChangeKinds mask, MemAPICallback callback);

private:
    friend class CElement;
    friend class MemoryOperation;
    static constexpr int kReservedModule = 294;

    CElementClientState state;
    std::array<std::vector<std::byte>, 3> areas;
    std::vector<std::unique_ptr<CElement>> elements;
    std::vector<std::unique_ptr<CLibraryBase>> libraries;
    std::vector<std::unique_ptr<CCollectionBase>> collections;
    std::array<EventList, kEventCount> lists;
    std::vector<ParamAddress> changed;
    int ruleDepth = 0;
    int operations = 0; // under way, one within the other
    std::vector<MemEventRecord> waitingEvents;
    CUserLevelLock levelLock;
    CChannelCopyPaste copyPaste;
    CGlobalPaste paste;
    CPatcher patcherIn, patcherOut;
};
