#pragma once

#include "console/link/records.h"
#include "console/link/sync/ledger.h"
#include "console/link/sync/recordtransfer.h"

#include <span>
#include <vector>

class Agreement;
class CorvanIMemAPI;

// Decides what becomes of a difference: the console's answers are held against what is here, and by the rules
// in standing.h the console's is taken, the difference is named, or the two part. Nothing is written to the
// console.
//
// Under the API lock. Each answer comes with the touches before its question.
class Judge {
public:
    Judge(CorvanIMemAPI& api, Agreement& agreement, Ledger& ledger)
        : api(api)
        , agreement(agreement)
        , ledger(ledger) {}

    void judgeValue(const ParamAddress& address, int theirs, unsigned asked);
    void judgeRecord(const RecordNumber& record, std::span<const std::byte> theirs, unsigned asked);
    void judgeUsage(int kind, const UsedEntries& theirs, unsigned asked);
    // As it is: the console has applied its rules already.
    void take(const SharedItem& item, std::span<const ValueDifference> differences);
    // What the console has made of a recall.
    void recallAnswered(const RecordNumber& live, std::vector<ValueDifference> differences, unsigned asked);

private:
    using Clock = std::chrono::steady_clock;
    using Hand = Ledger::Hand;

    void judgeLive(const SharedItem& item, std::vector<ValueDifference> differences, unsigned asked);
    bool keepApart(const SharedItem& item, std::vector<ValueDifference>& differences);
    void judgeEntry(const RecordNumber& entry, std::span<const std::byte> theirs, unsigned asked);
    void hearCurrentTitle();
    void proveSilentCues(int activeThere, unsigned asked);
    EntryDifference differenceOf(const RecordNumber& entry, std::span<const std::byte> theirs) const;
    bool mayFollow(const ParamAddress& at, const ParamAddress& cause) const;
    bool isLostThere(const SharedItem& item, const ValueDifference& each) const;
    std::optional<RecordNumber> sceneOfBoth() const;
    void missScene(const RecordNumber& scene);
    void meetStranger();
    void write(const SharedItem& item, std::span<const ValueDifference> differences);
    void tellTakenBack(const ValueDifference& lost, const std::optional<Ledger::Wish>& wish);
    void tellReplaced(const ParamAddress& address, int wanted);

    CorvanIMemAPI& api;
    Agreement& agreement;
    Ledger& ledger;
};
