/*
 * Runs the whole editor at several page sizes and checks the geometry of its windows after
 * opening, moving, folding, resizing and arranging them. The tests share one fixture, which opens
 * windows through the server and finds their frames by parent or title. Master is the reference:
 * the other windows must not have their heads beneath it, unless a test puts one there. Hiding and
 * showing again stands for a change of screen, and settle comes between an action and most of the
 * measurements.
 */
#include "addons/common/windowids.h"
#include "editorhost/windows/placement.h"
#include "tests/byhand.h"
#include "tests/windows/desk.h"
#include "tests/workspace/wholeeditor.h"
#include "utilities/layers.h"

#include <QMdiSubWindow>
#include <QScrollArea>
#include <QScrollBar>

// The whole editor on screens of several sizes: each of its windows is in view.

namespace {

constexpr QSize laptop(1366, 690), large(1920, 1000), small(800, 520);

class Workspace : public ::testing::Test, public WholeEditor {
protected:
    // Opens what the Windows menu offers.
    void openAll() {
        // Entries are numbered from 1, so the count itself is the last valid number.
        for (TAddOnDescriptor& addOn : editor->plugins())
            for (int n = 1; n <= addOn.plugin->menuEntryCount(nullptr); ++n) {
                const MenuEntry entry = menuEntry(*addOn.plugin, n, false);
                if (!entry || !entry->menuPath || !entry->menuPath->startsWith("&Windows")) continue;
                // Null beforehand, so that the assertion notices an opening that delivers nothing.
                // A failed assertion leaves openAll only; the calling test goes on.
                QWidget* window = nullptr;
                server().CS_openEditor(addOn.classId, n, &window, nullptr, true);
                ASSERT_TRUE(window) << qPrintable(*entry->menuPath);
                settle();
                EXPECT_TRUE(showsHead(*frameOf(window))) << qPrintable(*entry->menuPath);
                picture(entry->menuPath->section("[/]", 1));
            }
    }
    // Takes a copy because replace changes it in place. "[/]" has to go before the single slash:
    // "A[/]B/C" at width 1366 becomes "1366-A-B_C", where the other order would leave "[_]"
    // behind.
    void picture(QString name) {
        writePicture(*page,
                     QString("%1-%2").arg(page->width()).arg(name.replace("[/]", "-").replace('/', '_')));
    }

    // The cast is unchecked: the window's direct parent has to be its frame.
    static QMdiSubWindow* frameOf(QWidget* window) {
        return static_cast<QMdiSubWindow*>(window->parentWidget());
    }
    // The search result is dereferenced at once, so a frame with "Master" in its title has to
    // exist.
    QMdiSubWindow* master() {
        const QList<QMdiSubWindow*> all = frames();
        return *std::ranges::find_if(all, [](auto* each) { return each->windowTitle().contains("Master"); });
    }
    // The head is the upper left corner, at most 160 by 100: a frame of 600 by 90 is judged by 160
    // by 90. Only Master counts as covering, and it is exempt itself, as it would always intersect
    // its own geometry.
    bool showsHead(const QMdiSubWindow& window) {
        const QRect head(window.pos(), window.size().boundedTo({160, 100}));
        const bool covered = &window != master() && head.intersects(master()->geometry());
        return !covered && server().windows.workspace()->viewport()->rect().contains(head);
    }
};

} // namespace

TEST_F(Workspace, EveryWindowOpensInView) {
    for (const QSize& size : {large, laptop, small}) {
        SCOPED_TRACE(size.width());
        show(size); // with the windows of the larger screen
        // Checked before openAll, so that what came over from the previous size is judged by
        // itself.
        for (QMdiSubWindow* each : frames()) EXPECT_TRUE(showsHead(*each)) << qPrintable(each->windowTitle());
        picture("restored");
        openAll();
        hide();
    }
}

// The user has put it there. Only where Master itself has to move, the others make room.
TEST_F(Workspace, AWindowComesBackToWhereItWasBeneathMaster) {
    show(large);
    QWidget* window = nullptr;
    server().CS_openEditor(CLSID_MixOverview, 1, &window, nullptr, true);
    const QString title = window->windowTitle();
    // Looks the frame up by title at each call, as the pointer from the opening may not hold after
    // hide and show.
    const auto place = [&] {
        const QList<QMdiSubWindow*> all = frames();
        return (*std::ranges::find(all, title, &QMdiSubWindow::windowTitle))->geometry();
    };
    // Master's left edge when it stands flush with the right side of the large page.
    const int left = large.width() - master()->width();
    drag(*master(), {100, 12}, QPoint(left, 0) - master()->pos());
    // Starts 500 left of Master and is 600 wide, so 100 of it lie beneath Master.
    putByHand(*frameOf(window), {left - 500, 60, 600, frameOf(window)->height()});
    settle();
    const QRect before = place();
    ASSERT_TRUE(before.intersects(master()->geometry()));
    for (const QSize& size : {large, laptop}) {
        hide();
        show(size);
        // Both checks turn with the size: on the large page the place is kept, overlap included;
        // at 1366 Master can't stay at the right edge of 1920, so the window must have moved clear
        // of it.
        EXPECT_EQ(place() == before, size == large);
        EXPECT_EQ(place().intersects(master()->geometry()), size == large);
    }
}

TEST_F(Workspace, AFoldedOverviewOpensInFullHeight) {
    show(laptop);
    int heights[2] = {};
    for (int& height : heights) {
        QWidget* window = nullptr;
        server().CS_openEditor(CLSID_MixOverview, 1, &window, nullptr, true);
        settle();
        // Taken before folding, so both rounds measure the height as opened. The first round
        // closes the window folded, and the second must still get the full height.
        height = window->height();
        dynamic_cast<layerBase*>(window)->setLayerMask(0);
        EXPECT_LT(window->height(), height);
        server().windows.close(window);
        settle();
    }
    EXPECT_EQ(heights[1], heights[0]);
}

// The names stand at the foot, where a bar for scrolling takes its room.
TEST_F(Workspace, ANarrowOverviewReopensInFullHeight) {
    show(laptop);
    // The narrowed round comes first, so the second opens a window that was closed narrow.
    for (const bool narrowed : {true, false}) {
        QWidget* window = nullptr;
        server().CS_openEditor(CLSID_MixOverview, 1, &window, nullptr, true);
        settle();
        // Grabs the right edge 40 above the corner and pulls it 200 to the left, which leaves the
        // height alone.
        if (narrowed)
            drag(*frameOf(window), frameOf(window)->rect().bottomRight() - QPoint(1, 40), {-200, 0});
        settle();
        EXPECT_EQ(window->height(), window->maximumHeight());
        // A maximum of 0 means there is nothing to scroll to, so no part is hidden.
        EXPECT_EQ(window->findChild<QScrollArea*>()->verticalScrollBar()->maximum(), 0);
        server().windows.close(window);
        settle();
    }
}

// On a small screen the names stay in view, and at home everything is as it was.
TEST_F(Workspace, AnOverviewIsNoHigherThanTheViewAndKeepsItsHeight) {
    const auto overview = [&] {
        const QList<QMdiSubWindow*> all = frames();
        return *std::ranges::find(all, "CH 1-16", &QMdiSubWindow::windowTitle);
    };
    const auto showsFoot = [&] {
        // The foot is in view when the bar stands at its end, which also holds if there is nothing
        // to scroll, and the frame ends above the page's lower edge.
        const QScrollBar& bar = *overview()->widget()->findChild<QScrollArea*>()->verticalScrollBar();
        return bar.value() == bar.maximum() && overview()->geometry().bottom() < page->height();
    };
    show(large);
    const QRect whole = overview()->geometry();
    // First in whole height, then with the lower edge dragged up by 200; both must survive the
    // trip to the small page and back.
    for (const bool lower : {false, true}) {
        if (lower) drag(*overview(), overview()->rect().bottomRight() - QPoint(300, 1), {0, -200});
        settle();
        const QRect before = overview()->geometry();
        EXPECT_EQ(before.height(), whole.height() - (lower ? 200 : 0));
        for (const QSize& size : {small, large}) {
            hide();
            show(size);
            EXPECT_TRUE(showsFoot()) << size.width() << lower;
        }
        EXPECT_EQ(overview()->geometry(), before);
    }
    auto* const layers = dynamic_cast<layerBase*>(overview()->widget());
    const QPoint place = overview()->pos();
    // Folding, unfolding and folding again must not shift the frame, whose height is still 200
    // less from the loop above.
    for (const unsigned shown : {0u, ~0u, 0u}) layers->setLayerMask(shown), settle();
    EXPECT_EQ(overview()->pos(), place);
    layers->setLayerMask(~0u);
    // Unfolding brings back the whole height, not the reduced one.
    EXPECT_EQ(overview()->height(), whole.height());
}

TEST_F(Workspace, TilingAndCascadingCutNothingOff) {
    show(laptop);
    openAll();
    // Taken once before both arrangements, so neither tiling nor cascading may move Master.
    const QRect masterPlace = master()->geometry();
    for (const bool tiled : {true, false}) {
        tiled ? server().windows.tile() : server().windows.cascade();
        settle();
        picture(tiled ? "tiled" : "cascaded");
        EXPECT_EQ(master()->geometry(), masterPlace);
        for (QMdiSubWindow* each : frames()) {
            EXPECT_TRUE(showsHead(*each)) << qPrintable(each->windowTitle());
            // Both rectangles are in the frame's coordinates; a widget larger than the contents
            // would be cut off.
            EXPECT_TRUE(each->contentsRect().contains(each->widget()->geometry()))
                << qPrintable(each->windowTitle());
        }
    }
}
