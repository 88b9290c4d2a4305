#include "tests/sync/desk.h"

// Twenty scenes of three hundred take nearly all of the time: how far an upload is shall tell how much of it
// has gone through the cable.
TEST(Progress, OfAnUploadFollowsItsBytes) {
    struct : Listener {
        Result progress(IUnknown* host, int newDone, int newTotal, const char16_t* newText) override {
            std::size_t bytes = 0;
            for (const auto& heard : console->heard()) bytes += std::size_t(heard.message.size());
            steps.emplace_back(double(newDone) / newTotal, double(bytes));
            return Listener::progress(host, newDone, newTotal, newText);
        }
        SimConsole* console;
        std::vector<std::pair<double, double>> steps;
    } listener;
    Desk desk;
    listener.console = &desk.console;
    desk.goOnline();
    {
        const MemLocker lock(*desk.api);
        for (int scene = 1; scene <= 20; ++scene) desk.library(0).Store(0, 0, scene, Change::All);
    }
    desk.quiet();
    desk.console.forget();
    desk.console.setDelay(std::chrono::milliseconds(1));
    ASSERT_EQ(desk.api->MAPI_totalRecall(nullptr, true, 0, &listener, nullptr), S_OK);
    const double all = listener.steps.back().second;
    // What is told was true at some time since the last step; the upload doesn't wait for the listener.
    for (double before = 0; const auto& [told, bytes] : listener.steps) {
        EXPECT_GT(told, std::exchange(before, bytes) / all - 0.1);
        EXPECT_LT(told, bytes / all + 0.1);
    }
}
