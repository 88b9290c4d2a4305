#include "console/link/sync/agreement.h"
#include "memapi/undostep.h"
#include "tests/sync/desk.h"

#include <random>

using namespace std::chrono_literals;

namespace {

// A user who types values and takes them back, held against a plain list of what he did. Nobody else touches
// them. But something may have been missed, so the console is asked about them all the while, and tells how
// they were long after they have become others here.
class Typist {
public:
    explicit Typist(Desk& desk)
        : desk(desk) {
        for (const ParamAddress& at : own) shown.push_back(desk.value(at.module, at.parameter, at.instance));
    }

    void type() {
        const std::size_t which = random() % std::size(own);
        const int before = shown[which], after = 5 * int(random() % 21);
        if (after == before) return;
        const auto [module, parameter, instance] = own[which];
        const ParameterChange change[] = {{{short(module), short(instance), short(parameter)}, after}};
        changeTogether(*desk.api, change);
        shown[which] = after;
        done.push_back({which, before});
        undone.clear();
    }
    void press(bool undoes) {
        auto &from = undoes ? done : undone, &to = undoes ? undone : done;
        if (from.empty()) return;
        // The console may have yet to tell where it was.
        EXPECT_TRUE(
            eventually([&] { return !isAsMade() || desk.api->MAPI_performUndoRedo(undoes) == S_OK; }));
        const auto [which, value] = from.back();
        from.pop_back();
        to.push_back({which, std::exchange(shown[which], value)});
    }
    bool isAsMade() {
        const MemLocker lock(*desk.api);
        for (std::size_t i = 0; i < std::size(own); ++i)
            if (desk.value(own[i].module, own[i].parameter, own[i].instance) != shown[i]) return false;
        return true;
    }

    std::mt19937 random{1};

private:
    static constexpr ParamAddress own[]{{kInputEQ, kEQ4G, 4}, {kInputEQ, kEQ4G, 8}, {kMixEQ, kEQ2G, 5}};
    struct Step {
        std::size_t which;
        int before;
    };
    Desk& desk;
    std::vector<int> shown;
    std::vector<Step> done, undone;
};

} // namespace

TEST(LateAnswers, ReplaceNothingThatWasSetSince) {
    using Console = SimConsole;
    const struct {
        const char* name;
        std::function<void(Console&)> become;
    } consoles[] = {
        {"answers once", [](Console&) {}},
        {"answers twice", [](Console& c) { c.setManner(Console::Manner::AnswersTwice, true); }},
        {"brings neighbours", [](Console& c) { c.setManner(Console::Manner::BringsNeighbours, true); }},
        {"loses an answer", [](Console& c) { c.setFault(Console::Fault::Drop, 1, 4); }},
    };
    for (const auto& [name, become] : consoles) {
        SCOPED_TRACE(name);
        Desk desk({.handsRest = 100ms});
        desk.goOnline();
        EXPECT_EQ(desk.synchronise(false), S_OK);
        desk.quiet();
        Typist user(desk);
        become(desk.console);
        desk.fromConsole.become({.delay = 150ms});
        desk.api->agreement().messageLost();
        for (int act = 0; act < 40 && !HasFailure(); ++act) {
            if (user.random() % 3)
                user.type();
            else
                user.press(user.random() % 3);
            EXPECT_FALSE(eventually([&] { return !user.isAsMade(); }, int(user.random() % 100))) << act;
        }
        EXPECT_FALSE(eventually([&] { return !user.isAsMade(); }, 1000));
        desk.fromConsole.become({});
        EXPECT_EQ(desk.difference(), "");
        EXPECT_TRUE(user.isAsMade());
    }
}

// The same questions are asked again as a synchronisation begins, and their answers are taken for the lost
// ones.
TEST(LateAnswers, LostOnesKeepNoTransferFromItsEnd) {
    Desk desk({.question = 500ms, .parameter = 1500ms});
    desk.goOnline();
    desk.console.setSilent(true);
    {
        const MemLocker lock(*desk.api);
        for (int lost = 0; lost < 12; ++lost) desk.api->questions().ask();
    }
    desk.awaitOutbox();
    desk.console.settle();
    desk.console.setSilent(false);
    EXPECT_EQ(desk.synchronise(true), S_OK);
    EXPECT_EQ(desk.difference(), "");
}
