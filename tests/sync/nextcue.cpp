#include "memapi/livemark.h"
#include "tests/sync/evening.h"

#include <set>

// Soon after a break the next cue is due. RECALL goes by the number alone, and the console's user may have
// gone on with his list.

using namespace std::chrono_literals;

namespace {

enum class Break { Cable, Port, Message };

struct Cues : Evening {
    static constexpr int first = 1, last = 6;

    explicit Cues(bool hasBegun = true) {
        console.meanwhile([&] {
            tune(store.memory(), 20);
            for (int cue = first; cue <= last; ++cue) put(cue, 100 * cue);
        });
        EXPECT_EQ(synchronise(false), S_OK);
        if (hasBegun) recall(first);
        quiet();
        fromConsole.become({.secondsPerByte = 2e-6});
    }
    CLibraryBase& theirs() { return *store.memory().library(kSceneLibrary); }
    void put(int cue, int level) {
        fill(store.memory(), {{cue, level}});
        theirs().SetEntryTitle(cue, "Cue " + std::to_string(level), Change::None);
    }
    void miss(Break what, const std::function<void()>& meanwhile) {
        if (what == Break::Cable) api->switchOnline(0, Online::Answers);
        if (what == Break::Port) plugPort(false);
        meanwhile();
        if (what == Break::Cable) api->document().consoleResponded();
        if (what == Break::Port) plugPort(true);
        if (what == Break::Message) api->agreement().messageLost();
    }
    void missThere(Break what, const std::function<void(Cues&)>& act) {
        miss(what, [&] { console.meanwhile([&] { act(*this); }); });
    }
    // Those that RECALL takes for the same
    std::set<int> trusted() {
        const MemLocker lock(*api);
        std::set<int> all;
        for (int cue = first; cue <= last; ++cue)
            if (!api->libraryLink().isUnsure(kSceneLibrary, cue)) all.insert(cue);
        return all;
    }
    void recall(int cue) {
        act([=](CLibraryBase& scenes) { scenes.Recall(0, 0, cue, Change::All); });
    }
    bool storeAsks() const { return mixThere(*api).unsure; }
};

} // namespace

// Those before that place are the same, and so say nothing of the others. Only the last one does.
TEST(NextCue, IsNotTrustedBehindOneThatWasInsertedOrCutThere) {
    const struct {
        const char* what;
        std::function<void(Cues&)> meanwhile;
        std::set<int> same;
    } cases[] = {
        {"nothing", [](Cues&) {}, {1, 2, 3, 4, 5, 6}},
        {"a cut", [](Cues& d) { d.theirs().EditCut(4, true, Change::None); }, {1, 2, 3}},
        {"one more",
         [](Cues& d) {
             d.theirs().EditCopy(1, Change::None);
             d.theirs().EditInsert(4, Change::None);
         },
         {1, 2, 3}},
    };
    const std::pair<Break, bool> breaks[] = {
        {Break::Cable, true}, {Break::Cable, false}, {Break::Port, true}, {Break::Port, false}};
    for (const auto& [what, meanwhile, same] : cases)
        for (const auto& [each, hasBegun] : breaks) {
            SCOPED_TRACE(testing::Message()
                         << what << ' ' << int(each) << (hasBegun ? ", amid a show" : ", before it"));
            Cues desk(hasBegun);
            std::vector<std::pair<int, std::set<int>>> looks; // at a scene, and whichever is trusted by then
            desk.port.overhear([&](const QByteArray& message) {
                const auto record = wire::askedRecord(message);
                if (record && record->isScene()) looks.emplace_back(record->number, desk.trusted());
            });
            desk.missThere(each, meanwhile);
            desk.quiet();
            desk.port.overhear({});
            bool isLastSame = false;
            for (const auto& [cue, trusted] : looks) {
                EXPECT_TRUE(std::ranges::includes(same, trusted)) << "RECALL brings another one";
                EXPECT_TRUE(!isLastSame || trusted == same) << "RECALL asks needlessly";
                isLastSame |= cue == Cues::last && same.contains(cue);
            }
            EXPECT_EQ(desk.trusted(), same);
        }
}

// It has its own title and most of its mix, so no other was moved along with it.
TEST(NextCue, IsTrustedBesideOneThatWasCorrectedThere) {
    for (const int corrected : {3, int(Cues::last)}) {
        SCOPED_TRACE(corrected);
        Cues desk;
        std::set<int> others{1, 2, 3, 4, 5, 6};
        others.erase(corrected);
        std::vector<std::set<int>> looks; // once the last of the others was seen
        desk.port.overhear([&, isSeen = false](const QByteArray& message) mutable {
            const auto record = wire::askedRecord(message);
            if (!record || !record->isScene()) return;
            if (isSeen) looks.push_back(desk.trusted());
            isSeen |= record->number == *others.rbegin();
        });
        desk.missThere(Break::Cable, [=](Cues& d) {
            d.theirs().SetEntryField(corrected, {kInputFader, kFader, 3}, 999);
        });
        desk.quiet();
        desk.port.overhear({});
        EXPECT_GT(looks.size(), 1u);
        for (const std::set<int>& trusted : looks)
            EXPECT_TRUE(std::ranges::includes(trusted, others)) << "RECALL asks needlessly";
        EXPECT_EQ(desk.trusted(), others);
    }
}

// The last one is the same then, so nobody is asked before the first RECALL.
TEST(NextCue, ThatTurnsOutToBeAnotherIsNamedAndCastsDoubtOnTheRest) {
    constexpr int cue = 4, neighbour = 5;
    const struct {
        const char* what;
        std::function<void(Cues&)> meanwhile;
        int level;
    } cases[] = {
        {"replaced", [](Cues& d) { d.put(cue, 444), d.theirs().Recall(0, 0, 1, Change::None); }, 444},
        {"moved",
         [](Cues& d) {
             d.theirs().EditCut(cue, true, Change::None);
             d.theirs().EditInsert(2, Change::None);
         },
         300},
    };
    for (const auto& [what, meanwhile, level] : cases)
        for (const Break each : {Break::Cable, Break::Port, Break::Message}) {
            SCOPED_TRACE(testing::Message() << what << ' ' << int(each));
            const std::string told = "The console had moved its scenes: it recalled \"Cue " +
                                     std::to_string(level) + "\" instead of \"Cue 400\"";
            Cues desk;
            bool isRecalled = false, isTold = false, misleads = false;
            desk.port.overhear([&](const QByteArray& message) {
                const auto record = wire::askedRecord(message);
                const bool isOther = record && record->isScene() && record->number < cue;
                if (!isRecalled && isOther && desk.trusted().contains(cue)) {
                    isRecalled = true;
                    return desk.recall(cue);
                }
                if (desk.line("notice") != told) return;
                misleads |= !desk.storeAsks() && !(isTold && desk.level() == level);
                if (!std::exchange(isTold, true)) misleads |= desk.trusted().contains(neighbour);
            });
            desk.missThere(each, meanwhile);
            desk.quiet();
            desk.port.overhear({});
            EXPECT_TRUE(isTold);
            EXPECT_FALSE(misleads);
            EXPECT_EQ(desk.line("notice"), told);
            EXPECT_EQ(desk.level(), level);
            EXPECT_FALSE(desk.storeAsks());
        }
}

// The console would store the mix from before it under the new number. Without a break, nobody is asked.
TEST(NextCue, ThatMayHaveGotLostMakesStoreAskUntilItIsKnown) {
    Cues desk;
    std::atomic<bool> asks = false, misleads = false;
    desk.port.overhear([&](const QByteArray&) {
        if (desk.storeAsks())
            asks = true;
        else if (desk.level() != desk.console.value(theFader))
            misleads = true;
    });
    const std::function<void()> evening[] = {
        [&] { desk.recall(3); },
        [&] { desk.set(kInputFader, kFader, 3, 350); },
        [&] { desk.act([](CLibraryBase& scenes) { scenes.Store(0, 0, 3, Change::All); }); },
        [&] { desk.recall(4), desk.recall(5); },
        [&] { desk.act([](CLibraryBase& scenes) { scenes.RecallUndo(Change::All); }); },
        [&] {
            desk.console.command("LibRcl__", "SCENE___", {2, kLiveRecords});
        },
    };
    for (const auto& act : evening) {
        act();
        desk.quiet();
        EXPECT_FALSE(asks) << &act - evening;
    }
    for (const bool isLost : {true, false}) {
        SCOPED_TRACE(isLost);
        const auto recall = [&] { desk.recall(6), desk.awaitOutbox(); };
        {
            const Comparer::Pause noTimeToCompare(desk.api->agreement().comparer());
            if (!isLost) recall();
            desk.miss(Break::Port, [&] {
                if (isLost) recall();
            });
            EXPECT_TRUE(desk.storeAsks());
        }
        misleads = false;
        desk.quiet();
        EXPECT_FALSE(misleads);
        EXPECT_FALSE(desk.storeAsks());
        EXPECT_EQ(desk.level(), isLost ? 200 : 600);
        EXPECT_TRUE(desk.is(Online::InStep)) << desk.line();
    }
}
