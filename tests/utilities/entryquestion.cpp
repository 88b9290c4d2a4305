#include "utilities/entryquestion.h"
#include "tests/utilities/scripteddialogs.h"

#include <QWidget>

// The console may store another mix than is shown here. The user hears that before STORE, even if no question
// is wanted; for other acts the mix doesn't matter.
TEST(EntryQuestion, StoreNamesAMixThatTheConsoleMayNotHave) {
    constexpr std::pair<MixThere, const char*> mixes[] = {
        {{.mark = 1}, nullptr},
        {{.mark = 1, .unsure = true}, "another mix since the break"},
        {{.mark = 1, .fading = true}, "Faders are still moving"}};
    for (const EntryAct act : {EntryAct::Store, EntryAct::StoreMix, EntryAct::Recall, EntryAct::Change})
        for (const auto& [mix, warning] : mixes) {
            SCOPED_TRACE(testing::Message() << int(act) << ' ' << (warning ? warning : "sure"));
            ScriptedDialogs user;
            user.answers = {UserDialogs::No};
            QWidget window;
            const std::vector<LibraryPlace> places{{.number = 5}};
            const bool isAsked = warning && (act == EntryAct::Store || act == EntryAct::StoreMix);
            const bool goesOn = confirmEntryAct(
                &window, act, "Go on?", false, [&] { return places; }, [&] { return mix; });
            EXPECT_EQ(goesOn, !isAsked);
            EXPECT_EQ(warning && user.said.join(' ').contains(warning), isAsked);
        }
}

TEST(EntryQuestion, NoYesRecallsWhatTheConsoleLacks) {
    for (const EntryAct act : {EntryAct::Recall, EntryAct::StoreMix}) {
        ScriptedDialogs user;
        user.answers = {UserDialogs::Yes};
        QWidget window;
        const LibraryPlace place{.number = 5, .unsure = true, .missing = true};
        EXPECT_EQ(confirmEntryAct(&window, act, "Go on?", true, [&] { return std::vector{place}; }),
                  act != EntryAct::Recall);
    }
}

// Whoever reads the same warning each time learns to press Yes. What merely may be another is the same
// mostly, and then UNDO does bring it back.
TEST(EntryQuestion, TellsWhatTheConsoleIsKnownToHoldFromWhatItMayHold) {
    const LibraryPlace same{.number = 5, .record = "Ours"}, unknown{.number = 6, .unsure = true},
        another{.number = 7, .unsure = true, .titleThere = "Segen  "},
        untitled{.number = 8, .unsure = true, .titleThere = ""},
        none{.number = 9, .unsure = true, .missing = true}, replaced{.number = 5, .newThere = true},
        onlyThere{.number = 3, .unsure = true, .onlyThere = true},
        hasCome{.number = 9, .unsure = true, .missing = true, .newThere = true};
    const struct {
        EntryAct act;
        std::vector<LibraryPlace> places;
        const char* warning; // null: no question
    } cases[] = {
        {EntryAct::Recall, {same}, nullptr},
        {EntryAct::Change, {same, none}, nullptr},
        {EntryAct::Recall, {unknown}, "The console may hold another entry there."},
        {EntryAct::Recall, {replaced}, nullptr},
        {EntryAct::Store,
         {replaced},
         "The console may hold another entry there. UNDO wouldn't bring that back."},
        {EntryAct::Store,
         {hasCome},
         "The console may hold another entry there. UNDO wouldn't bring that back."},
        {EntryAct::Recall,
         {another},
         "The console holds another entry there, \"Segen\". That one is recalled."},
        {EntryAct::Recall, {untitled}, "The console holds another entry there. That one is recalled."},
        {EntryAct::Recall, {onlyThere}, nullptr},
        {EntryAct::Store,
         {onlyThere},
         "The console holds an entry there that isn't here. What it holds there is replaced, and UNDO "
         "doesn't "
         "bring it back."},
        {EntryAct::Store,
         {another},
         "there, \"Segen\". What it holds there is replaced, and UNDO doesn't bring it back."},
        {EntryAct::Clear,
         {another},
         "there, \"Segen\". What it holds there is removed, and UNDO doesn't bring it back."},
        {EntryAct::Clear,
         {unknown},
         "The console may hold another entry there. UNDO wouldn't bring that back."},
        {EntryAct::Change,
         {unknown, another, none, untitled, unknown},
         "The console holds another entry at #007 \"Segen\", #008. What it holds there is replaced, and UNDO "
         "doesn't bring "
         "it "
         "back.\n\nThe console may hold another entry at #006 and 1 more. UNDO wouldn't bring that back."},
    };
    for (const auto& c : cases) {
        ScriptedDialogs user;
        user.answers = {UserDialogs::No};
        QWidget window;
        EXPECT_EQ(confirmEntryAct(&window, c.act, "Go on?", false, [&] { return c.places; }), !c.warning);
        EXPECT_TRUE(user.said.join(' ').endsWith(c.warning)) << user.said.join(' ').toStdString();
    }
}

// The console's user may store there, too. Until that is compared, nobody knows what it is.
TEST(EntryQuestion, AsksAgainWhenTheConsoleHoldsAnotherThanItHasNamed) {
    const LibraryPlace segen{.unsure = true, .titleThere = "Segen"},
        amen{.unsure = true, .titleThere = "Amen"}, unknown{.unsure = true},
        none{.unsure = true, .missing = true}, same{};
    const struct {
        LibraryPlace asked, now;
        int questions;
        EntryAct act = EntryAct::Store;
    } cases[] = {{segen, segen, 1},
                 {segen, amen, 2},
                 {segen, unknown, 2},
                 {segen, none, 1},
                 {segen, same, 1},
                 {none, none, 1},
                 {none, unknown, 2},
                 {unknown, amen, 1},
                 {unknown, unknown, 1},
                 {segen, amen, 2, EntryAct::Recall},
                 {segen, unknown, 1, EntryAct::Recall}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        ScriptedDialogs user;
        user.answers = {UserDialogs::Yes, UserDialogs::Yes};
        QWidget window;
        const auto place = [&] { return std::vector{user.said.isEmpty() ? c.asked : c.now}; };
        EXPECT_TRUE(confirmEntryAct(&window, c.act, "Go on?", true, place));
        EXPECT_THAT(user.said, testing::SizeIs(c.questions));
    }
}

TEST(EntryQuestion, NamesWhatHasComeToOneOfSeveralPlacesMeanwhile) {
    ScriptedDialogs user;
    user.answers = {UserDialogs::Yes, UserDialogs::Yes};
    QWidget window;
    const LibraryPlace empty{.number = 10}, taken{.number = 10, .record = "Theirs", .title = "Taufe  "},
        same{.number = 11, .record = "Ours", .title = "Amen"};
    const auto places = [&] { return std::vector{user.said.isEmpty() ? empty : taken, same}; };
    EXPECT_TRUE(confirmEntryAct(&window, EntryAct::Store, "Go on?", true, places));
    EXPECT_THAT(user.said,
                testing::ElementsAre(testing::_,
                                     textWith("That has changed meanwhile: #010 \"Taufe\".\n\n2 of 2 hold")));
}
