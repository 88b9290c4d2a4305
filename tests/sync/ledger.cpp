#include "console/link/sync/ledger.h"

#include <gtest/gtest.h>

#include <set>
#include <vector>

using namespace std::chrono_literals;
using Hand = Ledger::Hand;

namespace {

constexpr ParamAddress fader{kInputFader, kFader, 3}, other{kInputFader, kFader, 4};
constexpr RecordNumber scene{0, 0x200}, entry{0, 5};

// All is proven, and it is long ago that anybody did anything.
struct Proven : testing::Test {
    Proven() {
        now += 1h;
        for (const SharedPart& part : sharedMix()) ledger.proven(part.item, ledger.newestTouch(), now);
        ledger.provenEntry(entry, ledger.newestTouch(), 20'000, now);
        EXPECT_TRUE(ledger.allIsProven());
        now += 1h;
    }
    SharedItem compareNext(Ledger::Duration took = 1ms, int sounding = 0) {
        const Ledger::Next next = ledger.next(now, false, {}, sounding);
        now = std::max(now, next.due) + duration_cast<Ledger::Time::duration>(took);
        ledger.proven(next.item, ledger.newestTouch(), now);
        ledger.answered(next.item);
        ledger.compared(next, took, now);
        return next.item;
    }

    LinkTimes times;
    Ledger ledger{times};
    Ledger::Time now{};
};

} // namespace

TEST_F(Proven, ComparesAllAgainForATenthOfTheTime) {
    std::set<SharedItem> seen;
    const auto start = now;
    Ledger::Duration took{0};
    for (std::size_t i = 0; i < 4 * sharedMix().size(); ++i, took += 10ms) seen.insert(compareNext(10ms));
    EXPECT_EQ(seen.size(), sharedMix().size() + 1); // and the entry
    const Ledger::Duration all = now - start;
    EXPECT_NEAR(took / all, 0.1, 0.02);
}

TEST_F(Proven, AsksFirstForWhatWasTouched) {
    ledger.touch(kHeardCues, Hand::Nobody, now); // it may have followed
    ledger.touch(other, Hand::There, now);
    now += 1s;
    ledger.touch(fader, Hand::Here, now);
    ledger.touch(entry, Hand::Here, now);
    EXPECT_EQ(compareNext(), SharedItem(other));
    const Ledger::Next next = ledger.next(now);
    EXPECT_NE(next.item, SharedItem(fader)) << "the hand hasn't rested yet";
    now += 1s;
    EXPECT_EQ(compareNext(), SharedItem(fader));
    EXPECT_EQ(compareNext(), SharedItem(kHeardCues));
    EXPECT_TRUE(ledger.mixIsProven());
    EXPECT_TRUE(ledger.isOpen(entry));
}

// Regular looks go on meanwhile.
TEST_F(Proven, KnowsThatSomethingIsOpenWhileTheHandHasYetToRest) {
    ledger.touch(fader, Hand::Here, now);
    const Ledger::Next next = ledger.next(now);
    EXPECT_FALSE(next.open);
    EXPECT_TRUE(next.anyOpen);
}

// Should the recall have got lost, all that it changed here is wrong.
TEST_F(Proven, AsksAfterARecallWhichSceneSounds) {
    for (int input = 0; input < 56; ++input)
        ledger.touch(paramAddress(kInputFadeTime, kFadeLevelOn, input), Hand::Here, now);
    ledger.touch(kSounding, Hand::Here, now);
    now += 1s;
    EXPECT_EQ(compareNext(), SharedItem(kSounding));
}

TEST_F(Proven, DoesNotTakeAnEarlierAnswerForProof) {
    const unsigned asked = ledger.newestTouch();
    ledger.touch(fader, Hand::Here, now);
    ledger.proven(fader, asked, now);
    ledger.proven(scene, asked, now);
    EXPECT_TRUE(ledger.isOpen(fader));
    ledger.proven(scene, ledger.newestTouch(), now);
    EXPECT_TRUE(ledger.allIsProven());
    ledger.touch(fader, Hand::Taken, now); // from the answer itself
    ledger.proven(fader, asked, now);
    EXPECT_TRUE(ledger.allIsProven());
    ledger.touch(fader, Hand::Nobody, now);
    ledger.touch(fader, Hand::Taken, now);
    ledger.proven(fader, asked, now);
    EXPECT_TRUE(ledger.isOpen(fader)) << "something else has happened before that was taken";
}

TEST_F(Proven, AsksForTheWholeWhenMuchOfItWasTouched) {
    for (int parameter = kEQ1Q; parameter < kEQ1Q + 12; ++parameter)
        for (int input = 0; input < 56; ++input)
            ledger.touch(paramAddress(kInputEQ, parameter, input), Hand::Here, now);
    now += 1s;
    EXPECT_EQ(compareNext(), SharedItem(scene));
    EXPECT_TRUE(ledger.allIsProven());
}

// Nobody wants to be asked about the next scene because a hundred others are looked at first. But the last
// one tells of all.
TEST_F(Proven, LooksAtTheLastSceneFirstAndThenAtThoseThatFollowTheSoundingOne) {
    for (const int number : {1, 2, 6, 9}) ledger.provenEntry({0, number}, ledger.newestTouch(), 20'000, now);
    for (const auto& seen : {std::vector{9, 5, 6}, std::vector{9, 5, 6, 1, 2}}) { // until the next break
        ledger.interrupted(now);
        std::vector<int> order;
        while (order.size() < seen.size())
            if (const SharedItem next = compareNext(1ms, 5); isEntry(next))
                order.push_back(std::get<RecordNumber>(next).second);
        EXPECT_EQ(order, seen);
        now += 1s;
    }
}

// With a cue every 20 seconds the mix would never leave the slow cable to a scene, and each cue would ask.
TEST_F(Proven, LooksAtSomeScenesBeforeTheMixThatBothHaveRecalled) {
    const auto scenesBeforeMix = [this](bool isAnother) {
        ledger.overtake(kMix);
        isAnother ? ledger.replace(kMix, now) : ledger.touch(kMix, Hand::Nobody, now);
        int scenes = 0;
        while (ledger.isOpen(kMix)) scenes += isEntry(compareNext(5s));
        return scenes;
    };
    ledger.measured(320us);
    for (int number = 1; number < 100; ++number)
        ledger.provenEntry({0, number}, ledger.newestTouch(), 20'000, now);
    ledger.interrupted(now);
    EXPECT_EQ(scenesBeforeMix(false), 0) << "it isn't known since the break";
    while (!ledger.mixIsProven()) compareNext();
    EXPECT_EQ(scenesBeforeMix(true), 0);
    EXPECT_NEAR(scenesBeforeMix(false), 10, 5);
}

TEST_F(Proven, LooksAtTheRecalledSceneBeforeAMixThatWasNeverSeen) {
    ledger.open(entry, Hand::Nobody, now);
    ledger.replace(kMix, now);
    ledger.replace(kMix, now, entry);
    now += 1h;
    EXPECT_EQ(compareNext(), SharedItem(entry));
    EXPECT_TRUE(ledger.sawRecalled(entry, true));
    EXPECT_TRUE(ledger.awaited().contains(kMix)) << "what the recall has spared isn't known";
}

// The change may have come there after the recall, and then it is all in which the two differ.
TEST_F(Proven, KeepsAChangeThatHasCrossedTheRecallOfASceneThatTurnsOutToBeTheSame) {
    ledger.open(entry, Hand::Nobody, now);
    ledger.touch(fader, Hand::Here, now);
    ledger.want(fader, 7);
    ledger.recalled(kMix, false);
    ledger.replace(kMix, now, entry);
    EXPECT_TRUE(ledger.sawRecalled(entry, true));
    EXPECT_TRUE(ledger.wanted(fader));
}

// The last scene from before the break tells that the console has the others as well, until something is
// heard of them: whatever was inserted or cut there has moved it along. What was stored since says nothing.
TEST_F(Proven, KnowsTheShowByTheLastSceneFromBeforeABreak) {
    constexpr RecordNumber next{0, 6}, last{0, 7}, stored{0, 8};
    for (const RecordNumber& each : {next, last}) ledger.provenEntry(each, ledger.newestTouch(), 20'000, now);
    ledger.interrupted(now);
    EXPECT_EQ(ledger.bondOf(next), Bond::Before);
    now += 1s;
    ledger.touch(stored, Hand::Here, now);
    for (const RecordNumber& each : {stored, entry}) {
        ledger.provenEntry(each, ledger.newestTouch(), 20'000, now);
        EXPECT_FALSE(ledger.isShowProven());
    }
    ledger.provenEntry(last, ledger.newestTouch(), 20'000, now);
    EXPECT_TRUE(ledger.isShowProven());
    ledger.touch(next, Hand::There, now);
    EXPECT_EQ(ledger.bondOf(next), Bond::Unknown);
    ledger.interrupted(now);
    EXPECT_FALSE(ledger.isShowProven());
    ledger.name(last, ledger.newestTouch(), now); // it is another one there
    ledger.provenEntry(stored, ledger.newestTouch(), 20'000, now);
    EXPECT_TRUE(ledger.isShowProven()) << "then it is the one before that";
}

// A scene takes six seconds over a MIDI cable. With a cue each six seconds, the last one has to come before
// the next cue, or that would ask as well. But a hand that turns something isn't kept waiting.
TEST_F(Proven, LooksAtTheLastSceneBeforeTheMixAmidCues) {
    const struct {
        const char* acts;
        std::vector<ParamAddress> before, since; // the break
        SharedItem first;
    } cases[] = {{"none", {}, {}, scene},
                 {"a cue before it", {kSounding}, {}, scene},
                 {"a turn since", {kSounding}, {fader}, scene},
                 {"a cue since", {}, {fader, kSounding}, entry}};
    ledger.measured(320us);
    for (const auto& [acts, before, since, first] : cases) {
        const auto act = [this](const ParamAddress& at) {
            ledger.touch(at, Hand::Here, now += 1s);
            ledger.proven(at, ledger.newestTouch(), now);
        };
        now += 1h;
        std::ranges::for_each(before, act);
        ledger.interrupted(now);
        std::ranges::for_each(since, act);
        SharedItem next;
        while (next != SharedItem(scene) && next != SharedItem(entry)) next = compareNext();
        EXPECT_EQ(next, first) << acts;
        while (!ledger.allIsProven()) compareNext();
    }
}

// The console's user has recalled another one each time that it was looked at.
TEST_F(Proven, NamesAPresetOnlyUntilTheMixIsTheSame) {
    const RecordNumber preset{kInputEQLibrary, kMix.second};
    ledger.replace(preset, now);
    ledger.name(preset, ledger.newestTouch(), now);
    EXPECT_FALSE(ledger.mixAgrees());
    ledger.proven(kMix, ledger.newestTouch(), now);
    EXPECT_TRUE(ledger.mixAgrees());
}

// While it arrives by a slow cable, the console's faders stand still here. By a fast one nobody notices. What
// only may have followed, as from each cue, moves no fader.
TEST_F(Proven, LetsALongRecordWaitForHandsToRest) {
    const struct {
        Hand by;
        Ledger::Duration perByte;
        std::chrono::seconds atLeast, atMost;
    } cables[] = {{Hand::Nobody, 320us, 0s, 5s},
                  {Hand::There, 320us, times.longestRest, times.longestRest + 5s},
                  {Hand::There, 1us, 0s, 5s}};
    for (const auto& cable : cables) {
        ledger.measured(cable.perByte);
        ledger.openAll(now);
        std::set<SharedItem> before;
        const auto opened = now;
        do {
            ledger.touch(fader, cable.by, now);
            before.insert(compareNext());
            now += 100ms;
        } while (!before.contains(scene) && now < opened + 1h);
        EXPECT_GE(now, opened + cable.atLeast);
        EXPECT_LT(now, opened + cable.atMost);
    }
}

// While a scene arrives, nobody hears what the console's user moves. One that is still open after a loss is
// no reason to go on with it amid the next one.
TEST_F(Proven, LetsAnOpenSceneWaitForHandsAgainAfterALoss) {
    ledger.measured(320us);
    ledger.touch(entry, Hand::Nobody, now);
    now += times.longestRest;
    ledger.touch(fader, Hand::There, now);
    ledger.openAll(now);
    const auto lost = now;
    for (SharedItem next; next != SharedItem(entry); next = compareNext()) {
        ledger.touch(fader, Hand::There, now);
        now += 100ms;
    }
    EXPECT_GE(now, lost + times.longestRest);
}

// Each side may hold what the other has left. After a recall the whole mix would tell, but much later.
TEST_F(Proven, AsksAtOnceForAFaderThatBothHaveMoved) {
    ledger.measured(320us);
    ledger.touch(kMix, Hand::There, now);
    ledger.touch(fader, Hand::Here, now);
    ledger.want(fader, 5);
    ledger.touch(fader, Hand::There, now);
    now += 1s;
    EXPECT_EQ(compareNext(), SharedItem(fader));
}

// Long records wait for what is asked for first, but not if that isn't answered.
TEST_F(Proven, AsksForTheMixWhenAFaderIsNotTold) {
    ledger.measured(320us);
    ledger.askFirst(fader, Hand::There, now);
    ledger.notTold(fader, ledger.newestTouch(), now);
    now += 10s;
    EXPECT_EQ(compareNext(), SharedItem(kMix));
}

// However long the mix was open when the console's user recalled another scene.
TEST_F(Proven, AsksForTheLevelsBeforeTheMixThatWasReplaced) {
    ledger.touch(kMix, Hand::Nobody, now);
    now += times.handsRest / 2;
    ledger.replace(kMix, now);
    ledger.askFirst(fader, Hand::There, now);
    EXPECT_EQ(ledger.next(now + times.handsRest).item, SharedItem(fader));
    ledger.touch(kHeardCues, Hand::There, now - 1ms);
    EXPECT_EQ(ledger.next(now + 1s).item, SharedItem(fader));
}

// A fader that moved shortly before the store may have got there after it.
TEST_F(Proven, KnowsWhatMayHaveCrossedAStore) {
    const auto move = [this](const ParamAddress& address) {
        ledger.overtake(address);
        ledger.touch(address, Hand::Here, now);
    };
    constexpr ParamAddress before{kInputFader, kFader, 5}, later{kInputFader, kFader, 6};
    move(before);
    while (!ledger.mixIsProven()) compareNext();
    move(fader);
    ledger.touch(entry, Hand::Here, now);
    ledger.stored(entry);
    move(later);
    while (!ledger.mixIsProven()) compareNext();
    EXPECT_TRUE(ledger.mayHaveCrossed(entry, fader));
    EXPECT_TRUE(ledger.mayHaveCrossed(entry, later));
    EXPECT_FALSE(ledger.mayHaveCrossed(entry, before));
    EXPECT_FALSE(ledger.mayHaveCrossed(entry, other));
}

TEST_F(Proven, LeavesTheProcessorAloneOnTheFastestCable) {
    const auto start = now;
    for (int i = 0; i < 1000; ++i) compareNext(100us);
    EXPECT_GT(now, start + 40s);
}

// A scene was replaced at the console in a break. Those that were found there since then are still common.
TEST_F(Proven, DoubtsOnlyTheEntriesThatAreStillToBeLookedAt) {
    constexpr RecordNumber found{0, 6}, toCome{0, 7};
    for (const RecordNumber& each : {found, toCome})
        ledger.provenEntry(each, ledger.newestTouch(), 20'000, now);
    ledger.openAll(now);
    ledger.provenEntry(found, ledger.newestTouch(), 20'000, now);
    ledger.doubtEntries(entry, now);
    EXPECT_TRUE(isCommon(ledger.bondOf(found)));
    EXPECT_FALSE(isCommon(ledger.bondOf(toCome)));
    ledger.doubtEntries(found, now); // that is another one now, and nobody knows since when
    EXPECT_FALSE(isCommon(ledger.bondOf(found)));
}
