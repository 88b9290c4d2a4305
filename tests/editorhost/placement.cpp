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

TEST(Placement, AWindowStandsAsWishedWhereverThereIsRoom) {
    constexpr QRect home(0, 0, 1920, 1000);
    constexpr int all = QWIDGETSIZE_MAX;
    const SizeLimits strips{{8, 28}, {870, 704}}, dialog{{500, 400}, {500, 400}}, table{{400, 300}};
    const StandingWindow shifted{{1220, 0, 146, 476}, true, true};
    const struct {
        const char* what;
        Wish wish;
        SizeLimits limits;
        QRect view;
        StandingWindow onTop;
        QRect stands;
    } cases[] = {
        {"at home", {{1000, 90, 870, 704}}, strips, home, master, {1000, 90, 870, 704}},
        {"beneath Master, where its user has put it",
         {{90, 9, 500, 400}},
         table,
         home,
         master,
         {90, 9, 500, 400}},
        {"but not where Master had to move",
         {{900, 9, 400, 300}},
         table,
         laptop,
         shifted,
         {820, 9, 400, 300}},
        {"whole on a laptop", {{1500, 600, 500, 400}}, dialog, laptop, master, {866, 290, 500, 400}},
        {"no higher than the view", {{300, 90, all, all}}, strips, laptop, master, {300, 0, 870, 690}},
        {"no wider than there is room", {{0, 0, 1600, 500}}, table, laptop, master, {146, 0, 1220, 500}},
        {"lower by hand", {{300, 90, all, 300}}, strips, laptop, master, {300, 90, 870, 300}},
        {"maximised", {{1500, 90, 500, 400}, true}, table, laptop, master, {146, 0, 1220, 690}},
        {"maximised at home", {{1500, 90, 500, 400}, true}, table, home, master, {146, 0, 1774, 1000}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(standing(c.wish, c.limits, c.view, {&c.onTop, 1}), c.stands) << c.what;
}

TEST(Placement, TilesAreNoNarrowerThanTheOthersNeed) {
    constexpr QRect room(146, 0, 1774, 1000);
    const Tile strips{{870, 704}, 330}, narrow{{170, 704}, 170}, low{{300, 400}, 300};
    const struct {
        const char* what;
        std::vector<Tile> windows;
        std::vector<int> widths;
    } cases[] = {
        {"all have room", {strips, narrow}, {870, 170}},
        {"one gives way", {strips, strips, narrow}, {734, 870, 170}},
        {"small ones stand above each other", {strips, strips, low, low}, {604, 870, 300, 300}},
        {"both give way", {strips, strips, low, {{800, 704}, 800}}, {330, 344, 300, 800}},
    };
    for (const auto& c : cases) {
        const std::vector<QRect> places = tiled(c.windows, room);
        for (std::size_t i = 0; i < places.size(); ++i) {
            EXPECT_EQ(places[i].width(), c.widths[i]) << c.what << ' ' << i;
            EXPECT_TRUE(room.contains(places[i])) << c.what << ' ' << i;
            for (std::size_t j = 0; j < i; ++j) EXPECT_FALSE(places[i].intersects(places[j])) << c.what;
        }
    }
}
