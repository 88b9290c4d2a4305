#include "tests/sync/crossing.h"

#include <QTimer>

using namespace std::chrono_literals;

namespace {
constexpr LinkTimes quick{.consoleSilence = 500ms,
                          .handsRest = 30ms,
                          .question = 200ms,
                          .pulse = 70ms,
                          .longestRest = 24s,
                          .parameter = 1000ms,
                          .libraryCommand = 1000ms,
                          .packetTaken = 1000ms,
                          .wholeBlock = 1000ms};
} // namespace

std::span<const Crossing::Line> Crossing::lines() {
    constexpr double midi = 320e-6 / 10; // seconds a byte
    static const Line all[] = {
        {"fast", {0, 2ms, 0}, false},
        {"slow", {midi, 1ms, 0}, false},
        {"cut now and then", {0, 2ms, 0}, true},
        {"bad and cut", {0, 1ms, 0.01}, true},
    };
    return all;
}

Crossing::Crossing(unsigned seed, const Line& line)
    : desk(quick)
    , users(desk, seed)
    , line(line)
    , random(seed) {
    desk.goOnline();
    desk.console.setAliveEvery(100ms);
    desk.fromConsole.become(line.nature);
    desk.toConsole.become(line.nature);
    users.workAtTheConsole(100);
    desk.synchronise(false);
}

void Crossing::workAtOnce(int actions) {
    for (int i = 0; i < actions; ++i) {
        below(2) ? users.workAtTheEditor(1) : users.workAtTheConsole(1);
        if (!below(20)) users.replaceAtTheConsole();
        if (!below(3)) eventually([] { return false; }, below(8));
    }
}

void Crossing::synchroniseMeanwhile(bool upload) {
    QTimer hands;
    int left = 30;
    QObject::connect(&hands, &QTimer::timeout, [&] {
        if (left-- > 0) workAtOnce(1);
    });
    hands.start(5);
    desk.synchronise(upload);
}

// What happens around the link while both work.
void Crossing::disturb() {
    workAtOnce(below(10));
    switch (below(4)) {
    case 0: // the user works offline for a while
        desk.api->MAPI_setOnline(desk.api->MAPI_online() & ~Online::Wanted);
        workAtOnce(below(10));
        desk.api->MAPI_setOnline(desk.api->MAPI_online() | Online::Wanted);
        break;
    case 1: // the ports are exchanged
        desk.api->MAPI_setOnline(desk.api->MAPI_online() & ~Online::Answers);
        break;
    case 2: // a new session
        desk.api->rebuild();
        break;
    case 3: // another console, whose mix is the same
        desk.fromConsole.cut(300ms);
        desk.toConsole.cut(300ms);
        desk.console.setValue({kBackupPhantomMaster, kPhantomMaster, 0}, below(2));
        desk.console.setValue({kBackupCurrentFs, kCurrentFs, 0}, below(4));
        eventually([] { return false; }, 300);
    }
    workAtOnce(below(10));
}

bool Crossing::inStep() const { return desk.api->MAPI_online() & Online::InStep; }

bool Crossing::leftToUser() const {
    return !(desk.api->MAPI_online() & (Online::InStep | Online::Comparing | Online::MixAgrees));
}

QStringList Crossing::differences() { return compareMemories(*desk.api, desk.store, false).differences; }

void Crossing::rest() {
    eventually([] { return false; }, 1000); // some quiet seconds
    eventually([&] { return inStep() || leftToUser(); }, 5000);
    if (inStep()) {
        ++green;
        lies += isSound() ? differences() : leftAfterAWhile([] {});
        if (!lies.isEmpty())
            for (const Step& step : users.steps) lies += step.text;
    } else if (leftToUser()) {
        ++apart;
        why += QStringLiteral("round %1: %2").arg(rounds).arg(desk.api->agreement().difference());
        desk.api->MAPI_setOnline(desk.api->MAPI_online() | Online::Wanted); // an edit may have left it
        if (desk.synchronise(false) != S_OK) why += desk.listener.text;
    }
}

// What got lost is found when its turn comes, or the editor says that it can't follow.
QStringList Crossing::leftAfterAWhile(const std::function<void()>& meanwhile) {
    QElapsedTimer time;
    time.start();
    constexpr int atMost = 60'000; // a busy machine takes its time
    QStringList left = differences();
    while (!left.isEmpty() && !leftToUser() && time.elapsed() < atMost) {
        eventually([] { return false; }, 400);
        meanwhile();
        eventually([this] { return inStep(); }, 1000);
        left = differences();
    }
    longest = std::max(longest, time.elapsed());
    return leftToUser() ? QStringList() : left;
}

void Crossing::loseOneMessage() {
    ++lost;
    desk.console.setSilent(true);
    users.workAtTheConsole(1);
    desk.console.settle();
    desk.console.setSilent(false);
    lies += leftAfterAWhile([this] { below(2) ? users.workAtTheEditor(1) : users.workAtTheConsole(1); });
}

void Crossing::round() {
    ++rounds;
    users.steps.clear();
    if (line.withCuts && !below(2))
        (below(2) ? desk.fromConsole : desk.toConsole).cut(std::chrono::milliseconds(100 + below(900)));
    if (rounds % 4 == 2)
        disturb();
    else if (rounds % 5)
        workAtOnce(1 + below(30));
    else
        synchroniseMeanwhile(rounds % 10);
    rest();
    if (isSound() && rounds % 4 == 3 && inStep()) loseOneMessage();
}
