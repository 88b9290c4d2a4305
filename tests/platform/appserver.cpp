#include "platform/appserver.h"
#include "platform/apilock.h"
#include "tests/events.h"

#include <gtest/gtest.h>

#include <QCoreApplication>

#include <thread>

TEST(Gui, RequestsFromAWorkerBecomeOneCall) {
    QObject context;
    int runs = 0;
    CoalescedCall call(&context, [&] { ++runs; });
    std::thread([&] {
        for (int i = 0; i < 10; ++i) call.request();
    }).join();
    EXPECT_EQ(runs, 0);
    QCoreApplication::processEvents();
    EXPECT_EQ(runs, 1);
    call.request();
    QCoreApplication::processEvents();
    EXPECT_EQ(runs, 2);
}

TEST(Gui, ACallForADeletedObjectIsDropped) {
    auto context = std::make_unique<QObject>();
    bool ran = false;
    std::thread([&] { postToGui(context.get(), [&] { ran = true; }); }).join();
    context.reset();
    QCoreApplication::processEvents();
    EXPECT_FALSE(ran);
}

TEST(ApiLock, BelongsToItsThreadUntilTheLastUnlock) {
    ApiLock lock;
    ApiLocker outer(lock);
    { ApiLocker inner(lock); }
    EXPECT_TRUE(lock.heldByThisThread());
    std::thread([&] {
        EXPECT_FALSE(lock.heldByThisThread());
        EXPECT_FALSE(lock.tryLock());
        ApiLock::assertNoneHeld("Another thread");
    }).join();
}

TEST(Gui, CallsFromManyThreadsRunOnceAndInOrder) {
    QObject context;
    std::vector<std::vector<int>> seen(4);
    std::atomic<int> working = 4;
    std::vector<std::thread> threads;
    for (std::vector<int>& mine : seen)
        threads.emplace_back([&] {
            for (int i = 0; i < 500; ++i) postToGui(&context, [&mine, i] { mine.push_back(i); });
            std::size_t count = 0;
            EXPECT_TRUE(callOnGui([&] { count = mine.size(); }));
            EXPECT_EQ(count, 500u);
            --working;
        });
    EXPECT_TRUE(eventually([&] { return working == 0; }));
    for (std::thread& thread : threads) thread.join();
    for (const std::vector<int>& mine : seen) EXPECT_TRUE(std::is_sorted(mine.begin(), mine.end()));
}
