// What undo and redo bring back, here and in the console, and what they leave alone.
#include "tests/sync/desk.h"

#include "console/link/libraries/libraryaccessors.h"
#include "console/link/liverecords.h"
#include "console/link/selections.h"
#include "console/SourceFiles/dictionary.h"
#include "console/SourceFiles/rules/channelcopypaste.h"
#include "memapi/memproxy.h"
#include "memapi/undostep.h"
#include "memapi/vocabulary.h"

#include <QtEndian>

#include <random>
#include <set>

namespace {

using Mix = std::map<ParamAddress, int>;

class UndoSteps : public testing::Test {
protected:
    // Inputs 5, 10 and 11 are linked, and 2 and 3 with faders that keep their distance; mixes 1 and 2 are a
    // pair, as are the first matrices.
    UndoSteps() {
        desk.goOnline();
        desk.set(kGroupSelectorMask, kSelectorMask, 0,
                 desk.api->MAPI_maxValue(kGroupSelectorMask, kSelectorMask, 0, nullptr));
        desk.set(kGroupIsRelative, kIsRelative, 1, 1);
        desk.set(kInputFader, kFader, 1, 500);
        desk.set(kInputFader, kFader, 2, 600);
        for (const int input : {4, 9, 10}) desk.set(kGroupID_Input, kGroupID, input, 1);
        for (const int input : {1, 2}) desk.set(kGroupID_Input, kGroupID, input, 2);
        for (const Module pairs : {kMixPair, kMatrixPair}) desk.api->MAPI_pairChannels(pairs, 0, 1, 0);
        for (const int rack : {0, 1}) desk.set(kRackMount, kRackMountType, rack, kGEQ31);
        desk.set(kRackMount, kRackMountType, 2, kTwoGEQ15);
        EXPECT_EQ(desk.synchronise(true), S_OK);
    }

    Mix mix() {
        desk.hearOfRecall();
        const MemLocker lock(*desk.api);
        Mix values;
        for (int module = 0; module < kModuleCount; ++module) {
            const CElement& element = desk.api->image()[module];
            // An input that comes back to its link group begins new distances there.
            if (module == kRP_Input_Fader) continue;
            for (int p = 0; p < element.parameters() && element.area() == StorageArea::Scene; ++p)
                for (int i = 0; i < element.instances() && ownerOf(module, p) == Owner::Both; ++i)
                    values.emplace_hint(values.end(), paramAddress(module, p, i), element.GetRawValue(i, p));
        }
        return values;
    }
    static std::string nameOf(const ParamAddress& at) {
        return QString("%1/%2[%3]")
            .arg(moduleName(at.module), parameterName(at.module, at.parameter))
            .arg(at.instance)
            .toStdString();
    }
    std::string differencesFrom(const Mix& expected) {
        std::string all;
        for (const auto& [at, value] : mix())
            if (value != expected.at(at) && all.size() < 400)
                all += nameOf(at) + ": " + std::to_string(value) + ", not " +
                       std::to_string(expected.at(at)) + '\n';
        return all;
    }

    int below(int count) { return int(chance() % unsigned(count)); }
    int anyValue(const ParamAddress& at) {
        const auto [module, parameter, instance] = at;
        if (module == kGroupID_Input) return below(4);
        if (module == kGroupSelectorMask)
            return desk.value(module, parameter, instance) ^ 1 << below(parameter == kSelectorMask ? 8 : 28);
        const int lowest = desk.api->MAPI_minValue(module, parameter, instance, nullptr);
        const auto count =
            unsigned(desk.api->MAPI_maxValue(module, parameter, instance, nullptr) - lowest) + 1;
        return lowest + int(count ? chance() % count : chance());
    }
    void change(int module, int parameter, int instance, int value) {
        const ParameterChange one[] = {{{short(module), short(instance), short(parameter)}, value}};
        changeTogether(*desk.api, one);
    }
    void undo() { press(true); }
    void redo() { press(false); }
    void press(bool undoes) {
        desk.hearOfRecall();
        EXPECT_EQ(desk.api->MAPI_performUndoRedo(undoes), S_OK);
    }

    Desk desk;
    std::mt19937 chance{qEnvironmentVariable("TALVO_SEED", "1").toUInt()};
};

} // namespace

TEST_F(UndoSteps, BringBackAllThatAnyActHasChanged) {
    // What the windows let the user change.
    constexpr Module modules[] = {
        kInputFader,     kBackupInputFader,  kInputOn,        kInputEQ,     kInputHPF,      kInputAttenuator,
        kInputDynamics1, kInputDynamics2,    kInputPan,       kInputToMix,  kInputToMixPan, kInputToMatrix,
        kInputInsert,    kInputDCA,          kInputMute,      kInputHA,     kBackupInputHA, kPatchInInput,
        kGroupID_Input,  kGroupSelectorMask, kMixFader,       kMixOn,       kMixEQ,         kMixDynamics,
        kMixToMatrix,    kMixBalance,        kMixBusType,     kMatrixFader, kMatrixEQ,      kMatrixDynamics,
        kStereoFader,    kStereoEQ,          kStereoDynamics, kGEQ,         kEffect,        kRackMount};
    constexpr int inputs[] = {0, 1, 2, 4, 9, 48, 49}, outputs[] = {56, 57, 58, 72, 73, 80, 81};
    const auto anyOf = [&](const auto& all) { return all[below(int(std::size(all)))]; };
    const int rounds = qEnvironmentVariable("TALVO_ROUNDS", "300").toInt();
    // Kept from round to round, or a value that the console didn't get might be taken from there unnoticed.
    Mix before = mix();
    for (int round = 0; round < rounds && !HasFailure(); ++round) {
        std::string act;
        if (below(4)) {
            const int module = anyOf(modules);
            const auto& element = ElementDesc[std::size_t(module)];
            const auto at = paramAddress(module, below(int(element.parameters.size())),
                                         anyOf(inputs) % element.instances);
            // Windows make no step of these, and pairs of equalizers end the history.
            const bool isSet =
                isTrigger(at.module, at.parameter) ||
                (at.module == kInputAttenuator && at.parameter == kAttGang) ||
                (at.module == kGEQ && (at.parameter == kGEQLink || at.parameter == kGEQLRLink));
            if (isSet) continue;
            const int value = anyValue(at);
            act = nameOf(at) + " to " + std::to_string(value);
            change(at.module, at.parameter, at.instance, value);
        } else {
            const int kind = kInputChannelLibrary + below(kEffectLibrary - kInputChannelLibrary + 1);
            const bool ofOutput = kind == kOutputChannelLibrary || kind == kOutputEQLibrary ||
                                  (kind == kDynamicsLibrary && below(2));
            const int channel = kind >= kGEQLibrary ? below(4) : ofOutput ? anyOf(outputs) : anyOf(inputs);
            CLibraryBase& library = desk.library(kind);
            const int entry =
                library.GetFirstNumber() + below(library.GetLastNumber() + 3 - library.GetFirstNumber());
            const int variant = below(2);
            const auto to = *recallDestination(kind, channel, variant);
            const MemLocker lock(*desk.api);
            if (!library.IsEntryUsed(entry)) {
                library.Store(to.part, to.channel, entry, Change::All);
                before = mix(); // an effect takes the title of its entry
                continue;
            }
            // Windows offer only the types that a processor has.
            const int type = CLibAccessMapi(*desk.api, kind).GetEntryType(entry).value_or(0);
            if (kind == kDynamicsLibrary && (ofOutput || variant ? type != kCompressor : type > kExpander))
                continue;
            act = QString("entry %1 of library %2 to %3").arg(entry).arg(kind).arg(channel).toStdString();
            desk.api->recall(kind, to, entry);
        }
        const Mix after = mix();
        if (after == before) continue;
        SCOPED_TRACE(std::to_string(round) + ": " + act);
        undo();
        EXPECT_EQ(differencesFrom(before), "") << "after undo";
        if (below(4)) {
            redo();
            EXPECT_EQ(differencesFrom(after), "") << "after redo";
            before = after;
        }
        if (round % 20 == 0) {
            EXPECT_EQ(desk.difference(), "");
        }
    }
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(differencesFrom(before), "");
}

// Those of the bus beside it are linked already, and the sends to both would follow.
TEST_F(UndoSteps, BringBackTheSendsThatALinkKeyHasMadeEqual) {
    constexpr auto on = int(LinkMasks::MixParts | LinkMasks::MatrixParts);
    const struct {
        Module sends;
        std::uint32_t (*key)(int);
    } cases[] = {{kInputToMix, LinkMasks::mixBus}, {kInputToMatrix, LinkMasks::matrixBus}};
    for (const auto& [sends, key] : cases)
        for (const int bus : {2, 3, 5}) {
            SCOPED_TRACE(bus);
            desk.set(kGroupSelectorMask, kMixMatrixSelectorMask, 0, on);
            for (const int input : {4, 9, 10})
                desk.set(sends, sendParameter(bus, kSendLevel), input, 300 + 10 * input);
            const int beside = on | int(key(bus ^ 1));
            desk.set(kGroupSelectorMask, kMixMatrixSelectorMask, 0, beside);
            const Mix before = mix();
            change(kGroupSelectorMask, kMixMatrixSelectorMask, 0, beside | int(key(bus)));
            const Mix after = mix();
            EXPECT_EQ(desk.value(sends, sendParameter(bus, kSendLevel), 10), 340);
            undo();
            EXPECT_EQ(differencesFrom(before), "");
            redo();
            EXPECT_EQ(differencesFrom(after), "");
        }
    EXPECT_EQ(desk.difference(), "");
}

// An equalizer's output goes into one insert only. The other one isn't even switched on.
TEST_F(UndoSteps, LeaveAnEqualizerInTheInsertThatItWasPutIntoSince) {
    constexpr int rack = patches::RackOuts;
    change(kPatchInInsertInput, kPatchIn, 16, rack);
    undo();
    change(kPatchInInsertInput, kPatchIn, 1, rack);
    const Mix expected = mix();
    redo();
    EXPECT_EQ(differencesFrom(expected), "");
    EXPECT_NE(desk.api->document().notice(), "");
    undo();
    undo();
    EXPECT_EQ(desk.value(kPatchInInsertInput, kPatchIn, 1), 0);
}

// Nor is an insert switched on with what somebody else has patched into it.
TEST_F(UndoSteps, LeaveAnInsertToWhomPatchedItSince) {
    constexpr int rack = patches::RackOuts, slot = patches::SlotIns;
    change(kPatchInInsertInput, kPatchIn, 11, rack);
    change(kPatchInInsertInput, kPatchIn, 24, rack);
    desk.quiet();
    desk.console.edit({kPatchInInsertInput, kPatchIn, 11}, slot);
    desk.quiet();
    const Mix expected = mix();
    undo();
    EXPECT_EQ(differencesFrom(expected), "");
}

// An equalizer keeps its source when another one has taken its place in the insert.
TEST_F(UndoSteps, LeaveInsertsToTheEqualizerThatHasThem) {
    constexpr int input = 27, first = patches::RackOuts, second = first + 2;
    for (const int rack : {first, second}) change(kPatchInInsertInput, kPatchIn, input, rack);
    const Mix before = mix();
    change(kPatchOutRackSrc, kRackIn1, 0, 0);
    undo();
    EXPECT_EQ(differencesFrom(before), "");
    EXPECT_EQ(desk.difference(), "");
}

// The recall takes the channel out of its group.
TEST_F(UndoSteps, OfAChannelPresetNeverMoveItsPartners) {
    for (const int input : {1, 4}) {
        desk.set(kInputFader, kFader, input, 700);
        desk.set(kInputEQ, kEQ2G, input, 60);
    }
    // Not even for a moment: the console would follow.
    static std::set<int> moved;
    {
        const MemLocker lock(*desk.api);
        desk.api->image().events(kValueStored).add(Change::All, [](const MemEventRecord& event) {
            const auto [value, module, parameter, instance, unused1, unused2] = event.payload;
            if (module == kInputFader || module == kInputEQ) moved.insert(instance);
        });
    }
    for (const int input : {1, 4, 9}) {
        const auto ofOthers = [&] {
            Mix values = mix();
            std::erase_if(values, [&](const auto& each) { return each.first.instance == input; });
            return values;
        };
        const Mix before = mix(), others = ofOthers();
        ASSERT_EQ(desk.api->MAPI_recallLibrary(kInputChannelLibrary, 0, short(input), 0), S_OK);
        moved.clear();
        undo();
        EXPECT_EQ(differencesFrom(before), "") << input;
        redo();
        EXPECT_TRUE(ofOthers() == others) << input;
        undo();
        EXPECT_EQ(moved, std::set{input});
        EXPECT_EQ(desk.difference(), "");
    }
}

TEST_F(UndoSteps, LeaveWhatTheConsoleHasChangedSince) {
    const auto recall = [this](int kind, int entry, int channel) {
        return [=, this] { desk.api->MAPI_recallLibrary(kind, entry, short(channel), 0); };
    };
    const auto dragFirstBand = [this] {
        const ParameterChange curve[] = {{{kInputEQ, 0, kEQ1G}, 30}, {{kInputEQ, 0, kEQ3G}, 30}};
        changeTogether(*desk.api, {curve, 1});
    };
    const struct {
        const char* name;
        std::function<void()> act;
        ParamAddress other;
        int value;
    } cases[] = {{"channel", recall(kInputChannelLibrary, 0, 0), {kInputToMix, kMix3Level, 0}, 400},
                 {"linked channel", recall(kInputChannelLibrary, 0, 4), {kInputEQ, kEQ3Q, 4}, 3},
                 {"effect", recall(kEffectLibrary, 2, 0), {kEffect, kEffectBPM, 0}, 140},
                 {"dynamics",
                  [this] { desk.api->MAPI_recallDynamicsLibrary(kCompressor, 0, 0); },
                  {kInputDynamics1, kDynaOn, 0},
                  1},
                 {"curve", dragFirstBand, {kInputEQ, kEQ3G, 0}, -50}};
    desk.set(kInputToMix, kMix1Level, 0, 700);
    desk.set(kInputEQ, kEQ2G, 4, 60);
    desk.set(kInputDynamics1, kDynaOn, 0, 0);
    desk.set(kEffect, kEffectBPM, 0, 120);
    for (const auto& [name, act, other, value] : cases) {
        Mix expected = mix();
        act();
        ASSERT_EQ(mix().at(other), expected.at(other)) << name;
        desk.quiet();
        desk.console.edit({other.module, other.parameter, other.instance}, value);
        desk.quiet();
        undo();
        expected[other] = value;
        // Back in its group, it would be like the others again.
        if (other.instance == 4) expected[{kGroupID_Input, kGroupID, 4}] = 0;
        EXPECT_EQ(differencesFrom(expected), "") << name;
        EXPECT_EQ(desk.difference(), "") << name;
    }
}

// A key has only two values: that it stands as an act has left it doesn't make it this user's.
TEST_F(UndoSteps, LeaveAKeyThatTheConsoleHasSwitchedToTheSame) {
    const struct {
        std::vector<int> own, theirs;
        int undone; // before that
        std::vector<bool> keys;
    } cases[] = {{{0}, {1, 0}, 0, {true}}, {{0, 1}, {0}, 0, {true, true}}, {{0}, {0, 1}, 1, {false}}};
    for (int input = 20; const auto& [own, theirs, undone, keys] : cases) {
        desk.api->MAPI_flushUndoBuffers();
        for (const int on : own) change(kInputOn, kChannelOn, input, on);
        for (int i = 0; i < undone; ++i) undo();
        desk.quiet();
        for (const int on : theirs) desk.console.edit({kInputOn, kChannelOn, input}, on);
        desk.quiet();
        for (const bool undoes : keys) {
            press(undoes);
            EXPECT_EQ(desk.value(kInputOn, kChannelOn, input), theirs.back()) << input;
            EXPECT_NE(desk.api->document().notice(), "") << input;
        }
        ++input;
    }
    EXPECT_EQ(desk.difference(), "");
}

// The same where the message gets lost, and comparing finds it.
TEST_F(UndoSteps, LeaveAKeyThatIsFoundSwitchedAtTheConsole) {
    for (const int on : {0, 1}) change(kInputOn, kChannelOn, 20, on);
    desk.quiet();
    constexpr wire::Address key{kInputOn, kChannelOn, 20};
    desk.console.setFault(SimConsole::Fault::Drop, 1, 0, wire::parameterChange(0, key, 0));
    desk.console.edit(key, 0);
    desk.quick();
    desk.api->agreement().messageLost();
    desk.quiet();
    for (int i = 0; i < 2; ++i) {
        undo();
        EXPECT_EQ(desk.value(kInputOn, kChannelOn, 20), 0);
    }
    EXPECT_EQ(desk.difference(), "");
}

// Back in its group, the channel would be open again and at the level of the others.
TEST_F(UndoSteps, LeaveAChannelOutOfItsGroupThatHasBecomeAnother) {
    change(kGroupID_Input, kGroupID, 9, 0);
    desk.quiet();
    desk.console.edit({kInputOn, kChannelOn, 9}, 0);
    desk.quiet();
    const Mix expected = mix();
    undo();
    EXPECT_EQ(differencesFrom(expected), "");
    EXPECT_NE(desk.api->document().notice(), "");
    EXPECT_EQ(desk.difference(), "");

    desk.console.edit({kInputOn, kChannelOn, 9}, 1);
    desk.quiet();
    change(kGroupID_Input, kGroupID, 10, 0);
    undo();
    EXPECT_EQ(desk.value(kGroupID_Input, kGroupID, 10), 1);
    EXPECT_EQ(desk.api->document().notice(), "Brought back: CH 11 Channel Link");
}

// The pasted channel is muted as well, but it is another one.
TEST_F(UndoSteps, LeaveAChannelThatTheConsoleHasPastedOver) {
    desk.console.edit({kInputOn, kChannelOn, 30}, 0);
    desk.quiet();
    const ParameterChange mutes[] = {{{kInputOn, 20, kChannelOn}, 0}, {{kInputOn, 21, kChannelOn}, 0}};
    changeTogether(*desk.api, mutes);
    desk.quiet();
    desk.console.command("ChCPMvCl", "CHCOPY__", {kInputs, 30, 1, 0});
    desk.console.command("ChCPMvCl", "CHPASTE_", {kInputs, 20, 1, 0});
    desk.quiet();
    undo();
    EXPECT_EQ(desk.value(kInputOn, kChannelOn, 20), 0);
    EXPECT_EQ(desk.value(kInputOn, kChannelOn, 21), 1);
    EXPECT_NE(desk.api->document().notice(), "") << "why one stays";
}

TEST_F(UndoSteps, FollowTheirChannelsAndBuses) {
    constexpr int third = sendParameter(2, kSendLevel), sixth = sendParameter(5, kSendLevel);
    const int before = desk.value(kInputToMix, third, 20);
    const int beside = desk.value(kInputToMix, third, 25);
    change(kInputToMix, third, 20, 700);
    desk.quiet();
    desk.console.command("ChCPMvCl", "CHMOVE__", {kInputs, 20, 25, 0});
    desk.console.command("ChCPMvCl", "CHMOVE__", {kMixes, 2, 5, 0});
    desk.quiet();
    EXPECT_EQ(desk.value(kInputToMix, sixth, 25), 700);
    undo();
    EXPECT_EQ(desk.value(kInputToMix, sixth, 25), before);
    EXPECT_EQ(desk.value(kInputToMix, third, 20), beside);
    redo();
    EXPECT_EQ(desk.value(kInputToMix, sixth, 25), 700);
}

TEST_F(UndoSteps, FollowAStereoInput) {
    constexpr int from = 48, to = 54;
    change(kInputOn, kChannelOn, from, 0);
    desk.quiet();
    desk.console.command("ChCPMvCl", "CHMOVE__", {kInputs, from, to, 0});
    desk.quiet();
    EXPECT_EQ(desk.value(kInputOn, kChannelOn, to), 0);
    undo();
    EXPECT_EQ(desk.value(kInputOn, kChannelOn, to), 1);
    EXPECT_EQ(desk.difference(), "");
}

// A head amp stays where its socket is, whichever channel is patched to it by then.
TEST_F(UndoSteps, BringBackAHeadAmpWhoseChannelHasMoved) {
    const int before = desk.value(kInputHA, kHAPhantom, 20);
    change(kInputFader, kFader, 30, 700);
    change(kBackupInputHA, kHAPhantom, 20, !before);
    desk.quiet();
    desk.console.command("ChCPMvCl", "CHMOVE__", {kInputs, 20, 25, 0});
    desk.quiet();
    EXPECT_EQ(desk.value(kBackupInputHA, kHAPhantom, 25), !before);
    undo();
    EXPECT_EQ(desk.value(kBackupInputHA, kHAPhantom, 25), before);
    EXPECT_EQ(desk.value(kInputFader, kFader, 30), 700);
    EXPECT_EQ(desk.difference(), "");
}

// An output names the channel whose direct out or insert out it carries by a number as well.
TEST_F(UndoSteps, PatchTheChannelThatWasMeant) {
    constexpr int moved = 8, to = 20, none = 0;
    const struct {
        int was, set, expected;
    } outputs[] = {{patches::DirectOuts + moved, none, patches::DirectOuts + to},
                   {patches::DirectOuts + to, none, patches::DirectOuts + to - 1},
                   {patches::InputInsertOuts + moved, none, patches::InputInsertOuts + to},
                   {patches::BusOuts + moved, none, patches::BusOuts + moved},
                   {none, patches::DirectOuts + moved, none}};
    for (int i = 0; const auto& each : outputs) desk.set(kPatchOutOmniOutSrc, kOmniOut, i++, each.was);
    for (int i = 0; const auto& each : outputs) change(kPatchOutOmniOutSrc, kOmniOut, i++, each.set);
    desk.quiet();
    desk.console.command("ChCPMvCl", "CHMOVE__", {kInputs, moved, to, 0});
    desk.quiet();
    const Mix last = mix();
    for (int i = int(std::size(outputs)); i--;) {
        undo();
        EXPECT_EQ(desk.value(kPatchOutOmniOutSrc, kOmniOut, i), outputs[i].expected) << i;
    }
    for (std::size_t i = 0; i < std::size(outputs); ++i) redo();
    EXPECT_EQ(differencesFrom(last), "");
    EXPECT_EQ(desk.difference(), "");
}

// The notice of an earlier change makes room.
TEST_F(UndoSteps, SayWhatTheyHaveLeftAlone) {
    change(kInputFader, kFader, 20, 823);
    desk.quiet();
    desk.console.edit({kInputFader, kFader, 20}, 400);
    desk.quiet();
    {
        const MemLocker lock(*desk.api);
        desk.api->agreement().changeNotice().replaced({kInputFader, kFader, 20});
    }
    undo();
    EXPECT_EQ(desk.api->document().notice(), "CH 21 Fader stays as it is: it has been changed since");
}

// Not even the act before is taken back then.
TEST_F(UndoSteps, DoNothingForWhatTheConsoleHasMadeItsOwn) {
    change(kInputPan, kChannelPan, 20, 30);
    change(kInputFader, kFader, 20, 823);
    desk.quiet();
    desk.console.edit({kInputFader, kFader, 20}, 400);
    desk.quiet();
    Mix expected = mix();
    for (const int pan : {30, 0}) {
        undo();
        expected[{kInputPan, kChannelPan, 20}] = pan;
        EXPECT_EQ(differencesFrom(expected), "");
        EXPECT_EQ(desk.api->document().notice().startsWith("Brought back"), pan == 0) << "why nothing moved";
    }
    redo();
    expected[{kInputPan, kChannelPan, 20}] = 30;
    EXPECT_EQ(differencesFrom(expected), "");
    for (const Result result : {S_OK, E_FAIL}) { // nothing again, and nothing left
        EXPECT_EQ(desk.api->MAPI_performUndoRedo(false), result);
        EXPECT_NE(desk.api->document().notice(), "");
    }
    undo(); // doesn't reach past that to the act before
    EXPECT_EQ(differencesFrom(expected), "");
    EXPECT_EQ(desk.difference(), "");
}

TEST_F(UndoSteps, OutlastRecallsIntoChannelsAndRacks) {
    desk.set(kInputEQ, kEQ2G, 0, 60);
    std::vector<Mix> before{mix()};
    change(kInputFader, kFader, 0, 300);
    for (const auto& [kind, entry] :
         {std::pair(kEffectLibrary, 2), {kEffectLibrary, 12}, {kInputEQLibrary, 3}}) {
        before.push_back(mix());
        ASSERT_EQ(desk.api->MAPI_recallLibrary(kind, entry, 0, 0), S_OK);
    }
    for (; !before.empty(); before.pop_back()) {
        undo();
        EXPECT_EQ(differencesFrom(before.back()), "");
    }
    EXPECT_EQ(desk.difference(), "");

    // The console's own is no step, and those before it would mix two settings.
    redo();
    desk.console.command("LibRcl__", "EFFECT__", {3, 0});
    desk.quiet();
    EXPECT_EQ(desk.api->MAPI_performUndoRedo(true), E_FAIL);
}

// The console's presets are others. What it makes of a recall comes after the next act, but belongs before
// it.
TEST_F(UndoSteps, BringBackAPresetAsTheConsoleHasIt) {
    constexpr int channel = 7;
    const auto recall = [&](int kind, int entry) {
        return [&desk = desk, kind, entry] { desk.api->MAPI_recallLibrary(kind, entry, channel, 0); };
    };
    const std::function<void()> acts[] = {recall(kInputEQLibrary, 3),
                                          recall(kInputEQLibrary, 5),
                                          recall(kInputChannelLibrary, 0),
                                          recall(kDynamicsLibrary, 2),
                                          [&] { change(kInputEQ, kEQ2G, channel, 60); },
                                          recall(kInputEQLibrary, 3)};
    std::vector<Mix> before;
    for (const auto& act : acts) {
        before.push_back(mix());
        act();
    }
    const Mix last = mix();
    for (auto each = before.rbegin(); each != before.rend(); ++each) {
        undo();
        EXPECT_EQ(differencesFrom(*each), "") << before.rend() - each;
    }
    {
        const MemLocker lock(*desk.api); // so that no answer comes in between
        for (const auto& act : acts) act();
    }
    EXPECT_EQ(differencesFrom(last), "");
    for (auto each = before.rbegin(); each != before.rend(); ++each) {
        undo();
        EXPECT_EQ(differencesFrom(*each), "") << before.rend() - each << ", done at once";
    }
    EXPECT_EQ(desk.difference(), "");
    EXPECT_EQ(desk.api->document().notice(), "Brought back: CH 8 EQ");
}

// The editor shows values of its own for a preset or a type until the console has told. A hand goes on from
// the console's.
TEST_F(UndoSteps, AreTurnedFromWhatTheConsoleHasMadeOfThem) {
    constexpr int channel = 7, step = 10;
    const auto recall = [&](int kind, int entry, int into) {
        return [this, kind, entry, into] { desk.api->MAPI_recallLibrary(kind, entry, short(into), 0); };
    };
    const struct {
        std::function<void()> act;
        ParamAddress turned;
    } cases[] = {
        {recall(kInputEQLibrary, 3, channel), {kInputEQ, kEQ2G, channel}},
        {recall(kInputChannelLibrary, 0, channel), {kInputFader, kFader, channel}},
        {recall(kOutputEQLibrary, 1, kFirstMix), {kMixEQ, kEQ3G, 0}},
        {recall(kOutputChannelLibrary, 0, kFirstMix), {kMixFader, kFader, 0}},
        {recall(kDynamicsLibrary, 2, channel), {kInputDynamics1, kDynaThreshold, channel}},
        {recall(kGEQLibrary, 0, 0), {kGEQ, kGEQGainL6, 0}},
        {recall(kEffectLibrary, 2, 0), {kEffect, kEffectMix, 0}},
        {[&] { change(kMixDynamics, kDynaType, 6, kExpander); }, {kMixDynamics, kDynaThreshold, 6}},
    };
    struct : TMemProxy {
        void process(const Q_UINT8*, int, Q_UINT32) override {}
        void connectMemAPI() override {}
    } hand;
    hand.memAPI = desk.api;
    for (const auto& [act, turned] : cases) {
        const auto value = [&, at = turned] { return desk.value(at.module, at.parameter, at.instance); };
        const auto turn = [&, at = turned] {
            const UserAct run(hand, UserAct::Turn);
            desk.set(at.module, at.parameter, at.instance, value() + step);
        };
        act();
        desk.hearOfRecall();
        const int there = value();
        undo();
        desk.quiet();
        {
            const MemLocker lock(*desk.api); // so that no answer comes in between
            act();
            const int shown = value();
            turn();
            turn();
            EXPECT_EQ(value(), shown) << nameOf(turned);
        }
        desk.quiet();
        EXPECT_EQ(value(), there + 2 * step) << nameOf(turned);
        EXPECT_EQ(desk.api->document().notice(), "");
        EXPECT_EQ(desk.difference(), "") << nameOf(turned);
        undo();
        EXPECT_EQ(value(), there) << nameOf(turned);
    }
}

// A hand that turns one of them next begins where it stands at the console.
TEST_F(UndoSteps, BeginFromWhatTheConsoleHasMadeOfItsTypes) {
    for (const Module module : {kInputDynamics1, kMixDynamics}) {
        desk.console.edit({module, kDynaType, 6}, kExpander);
        desk.quiet();
        EXPECT_EQ(desk.difference(), "") << module;
    }
}

// Or the user would think that nothing had come back.
TEST_F(UndoSteps, SayThatPartOfAPresetStays) {
    constexpr int channel = 7, theirs = 40;
    desk.api->MAPI_recallLibrary(kInputEQLibrary, 3, channel, 0);
    desk.quiet();
    desk.console.edit({kInputEQ, kEQ2G, channel}, theirs);
    desk.quiet();
    undo();
    EXPECT_EQ(desk.value(kInputEQ, kEQ2G, channel), theirs);
    EXPECT_EQ(desk.api->document().notice(), "Part of CH 8 EQ stays as it is: it has been changed since");
}

// The recall did get there.
TEST_F(UndoSteps, SayThatTheConsoleHadThePresetAlready) {
    constexpr int entry = 12, unit = 0;
    desk.console.command("LibRcl__", "EFFECT__", {entry, unit});
    desk.quiet();
    ASSERT_EQ(desk.api->MAPI_recallLibrary(kEffectLibrary, entry, unit, 0), S_OK);
    desk.quiet();
    EXPECT_TRUE(desk.api->document().notice().endsWith("changed nothing at the console"))
        << desk.api->document().notice().toStdString();
}

TEST_F(UndoSteps, LeaveANameThatTheConsoleHasChanged) {
    const auto name = [](const char* text) { return int(qFromBigEndian<quint32>(text)); };
    change(kNameInputChannel, kNameShort1, 3, name("Anna"));
    const ParameterChange guitar[] = {{{kNameInputChannel, 3, kNameShort1}, name("GUIT")},
                                      {{kNameInputChannel, 3, kNameShort2}, name("AR 1")}};
    changeTogether(*desk.api, guitar);
    desk.quiet();
    desk.console.edit({kNameInputChannel, kNameShort2, 3}, name("AR 2"));
    desk.quiet();
    const Mix expected = mix();
    undo();
    EXPECT_EQ(differencesFrom(expected), "");
    EXPECT_EQ(desk.api->document().notice(), "CH 4 Name stays as it is: it has been changed since");
}

// Both halves of a stereo channel switch their insert together, whatever is patched into the other one.
TEST_F(UndoSteps, BringAnEqualizerBackIntoHalfAStereoInsert) {
    constexpr int rack = patches::RackOuts, other = rack + 2, slot = patches::SlotIns;
    constexpr int fifth = patches::InputInsertOuts + 5;
    for (const auto& [inserts, patch, half] : {std::tuple(kInputInsert, kPatchInInsertInput, 48),
                                               {kInputInsert, kPatchInInsertInput, 49},
                                               {kMixInsert, kPatchInInsertMix, 0},
                                               {kMixInsert, kPatchInInsertMix, 1}})
        for (const int partner : {0, other, slot})
            for (const int switches : {0, 1, 2})
                for (const bool bySource : {false, true}) {
                    change(patch, kPatchIn, half ^ 1, partner);
                    change(patch, kPatchIn, half, rack);
                    for (int i = 0; i < switches; ++i)
                        change(inserts, kInsertOn, half, !desk.value(inserts, kInsertOn, half));
                    const Mix before = mix();
                    bySource ? change(kPatchOutRackSrc, kRackIn1, 0, fifth)
                             : change(kPatchInInsertInput, kPatchIn, 5, rack);
                    undo();
                    EXPECT_EQ(differencesFrom(before), "")
                        << inserts << ", " << half << ", beside " << partner << ", " << switches << bySource;
                }
    EXPECT_EQ(desk.difference(), "");
}

TEST_F(UndoSteps, SayWhyTheyCannotBeTakenBack) {
    const auto answer = [&] {
        desk.api->MAPI_performUndoRedo(true);
        return desk.api->document().notice();
    };
    desk.api->MAPI_flushUndoBuffers();
    change(kInputFader, kFader, 20, 300);
    desk.quiet();
    desk.console.edit({kUK_Input_On_Fad, kGuestKey, 20}, 0);
    desk.console.edit({kUK_UserLevel, kUserLevel, 0}, 1);
    desk.quiet();
    EXPECT_EQ(answer(), "The present user may not change this");
    desk.console.edit({kUK_UserLevel, kUserLevel, 0}, 0);
    desk.quiet();
    EXPECT_EQ(answer(), "Brought back: CH 21 Fader");
    EXPECT_EQ(desk.api->document().news(), "Brought back: CH 21 Fader");
    EXPECT_EQ(desk.value(kInputFader, kFader, 20), 0);
    EXPECT_EQ(answer(), "There was nothing to undo");
    EXPECT_EQ(desk.api->document().news(), "");
    change(kInputFader, kFader, 21, 300);
    EXPECT_EQ(desk.api->document().notice(), "") << "that was about the act before";

    // Acts on entries have an undo of their own.
    const auto entryOf = [&](int library, int number) -> QObject& {
        QObject* entry = nullptr;
        desk.api->MAPI_libraryInfo(library, number, &entry, nullptr, false, 0);
        return *entry;
    };
    QObject &scene = entryOf(kSceneLibrary, 5), &preset = entryOf(kInputEQLibrary, 150);
    scene.setProperty("lib_store", 0);
    EXPECT_EQ(answer(), "The UNDO of the scene list takes that back");
    scene.setProperty("lib_recall_lib", 0);
    EXPECT_EQ(desk.api->document().notice(), "") << "that was about the scene before";
    EXPECT_EQ(answer(), "The UNDO of the scene list takes that back");
    preset.setProperty("lib_store", 0);
    EXPECT_EQ(answer(), "The UNDO of the library window takes that back");
    preset.setProperty("lib_undo", true);
    EXPECT_EQ(desk.api->document().notice(), "");
    EXPECT_EQ(answer(), "There was nothing to undo");
    desk.api->MAPI_refreshLibraryInfo(kSceneLibrary);
    scene.setProperty("lib_store", 0);
    desk.quiet();
    desk.console.command("LibStr__", "SCENE___", {5, kLiveRecords});
    desk.quiet();
    EXPECT_FALSE(scene.property("lib_has_undo").toBool());
    EXPECT_EQ(answer(), "There was nothing to undo");
}

// An act that only sounds in a rack doesn't mount it again.
TEST_F(UndoSteps, LeaveTheRackToWhomMountedItSince) {
    constexpr int rack = 4;
    change(kRackMount, kRackMountType, rack, kInternalEffect);
    change(kEffect, kEffectMix, 0, 40);
    undo();
    desk.quiet();
    desk.console.edit({kRackMount, kRackMountType, rack}, kGEQ31);
    desk.quiet();
    change(kGEQ, kGEQGainL1, rack, 20);
    const Mix expected = mix();
    redo();
    EXPECT_EQ(differencesFrom(expected), "");
}

// Also what the console's user has set in an effect meanwhile, which was gone with its rack before.
TEST_F(UndoSteps, TakeAnEffectOutOfItsRackAgain) {
    constexpr int rack = 5, unit = 1;
    change(kRackMount, kRackMountType, rack, kGEQ31);
    const Mix expected = mix();
    undo();
    desk.quiet();
    desk.console.edit({kEffect, kEffectParam7, unit}, 39);
    desk.quiet();
    redo();
    EXPECT_EQ(differencesFrom(expected), "");
}

// The parameters of an effect mean something else with each type, so that equal numbers are no equal values.
TEST_F(UndoSteps, BringBackATypeOfEffectWithItsOwnParameters) {
    constexpr int hall = 1, room = 2, other = 12;
    const auto recall = [this](int entry) { desk.api->MAPI_recallLibrary(kEffectLibrary, entry, 0, 0); };
    recall(hall);
    recall(room);
    Mix expected = mix();
    undo();
    redo();
    EXPECT_EQ(differencesFrom(expected), "");
    undo();
    recall(other);
    expected = mix();
    redo();
    EXPECT_EQ(differencesFrom(expected), "") << "this one was set anew";
    EXPECT_EQ(desk.difference(), "");
}
