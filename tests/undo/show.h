#pragma once

#include "tests/addons/addonwindows.h"
#include "tests/sync/desk.h"
#include "tests/undo/plainhistory.h"
#include "tests/undo/random.h"

#include "memapi/vocabulary.h"
#include "platform/preferences.h"

#include <QRegularExpression>
#include <QTemporaryDir>

// All windows of the editor, and a whole console on its port.
class Show {
public:
    explicit Show(Random& random) {
        QDir::setCurrent(folder.path()); // some windows write files
        desk.preferences.PQ_set(preference::DialsTurn, 0);
        desk.api->MAPI_associate(&desk.port, &desk.preferences, 0, &windows);
        for (const QString& each : QString(TALVO_WINDOWS).split(' ', Qt::SkipEmptyParts)) {
            auto& addOn = windows.add(TALVO_PLUGINS "/lib" + each.section(':', 0, 0) + ".so");
            for (const QString& entry : each.split(':').mid(1)) {
                entries.push_back({&addOn, entry.toInt()});
                if (each.contains(QRegularExpression(
                        "channelLink|mainLayer|selectedChannel|libtemplate|_mixer_|_stereo_")))
                    busiest.push_back(entries.back());
            }
        }
        desk.goOnline();
        prepare(random);
        EXPECT_EQ(desk.synchronise(true), S_OK);
        rest();
        windows.workspace.resize(1800, 1200);
        windows.workspace.show();
        windows.workspace.activateWindow();
    }
    ~Show() {
        closeAll();
        desk.api->MAPI_closingDown(true);
        QDir::setCurrent(outside);
    }

    // Any window, on one of the first channels of a kind: those have partners. Null for a console without it.
    QWidget* open(Random& random) {
        constexpr int channels[] = {0, 1, 2, 4, 9, 10, 48, 49, 56, 57, 72, 73, 80};
        desk.set(kBackupKeySelect, kKeySelectSelCh, 0, anyOf(random, channels));
        // Half of them are those for links and for whole strips.
        const auto [addOn, entry] = anyOf(random, below(random, 2) ? entries : busiest);
        QWidget* const window = windows.open(*addOn, entry).release();
        if (!window) return nullptr;
        windows.workspace.addSubWindow(window)->show();
        settle();
        return window;
    }
    void closeAll() {
        qDeleteAll(windows.workspace.subWindowList());
        settle();
    }
    // Until both sides and the windows have heard of everything.
    void rest() {
        desk.quiet();
        desk.api->MAPI_memTask(nullptr)->processAll();
        settle();
    }

    Settings here() {
        const MemLocker lock(*desk.api);
        return settingsOf(desk.api->image());
    }
    Settings atTheConsole() {
        Settings values;
        desk.console.meanwhile([&] { values = settingsOf(desk.store.memory()); });
        return values;
    }

    // Acts on an entry of a list, and a scene's recall, can't be taken back by a key.
    void watchLists() {
        entriesBefore = entriesOfLists();
        desk.console.forget();
    }
    bool endedHistory() { // since then
        const auto isOfList = [](const QByteArray& message) {
            return message.contains("LibStr__") || message.contains("LibRcl__SCENE___") ||
                   message.contains("LibRclUdSCENE___");
        };
        return entriesOfLists() != entriesBefore || std::ranges::any_of(desk.console.messages(), isOfList);
    }

    Desk desk;

private:
    // A number that changes with any entry, at the console or in an open file.
    std::size_t entriesOfLists() {
        std::size_t all = 0;
        for (const int kind : {kSceneLibrary, kInputChannelLibrary, kOutputChannelLibrary, kInputEQLibrary,
                               kOutputEQLibrary, kDynamicsLibrary, kGEQLibrary, kEffectLibrary}) {
            const CLibraryBase& library = desk.library(kind);
            for (int number = library.GetFirstNumber(); number <= library.GetMaxNumber(); ++number)
                for (const bool inFile : {false, true}) {
                    QObject* entry = nullptr;
                    desk.api->MAPI_libraryInfo(kind, number, &entry, nullptr, inFile, 0);
                    all = qHash(entry->property("lib_buffer").toByteArray(), all + 1);
                }
        }
        return all;
    }
    // Levels differ, and the first channels have partners: pairs and link groups, one of them relative, with
    // channels that are recall safe.
    void prepare(Random& random) {
        for (int input = 0; input < 56; ++input) {
            desk.set(kInputFader, kFader, input, below(random, 1000));
            desk.set(kInputEQ, kEQ2G, input, below(random, 240) - 120);
            desk.set(kInputToMix, kMix1Level, input, below(random, 1000));
        }
        for (const int group : {0, 1})
            desk.set(kGroupSelectorMask, kSelectorMask, group,
                     desk.api->MAPI_maxValue(kGroupSelectorMask, kSelectorMask, group, nullptr));
        desk.set(kGroupIsRelative, kIsRelative, 1, 1);
        for (int input = 0; input < 12; ++input) {
            desk.set(kGroupID_Input, kGroupID, input, below(random, 3));
            desk.set(kSetupRecallSafeIn, kRecallSafeOn, input, below(random, 4) == 0);
        }
        for (const Module pairs : {kInputPair, kMixPair, kMatrixPair})
            for (const int first : {0, 2})
                if (below(random, 2)) desk.api->MAPI_pairChannels(pairs, first, first + 1, 0);
        for (int rack = 0; rack < 4; ++rack)
            desk.set(kRackMount, kRackMountType, rack, rack % 2 ? kTwoGEQ15 : kGEQ31);
    }

    const QString outside = QDir::currentPath();
    const QTemporaryDir folder;
    AddOnWindows windows{*desk.api};
    std::vector<std::pair<IGenericEditorPluginInterface*, int>> entries, busiest;
    std::size_t entriesBefore = 0;
};
