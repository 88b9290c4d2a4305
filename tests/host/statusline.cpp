/*
 * Checks what the status line tells its reader and whether it still fits into a narrow window. A
 * bare widget is fed through its show functions, and the results are read back from its child
 * labels, found by type and told apart by their text. The texts in the tables are therefore exact:
 * a changed wording in the widget has to be changed here too. The tests with long texts look at
 * widths, the one about lost messages at how one widget behaves over several calls.
 */
#include "host/window/statusline.h"
#include "host/window/look.h"
#include "platform/online.h"

#include <QLabel>

#include <gtest/gtest.h>

#include <algorithm>

// On the smallest screen the longest texts leave room for the ports, and don't widen the window.
TEST(StatusLine, ShowsStateAndPortsOnASmallScreen) {
    // Serves twice: as the limit for the minimum width, and as the width the line is given.
    constexpr int small = 800;
    applyLook();
    const struct {
        // Empty is a case of its own and not the same as no answer: the last row gives "Offline",
        // while Wanted gives the long advice.
        std::optional<unsigned> online;
        // Ends up in brackets behind some states and is dropped in others. With Connected and
        // MixAgrees an empty text also changes the sentence, from "differ" to "comparing".
        const char* difference;
        const char* shown;
    } cases[] = {
        {Online::Connected | Online::MixAgrees, "", "The mix agrees; comparing the libraries"},
        {Online::Connected | Online::MixAgrees, "Scene 5", "The mix agrees; the libraries differ (Scene 5)"},
        {Online::Connected | Online::Comparing, "no answer: is the cable to it plugged in?",
         "Comparing with the console (no answer: is the cable to it plugged in?)"},
        {Online::Connected | Online::Apart, "another console has answered",
         "Connected, but not in step (another console has answered)"},
        {Online::Answers | Online::Apart, "the session was begun without the console's mix",
         "Offline Edit: nothing done here is heard (the session was begun without the console's mix)"},
        {Online::Connected | Online::MixAgrees, "Scene 101, Scene 102, Scene 103 and 99 more",
         "The mix agrees; the libraries differ (Scene 101, Scene 102, Scene 103 and 99 more)"},
        // The reason found earlier says nothing about a console that is gone.
        {Online::Wanted, "Another console has answered",
         "No answer from the console: nothing done here is heard. Go on there, and check the cables"},
        {Online::Wanted | Online::OtherDevice, "4, see MIDI Ports and Preferences",
         "The console has another device number (4, see MIDI Ports and Preferences)"},
        {Online::Answers, "Another console has answered", "Offline Edit: nothing done here is heard"},
        // A session from a file is offline until the two are brought together.
        {Online::Apart, "the session was opened from a file",
         "No answer from the console: nothing done here is heard. Go on there, and check the cables"},
        {Online::Apart | Online::OtherDevice, "2, see MIDI Ports and Preferences",
         "The console has another device number (2, see MIDI Ports and Preferences)"},
        {{}, "Another console has answered", "Offline"},
    };
    const QString port = "Interface with a long name:Interface with a long name MIDI 1 20:0";
    for (const auto& row : cases) {
        SCOPED_TRACE(row.shown);
        // A new widget for each row, so that no text of the row before can be found.
        StatusLine line(nullptr);
        line.showLink(row.online, row.difference);
        // The same name for both ports gives two labels that begin with it; one is passed with
        // true and the other with false.
        line.showPorts(port, true, port, false);
        // A third long text that competes for the width. It begins with "The output", so the loop
        // below doesn't take it for a port.
        line.showTrouble("The output \"" + port + "\" is not there");
        // A layout doesn't let its window get narrower than this hint, so a label that insisted on
        // its full text would widen the window.
        EXPECT_LE(line.minimumSizeHint().width(), small);
        line.resize(small, line.sizeHint().height());
        int found = 0;
        for (const QLabel* label : line.findChildren<QLabel*>()) {
            const bool isPort = label->text().startsWith(port);
            // Adds one for a port or for the expected state; the text of the trouble adds nothing.
            found += isPort || label->text() == row.shown;
            EXPECT_TRUE(!isPort || label->width() >= 60) << label->width();
        }
        // Two ports and one state. A state that is missing, worded differently or shown twice
        // gives another number.
        EXPECT_EQ(found, 3);
    }
}

// What was lost in a break is told while the line also has to say that there is one.
TEST(StatusLine, HasRoomForWhatWentWrong) {
    applyLook();
    const QString port = "Interface with a long name:Interface with a long name MIDI 1 20:0",
                  loss = "The recall of Scene 101 didn't get to the console";
    StatusLine line(nullptr);
    line.showPorts(port, true, port, true);
    line.showTrouble(loss);
    // Comes after the trouble on purpose: the change of state must not push the loss out of the
    // line.
    line.showLink(Online::Wanted);
    line.resize(1024, line.sizeHint().height());
    // Drawing a hidden widget makes Qt deliver the pending resize and lay out the children, so the
    // width read below is the one for 1024.
    line.grab();
    const auto labels = line.findChildren<QLabel*>();
    // Searches by the text of the labels. The first star leads from the iterator to the pointer,
    // the second to the label.
    const QLabel& told = **std::ranges::find(labels, loss, &QLabel::text);
    // The advance is what the whole text needs in the label's own font; anything less would cut
    // it.
    EXPECT_GE(told.width(), told.fontMetrics().horizontalAdvance(loss));
}

// Beside a green lamp it would be a false alarm.
TEST(StatusLine, TellsOfLostMessagesUntilTheyAreMadeGood) {
    // One widget for all the steps, because what it remembers from one to the next is being
    // tested.
    StatusLine line(nullptr);
    const struct {
        unsigned online;
        // A running total, not the loss since the last call. Being in step at 391 settles those,
        // so 400 shows 400 - 391 = 9. A total that falls to 2 is counted from zero again.
        quint32 lostSoFar;
        const char* shown;
    } steps[] = {
        {Online::Connected | Online::Comparing, 391, "391 messages lost"},
        {Online::Connected | Online::InStep, 391, ""},
        {Online::Connected | Online::Comparing, 400, "9 messages lost"},
        {Online::Connected | Online::Comparing, 2, "2 messages lost"}, // of an editor started anew
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(step.lostSoFar);
        line.showDropped(step.lostSoFar);
        line.showLink(step.online);
        // Stays empty if no label ends in these words, which is what the step with InStep expects.
        QString shown;
        for (const QLabel* label : line.findChildren<QLabel*>())
            if (label->text().endsWith("messages lost")) shown = label->text();
        EXPECT_EQ(shown.toStdString(), step.shown);
    }
}
