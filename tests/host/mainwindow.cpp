#include "host/window/mainwindow.h"

#include <QEvent>

#include <gtest/gtest.h>

// The program looks four times a second whether there is something to show. Each writing of the title wakes
// the window manager and the desktop's bars, too.
TEST(MainWindow, WritesItsTitleOnlyWhenItChanges) {
    struct : QObject {
        bool eventFilter(QObject*, QEvent* event) override {
            written += event->type() == QEvent::WindowTitleChange || event->type() == QEvent::ModifiedChange;
            return false;
        }
        int written = 0;
    } titles;
    MainWindow window;
    window.showSession("Untitled", false);
    window.installEventFilter(&titles);
    const struct {
        const char* name;
        bool changed;
        int written;
    } steps[] = {
        {"Untitled", false, 0}, {"Untitled", true, 1}, {"Untitled", true, 1}, {"/show.KTD", true, 2}};
    for (const auto& step : steps) {
        window.showSession(step.name, step.changed);
        EXPECT_EQ(titles.written, step.written) << step.name;
    }
}
