#include "tests/sync/desk.h"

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
