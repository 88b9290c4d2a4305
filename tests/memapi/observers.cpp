#include "memapi/simplenotifier.h"
#include "tests/events.h"
#include "tests/memapi/fakememapi.h"

#include <gmock/gmock.h>

#include <QCoreApplication>
#include <QThread>

#include <functional>
#include <thread>

using testing::ElementsAre;

namespace {

constexpr int Refresh = -1;

// Writes down what it is told: the first byte of data, or Refresh.
class Listener : public TMemProxyBasic {
public:
    void process(const Q_UINT8* data, int, Q_UINT32) override {
        EXPECT_EQ(QThread::currentThread(), qApp->thread());
        told.push_back(data ? data[0] : Refresh);
        if (then) then();
    }
    std::vector<int> told;
    std::function<void()> then;
};

const unsigned Key = observerKey(60, 7, 3);

void onWorker(const std::function<void()>& work) { std::thread(work).join(); }

} // namespace

TEST(Observers, ManyChangesFromAWorkerGiveOneRefreshWithTheLastValue) {
    FakeMemApi api;
    CSimpleNotifier notifier;
    notifier.setMemAPIaddress(60, 7, 3);
    api.MAPI_bindChannel(&notifier, 3);
    std::vector<int> values;
    QObject::connect(&notifier, &CSimpleNotifier::valueChanged, [&](int v) { values.push_back(v); });

    onWorker([&] {
        for (int v = 1; v <= 10; ++v) api.MAPI_setValue(60, 7, 3, v, FakeMemApi::All, 1);
    });
    EXPECT_TRUE(values.empty());
    settle();
    EXPECT_THAT(values, ElementsAre(10));

    api.MAPI_setValue(60, 7, 3, 11, FakeMemApi::All, 1);
    settle();
    EXPECT_THAT(values, ElementsAre(10, 11));
}

TEST(Observers, DataOfARelayComesWholeAndInOrder) {
    FakeMemApi api;
    Listener listener;
    api.MAPI_registerObserver(&listener, kTimeCodeRelayKey, nullptr);
    api.MAPI_registerObserver(&listener, kTimeCodeRelayKey, nullptr);
    onWorker([&] {
        for (Q_UINT8 frame = 0; frame < 5; ++frame)
            api.MAPI_findObserver(kTimeCodeRelayKey, nullptr)->activate({&frame, 1});
    });
    settle();
    EXPECT_THAT(listener.told, ElementsAre(0, 1, 2, 3, 4));
}

TEST(Observers, ADeletedObserverIsNotReached) {
    FakeMemApi api;
    const Q_UINT8 data = 7;
    auto killed = std::make_unique<Listener>();
    Listener killer;
    killer.then = [&] { killed.reset(); };
    for (Listener* l : {&killer, killed.get()}) api.MAPI_registerObserver(l, Key, nullptr);
    onWorker([&] {
        api.alertObservers(Key);
        api.MAPI_findObserver(Key, nullptr)->activate({&data, 1});
    });
    settle(); // must not call the killed one
    EXPECT_THAT(killer.told, ElementsAre(Refresh, 7));
    api.alertObservers(Key);
    settle();
    EXPECT_EQ(killer.told.size(), 3u);
}

TEST(Observers, AnObserverMayOutliveTheMemory) {
    Listener listener;
    {
        FakeMemApi api;
        api.MAPI_registerObserver(&listener, Key, nullptr);
        api.alertObservers(Key);
    }
    settle();
    EXPECT_TRUE(listener.told.empty());
}

TEST(Observers, OnesThatKeepAlertingEachOtherLeaveTheEventLoopAlive) {
    FakeMemApi api;
    Listener listener;
    listener.then = [&] { api.alertObservers(Key); };
    api.MAPI_registerObserver(&listener, Key, nullptr);
    api.alertObservers(Key);
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(listener.told.size(), 1u);
    QCoreApplication::processEvents();
    EXPECT_GE(listener.told.size(), 2u);
}

TEST(Observers, WhatChangedWhileSuspendedIsToldAfterwards) {
    FakeMemApi api;
    Listener listener;
    api.MAPI_registerObserver(&listener, Key, nullptr);
    api.MAPI_suspendNotifications(true);
    api.MAPI_suspendNotifications(true);
    for (int v = 1; v < 4; ++v) api.MAPI_setValue(60, 7, 3, v, FakeMemApi::All, 1);
    api.MAPI_suspendNotifications(false);
    settle();
    EXPECT_TRUE(listener.told.empty());
    api.MAPI_suspendNotifications(false);
    settle();
    EXPECT_THAT(listener.told, ElementsAre(Refresh));
}

TEST(Observers, NobodyIsToldOrRegisteredWhileClosingDown) {
    FakeMemApi api;
    Listener listener;
    api.MAPI_registerObserver(&listener, Key, nullptr);
    api.alertObservers(Key);
    EXPECT_EQ(api.MAPI_closingDown(true), S_OK);
    EXPECT_EQ(api.MAPI_closingDown(false), S_OK);
    EXPECT_EQ(api.MAPI_registerObserver(&listener, Key + 1, nullptr), S_OK);
    EXPECT_EQ(api.MAPI_findObserver(Key + 1, nullptr), nullptr);
    settle();
    EXPECT_TRUE(listener.told.empty());
}

TEST(Observers, ARelayThatWasPassedInGoesBackToItsOwner) {
    FakeMemApi api;
    TObserverProxy relay(api.observerQueue());
    TObserverProxy other(api.observerQueue());
    Listener listener;
    api.MAPI_registerObserver(&listener, Key, &relay);
    api.MAPI_registerObserver(nullptr, Key, &other);
    EXPECT_EQ(api.MAPI_findObserver(Key, nullptr), &relay);
    api.MAPI_unregisterObserver(&listener, Key);
    EXPECT_EQ(api.MAPI_findObserver(Key, nullptr), nullptr);
}

TEST(Observers, WindowsComeAndGoWhileValuesChange) {
    FakeMemApi api;
    FakePort port;
    api.MAPI_associate(&port, nullptr, 0, nullptr);
    std::atomic<bool> stop = false;
    std::vector<std::thread> workers;
    for (int w = 0; w < 2; ++w)
        workers.emplace_back([&, w] {
            for (int v = 1; !stop; ++v) {
                if (w)
                    api.MAPI_setValue(60, short(v % 50), 3, v, FakeMemApi::All, 1);
                else
                    api.store(60, v % 50, 3, -v, FakeMemApi::All);
                api.MAPI_memTask(nullptr)->alert();
            }
        });
    int refreshes = 0;
    for (int i = 0; i < 200; ++i) {
        QObject window;
        for (short p = 0; p < 50; ++p) {
            auto* control = new CSimpleNotifier(&window);
            control->setMemAPIaddress(60, p, 3);
            QObject::connect(control, &CSimpleNotifier::valueChanged, [&](int) { ++refreshes; });
        }
        api.MAPI_bindChannel(&window, 3);
        if (i % 3) settle();
        if (i < 199) continue;
        // The last window stays until a change has reached it.
        const int shown = refreshes;
        EXPECT_TRUE(eventually([&] { return refreshes > shown; }));
    }
    stop = true;
    for (std::thread& worker : workers) worker.join();

    const auto start = std::chrono::steady_clock::now();
    api.terminate();
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(4));
}
