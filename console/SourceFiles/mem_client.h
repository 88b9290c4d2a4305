#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <cstddef>
#include <span>
#include <vector>

class CMixerMemory;

// How the current client works on the memory.
struct ClientRecord {
    std::byte* context = nullptr; // the scene image it works on: the live one, or that of a stored entry
    bool libraryAccess = false;   // a library is writing; rules ask for it
    bool applyRules = false;      // request filters and related procedures run
    bool suppressNotify = false;  // no events, and no check of the user level ...
    bool forcePatchCheck = false; // ... unless this is set
    bool suppressEditFlag = true; // a stored change does not raise the scene's edited flag
    bool internalChange = false;  // a change through SetValueInternal is under way, so that it gets marked
};

// The state that all elements of one memory share.
struct CElementClientState {
    using CurrentClient = std::uint8_t (*)();

    std::vector<ClientRecord> clients = std::vector<ClientRecord>(1);
    CurrentClient currentClient = nullptr;
    std::byte* liveContext = nullptr;
    ChangeKinds relatedKindMask = 0xFFFFFFFF; // limits the kinds that related procedures receive

    ClientRecord& client() {
        const std::size_t number = currentClient ? currentClient() : 0;
        return clients[number < clients.size() ? number : 0];
    }
};

// Restores the current client's flags and context on every way out:
//     ClientScope client(memory);
//     client->applyRules = false;
class ClientScope {
public:
    explicit ClientScope(CMixerMemory& memory);
    ~ClientScope() { record = saved; }
    ClientScope(const ClientScope&) = delete;
    ClientScope& operator=(const ClientScope&) = delete;

    ClientRecord* operator->() { return &record; }

private:
    ClientRecord& record;
    const ClientRecord saved;
};
