#include "tests/sync/storm.h"

#include <QApplication>

#include <cstdio>

// talvo2_equality [MINUTES [SEED [NAME...]]]: two users work at the editor and at a simulated console, and
// now and then one side fetches or sends everything. Ends with 1 at the first difference, which it names
// together with what was done before.

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const int minutes = argc > 1 ? std::atoi(argv[1]) : 60;
    const unsigned seed = argc > 2 ? unsigned(std::atoi(argv[2])) : 1;

    QElapsedTimer time;
    time.start();
    Desk desk;
    desk.goOnline();
    QStringList only;
    for (int i = 3; i < argc; ++i) only += argv[i];
    TwoUsers users(desk, seed, only);
    int repairs = 0;
    for (int round = 1;; ++round) {
        if (round % 50 == 1) {
            const bool upload = round % 100 == 51;
            if (const Result result = desk.synchronise(upload)) {
                std::printf("The synchronisation ended with %d.\n", result);
                return 1;
            }
        }
        users.log.clear();
        round % 2 ? users.workAtTheEditor(40) : users.workAtTheConsole(40);
        desk.quiet();
        // Where the editor says that it can't know, as with an undo of what was before a synchronisation.
        if (!(desk.api->MAPI_online() & 4)) {
            ++repairs;
            desk.synchronise(false);
            desk.quiet();
        }
        const Comparison result = compareMemories(*desk.api, desk.store);
        if (!result.differences.isEmpty()) {
            std::printf("Different after %d rounds, seed %u:\n%s\n\nDone since the last comparison:\n%s\n",
                        round, seed, qPrintable(result.differences.join('\n')),
                        qPrintable(users.log.join('\n')));
            return 1;
        }
        if (time.elapsed() < minutes * 60'000LL) continue;
        std::printf(
            "The same after %d rounds: %d values and %d records compared each time. %d times the editor "
            "had noticed that it couldn't follow.\n",
            round, result.values, result.records, repairs);
        return 0;
    }
}
