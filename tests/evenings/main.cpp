#include "console/link/corvanimemapi.h"
#include "platform/online.h"
#include "tests/console/desk/compare.h"
#include "tests/console/desk/deskstore.h"
#include "tests/evenings/evening.h"

#include "console/link/document.h"

#include <QApplication>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <algorithm>
#include <cstdio>

#include <unistd.h>

void Story::add(const QString& what) {
    const double time = now();
    lines.emplace_back(time, QString::asprintf("%8.2f ", time) + QString(what).replace('\n', ' '));
    if (isTold) std::puts(qUtf8Printable(lines.back().second));
}

void Story::isBroken(const char* rule, const QString& what, double since) {
    const bool isFirst = broken.insert(rule).second;
    std::printf("BROKEN seed %u at %.0f s: %s: %s\n", seed, since, rule,
                qUtf8Printable(QString(what).replace('\n', ' ')));
    constexpr std::ptrdiff_t before = 20;
    const auto end = std::ranges::find_if(lines, [=](const auto& each) { return each.first > since + 1; });
    for (auto each = end - std::min(before, end - lines.begin()); isFirst && !isTold && each != end; ++each)
        std::printf("  %s\n", qUtf8Printable(each->second));
    std::fflush(stdout);
}

void Story::end() const {
    std::printf("END seed %u, %.0f s played, %d rules broken\n", seed, now(), int(broken.size()));
    std::fflush(stdout);
}

QString lampText(unsigned online) {
    QString text = !(online & Online::Wanted) ? "offline" : online & Online::Answers ? "online" : "no answer";
    if (online & Online::InStep) text += ", in step";
    if (online & Online::MixAgrees) text += ", the mix agrees";
    if (online & Online::Comparing) text += ", comparing";
    if (online & Online::Apart) text += ", apart";
    return text;
}

// While a plug flickers for long, no answer may get through, either.
void Parting::look(double now, bool isWhole, unsigned online) {
    (isWhole ? whole : cut) = now;
    if (now > cut + 2) steady = now;
    if (now > whole + 3.5 || now > steady + 4) gone = now;
    if (!isWhole || !(online & (Online::InStep | Online::MixAgrees))) return;
    agreed = now;
    isEmptied = false;
    if (online & Online::InStep) isAnother = false; // until then it has scenes of another show
}

// What is done in a short break is compared when the console is back, so that alone parts nobody.
bool Parting::allows(const std::optional<PartingReason>& why, double now) const {
    if (!why) return true;
    switch (why->kind) {
    case PartingReason::AnotherConsole:
        return isAnother;
    case PartingReason::AnotherShow:
        return isAnother || (gone > agreed && !sharesScene);
    case PartingReason::CameBackEmpty:
    case PartingReason::CameBackWithoutMix:
        return isEmptied || isAnother;
    case PartingReason::ChangedAlone:
        return now < gone + 15; // until it is heard again
    default:
        return true;
    }
}

QStringList hiddenDifferences(CorvanIMemAPI& here, DeskStore& there) {
    const unsigned online = here.MAPI_online();
    if (!(online & (Online::InStep | Online::MixAgrees))) return {};
    QStringList all = compareMemories(here, there, false).differences;
    // Entries may differ beside the same mix, and so may their numbers.
    if (online & Online::MixAgrees)
        all.removeIf([](const QString& each) {
            return each.contains(" entry ") || each.contains("kLibNow") || each.contains("kLibLast");
        });
    return all;
}

QString openEntries(CorvanIMemAPI& here, DeskStore& there) {
    static const QRegularExpression entry("^\\S+ entry \\d+"), more(" and (\\d+) more$");
    const unsigned online = here.MAPI_online();
    if (online & Online::Apart || !(online & Online::Wanted)) return {};
    QStringList all;
    for (const QString& each : compareMemories(here, there, false).differences)
        if (const auto found = entry.match(each); found.hasMatch()) all << found.captured();
    all.removeDuplicates();
    const QString told = here.document().property("difference").toString();
    const auto named = told.isEmpty() ? 0 : told.count(", ") + 1 + more.match(told).captured(1).toInt();
    if (all.size() > named) return all.join("; ") + " differ, and the line says \"" + told + '"';
    return named || online & Online::InStep ? QString() : "the two aren't in step, and no line says why";
}

// talvo2_evenings scenes|live SEED: one evening. With TRACE=1, all that happens in it is told. tools/evenings
// plays many.
int main(int argc, char** argv) {
    const QTemporaryDir settings;
    qputenv("XDG_CONFIG_HOME", settings.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // Without a screen Qt complains of each window that tells of a refusal.
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
        if (!text.startsWith("This plugin does not support")) std::fprintf(stderr, "%s\n", qPrintable(text));
    });
    const QApplication application(argc, argv);
    if (argc != 3) return 2;
    Story story(unsigned(std::atoi(argv[2])));
    argv[1] == std::string_view("scenes") ? playScenes(story) : playLive(story);
    story.end();
    _exit(story.isFine() ? 0 : 1); // how the program ends is none of the rules
}
