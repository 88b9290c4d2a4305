#include "platform/appserver.h"
#include "platform/apilock.h"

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

TEST(ApiLock, CountsTheDepthOfItsThread) {
    ApiLock lock;
    ApiLocker outer(lock);
    {
        ApiLocker inner(lock);
        EXPECT_EQ(ApiLock::depthOfThisThread(), 2);
    }
    EXPECT_TRUE(lock.heldByThisThread());
    std::thread([&] {
        EXPECT_FALSE(lock.heldByThisThread());
        EXPECT_FALSE(lock.tryLock());
        EXPECT_EQ(ApiLock::depthOfThisThread(), 0);
    }).join();
}
