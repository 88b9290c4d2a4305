#pragma once

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/sync/agreement.h"
#include "tests/console/simconsole.h"
#include "tests/events.h"
#include "tests/link/cable.h"
#include "tests/port.h"
#include "tests/preferences.h"

#include <gtest/gtest.h>

// The memory with a simulated console on its port.
class Link {
public:
    explicit Link(const LinkTimes& times = {}, std::unique_ptr<ConsoleStore> store = {})
        : api(new CorvanIMemAPI(withoutBreaks(times)))
        , isWhole(store != nullptr)
        , console([this](const QByteArray& message) { fromConsole.carry(message); },
                  store ? std::move(store) : std::make_unique<PlainStore>()) {
        api->MAPI_associate(&port, &preferences, 0, nullptr);
        console.setModel(true);
        api->agreement().part("for a test");
        if (!isWhole) toConsole.pullOut(); // or it would be found by whoever works before goOnline()
        const MemLocker lock(*api);
        if (!isWhole)
            for (const LinkEvent event : {LinkEvent::NewSession, LinkEvent::MixCame})
                api->agreement().happened(event);
        switchOn();
    }
    ~Link() {
        paused.reset();
        api->MAPI_associate(nullptr, nullptr, 0, nullptr);
        console.setSilent(true); // it may still be sending meters
        console.settle();
        fromConsole.pullOut(); // a slow one would go on for long
        eventually([&] { return fromConsole.idle(); });
        api->Release();
    }

    void switchOn() {
        const MemLocker lock(*api);
        api->MAPI_setOnline(api->MAPI_online() | Online::Wanted);
    }
    // Brings the link up; what the editor asks for then is forgotten. A console that holds nothing but single
    // values isn't compared.
    void goOnline() {
        paused.reset();
        if (!isWhole) toConsole.cut(std::chrono::milliseconds(0));
        console.sayAlive();
        ASSERT_TRUE(eventually([&] { return api->fullyOnline(); }));
        ASSERT_TRUE(console.waitForMessages(1));
        const auto isKnown = [&] {
            const MemLocker lock(*api);
            return api->agreement().comparer().hasIdentifiedConsole();
        };
        if (!isWhole && eventually(isKnown)) paused.emplace(api->agreement().comparer());
        quiet();
        console.forget();
    }
    // Returns once nothing more is under way between the two, and nothing left to compare. Questions that are
    // only asked again never end.
    void quiet() {
        const QDeadlineTimer end(std::chrono::minutes(2)); // a slow cable takes one
        for (int still = 0; still < 3;) {
            const int before = console.changesHeard();
            for (int element = 0; element < api->MAPI_numElements(nullptr); ++element)
                api->MAPI_memTask(nullptr)->processSingleElement(element);
            awaitOutbox();
            std::string busy;
            eventually([&] { return (busy = underWay()).empty(); }, int(end.remainingTime()));
            letPass(3);
            still = before == console.changesHeard() ? still + 1 : 0;
            if (!still && busy.empty()) busy = "the editor still sends changes";
            if (busy.empty() || !end.hasExpired()) continue;
            const QList<QByteArray> heard = console.messages();
            ADD_FAILURE() << "After two minutes, " << busy << "; the console has heard " << heard.size()
                          << " messages, last " << heard.value(heard.size() - 1).toHex(' ').toStdString();
            return;
        }
    }
    // All that the console was told, without questions: those may ask for earlier values.
    QList<QByteArray> told() const {
        QList<QByteArray> all = console.messages();
        all.removeIf([](const QByteArray& each) { return wire::kindOf(each) == wire::Request; });
        return all;
    }
    int value(int element, int parameter, int channel) {
        return api->MAPI_getValue(short(element), short(parameter), short(channel), 0, nullptr);
    }
    Result set(int element, int parameter, int channel, int value, int transmit = 1) {
        return api->MAPI_setValue(short(element), short(parameter), short(channel), value, Change::All,
                                  transmit);
    }
    // Waits until all that was posted has left. Commands may wait for the answer to the one before; a console
    // that gives none isn't waited for.
    void awaitOutbox(int atMostMs = 2000) {
        std::atomic<bool> left = false;
        const std::jthread last([&](std::stop_token stop) {
            api->outbox().send(std::array{Port::mark}, stop);
            left = true;
        });
        eventually([&] { return left.load(); }, atMostMs);
    }

private:
    // Says why the two aren't quiet yet; empty when they are.
    std::string underWay() {
        if (!console.hasSaidAll()) return "the console still talks";
        if (!fromConsole.idle()) return "messages of the console are still in the cable";
        if (!toConsole.idle()) return "messages to the console are still in the cable";
        return paused || api->agreement().comparer().goOnToRest() ? "" : "the editor still compares";
    }

    // In tests that aren't about breaks, one sign of life is enough. By default faders jump, and a recall is
    // done soon.
    static LinkTimes withoutBreaks(LinkTimes times) {
        if (times.consoleSilence == LinkTimes().consoleSilence) times.consoleSilence = std::chrono::hours(1);
        if (times.fadeUnit == LinkTimes().fadeUnit) times.fadeUnit = {};
        if (times.recall == LinkTimes().recall) times.recall = std::chrono::milliseconds(500);
        return times;
    }

    struct Port : TestPort {
        static constexpr std::uint8_t mark = 0xFE; // isn't for the console
        explicit Port(Link& link)
            : link(link) {}
        int read(int length, const void* data, bool a, bool b) override {
            link.api->MAPI_readMIDIFromPort(0, data, length, a, b);
            return length;
        }
        bool send(int length, const unsigned char* data) override {
            if (hasGone) return false;
            if (*data == mark) return true;
            const QByteArray message(reinterpret_cast<const char*>(data), length);
            if (const std::lock_guard lock(mutex); listener) listener(message);
            link.toConsole.carry(message);
            return true;
        }
        // Has something happen just before a message gets to the console, on the thread that sends it.
        void overhear(std::function<void(const QByteArray&)> newListener) {
            const std::lock_guard lock(mutex);
            listener = std::move(newListener);
        }
        Link& link;
        std::atomic<bool> hasGone = false; // and refuses everything
        std::mutex mutex;
        std::function<void(const QByteArray&)> listener;
    };

public:
    FakePreferences preferences{1, {{preference::DeviceNumber, 0}}};
    Port port{*this};
    CorvanIMemAPI* const api;
    const bool isWhole; // the console
    Cable fromConsole{[this](const QByteArray& message) {
        port.read(int(message.size()) - 1, message.data() + 1, true, false);
    }};
    SimConsole console;
    Cable toConsole{[this](const QByteArray& message) { console.receive(message); }};
    std::optional<Comparer::Pause> paused;
};
