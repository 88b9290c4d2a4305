#include "console/link/travels.h"

#include "schema/parameters.h"

#include <gtest/gtest.h>

#include <functional>

using namespace std::chrono_literals;

namespace {

constexpr ParamAddress oneFader{kInputFader, kFader, 1}, otherFader{kInputFader, kFader, 2};
constexpr Travels::Time firstRecall{1h};

} // namespace

// Which faders have to be asked for before a turn, and until when. Times are seconds after the first recall.
TEST(Travels, AreKnownForEachFader) {
    struct Moment {
        std::chrono::seconds at;
        bool firstMoves, secondMoves;
    };
    const struct {
        const char* name;
        std::function<void(Travels&)> recalls;
        Travels::Time arrival;
        std::vector<Moment> moments;
    } cases[] = {
        {"one fades, the other jumps",
         [](Travels& t) {
             t.replace({oneFader, otherFader}, {oneFader}, firstRecall + 10s, true);
         },
         firstRecall + 10s,
         {{0s, true, false}, {10s, false, false}}},
        {"nothing fades",
         [](Travels& t) { t.replace({oneFader}, {}, firstRecall, true); },
         Travels::never,
         {{0s, false, false}}},
        {"the next recall has it jump",
         [](Travels& t) {
             t.replace({oneFader}, {oneFader}, firstRecall + 10s, true);
             t.replace({oneFader}, {}, firstRecall + 5s, true);
         },
         Travels::never,
         {{5s, false, false}}},
        {"the next recall leaves it alone",
         [](Travels& t) {
             t.replace({oneFader}, {oneFader}, firstRecall + 10s, true);
             t.replace({otherFader}, {otherFader}, firstRecall + 7s, true);
         },
         firstRecall + 10s,
         {{5s, true, true}}},
        {"the next recall comes before the first is done",
         [](Travels& t) {
             t.replace({oneFader}, {oneFader}, firstRecall + 10s, true);
             t.replace({oneFader}, {}, firstRecall + 5s, false);
         },
         firstRecall + 10s,
         {{5s, true, false}}},
        {"begun late",
         [](Travels& t) {
             t.replace({oneFader}, {oneFader}, firstRecall + 10s, true);
             t.delay(2s);
         },
         firstRecall + 12s,
         {{11s, true, false}}},
        {"another scene than here, and its times come later",
         [](Travels& t) {
             t.maySetOff({oneFader, otherFader}, firstRecall + 60s, firstRecall);
             EXPECT_FALSE(t.isElsewhere(oneFader)) << "what is told of it counts";
             EXPECT_TRUE(t.mayMove(oneFader, firstRecall + 1s));
             t.timesCame({otherFader}, firstRecall + 10s);
         },
         firstRecall + 10s,
         {{5s, false, true}}},
        {"its channel is moved",
         [](Travels& t) {
             t.replace({oneFader}, {oneFader}, firstRecall + 10s, true);
             t.renumber([](const ParamAddress& at) { return at == oneFader ? otherFader : at; });
         },
         firstRecall + 10s,
         {{5s, false, true}}},
        {"found on its way",
         [](Travels& t) { t.found(oneFader, firstRecall + 10s, firstRecall + 1s); },
         firstRecall + 1s,
         {{5s, true, false}, {10s, false, false}}},
    };
    for (const auto& [name, recalls, arrival, moments] : cases) {
        SCOPED_TRACE(name);
        Travels travels;
        recalls(travels);
        EXPECT_EQ(travels.arrival(), arrival);
        for (const auto& [at, firstMoves, secondMoves] : moments) {
            EXPECT_EQ(travels.mayMove(oneFader, firstRecall + at), firstMoves) << at.count();
            EXPECT_EQ(travels.mayMove(otherFader, firstRecall + at), secondMoves) << at.count();
        }
        travels.haveArrived(firstRecall + 60s);
        EXPECT_EQ(travels.arrival(), Travels::never);
        EXPECT_FALSE(travels.contains(oneFader));
    }
}
