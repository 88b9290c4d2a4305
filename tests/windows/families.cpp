/*
 * Opens the three example plug-ins on a test console and checks what each family of windows
 * promises. Sheets must bind keys to the right channels, strips must follow the console and fold,
 * and tabs must make their pages late. The fixture loads all three plug-ins for each test, because
 * the tabs open the other two. The last test needs no window: it checks that a group of changes is
 * undone as one.
 */
#include "tests/windows/desk.h"
#include "tests/windows/examples.h"

#include "addons/common/stripwindow.h"
#include "addons/common/tabwindow.h"
#include "memapi/undostep.h"

#include <gmock/gmock.h>

#include <QAbstractButton>

namespace {

class Families : public ::testing::Test {
protected:
    // The order fixes the indices that open() takes: 0 is the sheet, 1 the strips, 2 the tabs.
    Families() {
        for (const auto make : {examples::makeSheet, examples::makeStrips, examples::makeTabs}) {
            addOns.push_back(make());
            desk.add(addOns.back());
        }
    }
    template <class Window = QWidget> std::unique_ptr<Window> open(int addOn, int entry = 1) {
        return std::unique_ptr<Window>(dynamic_cast<Window*>(desk.open(*addOns[addOn], entry).release()));
    }
    // Settles afterwards, so that a test can look at the window straight away.
    void set(ParameterNamed parameter, int channel, int value) {
        desk.set(parameter, channel, value);
        settle();
    }
    int get(ParameterNamed parameter, int channel) { return desk.get(parameter, channel); }

    Desk desk;
    std::vector<AddOn*> addOns;
};

TEST_F(Families, ASheetsKeysBelongToTheirChannels) {
    const auto window = open<EditorWindow>(0);
    EXPECT_TRUE(window->widgets().errors().isEmpty()) << qPrintable(window->widgets().errors().join('\n'));
    writePicture(*window, "example-sheet");
    // Object names count from 1, channels from 0: key 30 belongs to channel 29.
    const auto* key = window->widgets().get<QAbstractButton>("safe_%1", 30);
    // Index 29 is 2 * 12 + 5, so row 2 and column 5. Five steps of 28 pass one group of four,
    // which adds a gap of 6.
    EXPECT_EQ(key->geometry(), QRect(60 + 5 * 28 + 6, 40 + 2 * 18, 24, 13));
    set("kMuteSafeInput/kMuteSafeOn", 29, 1);
    EXPECT_TRUE(key->isChecked());
    EXPECT_FALSE(window->widgets().get<QAbstractButton>("safe_%1", 29)->isChecked());
}

TEST_F(Families, StripsFollowTheirChannelsAndFoldTogether) {
    const auto window = open<StripWindow>(1);
    window->show();
    const auto& strips = window->strips();
    ASSERT_EQ(strips.size(), 4u);
    EXPECT_TRUE(strips[1]->widgets().errors().isEmpty());
    EXPECT_EQ(strips[1]->widgets().get("number")->property("text"), "10");
    set("kInputOn/kChannelOn", 9, 1);
    set("kInputOn/kChannelOn", 10, 0);
    EXPECT_FALSE(strips[1]->widgets().get("pan")->isHidden());
    EXPECT_TRUE(strips[2]->widgets().get("pan")->isHidden());

    writePicture(*window, "example-strips");
    // Four strips of 60 side by side.
    EXPECT_EQ(window->maximumSize(), QSize(240, 94));
    window->setLayerHidden(0, true);
    // Without the EQ's 20, 94 becomes 74, and the fader section moves up from 64 to 44.
    EXPECT_EQ(window->height(), 74);
    EXPECT_TRUE(strips[3]->widgets().get("EQ")->isHidden());
    EXPECT_EQ(strips[3]->widgets().get("Fader")->y(), 44);
    window->setLayerMask(0);
    // No bit is set, yet the fader's 30 remain, as it isn't a layer that can be hidden.
    EXPECT_EQ(window->height(), 30);
    QVariant saved;
    window->getPrivateData(&saved);
    EXPECT_EQ(saved.toUInt(), 0u);
    // The saved value is the layer mask, so all bits set brings every layer back.
    window->setPrivateData(~0u);
    settle();
    EXPECT_EQ(window->height(), 94);
    window->resize(240, 50); // made smaller by hand
    window->layerHandler()->showAll();
    // Showing all layers must restore the full height even when no layer was hidden.
    EXPECT_EQ(window->height(), 94);
    EXPECT_STREQ(window->layerName(1), "Pan");
    EXPECT_EQ(window->layerName(2), nullptr);
}

TEST_F(Families, StripsOpenWithTheUsersLayers) {
    const auto first = open<StripWindow>(1);
    // Bit 0 is the EQ, so only the pan is folded away.
    first->setLayerMask(1);
    first->layerHandler()->setDefault();
    const auto next = open<StripWindow>(1);
    EXPECT_EQ(next->layerMask(), 1u);
    EXPECT_EQ(next->height(), first->height());
    // Makes all layers the default again, so that windows opened later don't start folded.
    next->setLayerMask(~0u);
    next->layerHandler()->setDefault();
}

TEST_F(Families, PagesAreMadeWhenTheyAreFirstShown) {
    const auto window = open<TabWindow>(2, 1);
    EXPECT_EQ(window->shownPage(), 0);
    // Only the page in front has been made so far.
    EXPECT_EQ(desk.pagesOpened, 1);
    writePicture(*window, "example-tabs");
    EXPECT_EQ(window->contentOf(1), nullptr);
    addOns[2]->initializeEditor(window.get(), 2); // the second entry, with the window open
    EXPECT_EQ(window->shownPage(), 1);
    ASSERT_TRUE(window->contentOf(1));
    EXPECT_TRUE(window->contentOf(1)->isVisibleTo(window.get()));
    window->showPage(0);
    window->showPage(1);
    // Going back to a page shows the one already made, so the count stays at two.
    EXPECT_EQ(desk.pagesOpened, 2);
    window->showPage(2); // can't be opened
    // The tab is still selected, though it has no content.
    EXPECT_EQ(window->shownPage(), 2);
    // The private data of a tab window is the index of its page, counted from 0.
    window->setPrivateData(1);
    settle();
    EXPECT_EQ(window->shownPage(), 1);
}

TEST_F(Families, ManyValuesAreOneStepOfUndo) {
    std::vector<ParameterChange> changes;
    for (int channel = 0; channel < 5; ++channel)
        changes.push_back({ParameterNamed("kMuteSafeInput/kMuteSafeOn").on(channel), 1});
    changeTogether(desk.memory(), changes);
    EXPECT_EQ(get("kMuteSafeInput/kMuteSafeOn", 4), 1);
    // A single undo has to take back all five changes; with one step for each, four keys would
    // stay on.
    desk.memory().MAPI_performUndoRedo(true);
    for (int channel = 0; channel < 5; ++channel) EXPECT_EQ(get("kMuteSafeInput/kMuteSafeOn", channel), 0);
}

} // namespace
