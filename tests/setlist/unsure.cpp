#include "tests/setlist/fixture.h"

// The session has scenes 1 and 2; the console has another first one, and a third.
TEST(TwoShows, TheListAsksBeforeItGetsAtAnEntryThatMayBeAnotherThere) {
    SetList s;
    s.meetConsole();
    for (const int scene : {1, 2}) s.consoleDoes("LibStr__", scene);
    s.desk.loseConsole(); // without a break, the third would be taken
    s.desk.console.setValue({kInputFader, kFader, 3}, 700);
    for (const int scene : {1, 3})
        s.desk.store.memory().library(kSceneLibrary)->Store(0, 0, scene, Change::None);
    s.desk.api->document().consoleResponded();
    s.rest();
    const auto press = [&s](int scene, const char* key) {
        return [=, &s] { s.choose(scene), s.press(key); };
    };
    const struct {
        const char* what;
        std::function<void()> act;
        bool asks;
    } cases[] = {
        {"RECALL", press(1, "onoffRecall"), true},
        {"STORE", press(3, "onoffStore"), true},
        {"a drop", [&] { s.drag(2, 1, SetList::Onto, 3); }, true},
        {"a move across one", [&] { s.drag(2, 1, SetList::Below, 4); }, true},
        {"UNDO, which sends a whole scene", [&] { press(1, "onoffProtect")(), s.press("onoffUndo"); }, true},
        {"RECALL of a common one", press(2, "onoffRecall"), false},
        {"a drop into a place that is empty on both sides", [&] { s.drag(2, 1, SetList::Onto, 5); }, false},
    };
    const auto theirs = [&](int scene) {
        const MemLocker lock(*s.desk.api);
        const QByteArray block = s.desk.console.block('M', scene);
        return s.desk.library(kSceneLibrary)
            .GetRecordField({kInputFader, kFader, 3}, std::as_bytes(std::span(block)));
    };
    s.user.answer = UserDialogs::No;
    for (const auto& c : cases) {
        s.user.asked.clear();
        c.act();
        s.sendWaitingEntries();
        EXPECT_EQ(s.user.asked.join(' ').contains("The console holds another entry"), c.asks) << c.what;
        EXPECT_EQ(std::pair(theirs(1), theirs(3)), std::pair(std::optional(700), std::optional(700)))
            << c.what;
    }
}
