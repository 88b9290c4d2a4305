#include "console/link/mixsettings.h"
#include "console/link/sync/parameterlists.h"
#include "console/SourceFiles/dictionary.h"
#include "platform/appserver.h"
#include "tests/sync/desk.h"

#include <map>

// A guest sends his session to a console that isn't his.

namespace {

struct House : Desk {
    using Settings = std::map<ParamAddress, int>;

    House() { goOnline(); }
    Settings settings() {
        std::vector<ParamAddress> all = SyncLists::ofTheHouse;
        std::ranges::copy(SyncLists::rightsOfItsGuest, std::back_inserter(all));
        Settings now;
        for (const ParamAddress& each : all) now[each] = rawValue(store.memory(), each);
        return now;
    }
    // Each setting becomes another than in a new session.
    void furnish() {
        console.meanwhile([&] {
            for (const auto& [at, now] : settings()) {
                const auto& type = ValueTypeTable[ElementDesc[at.module].parameters[at.parameter].valueType];
                store.memory().SetValueOf(at.module, at.instance, at.parameter,
                                          now < type.maximum ? now + 1 : type.minimum, Change::None);
            }
        });
    }
    void setPassword(int letters) {
        console.setValue({kUK_Password_Admin, kPassword1, 0}, letters);
        preferences.PQ_set(preference::Password1, letters);
        preferences.PQ_set(preference::Password2, 0);
    }
    // He mixes here. Then nothing gets to the console any more, and perhaps he turns something all the same.
    void mixUntilABreak(bool isTurned) {
        furnish();
        set(kInputFader, kFader, 3, 700);
        EXPECT_EQ(synchronise(true), S_OK);
        EXPECT_EQ(difference(), "");
        api->switchOnline(0, Online::Answers);
        if (isTurned) set(kInputFader, kFader, 3, 710);
    }
    // The next console that answers has become like this. Returns what belongs to its house.
    Settings answerAgain(const std::function<void(CMixerMemory&)>& become) {
        console.meanwhile([&] { become(store.memory()); });
        const Settings its = settings();
        console.setModel(true);
        api->document().consoleResponded();
        quiet();
        return its;
    }
    void breakOff() { // amid a transfer
        console.setRefusal(-11);
        EXPECT_NE(synchronise(true), S_OK);
        console.setRefusal(0);
    }
    std::string changedSince(const Settings& before) {
        QStringList changed;
        for (const auto& [at, now] : settings())
            if (now != before.at(at))
                changed << QString("%1/%2[%3]: %4, was %5")
                               .arg(moduleName(at.module), parameterName(at.module, at.parameter))
                               .arg(at.instance)
                               .arg(now)
                               .arg(before.at(at));
        return changed.join('\n').toStdString();
    }
};

// Of the next house, which stands at scene 000 and has its own clock.
void becomeAnother(CMixerMemory& console) {
    console.Reset(true);
    console.SetValueOf(kSetupDIOParam, 0, kDIOWcMaster, 9, Change::None);
}

} // namespace

TEST(AGuestsSession, LeavesTheHouseAsItIs) {
    House house;
    house.furnish();
    const House::Settings before = house.settings();
    house.api->agreement().beginUntouched();
    house.set(kInputFader, kFader, 3, 700);
    EXPECT_EQ(house.synchronise(true), S_OK);
    EXPECT_EQ(house.changedSince(before), "");
    EXPECT_EQ(house.console.value({kInputFader, kFader, 3}), 700);
    EXPECT_EQ(house.difference(), "");
}

// His laptop has slept since the last house. This one's console stands at scene 000, as after a power cut.
// The first attempt breaks off once some of its settings have come.
TEST(AGuestsSession, LeavesTheNextHouseAsItIs) {
    for (const bool isTurned : {false, true}) {
        SCOPED_TRACE(isTurned);
        House house;
        house.mixUntilABreak(isTurned);
        const House::Settings before = house.answerAgain(becomeAnother);
        house.breakOff();
        EXPECT_EQ(house.synchronise(true), S_OK);
        EXPECT_EQ(house.changedSince(before), "");
        EXPECT_EQ(house.difference(), "");
    }
}

// He first fetches the mix there, and presses Stop.
TEST(AGuestsSession, IsOfNoHouseOnceItHasSomeOfTwo) {
    constexpr wire::Record monitor{'S', 0x203};
    House house;
    house.mixUntilABreak(false);
    const House::Settings before = house.answerAgain(becomeAnother);
    Result stop = S_OK;
    house.port.overhear([&](const QByteArray& message) {
        if (wire::askedRecord(message) != monitor) return;
        house.toConsole.cut(std::chrono::hours(1));
        postToGui(&house.api->document(), [&stop] { stop = E_ABORT; });
    });
    EXPECT_NE(house.api->MAPI_totalRecall(nullptr, false, 0, nullptr, &stop), S_OK);
    house.port.overhear({});
    house.toConsole.cut({});
    EXPECT_EQ(house.value(kSetupDIOParam, kDIOWcMaster, 0), 9);
    EXPECT_EQ(house.synchronise(true), S_OK);
    EXPECT_EQ(house.changedSince(before), "");
}

// Nor does he set up a new one, if anything tells that it isn't the one from before.
TEST(AGuestsSession, LeavesANewConsoleAsItIs) {
    enum Sign { FromFile, Model, Password };
    for (const Sign sign : {FromFile, Model, Password}) {
        SCOPED_TRACE(sign);
        House house;
        house.furnish();
        house.set(kInputFader, kFader, 3, 700);
        EXPECT_EQ(house.synchronise(true), S_OK);
        EXPECT_EQ(house.difference(), "");
        house.api->switchOnline(0, Online::Answers);
        if (sign == FromFile)
            house.api->agreement().part({PartingReason::SessionOpened});
        else
            house.set(kInputFader, kFader, 3, 710);
        house.console.meanwhile([&] {
            house.store.memory().Reset(true);
            house.store.memory().library(0)->Recall(0, 0, 0, Change::None);
        });
        house.console.setModel(sign != Model);
        if (sign == Password) house.setPassword(0x4142);
        const House::Settings before = house.settings();
        house.api->document().consoleResponded();
        if (sign == FromFile) house.api->MAPI_setOnline(Online::Connected); // and is told that it is empty
        house.quiet();
        EXPECT_TRUE(house.api->agreement().isApart());
        EXPECT_EQ(house.synchronise(true), S_OK);
        EXPECT_EQ(house.changedSince(before), "");
    }
}

// After a power cut the console finds its stage boxes, and gets all else back, but no test tone. Its user has
// moved a fader since, and the first attempt breaks off. So does one the wrong way, while it still starts up.
TEST(AGuestsSession, BringsBackWhatTheHouseHasLost) {
    enum Meanwhile { Nothing, Turned, Sent, Fetched };
    for (const Meanwhile meanwhile : {Nothing, Turned, Sent, Fetched}) {
        SCOPED_TRACE(meanwhile);
        House house;
        house.furnish();
        house.setPassword(0x4142);
        const House::Settings before = house.settings();
        house.set(kInputFader, kFader, 3, 700);
        EXPECT_EQ(house.synchronise(true), S_OK);
        if (meanwhile != Turned) house.quiet(); // or its power goes before the two are compared
        if (meanwhile == Sent) house.breakOff();
        house.api->switchOnline(0, Online::Answers);
        if (meanwhile == Turned) house.set(kInputFader, kFader, 3, 710);
        house.console.meanwhile([&] {
            house.store.memory().Reset(true);
            house.store.memory().SetValueOf(kInputFader, 9, kFader, 500, Change::None);
            for (const auto& [at, value] : before)
                if (at.module == kSetupVESKAType ||
                    (at.module == kSetupVESKA && at.parameter == kVESKAPortValidity))
                    house.store.memory().SetValueOf(at.module, at.instance, at.parameter, value,
                                                    Change::None);
        });
        house.console.setModel(true);
        house.api->document().consoleResponded();
        house.quiet();
        EXPECT_TRUE(house.api->agreement().isApart());
        if (meanwhile == Fetched) {
            house.console.setValue({kConsoleInfo, kStartupSyncStatus, 0}, 1);
            EXPECT_NE(house.synchronise(false), S_OK);
            house.console.setValue({kConsoleInfo, kStartupSyncStatus, 0}, 0);
        }
        EXPECT_TRUE(house.lookAtConsole(IMemAPIxtnd::ItsMix).lacksHouse);
        house.breakOff();
        EXPECT_EQ(house.synchronise(true), S_OK);
        EXPECT_EQ(house.changedSince(before), "kSetupSurrMonitor/kSpeakerOscOn[0]: 0, was 1\n"
                                              "kSetupOscSetting/kOscSettingOn[0]: 0, was 1");
        EXPECT_EQ(house.difference(), "");
    }
}

// Its user has begun a new mix in a break, and has set one thing as on a new console. All else is still
// there.
TEST(AGuestsSession, TakesNoNewMixForAPowerCut) {
    for (const bool isTurned : {false, true}) {
        SCOPED_TRACE(isTurned);
        House house;
        house.mixUntilABreak(isTurned);
        const House::Settings before = house.answerAgain([](CMixerMemory& console) {
            console.library(0)->Recall(0, 0, 0, Change::None);
            console.SetValueOf(kSetupPanNominal, 0, kPanNominal, 0, Change::None);
        });
        EXPECT_TRUE(house.api->agreement().isApart());
        EXPECT_FALSE(house.lookAtConsole(IMemAPIxtnd::ItsMix).lacksHouse);
        EXPECT_EQ(house.synchronise(true), S_OK);
        EXPECT_EQ(house.changedSince(before), "");
    }
}

// Over a MIDI cable, OK waits for each answer. That the mix is still there tells enough.
TEST(AGuestsSession, AsksAWholeConsoleNothingOfItsHouse) {
    House house;
    house.furnish();
    for (int channel = 0; channel < 8; ++channel) house.set(kInputFader, kFader, channel, 700);
    EXPECT_EQ(house.synchronise(true), S_OK);
    house.quiet();
    house.api->switchOnline(0, Online::Answers);
    house.set(kInputFader, kFader, 3, 710);
    house.api->document().consoleResponded();
    house.quiet();
    ASSERT_TRUE(house.api->agreement().isApart());
    std::atomic<int> asked = 0;
    house.port.overhear([&](const QByteArray& message) { asked += wire::askedRecord(message).has_value(); });
    EXPECT_EQ(house.lookAtConsole(IMemAPIxtnd::ItsMix).hasMix, true);
    house.port.overhear({});
    EXPECT_EQ(asked, 1);
}

// Somebody changes another value of a record, while those of the house in it are fetched.
TEST(AGuestsSession, TakesNoActBackThatFallsInTheTransfer) {
    constexpr wire::Record monitor{'S', 0x203};
    constexpr wire::Address dim{kSetupMonitor, kMonitorDimLevel, 0};
    constexpr int wanted = 1;
    for (const bool isHere : {true, false}) {
        House house;
        house.port.overhear([&, done = false](const QByteArray& message) mutable {
            if (wire::askedRecord(message) != monitor || std::exchange(done, true)) return;
            if (isHere)
                house.set(dim.element, dim.parameter, dim.channel, wanted);
            else
                house.console.edit(dim, wanted);
        });
        EXPECT_EQ(house.synchronise(true), S_OK);
        house.port.overhear({});
        EXPECT_EQ(house.difference(), "");
        EXPECT_EQ(house.console.value(dim), wanted) << isHere;
    }
}

// The gain of one microphone isn't that of another. One answer gets lost, and the first attempt breaks off.
TEST(AGuestsSession, KnowsNothingOfOtherStageBoxes) {
    enum Box { None, Stepless };
    const struct {
        const char* what;
        Box typeHere;
        int portHere;
        bool isKnown;
    } cases[] = {
        {"never met", None, 2, false}, {"met", Stepless, 2, true}, {"met elsewhere", Stepless, 3, false}};
    constexpr int unit = 1, port = 2, input = 5, fifth = 57 + 8 * (port - 1) + 4;
    constexpr int theirGain = 12, ourGain = 40;
    for (const auto& [what, typeHere, portHere, isKnown] : cases) {
        SCOPED_TRACE(what);
        House house;
        const auto mount = [](CMixerMemory& memory, Box type, int port, int gain, bool phantom) {
            for (const auto& [at, value] :
                 std::map<ParamAddress, int>{{{kSetupVESKAType, kVESKAType, unit}, type},
                                             {{kSetupVESKA, kVESKAPort, unit}, port},
                                             {{kSetupVESKA, kVESKAPortValidity, unit}, type != None},
                                             {{kVESKA, kVESKAGain5, unit}, gain},
                                             {{kVESKA, kVESKAPhantom5, unit}, phantom}})
                memory.SetValueOf(at.module, at.instance, at.parameter, value, Change::None);
        };
        house.api->agreement().part({PartingReason::ChangedOffline});
        house.console.meanwhile([&] { mount(house.store.memory(), Stepless, port, theirGain, true); });
        {
            const MemLocker lock(*house.api);
            mount(house.api->image(), typeHere, portHere, ourGain, false);
            house.api->image().SetValueOf(kPatchInInput, input, kPatchIn, fifth, Change::None);
        }
        const QByteArray ofGain = wire::parameterChange(0, {kVESKA, kVESKAGain5, unit}, 0).sliced(6, 6);
        house.console.setFault(SimConsole::Fault::Drop, 1, 0, ofGain);
        house.breakOff();
        EXPECT_EQ(house.synchronise(true), S_OK);
        EXPECT_EQ(house.console.value({kVESKA, kVESKAGain5, unit}), isKnown ? ourGain : theirGain);
        EXPECT_EQ(house.console.value({kVESKA, kVESKAPhantom5, unit}), !isKnown);
        // His strip shows that, and both sides can switch it.
        EXPECT_EQ(house.value(kBackupInputHA, kHAPhantom, input), !isKnown);
        house.console.edit({kBackupInputHA, kHAPhantom, input}, isKnown);
        EXPECT_EQ(house.difference(), "");
        EXPECT_EQ(house.value(kVESKA, kVESKAPhantom5, unit), isKnown);
        house.set(kBackupInputHA, kHAPhantom, input, !isKnown);
        EXPECT_EQ(house.difference(), "");
        EXPECT_EQ(house.console.value({kVESKA, kVESKAPhantom5, unit}), !isKnown);
    }
}

// After a transfer that broke off, nothing else comes from the console that has the windows look.
TEST(AGuestsSession, ShowsWhatStaysAtOnce) {
    struct Window : TObserverProxy {
        using TObserverProxy::TObserverProxy;
        void activate(std::span<const Q_UINT8>) override { isTold = true; }
        bool isTold = false;
    };
    constexpr ParamAddress port{kSetupVESKA, kVESKAPort, 1};
    House house;
    house.api->agreement().part({PartingReason::ChangedOffline});
    house.console.meanwhile([&] {
        house.store.memory().SetValueOf(port.module, port.instance, port.parameter, 4, Change::None);
    });
    const auto queue = std::make_shared<ObserverQueue>(*house.api);
    Window window(*queue);
    const unsigned key = observerKey(port.module, port.parameter, port.instance);
    house.api->MAPI_registerObserver(nullptr, key, &window);
    house.console.setRefusal(-11);
    EXPECT_NE(house.synchronise(true), S_OK);
    EXPECT_EQ(house.value(port.module, port.parameter, port.instance), 4);
    EXPECT_TRUE(eventually([&] { return window.isTold; }));
    house.api->MAPI_unregisterObserver(nullptr, key);
}
