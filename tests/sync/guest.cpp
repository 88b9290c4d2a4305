#include "console/link/mixsettings.h"
#include "console/link/sync/parameterlists.h"
#include "console/SourceFiles/dictionary.h"
#include "platform/appserver.h"
#include "tests/sync/desk.h"

#include <QTemporaryDir>

#include <map>

// A guest sends his session to a console that isn't his.

namespace {

constexpr wire::Record monitor{'S', 0x203};

struct House : Desk {
    using Settings = std::map<ParamAddress, int>;

    House() { goOnline(); }
    Settings settings() {
        Settings now;
        for (const ParamAddress& each : SyncLists::ofTheHouse) now[each] = rawValue(store.memory(), each);
        for (int right = kUK_Admin_Power_Users; right <= kUK_UDEF_Keys; ++right)
            for (int i = 0; i < store.memory()[right].instances(); ++i)
                now[paramAddress(right, kGuestKey, i)] = store.memory()[right].GetRawValue(i, kGuestKey);
        return now;
    }
    // Each setting becomes another than in a new session, or just this one.
    void furnish(std::optional<ParamAddress> only = {}) {
        console.meanwhile([&] {
            for (const auto& [at, now] : settings()) {
                if (at != only.value_or(at)) continue;
                const auto& type = valueTypeOf(at.module, at.parameter);
                store.memory().SetValueOf(at.module, at.instance, at.parameter,
                                          now < type.maximum ? now + 1 : type.minimum, Change::None);
            }
        });
    }
    // He mixes here. Then nothing gets to the console any more, and perhaps he turns something all the same.
    void mixUntilABreak(bool isTurned, std::optional<ParamAddress> only = {}) {
        furnish(only);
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
    void breakOff(unsigned options = 0) { // amid a transfer, once some records are there
        port.overhear([&](const QByteArray& message) {
            if (wire::isPacketOf(monitor, message)) console.setRefusal(-11);
        });
        EXPECT_NE(synchronise(true, options), S_OK);
        port.overhear({});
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

// At the second of the console's numbers for stage boxes, whose usual port is 2. No box has no type.
void mount(CMixerMemory& memory, int type, int port, int gain, bool phantom = false) {
    constexpr int unit = 1;
    for (const auto& [at, value] :
         std::map<ParamAddress, int>{{{kSetupVESKAType, kVESKAType, unit}, type},
                                     {{kSetupVESKA, kVESKAPort, unit}, port},
                                     {{kSetupVESKA, kVESKAPortValidity, unit}, type != 0},
                                     {{kVESKA, kVESKAGain5, unit}, gain},
                                     {{kVESKA, kVESKAPhantom5, unit}, phantom}})
        memory.SetValueOf(at.module, at.instance, at.parameter, value, Change::None);
}
constexpr wire::Address gainOfBox{kVESKA, kVESKAGain5, 1}, phantomOfBox{kVESKA, kVESKAPhantom5, 1};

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

// His laptop has stayed awake since the last house. This one's console stands at scene 000, perhaps with all
// else as it was made, too: like one after a power cut. The first attempt breaks off once some of its
// settings have come.
TEST(AGuestsSession, LeavesTheNextHouseAsItIs) {
    for (const auto& [isTurned, hasClock] :
         {std::pair(false, false), std::pair(false, true), std::pair(true, false)}) {
        SCOPED_TRACE(testing::Message() << isTurned << hasClock);
        House house;
        house.mixUntilABreak(isTurned);
        const House::Settings before = house.answerAgain([hasClock](CMixerMemory& console) {
            console.Reset(true);
            if (hasClock) console.SetValueOf(kSetupDIOParam, 0, kDIOWcMaster, 9, Change::None);
        });
        house.breakOff();
        EXPECT_EQ(house.synchronise(true), S_OK);
        EXPECT_EQ(house.changedSince(before), "");
        EXPECT_EQ(house.difference(), "");
    }
}

// After a power cut, or when he gives a house its console back, its settings go there if he asks for it, but
// for test tones, which would sound. The technician has set the clock since, and the first attempt breaks
// off.
TEST(AGuestsSession, SetsUpTheHouseIfAsked) {
    House house;
    house.mixUntilABreak(true);
    const House::Settings before = house.settings();
    house.answerAgain([&](CMixerMemory& console) {
        console.Reset(true);
        console.SetValueOf(kSetupDIOParam, 0, kDIOWcMaster, 9, Change::None);
        for (const auto& [at, value] : before) // it finds its stage boxes by itself
            if (at.module == kSetupVESKAType ||
                (at.module == kSetupVESKA && at.parameter == kVESKAPortValidity))
                console.SetValueOf(at.module, at.instance, at.parameter, value, Change::None);
    });
    house.breakOff(IMemAPIxtnd::WithHouse);
    EXPECT_EQ(house.synchronise(true, IMemAPIxtnd::WithHouse), S_OK);
    EXPECT_EQ(house.changedSince(before), "kSetupSurrMonitor/kSpeakerOscOn[0]: 0, was 1\n"
                                          "kSetupOscSetting/kOscSettingOn[0]: 0, was 1");
    EXPECT_EQ(house.difference(), "");
}

// What the guest of the house works with is his own only if that lets him have it, whatever the session says.
TEST(AGuestsSession, SendsTheGuestsKeysWhereHeHasHisOwn) {
    constexpr wire::Address hasOwn{kUK_UserSetup_Load, kGuestKey, 0}, key{kSetupUserDefine, kUdefFunc, 3};
    constexpr int guest = 1, ours = 7, theirs = 5;
    for (const bool isOwnThere : {false, true}) {
        House house;
        house.console.edit(hasOwn, !isOwnThere);
        house.console.edit({kUK_UserLevel, kUserLevel, 0}, guest);
        house.quiet();
        house.api->agreement().part({PartingReason::ChangedOffline});
        house.set(key.element, key.parameter, key.channel, ours);
        house.console.setValue(key, theirs);
        house.console.hold(hasOwn, isOwnThere);
        EXPECT_EQ(house.synchronise(true), S_OK);
        EXPECT_EQ(house.console.value(key), isOwnThere ? ours : theirs);
        EXPECT_EQ(house.difference(), "");
    }
}

// After a power cut without that, the file may hold the last copy of the house, however little there is to
// it. The technician has set the clock and a microphone since. If only a bus has lost its talkback, that was
// somebody else.
TEST(AGuestsSession, KeepsTheFileWithAHouseThatTheConsoleHasLost) {
    constexpr ParamAddress law{kSetupPanNominal, kPanNominal, 0}, right = paramAddress(kUK_HA, kGuestKey, 0);
    enum Console { Same, Next, Empty };
    for (const std::optional<ParamAddress>& only : {std::optional<ParamAddress>(), {law}, {right}})
        for (const Console there : {Same, Next, Empty}) {
            SCOPED_TRACE(testing::Message() << (only ? moduleName(only->module) : "all") << there);
            const QTemporaryDir folder;
            House house;
            house.mixUntilABreak(true, only);
            auto& document = house.api->document();
            document.DSL_setDocumentName(folder.filePath("show.KTD"));
            EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
            if (there == Next) house.furnish();
            house.answerAgain([there](CMixerMemory& console) {
                if (there == Empty) console.Reset(true);
                console.SetValueOf(kSetupDIOParam, 0, kDIOWcMaster, 9, Change::None);
                console.SetValueOf(kSetupTBAssign, 0, kTBAssign, 0, Change::None);
                if (there == Empty) mount(console, 1, 3, 12, true);
            });
            EXPECT_EQ(house.synchronise(true), S_OK);
            EXPECT_EQ(document.DSL_save(nullptr, 0), S_OK);
            EXPECT_EQ(QFile::exists(folder.filePath("show (before the break).KTD")), there == Empty);
        }
}

// Somebody changes another value of a record, while those of the house in it are fetched. Or one of these,
// when it was, or while it is on its way back. It may become what stands here already.
TEST(AGuestsSession, TakesNoActBackThatFallsInTheTransfer) {
    constexpr wire::Address dim{kSetupMonitor, kMonitorDimLevel, 0}, clock{kSetupDIOParam, kDIOWcMaster, 0};
    constexpr wire::Record mixer{'S', 0x201};
    enum Hand { Here, There };
    const struct {
        Hand by;
        wire::Address at;
        wire::Record record;
        bool isSent;
        int wanted;
        bool fetches = false;
    } cases[] = {{Here, dim, monitor, false, 1},
                 {There, dim, monitor, false, 1},
                 {There, clock, monitor, false, 1},
                 {There, clock, mixer, true, 1},
                 {There, gainOfBox, wire::WholeMix, true, 1},
                 {There, phantomOfBox, wire::WholeMix, true, 0},
                 {There, clock, wire::WholeMix, false, 0, true}};
    for (const auto& [by, at, record, isSent, wanted, fetches] : cases) {
        House house;
        house.api->agreement().part({PartingReason::ChangedOffline});
        house.console.meanwhile([&] {
            mount(house.store.memory(), 1, 2, 12, true);
            house.store.memory().SetValueOf(clock.element, clock.channel, clock.parameter, 9, Change::None);
        });
        house.port.overhear([&, done = false](const QByteArray& message) mutable {
            const bool isIt =
                isSent ? wire::isPacketOf(record, message) : wire::askedRecord(message) == record;
            if (!isIt || std::exchange(done, true)) return;
            if (by == Here)
                house.set(at.element, at.parameter, at.channel, wanted);
            else
                house.console.edit(at, wanted);
        });
        EXPECT_EQ(house.synchronise(!fetches), S_OK);
        house.port.overhear({});
        EXPECT_EQ(house.difference(), "");
        EXPECT_EQ(house.console.value(at), wanted) << by << moduleName(at.element) << isSent;
        EXPECT_EQ(house.api->agreement().notice(), "");
    }
}

// The gain of one microphone isn't that of another. While the first attempts are refused or break off, and
// change nothing here, the engineer there goes on.
TEST(AGuestsSession, KnowsNothingOfOtherStageBoxes) {
    enum Box { None, Stepless };
    const struct {
        const char* what;
        Box typeHere;
        int portHere;
        Box typeThere;
        bool isKnown;
    } cases[] = {{"never met", None, 2, Stepless, false},
                 {"met", Stepless, 2, Stepless, true},
                 {"met elsewhere", Stepless, 3, Stepless, false},
                 {"not plugged in yet", Stepless, 2, None, true}};
    constexpr int unit = 1, port = 2, input = 5, fifth = 57 + 8 * (port - 1) + 4;
    constexpr wire::Address gain = gainOfBox, phantom = phantomOfBox;
    constexpr int theirGain = 12, ourGain = 40;
    for (const auto& [what, typeHere, portHere, typeThere, isKnown] : cases) {
        SCOPED_TRACE(what);
        House house;
        house.api->agreement().part({PartingReason::ChangedOffline});
        {
            const MemLocker lock(*house.api);
            mount(house.api->image(), typeHere, portHere, ourGain, false);
            house.api->image().SetValueOf(kPatchInInput, input, kPatchIn, fifth, Change::None);
        }
        const auto isMounted = [&](int atGain) {
            house.console.meanwhile([&] { mount(house.store.memory(), typeThere, port, atGain, true); });
        };
        isMounted(theirGain - 2);
        house.console.setValue({kUK_Password_Admin, kPassword1, 0}, 0x4142);
        EXPECT_EQ(house.synchronise(true), kPasswordsDiffer);
        house.console.setValue({kUK_Password_Admin, kPassword1, 0}, 0);
        isMounted(theirGain - 1);
        house.breakOff();
        EXPECT_EQ(house.value(kVESKA, kVESKAGain5, unit), ourGain);
        EXPECT_EQ(house.value(kSetupVESKA, kVESKAPort, unit), portHere);
        isMounted(theirGain);
        EXPECT_EQ(house.synchronise(true), S_OK);
        EXPECT_EQ(house.console.value(gain), isKnown ? ourGain : theirGain);
        EXPECT_EQ(house.console.value(phantom), !isKnown);
        EXPECT_EQ(house.difference(), "");
        if (typeThere == None) continue;
        // His strip shows that, and both sides can switch it.
        EXPECT_EQ(house.value(kBackupInputHA, kHAPhantom, input), !isKnown);
        house.console.edit({kBackupInputHA, kHAPhantom, input}, isKnown);
        EXPECT_EQ(house.difference(), "");
        EXPECT_EQ(house.value(kVESKA, kVESKAPhantom5, unit), isKnown);
        house.set(kBackupInputHA, kHAPhantom, input, !isKnown);
        EXPECT_EQ(house.difference(), "");
        EXPECT_EQ(house.console.value(phantom), !isKnown);
    }
}

// A first attempt that came to nothing has told which ones are there, but not their gains. He had ticked
// House Settings, or has chosen the wrong way.
TEST(AGuestsSession, HasMetNoStageBoxesInAnUnfinishedTransfer) {
    enum First { Refused, BrokenOff, FetchStopped };
    for (const First first : {Refused, BrokenOff, FetchStopped}) {
        SCOPED_TRACE(first);
        constexpr int gain = 12;
        House house;
        house.api->agreement().part({PartingReason::ChangedOffline});
        house.console.meanwhile([&] { mount(house.store.memory(), 1, 2, gain); });
        if (first == Refused) {
            house.console.setValue({kUK_Password_Admin, kPassword1, 0}, 0x4142);
            EXPECT_EQ(house.synchronise(true, IMemAPIxtnd::WithHouse), kPasswordsDiffer);
            house.console.setValue({kUK_Password_Admin, kPassword1, 0}, 0);
        } else if (first == BrokenOff) {
            house.breakOff(IMemAPIxtnd::WithHouse);
        } else {
            Result stop = S_OK;
            house.port.overhear([&](const QByteArray& message) {
                if (wire::askedRecord(message) != monitor) return;
                house.toConsole.cut(std::chrono::hours(1));
                postToGui(&house.api->document(), [&stop] { stop = E_ABORT; });
            });
            EXPECT_NE(house.api->MAPI_totalRecall(nullptr, false, 0, nullptr, &stop), S_OK);
            house.port.overhear({});
            house.toConsole.cut({});
        }
        EXPECT_EQ(house.synchronise(true), S_OK);
        EXPECT_EQ(house.console.value(gainOfBox), gain);
        EXPECT_EQ(house.difference(), "");
    }
}

// What stays at the console is shown here before the two are compared.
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
    EXPECT_EQ(house.synchronise(true), S_OK);
    EXPECT_EQ(house.value(port.module, port.parameter, port.instance), 4);
    EXPECT_TRUE(eventually([&] { return window.isTold; }));
    house.api->MAPI_unregisterObserver(nullptr, key);
}

// Which ones are on comes ahead of their gains, and his strips show these at once.
TEST(AGuestsSession, FetchesTheGainsOfStageBoxes) {
    constexpr int port = 3, input = 5, fifth = 57 + 8 * (port - 1) + 4;
    House house;
    house.api->agreement().part({PartingReason::ChangedOffline});
    house.console.meanwhile([&] {
        mount(house.store.memory(), 1, port, 12, true);
        house.store.memory().SetValueOf(kPatchInInput, input, kPatchIn, fifth, Change::None);
    });
    EXPECT_EQ(house.synchronise(false), S_OK);
    EXPECT_EQ(house.value(kBackupInputHA, kHAGain, input), 12);
    EXPECT_EQ(house.value(kBackupInputHA, kHAPhantom, input), 1);
    EXPECT_EQ(house.difference(), "");
}
