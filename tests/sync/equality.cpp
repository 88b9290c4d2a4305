#include "tests/sync/storm.h"

// Whatever was done on either side, editor and console hold the same memory.

TEST(Equality, AfterADownloadAndAnUpload) {
    Desk desk;
    desk.goOnline();
    desk.console.setValue({kInputFader, kFader, 3}, 500);
    EXPECT_EQ(desk.synchronise(false), S_OK);
    EXPECT_EQ(desk.difference(), "");
    EXPECT_TRUE(desk.listener.text.startsWith("Operation succeded")) << qPrintable(desk.listener.text);
    EXPECT_EQ(desk.listener.done, desk.listener.total);
}

TEST(Equality, AfterWhateverTwoUsersDo) {
    Desk desk;
    desk.goOnline();
    TwoUsers users(desk, 1);
    users.workAtTheConsole(200); // what the editor can't know of
    desk.console.settle();
    EXPECT_EQ(desk.synchronise(false), S_OK);
    ASSERT_EQ(desk.difference(), "");
    for (int round = 0; round < 10; ++round) {
        users.log.clear();
        round % 2 ? users.workAtTheConsole(50) : users.workAtTheEditor(50);
        ASSERT_EQ(desk.difference(), "") << qPrintable(users.log.join('\n'));
    }
    users.workAtTheEditor(100);
    EXPECT_EQ(desk.synchronise(true), S_OK);
    EXPECT_EQ(desk.difference(), "");
}
