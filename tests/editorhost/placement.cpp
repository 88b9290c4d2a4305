#include "editorhost/windows/placement.h"

#include <gtest/gtest.h>

namespace {

constexpr QRect laptop(0, 0, 1366, 690), small(0, 0, 800, 520);
constexpr QSize overview(870, 674), panel(400, 300);
const StandingWindow master{{0, 0, 146, 476}, true}, masterAtTheRight{{654, 0, 146, 476}, true};
const StandingWindow masterAtTheEdge{{1220, 0, 146, 476}, true};
const StandingWindow first{{146, 0, 870, 674}};

} // namespace

TEST(Placement, EveryWindowShowsItsHead) {
    const struct {
        const char* what;
        QSize size;
        QRect area;
        std::vector<StandingWindow> others;
        std::optional<QPoint> wanted;
        QPoint goesTo;
    } cases[] = {
        {"the first", overview, laptop, {}, {}, {0, 0}},
        {"beside the master window", overview, laptop, {master}, {}, {146, 0}},
        {"in what is left", {200, 300}, laptop, {master, first}, {}, {1016, 0}},
        {"over others, whose titles still show", overview, laptop, {master, first}, {}, {496, 16}},
        {"larger than the screen", overview, small, {master}, {}, {146, 0}},
        {"larger, with the master window at the right", overview, small, {masterAtTheRight}, {}, {0, 0}},
        {"where it was", panel, laptop, {master, first}, QPoint(300, 200), {300, 200}},
        {"where it was on a larger screen", panel, laptop, {master}, QPoint(1700, 900), {966, 390}},
        {"where it was, beneath the master window", panel, laptop, {master}, QPoint(20, 20), {146, 20}},
        {"where the master window would now cover its cross",
         overview,
         laptop,
         {masterAtTheEdge},
         QPoint(900, 10),
         {350, 10}},
        {"scrolled away", panel, laptop, {}, QPoint(-500, -40), {0, 0}},
    };
    for (const auto& c : cases) EXPECT_EQ(placeFor(c.size, c.area, c.others, c.wanted), c.goesTo) << c.what;
}

TEST(Placement, RoomIsLeftBesideTheMasterWindow) {
    EXPECT_EQ(roomBeside({&master, 1}, laptop), QRect(146, 0, 1220, 690));
    EXPECT_EQ(roomBeside({&masterAtTheRight, 1}, small), QRect(0, 0, 654, 520));
    EXPECT_EQ(roomBeside({}, small), small);
}
