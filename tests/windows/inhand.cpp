// A user has a control in his hand, and at the console all channels move or are made anew: what he was about
// to change has gone, and those that have taken its place were never meant. TALVO_HANDS gives the seconds
// that it goes on, TALVO_SEED other luck.
#include "tests/console/wire.h"
#include "tests/preferences.h"
#include "tests/undo/hands.h"
#include "tests/undo/plainhistory.h"
#include "tests/utilities/scripteddialogs.h"
#include "tests/windows/desk.h"

#include "console/link/corvanimemapi.h"
#include "console/SourceFiles/rules/cue.h"
#include "editorhost/windows/strayinput.h"
#include "memapi/memproxy.h"
#include "widgets/controls/fader.h"
#include "widgets/controls/popup.h"
#include "widgets/forms/panel.h"

#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTemporaryDir>

namespace {

// Controls that act on all channels, or step through them, may act on those that have come.
const QRegularExpression forAll("_all|All|clear|presetButton|importButton|other_|scene_recall|FadeTime|"
                                "popupMountModule|ChannelPrev|ChannelNext");

constexpr ParamAddress selectedChannel{kBackupKeySelect, kKeySelectSelCh, 0};

class InHand : public ::testing::Test {
protected:
    InHand() {
        QDir::setCurrent(folder.path()); // some windows write files
        api.MAPI_associate(nullptr, &preferences, 0, &desk);
        desk.memory().MAPI_setWorkspace(&workspace);
        workspace.resize(1800, 1200);
        workspace.show();
        workspace.activateWindow();
    }
    ~InHand() { QDir::setCurrent(outside); }

    // Controls of one sort have one name, but for their numbers. Returns one of each sort.
    std::vector<QPointer<QWidget>> controlsOf(const QWidget& window) {
        std::map<QString, QWidgetList> sorts;
        for (QWidget* each : window.findChildren<QWidget*>()) {
            const bool isControl = dynamic_cast<TMemProxy*>(each) || qobject_cast<QAbstractButton*>(each) ||
                                   qobject_cast<QLineEdit*>(each) || each->property("editable").toBool();
            if (!isControl || !each->isVisible() || !each->isEnabled() || each->objectName().contains(forAll))
                continue;
            QString sort = each->metaObject()->className() + each->objectName();
            sorts[sort.removeIf([](QChar letter) { return letter.isDigit(); })] << each;
        }
        std::vector<QPointer<QWidget>> all;
        for (const auto& [sort, controls] : sorts) all.emplace_back(anyOf(random, controls));
        return all;
    }

    // Gives each channel another number.
    void replaceChannels() {
        const bool moves = below(random, 2);
        api.switchOnline(Online::Wanted, 0);
        const auto before = api.marks()->channelsAsAWhole();
        const auto tell = [&](const char* command, int kind, int first, int second) {
            const QByteArray message =
                wire::command(0, "ChCPMvCl", command).word(kind).word(first).word(second).word(0).end();
            api.MAPI_processMIDI(message.data(), int(message.size()), false, false);
        };
        for (const ChannelKind kind : {kInputs, kMixes, kMatrices, kStereoOuts}) {
            const int count = channelsOf(kind).count;
            if (!moves || kind == kStereoOuts)
                tell("CHCLEAR_", kind, 0, count);
            else
                tell("CHMOVE__", kind, 0, kind == kInputs ? kFirstStereoInput - 1 : count - 1);
        }
        if (moves) tell("CHMOVE__", kInputs, kFirstStereoInput, channelsOf(kInputs).count - 2);
        ASSERT_NE(api.marks()->channelsAsAWhole(), before);
        api.switchOnline(0, Online::Wanted); // or the next turn would wait for the console
    }

    // And which channels are selected and cued, which is nobody's setting.
    static const std::vector<ParamAddress>& watched() {
        static const std::vector<ParamAddress> all = [] {
            std::vector<ParamAddress> addresses = settingAddresses();
            addresses.push_back(selectedChannel);
            for (const CueModule& each : kCueModules)
                for (int i = 0; i < ElementDesc[each.cue].instances; ++i)
                    addresses.push_back(paramAddress(each.cue, kCueOn, i));
            return addresses;
        }();
        return all;
    }
    Settings settings() {
        const MemLocker lock(api);
        Settings values;
        for (const ParamAddress& at : watched())
            values.push_back(api.image()[at.module].GetValue(at.instance, at.parameter));
        return values;
    }
    // Racks, groups and the rest of the console have kept their places.
    static bool isChannels(const ParamAddress& at) {
        const int kind = kChannelsOfModule[at.module];
        const bool isPort =
            at.module == kInputHA || (at.module >= kPatchOutOmniOutSrc && at.module <= kPatchOutD2trSrc);
        return isPort || at == selectedChannel || (kind >= kInputs && kind <= kStereoOuts);
    }

    // For the cue of an effect, say, which he did mean; or it returns as that one goes off.
    static bool makesWay(const ParamAddress& at, int now, const std::set<ParamAddress>& interrupted) {
        return ownerOf(at) == Owner::Moment && at != selectedChannel && (!now || interrupted.contains(at));
    }
    std::set<ParamAddress> interruptedCues() {
        const MemLocker lock(api);
        const int active = api.image()[kSetupCue].GetValue(0, kCueActive);
        std::set<ParamAddress> found;
        for (const CueModule& each : kCueModules)
            for (int i = 0; mayReturn(each, active) && i < ElementDesc[each.cue].instances; ++i)
                if (api.image()[each.stack].GetValue(i, kCueOn))
                    found.insert(paramAddress(each.cue, kCueOn, i));
        return found;
    }

    // Returns what was changed that the user didn't mean.
    std::string useWhileChannelsGo(QWidget& control, const Hands::Way& way) {
        std::optional<Settings> then;
        std::set<ParamAddress> interrupted;
        int left = below(random, 6);
        const bool inTime = below(random, 2);
        hands.meanwhile = [&] {
            if (left-- != 0) return true;
            replaceChannels();
            then = settings();
            interrupted = interruptedCues();
            return inTime;
        };
        hands.use(control, way, {below(random, control.width()), below(random, control.height())});
        hands.meanwhile = {};
        if (!then) return {};
        ++acts;
        const Settings now = settings();
        std::string changed;
        for (std::size_t i = 0; i < now.size(); ++i)
            if (const ParamAddress at = watched()[i];
                now[i] != (*then)[i] && isChannels(at) && !makesWay(at, now[i], interrupted))
                changed +=
                    ' ' + nameOf(at) + ' ' + std::to_string((*then)[i]) + "->" + std::to_string(now[i]);
        return changed.empty() ? "" : (inTime ? "told in time:" : "not told yet:") + changed.substr(0, 300);
    }

    // Whether a notch of the wheel changes anything, be it after a last look for the console.
    bool turns(QWidget& control, quint64 time) {
        const Settings before = settings();
        QWheelEvent notch({5, 5}, control.mapToGlobal(QPointF(5, 5)), {}, {0, 120}, {}, {}, Qt::NoScrollPhase,
                          false);
        notch.setTimestamp(time);
        QCoreApplication::sendEvent(&control, &notch);
        return eventually([&] { return settings() != before; }, 700);
    }

    const QString outside = QDir::currentPath();
    const QTemporaryDir folder;
    Random random{qEnvironmentVariable("TALVO_SEED", "1").toUInt()};
    Desk desk;
    FakePreferences preferences{1, {{preference::DeviceNumber, 0}}}; // each patch is confirmed
    CorvanIMemAPI& api = static_cast<CorvanIMemAPI&>(desk.memory());
    QWorkspace workspace;
    Hands hands{random};
    const StrayInput filter{nullptr};
    int acts = 0;
};

TEST_F(InHand, AKeySelectsTheChannelThatItWasPressedForOrNone) {
    auto& addOn = desk.add(TALVO_PLUGINS "/libtalvo2_editor_mainLayer_addon.so");
    QWidget* const window = desk.open(addOn, 1).release();
    workspace.addSubWindow(window)->show();
    settle();
    auto& key = partOf(partOf(*window, "ChannelStrip10"), "onoffSelect");
    const auto selected = [this] { return desk.get("kBackupKeySelect/kKeySelectSelCh"); };
    ASSERT_NE(selected(), 9);
    for (const bool wasTold : {false, true}) {
        QTest::mousePress(&key, Qt::LeftButton);
        replaceChannels();
        if (wasTold) settle();
        const int before = selected(); // which has followed its channel
        QTest::mouseRelease(&key, Qt::LeftButton);
        EXPECT_EQ(selected(), before) << wasTold;
    }
    QTest::mouseClick(&key, Qt::LeftButton);
    EXPECT_EQ(selected(), 9);
}

// Nobody has seen yet that another channel has come.
TEST_F(InHand, TheFirstNotchAfterAMoveIsMeantForWhatWasThere) {
    QWidget* const window =
        desk.open(desk.add(TALVO_PLUGINS "/libtalvo2_editor_mainLayer_addon.so"), 1).release();
    workspace.addSubWindow(window)->show();
    settle();
    auto& fader = *partOf(*window, "ChannelStrip10").findChild<CFader*>();
    const QByteArray move =
        wire::command(0, "ChCPMvCl", "CHMOVE__").word(kInputs).word(9).word(20).word(0).end();
    api.switchOnline(Online::Wanted, 0);
    const QScopedValueRollback busy(MemoryControl::untilSeen, 3000);
    api.MAPI_processMIDI(move.data(), int(move.size()), false, false);
    settle();
    EXPECT_FALSE(turns(fader, 100000));
    letPass(3200);
    EXPECT_TRUE(turns(fader, 101000));
}

TEST_F(InHand, TheFirstNotchAfterASelectionIsMeantForItOnlyIfItWasHis) {
    constexpr struct {
        const char* addOn;
        int entry;
        const char* control;
        int selection, theirs, own; // as the console counts them
    } windows[] = {{"selectedChannel", 1, "stereoFader", kKeySelectSelCh, 5, 7},
                   {"geq", 9, "gain_1", kKeySelectGEQ, 3, 5},
                   {"effect", 9, "tempo_dial", kKeySelectEff, 1, 2}};
    for (int rack = 0; rack < 4; ++rack) desk.set("kRackMount/kRackMountType", rack, kGEQ31);
    const QScopedValueRollback busy(MemoryControl::untilSeen, 60'000);
    for (const auto& [addOn, entry, name, selection, theirs, own] : windows) {
        SCOPED_TRACE(addOn);
        api.switchOnline(Online::Wanted, 0); // again: the first turn without a console has parted them
        QWidget* const window =
            desk.open(desk.add(QString(TALVO_PLUGINS "/libtalvo2_%1_addon.so").arg(addOn)), entry).release();
        workspace.addSubWindow(window)->show();
        settle();
        auto& control = partOf(*window, name);
        const auto movesOn = [&shown = dynamic_cast<const TMemProxy&>(control).channel](int from) {
            return eventually([&] { return shown != from; });
        };
        const int before = dynamic_cast<const TMemProxy&>(control).channel;
        const QByteArray there = wire::parameterChange(0, {kBackupKeySelect, selection, 0}, theirs);
        api.MAPI_processMIDI(there.data(), int(there.size()), false, false);
        ASSERT_TRUE(movesOn(before));
        settle();
        EXPECT_FALSE(turns(control, 100000));
        const int others = dynamic_cast<const TMemProxy&>(control).channel;
        setValueAt(api, {kBackupKeySelect, 0, short(selection)}, own);
        ASSERT_TRUE(movesOn(others));
        settle();
        EXPECT_TRUE(turns(control, 101000));
        delete window->parentWidget();
    }
}

// An effect stays selected behind an equalizer: the two may have been chosen by different people.
TEST_F(InHand, ARackIsNewToItsUserWhenTheConsoleHasGoneThere) {
    constexpr struct {
        const char* addOn;
        int selection, theirs, own;
    } windows[] = {{"rackmodule", kKeySelectGEQ, 0, 1}, {"effect", kKeySelectEff, 1, 2}};
    const auto select = [this](int parameter, int value) {
        setValueAt(api, {kBackupKeySelect, 0, short(parameter)}, value);
        settle();
    };
    desk.set("kRackMount/kRackMountType", 0, kGEQ31);
    api.switchOnline(Online::Wanted, 0);
    const QScopedValueRollback busy(MemoryControl::untilSeen, 60'000);
    for (const auto& [addOn, selection, theirs, own] : windows) {
        SCOPED_TRACE(addOn);
        QWidget* const window =
            desk.open(desk.add(QString(TALVO_PLUGINS "/libtalvo2_%1_addon.so").arg(addOn)), 9).release();
        workspace.addSubWindow(window)->show();
        select(kKeySelectEff, 3);
        select(kKeySelectGEQ, 1);
        const auto& panel = dynamic_cast<forms::Panel&>(*window);
        EXPECT_FALSE(panel.isUnnoticed());
        const QByteArray there = wire::parameterChange(0, {kBackupKeySelect, selection, 0}, theirs);
        api.MAPI_processMIDI(there.data(), int(there.size()), false, false);
        EXPECT_TRUE(eventually([&] { return panel.isUnnoticed(); }));
        select(selection, own);
        EXPECT_TRUE(eventually([&] { return !panel.isUnnoticed(); }));
        delete window->parentWidget();
    }
}

// Neither channel has a patch, so the question reads the same for both.
TEST_F(InHand, APatchThatWasAgreedToReachesNoOtherChannel) {
    struct : ScriptedDialogs {
        Answer ask(QWidget*, const QString&, const QString& text) override {
            said << text;
            if (auto now = std::exchange(meanwhile, {})) now();
            return Yes;
        }
        std::function<void()> meanwhile;
    } user;
    for (int input = 0; input < 8; ++input) desk.set("kPatchInInput/kPatchIn", input, 0);
    desk.set("kBackupKeySelect/kKeySelectSelCh", 0, 0);
    QWidget* const window =
        desk.open(desk.add(TALVO_PLUGINS "/libtalvo2_selectedChannel_addon.so"), 1).release();
    workspace.addSubWindow(window)->show();
    settle();
    const auto patches = [&] {
        std::vector<int> all;
        for (int input = 0; input < 8; ++input) all.push_back(desk.get("kPatchInInput/kPatchIn", input));
        return all;
    };
    const auto before = patches();
    user.meanwhile = [&] {
        const QByteArray move =
            wire::command(0, "ChCPMvCl", "CHMOVE__").word(kInputs).word(0).word(5).word(0).end();
        api.switchOnline(Online::Wanted, 0);
        api.MAPI_processMIDI(move.data(), int(move.size()), false, false);
        settle();
    };
    partOf<CPopup>(*window, "csInPatchPopup").setSelectionConfirm(12);
    settle();
    EXPECT_FALSE(user.said.isEmpty());
    EXPECT_EQ(patches(), before);
}

TEST_F(InHand, WhatWasMeantForOneChannelReachesNoOther) {
    const QDeadlineTimer end(qint64(1000 * qEnvironmentVariable("TALVO_HANDS").toDouble()));
    std::map<QString, IGenericEditorPluginInterface*> addOns;
    int faults = 0;
    do {
        for (const QString& each : QString(TALVO_WINDOWS).split(' ', Qt::SkipEmptyParts)) {
            const QString name = each.section(':', 0, 0);
            if (!addOns[name]) addOns[name] = &desk.add(TALVO_PLUGINS "/lib" + name + ".so");
            const QStringList entries = each.split(':').mid(1);
            QWidget* const window = desk.open(*addOns[name], anyOf(random, entries).toInt()).release();
            if (!window) continue;
            workspace.addSubWindow(window)->show();
            settle();
            for (const QPointer<QWidget>& control : controlsOf(*window)) {
                if (!control || !control->isVisible() || !control->isEnabled()) continue;
                const Hands::Way& way = anyOf(random, Hands::ways);
                const std::string what = (name + ": " + control->metaObject()->className() + ' ' +
                                          control->objectName() + ' ' + way.name)
                                             .toStdString();
                const std::string fault = useWhileChannelsGo(*control, way);
                faults += !fault.empty();
                EXPECT_EQ(fault, "") << what;
            }
            qDeleteAll(workspace.subWindowList());
            settle();
        }
    } while (!end.hasExpired());
    printf("%d acts, %d faults\n", acts, faults);
    EXPECT_GT(acts, 100);
}

} // namespace
