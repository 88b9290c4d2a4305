#include "memapi/simplenotifier.h"
#include "tests/memapi/fakememapi.h"

#include <gmock/gmock.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QThread>

#include <thread>

namespace {

// Writes down what it is told.
class Listener : public TMemProxyBasic {
public:
    explicit Listener(IMemAPI& api) { memAPI = &api; }
    void process(const Q_UINT8* data, int, Q_UINT32) override {
        EXPECT_TRUE(onGui());
        told.push_back(data ? data[0] : -1);
    }
    static bool onGui() { return QThread::currentThread() == qApp->thread(); }
    std::vector<int> told;
};

const unsigned Key = observerKey(60, 7, 3);

} // namespace

TEST(Observers, ManyChangesFromAWorkerGiveOneRefreshWithTheLastValue) {
    FakeMemApi api;
    CSimpleNotifier notifier;
    notifier.setMemAPIaddress(60, 7, 3);
    api.MAPI_bindChannel(&notifier, 3);
    std::vector<int> values;
    QObject::connect(&notifier, &CSimpleNotifier::valueChanged, [&](int v) { values.push_back(v); });

    std::thread([&] {
        for (int v = 1; v <= 10; ++v) api.MAPI_setValue(60, 7, 3, v, FakeMemApi::All, 1);
    }).join();
    EXPECT_TRUE(values.empty());
    QCoreApplication::processEvents();
    EXPECT_THAT(values, testing::ElementsAre(10));

    api.MAPI_setValue(60, 7, 3, 11, FakeMemApi::All, 1);
    QCoreApplication::processEvents();
    EXPECT_THAT(values, testing::ElementsAre(10, 11));
}
