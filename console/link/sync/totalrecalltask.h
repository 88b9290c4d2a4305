#pragma once

#include "console/link/sync/progress.h"
#include "console/link/sync/recordtransfer.h"
#include "console/link/sync/sharedmix.h"
#include "console/SourceFiles/memorytypes.h"
#include "memapi/syncselection.h"

#include <map>
#include <thread>

class CorvanIMemAPI;

// One synchronisation, on a thread of its own: first the console's state, then single parameters, then the
// blocks of live values, then the entries of the libraries, at last the parameters that refer to those.
//
// What has been transferred before a failure stays.
class TTotalRecallTask {
public:
    struct Order {
        const SyncSelection* selection = nullptr; // null for everything; lives as long as the task
        bool upload = false;
        bool withLibraries = true;
        bool withHouse = false; // what belongs to the console's house goes there, too
        IMPClientProgressHandler* handler = nullptr;
        IUnknown* host = nullptr; // passed on to the handler
    };

    // `ended` is called on the task's thread, last of all.
    TTotalRecallTask(CorvanIMemAPI& api, const Order& order, std::function<void()> ended);
    ~TTotalRecallTask(); // stops it and waits; not under the API lock

    // Ends it soon with this result, unless it has ended by then.
    void cancel(Result why);
    // Waits for its end, at most for this time. False when it runs on.
    bool wait(std::chrono::milliseconds atMost = std::chrono::hours(24));
    bool hasEnded() const { return ended; }
    bool wasCancelled() const; // by somebody who needn't be told
    bool wasRefused() const;   // for what the console is, before anything was moved

    // The error that ended the synchronisation; 0 for success. Final once it has ended, like softError().
    Result error() const { return result; }
    // The last failure of a block that didn't end it.
    Result softError() const { return blockError; }
    // Nothing more is told of the progress after this.
    void closeProgress() { progress.close(); }

private:
    void run();
    void transfer();
    bool good() const { return result == S_OK && !stopped(); }
    bool stopped() const { return stopSource.stop_requested(); }
    int countBytes() const;
    // The share of a record in the progress. How large those of the console are, nobody knows yet.
    int shareOf(const TBulkBlockInfo& row, int index) const;
    void note(Result answer); // a failure ends it

    // The steps of a synchronisation. Each keeps the first failure in `result`.
    void readConsoleState();
    void switchCodecOff();
    void requestParameters(const QString& text, std::span<const ParamAddress> list);
    void sendParameters(const QString& text, std::span<const ParamAddress> list);
    void makeSureOf(const QString& text, std::span<const ParamAddress> list);
    void transferLiveBlocks(bool onlyOvertaken = false);
    void takeOverWhatStayed();
    void transferLibraries();

    // Asks for the values in turn, until one isn't answered. Returns the last answer.
    Result askFor(const QString& text, std::span<const ParamAddress> list, std::chrono::milliseconds timeout);
    bool takesPart(const TBulkBlockInfo& row, bool entries) const;
    bool isWanted(int kind, int index) const;
    bool isOvertaken(const RecordNumber& record) const;
    bool isHeldHere(const TBulkBlockInfo& row) const;
    bool holdsWhatStays(const TBulkBlockInfo& row) const;
    void leaveStageBoxes(const CCollectionBase& owner, std::span<const std::byte> theirs);
    Result seeWhatStays(int kind, std::span<const std::byte> record);
    std::vector<ParamValue> takeOvertaken();
    Result sendLive(const TBulkBlockInfo& row, int number, int index);
    Result sendParameter(const ParamAddress& address);
    Result requestParameter(const ParamAddress& address, std::chrono::milliseconds timeout);
    Result receiveBlock(const TBulkBlockInfo& row, int number, int index);
    Result receiveAhead(const TBulkBlockInfo& row, int number, int index);
    bool keepAhead(const RecordNumber& record);
    Result keep(const RecordNumber& where, std::span<const std::byte> record, unsigned before);
    std::vector<std::byte> readRecord(int kind, int index) const;
    void leaveOut(const RecordNumber& entry, bool used);
    Result receiveEntry(const TBulkBlockInfo& row, int entry, bool used);
    Result checkConsole();
    // E_ABORT: what stands there has to stay
    Result checkEntryThere(const TBulkBlockInfo& row, int number, std::span<const std::byte> ours,
                           bool isChanged);
    Result sendEntry(const TBulkBlockInfo& row, int entry, bool used);

    CorvanIMemAPI& api;
    const Order order;
    const std::function<void()> tellEnd;
    std::vector<ParamAddress> staying; // at the console, as it is there
    std::vector<ParamValue> stayed;    // there, of which the session is to learn, unless changed since it
    unsigned began = 0;                // after so many touches
    SyncProgress progress;
    bool plainAnswers = false;
    // What says nothing without the mix, but comes before it, as somebody may stop the transfer between them:
    // which stage boxes the console's gains are for, the numbers of its current entries, and the title of the
    // scene. Or, when the mix is sent, the guest's rights, which stay there.
    struct Ahead {
        std::vector<std::byte> record;
        unsigned before; // the newest touch
    };
    std::map<RecordNumber, Ahead> ahead;
    std::vector<ParamValue> title;
    std::atomic<Result> result = S_OK;
    std::atomic<Result> blockError = S_OK;
    std::atomic<bool> ended = false;
    std::mutex endMutex;
    std::condition_variable end;
    std::stop_source stopSource;
    RecordTransfer records;
    std::thread thread; // last, as it uses all the others
};
