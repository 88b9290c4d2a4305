#include "memapi/patchindex.h"
#include "tests/events.h"
#include "tests/patch/patching.h"
#include "widgets/controls/grid/grid.h"

namespace {

CGrid& gridOf(const std::unique_ptr<QWidget>& window, int number) {
    return *window->findChildren<CGrid*>().at(number);
}

void click(CGrid& grid, int row, int column) {
    QRect cell;
    grid.index2PixelRect({column, row}, cell);
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        QMouseEvent event(type, cell.center(), grid.mapToGlobal(cell.center()), Qt::LeftButton,
                          type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::NoModifier);
        QCoreApplication::sendEvent(&grid, &event);
    }
}

struct Cell {
    const char* addOn;
    int grid, row, column;
    ParameterNamed parameter;
    int channel, value;
    bool model48 = true;
};

constexpr char in[] = "kPatchInInput/kPatchIn", omni[] = "kPatchOutOmniOutSrc/kOmniOut";

const Cell cells[] = {
    {"talvo2_inputpatch_addon", 0, 0, 119, in, 0, 120},
    {"talvo2_inputpatch_addon", 0, 55, 3, in, 55, 4},
    {"talvo2_inputpatch_addon", 0, 0, 32, in, 0, 49, false},
    {"talvo2_inputpatch_addon", 0, 32, 31, in, 48, 32, false},
    {"talvo2_outputpatch_addon", 0, 0, 0, omni, 0, 1},
    {"talvo2_outputpatch_addon", 0, 29, 81, "kPatchOutD2trSrc/kD2trOut", 1, 30},
    {"talvo2_outputpatch_addon", 0, 26, 65, "kPatchOutRackSrc/kRackIn2", 0, 27},
    {"talvo2_directoutpatch_addon", 0, 47, 63, "kPatchOutSlotOutSrc/kSlotOut16", 2, 78},
    {"talvo2_inputinsertpatch_addon", 0, 2, 48, "kPatchOutRackSrc/kRackIn1", 0, 81},
    {"talvo2_inputinsertpatch_addon", 1, 0, 0, "kPatchInInsertInput/kPatchIn", 0, 57},
    {"talvo2_outputinsertpatch_addon", 0, 0, 0, "kPatchOutSlotOutSrc/kSlotOut1", 0, 127},
    {"talvo2_outputinsertpatch_addon", 1, 24, 63, "kPatchInInsertStereo/kPatchIn", 0, 120},
};

TEST(PatchGrids, patchWhatTheirRowsAndColumnsSay) {
    for (const Cell& cell : cells) {
        SCOPED_TRACE(std::string(cell.addOn) + " " + cell.parameter.name);
        PatchDesk desk(cell.addOn);
        desk.setModel48(cell.model48);
        desk.preferences.values[13] = 0;
        const auto window = desk.open(1);
        CGrid& grid = gridOf(window, cell.grid);
        desk.set(cell.parameter, cell.channel, 0);
        click(grid, cell.row, cell.column);
        EXPECT_EQ(desk.get(cell.parameter, cell.channel), cell.value);
        click(grid, cell.row, cell.column);
        EXPECT_EQ(desk.get(cell.parameter, cell.channel), 0);
        desk.memory().MAPI_performUndoRedo(true);
        EXPECT_EQ(desk.get(cell.parameter, cell.channel), cell.value);
    }
}

TEST(PatchGrids, leaveOutWhatTheMonitorCantFeed) {
    PatchDesk desk("talvo2_outputpatch_addon");
    const auto window = desk.open(1);
    desk.set("kPatchOutRackSrc/kRackIn1", 0, 0);
    click(gridOf(window, 0), 27, 64);
    EXPECT_EQ(desk.get("kPatchOutRackSrc/kRackIn1", 0), 0);
}

TEST(PatchGrids, askBeforeAPatchIsLost) {
    PatchDesk desk("talvo2_directoutpatch_addon");
    const auto window = desk.open(1);
    CGrid& grid = gridOf(window, 0);
    const auto choose = [&](int row) { return [&grid, row] { click(grid, row, 0); }; };
    desk.set(omni, 0, 1);
    const QStringList question{"Change patch?\n[OMNI 1] : MIX1 -> DIR CH1"};
    EXPECT_EQ(questionsDuring(choose(0), {no}), question);
    EXPECT_EQ(desk.get(omni, 0), 1);
    EXPECT_EQ(questionsDuring(choose(0), {yes}), question);
    EXPECT_EQ(desk.get(omni, 0), 31);
}

// One click may silence a side of the hall, even the one that was to bring the window forward.
TEST(PatchGrids, askBeforeAPatchIsTakenAway) {
    for (const Cell& cell : cells) {
        SCOPED_TRACE(std::string(cell.addOn) + " " + cell.parameter.name);
        PatchDesk desk(cell.addOn);
        desk.setModel48(cell.model48);
        const auto window = desk.open(1);
        desk.set(cell.parameter, cell.channel, cell.value);
        const auto choose = [&] { click(gridOf(window, cell.grid), cell.row, cell.column); };
        EXPECT_TRUE(questionsDuring(choose, {no}).join('|').endsWith("-> NONE"));
        EXPECT_EQ(desk.get(cell.parameter, cell.channel), cell.value);
        EXPECT_EQ(questionsDuring(choose, {yes}).size(), 1);
        EXPECT_EQ(desk.get(cell.parameter, cell.channel), 0);
    }
}

// The user has agreed to something else than what would happen now.
TEST(PatchGrids, askAgainWhenTheConsoleWasFaster) {
    PatchDesk desk("talvo2_directoutpatch_addon");
    const auto window = desk.open(1);
    desk.set(omni, 0, 1);
    const auto console = [&](int value) {
        return [&desk, value](QMessageBox& box) {
            desk.set(omni, 0, value);
            yes(box);
        };
    };
    const auto choose = [&] { click(gridOf(window, 0), 0, 0); };
    EXPECT_EQ(questionsDuring(choose, {console(2), no}).value(1),
              "Change patch?\n[OMNI 1] : MIX2 -> DIR CH1");
    EXPECT_EQ(desk.get(omni, 0), 2);
    EXPECT_EQ(questionsDuring(choose, {console(31)}).size(), 1);
    EXPECT_EQ(desk.get(omni, 0), 31);
}

TEST(PatchGrids, tellWhichEqualizerHasAnInsertAlready) {
    PatchDesk desk("talvo2_inputinsertpatch_addon");
    for (int rack = 0; rack < 8; ++rack)
        for (const ParameterNamed& side : {patches::rackInputs.first, patches::rackInputs.first.next(1)})
            desk.set(side, rack, 0);
    desk.set("kRackMount/kRackMountType", 0, 1);
    desk.set("kRackMount/kRackMountType", 2, 2);
    desk.set("kPatchOutRackSrc/kRackIn2", 2, 83);
    const auto window = desk.open(1);
    EXPECT_EQ(questionsDuring([&] { click(gridOf(window, 0), 4, 48); }, {yes}),
              QStringList{"Change patch?\n[RACK1A] : NONE -> INS CH5\n\n"
                          "RACK3B is already patched to INS OUT CH5"});
    EXPECT_EQ(desk.get("kPatchOutRackSrc/kRackIn1", 0), 83);
}

// The question stands on the page; both go with their window.
TEST(PatchGrids, surviveTheEndOfTheirWindowUnderAQuestion) {
    PatchDesk desk("talvo2_directoutpatch_addon");
    auto window = desk.open(1);
    desk.set(omni, 0, 1);
    CGrid& grid = gridOf(window, 0);
    questionsDuring([&] { click(grid, 0, 0); }, {[&](QMessageBox&) { window.reset(); }});
    EXPECT_EQ(desk.get(omni, 0), 1);
}

TEST(PatchPages, OpenAtTheFirstPatch) {
    PatchDesk desk("talvo2_inputpatch_addon");
    constexpr int channel = 50, port = 70;
    for (int each = 0; each < 56; ++each) desk.set(in, each, each == channel ? port : 0);
    const auto window = desk.open(1);
    window->show();
    const auto isInSight = [&](int row, int column) {
        const CGrid& grid = gridOf(window, 0);
        QRect cell;
        grid.index2PixelRect({column, row}, cell);
        return grid.visibleRegion().contains(cell.center());
    };
    EXPECT_TRUE(isInSight(channel, port - 1));
    desk.setModel48(false); // which lacks 16 channels and their ports
    EXPECT_TRUE(eventually([&] { return gridOf(window, 0).verCount() == 104; }));
    EXPECT_TRUE(isInSight(channel - 16, port - 17));
}

// A whole group of ports is wider than the room for it.
TEST(PatchPages, OpenAtTheFirstPatchInASmallWindow) {
    PatchDesk desk("talvo2_inputinsertpatch_addon");
    constexpr int channel = 2, column = 15;
    desk.set("kPatchInInsertInput/kPatchIn", channel, patches::SlotIns + column);
    const auto window = desk.open(1);
    window->resize(window->minimumSize());
    window->show();
    const CGrid& returns = gridOf(window, 1);
    QRect cell;
    returns.index2PixelRect({column, channel}, cell);
    EXPECT_TRUE(returns.visibleRegion().contains(cell.center()));
}

// The grid loses the focus when the page's rows are gone already; the address sanitizer would tell.
TEST(PatchPages, goWhileTheirCursorShows) {
    for (const char* page : {"inputpatch", "outputpatch", "inputinsertpatch"}) {
        PatchDesk desk(QString("talvo2_%1_addon").arg(page).toLatin1());
        QWidget frame;
        auto window = desk.open(1);
        window->setParent(&frame);
        frame.show();
        frame.activateWindow();
        for (const bool model48 : {false, true}) {
            CGrid& grid = gridOf(window, 0);
            grid.setFocus();
            ASSERT_TRUE(eventually([&] { return grid.hasFocus(); }));
            QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, Qt::NoModifier);
            QCoreApplication::sendEvent(&grid, &down);
            if (model48) window.reset();
            desk.setModel48(model48);
            settle();
        }
    }
}

// Changes of the console are still on their way to windows that are closed, or built anew for another model.
TEST(PatchPages, comeAndGoWhileTheConsoleChanges) {
    for (const char* page : {"inputpatch", "outputpatch", "directoutpatch", "inputinsertpatch",
                             "outputinsertpatch", "patchlist"}) {
        PatchDesk desk(QString("talvo2_%1_addon").arg(page).toLatin1());
        for (int i = 0; i < 4; ++i) {
            auto window = desk.open(1);
            window->show();
            desk.set(in, i, i);
            desk.set(omni, i, i);
            desk.setModel48(i % 2);
            if (i > 1) QCoreApplication::processEvents();
            desk.set(omni, i, 0);
            window.reset();
            QCoreApplication::processEvents();
        }
    }
}

TEST(InputPatch, setsAllAsOneStep) {
    PatchDesk desk("talvo2_inputpatch_addon");
    const auto window = desk.open(1);
    ScriptedDialogs user;
    const auto press = [&](const char* key) { window->findChild<QAbstractButton*>(key)->click(); };
    user.answers = {ScriptedDialogs::No, ScriptedDialogs::Yes, ScriptedDialogs::Yes};
    desk.set(in, 5, 44);
    press("clearAllButton");
    EXPECT_EQ(desk.get(in, 5), 44);
    press("clearAllButton");
    EXPECT_EQ(desk.get(in, 5), 0);
    EXPECT_EQ(desk.get(in, 55), 0);
    desk.memory().MAPI_performUndoRedo(true);
    EXPECT_EQ(desk.get(in, 5), 44);
    press("presetButton");
    EXPECT_EQ(desk.get(in, 47), 48);
    EXPECT_EQ(desk.get(in, 48), 113);
    EXPECT_EQ(desk.get(in, 55), 120);
}

} // namespace
