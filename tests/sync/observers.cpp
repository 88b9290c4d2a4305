// Windows hear of each value that reads differently than before, whatever the change was made to.
#include "tests/sync/storm.h"

#include "console/SourceFiles/dictionary.h"
#include "console/SourceFiles/rules/mirrors.h"

#include <deque>

namespace {

// Nobody is told of values that no window shows: copies of others, and those kept for later.
bool isShown(int module, int parameter) {
    const auto within = [module](int first, int last) { return module >= first && module <= last; };
    return !within(kSceneFocusRecallHA, kSceneFocusRecallOutputPatch) &&
           !within(kBackupSurroundMode, kBackupMatrixPair) && !mirroredBy(module) &&
           module != kRP_Input_Fader && module != kSceneDateTime &&
           !(modules::fadeTime.kindOf(module) && parameter == kFadeTime) &&
           module != kBackupCurrentFs; // has a relay of its own
}

// An observer for each value that is shown, or only for those of the first channels.
class Audience {
public:
    explicit Audience(CorvanIMemAPI& api, int channels = std::numeric_limits<int>::max())
        : api(api) {
        const MemLocker lock(api);
        for (int module = 1; module < kModuleCount; ++module) {
            const CElement& element = api.image()[module];
            for (int p = 0; element.area() != StorageArea::None && p < element.parameters(); ++p)
                for (int i = 0; isShown(module, p) && i < std::min(channels, element.instances()); ++i) {
                    Seat& seat = seats.emplace_back(*queue, paramAddress(module, p, i));
                    seat.known = read(seat.at);
                    api.MAPI_registerObserver(nullptr, keyOf(seat.at), &seat);
                }
        }
    }
    ~Audience() {
        for (const Seat& seat : seats) api.MAPI_unregisterObserver(nullptr, keyOf(seat.at));
    }
    // Where a value has changed since the last call, and its observer wasn't told.
    std::string misled() {
        const MemLocker lock(api);
        api.MAPI_memTask(nullptr)->processAll();
        QStringList all;
        for (Seat& seat : seats) {
            const int before = std::exchange(seat.known, read(seat.at));
            if (!std::exchange(seat.told, false) && before != seat.known)
                all += QStringLiteral("%1/%2[%3] is %4, not %5")
                           .arg(moduleName(seat.at.module), parameterName(seat.at.module, seat.at.parameter))
                           .arg(seat.at.instance)
                           .arg(seat.known)
                           .arg(before);
        }
        return all.join('\n').toStdString();
    }

private:
    struct Seat : TObserverProxy {
        Seat(ObserverQueue& queue, const ParamAddress& at)
            : TObserverProxy(queue)
            , at(at) {}
        void activate(std::span<const Q_UINT8>) override { told = true; }

        const ParamAddress at;
        int known = 0;
        bool told = false;
    };

    static unsigned keyOf(const ParamAddress& at) {
        return observerKey(at.module, at.parameter, at.instance);
    }
    int read(const ParamAddress& at) {
        return api.MAPI_getValue(short(at.module), short(at.parameter), short(at.instance), 0, nullptr);
    }

    CorvanIMemAPI& api;
    const std::shared_ptr<ObserverQueue> queue = std::make_shared<ObserverQueue>(api);
    std::deque<Seat> seats;
};

} // namespace

// The second bus of a pair has the sends to the first. Few of everything, so that the scenes meet.
TEST(Observers, HearOfSendsThatReadAnew) {
    Desk desk;
    Audience audience(*desk.api, 4);
    CLibraryBase& scenes = desk.library(kSceneLibrary);
    std::mt19937 random(1);
    const auto below = [&](int count) { return int(random() % unsigned(count)); };
    const auto anyScene = [&] { return 1 + below(3); };
    std::vector<std::byte> block(std::size_t(scenes.GetRecordSize()));
    scenes.ReadRecord(0, 0, block);
    constexpr int focuses[] = {0, 0x02, 0x10, 0x20};
    const std::pair<const char*, std::function<void()>> acts[] = {
        {"mixes paired or parted", [&] { desk.set(kMixPair, kPair, below(4), below(2)); }},
        {"matrices paired or parted", [&] { desk.set(kMatrixPair, kPair, below(4), below(2)); }},
        {"send to a mix", [&] { desk.set(kInputToMix, kFirstSend + below(12), below(3), below(3)); }},
        {"send to a matrix", [&] { desk.set(kInputToMatrix, kFirstSend + below(12), below(3), below(3)); }},
        {"safe input", [&] { desk.set(kSetupRecallSafeIn, kRecallSafeOn, below(3), below(2)); }},
        {"focus", [&] { desk.set(kSceneFocusRecallMaster, kFocusRecallMode, 0, focuses[below(4)]); }},
        {"store", [&] { scenes.Store(0, 0, anyScene(), Change::All); }},
        {"recall", [&] { scenes.Recall(0, 0, anyScene(), Change::All); }},
        {"recall taken back", [&] { scenes.RecallUndo(Change::All, true); }},
        {"block kept", [&] { scenes.ReadRecord(0, 0, block); }},
        {"block", [&] { scenes.WriteRecord(0, 0, Change::FromConsole, block, below(2), kFromRule); }}};
    for (int step = 0; step < 2000; ++step) {
        const auto& [name, act] = acts[below(int(std::size(acts)))];
        {
            const MemLocker lock(*desk.api);
            act();
        }
        ASSERT_EQ(audience.misled(), "") << "after step " << step << ": " << name;
    }
}

TEST(Observers, HearOfWhateverTwoUsersDo) {
    Desk desk;
    desk.goOnline();
    Audience audience(*desk.api);
    TwoUsers users(desk, 1);
    std::string misled;
    users.perform = [&](Step& step) {
        const int result = step.act(desk);
        if (step.atConsole) desk.console.settle();
        if (const std::string values = audience.misled(); !values.empty())
            misled += step.text.toStdString() + ":\n" + values + '\n';
        return result;
    };
    for (int round = 0; round < 10; ++round) {
        round % 2 ? users.workAtTheConsole(40) : users.workAtTheEditor(40);
        desk.quiet();
        audience.misled();
    }
    users.synchronise(false);
    EXPECT_EQ(misled, "");
}
