#include "tests/racks/rackdesk.h"

#include "addons/common/librarybutton.h"
#include "addons/common/windowids.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/popup.h"

#include <QLabel>
#include <QMouseEvent>

namespace {

using namespace NSLibraryCommon;

void doubleClick(QWidget& widget, Qt::KeyboardModifiers modifiers = {}) {
    const QPointF at(widget.rect().center());
    QMouseEvent event(QEvent::MouseButtonDblClick, at, widget.mapToGlobal(at), Qt::LeftButton, Qt::LeftButton,
                      modifiers);
    QCoreApplication::sendEvent(&widget, &event);
    settle();
}

constexpr char mounted[] = "kRackMount/kRackMountType";
constexpr char equalizer[] = "kBackupKeySelect/kKeySelectGEQ", effect[] = "kBackupKeySelect/kKeySelectEff";

// The editor that shows in a rack module window, if any.
QString editorIn(const QWidget& window) {
    for (QWidget* each :
         window.findChild<QWidget*>("page_frame")->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        if (each->property("channel").isValid() && !each->isHidden())
            return each->windowTitle() + each->property("channel").toString();
    return {};
}

TEST(RackModule, ShowsTheEditorOfWhatIsMounted) {
    RackDesk desk;
    for (const int rack : {0, 1, 2}) desk.set(mounted, rack, rack);
    const auto window = desk.window("rackmodule", 9);
    const std::pair<const char*, const char*> racks[] = {
        {"rack_no_1", ""}, {"rack_no_2", "GEQ Editor1"}, {"rack_no_3", "Varo15GEQ Editor2"}};
    for (const auto& [key, editor] : racks) {
        press(*window, key);
        EXPECT_EQ(editorIn(*window), editor);
        EXPECT_TRUE(window->findChild<QAbstractButton*>(key)->isChecked());
    }
    EXPECT_EQ(desk.get(equalizer), 5);
    desk.set(mounted, 2, 1);
    settle();
    EXPECT_EQ(editorIn(*window), "GEQ Editor2");
    desk.set(equalizer, 0, 3);
    settle();
    EXPECT_EQ(editorIn(*window), "GEQ Editor1");
    EXPECT_EQ(desk.pagesOpened, 3) << "each editor is made once";
}

TEST(RackModule, OpensWithItsOwnEditorAlone) {
    RackDesk desk;
    desk.set(mounted, 0, 1);
    desk.set(mounted, 6, 3);
    const auto window = desk.window("rackmodule", 7);
    EXPECT_NE(editorIn(*window), "");
    EXPECT_EQ(desk.pagesOpened, 1) << "that of rack 1 flashes";
}

// The keys would press another rack's.
TEST(RackModule, KeepsTheKeysWhenTheirFaderGoes) {
    RackDesk desk;
    desk.set(mounted, 0, 1);
    const auto window = desk.window("rackmodule", 1);
    ASSERT_TRUE(eventually([&] { return window->isActiveWindow(); }));
    auto* const fader = window->findChild<CFader*>();
    fader->setFocus();
    ASSERT_TRUE(fader->hasFocus());
    desk.set(mounted, 0, 2);
    settle();
    EXPECT_EQ(QApplication::focusWidget(), window.get());
}

TEST(RackModule, WithdrawsTheQuestionOfAnEditorThatGoes) {
    RackDesk desk;
    desk.set(mounted, 0, 1);
    desk.set("kGEQ/kGEQGainL1", 0, 50);
    const auto window = desk.window("rackmodule", 1);
    whenAsked(*window, [&](QDialog&) { desk.set(mounted, 0, 2); });
    press(*window, "eqflat");
    EXPECT_EQ(editorIn(*window), "Varo15GEQ Editor [Locked]0");
    EXPECT_EQ(desk.get("kGEQ/kGEQFlatL"), 0);
}

// The window only watches what the console does.
TEST(RackModule, SelectsOnTheConsoleOnlyWhatTheUserChose) {
    RackDesk desk;
    desk.set(mounted, 2, 1);
    desk.set(mounted, 6, 3);
    desk.set(equalizer, 0, 6);
    desk.set(effect, 0, 1);
    const auto window = desk.window("rackmodule", 9), locked = desk.window("rackmodule", 7);
    EXPECT_EQ(window->property("channel"), 2);
    for (const int type : {3, 0, 2, 1, 3, 1}) {
        desk.set(mounted, 2, type);
        desk.set(mounted, 6, 3 - type);
        settle();
    }
    desk.set(mounted, 6, 3);
    EXPECT_EQ(desk.get(equalizer), 6);
    EXPECT_EQ(desk.get(effect), 1);
    press(*locked, "rack_no_1");
    EXPECT_EQ(desk.get(equalizer), 6);
    press(*window, "rack_no_7");
    EXPECT_EQ(desk.get(equalizer), 0);
    EXPECT_EQ(desk.get(effect), 2);
    EXPECT_EQ(window->property("channel"), 6);
}

TEST(RackModule, FollowsWhoeverChoseLast) {
    RackDesk desk;
    desk.set(mounted, 0, 0);
    desk.set(mounted, 1, 2);
    const auto window = desk.window("rackmodule", 9);
    partOf<QAbstractButton>(*window, "rack_no_2").click();
    press(*window, "rack_no_1"); // empty, so the console still has the other one
    EXPECT_EQ(window->property("channel"), 0);
    desk.set(equalizer, 0, 4); // its other side
    settle();
    EXPECT_EQ(window->property("channel"), 1);
}

// The editor inside would follow the console by itself, and comes from another plug-in.
TEST(RackModule, EditsTheRackWhoseKeyIsLit) {
    RackDesk desk;
    desk.set(mounted, 6, 1);
    const auto window = desk.window("rackmodule", 9);
    press(*window, "rack_no_5");
    press(*window, "rack_no_7");
    desk.set(effect, 0, 3);
    settle();
    desk.set(mounted, 6, 3);
    for (int turn = 0; turn < 3; ++turn) settle();
    EXPECT_EQ(editorIn(*window).right(1).toInt() + 4, window->property("channel").toInt());
}

// Something was mounted there after the rack had been chosen, so it isn't what is selected on the console.
TEST(RackModule, HandsTheShownRackToTheLibrary) {
    RackDesk desk;
    desk.add(TALVO_PLUGINS "/libtalvo2_libtemplate_addon.so");
    IGenericEditorPluginInterface& tabs = desk.add(TALVO_PLUGINS "/libtalvo2_library_addon.so");
    desk.set(mounted, 1, 1);
    desk.set(mounted, 5, 3);
    const auto window = desk.window("rackmodule", 9);
    const std::tuple<int, int, const char*, int> cases[] = {{0, 1, "library", GraphicEqualizers},
                                                            {6, 3, "library_button", Effects}};
    for (const auto& [rack, module, key, page] : cases) {
        desk.set(mounted, rack, 0);
        desk.set(equalizer, 0, 3);
        settle();
        press(*window, qPrintable(QString("rack_no_%1").arg(rack + 1)));
        desk.set(mounted, rack, module);
        settle();
        const auto library = desk.open(tabs, page);
        desk.target = library.get();
        press(*window, key);
        EXPECT_TRUE(
            library->findChild<QAbstractButton*>(QString("onoffRackNo%1").arg(rack + 1))->isChecked());
        EXPECT_EQ(window->property("channel"), rack);
    }
}

// An effect's type comes with its preset, so a window that took what it shows for a choice would lose the
// user's own values.
TEST(RackModule, LeavesEffectsAloneWhenTheirTypesChangeBeneathIt) {
    RackDesk desk;
    const auto window = desk.window("rackmodule", 9);
    desk.set(equalizer, 0, 0);
    for (int round = 0; round < 60; ++round) {
        const int unit = round % 4;
        desk.set(effect, 0, unit);
        desk.set(mounted, 4 + unit, round % 5 ? 3 : 1);
        desk.set("kEffect/kEffectType", unit, round % 30);
        if (round % 3) settle();
        desk.set(mounted, 4 + unit, 3);
        desk.set("kEffect/kEffectType", unit, (round + 7) % 30);
        desk.set("kEffect/kEffectMix", unit, round);
        const int type = desk.get("kEffect/kEffectType", unit); // not every unit takes every type
        settle();
        ASSERT_EQ(desk.get("kEffect/kEffectType", unit), type);
        ASSERT_EQ(desk.get("kEffect/kEffectMix", unit), round);
        ASSERT_EQ(desk.get(effect), unit);
    }
    EXPECT_FALSE(editorIn(*window).isEmpty());
}

TEST(RackSlots, ShowWhatIsMountedWithoutChangingIt) {
    RackDesk desk;
    const auto window = desk.window("rack", 2);
    const auto racks = window->findChildren<QWidget*>("GEQEffectRack");
    ASSERT_EQ(racks.size(), 8);
    const char* const pages[] = {"moduleImageBlank", "moduleImage31GEQ", "moduleImageVaro15GEQ",
                                 "moduleImageEffect"};
    for (const int rack : {1, 5})
        for (const int type : {3, 2, 4, 1, 0}) {
            desk.set(mounted, rack, type);
            settle();
            const int stored = desk.get(mounted, rack);
            const int shown = stored == 4 || (stored == 3 && rack < 4) ? 0 : stored;
            for (int page = 0; page < 4; ++page)
                EXPECT_EQ(racks[rack]->findChild<QWidget*>(pages[page])->isHidden(), page != shown)
                    << rack << ' ' << type;
        }
    racks[5]->findChild<CPopup*>("popupMountModule")->setSelectionConfirm(2);
    EXPECT_EQ(desk.get(mounted, 5), 2);
}

TEST(RackSlots, OpenTheEditorWithADoubleClick) {
    RackDesk desk;
    for (const int rack : {4, 5, 6, 7}) desk.set(mounted, rack, rack < 6 ? 3 : 0);
    const auto page = desk.window("rack", 2), editor = desk.window("rackmodule", 9);
    desk.set(equalizer, 0, 1);
    desk.set(effect, 0, 1);
    settle();
    QWidget& module =
        *page->findChildren<QWidget*>("GEQEffectRack")[5]->findChild<QWidget*>("pixmapSwitcher_effect");
    doubleClick(module, Qt::ControlModifier);
    EXPECT_TRUE(desk.opened.back() == std::pair(QUuid(CLSID_RackModule), 6));
    EXPECT_EQ(desk.get(equalizer), 1);

    desk.target = editor.get();
    doubleClick(module);
    EXPECT_TRUE(desk.opened.back() == std::pair(QUuid(CLSID_RackModule), 9));
    EXPECT_EQ(desk.get(effect), 1);
    EXPECT_EQ(desk.get(equalizer), 0);
    EXPECT_EQ(editor->property("channel"), 5);
}

TEST(HeadAmps, ShowTheirChannelsWhileAUnitIsThere) {
    RackDesk desk;
    const auto window = desk.window("rack", 4);
    const auto units = window->findChildren<QWidget*>("ExternalHARack");
    ASSERT_EQ(units.size(), 6);
    const auto* front = units[3]->findChild<QWidget*>("pixmapSwitcherModule");
    EXPECT_TRUE(front->isHidden());
    desk.set("kSetupVESKAType/kVESKAType", 3, 1);
    settle();
    EXPECT_FALSE(front->isHidden());
    press(*units[3], "onOffPhantom8");
    EXPECT_EQ(desk.get("kVESKA/kVESKAPhantom8", 3), 1);
    desk.set("kSetupVESKA/kVESKAPort", 5, 6);
    settle();
    const QStringList ports = units[3]->findChild<CPopup*>("popupSlot")->labels().split(';');
    EXPECT_EQ(ports.size(), 7);
    EXPECT_EQ(ports.back(), "SLOT3 9-16 has HA 6");
}

// The console changes things while windows come and go.
TEST(RackWindows, OpenFiftyTimesWhileTheConsoleIsAtWork) {
    RackDesk desk;
    const std::pair<const char*, int> all[] = {
        {"geq", 9}, {"varo15geq", 9}, {"rackmodule", 9}, {"rack", 1}, {"rack", 4}};
    for (int round = 0; round < 50; ++round) {
        for (const auto& [plugin, entry] : all) {
            desk.set(mounted, round % 8, round % 4);
            desk.set(equalizer, 0, round % 17);
            const auto window = desk.open(*desk.plugins.at(plugin), entry);
            window->show();
            desk.set(mounted, (round + 1) % 8, (round + 1) % 3);
            desk.set(equalizer, 0, (round + 5) % 17);
            if (round % 2) QCoreApplication::processEvents();
        }
    }
    settle();
    EXPECT_EQ(desk.get(equalizer), (49 + 5) % 17);
}

} // namespace
