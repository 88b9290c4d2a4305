/*
 * Drives the windows of several plug-ins through their widgets and compares the console memory
 * before and after. Sheet opens one plug-in's window and lets events settle after a click, an undo
 * or a change of model, so that window and memory agree before the next check; after a direct set,
 * the test has to call settle itself if the window matters. The usual course is to fill
 * parameters, keep a snapshot, click, compare, undo and compare with the snapshot again.
 */
#include "addons/common/bulkchange.h"
#include "tests/addons/loadedaddon.h"
#include "tests/events.h"
#include "tests/utilities/scripteddialogs.h"

#include "widgets/controls/grid/grid.h"
#include "widgets/controls/popup.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QEvent>
#include <QLineEdit>

namespace {

// Channels 0 to 47 are single inputs, 48 to 55 the sides of four stereo inputs. The right side of
// the second one is 48 + 2 + 1 = 51.
constexpr int inputs = 56;

// One plug-in's only window.
class Sheet : public LoadedAddOn {
public:
    explicit Sheet(const char* name)
        : LoadedAddOn(name)
        , window(open(1)) {
        window->show();
        settle();
    }
    template <class Widget = QAbstractButton> Widget& in(const char* object) {
        return partOf<Widget>(*window, object);
    }
    void click(const char* key) {
        in(key).click();
        settle();
    }
    void undo() {
        memory().MAPI_performUndoRedo(true);
        settle();
    }
    void model48(bool on) {
        setModel48(on);
        settle();
    }
    std::vector<int> all(ParameterNamed parameter, int channels) {
        std::vector<int> values;
        for (int channel = 0; channel < channels; ++channel) values.push_back(get(parameter, channel));
        return values;
    }

    // Belongs to the derived class, so it is destroyed before LoadedAddOn announces the closing
    // and releases the plug-in that made it.
    std::unique_ptr<QWidget> window;
};

TEST(Assignments, AGroupIsClearedAfterAQuestionAndInOneStep) {
    Sheet mute("talvo2_mute_addon");
    ScriptedDialogs user;
    constexpr ParameterNamed third = "kInputMute/kMuteAssign3";
    for (int channel = 0; channel < inputs; channel += 5) mute.set(third, channel, 1);
    // Two neighbours that the clearing must spare: another group on an input that group 3 has as
    // well, and group 3 on a mix.
    mute.set("kInputMute/kMuteAssign2", 5, 1);
    mute.set("kMixGroup/kMuteAssign3", 1, 1);
    settle();
    const auto before = mute.all(third, inputs);

    // One answer for each of the two clicks: the first must change nothing, the second clears.
    user.answers = {UserDialogs::No, UserDialogs::Yes};
    mute.click("mutg_in_clear3");
    EXPECT_EQ(mute.all(third, inputs), before);
    EXPECT_EQ(user.said.value(0), "CONFIRMATION|Clear MUTE MASTER 3 Assigns?");

    // Counts from here on, so that only the clearing is measured. A single paint shows that the
    // grid isn't redrawn for each input.
    Paints paints(mute.in<CGrid>("mutg_in_cGrid"));
    mute.click("mutg_in_clear3");
    EXPECT_EQ(mute.all(third, inputs), std::vector<int>(inputs, 0));
    EXPECT_EQ(mute.get("kInputMute/kMuteAssign2", 5), 1);
    EXPECT_EQ(mute.get("kMixGroup/kMuteAssign3", 1), 1);
    EXPECT_EQ(paints.count, 1);
    // One undo has to bring back all twelve inputs, 0 to 55 in steps of five.
    mute.undo();
    EXPECT_EQ(mute.all(third, inputs), before);
}

TEST(Assignments, InputsThatTheConsoleLacksKeepTheirs) {
    Sheet mute("talvo2_mute_addon");
    ScriptedDialogs user;
    // Channel 31 exists on both models, 40 only on the larger one, and 48 is a side of a stereo
    // input, which both have. With the smaller model the clearing must therefore skip 40 alone.
    for (const int channel : {31, 40, 48}) mute.set("kInputMute/kMuteAssign1", channel, 1);
    mute.model48(false);
    EXPECT_FALSE(mute.in("mutg_in_safe_33").isEnabled());
    EXPECT_TRUE(mute.in("mutg_in_safe_1L").isEnabled());
    user.answers = {UserDialogs::Yes, UserDialogs::Yes};
    mute.click("mutg_in_clear1");
    EXPECT_EQ(mute.get("kInputMute/kMuteAssign1", 31), 0);
    EXPECT_EQ(mute.get("kInputMute/kMuteAssign1", 40), 1);
    EXPECT_EQ(mute.get("kInputMute/kMuteAssign1", 48), 0);
    mute.model48(true); // with the window open
    mute.click("mutg_in_clear1");
    EXPECT_EQ(mute.get("kInputMute/kMuteAssign1", 40), 0);
}

TEST(Assignments, RecallSafeSetsAFieldForAllChannelsThatHaveIt) {
    struct Case {
        const char* key;
        int bit;
        int inputs, mixes, matrices, stereo; // that get it
        bool model48 = true;
    };
    // The 40 inputs of the second case are the 56 less channels 32 to 47, which the smaller model
    // lacks.
    for (const Case& each : {Case{"input_set_all_eq", 0x0002, 56, 0, 0, 0},
                             {"input_set_all_ha", 0x0800, 40, 0, 0, 0, false},
                             {"output_set_all_matrixon", 0x0200, 0, 16, 0, 3},
                             {"output_set_all_withmixsend", 0x0400, 0, 16, 8, 0}}) {
        SCOPED_TRACE(each.key);
        Sheet safe("talvo2_recallsafe_addon");
        safe.model48(each.model48);
        // Counts the channels that have the bit, in the order of the fields of Case. It looks at
        // all 56 inputs on either model, so a bit set on an input that the console lacks would
        // raise the count.
        const auto counts = [&] {
            std::vector<int> found;
            for (const NamedRun& run : {NamedRun{"kSetupRecallSafeIn/kRecallSafeMode", inputs},
                                        {"kSetupRecallSafeMix/kRecallSafeMode", 16},
                                        {"kSetupRecallSafeMatrix/kRecallSafeMode", 8},
                                        {"kSetupRecallSafeStereo/kRecallSafeMode", 3}}) {
                const auto masks = safe.all(run.parameter, run.channels);
                found.push_back(int(std::ranges::count_if(masks, [&](int mask) { return mask & each.bit; })));
            }
            return found;
        };
        const auto none = counts();
        EXPECT_EQ(none, std::vector<int>(4, 0));
        safe.click(each.key);
        EXPECT_EQ(counts(), (std::vector{each.inputs, each.mixes, each.matrices, each.stereo}));
        safe.undo();
        EXPECT_EQ(counts(), none);
    }
}

TEST(Assignments, UndoOfClearedGlobalSafesLeavesTheLevels) {
    Sheet safe("talvo2_recallsafe_addon");
    safe.click("other_set_all");
    EXPECT_TRUE(safe.in("rack_8").isChecked());
    // Set directly, so that the clearing surely has a DCA safe to remove.
    safe.set("kSetupRecallSafeDCA/kRecallSafeOn", 2, 1);
    safe.click("other_clr_all");
    EXPECT_FALSE(safe.in("rack_8").isChecked());
    EXPECT_EQ(safe.get("kSetupRecallSafeDCA/kRecallSafeOn", 2), 0);
    // The undo covers the racks but not the DCA safes: rack 8, which is channel 7, returns to 1,
    // while DCA channel 2 stays at 0.
    safe.undo();
    EXPECT_EQ(safe.get("kSetupRecallSafeRack/kRecallSafeOn", 7), 1);
    EXPECT_EQ(safe.get("kSetupRecallSafeDCA/kRecallSafeOn", 2), 0);
}

TEST(Assignments, TheRowUnderTheCursorIsLitEachTime) {
    Sheet safe("talvo2_recallsafe_addon");
    auto& grid = safe.in<CGrid>("input_safe_cGrid");
    // Asked anew at each call, because the palette is what changes.
    const auto ground = [&] { return safe.in<QWidget>("input_ch_4").palette().color(QPalette::Window); };
    const QColor dark = ground();
    // The second visit finds a row that lights up only once. Rows count from 0 and the names from
    // 1, so row 3 is input_ch_4.
    for (int visit = 0; visit < 2; ++visit) {
        Q_EMIT grid.cursorMoved(0, 3);
        EXPECT_NE(ground(), dark);
        Q_EMIT grid.cursorOff();
        EXPECT_EQ(ground(), dark);
    }
}

TEST(Assignments, DcaNamesAreWrittenWhole) {
    Sheet dca("talvo2_dca_addon");
    auto& name = dca.in<QLineEdit>("dcag_in_name2");
    name.setFocus();
    name.setText("Drums");
    // setText doesn't press a key, so the signal that hands the name over is emitted here.
    Q_EMIT name.returnPressed();
    settle();
    EXPECT_NE(dca.get("kDCAName/kNameShort2", 1), 0);
    // A second window has to get the name from the memory; the first would show the typed text in
    // any case.
    const auto other = dca.open(1);
    EXPECT_EQ(other->findChild<QLineEdit*>("dcag_in_name2")->text().trimmed(), "Drums");
}

TEST(FadeTimes, ASideIsSetInOneStep) {
    Sheet scene("talvo2_scene_addon");
    // Sheet only creates and binds the window. Initializing it with 3 brings up the page with the
    // keys for fade times.
    scene.addOn().initializeEditor(scene.window.get(), 3);
    settle();
    EXPECT_TRUE(scene.in("setAll_Output").isVisible());
    QVariant saved;
    scene.addOn().editorExtensionsOf(scene.window.get(), nullptr)->getPrivateData(&saved);
    EXPECT_EQ(saved.typeId(), QMetaType::UInt) << "as sessions have it";
    EXPECT_EQ(saved.toInt(), 2);
    const auto state = [&] {
        std::vector<int> all;
        for (const NamedRun& run : {NamedRun{"kMixFadeTime/kFadeLevelOn", 16},
                                    {"kMatrixFadeTime/kFadeLevelOn", 8},
                                    {"kStereoFadeTime/kFadeLevelOn", 3},
                                    {"kInputFadeTime/kFadeLevelOn", inputs}})
            for (const int value : scene.all(run.parameter, run.channels)) all.push_back(value);
        return all;
    };
    // Both sides start empty, so that just the two fades clicked next are on.
    scene.click("clearAll_Input");
    scene.click("clearAll_Output");
    scene.click("mix_Fade11");
    scene.click("stin_Fade2_R");
    EXPECT_EQ(scene.get("kMixFadeTime/kFadeLevelOn", 10), 1);
    EXPECT_EQ(scene.get("kInputFadeTime/kFadeLevelOn", 51), 1);
    const auto before = state();
    scene.click("setAll_Output");
    // The 27 are 16 mixes, 8 matrices and 3 stereo outputs. Mix 11 was on already and is among
    // them; the 2 are channels 50 and 51, since the key for one side switches both.
    EXPECT_EQ(std::ranges::count(state(), 1), 27 + 2); // both sides of the stereo input
    scene.undo();
    EXPECT_EQ(state(), before);
}

TEST(ChannelLink, KeepsTheNumbersOfNoGroup) {
    constexpr ParameterNamed group = "kGroupID_Input/kGroupID";
    Sheet link("talvo2_channelLink_addon");
    link.in<CPopup>("link_btn_17").setSelectionConfirm(3);
    link.in<CPopup>("link_btn_51").setSelectionConfirm(3); // the third stereo input
    settle();
    EXPECT_EQ(link.get(group, 16), 3);
    EXPECT_EQ(link.get(group, 52), 3);
    link.in<CPopup>("link_btn_51").setSelectionConfirm(0);
    settle();
    // A stereo input without a group holds 29 here, while single inputs go back to 0, as the
    // clearing below shows for channels 0 and 16.
    EXPECT_EQ(link.get(group, 52), 29);

    link.set(group, 0, 20);
    settle();
    const auto before = link.all(group, inputs);
    link.model48(false); // offers fewer groups, and changes none
    EXPECT_EQ(link.all(group, inputs), before);
    EXPECT_TRUE(link.in("link_btn_33").isHidden());
    link.click("clear_all_btn");
    EXPECT_EQ(link.get(group, 0), 0);
    EXPECT_EQ(link.get(group, 16), 0);
    // One undo restores group 20 on channel 0 and group 3 on channel 16, though the smaller model
    // is still set.
    link.undo();
    EXPECT_EQ(link.all(group, inputs), before);
}

// A channel that joins a group takes over what the others have, and so do all when something more is shared.
TEST(ChannelLink, UndoBringsBackWhatALinkReplaced) {
    constexpr ParameterNamed group = "kGroupID_Input/kGroupID", gain = "kInputEQ/kEQ2G",
                             fader = "kInputFader/kFader";
    Sheet link("talvo2_channelLink_addon");
    link.set("kGroupSelectorMask/kSelectorMask", 0, 0x08); // equalizers
    // Gains become 0, 10, 20, 30 and faders 0, 100, 200, 300, so each value tells which input it
    // came from. Input 2, channel 1, is then the only member of group 3.
    for (int input = 0; input < 4; ++input) {
        link.set(gain, input, 10 * input);
        link.set(fader, input, 100 * input);
    }
    link.set(group, 1, 3);
    const auto gains = link.all(gain, 4), faders = link.all(fader, 4);
    // Input 4 joins and its gain goes from 30 to 10, the value of input 2. Its fader stays at 300,
    // as only equalizers are shared so far.
    link.in<CPopup>("link_btn_4").setSelectionConfirm(3);
    settle();
    EXPECT_EQ(link.get(gain, 3), 10);
    // Sharing faders as well makes the members equal at once: channel 3 goes from 300 to 100.
    link.click("fader_btn");
    EXPECT_EQ(link.get(fader, 3), 100);
    // Undo runs backwards: first the sharing of faders, then the joining, which must return the
    // gain of 30 and also the empty group.
    link.undo();
    EXPECT_EQ(link.all(fader, 4), faders);
    link.undo();
    EXPECT_EQ(link.all(gain, 4), gains);
    EXPECT_EQ(link.get(group, 3), 0);
}

TEST(ChannelLink, SwitchesSingleBitsOfWhatIsShared) {
    constexpr ParameterNamed mask = "kGroupSelectorMask/kSelectorMask";
    Sheet link("talvo2_channelLink_addon");
    link.set(mask, 0, 0x01);
    settle();
    EXPECT_TRUE(link.in("ha_btn").isChecked());
    // Adds 0x08 to the 0x01 that is set, giving 0x09; the next click takes 0x01 away and must
    // leave 0x08.
    link.click("eq_btn");
    EXPECT_EQ(link.get(mask, 0), 0x09);
    link.click("ha_btn");
    EXPECT_EQ(link.get(mask, 0), 0x08);
    // Emptied first, so that the exact comparison also shows that no bit besides 27 is switched.
    link.set("kGroupSelectorMask/kMixMatrixSelectorMask", 0, 0);
    settle();
    link.click("matrix8_btn");
    EXPECT_EQ(link.get("kGroupSelectorMask/kMixMatrixSelectorMask", 0), 1 << 27);
}

} // namespace
