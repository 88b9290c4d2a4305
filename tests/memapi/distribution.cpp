#include "tests/events.h"
#include "tests/memapi/fakememapi.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::Pair;

namespace {

class Distribution : public testing::Test {
protected:
    Distribution() { api.MAPI_associate(&port, nullptr, 0, nullptr); }

    FakePort::Sent sent(std::size_t count) const {
        for (int i = 0; i < 4000 && port.sent().size() < count; ++i) std::this_thread::sleep_for(5ms);
        return port.sent();
    }

    FakePort port;
    FakeMemApi api;
};

constexpr unsigned key(int parameter) { return observerKey(60, parameter, 0); }

} // namespace

TEST_F(Distribution, EachKindOfMarkIsServedOnce) {
    struct Counter : TMemProxyBasic {
        void process(const Q_UINT8*, int, Q_UINT32) override { ++told; }
        int told = 0;
    } unsent, untold;
    api.MAPI_registerObserver(&unsent, key(1), nullptr);
    api.MAPI_registerObserver(&untold, key(2), nullptr);
    api.store(60, 1, 0, 11, FakeMemApi::ToConsole);
    api.store(60, 2, 0, 12, FakeMemApi::ToObservers);
    for (int i = 0; i < 3; ++i) api.MAPI_memTask(nullptr)->processSingleElement(60);
    settle();
    EXPECT_EQ(unsent.told, 1);
    EXPECT_EQ(untold.told, 1);
    EXPECT_THAT(sent(1), ElementsAre(Pair(key(1), 11)));
}

TEST_F(Distribution, TheThreadSendsWhatIsLeftInTheOrderOfAddresses) {
    {
        // Under the lock, so that both changes are there before the thread can begin.
        const MemLocker lock(api);
        api.store(61, 0, 0, 5, FakeMemApi::ToConsole);
        api.store(60, 9, 0, 4, FakeMemApi::ToConsole);
        api.store(60, 1, 3, 3, FakeMemApi::ToConsole);
        api.store(60, 1, 2, 2, FakeMemApi::ToConsole);
        api.store(7, 0, 0, 1, FakeMemApi::ToConsole);
        api.MAPI_memTask(nullptr)->processSingleElement(60);
    }
    std::vector<int> values;
    for (const auto& [address, value] : sent(5)) values.push_back(value);
    EXPECT_THAT(values, ElementsAre(2, 3, 4, 1, 5));
}

TEST_F(Distribution, AChangeMadeOfflineIsNotSentLater) {
    api.MAPI_setOnline(0);
    api.MAPI_setValue(60, 1, 0, 5, FakeMemApi::All, 1);
    api.MAPI_setOnline(1);
    api.MAPI_setValue(60, 2, 0, 6, FakeMemApi::All, 1);
    EXPECT_THAT(sent(1), ElementsAre(Pair(key(2), 6)));
}

TEST_F(Distribution, AValueThatThePortRefusedIsTriedAgainBeforeTheNext) {
    port.refuse = 2;
    api.MAPI_setValue(60, 1, 0, 5, FakeMemApi::All, 1);
    api.MAPI_setValue(60, 2, 0, 6, FakeMemApi::All, 1);
    EXPECT_THAT(sent(2), ElementsAre(Pair(key(1), 5), Pair(key(2), 6)));
    EXPECT_EQ(port.calls, 4);
}

TEST_F(Distribution, TheLastEditsLeaveBeforeThePortGoes) {
    for (int v = 1; v <= 60; ++v) api.MAPI_setValue(60, 1, 0, v, FakeMemApi::All, 1);
    api.MAPI_associate(nullptr, nullptr, 0, nullptr);
    EXPECT_EQ(port.sent().size(), 60u);
    EXPECT_EQ(api.MAPI_sendMIDI("x", 1), E_FAIL);
}
