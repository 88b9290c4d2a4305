#include "tests/racks/rackdesk.h"

#include "widgets/controls/onoffbutton.h"
#include "widgets/controls/popup.h"

#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>

namespace {

TEST(GraphicEqualizer, FollowsTheConsoleOrKeepsToItsRack) {
    RackDesk desk;
    const auto following = desk.window("varo15geq", 9), locked = desk.window("varo15geq", 3);
    EXPECT_EQ(locked->windowTitle(), "Varo15GEQ Editor [Locked]");
    const std::pair<int, int> selections[] = {{16, 7}, {15, 7}, {0, 7}, {1, 0}, {6, 2}};
    for (const auto& [side, rack] : selections) {
        desk.set("kBackupKeySelect/kKeySelectGEQ", 0, side);
        settle();
        EXPECT_EQ(following->property("channel"), rack) << side;
        EXPECT_EQ(locked->property("channel"), 2);
    }
    following->setProperty("channel", 8);
    following->setProperty("channel", -1);
    EXPECT_EQ(following->property("channel"), 2);

    auto* saved = dynamic_cast<IEditorExtensions*>(locked.get());
    saved->setPrivateData(7);
    saved->setPrivateData(8);
    QVariant data;
    saved->getPrivateData(&data);
    EXPECT_EQ(data, 7);
    settle();
    desk.set("kGEQ/kGEQOnL", 7, 1);
    settle();
    EXPECT_TRUE(partOf<COnOffButton>(*locked, "geqA_onoff_btn").isChecked());
    EXPECT_FALSE(partOf<COnOffButton>(*following, "geqA_onoff_btn").isChecked());
}

TEST(GraphicEqualizer, OffersInsertsOnlyAndNamesTheChannel) {
    for (const bool model48 : {true, false}) {
        RackDesk desk;
        desk.setModel48(model48);
        const auto window = desk.window("geq", 1);
        for (const char* name : {"inputMenu", "outputMenu"})
            EXPECT_EQ(window->findChild<CPopup*>(name)->labels().split(';').size(), model48 ? 76 : 60)
                << name;
        const auto* channelName = window->findChild<QWidget*>("inputName");
        EXPECT_TRUE(channelName->isHidden());
        desk.set("kPatchOutRackSrc/kRackIn1", 0, 100);
        settle();
        EXPECT_FALSE(channelName->isHidden());
    }
}

TEST(GraphicEqualizer, KeepsATypedNameForItsChannel) {
    for (const int next : {2, 0}) { // another mix, or none
        RackDesk desk;
        const auto window = desk.window("geq", 1);
        window->show();
        window->activateWindow();
        desk.set("kPatchOutRackSrc/kRackIn1", 0, 1);
        settle();
        auto& name = partOf<QLineEdit>(*window, "inputName");
        name.setFocus();
        name.selectAll();
        name.insert("Wedge");
        desk.set("kPatchOutRackSrc/kRackIn1", 0, next);
        settle();
        EXPECT_EQ(name.text(), "Wedge");
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
        QCoreApplication::sendEvent(&name, &enter);
        settle();
        EXPECT_EQ(desk.get("kNameMixModule/kNameShort1", 0), 0x57656467) << "Wedg";
        EXPECT_EQ(name.isHidden(), next == 0);
        if (next) {
            EXPECT_EQ(name.text(), "MX 2");
        }
    }
}

TEST(GraphicEqualizer, LinksItsSidesAndBreaksTheLinkOnlyAfterYes) {
    RackDesk desk;
    desk.set("kRackMount/kRackMountType", 0, 2);
    desk.set("kGEQ/kGEQGainL3", 0, 60);
    const auto window = desk.window("varo15geq", 9);
    auto* link = window->findChild<COnOffButton*>("link_button");
    whenAsked(*window, [](QDialog& dialog) {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
        QApplication::sendEvent(dialog.focusWidget(), &press);
        EXPECT_EQ(dialog.result(), QDialog::Rejected);
        EXPECT_TRUE(dialog.isHidden());
    });
    press(*window, "link_button");
    EXPECT_EQ(desk.get("kGEQ/kGEQLRLink"), 0);
    whenAsked(*window, [](QDialog& dialog) { press(dialog, "left2right_button"); });
    press(*window, "link_button");
    EXPECT_EQ(desk.get("kGEQ/kGEQLRLink"), 1);
    EXPECT_EQ(desk.get("kGEQ/kGEQGainR3"), 60);
    EXPECT_TRUE(link->isChecked());

    const QStringList question("Break Link? (A-B)");
    const auto unlink = [&] { press(*window, "link_button"); };
    EXPECT_EQ(questionsDuring(unlink, {no}), question);
    EXPECT_EQ(desk.get("kGEQ/kGEQLRLink"), 1);
    EXPECT_TRUE(link->isChecked()) << "not the click's state";
    EXPECT_EQ(questionsDuring(unlink, {yes}), question);
    EXPECT_EQ(desk.get("kGEQ/kGEQLRLink"), 0);
    EXPECT_EQ(desk.get("kGEQ/kGEQGainR3"), 60);
}

TEST(GraphicEqualizer, LinksPairsOfRacks) {
    RackDesk desk;
    for (const int rack : {2, 3, 4, 5}) desk.set("kRackMount/kRackMountType", rack, 1);
    const auto window = desk.window("geq", 9);
    window->setProperty("channel", 5);
    settle();
    whenAsked(*window, [](QDialog& dialog) {
        EXPECT_EQ(dialog.findChild<QAbstractButton*>("left2right_button")->text(), "GEQ5 -> GEQ6");
        press(dialog, "right2left_button");
    });
    press(*window, "link_button");
    EXPECT_EQ(desk.get("kGEQ/kGEQLink", 4), 6);
    EXPECT_EQ(desk.get("kGEQ/kGEQLink", 5), 6);

    window->setProperty("channel", 2);
    settle();
    desk.set("kGEQ/kGEQOnL", 2, 1);
    desk.set("kGEQ/kGEQGainL1", 2, 50);
    desk.set("kBackupKeySelectGEQ/kKeySelectGEQFaderAssign", 6, 1);
    whenAsked(*window, [](QDialog& dialog) { press(dialog, "resetBoth_button"); });
    press(*window, "link_button");
    EXPECT_EQ(desk.get("kGEQ/kGEQOnL", 2), 0);
    EXPECT_EQ(desk.get("kGEQ/kGEQGainL1", 2), 0);
    EXPECT_EQ(desk.get("kBackupKeySelectGEQ/kKeySelectGEQFaderAssign", 6), 0);
    EXPECT_EQ(desk.get("kGEQ/kGEQLink", 3), 3);

    desk.set("kRackMount/kRackMountType", 3, 2);
    settle();
    EXPECT_TRUE(partOf(*window, "linkBtnFrame").isHidden()) << "the neighbour has another module";
}

// The console may mount something else, or select another rack, while the user thinks.
TEST(GraphicEqualizer, WithdrawsQuestionsAboutWhatIsGone) {
    RackDesk desk;
    desk.set("kRackMount/kRackMountType", 0, 2);
    desk.set("kRackMount/kRackMountType", 1, 2);
    const auto window = desk.window("varo15geq", 9);
    for (const char* key : {"eqflat_A", "link_button"}) {
        for (const bool mounts : {true, false}) {
            desk.set("kBackupKeySelect/kKeySelectGEQ", 0, 1);
            desk.set("kRackMount/kRackMountType", 0, 2);
            desk.set("kGEQ/kGEQGainL1", 0, 50);
            settle();
            whenAsked(*window, [&](QDialog&) {
                mounts ? desk.set("kRackMount/kRackMountType", 0, 1)
                       : desk.set("kBackupKeySelect/kKeySelectGEQ", 0, 3);
            });
            press(*window, key);
            EXPECT_EQ(desk.get("kGEQ/kGEQLRLink"), 0);
            EXPECT_TRUE(mounts || desk.get("kGEQ/kGEQGainL1") == 50) << key;
        }
    }
    desk.set("kBackupKeySelect/kKeySelectGEQ", 0, 1);
    settle();
    constexpr ParameterNamed gains[] = {"kGEQ/kGEQGainL1", "kGEQ/kGEQGainL7", "kGEQ/kGEQGainL31"};
    for (const ParameterNamed& gain : gains) desk.set(gain, 0, 50);
    questionsDuring([&] { press(*window, "eqflat_A"); }, {yes});
    EXPECT_EQ(desk.get("kGEQ/kGEQGainL7"), 0);
    desk.memory().MAPI_performUndoRedo(true);
    for (const ParameterNamed& gain : gains) EXPECT_EQ(desk.get(gain), 50) << gain.name;
}

} // namespace
