/*
 * Tests derive(), which turns the state of a channel into a View: maps, keyed by the names of the
 * form's objects, of what to show, enable, bind and offer. The first test sweeps many states and
 * only asks that every name, address and picture can be resolved. The next three pin down exact
 * results for chosen channels and settings. The last one is apart from the view and tests how
 * channels::stepped moves from channel to channel.
 */
#include "addons/selectedChannel/form.h"
#include "addons/selectedChannel/view.h"
#include "memapi/channels.h"
#include "tests/forms/formchecks.h"
#include "widgets/forms/rows.h"

#include <gtest/gtest.h>

using namespace selected;

namespace {

// Channel numbers count from 0 through all kinds, and these are one of each kind. 58 is MIX 3, so
// the mixes begin at 56.
constexpr int Input = 4, StereoInput = 49, Mix = 58, Matrix = 72, Stereo = 80, Mono = 82;

// Every channel, plain and with everything changed that the view depends on.
std::vector<ChannelState> allStates() {
    std::vector<ChannelState> states;
    for (int channel = 0; channel < channels::count; ++channel) {
        // One number from 0 to 7 goes into all the selectors at once, so derive has to cope with
        // each of these values in every one of them. That makes eight states a channel, not every
        // combination.
        for (int type = 0; type < 8; ++type) {
            ChannelState state{.channel = channel};
            state.dynamics1.type = state.dynamics2.type = type;
            state.highBand = state.lowBand = state.meterPoint = type;
            // Types 1, 3, 5 and 7 get all the switches turned over together, while 0, 2, 4 and 6
            // keep the defaults.
            if (type % 2) {
                state.locked = state.lcr = state.paired = state.verticalPairs = state.bandPass = true;
                state.dynamics1.on = state.dynamics2.on = true;
                state.model48 = false;
                state.mixPairs.fill(true);
                state.matrixPairs.fill(true);
                state.fixedMixes.fill(true);
            }
            states.push_back(state);
        }
    }
    return states;
}

TEST(SelectedChannelView, namesWhatTheFormHas) {
    QSet<QString> objects;
    for (const forms::Row& row : forms::expanded(rows())) objects << row.object;
    pictures();
    QStringList faults;
    // Generic because the maps hold values of different types; only keys() is needed here.
    const auto check = [&](const auto& part) {
        for (const QString& object : part.keys())
            if (!objects.contains(object)) faults << object;
    };
    for (const ChannelState& state : allStates()) {
        const View view = derive(state);
        check(view.shown);
        check(view.enabled);
        check(view.addresses);
        check(view.tables);
        check(view.onOffTexts);
        check(view.words);
        check(view.choices);
        check(view.selections);
        // Wraps the addresses in rows that hold nothing but name and address, so that the form's
        // own check can judge them too.
        std::vector<forms::Row> rows;
        for (const auto& [object, address] : view.addresses.asKeyValueRange())
            rows.push_back({.object = object, .address = address});
        faults << formchecks::badAddresses(rows);
        for (const auto& [object, picture] : view.pictures.asKeyValueRange())
            if (!art::find(picture)) faults << object + ": " + picture;
    }
    // The same fault tends to come back in state after state, so each is reported once.
    faults.removeDuplicates();
    EXPECT_TRUE(faults.isEmpty()) << qPrintable(faults.join('\n'));
}

TEST(SelectedChannelView, showsTheSectionsOfAChannelsKind) {
    const std::tuple<const char*, std::vector<int>> cases[] = {
        {"hpfGroup", {Input, StereoInput}},
        {"compGroup", {Input, StereoInput}},
        {"dcaGroup", {Input, StereoInput}},
        {"gateCurve", {Input, StereoInput}},
        {"gateGainGroup", {Mix, Matrix, Stereo, Mono}},
        {"ModePanGroup", {Input, StereoInput, Mix}},
        {"insertGroup", {Input, Mix, Matrix, Stereo, Mono}},
        {"directoutGroup", {Input}},
        {"csOutPatchPopup", {Mix, Matrix, Stereo, Mono}},
        {"ModeBalance", {Stereo}},
        {"mixSends", {Input, StereoInput, Matrix}},
        {"matrixSends", {Input, StereoInput, Mix, Stereo, Mono}},
        {"stereoSends", {Matrix}},
        {"gateLevelInMeterL", {StereoInput, Stereo}},
    };
    // Every object is tried on all six channels, so a channel left out of a list is a claim as
    // well: directoutGroup must be shown on Input and hidden on the other five.
    for (const auto& [object, shownOn] : cases)
        for (const int channel : {Input, StereoInput, Mix, Matrix, Stereo, Mono})
            EXPECT_EQ(derive({.channel = channel}).shown[object],
                      std::find(shownOn.begin(), shownOn.end(), channel) != shownOn.end())
                << object << " on " << channel;
}

TEST(SelectedChannelView, bindsControlsToWhatTheyStandFor) {
    ChannelState state{.channel = Input};
    // Holds state by reference and derives a new view at each call, so changes made between the
    // checks take effect.
    const auto address = [&](const char* object) { return derive(state).addresses[object].toStdString(); };

    EXPECT_EQ(address("mixDial_3"), "FEkInputToMix/kMix3Level;10FE;0802kMixToMatrix/@kMatrix1Level;03FE");
    // Pair 1 is mixes 3 and 4. Joined, it turns mixDial_3 from a level into a pan with table 2,
    // while mixDial_5, whose pair isn't joined, has table 3.
    state.mixPairs[1] = true;
    EXPECT_EQ(address("mixDial_3"), "FEkInputToMixPan/kMix0304Pan;10FE;0802kMixToMatrix/@kMatrix1Level;03FE");
    EXPECT_EQ(derive(state).tables["mixDial_3"], 2);
    EXPECT_EQ(derive(state).tables["mixDial_5"], 3);

    state.dynamics2.type = 6; // a de-esser's frequency
    EXPECT_EQ(address("compRatio"), "FEkInputDynamics2/kDynaRelease");
    // Changes pile up down to the next whole assignment: the joined pair and the dynamics type are
    // still in force here.
    state.highBand = 2;
    EXPECT_TRUE(address("eqG_4").starts_with("FEkInputEQ/kEQ4LPFOn;"));
    EXPECT_EQ(address("BalanceDial"), "");
    for (const auto& [point, parameter] :
         {std::pair(0, "kMeterInPreHpf"), {1, "kMeterInPreFader"}, {2, "kMeterInPostOn"}}) {
        state.meterPoint = point;
        EXPECT_TRUE(address("faderMeter").starts_with(std::string("FEkMeterInput/") + parameter + ";"));
    }

    // Replaces the whole state, so nothing of the input's settings is left. With the channel
    // paired, the left meter reads number 02 and the right one 03.
    state = {.channel = Mix, .paired = true}; // MIX 3
    EXPECT_EQ(address("BalanceDial"), "03kMixBalance/kBalance");
    EXPECT_EQ(address("gateLevelInMeterL"), "02kMeterMix/kMeterOutPostEQ");
    EXPECT_EQ(address("gateLevelInMeterR"), "03kMeterMix/kMeterOutPostEQ");
    // Mixes 1 and 2 are joined here, yet on a matrix mixDial_1 has table 3, not the 2 that a
    // joined pair gives on an input.
    state = {.channel = Matrix, .mixPairs = {true}};
    EXPECT_EQ(derive(state).tables["mixDial_1"], 3);
}

TEST(SelectedChannelView, offersTheKeyInsOfTheChannelsBlock) {
    // The third and fourth fields are the ends of the expected block. Channel 13 is CH14, in the
    // eight from CH9 to CH16; channel 70 is 14 past the first mix, thus MIX15, in the eight from
    // MIX9 to MIX16.
    const std::tuple<ChannelState, const char*, const char*> cases[] = {
        {{.channel = 13}, "CH9 POST EQ", "CH16 POST EQ"},
        {{.channel = 13, .paired = true, .verticalPairs = true}, "CH5 POST EQ", "CH32 POST EQ"},
        {{.channel = StereoInput}, "STIN1L POST EQ", "STIN4R POST EQ"},
        {{.channel = 70}, "MIX9 POST EQ", "MIX16 POST EQ"},
        {{.channel = Matrix}, "MTRX1 POST EQ", "MTRX8 POST EQ"},
        {{.channel = Mono}, "STEREO L POST EQ", "MONO(C) POST EQ"},
    };
    for (const auto& [state, first, last] : cases) {
        const QStringList labels = derive(state).choices["gateSourcePopup"].labels.split(';');
        // Six other entries, 0 to 5, come before the channels of the block.
        EXPECT_EQ(labels[6], first);
        EXPECT_EQ(labels.last(), last);
    }
}

TEST(Channels, areSteppedPastThoseThatTheConsoleLacks) {
    using channels::stepped;
    // With the last argument false, 31 steps to 48 and 48 back to 31, so 32 to 47 are passed over.
    // The ends join: 82 steps on to 0, and 0 back to 82.
    EXPECT_EQ(stepped(31, 1, true), 32);
    EXPECT_EQ(stepped(31, 1, false), 48);
    EXPECT_EQ(stepped(48, -1, false), 31);
    EXPECT_EQ(stepped(82, 1, false), 0);
    EXPECT_EQ(stepped(0, -1, true), 82);
}

} // namespace
