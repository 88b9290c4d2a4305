#include "editorhost/midi/eventbuffer.h"
#include "editorhost/midi/inputoutput.h"
#include "editorhost/preferences.h"
#include "platform/online.h"
#include "platform/persistentstream.h"
#include "platform/preferences.h"
#include "platform/settings.h"
#include "tests/editorhost/testeditor.h"

#include <QDeadlineTimer>
#include <QTemporaryDir>

#include <random>
#include <thread>

namespace {

using Port = IHostPortControl;

HostEvent fromConsole(const QByteArray& payload, quint32 port = 11) {
    return {HostEvent::kMidi, port, 0, payload};
}

} // namespace

TEST(MidiPorts, OpenWhatTheHostHasChosen) {
    const QUuid other = uuid(1, 2, 3, 4, 5);
    TestEditor editor;
    FakeHost& host = editor.host;
    const std::vector<FakeHost::Request> opened{{Port::Open, 1, {}}, {Port::Open, 0, {}}};
    EXPECT_EQ(host.requests, opened);

    struct Case {
        QUuid input, output;
        bool refuse;
        std::vector<FakeHost::Request> requests;
        quint32 sendsTo; // 0: what is sent gets lost
    } cases[] = {
        {{}, {}, false, {}, 12},
        {{}, other, true, {{Port::Switch, 1, other}}, 12},
        {{}, other, false, {{Port::Switch, 1, other}}, 13},
        {other, other, false, {{Port::Close, 0, {}}}, 13},
        {other, uuid(9, 9, 9, 9, 9), false, {{Port::Close, 1, other}}, 0},
        {{}, {}, true, {{Port::Open, 1, {}}, {Port::Open, 0, {}}}, 0},
        {{}, {}, false, {{Port::Open, 1, {}}, {Port::Open, 0, {}}}, 12},
    };
    host.listed[1].push_back({13, other, "Second"});
    host.sink->Notify({kPortsChanged});
    TMIDIProxyInOut* port = editor.memory().MAPI_ioProxy(0);
    const unsigned char message[] = {0xF0, 1, 2, 3, 0xF7};
    for (const Case& each : cases) {
        host.requests.clear();
        host.sent.clear();
        host.refuse = each.refuse;
        const QUuid ids[2] = {each.input, each.output};
        port->setPorts(ids, 0);
        EXPECT_EQ(host.requests, each.requests);
        EXPECT_TRUE(port->send(sizeof message, message));
        ASSERT_EQ(host.sent.size(), each.sendsTo ? 1u : 0u);
        if (each.sendsTo) {
            EXPECT_EQ(host.sent[0].port, each.sendsTo);
            EXPECT_EQ(host.sent[0].payload, QByteArray::fromHex("010203f7"));
        }
    }

    host.sent.clear();
    const unsigned char note[] = {0x90, 0x40, 0x7F};
    EXPECT_TRUE(port->send(sizeof note, note));
    EXPECT_FALSE(port->send(0, note));
    EXPECT_TRUE(host.sent.empty());

    // The port goes, and comes back under another handle.
    host.listed[1].clear();
    host.sink->Notify({kPortsChanged});
    EXPECT_TRUE(port->send(sizeof message, message)); // or it would be tried again
    EXPECT_TRUE(host.sent.empty());
    host.listed[1] = {{20, {}, "Out"}};
    host.sink->Notify({kPortsChanged});
    EXPECT_TRUE(port->send(sizeof message, message));
    EXPECT_EQ(host.sent.back().port, 20u);
}

// The next answer is another console's. But a plug that was only knocked is back in a moment.
TEST(MidiPorts, EndTheAnswersWhenOthersAreChosenAndTellThatTheyGoOrCome) {
    const QUuid other = uuid(1, 2, 3, 4, 5);
    TestEditor editor;
    FakeHost& host = editor.host;
    const auto list = [&](int row, const std::vector<HostPort>& ports) {
        host.listed[row] = ports;
        host.sink->Notify({kPortsChanged});
    };
    const struct {
        std::function<void()> happens;
        bool areOthers;
    } cases[] = {
        {[&] { editor.initialise(); }, true},
        {[&] {
             list(1, {{20, {}, "Out"}});
         },
         false},
        {[&] { list(0, {}); }, false},
        {[&] {
             list(0, {{11, {}, "In"}, {13, other, "Second"}});
         },
         false},
        {[&] {
             editor.memory().MAPI_ioProxy(0)->setPorts(std::array{other, QUuid()}.data(), 0);
         },
         true},
    };
    for (const auto& [happens, areOthers] : cases) {
        editor.memory().MAPI_setOnline(Online::Connected);
        editor.memory().portChanges = 0;
        happens();
        EXPECT_EQ(editor.memory().MAPI_online(), areOthers ? Online::Wanted : Online::Connected);
        EXPECT_EQ(editor.memory().portChanges, areOthers ? 0 : 1);
    }
}

TEST(MidiPorts, AreKnownByName) {
    TestEditor editor;
    auto* names = dynamic_cast<IMIDIPortAccessor*>(editor.memory().MAPI_ioProxy(0));
    const QUuid twin = uuid(1, 2, 3, 4, 5);
    editor.host.listed[0].push_back({14, twin, "In"});
    editor.windows().CS_refreshMidiPorts();
    EXPECT_EQ(names->portCount(false), 2);
    EXPECT_EQ(names->portName(twin), "14;In");
    EXPECT_EQ(names->portByName("14;In", false), twin);
    EXPECT_EQ(names->portName(uuid(9, 9, 9, 9, 9)), "<unknown port name>");
}

TEST(MidiEvents, FullBufferDropsTheNewest) {
    MPEventBuffer buffer(1024);
    const QByteArray payload(100, 'p');
    for (int i = 0; i < 1024; ++i) EXPECT_TRUE(buffer.push(fromConsole(payload)));
    EXPECT_FALSE(buffer.push(fromConsole(payload)));
    buffer.clear();
    EXPECT_TRUE(payload.isDetached()); // no copy is left
}

TEST(MidiEvents, ReachTheMemoryAtOnceAndInOrder) {
    TestEditor editor;
    const auto filter = editor.face<IMPEventFilter>(IID_IMPEventFilter);
    const HostEventContext context;
    std::minstd_rand random(1);
    // Pauses around the moment in which the delivering thread falls asleep.
    for (int i = 0; i < 3000; ++i) {
        FakeEvents events({fromConsole(QByteArray::number(i)), fromConsole("elsewhere", 99)});
        EXPECT_EQ(filter->FilterEvent(&events, &context), S_OK);
        const QDeadlineTimer never(20'000); // nothing else would wake a thread that has missed it
        while (editor.memory().messages().size() <= std::size_t(i) && !never.hasExpired())
            std::this_thread::yield();
        ASSERT_FALSE(never.hasExpired()) << i;
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 60));
        if (i % 500 == 0) editor.initialise();
    }
    const std::vector<QByteArray> heard = editor.memory().messages();
    ASSERT_EQ(heard.size(), 3000u);
    for (int i = 0; i < 3000; ++i) EXPECT_EQ(heard[i], QByteArray::number(i));

    editor.editor->Uninitialise();
    FakeEvents late({fromConsole("late")});
    EXPECT_EQ(filter->FilterEvent(&late, &context), S_OK);
    EXPECT_EQ(late.taken, 0u); // stays with the host

    int a = 0, b = 0, c = 0;
    filter->GetFilterInfo(&a, &b, &c);
    EXPECT_EQ((std::array{a, b, c}), (std::array{2, 2, 7}));
    EXPECT_EQ(filter->SetFilterMask(8), E_FAIL);
    EXPECT_EQ(filter->SetFilterMask(1), S_OK);
}

TEST(Preferences, FallBackToTheirDefaults) {
    EditorIPrefsQuery preferences;
    EXPECT_EQ(preferences.PQ_get(0), 0);
    EXPECT_EQ(preferences.PQ_get(1), 1);
    EXPECT_FALSE(preferences.PQ_get(11).isValid());
    EXPECT_TRUE(preferences.PQ_getUuid(true).isNull());
    preferences.PQ_selectSet(true);
    preferences.PQ_set(514, 0);
    EXPECT_EQ(preferences.PQ_get(514), 0);
    preferences.PQ_selectSet(false);
    EXPECT_EQ(preferences.PQ_get(514), 1);
}

TEST(Preferences, TravelWithProjectsAndSettings) {
    EditorIPrefsQuery preferences;
    const QUuid port = uuid(1, 2, 3, 4, 5);
    preferences.PQ_set(0, 3);
    preferences.PQ_set(9, port.toString());
    preferences.PQ_set(514, 0);

    for (const int mode : {0, 1}) {
        QByteArray bytes;
        PersistentStream out(&bytes, QIODevice::WriteOnly);
        preferences.PQ_save(out, mode);
        if (mode == 0) {
            EXPECT_EQ(bytes, QByteArray::fromHex("00000001000002020000001000000000"));
        }
        EditorIPrefsQuery loaded;
        PersistentStream cut(bytes.chopped(1));
        EXPECT_EQ(loaded.PQ_load(cut, mode), E_FAIL);
        EXPECT_EQ(loaded.PQ_get(514), 1);
        PersistentStream in(bytes);
        EXPECT_EQ(loaded.PQ_load(in, mode), S_OK);
        EXPECT_EQ(loaded.PQ_get(514), 0);
        EXPECT_EQ(loaded.PQ_getUuid(true), mode ? port : QUuid());
        EXPECT_EQ(loaded.PQ_get(0), 0);
    }

    const QTemporaryDir folder;
    QSettings settings(folder.filePath("settings.ini"), QSettings::IniFormat);
    preferences.PQ_writeSettings(settings);
    EditorIPrefsQuery loaded;
    loaded.PQ_readSettings(settings);
    EXPECT_EQ(loaded.PQ_get(0), 3);
    EXPECT_EQ(loaded.PQ_getUuid(true), port);
}

// The disk may have no room for it.
TEST(Preferences, WhatIsNotKeptYetCountsAllTheSame) {
    const QTemporaryDir folder;
    QSettings settings(folder.filePath("settings.ini"), QSettings::IniFormat);
    settings.setValue(preferenceKey(preference::DeviceNumber), 1);
    EditorIPrefsQuery preferences;
    preferences.PQ_set(preference::DeviceNumber, 3);
    preferences.PQ_readSettings(settings);
    EXPECT_EQ(preferences.PQ_get(preference::DeviceNumber), 3);
    preferences.writeChanges(settings);
    settings.setValue(preferenceKey(preference::DeviceNumber), 2); // by another editor
    preferences.PQ_readSettings(settings);
    EXPECT_EQ(preferences.PQ_get(preference::DeviceNumber), 2);
}

TEST(Preferences, OfTwoEditorsKeepOutOfEachOthersWay) {
    const QTemporaryDir folder;
    QSettings settings(folder.filePath("settings.ini"), QSettings::IniFormat);
    EditorIPrefsQuery first, second;
    for (EditorIPrefsQuery* each : {&first, &second}) each->PQ_readSettings(settings);
    first.PQ_set(preference::DeviceNumber, 3);
    first.writeChanges(settings);
    second.PQ_set(preference::With48Inputs, 0);
    second.writeChanges(settings);
    EditorIPrefsQuery next;
    next.PQ_readSettings(settings);
    EXPECT_EQ(next.PQ_get(preference::DeviceNumber), 3);
    EXPECT_EQ(next.PQ_get(preference::With48Inputs), 0);
}
