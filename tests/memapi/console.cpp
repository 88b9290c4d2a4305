#include "memapi/responsehandler.h"
#include "tests/memapi/fakememapi.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

using Message = std::vector<std::uint8_t>;

// Takes the answer whose first byte is its own, with the second as result.
Matcher answerTo(std::uint8_t id) {
    return [id](const ConsoleAnswer& answer) {
        return answer.bytes[0] == id ? Verdict::done(answer.bytes[1]) : Verdict::notMine();
    };
}

class Requests : public testing::Test {
protected:
    void connect(std::function<void(std::uint8_t id)> console) {
        outbox.setPort([console = std::move(console)](Outbox::Bytes message) {
            console(message[0]);
            return true;
        });
    }
    void answer(std::uint8_t id, std::uint8_t result) {
        const Message bytes{id, result};
        broker.offer({.bytes = bytes});
    }

    Outbox outbox;
    RequestBroker broker{outbox};
};

} // namespace

TEST(Pacer, HoldsBackTheFiftiethOfAFastRun) {
    Pacer pacer;
    Pacer::Time now{};
    for (int run = 0; run < 2; ++run) {
        for (int message = run; message < 49; ++message) {
            EXPECT_EQ(pacer.delay(now), 0ms) << message;
            now += message % 10 ? 1ms : 29ms;
        }
        EXPECT_EQ(pacer.delay(now), 30ms);
        now += 30ms;
    }
    // A slow message does not count, and does not end the run either.
    for (int i = 0; i < 200; ++i) EXPECT_EQ(pacer.delay(now += 30ms), 0ms);
}

TEST(Outbox, APortThatTakesNothingIsGivenUpUntilItWorksAgain) {
    std::atomic<bool> works = false;
    std::vector<int> sent;
    Outbox outbox({.portRetry = 1ms, .portBroken = 20ms, .farewell = 1000ms});
    outbox.setPort([&](Outbox::Bytes message) {
        if (works) sent.push_back(message[0]);
        return works.load();
    });
    outbox.post(Message{1});
    outbox.post(Message{2});
    EXPECT_FALSE(outbox.send(Message{3}));
    works = true;
    EXPECT_TRUE(outbox.send(Message{4}));
    outbox.setPort({});
    EXPECT_THAT(sent, testing::ElementsAre(4));
    EXPECT_FALSE(outbox.post(Message{5}));
}

TEST_F(Requests, AnAnswerThatComesBeforeTheWaitCounts) {
    connect([this](std::uint8_t id) { answer(id, 6); });
    EXPECT_EQ(broker.request(Message{1}, answerTo(1), 5s), 6);
}

TEST_F(Requests, EndAfterTheirTimeAndNotEarlier) {
    connect([](std::uint8_t) {});
    const auto start = Clock::now();
    EXPECT_EQ(broker.request(Message{1}, answerTo(1), 50ms), kTimedOut);
    EXPECT_GE(Clock::now() - start, 50ms);
    EXPECT_LT(Clock::now() - start, 5s);
}

TEST_F(Requests, AMessageThatCannotLeaveIsNotWaitedFor) {
    const auto start = Clock::now();
    EXPECT_EQ(broker.request(Message{1}, answerTo(1), 30s), kTimedOut);
    outbox.setPort([](Outbox::Bytes) { return false; });
    EXPECT_EQ(broker.request(Message{1}, answerTo(1), 30s), kTimedOut);
    EXPECT_LT(Clock::now() - start, 5s);
}

TEST_F(Requests, UnderWayTogetherEachGetsItsOwnAnswer) {
    connect([](std::uint8_t) {});
    std::vector<Result> results(8, -1);
    std::vector<std::thread> threads;
    std::vector<std::unique_ptr<PendingAnswer>> pending;
    for (std::uint8_t id = 0; id < 8; ++id)
        pending.push_back(std::make_unique<PendingAnswer>(broker, answerTo(id)));
    for (std::size_t i = 0; i < 8; ++i) threads.emplace_back([&, i] { results[i] = pending[i]->wait(5s); });
    EXPECT_EQ(broker.request(Message{9}, answerTo(9), 1ms), kTimedOut);
    for (std::uint8_t id = 8; id-- > 0;) answer(id, id * 2);
    for (std::thread& thread : threads) thread.join();
    EXPECT_THAT(results, testing::ElementsAre(0, 2, 4, 6, 8, 10, 12, 14));
}

TEST_F(Requests, OfTheSameKindAreAnsweredInTurn) {
    PendingAnswer first(broker, answerTo(1));
    PendingAnswer second(broker, answerTo(1));
    answer(1, 10);
    answer(1, 20);
    EXPECT_EQ(first.wait(0ms), 10);
    EXPECT_EQ(second.wait(0ms), 20);
}

TEST_F(Requests, AnAnswerMayComeInParts) {
    int parts = 0;
    PendingAnswer block(
        broker, [&](const ConsoleAnswer&) { return ++parts < 3 ? Verdict::goesOn() : Verdict::done(S_OK); });
    PendingAnswer other(broker, answerTo(1));
    for (int i = 0; i < 3; ++i) answer(1, 5);
    EXPECT_EQ(block.wait(0ms), S_OK);
    EXPECT_EQ(other.wait(0ms), kTimedOut);
}

TEST_F(Requests, CanBeStopped) {
    std::stop_source stop;
    connect([&](std::uint8_t id) { id == 1 ? void(stop.request_stop()) : broker.abort(kCancelledByUser); });
    EXPECT_EQ(broker.request(Message{1}, answerTo(1), 30s, stop.get_token()), E_ABORT);
    EXPECT_EQ(broker.request(Message{2}, answerTo(2), 30s), kCancelledByUser);
}

TEST(ResponseHandler, ReportsWhatItsMatchFound) {
    struct Handler : TResponseHandler {
        using TResponseHandler::TResponseHandler;
        void match(short element, short, short) override {
            if (element == 60) msgReceived(-6);
        }
    };
    FakeMemApi api;
    Handler late(api);
    EXPECT_EQ(late.wait(nullptr, 0, 1), kTimedOut);

    Handler early(api);
    api.MAPI_setResponseHandler(&early);
    EXPECT_FALSE(api.requests().offer({61, 0, 0, {}}));
    EXPECT_TRUE(api.requests().offer({60, 0, 0, {}}));
    EXPECT_EQ(early.wait(nullptr, 0, 5000), -6);
}
