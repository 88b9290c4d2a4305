/*
 * Opens the selected-channel window in its two forms, a main view that follows the console's
 * selection and locked views that keep a channel of their own, and drives them with mouse, wheel
 * and keys. Changes made in the memory reach a window later through the event loop, so tests wait
 * with eventually or settle before they look or act. Many tests change the channel or the meaning
 * of a control in the middle of a gesture or of typing, and check that no value lands in the wrong
 * place. The last ones compare a much-used window with a new one and open windows while another
 * thread writes.
 */
#include "editorhost/windows/strayinput.h"
#include "memapi/imemapixtnd.h"
#include "tests/events.h"
#include "tests/selectedchannel/desk.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/popup.h"

#include <gtest/gtest.h>

#include <QLabel>
#include <QLineEdit>
#include <QTest>

#include <random>

namespace {

QString nameIn(const std::unique_ptr<QWidget>& window) { return in<QLabel>(window, "channel_label").text(); }

TEST(SelectedChannel, mainViewFollowsTheConsoleAndLockedViewsDont) {
    Desk desk;
    desk.select(4);
    const auto main = desk.open(Desk::MainView);
    const auto locked = desk.open(Desk::AdditionalView);
    EXPECT_EQ(nameIn(main), "CH 5");
    EXPECT_EQ(main->windowTitle(), "Selected Channel");
    EXPECT_EQ(locked->windowTitle(), "Selected Channel [Locked]");
    EXPECT_TRUE(shows(main, "gateCue"));
    EXPECT_FALSE(shows(locked, "gateCue"));
    EXPECT_FALSE(in(locked, "csLibraryButton").isEnabled());

    // Channels count from 0 and the mixes begin at 56, so 58 is MIX 3. A mix lacks the mix sends
    // and the high-pass dial but has an output patch.
    desk.select(58);
    ASSERT_TRUE(eventually([&] { return nameIn(main) == "MIX 3"; }));
    EXPECT_FALSE(shows(main, "mixSends"));
    EXPECT_TRUE(shows(main, "csOutPatchPopup"));
    EXPECT_FALSE(shows(main, "HPFDial"));
    EXPECT_EQ(nameIn(locked), "CH 5");

    // Each view steps its own way.
    in<QAbstractButton>(main, "ChannelNext").animateClick();
    ASSERT_TRUE(eventually([&] { return nameIn(main) == "MIX 4"; }));
    // Stepping in the main view writes the console's selection. The locked view's step below moves
    // only itself and leaves this at 59.
    EXPECT_EQ(desk.get(Desk::selection, 0), 59);
    in<QAbstractButton>(locked, "ChannelPrev").animateClick();
    ASSERT_TRUE(eventually([&] { return nameIn(locked) == "CH 4"; }));
    EXPECT_EQ(desk.get(Desk::selection, 0), 59);
    // The items of this popup are numbered like the channels, so 82 goes to the selection
    // unchanged.
    in<CPopup>(main, "channelSelectPopup").setSelectionConfirm(82);
    ASSERT_TRUE(eventually([&] { return nameIn(main) == "MONO(C)"; }));
    EXPECT_EQ(desk.get(Desk::selection, 0), 82);
}

// Only a locked view hands a channel to the project. The main view gives nothing, so that
// reopening a project cannot move it away from the console's selection.
TEST(SelectedChannel, lockedViewsKeepTheirChannelInTheProject) {
    Desk desk;
    desk.select(2);
    const auto face = [&](const auto& window) {
        return desk.addOn().editorExtensionsOf(window.get(), nullptr);
    };
    const auto main = desk.open(Desk::MainView);
    const auto locked = desk.open(Desk::AdditionalView);
    locked->setProperty("channel", 57);
    QVariant kept;
    face(main)->getPrivateData(&kept);
    EXPECT_FALSE(kept.isValid());
    face(locked)->getPrivateData(&kept);
    EXPECT_EQ(kept, 57);

    const auto again = desk.open(Desk::AdditionalView);
    // The rows build on each other: the first sets 57, and the rest, being below the range, above
    // it or no number at all, must leave it there.
    for (const auto& [data, channel] : {std::pair(QVariant(57), 57), {-1, 57}, {500, 57}, {QVariant(), 57}}) {
        face(again)->setPrivateData(data);
        EXPECT_TRUE(eventually([&] { return channelOf(again) == channel; }));
    }
    // The main view accepts foreign data without an error but stays on the console's channel.
    EXPECT_EQ(face(main)->setPrivateData(60), S_OK);
    EXPECT_EQ(channelOf(main), 2);
}

// With the smaller model the inputs from index 32 to 47 are gone. A view on one of them moves to
// 48, the first stereo input, instead of showing a channel that the console lacks.
TEST(SelectedChannel, leavesOutWhatA32ChannelConsoleLacks) {
    Desk desk;
    const auto locked = desk.open(Desk::AdditionalView);
    locked->setProperty("channel", 40);
    ASSERT_TRUE(eventually([&] { return nameIn(locked) == "CH41"; }));
    desk.setModel48(false);
    ASSERT_TRUE(eventually([&] { return nameIn(locked) == "STIN1L"; }));
    // Index 31 is the last mono input left, so the next step has to jump over sixteen numbers to
    // 48.
    locked->setProperty("channel", 31);
    in<QAbstractButton>(locked, "ChannelNext").animateClick();
    EXPECT_TRUE(eventually([&] { return channelOf(locked) == 48; }));
    EXPECT_FALSE(in<CPopup>(locked, "channelSelectPopup").labels().contains("CH33"));
    EXPECT_FALSE(in<CPopup>(locked, "csInPatchPopup").labels().contains("IN33"));
    // The same correction applies to a channel set from outside, as when a project of the larger
    // model is loaded.
    locked->setProperty("channel", 40);
    EXPECT_EQ(channelOf(locked), 48);
}

// A notch moves a level as far as that of a fader, and a pan by one step.
TEST(SelectedChannel, turnsSendsWithTheWheel) {
    Desk desk;
    const auto window = desk.open(Desk::MainView);
    constexpr int input = 0, matrix = 72;
    // The rows share one console, so their order matters. The level to mix 1 goes from 0 to 10,
    // with Shift to 11, and then to 21 by mixDial_2, which shows it while the mixes are paired;
    // the row after finds 21 at mixDial_1 again. When paired, mixDial_1 is the pan of an input and
    // moves by 1, but for a matrix it stays a level and moves by 10.
    const struct {
        int channel;
        bool paired; // mixes 1 and 2
        const char* dial;
        Qt::KeyboardModifiers held;
        int before, steps;
    } cases[] = {
        {input, false, "mixDial_1", {}, 0, 10},    {input, false, "mixDial_1", Qt::ShiftModifier, 10, 1},
        {input, false, "matrixDial_2", {}, 0, 10}, {input, true, "mixDial_1", {}, 0, 1},
        {input, true, "mixDial_2", {}, 11, 10},    {input, false, "mixDial_1", {}, 21, 10},
        {matrix, true, "mixDial_1", {}, 0, 10},    {matrix, false, "stereoDial_1", {}, 0, 10},
        {input, false, "DirectDial", {}, 823, 10}, {input, false, "PanDial", {}, 0, 1},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(testing::Message() << row.dial << " of " << row.channel << ", paired " << row.paired);
        desk.select(row.channel);
        // Pair 0 joins mixes 1 and 2. It is written for each row, as the row before may have left
        // it the other way.
        desk.set("kMixPair/kPair", 0, row.paired);
        settle();
        auto& dial = in<CDial>(window, row.dial);
        // A dial that gets another parameter takes no notch before it shows that.
        ASSERT_TRUE(eventually([&] { return dial.value() == row.before; }));
        // An angle of 120 is one notch in Qt's units. The modifiers travel in the event itself, so
        // no key has to be pressed.
        QWheelEvent notch({5, 5}, dial.mapToGlobal(QPointF(5, 5)), {}, {0, 120}, {}, row.held,
                          Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&dial, &notch);
        EXPECT_EQ(dial.value() - row.before, row.steps);
    }
}

// The console may select another channel while the user has his hands on this one.
TEST(SelectedChannel, doesNothingToAChannelThatWasMeantForAnother) {
    // Four gestures are cut short by a change of channel: a drag, a number being typed, a run of
    // the wheel and the keyboard focus. In the first three nothing may be written to the newly
    // shown channel.
    Desk desk;
    desk.set("kInputFader/kFader", 0, 500);
    const auto window = desk.open(Desk::MainView);
    window->show();
    QWidget& fader = in(window, "stereoFader");
    // Sends the mouse to the native window, not to the fader, so that Qt picks the receiver as it
    // does for a real mouse and keeps a drag with the widget that was pressed. The height is
    // therefore converted from the fader to the window.
    const auto mouse = [&](auto act, int height) {
        act(window->windowHandle(), fader.mapTo(window.get(), QPoint(8, height)));
        QCoreApplication::processEvents();
    };
    const auto press = [](QWindow* on, QPoint at) { QTest::mousePress(on, Qt::LeftButton, {}, at); };
    const auto move = [](QWindow* on, QPoint at) { QTest::mouseMove(on, at); };
    const auto release = [](QWindow* on, QPoint at) { QTest::mouseRelease(on, Qt::LeftButton, {}, at); };
    const auto selectOther = [&](int channel) {
        desk.select(channel);
        ASSERT_TRUE(eventually([&] { return nameIn(window) == (channel ? "CH 2" : "CH 1"); }));
    };
    const int before = desk.get("kInputFader/kFader", 1);
    ASSERT_TRUE(eventually([&] { return in<CFader>(window, "stereoFader").value() == 500; }));

    // Has to hit the handle, whose place depends on the value; hence the wait for 500 above.
    mouse(press, in<CFader>(window, "stereoFader").sliderRect().center().y());
    mouse(move, 30);
    EXPECT_GT(desk.get("kInputFader/kFader", 0), 500);
    // The button is still down here. The further move and the release belong to a drag that began
    // on channel 0 and must not set the fader of channel 1.
    selectOther(1);
    mouse(move, 60);
    mouse(release, 60);
    EXPECT_EQ(desk.get("kInputFader/kFader", 1), before);

    QTest::mouseDClick(&in(window, "faderFaderDisplay"), Qt::LeftButton); // nothing is typed yet
    // The field was opened for channel 1. The keys typed next go to whatever has the focus then,
    // and may not reach the fader of channel 0.
    selectOther(0);
    const int moved = desk.get("kInputFader/kFader", 0);
    QTest::keyClicks(QApplication::focusWidget(), "-20\r");
    EXPECT_EQ(desk.get("kInputFader/kFader", 0), moved);

    // The wheel goes on turning for a while before the hand has understood.
    const StrayInput filter(nullptr);
    QWidget& gain = in(window, "eqG_2");
    // The time is made up and handed over in the events, so the pauses between notches need no
    // real waiting.
    quint64 now = 1000;
    const auto turn = [&](quint64 pause) {
        const QPointF at = gain.rect().center();
        QWheelEvent notch(at, gain.mapToGlobal(at), {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
        notch.setTimestamp(now += pause);
        QCoreApplication::sendEvent(&gain, &notch);
    };
    // Begins the run on channel 0, so that the notches after the change count as its continuation.
    turn(0);
    selectOther(1);
    // Nine notches 100 ms apart last 900 ms, and still none is taken: what counts is the pause
    // between two notches, not the time since the change. The 1000 ms pause below ends the run,
    // and that notch turns the gain.
    for (int i = 0; i < 9; ++i) turn(100);
    EXPECT_EQ(desk.get("kInputEQ/kEQ2G", 1), 0);
    turn(1000);
    EXPECT_GT(desk.get("kInputEQ/kEQ2G", 1), 0);
    selectOther(0);

    // Nor do the keys go to a neighbour of the control that another channel lacks.
    in(window, "HPFDial").setFocus();
    // A mix has no high-pass dial. When a focused widget is hidden Qt passes the focus on, and the
    // next arrow key would then turn some neighbour; the window itself has to take it.
    desk.select(56);
    ASSERT_TRUE(eventually([&] { return !shows(window, "HPFDial"); }));
    EXPECT_EQ(QApplication::focusWidget(), window.get());
}

// Somebody who types has his eyes on the keys. His text is for the channel that he began with, and not lost.
TEST(SelectedChannel, staysWithItsChannelWhileSomebodyTypes) {
    // Both are kept in variables since the rows compare and write them by name; the table states
    // for each ending whether the text has to arrive.
    constexpr ParameterNamed name = "kNameInputChannel/kNameShort1", fader = "kInputFader/kFader";
    const struct {
        const char* field;
        const char* typed;
        Qt::Key end; // or a click elsewhere
        ParameterNamed value;
        // Return and a click elsewhere take the text over, Escape drops it. In each case the
        // window may go to the other channel only afterwards.
        bool taken;
    } cases[] = {{"ch_name", "Vox", Qt::Key_Return, name, true},
                 {"ch_name", "Kick", Qt::Key_Escape, name, false},
                 {"ch_name", "Bass", Qt::Key_unknown, name, true},
                 {"faderFaderDisplay", "-20", Qt::Key_Return, fader, true},
                 {"faderFaderDisplay", "-30", Qt::Key_Escape, fader, false}};
    Desk desk;
    const auto window = desk.open(Desk::MainView);
    window->show();
    ASSERT_TRUE(eventually([&] { return window->isActiveWindow(); }));
    for (const auto& [field, typed, end, value, taken] : cases) {
        SCOPED_TRACE(typed);
        // Compares the text, as two const char pointers would only be compared by address. The
        // name is opened by one click on the popup that covers it, a number by a double click on
        // its display.
        if (field == std::string_view("ch_name"))
            QTest::mouseClick(&in(window, "ch_popup"), Qt::LeftButton, {}, in(window, field).pos());
        else
            QTest::mouseDClick(&in(window, field), Qt::LeftButton);
        QTest::keyClicks(QApplication::focusWidget(), typed);
        desk.select(1);
        // Flipping the lowest bit is sure to give another value, so the rename is a real change
        // whatever the name was before. It may neither end the typing nor replace the text.
        desk.set(name, 0, desk.get(name, 0) ^ 1); // it is renamed there as well
        settle();
        // Read after the rename, so that any further difference in channel 0 comes from the typed
        // text alone.
        const int before = desk.get(value, 0), ofOther = desk.get(value, 1);
        // The console is already on channel 2 of the list, but the window waits for the end of the
        // typing.
        EXPECT_EQ(nameIn(window), "CH 1");
        if (end == Qt::Key_unknown)
            QTest::mouseClick(window.get(), Qt::LeftButton, {}, QPoint(1, 1));
        else
            QTest::keyClick(QApplication::focusWidget(), end);
        EXPECT_EQ(desk.get(value, 0) != before, taken);
        EXPECT_EQ(desk.get(value, 1), ofOther);
        EXPECT_TRUE(eventually([&] { return nameIn(window) == "CH 2"; }));
        // Brings the window back, because the next row types into channel 0 again.
        desk.select(0);
        ASSERT_TRUE(eventually([&] { return nameIn(window) == "CH 1"; }));
    }
}

// The console may also give a dial another meaning while a number is typed for it.
TEST(SelectedChannel, takesNoNumberForWhatItWasNotTypedFor) {
    // Each row opens a display, then changes what its dial stands for. In the first, pairing turns
    // the dial from the level to mix 1 into the pan of mixes 1 and 2, so a 10 meant as a level
    // must not become a pan.
    const struct {
        const char* display;
        ParameterNamed change;
        int to;
        ParameterNamed other;
    } cases[] = {{"mixDialDisplay_1", "kMixPair/kPair", 1, "kInputToMixPan/kMix0102Pan"},
                 {"eqG_4Display", "kInputEQ/kEQ4Type", 2, "kInputEQ/kEQ4LPFOn"},
                 {"gateRangeDisplay", "kInputDynamics1/kDynaType", 2, "kInputDynamics1/kDynaRatio"}};
    Desk desk;
    const auto window = desk.open(Desk::MainView);
    window->show();
    ASSERT_TRUE(eventually([&] { return window->isActiveWindow(); }));
    for (const auto& [display, change, to, other] : cases) {
        QTest::mouseDClick(&in(window, display), Qt::LeftButton);
        // Keeps the editor that was opened for the old meaning, so that Return goes to it even if
        // the focus has moved since.
        auto* const field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        ASSERT_TRUE(field) << display;
        QTest::keyClicks(field, "10");
        desk.set(change, 0, to);
        settle();
        // Read after the change, because the change itself may set the other parameter; only the
        // effect of Return is in question.
        const int before = desk.get(other, 0);
        QTest::keyClick(field, Qt::Key_Return);
        EXPECT_EQ(desk.get(other, 0), before) << display;
    }
}

TEST(SelectedChannel, pairsPanTheirSendsTogether) {
    Desk desk;
    const auto window = desk.open(Desk::MainView);
    auto& send = in<CDial>(window, "mixDial_1");
    // Taken while the mixes are unpaired, when the dial holds the level element; the pan element
    // is expected to be the next number.
    const auto [level, pan] = std::pair(send.element, short(send.element + 1)); // kInputToMix, kInputToMixPan
    desk.set("kMixPair/kPair", 0, 1);
    EXPECT_TRUE(eventually([&] { return send.element == pan; }));
    EXPECT_EQ(send.tableId(), 2);
    EXPECT_TRUE(shows(window, "mixPair_1"));
    desk.set("kMixPair/kPair", 0, 0);
    EXPECT_TRUE(eventually([&] { return send.element == level; }));
    EXPECT_FALSE(shows(window, "mixPair_1"));
}

// Fifty rounds of four bands make 200 changes, which the dial has to gather into a single repaint.
// Painting for each one would hold up the window when a scene is recalled.
TEST(SelectedChannel, showsManyChangesAtOnce) {
    Desk desk;
    const auto window = desk.open(Desk::MainView);
    window->show();
    ASSERT_TRUE(eventually([&] { return window->isVisible(); }));
    // Lets the paints of opening the window pass before the counting begins.
    settle();
    Paints paints(in(window, "eqG_4"));
    for (int gain = 1; gain <= 50; ++gain)
        for (const ParameterNamed band : std::initializer_list<ParameterNamed>{
                 "kInputEQ/kEQ1G", "kInputEQ/kEQ2G", "kInputEQ/kEQ3G", "kInputEQ/kEQ4G"})
            desk.set(band, 0, gain);
    ASSERT_TRUE(eventually([&] { return in<CDial>(window, "eqG_4").value() == 50; }));
    // Gives a late second paint the chance to arrive; without this the count could be read too
    // early.
    settle();
    EXPECT_EQ(paints.count, 1);
}

// Drives one window through random changes and compares it, pixel by pixel, with a window opened
// afterwards on the same state. A control that keeps something from an earlier channel or type
// shows up as a difference. The old window lives through all sixty rounds, so its history grows.
TEST(SelectedChannel, looksLikeANewWindowWhateverCameBefore) {
    // A row gives the number of instances to write and the values to choose from. Writing a value
    // outside its list would test states that the table does not intend.
    const struct {
        ParameterNamed name;
        int channels;
        std::vector<int> values;
    } changes[] = {
        {Desk::selection, 1, {0, 13, 49, 56, 57, 72, 73, 80, 82}},
        {"kInputDynamics1/kDynaType", 56, {0, 1, 2, 3}},
        {"kInputDynamics2/kDynaType", 56, {2, 4, 5, 6}},
        {"kMixDynamics/kDynaType", 16, {2, 3, 4, 5}},
        {"kStereoDynamics/kDynaType", 3, {2, 3, 4, 5}},
        {"kInputDynamics1/kDynaOn", 56, {0, 1}},
        {"kInputDynamics1/kDynaFilterType", 56, {0, 1, 2}},
        {"kInputEQ/kEQ4Type", 56, {0, 1, 2}},
        {"kMixEQ/kEQ1Type", 16, {0, 1, 2}},
        {"kInputStMonoLCR/kStMonoLCR", 56, {0, 1}},
        {"kMixPair/kPair", 2, {0, 1}},
        {"kMatrixPair/kPair", 2, {0, 1}},
        {"kMixBusType/kBusType", 16, {0, 1, 2}},
        {"kSetupMeterSetup/kMeterSetupInpPoint", 1, {0, 1, 2}},
        {"kPatchOutOmniOutSrc/kOmniOut", 16, {0, 1, 31, 44, 57}},
        {"kBackupInputHA/kHAConnected", 56, {0, 1}},
    };
    Desk desk;
    const auto window = desk.open(Desk::MainView);
    window->show();
    // The fixed seed gives the same sequence in each run, so a failure can be repeated.
    std::mt19937 chance(1);
    // Uses the remainder and not a standard distribution, whose results may differ between
    // libraries. The count must not be 0.
    const auto below = [&](std::size_t count) { return int(chance() % count); };
    // Hides the shared settle inside this test. It turns the event loop ten times without waiting,
    // which keeps sixty rounds short.
    const auto settle = [] {
        for (int turn = 0; turn < 10; ++turn) QCoreApplication::processEvents();
    };
    for (int round = 0; round < 60; ++round) {
        std::string last;
        for (int i = 0; i < 8; ++i) {
            const auto& [name, channels, values] = changes[below(std::size(changes))];
            // All channels at once, or the one that is shown would hardly be met.
            const int value = values[std::size_t(below(values.size()))];
            for (int channel = 0; channel < channels; ++channel) desk.set(name, channel, value);
            last += std::string(name.name) + " " + std::to_string(value) + "; ";
            // Half of the time the window digests the change at once; otherwise several changes
            // reach it together, which takes another path through its updates.
            if (below(2)) settle();
        }
        settle();
        // Built from the final state only, so it has no history and serves as the standard.
        const auto fresh = desk.open(Desk::MainView);
        fresh->show();
        settle();
        for (QWidget* each : {window.get(), fresh.get()}) each->setFocus(); // or one would mark a control
        // On a busy machine the last news may still be on its way.
        ASSERT_TRUE(eventually([&] { return window->grab().toImage() == fresh->grab().toImage(); }))
            << "channel " << channelOf(window) << " after " << last;
    }
}

// Opens a hundred windows, in turn of both kinds, while another thread keeps writing to the memory
// they read. There is little to compare; the test passes if construction, showing and destruction
// survive it.
TEST(SelectedChannel, canBeOpenedWhileItsParametersChange) {
    Desk desk;
    // Atomic because the worker reads it while this thread writes it.
    std::atomic<bool> done = false;
    std::thread worker([&] {
        for (int value = 0; !done; ++value) {
            // The three writes run at different speeds: the first value changes each time through
            // 0 to 99, the second each seventh time through 0 to 3, and the third each fiftieth
            // time through 0 to 82.
            desk.memory().MAPI_setValue(60, 22, 0, value % 100, 0x7FF, 1);
            desk.memory().MAPI_setValue(54, 1, 0, value / 7 % 4, 0x7FF, 1);
            if (value % 50 == 0) desk.memory().MAPI_setValue(305, 18, 0, value / 50 % 83, 0x7FF, 1);
        }
    });
    // Nothing in this loop may leave the test early, as with an ASSERT: destroying a thread that
    // has not been joined ends the program.
    for (int i = 0; i < 100; ++i) {
        const auto window = desk.open(i % 2 ? Desk::MainView : Desk::AdditionalView);
        window->show();
        QCoreApplication::processEvents();
    }
    // Must come before the join, which would otherwise wait forever for a loop that has no other
    // end.
    done = true;
    worker.join();
}

} // namespace
