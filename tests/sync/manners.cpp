#include "tests/sync/desk.h"

#include "console/SourceFiles/libraries/library.h"

using namespace std::chrono_literals;

// A console needn't be like this editor. It may know more or less, talk more, and repeat what it hears.

namespace {

using Manner = SimConsole::Manner;

// Questions are soon given up.
constexpr LinkTimes hasty{.handsRest = 5ms, .question = 100ms, .pulse = 50ms, .consoleInformation = 50ms};

struct Guest : Desk {
    explicit Guest(const LinkTimes& times = hasty)
        : Desk(times) {
        goOnline();
        console.edit({kInputFader, kFader, 3}, 300);
        console.command("LibStr__", "SCENE___", {5, 512});
        EXPECT_EQ(synchronise(false), S_OK);
        EXPECT_TRUE(getsGreen());
        console.forget();
    }
    unsigned lamp() const { return api->MAPI_online(); }
    bool getsGreen(int atMost = 5000) {
        return eventually([this] { return bool(lamp() & Online::InStep); }, atMost);
    }
    std::string line() const { return api->document().property("difference").toString().toStdString(); }
};

} // namespace

TEST(Manners, NoneKeepsTheLampFromGettingGreenAndStayingIt) {
    const auto has = [](Manner manner) { return [=](SimConsole& c) { c.setManner(manner, true); }; };
    const std::pair<const char*, std::function<void(SimConsole&)>> consoles[] = {
        {"answers twice", has(Manner::AnswersTwice)},
        {"brings neighbours along", has(Manner::BringsNeighbours)},
        {"tells the time", has(Manner::TellsTime)},
        {"echoes", has(Manner::Echoes)},
        {"lacks functions",
         [&](SimConsole& c) {
             for (const int each : {0, 1, 2, 3, 4}) c.setUnknown({kBackupOperationLock, each, 0});
         }},
    };
    for (const auto& [name, behave] : consoles) {
        SCOPED_TRACE(name);
        Guest desk;
        behave(desk.console);
        const int heard = desk.console.changesHeard();
        desk.console.hold({kInputFader, kFader, 7}, 444);
        desk.api->agreement().messageLost();
        EXPECT_TRUE(desk.getsGreen()) << desk.line();
        EXPECT_EQ(desk.value(kInputFader, kFader, 7), 444);
        int notGreen = 0;
        eventually([&] { return (notGreen += !(desk.lamp() & Online::InStep)), false; }, 1500);
        EXPECT_EQ(notGreen, 0);
        desk.console.edit({kInputFader, kFader, 7}, 555);
        EXPECT_TRUE(eventually([&] { return desk.value(kInputFader, kFader, 7) == 555; }));
        EXPECT_TRUE(desk.getsGreen()) << desk.line();
        EXPECT_EQ(desk.console.changesHeard(), heard);
        EXPECT_EQ(desk.synchronise(false), S_OK);
    }
}
