#pragma once

#include "memapi/partingreason.h"
#include "tests/console/simconsole.h"

#include <QStringList>

#include <chrono>
#include <numeric>
#include <optional>
#include <random>
#include <set>
#include <string>
#include <vector>

class CorvanIMemAPI;
class DeskStore;

// Plays the same evening again. Each who plays has his own, so that one can be changed without the others.
struct Chance : std::mt19937 {
    using std::mt19937::mersenne_twister_engine;
    int below(int end) { return int((*this)() % unsigned(end)); }
    bool in100(int percent) { return below(100) < percent; }
    double from(double least, double most) { return least + (most - least) * below(1000) / 1000; }
    template <class T> T one(std::initializer_list<T> all) { return all.begin()[below(int(all.size()))]; }
    // Each as often as the number beside it says
    template <class T, std::size_t count> T one(const std::pair<T, int> (&all)[count]) {
        int place = below(std::accumulate(all, all + count, 0,
                                          [](int sum, const auto& each) { return sum + each.second; }));
        const auto* each = all;
        while ((place -= each->second) >= 0) ++each;
        return each->first;
    }
};

// Evenings may play more than is usual: WIDE names one kind of it, or all.
inline bool isWide(std::string_view kind) {
    static const std::string chosen = qEnvironmentVariable("WIDE").toStdString();
    return chosen == kind || chosen == "all";
}

// The ways of the simulated console, as the story calls them
inline constexpr std::pair<SimConsole::Manner, const char*> manners[] = {
    {SimConsole::Manner::AnswersTwice, "answer twice"},
    {SimConsole::Manner::BringsNeighbours, "tell the next channel's values, too"},
    {SimConsole::Manner::TellsTime, "tell the time"},
    {SimConsole::Manner::Echoes, "echo"},
    {SimConsole::Manner::Loads, "load"}};

// What happens in an evening, in seconds from its beginning, and which rules it breaks.
class Story {
public:
    explicit Story(unsigned seed)
        : seed(seed) {}

    double now() const {
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count();
    }
    // As printf takes them
    template <class... A> void say(const char* what, const A&... a) { add(QString::asprintf(what, a...)); }
    void isBroken(const char* rule, const QString& what, double since);
    void isBroken(const char* rule, const QString& what) { isBroken(rule, what, now()); }
    bool isFine() const { return broken.empty(); }
    void end() const;

    const unsigned seed;
    const bool isTold = qEnvironmentVariableIsSet("TRACE"); // as it happens

private:
    void add(const QString& what);

    const std::chrono::steady_clock::time_point began = std::chrono::steady_clock::now();
    std::vector<std::pair<double, QString>> lines;
    std::set<std::string> broken; // rules
};

// What the lamp beside ONLINE says, from what the memory tells of the link.
QString lampText(unsigned online);

// What may part the two, to judge the reason that the program tells.
struct Parting {
    bool isEmptied = false, isAnother = false; // the console, since they agreed last
    bool sharesScene = false; // that both had when they agreed last, as far as an evening looks for that
    // When the line was whole and cut last, and whole for a while, and when the two were equal last
    double whole = 0, cut = -1000, steady = 0, agreed = 0;
    double gone = -1000; // and when an answer was overdue

    void look(double now, bool isWhole, unsigned online);
    bool allows(const std::optional<PartingReason>& why, double now) const;
};

// What differs in the two memories although the lamp says that it is the same.
QStringList hiddenDifferences(CorvanIMemAPI& here, DeskStore& there);

// What is wrong with library entries once the two had time to compare them: more of them differ than the line
// beside the lamp tells. Nothing is expected of two that are apart.
QString openEntries(CorvanIMemAPI& here, DeskStore& there);

void playScenes(Story& story);
void playLive(Story& story);
