#include "console/link/travels.h"

#include "schema/parameters.h"

#include <gtest/gtest.h>

#include <functional>

using namespace std::chrono_literals;

namespace {

constexpr ParamAddress first{kInputFader, kFader, 1}, second{kInputFader, kFader, 2};
constexpr Travels::Time start{1h};

} // namespace

// Who asks for a fader before it is turned, and until when. Here times are seconds after the first recall.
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
             t.replace({first, second}, {first}, start + 10s, true);
         },
         start + 10s,
         {{0s, true, false}, {10s, false, false}}},
        {"nothing fades",
         [](Travels& t) { t.replace({first}, {}, start, true); },
         Travels::never,
         {{0s, false, false}}},
        {"the next recall has it jump",
         [](Travels& t) {
             t.replace({first}, {first}, start + 10s, true);
             t.replace({first}, {}, start + 5s, true);
         },
         Travels::never,
         {{5s, false, false}}},
        {"the next recall leaves it alone",
         [](Travels& t) {
             t.replace({first}, {first}, start + 10s, true);
             t.replace({second}, {second}, start + 7s, true);
         },
         start + 10s,
         {{5s, true, true}}},
        {"the next recall comes before the first is done",
         [](Travels& t) {
             t.replace({first}, {first}, start + 10s, true);
             t.replace({first}, {}, start + 5s, false);
         },
         start + 10s,
         {{5s, true, false}}},
        {"begun late",
         [](Travels& t) {
             t.replace({first}, {first}, start + 10s, true);
             t.delay(2s);
         },
         start + 12s,
         {{11s, true, false}}},
        {"another scene than here, and its times come later",
         [](Travels& t) {
             t.maySetOff({first, second}, start + 60s, start);
             EXPECT_FALSE(t.isElsewhere(first)) << "what is told of it counts";
             EXPECT_TRUE(t.mayMove(first, start + 1s));
             t.timesCame({second}, start + 10s);
         },
         start + 10s,
         {{5s, false, true}}},
        {"found on its way",
         [](Travels& t) { t.found(first, start + 10s, start + 1s); },
         start + 1s,
         {{5s, true, false}, {10s, false, false}}},
    };
    for (const auto& [name, recalls, arrival, moments] : cases) {
        SCOPED_TRACE(name);
        Travels travels;
        recalls(travels);
        EXPECT_EQ(travels.arrival(), arrival);
        for (const auto& [at, firstMoves, secondMoves] : moments) {
            EXPECT_EQ(travels.mayMove(first, start + at), firstMoves) << at.count();
            EXPECT_EQ(travels.mayMove(second, start + at), secondMoves) << at.count();
        }
        travels.haveArrived(start + 60s);
        EXPECT_EQ(travels.arrival(), Travels::never);
        EXPECT_FALSE(travels.contains(first));
    }
}
