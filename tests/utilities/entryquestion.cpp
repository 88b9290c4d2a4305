#include "utilities/entryquestion.h"
#include "tests/utilities/scripteddialogs.h"

#include <gtest/gtest.h>

#include <QWidget>

// After a break the console may store another mix than is shown here. The user hears that before STORE, even
// if no question is wanted; for other acts the mix doesn't matter.
TEST(EntryQuestion, StoreNamesAMixThatTheConsoleMayNotHave) {
    const QString warning = "another mix since the break";
    for (const EntryAct act : {EntryAct::Store, EntryAct::StoreMix, EntryAct::Recall, EntryAct::Change})
        for (const bool unsure : {false, true}) {
            SCOPED_TRACE(testing::Message() << int(act) << ' ' << unsure);
            ScriptedDialogs user;
            user.answers = {UserDialogs::No};
            QWidget window;
            const std::vector<LibraryPlace> places{{.number = 5}};
            const auto mix = [unsure] { return MixThere{1, unsure}; };
            const bool isAsked = unsure && (act == EntryAct::Store || act == EntryAct::StoreMix);
            const bool goesOn = confirmEntryAct(
                &window, act, "Go on?", false, [&] { return places; }, mix);
            EXPECT_EQ(goesOn, !isAsked);
            EXPECT_EQ(user.said.join(' ').contains(warning), isAsked);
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
