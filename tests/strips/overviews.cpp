#include "tests/windows/desk.h"

#include "addons/common/followedvalues.h"
#include "widgets/controls/compositeaux.h"
#include "widgets/controls/dial.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/graphs/thresholdmeter.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>

namespace {

class DeskWithMenu : public Desk {
public:
    Result CS_findHostMenu(const QString& title, QMenu** found) override {
        *found = title == "Overview" ? &menu : nullptr;
        return S_OK;
    }
    QMenu menu;
};

class Overviews : public ::testing::Test {
protected:
    QWidget& open(const char* name, int entry = 1) {
        addOn = &desk.add(QString(TALVO_PLUGINS "/libtalvo2_%1_addon.so").arg(name));
        window = desk.open(*addOn, entry);
        window->show();
        settle();
        return *window;
    }
    QWidget& strip(int number) { return partOf(*window, QString("ChannelStrip%1").arg(number)); }
    template <class Widget = QWidget> Widget& in(int number, const char* object) {
        return partOf<Widget>(strip(number), object);
    }
    std::vector<CAuxChild*> sends(int number, const char* block = "CompositeAux") {
        const auto all = in(number, block).findChildren<CAuxChild*>();
        return {all.begin(), all.end()};
    }
    // The fixed sends of a strip, a character for each.
    std::string fixed(int number) {
        std::string marks;
        for (const CAuxChild* send : sends(number)) marks += send->isFixed() ? 'x' : '-';
        return marks;
    }
    IMemAPI::TSingleBaseAddress at(ParameterNamed parameter, int channel) { return parameter.on(channel); }
    bool isAt(const TMemProxy& control, ParameterNamed parameter, int channel) {
        const auto address = at(parameter, channel);
        return control.element == address.element && control.parameter == address.parameter &&
               control.channel == address.channel;
    }
    void set(ParameterNamed parameter, int channel, int value) {
        desk.set(parameter, channel, value);
        settle();
    }
    void setModel48(bool on) {
        desk.setModel48(on);
        settle();
    }
    // A bit for each section that shows, as a session keeps them.
    void fold(unsigned mask) {
        addOn->editorExtensionsOf(window.get(), nullptr)->setPrivateData(mask);
        settle();
    }

    DeskWithMenu desk;
    IGenericEditorPluginInterface* addOn = nullptr;
    std::unique_ptr<QWidget> window;
};

TEST_F(Overviews, ShowWholeStripsAndTypingLeadsToTheNext) {
    open("editor_mainLayer", 2);
    const auto whole = [&] {
        int count = 0;
        for (int n = 17; n <= 32; ++n) {
            if (strip(n).isHidden()) continue;
            EXPECT_EQ(strip(n).visibleRegion().boundingRect().width(), strip(n).width()) << n;
            ++count;
        }
        return count;
    };
    EXPECT_EQ(whole(), 16);
    window->resize(600, window->height());
    window->resize(600, window->maximumHeight()); // a bar for scrolling has come
    settle();
    EXPECT_EQ(whole(), 11);
    window->activateWindow();
    strip(27).findChild<CNameEditor*>()->setFocus();
    QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
    QCoreApplication::sendEvent(QApplication::focusWidget(), &tab);
    settle();
    EXPECT_TRUE(strip(28).isAncestorOf(QApplication::focusWidget()));
    EXPECT_FALSE(strip(28).visibleRegion().isEmpty());
    EXPECT_EQ(whole(), 11);
    window->resize(864, window->height());
    settle();
    EXPECT_EQ(whole(), 16);
}

TEST_F(Overviews, InputsSwitchTheirSendsTogether) {
    open("editor_mainLayer", 2);
    EXPECT_EQ(window->size(), QSize(864, 648));
    set("kMixBusType/kBusType", 2, 2);
    EXPECT_EQ(fixed(17), "--xx------------");
    const auto click = [&] { Q_EMIT in<StateDisplayWidget>(20, "sendStateDisp").clicked(0), settle(); };
    click();
    ASSERT_EQ(sends(32).size(), 8u);
    EXPECT_TRUE(isAt(*sends(32)[7], "kInputToMatrix/kMatrix8Level", 31));
    EXPECT_EQ(fixed(32), "--------"); // these are not the mixes
    set("kMixBusType/kBusType", 0, 2);
    EXPECT_EQ(fixed(32), "--------");
    click();
    ASSERT_EQ(sends(17).size(), 16u);
    EXPECT_TRUE(isAt(*sends(17)[15], "kInputToMix/kMix16Level", 16));
    EXPECT_EQ(fixed(17), "xxxx------------");
}

TEST_F(Overviews, InputsShowWhatTheirChannelHas) {
    open("editor_mainLayer");
    set("kInputStMonoLCR/kStMonoLCR", 2, 1);
    EXPECT_TRUE(in(3, "onofLCR").isVisible());
    EXPECT_FALSE(in(3, "onofMono").isVisible());
    EXPECT_FALSE(in(4, "onofLCR").isVisible());
    for (const int connected : {0, 1}) {
        set("kBackupInputHA/kHAConnected", 2, connected);
        for (const char* control : {"dialHaGain", "onof48v", "lblHaGain"})
            EXPECT_EQ(in(3, control).isVisible(), connected) << control;
    }
    for (const auto& [type, lamps] : {std::pair(2, 7), {0, 4}}) {
        set("kInputDynamics1/kDynaType", 2, type);
        EXPECT_EQ(in<CThresholdMeter>(3, "gate_meter").nSubImages(), lamps);
        EXPECT_EQ(in<CThresholdMeter>(3, "gate_meter").meterThresholdTableId(), type ? 6 : 0);
    }
}

TEST_F(Overviews, TheSmallerConsoleLacksTheLastInputs) {
    open("editor_mainLayer", 3);
    const QAction* second = desk.menu.addAction("CH17-32");
    const QAction* third = desk.menu.addAction("CH33-48");
    addOn->onHostEvent(IGenericEditorPluginInterface::MenusBuilt);
    EXPECT_TRUE(third->isVisible());
    EXPECT_TRUE(in(33, "fadFader").isEnabled());
    setModel48(false);
    EXPECT_TRUE(second->isVisible());
    EXPECT_FALSE(third->isVisible()); // and its shortcut is off
    EXPECT_FALSE(in(33, "fadFader").isEnabled());
    Result result = S_OK;
    EXPECT_EQ(addOn->createEditor(3, &result), nullptr);
    EXPECT_EQ(result, E_FAIL);
    setModel48(true);
    EXPECT_TRUE(in(33, "fadFader").isEnabled());
    EXPECT_TRUE(third->isVisible());
    EXPECT_TRUE(in<CPopup>(33, "patchinput_popup").labels().contains("IN33"));
    addOn->onHostEvent(IGenericEditorPluginInterface::PageClosing);
}

TEST_F(Overviews, StereoInputsMarkSurroundAndFixedMixes) {
    open("stereo");
    EXPECT_TRUE(isAt(in<CFader>(2, "fadFader"), "kInputFader/kFader", 50));
    EXPECT_TRUE(isAt(*sends(4)[0], "kInputToMix/kMix1Level", 54));
    set("kMixBusType/kBusType", 0, 2);
    set("kSetupSurrBusGroup/kSurrBusGroup", 0, 1);
    set("kSceneSurroundMode/kSurroundMode", 0, 2);
    EXPECT_EQ(fixed(1), "xx------xxxxxx--");
    set("kSceneSurroundMode/kSurroundMode", 0, 0);
    EXPECT_EQ(fixed(1), "xx--------------");
}

TEST_F(Overviews, MixesTellWhatTheyCarry) {
    open("mixer");
    const auto type = [&](int mix) { return in<CLabelDisplay>(mix, "VariFix").text(); };
    set("kMixBusType/kBusType", 0, 2);
    set("kSetupSurrBusGroup/kSurrBusGroup", 0, 1);
    set("kSetupSurrBusAssign/kSurr51BusAssign", 2, 5);
    set("kSetupSurrBusAssign/kSurr61BusAssign", 2, 5);
    const struct {
        int mode;
        const char *first, *eleventh, *last;
    } cases[] = {{0, "FIXED", "VARI", "VARI"}, {2, "FIXED", "LFE", "VARI"}, {3, "FIXED", "Bs", "VARI"}};
    for (const auto& c : cases) {
        set("kSceneSurroundMode/kSurroundMode", 0, c.mode);
        EXPECT_EQ(type(1), c.first) << c.mode;
        EXPECT_EQ(type(11), c.eleventh) << c.mode;
        EXPECT_EQ(type(16), c.last) << c.mode;
    }
}

TEST_F(Overviews, PairedMixesShareABalance) {
    open("mixer");
    set("kMixPair/kPair", 2, 1);
    EXPECT_TRUE(isAt(in<CDial>(3, "Pan"), "kMixBalance/kBalance", 3));
    EXPECT_TRUE(isAt(in<CDial>(4, "Pan"), "kMixBalance/kBalance", 3));
    set("kMixPair/kPair", 2, 0);
    EXPECT_TRUE(isAt(in<CDial>(4, "Pan"), "kMixToStereo/kMixToStereoPan", 3));
}

TEST_F(Overviews, MatricesChooseTheirSourcesTogether) {
    open("matrix");
    const auto choose = [&](int raw) { in<CPopup>(3, "sendStatePopup").setRawSelection(raw), settle(); };
    choose(2);
    EXPECT_TRUE(isAt(*sends(5)[15], "kInputToMatrix/kMatrix5Level", 31));
    EXPECT_EQ(in<CPopup>(8, "sendStatePopup").currentRawSelection(), 2);
    choose(4);
    ASSERT_EQ(sends(1).size(), 8u);
    EXPECT_TRUE(isAt(*sends(1)[0], "kInputToMatrix/kMatrix1Level", 48));
    EXPECT_TRUE(isAt(*sends(5, "Stereo")[2], "kStereoToMatrix/kMatrix5Level", 2));
    choose(3);
    setModel48(false);
    EXPECT_FALSE(in<CPopup>(1, "sendStatePopup").labels().contains("CH33-48"));
    EXPECT_TRUE(isAt(*sends(5)[0], "kMixToMatrix/kMatrix5Level", 0)); // its sources are gone
    setModel48(true);
    EXPECT_TRUE(in<CPopup>(1, "sendStatePopup").labels().contains("CH33-48"));
}

TEST_F(Overviews, TheMastersSendsFoldTogether) {
    open("editor_MainStereo");
    fold(~1u & ~(1u << 3)); // without the equalizer and the first four sends
    for (const char* block : {"CompositeAuxL", "CompositeAuxR", "CompositeAuxC"})
        EXPECT_EQ(in(1, block).geometry().top(), 59) << block;
    EXPECT_EQ(in(1, "CompositeAuxC").height(), 14 + 41);
    EXPECT_EQ(window->height(), 463 - 51 - 40);
}

TEST_F(Overviews, DcasCannotBeFoldedAway) {
    open("masterDCA");
    fold(0);
    EXPECT_EQ(window->size(), QSize(432, 203));
    set("kSetupRecallSafeDCAAll/kRecallSafeOn", 3, 1);
    EXPECT_EQ(in<StateDisplayWidget>(4, "RecallSafePixmap").value(), 1);
    EXPECT_EQ(in<StateDisplayWidget>(5, "RecallSafePixmap").value(), 0);
}

} // namespace
