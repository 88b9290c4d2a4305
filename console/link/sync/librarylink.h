#pragma once

#include "console/link/liverecords.h"
#include "console/link/protocol/librarycommands.h"
#include "console/link/records.h"
#include "console/SourceFiles/mem_events.h"
#include "memapi/syncselection.h"
#include "platform/result.h"

#include <deque>
#include <functional>
#include <map>
#include <set>

class CorvanIMemAPI;
struct TBulkBlockInfo;
struct ValueDifference;

// Keeps the libraries of editor and console alike while both run: what the user does with an entry here is
// told to the console, which does the same. What the console's user does is done here to the entries that
// both have in common; the others stay as they are.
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

    // Whether a command for this number might meet another entry at the console than the one here.
    bool isUnsure(int kind, int entry) const;

    // Entries that have come from a file are gathered and then sent, with the user's consent.
    bool hasPending() const { return !pending.isEmpty(); }
    bool isPending(int kind, int entry) const { return isSelected(pending, kind, entry); }
    SharedSyncSelection pendingEntries() const { return std::make_shared<const SyncSelection>(pending); }
    // It waited until the console's user turned to its number. A transfer may have been ordered by then.
    bool isWithdrawn(int kind, int entry) const { return withdrawn.contains({kind, entry}); }
    // The user has given them another order, and the number of the current one has followed.
    void reordered(int kind, int first, const std::vector<int>& from);
    // One of them is at the console now. If it is the current one, or has taken its old place, the console
    // learns the new number.
    void arrived(int kind, int entry);
    // Whether the numbers of the current entry differ only because it hasn't got to its new place there.
    bool meansTheSame(const ValueDifference& found) const;
    // All entries are replaced, on one side or the other.
    void forgetMoves() { moved.clear(); }
    // They have been sent, or aren't to be.
    void forgetPending();

    // The console hasn't heard of the last store or recall here, and would take back another one.
    void forgetUndo();
    // After a silence: only recalls are also sent to one that doesn't answer.
    void forgetStores();

private:
    void markPending(int kind, int entry);
    void unmarkPending(int kind, int entry);
    int placeOf(int kind, int entry) const;
    bool sendPending(int kind, int entry); // whether there was one
    void hearOfRecall(int library, int entry, LiveRecord live);
    void doubtCurrentEntry(int library);
    void followRecall(int kind, int entry, LiveRecord live);
    // Repeats what the console's user has done to these entries. The act answers whether it has come out as
    // it did there.
    void followEntries(int kind, EntryRange entries, const std::function<bool()>& act);
    // The console doesn't say what an undo has taken back. The act is the same undo here.
    void followUndo(std::optional<EntryRange> taken, int noted, const std::function<bool()>& act);
    void sendCommand(std::string_view name, int library, std::initializer_list<int> operands);
    void sendWithTarget(std::string_view name, const MemEventRecord& event);
    void sendEntryValues(const MemEventRecord& event);
    void sendEntryValue(int library, const EntryValue& value);
    void hearAnswer(const TBulkBlockInfo& block, int entry, const char* what, std::optional<Result> result);
    void awaitAnswer(const TBulkBlockInfo& block, int entry, const char* what);
    void tellFailure(const TBulkBlockInfo& block, int entry, const char* what, Result why);

    CorvanIMemAPI& api;
    SyncSelection pending;
    std::set<std::pair<int, int>> withdrawn;
    // The numbers at the console of entries that were moved here. They wait for their transfer, or it failed.
    std::map<std::pair<int, int>, int> moved;
    int protectedEntry = 0; // or released; the last one
    // The scenes that the console's last store and its last edit of the list were about, if that is known.
    std::optional<EntryRange> lastStore, lastEdit;
    // By what they were to do, kind and entry: the numbers of the commands that the console hasn't answered.
    std::map<std::tuple<std::string_view, int, int>, std::deque<int>> awaited;
    int commandsSent = 0;
};
