#pragma once

#include "console/link/liverecords.h"
#include "console/link/protocol/librarycommands.h"
#include "console/SourceFiles/mem_events.h"
#include "memapi/syncselection.h"
#include "platform/result.h"

class CorvanIMemAPI;
struct TBulkBlockInfo;

// Keeps the libraries of editor and console alike while both run: what the user does with an entry here is
// told to the console, which does the same, and the other way round.
//
// Everything is called under the API lock, on any thread.
class LibraryLink {
public:
    explicit LibraryLink(CorvanIMemAPI& api)
        : api(api) {}

    // The events that handle() wants to hear of.
    static std::span<const MemEvent> events();
    void handle(const MemEventRecord& event);
    // The body of a command of the console; false when it isn't about libraries.
    bool receive(std::span<const std::uint8_t> body);

    // Entries that have come from a file are gathered and then sent, with the user's consent.
    bool hasPending() const { return !pending.isEmpty(); }
    bool isPending(int kind, int entry) const { return isSelected(pending, kind, entry); }
    SharedSyncSelection pendingEntries() const { return std::make_shared<const SyncSelection>(pending); }
    // The user has given them another order.
    void reordered(int kind, int first, const std::vector<int>& from);
    // They have been sent, or aren't to be.
    void forgetPending();

    void linkChanged();

private:
    void markPending(int kind, int entry);
    int placeOf(int kind, int entry) const;
    bool sendPending(int kind, int entry); // whether there was one
    void hearOfRecall(int library, int entry, LiveRecord live);
    void takeBackRecall(int library);
    void sendRecord(int kind, int number); // of live values
    void post(const TBulkBlockInfo& block, int number, std::span<const std::byte> record);
    void sendCommand(std::string_view name, int library, std::initializer_list<int> operands);
    void sendWithTarget(std::string_view name, const MemEventRecord& event);
    void sendEntryValues(const MemEventRecord& event);
    void sendEntryValue(int library, const EntryValue& value);
    void hearAnswer(const TBulkBlockInfo& block, int entry, const char* what, std::optional<Result> result);
    void awaitAnswer(const TBulkBlockInfo& block, int entry, const char* what);
    void tellFailure(const TBulkBlockInfo& block, int entry, const char* what, Result why);

    CorvanIMemAPI& api;
    SyncSelection pending;
    std::map<std::pair<int, int>, int> formerly; // the number that a pending entry has at the console
    int protectedEntry = 0;                      // or released; the last one
    // Whether the console knows of the last store and the last recall of a scene here. Otherwise one side
    // would take back another one than the other.
    bool storeIsShared = false;
    enum class Recall { Unknown, SentAsMix, Shared } lastRecall = Recall::Unknown;
    // By what it was to do, kind and entry: the number of the last command that the console hasn't answered.
    std::map<std::tuple<std::string_view, int, int>, int> awaited;
    int commandsSent = 0;
};
