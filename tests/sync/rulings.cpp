#include "console/link/sync/rulings.h"

#include <gtest/gtest.h>

#include <vector>

TEST(Ruling, LetsLiveValuesFollowTheConsole) {
    using enum Ruling;
    const auto unexplained = [](Console console, int values = 1) {
        return LiveDifference{.values = values, .recall = true, .explained = false, .console = console};
    };
    const struct {
        const char* story;
        LiveDifference found;
        Ruling then;
    } cases[] = {
        {"a recall at the console got lost, or it is another one", unexplained(Console::Unknown), AskWho},
        {"its name is the same", unexplained(Console::Named, 3000), AskForScene},
        {"so is the first scene of its show", unexplained(Console::Alike, 3000), AskForScene},
        {"so is its show", unexplained(Console::Familiar, 3000), Take},
        {"its show isn't", unexplained(Console::Foreign, 3000), Part},
        {"but its mix is", unexplained(Console::Foreign), Take},
        {"a single message got lost", {.values = 2, .explained = false}, Take},
        {"so did one here", {.values = 3000, .changedHere = true}, Take},
        {"a move may have crossed the question", {.changedHere = true, .single = true}, AskAgain},
        {"it hasn't", {.changedHere = true, .single = true, .times = 2}, Take},
        {"it can't be made equal", {.times = 10}, Name},
        {"its next turn has come", {.times = 11}, Take},
    };
    for (const auto& c : cases) EXPECT_EQ(ruleOn(c.found), c.then) << c.story;
}

TEST(Ruling, ReplacesAnEntryOnlyWhereAUserHas) {
    using enum EntryNews;
    using enum Ruling;
    constexpr Bond common = Bond::Common, unknown = Bond::Unknown;
    const struct {
        const char* story;
        Bond bond;
        std::vector<EntryNews> news;
        Ruling then;
        Standing standing = Standing::Together;
        bool emptyHere = false;
    } cases[] = {
        {"nobody has told of it", common, {}, Name},
        {"the console has", common, {Repeated}, Take},
        {"a row was edited before it had come", common, {Replaced, Edited}, Name},
        {"a title didn't get there", common, {Edited}, Name},
        {"a store came out otherwise there", common, {Commanded, Confirmed}, Take},
        {"it was refused", common, {Commanded, Refused, Confirmed}, Name},
        {"a scene was dropped there before the answer", common, {Commanded, Loaded, Confirmed}, Name},
        {"one that wasn't common was replaced on both sides", unknown, {Commanded, Confirmed}, Take},
        {"the console has stored another mix", common, {Commanded, Confirmed}, Name, Standing::Interrupted},
        {"its user's store crossed a clear", common, {Commanded, Repeated, Confirmed}, Name},
        {"or a record that was sent", unknown, {Posted, Repeated}, Name},
        {"a new one", unknown, {}, Take, Standing::Together, true},
        {"one of another show", unknown, {}, Name, Standing::MixOnly, true},
        {"or of another console", unknown, {}, Name, Standing::Interrupted, true},
        {"a session without work", unknown, {}, Take, Standing::Blank},
    };
    for (const auto& c : cases) {
        Bond bond = c.bond;
        for (const EntryNews news : c.news) bond = after(bond, news, c.standing);
        const EntryDifference found{
            .bond = bond, .emptyHere = c.emptyHere, .touched = !c.news.empty(), .crossed = true};
        EXPECT_EQ(ruleOn(found, c.standing), c.then) << c.story;
    }
}

TEST(Ruling, KnowsTheSceneThatComesBackOfAStore) {
    using enum Bond;
    const struct {
        const char* story;
        EntryDifference found;
        bool strange;
    } cases[] = {
        {"a fader moved meanwhile", {.bond = Repeated, .touched = true, .crossed = true}, false},
        {"another version of it", {.bond = Repeated, .touched = true}, true},
        {"nobody knows what comes", {.bond = Awaited, .touched = true}, false},
        {"nobody has touched it", {.bond = Common}, true},
        {"its title got lost", {.bond = Common, .touched = true}, false},
        {"it was named before", {.bond = Unknown}, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(isStrange(c.found), c.strange) << c.story;
        const bool taken = c.found.bond == Awaited || (c.found.bond == Repeated && !c.strange);
        EXPECT_EQ(ruleOn(c.found, Standing::Together) == Ruling::Take, taken) << c.story;
    }
}
