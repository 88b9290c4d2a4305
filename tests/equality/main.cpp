#include "tests/sync/crossing.h"

#include <QApplication>

#include <cstdio>
#include <ctime>

// talvo2_equality crossing [MINUTES [SEED [CABLE [ROUND]]]]: both work at the same time, over cables of all
// kinds. With 0 minutes it is a few rounds over each, always the same. Ends with 1 when the editor said that
// both sides hold the same and they didn't, when it changed the console unasked, or when a scene has
// disappeared. With ROUND, only that kind of round is played.
//
// talvo2_equality [MINUTES [SEED [NAME...]]]: two users work at the editor and at a simulated console, and
// now and then one side fetches or sends everything. Ends with 1 at the first difference, which it names
// together with the fewest steps that bring it back.

static void tellCause(const std::vector<Step>& steps) {
    std::vector<Step> cause = reduced(steps);
    const std::string left = replay(cause).differences.join('\n').toStdString();
    if (cause.empty())
        cause.assign(steps.end() - std::ptrdiff_t(std::min<std::size_t>(steps.size(), 40)), steps.end());
    std::printf(left.empty() ? "\nThe same steps don't bring it back. The last ones:\n"
                             : "\nThe steps that matter:\n");
    for (const Step& step : cause) std::printf("%s\n", qPrintable(step.text));
    if (!left.empty()) std::printf("\nThey leave:\n%s\n", left.c_str());
}

// What the clocks show flies.
static std::time_t inMinutes(int minutes) { return std::time(nullptr) + 60 * minutes; }
static bool isOver(std::time_t end) { return std::time(nullptr) >= end; }

static int crossHands(int minutes, unsigned seed, const QString& only, const QString& kind) {
    const std::time_t end = inMinutes(minutes);
    const int most = minutes ? 20 : 4; // rounds
    for (;; ++seed) {
        for (const Crossing::Line& line : Crossing::lines()) {
            if (!only.isEmpty() && only != line.name) continue;
            Crossing crossing(seed, line);
            do crossing.play(Crossing::named(kind));
            while (crossing.rounds < most && crossing.faults.isEmpty() && !(minutes && isOver(end)));
            std::printf(
                "%s, seed %u: %d rounds, %d times in step, %d times left to the user, losses found within "
                "%lld ms\n",
                line.name, seed, crossing.rounds, crossing.green, crossing.apart, crossing.longest);
            for (const QString& reason : crossing.why) std::printf("  %s\n", qPrintable(reason));
            std::fflush(stdout);
            if (!crossing.faults.isEmpty()) {
                std::printf("%s\n", qPrintable(crossing.faults.join('\n')));
                return 1;
            }
            if (minutes && isOver(end)) return 0;
        }
        if (!minutes) return 0;
    }
}

// The manners of other consoles, in all combinations. The first console has none.
static void giveManners(SimConsole& console, unsigned which) {
    using enum SimConsole::Manner;
    for (const SimConsole::Manner each : {AnswersTwice, BringsNeighbours, TellsTime, Echoes}) {
        console.setManner(each, which & 1);
        which /= 2;
    }
}

static int play(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // Without a screen Qt complains of each window that tells of a refusal.
    qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
        if (text.startsWith("This plugin does not support")) return;
        std::fprintf(stderr, "%s\n", qPrintable(qFormatLogMessage(type, context, text)));
    });
    const QApplication application(argc, argv);
    if (argc > 1 && argv[1] == std::string_view("crossing"))
        return crossHands(argc > 2 ? std::atoi(argv[2]) : 60, argc > 3 ? unsigned(std::atoi(argv[3])) : 1,
                          argc > 4 ? argv[4] : "", argc > 5 ? argv[5] : "");
    const int minutes = argc > 1 ? std::atoi(argv[1]) : 60;
    const unsigned seed = argc > 2 ? unsigned(std::atoi(argv[2])) : 1;

    const std::time_t end = inMinutes(minutes);
    Desk desk;
    desk.goOnline();
    desk.console.setAliveEvery(std::chrono::seconds(1));
    QStringList only;
    for (int i = 3; i < argc; ++i) only += argv[i];
    TwoUsers users(desk, seed, only);
    int repairs = 0;
    for (int round = 1;; ++round) {
        if (round % 50 == 1) {
            giveManners(desk.console, unsigned(round / 50));
            const bool upload = round % 100 == 51;
            if (const Result result = users.synchronise(upload)) {
                std::printf("The synchronisation ended with %d.\n", result);
                return 1;
            }
        }
        constexpr std::size_t kept = 20'000;
        if (users.steps.size() > kept) users.steps.erase(users.steps.begin(), users.steps.end() - kept / 2);
        desk.console.forget();
        round % 2 ? users.workAtTheEditor(40) : users.workAtTheConsole(40);
        desk.quiet();
        const QStringList answers = round % 2 ? QStringList() : sentBack(desk);
        // Where the editor says that it can't know, as with an undo of what was before a synchronisation.
        if (!(desk.api->MAPI_online() & Online::InStep)) {
            ++repairs;
            users.synchronise(false);
            desk.quiet();
        }
        Comparison result = compareMemories(*desk.api, desk.store, false);
        result.differences += answers;
        for (const Result sent : std::exchange(users.entriesSent, {}))
            if (sent != S_OK) result.differences += QStringLiteral("sending entries ended with %1").arg(sent);
        if (!result.differences.isEmpty()) {
            std::printf("Different after %d rounds, seed %u:\n%s\n", round, seed,
                        qPrintable(result.differences.join('\n')));
            std::fflush(stdout);
            tellCause(users.steps);
            return 1;
        }
        if (!isOver(end)) continue;
        std::printf(
            "The same after %d rounds: %d values and %d records compared each time. %d times the editor "
            "had noticed that it couldn't follow.\n",
            round, result.values, result.records, repairs);
        return 0;
    }
}

// The last line tells a difference from a crash.
int main(int argc, char** argv) {
    const int result = play(argc, argv);
    if (result != 0) std::puts("FAILED");
    return result;
}
