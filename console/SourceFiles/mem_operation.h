#pragma once

#include "console/SourceFiles/mem_client.h"

#include <array>
#include <vector>

// A change of many values that comes about as a whole or not at all: unless it is committed, every value and
// the current client's flags are again what they were.
//     MemoryOperation operation(memory);
//     operation->suppressNotify = true; // the client, as in a ClientScope
//     ...
//     operation.commit();
// Events that are posted meanwhile are told once the outermost operation has committed, with all state
// settled. Operations may hold others.
class MemoryOperation {
public:
    explicit MemoryOperation(CMixerMemory& memory);
    ~MemoryOperation();
    MemoryOperation(const MemoryOperation&) = delete;
    MemoryOperation& operator=(const MemoryOperation&) = delete;

    ClientRecord* operator->() { return &client; }
    void commit();

private:
    void leave();

    CMixerMemory& memory;
    ClientRecord& client;
    const ClientRecord savedClient;
    const bool cueUpdateInProgress;
    const int ruleDepth;
    const std::size_t eventsBefore;
    std::vector<std::byte> values; // of all areas, one after the other
    bool open = true;
};
