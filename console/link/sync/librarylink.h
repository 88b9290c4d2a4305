#pragma once

#include "console/link/liverecords.h"
#include "console/link/protocol/commands.h"
#include "console/link/records.h"
#include "console/link/sync/movedentries.h"
#include "console/link/sync/sharedmix.h"
#include "console/link/sync/standing.h"
#include "console/SourceFiles/mem_events.h"
#include "memapi/syncselection.h"
#include "platform/result.h"

#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

class CorvanIMemAPI;
struct TBulkBlockInfo;

// Keeps the libraries of editor and console alike while both run: what the user does with an entry here is
// told to the console, which does the same. What the console's user does is done here to the entries that
// both have in common.
//
// Commands cross on their way, and some get lost; none is sent twice. Whatever may differ since is compared.
// An entry that does stays as it is on both sides and is named to the user, until he stores or clears it here
// or it goes with a transfer.
//
// - Two stores of one entry cross: each side stores again what the other has stored, but from the mix that it
//   holds itself, and the entry from before is gone on both. Each ends with its own levels and its own title.
//   Where these aren't equal, the entry is one that differs. A later store at the console is repeated here,
//   and both have it.
// - An entry differs: what the console's user does to it isn't done here, and edits of its row stay here
//   until a store takes them along. Who stores, clears or recalls it here is asked first. A recall, on either
//   side, brings the values that the console has recalled. If the console's user cuts or inserts a scene, one
//   that differs keeps its place here, and so do all that would have to move through that.
// - The console's user moves scenes while a command from here is on its way: it meets the scene that has that
//   number by then, and the status line names it. One that was recalled so sounds here, too. One that was
//   stored over or cleared so stays here as it was, and differs.
// - A recall gets lost, or the console has no such scene: the console's mix counts. If the recall was made
//   here, the mix is fetched at once and the status line says so for a minute; if there, the comparison finds
//   it. In an outage, a recall made here parts the two.
// - The cable is pulled amid a reorder: once nothing was heard for ten seconds, the two part. The new
//   order is only here, and the console may lack a scene until a transfer sends it.
// - After an outage, the list's UNDO still takes back a store made here: it sends the console the entry from
//   before. (The last recall can't be taken back after that.) If the console's user takes back a store, the
//   editor can't tell of which scene: all are compared, and that one differs.
//
// Everything is called under the API lock, on any thread.
class LibraryLink {
public:
    explicit LibraryLink(CorvanIMemAPI& api)
        : api(api)
        , moved(api) {}

    // The events that handle() wants to hear of.
    static std::vector<MemEvent> events();
    void handle(const MemEventRecord& event);
    // The body of a command of the console; false when it isn't about libraries.
    bool receive(std::span<const std::uint8_t> body);

    // Whether a command for this number might meet another entry at the console than the one here. One
    // that is pending goes ahead of it.
    bool isUnsure(int kind, int entry) const;
    // Whether the console's user may have changed the entry unheard, as something from there was lost.
    bool mayBeNewThere(int kind, int entry) const;

    // Entries that have come from a file are gathered and then sent, with the user's consent.
    bool hasPending() const { return !pending.isEmpty(); }
    bool isPending(int kind, int entry) const { return isSelected(pending, kind, entry); }
    SharedSyncSelection pendingEntries() const { return std::make_shared<const SyncSelection>(pending); }
    // The console has this entry now.
    void arrived(int kind, int entry);
    // Pending entries aren't to be sent any more.
    void forgetPending();

    // The console's user has changed what it would replace. A transfer that was ordered before leaves it out,
    // and whoever has ordered that is told.
    void withdraw(int kind, int entry) { withdrawn.insert(RecordNumber{kind, entry}); }
    bool isWithdrawn(int kind, int entry) const { return withdrawn.contains(RecordNumber{kind, entry}); }
    void tellWithdrawn();
    // The console has told a part of the title that its next store takes. Here that may count as an answer
    // which has yet to be judged.
    void titleTold(const ParamAddress& part, std::int32_t theirs);
    // The title of the scene that sounds at the console has come. It is awaited after a recall of one that
    // wasn't compared since something got lost.
    bool awaitsCurrentTitle() const { return recallSent && recallSent->unseen; }
    void currentTitleCame();
    void recallIsDone(); // at the console; what that told before may be outdated
    // This user recalls a scene that only the console has.
    bool recallThere(int scene, LiveRecord live);
    // This user stores into a scene that only the console has. It keeps its title, comment and FOCUS, and
    // comes as if the console's user had stored it.
    bool storeThere(int scene, LiveRecord live);
    // Both sides have the same mix, but for faders that travel.
    void mixIsProven();
    // Entries that the user has moved are pending, too.
    MovedEntries& movedEntries() { return moved; }

    // Whether the console has done this store, and none since. It can take that back by itself then.
    bool isLastStoreThere(int kind, int entry) const;
    void mayHaveMissedStores() { lastStore.reset(); }
    // Neither side repeats the other's undo any more. The console hasn't heard of the last store or recall
    // here, and would take back another one.
    void forgetUndo();
    // Forgets the stores, after an outage. The last recall may be the last one there, too, unless it got
    // lost.
    void forgetStores();

private:
    // Acts in the memory. Each is told to the console, unless the console's user has done it.
    struct Act;
    static const Act acts[];
    void stored(const MemEventRecord& event);
    void recalled(const MemEventRecord& event);
    void loaded(const MemEventRecord& event);
    void cleared(const MemEventRecord& event);
    void copied(const MemEventRecord& event);
    void rearranged(const MemEventRecord& event); // by the console's user
    void storeKeptOrUndone(const MemEventRecord& event);
    void valueWritten(const MemEventRecord& event);
    void rowEdited(const MemEventRecord& event);
    void liveValuesWritten(const MemEventRecord& event);

    // The console's commands, in followedcommands.cpp. What the console has changed by itself is fetched.
    struct Heard;
    struct Command;
    static const Command commands[];
    // The console's user has replaced live values, by a recall or by taking one back. No step of this user,
    // no UNDO and no file is about these any more. False if a recall from here comes after that there.
    bool recalledThere(int kind);
    void followStore(const Heard& h);
    void followRecall(const Heard& h);
    void noteRecallThere(const Heard& h);
    void followClear(const Heard& h);
    void followValue(const Heard& h);
    void followStoreUndo(const Heard& h);
    void followRecallUndo(const Heard& h);
    void followCopy(const Heard& h);
    void followPaste(const Heard& h);
    void followCut(const Heard& h);
    void followInsert(const Heard& h);
    void followMove(const Heard& h);
    void followEditUndo(const Heard& h);
    void fetchValues(const Heard& h);
    void fetchRecord(const Heard& h);
    void fetchRecalled(const Heard& h);
    void noteCopy(int scene);
    void hearOfRecall(int library, int entry, LiveRecord live, bool isDoneHere = true);
    void doubtCurrentEntry(int library);
    // Ahead of the mix, with which it may come late. A store goes on from the row.
    void askForCurrentTitle();
    void askForCurrentRow();
    bool rowIsAsked = false; // for a RECALL that the console has yet to do
    // Repeats what the console's user has done to these entries. `act` does the same here, and returns a code
    // of the memory.
    void followEntries(int kind, EntryRange entries, const std::function<int()>& act,
                       EntryNews repeated = EntryNews::Repeated, EntryNews withstood = EntryNews::Withstood);
    void followEdit(EntryRange scenes, const std::function<int()>& act);
    std::optional<QString> titleAt(const RecordNumber& entry) const; // none where it is empty
    // Names the entry that stood there `before`, if it is gone from both sides. What stands there `now` may
    // still have to come.
    void tellGone(const RecordNumber& entry, std::span<const std::byte> was,
                  const std::optional<QString>& now, const Marks& before, bool wasCurrent);
    // The console doesn't say what an undo has taken back.
    void followUndo(std::optional<EntryRange> taken, int noted, const std::function<int()>& act,
                    EntryNews repeated = EntryNews::Repeated);

    // The live values that an entry is stored from or recalled to.
    static RecordNumber recordOf(int library, LiveRecord live);
    void keepNotesHere(int library);
    void showChanged(int library, int entry);
    // The user here changes an entry, and the console is about to be told.
    void changing(int library, int entry, EntryNews news);
    void sendAhead(int library, int entry);
    bool sendPending(int kind, int entry); // whether there was one
    void markPending(int kind, int entry);
    void unmarkPending(int kind, int entry);
    bool sendCommand(std::string_view name, int library, std::initializer_list<int> operands);
    bool sendStore(int library, int entry, LiveRecord live);
    void sendClear(int library, int entry);
    void sendEntryValues(const MemEventRecord& event);
    void sendEntryValue(int library, const EntryValue& value);

    // Whether the message was an answer.
    bool receiveAnswer(std::string_view name, const TBulkBlockInfo& block, int entry,
                       std::span<const std::uint8_t> body);
    enum class Order { Store, Clear, Protect }; // commands that the console answers
    struct AnswerKind;
    static const AnswerKind answerKinds[];
    void awaitAnswer(const TBulkBlockInfo& block, int entry, Order order);
    struct Awaited;
    void giveUpInTime(const Awaited& command);
    void tellFailure(const Awaited& command, Result why);
    void tellMetAnother(const Awaited& command);

    CorvanIMemAPI& api;
    MovedEntries moved;
    SyncSelection pending;
    std::set<SharedItem> withdrawn;
    // The scenes that the console's last store and its last edit of the list were about, if that is known.
    std::optional<EntryRange> lastStore, lastEdit;
    struct Told {
        std::int32_t theirs, here; // by then
    };
    std::map<ParamAddress, Told> titlesTold;
    unsigned storeTakenBack = 0; // after so many touches, by the user here
    bool copyIsKnown = false;    // the scene that the console's user has copied or cut last was common
    // The commands that the console hasn't answered, in their order.
    struct Awaited {
        const TBulkBlockInfo* block;
        int entry;
        Order order;
        int number = 0;
        Marks::Mark entryMark = 0;
        bool ofRecall = false;      // of which the console hasn't told yet: a store of what sounds there
        bool meetsAnother = false;  // the console's user has moved scenes before it got there
        bool mayBeAnswered = false; // by what was taken for the answer to the same one before
    };
    // Whether a store or a clear of the entry that stands here is under way.
    bool isOnItsWayTo(int kind, int entry) const;
    // The console doesn't answer a recall, but says afterwards what the scene is called that sounds.
    struct RecallSent {
        int scene;
        LiveRecord live;
        std::string title;
        bool unseen = false;  // since something got lost, but taken for the one here
        bool crossed = false; // the console's user was moving scenes meanwhile
    };
    std::optional<RecallSent> recallSent;
    std::deque<Awaited> awaited;
    int commandsSent = 0;
    // Answered stores of what a recall had just made to sound. They are confirmed with the mix, but not up to
    // the command after which that was found to be another one, or was recalled anew.
    std::vector<Awaited> storedOfRecall;
    int lastOfAnotherMix = 0;
};
