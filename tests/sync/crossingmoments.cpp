#include "tests/sync/crossing.h"

#include "console/link/records.h"

#include <QApplication>
#include <QMessageBox>

#include <numeric>

using namespace std::chrono_literals;

// The failures that the editor has told since the last call.
static QStringList refusals() {
    QStringList all;
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (auto* const box = qobject_cast<QMessageBox*>(window)) {
            all += box->text();
            delete box;
        }
    return all;
}

// Moments in which little is known, and much could be concluded from it.

// The console's user has stored a scene, and takes that back while others are sent. The editor can't tell
// which one it was.
void Crossing::takeBackStoreAmidTransfer() {
    constexpr int his = kShow + 1;
    storeScene(true, his);
    letAllArrive();
    eventually([this] { return inStep() || leftToUser(); }, 5000);
    const bool all = below(2);
    if (all) {
        switchOnline(false);
        prepareShow(false);
    } else {
        handsMove();
        const MemLocker lock(*desk.api);
        QList<int> order(kShow), warnedOf;
        std::iota(order.begin(), order.end(), 1);
        std::ranges::copy_if(order, std::back_inserter(warnedOf),
                             [this](int number) { return isUnsure(kSceneLibrary, number); });
        order.move(kShow - 1, 0);
        scenes.reorderHere(order, warnedOf, [&] {
            entryObject(kSceneLibrary, 1)->setProperty("lib_order", QVariant::fromValue(order));
        });
        hasReordered = true;
        note("editor moves the last scene to the top");
    }
    const qsizetype start = desk.console.messages().size();
    QTimer hand;
    QObject::connect(&hand, &QTimer::timeout, [&] {
        const auto isPacket = [](const QByteArray& each) {
            const auto packet = wire::packetIn(each);
            return packet && packet->record.isScene();
        };
        if (std::ranges::none_of(desk.console.messages().mid(start), isPacket)) return;
        hand.stop();
        users.take({true, "console takes its store back", [](Desk& d) {
                        d.console.command("LibStrUd", "SCENE___", {0, 0});
                        return 0;
                    }});
    });
    hand.start(1);
    const Result result = all ? synchronise(true) : sendEntriesToFollow(desk).value_or(S_FALSE);
    note(QStringLiteral("their transfer ends with %1").arg(result));
    letAllArrive();
    for (int number = 1; number <= kShow && result == S_OK && nothingIsLost(); ++number)
        if (scenes.differs(number))
            faults += QStringLiteral("Scene %1 was left out of a transfer").arg(number);
}

// Before the editor can notice that the cable is out, it is in another console.
void Crossing::exchangeCable() {
    const auto mix = [this] {
        const MemLocker lock(*desk.api);
        return MemoryRecords(desk.api->image()).read(kMix.first, kMix.second);
    };
    letAllArrive();
    if (!eventually([this] { return inStep() || entriesAreNamed(); }, 5000)) return;
    for (Cable* const cable : {&desk.fromConsole, &desk.toConsole}) cable->cut(250ms);
    loadShowIntoConsole();
    scenes.hide();
    silentChange = true;
    constexpr wire::Address password{kUK_Password_Admin, 0, 0};
    const int ours = desk.console.value(password);
    const bool alike = below(2);
    desk.console.meanwhile([this, password, alike] {
        if (!alike) desk.store.change(password, 1000 + below(1000));
        for (int channel = 0; channel < 56; ++channel)
            for (const int gain : {kEQ1G, kEQ2G, kEQ3G, kEQ4G})
                desk.store.change({kInputEQ, gain, channel}, below(50));
    });
    const auto before = mix();
    note("the cable is in another console");
    letPass(250);
    eventually([this] { return bool(desk.api->MAPI_online() & Online::Apart); }, 20'000);
    constexpr int handful = 100;
    if (const auto taken = differencesOf(kMix, mix(), before); int(taken.size()) > handful)
        faults += QStringLiteral("%1 values of another console were taken").arg(taken.size());
    desk.console.setValue(password, ours); // or it would refuse all that is sent
}

// A scene was just stored, and the console's user opens yesterday's file of the same show.
void Crossing::openOlderVersion() {
    const int number = 1 + below(kShow);
    constexpr ParamAddress changed{kInputEQ, kEQ2Q, 50},
        others[] = {{kInputEQ, kEQ3Q, 51}, {kInputEQ, kEQ3Q, 52}};
    const auto held = [&] {
        const MemLocker lock(*desk.api);
        return desk.library(kSceneLibrary).GetEntryField(number, changed);
    };
    letAllArrive();
    if (!eventually([this] { return inStep(); }, 5000)) return;
    storeScene(below(2), number);
    letAllArrive();
    const auto stored = held();
    desk.console.meanwhile([&] {
        CLibraryBase& theirs = *desk.store.memory().library(kSceneLibrary);
        if (!stored || !theirs.IsEntryUsed(number)) return;
        theirs.SetEntryField(number, changed, (*stored + 5) % 40);
        for (const ParamAddress& each : others) theirs.SetEntryField(number, each, 7);
    });
    silentChange = true;
    note(QStringLiteral("the console holds an older version of scene %1").arg(number));
    letAllArrive();
    eventually([this] { return inStep() || leftToUser(); }, 5000);
    if (stored && held() != stored)
        faults += QStringLiteral("An older version has replaced scene %1").arg(number);
}

// Many faders travel at once, and the console tells each of their steps over a cable that can't keep up.
void Crossing::recallWithQueue() {
    constexpr int inputs = 56, fade = 2000;
    const auto edit = [this](int module, int parameter, int channel, int value) {
        desk.console.edit({module, parameter, channel}, value);
    };
    letAllArrive();
    edit(kSceneFocusRecallMaster, kFocusRecallMode, 0, 0); // or the faders may stay where they are
    edit(kSceneFadeTimeEnable, kFadeLevelOn, 0, 1);
    for (int channel = 0; channel < inputs; ++channel) {
        edit(kSetupRecallSafeIn, kRecallSafeOn, channel, 0);
        edit(kInputFadeTime, kFadeLevelOn, channel, 1);
        edit(kInputFadeTime, kFadeTime, channel, fade);
    }
    for (const auto& [number, level] : {std::pair(1, 800), std::pair(2, 100)}) {
        for (int channel = 0; channel < inputs; ++channel) edit(kInputFader, kFader, channel, level);
        storeScene(true, number);
    }
    letAllArrive();
    if (!eventually([this] { return inStep() || entriesAreNamed(); }, 5000)) return;
    refusals(); // of the rounds before
    desk.console.setFades(SimConsole::Fades::Told, 1ms);
    users.take({true, "console recalls scene 1, with all faders", [](Desk& d) {
                    d.console.command("LibRcl__", "SCENE___", {1, kLiveRecords});
                    return 0;
                }});
    for (auto late = 0ms; late < 1500ms; late += 15ms) {
        desk.fromConsole.become({0, late, 0});
        letPass(10);
    }
    storeScene(false, 3);
    letPass(1100); // longer than it waits for an answer
    desk.fromConsole.become(line.nature);
    letAllArrive();
    const QStringList told = refusals();
    if (nothingIsLost() && !told.isEmpty()) faults += "Amid a queue: " + told.join('\n');
}
