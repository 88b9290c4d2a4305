#pragma once

#include "console/link/protocol/librarycommands.h"
#include "console/link/sync/commandqueue.h"
#include "console/SourceFiles/mem_events.h"
#include "memapi/syncselection.h"

class CorvanIMemAPI;
struct TBulkBlockInfo;

// Keeps the libraries of editor and console alike while both run: what the user does with an entry here is
// told to the console, which does the same, and the other way round.
//
// Everything is called under the API lock, on any thread.
class LibraryLink {
public:
    explicit LibraryLink(CorvanIMemAPI& api);

    // The events that handle() wants to hear of.
    static std::span<const MemEvent> events();
    void handle(const MemEventRecord& event);
    // The body of a command of the console; false when it isn't about libraries.
    bool receive(std::span<const std::uint8_t> body);

    // Entries that one side has changed as a whole are gathered and then fetched or sent, with the user's
    // consent.
    enum Direction { FromConsole = 0, ToConsole = 1 };
    void markPending(int kind, int entry, Direction direction);
    bool hasPending(Direction direction) const { return !pending[direction].isEmpty(); }
    SharedSyncSelection takePending(Direction direction);

private:
    bool isPending(int kind, int entry, Direction direction) const;
    void dropPending(int kind, int entry, Direction direction);
    bool sendPending(int kind, int entry); // whether there was one
    void sendStored(const MemEventRecord& event);
    void sendRecalled(const MemEventRecord& event);
    void sendCleared(const MemEventRecord& event);
    void sendEntryValues(const MemEventRecord& event);
    void sendEntryValue(const EntryValue& value, const TBulkBlockInfo& block);
    void send(const SysExMessage& message);
    void sendAndWait(CommandQueue::Command command);

    CorvanIMemAPI& api;
    CommandQueue commands;
    std::array<SyncSelection, 2> pending;
};
