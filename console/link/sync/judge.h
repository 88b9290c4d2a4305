#pragma once

#include "console/link/records.h"
#include "console/link/sync/ledger.h"
#include "console/link/sync/recordtransfer.h"
#include "console/link/sync/rulings.h"

#include <span>
#include <vector>

class Agreement;
class CorvanIMemAPI;

// Decides what becomes of a difference: the console's answers are held against what is here. Nothing is
// written to the console.
//
// Of live values:
// 1. If any of them has changed since the question, they are asked for again.
// 2. Some differences are left out: those that prove nothing, such as a fader on its way; those that tell who
//    is there, and the two part if it is another console; and values that can't stand here.
// 3. If nothing else differs, the two are proven equal, or what can't stand here is named.
// 4. The rules in rulings.h say what follows from the rest: something is asked first, the console's values
//    are taken, they are named, or the two part.
//
// Of an entry: it is equal, or these rules say whether the console's is taken or named.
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
    void judgeAhead();  // what has come ahead of the mix, if that is all
    void doubtAhead() { // it only tells whose mix it is
        for (auto& [record, answer] : ahead) answer.asked = 0;
    }
    void tellGone(bool isLast = false); // what was here; at last, also if others were still to come
    void forgetFormerEntries() { formerEntries.clear(); }
    // Stores the console's values as they are: it has applied its rules already.
    void take(const SharedItem& item, std::span<const ValueDifference> differences);
    // Takes the console's answers about a recall.
    void recallAnswered(const RecordNumber& live, std::vector<ValueDifference> differences, unsigned asked);

private:
    using Clock = std::chrono::steady_clock;
    using Hand = Ledger::Hand;

    void hearAhead(const RecordNumber& record, std::vector<ValueDifference> differences, unsigned asked);
    void hearCurrentTitle();
    void proveSilentCues(int activeThere, unsigned asked);

    // ---- Live values

    void judgeLive(const SharedItem& item, std::vector<ValueDifference> differences, unsigned asked);
    bool isOutOfDate(const SharedItem& item, std::span<const ValueDifference> differences,
                     unsigned asked) const;
    bool provesNothing(const ValueDifference& each, unsigned asked) const;
    void learnWhoItIs(std::vector<ValueDifference>& differences);
    bool leaveDifferent(const SharedItem& item, std::vector<ValueDifference>& differences);
    void proveLive(const SharedItem& item, unsigned asked);
    // `times`: how often in a row the same difference was found.
    LiveDifference whatIsKnownOf(const SharedItem& item, std::span<const ValueDifference> differences,
                                 int times);
    bool isExpected(const SharedItem& item, std::span<const ValueDifference> differences) const;
    SharedItem touchedWith(const SharedItem& item, const ValueDifference& each) const;
    bool isLostThere(const SharedItem& item, const ValueDifference& each) const;

    // ---- Taking the console's

    struct Lost {
        ValueDifference change;
        std::optional<Ledger::Wish> wish;
    };
    void takeLive(const SharedItem& item, std::span<const ValueDifference> differences,
                  const LiveDifference& found);
    void askWhatSounds();
    std::vector<Lost> lostHere(const SharedItem& item, std::span<const ValueDifference> differences) const;
    void missedRecall(Console from);
    void write(const SharedItem& item, std::span<const ValueDifference> differences);
    void tellTakenBack(const Lost& change);
    void tellReplaced(const ParamAddress& address, int wanted);

    // ---- Whether it is the same console

    void askForScene();
    void meetScene(const RecordNumber& scene, std::span<const std::byte> theirs);
    int firstScene() const;
    bool isFirstScene(std::span<const std::byte> entry) const;
    std::optional<RecordNumber> sceneOfBoth() const;
    void missScene(const RecordNumber& scene, std::span<const std::byte> theirs);
    void meetStranger();

    // ---- Entries

    bool isHeldHere(int kind, std::span<const std::byte> entry) const;
    bool isCorrected(const RecordNumber& scene, std::span<const std::byte> theirs) const;
    bool isSameWork(const RecordNumber& scene, std::span<const std::byte> theirs) const;
    bool hasOwnTitle(const RecordNumber& scene) const;
    void judgeEntry(const RecordNumber& entry, std::span<const std::byte> theirs, unsigned asked);
    EntryDifference differenceOf(const RecordNumber& entry, std::span<const std::byte> theirs) const;
    bool mayFollow(const ParamAddress& at, const ParamAddress& cause) const;

    CorvanIMemAPI& api;
    Agreement& agreement;
    Ledger& ledger;
    struct Answer {
        std::vector<ValueDifference> differences;
        unsigned asked;
    };
    std::map<RecordNumber, Answer> ahead;
    std::map<RecordNumber, std::vector<std::byte>> formerEntries; // whose place the console's have taken
    bool toldAnotherScene = false;                                // by the console, as its number or title
    bool isEmptyThere = false;                                    // the mix that has come last
};
