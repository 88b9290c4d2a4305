/*
 * Tests the host object between a fake MIDI backend and a fake editor. Tests change the backend's
 * port lists and call its onPortsChanged and onMessage as a driver would, then look at what the
 * host lists, opens, sends and delivers. Messages reach the editor within the call, but port
 * changes reported from another thread take effect only once events are processed. The arrays of
 * the backend are indexed by direction, inputs first.
 */
#include "host/editor/hostobject.h"

#include <gtest/gtest.h>

#include <QCoreApplication>

namespace {

struct FakeMidi : MidiBackend {
    bool start() override { return true; }
    QStringList ports(Direction direction) override { return there[direction]; }
    bool open(Direction direction, const QString& name) override {
        // A name that isn't there closes what was open and fails, so opened shows what the last
        // attempt came to.
        opened[direction] = there[direction].contains(name) ? name : QString();
        return !opened[direction].isEmpty();
    }
    void close(Direction direction) override { opened[direction].clear(); }
    bool send(const QByteArray& message) override {
        sent.append(message);
        return true;
    }
    QString trouble() override { return {}; }

    QStringList there[2] = {{"Desk", "Keys"}, {"Desk"}};
    QString opened[2];
    QList<QByteArray> sent;
};

// The editor's side: takes messages and port notices.
struct FakeEditor : IMPEventFilter, IMPNotificationSink {
    Result QueryInterface(const IID& id, void** out) override {
        *out = id == IID_IMPNotificationSink ? static_cast<IMPNotificationSink*>(this) : nullptr;
        return *out ? S_OK : E_NOINTERFACE;
    }
    // The editor lives on a test's stack, so references aren't counted and Release() never deletes
    // it.
    std::int32_t AddRef() override { return 1; }
    std::int32_t Release() override { return 1; }
    Result FilterEvent(IHostEventSource* source, const HostEventContext*) override {
        bool found = false;
        // Starts at 1 so that the 0 expected afterwards must have been written by first(): it says
        // that no further event follows.
        quint32 position = 1;
        source->first(&found, &event, &position, IHostEventSource::kAllKinds);
        return found && !position ? S_OK : E_FAIL;
    }
    Result GetFilterInfo(int*, int*, int*) override { return S_OK; }
    Result SetFilterMask(int) override { return S_OK; }
    Result Notify(const tagMPMSG& message) override {
        notices += message.id == kPortsChanged;
        return S_OK;
    }

    HostEvent event;
    int notices = 0;
};

struct HostTest : ::testing::Test {
    Result request(IHostPortControl::Operation operation, int row, const QUuid& id = {}) {
        return host.request(operation, row, id, {}, nullptr, -1);
    }
    std::vector<HostPort> ports(bool outputs) {
        std::vector<HostPort> list;
        host.ports(outputs, &list);
        return list;
    }

    // The host owns the backend; this pointer only lets tests reach into it. It has to be declared
    // before host, whose initializer uses it.
    FakeMidi* midi = new FakeMidi;
    HostObject host{std::unique_ptr<MidiBackend>(midi)};
};

} // namespace

TEST_F(HostTest, ListsTheChosenPortUnderTheNullIdentity) {
    ASSERT_EQ(ports(false).size(), 2u);
    // The choice adds an entry in front of the two real ports. It shares its handle with the port
    // it stands for, here Keys at index 2.
    host.choose("Keys", "Desk");
    const auto inputs = ports(false);
    ASSERT_EQ(inputs.size(), 3u);
    EXPECT_TRUE(inputs[0].identity.isNull());
    EXPECT_EQ(inputs[0].handle, inputs[2].handle);
    EXPECT_NE(inputs[1].identity, inputs[2].identity);
    EXPECT_NE(inputs[1].identity, ports(true)[1].identity) << "an input and an output of the same name";
    for (const HostPort& port : inputs) EXPECT_NE(port.handle, 0u);

    // Keys is gone, and with it both its own entry and the one for the choice, so 1 is left of 3.
    midi->there[0] = {"Desk"};
    EXPECT_EQ(ports(false).size(), 1u) << "a missing port can't be the default";
}

TEST_F(HostTest, OpensWhatIsAskedAndFollowsTheChoice) {
    EXPECT_LT(request(IHostPortControl::Open, 0), 0) << "nothing is chosen";
    host.choose("Desk", "Desk");
    EXPECT_EQ(request(IHostPortControl::Open, 0), S_OK);
    EXPECT_EQ(midi->opened[0], "Desk");
    // The port was opened under the null identity, so it follows the new choice without another
    // request.
    host.choose("Keys", "Desk");
    EXPECT_EQ(midi->opened[0], "Keys");

    // Index 0 is the entry for the choice; Desk under its own identity comes after it.
    const QUuid desk = ports(false)[1].identity;
    EXPECT_EQ(request(IHostPortControl::Switch, 0, desk), S_OK);
    EXPECT_EQ(midi->opened[0], "Desk");
    EXPECT_LT(request(IHostPortControl::Switch, 0, QUuid::createUuid()), 0);
    EXPECT_EQ(midi->opened[0], "Desk") << "a refused switch leaves the port in force";
    EXPECT_EQ(request(IHostPortControl::Close, 0, desk), S_OK);
    EXPECT_EQ(midi->opened[0], "");
    // Row 0 is the input and row 1 the output; there is no row 2.
    EXPECT_LT(request(IHostPortControl::Open, 2), 0);
}

// Another console may be connected to the port now, before anybody has seen the first one go.
TEST_F(HostTest, GivesAPortThatComesBackAtOnceAnotherHandle) {
    host.choose("Desk", "Desk");
    ASSERT_EQ(request(IHostPortControl::Open, 1), S_OK);
    const quint32 before = ports(true)[0].handle;
    // Desk is still in the list, so its handle has to outlast this notice.
    midi->onPortsChanged();
    EXPECT_EQ(ports(true)[0].handle, before) << "another one came or went";
    const QStringList names = std::exchange(midi->there[1], {});
    // Both notices are over before any event is processed, and by then the port is back. The gap
    // can only be noticed by looking at the ports within the call itself, on the calling thread.
    std::thread([&] { midi->onPortsChanged(); }).join();
    midi->there[1] = names;
    std::thread([&] { midi->onPortsChanged(); }).join();
    QCoreApplication::processEvents();
    const quint32 after = ports(true)[0].handle;
    EXPECT_NE(after, before);
    EXPECT_EQ(host.send({.port = after, .payload = "\x01\xF7"}), S_OK);
    EXPECT_LT(host.send({.port = before, .payload = "\x01\xF7"}), 0);
}

TEST_F(HostTest, CarriesMessagesWithoutTheirStart) {
    FakeEditor editor;
    host.choose("Desk", "Desk");
    request(IHostPortControl::Open, 0);
    request(IHostPortControl::Open, 1);
    const quint32 output = ports(true)[0].handle;
    // The payload lacks the leading F0, which the host puts in front when sending and takes off
    // when receiving.
    EXPECT_EQ(host.send({.port = output, .payload = "\x01\xF7"}), S_OK);
    EXPECT_EQ(midi->sent, QList<QByteArray>{"\xF0\x01\xF7"});
    EXPECT_LT(host.send({.port = output + 50, .payload = "\x01\xF7"}), 0);

    midi->onMessage("\xF0\x02\xF7"); // nobody listens yet
    host.deliverTo(&editor);
    midi->onMessage("\xF0\x03\xF7");
    EXPECT_EQ(editor.event.payload, "\x03\xF7");
    EXPECT_EQ(editor.event.port, ports(false)[0].handle);
    // After this the host no longer uses the editor, which is destroyed before it. The unchanged
    // payload shows that the last message wasn't delivered.
    host.deliverTo(nullptr);
    midi->onMessage("\xF0\x04\xF7");
    EXPECT_EQ(editor.event.payload, "\x03\xF7");
}

TEST_F(HostTest, TellsThatPortsHaveChanged) {
    FakeEditor editor;
    IConnectionPoint* point = nullptr;
    ASSERT_EQ(host.FindConnectionPoint(IID_IMPNotificationSink, &point), S_OK);
    quint32 cookie = 0;
    // The editor is handed over as its other interface, so the sink has to be found through
    // QueryInterface().
    ASSERT_EQ(point->Advise(static_cast<IMPEventFilter*>(&editor), &cookie), S_OK);
    EXPECT_NE(cookie, 0u);
    std::thread([&] { midi->onPortsChanged(); }).join();
    // The notice comes from another thread and reaches the editor through the event loop.
    QCoreApplication::processEvents();
    EXPECT_EQ(editor.notices, 1);
    EXPECT_EQ(point->Unadvise(cookie), S_OK);
    midi->onPortsChanged();
    QCoreApplication::processEvents();
    EXPECT_EQ(editor.notices, 1);
}
