#pragma once

#include "tests/link/cable.h"
#include "tests/sync/scenewatch.h"
#include "tests/sync/storm.h"

#include <QElapsedTimer>

// Two users who work at the same time, so that their messages cross, over cables that may be slow, cut for a
// while or bad. After each round three things have to hold:
// - Whenever the editor says that both sides hold the same, they do. What got lost on the way is found within
//   some minutes.
// - Once the hands at the editor rest and their messages are out, the console hears only questions.
// - No scene has disappeared, see SceneWatch, and no edit of a row here has changed another show's scene
// there.
//
// Time runs ten times as fast as on a stage.
class Crossing {
public:
    struct Line {
        const char* name;
        Cable::Nature nature;
        bool withCuts;
    };
    static std::span<const Line> lines();

    enum class Round {
        Any,
        AtOnce,
        Disturbed,
        Fetch,
        Send,
        WithoutLibraries,
        SilentShow,
        AnotherConsole,
        OpenedSession,
        WorkBeforehand,
        Reorder,
        Fades,
        StoreTakenBack,
        CableExchanged,
        OlderVersion,
        Queue,
        Break
    };
    static Round named(const QString& name);

    Crossing(unsigned seed, const Line& line);

    void play(Round round = Round::Any);
    // In each round it has some, as other consoles do.
    bool hasManners = true;

    int rounds = 0, green = 0, apart = 0;
    qint64 longest = 0; // that something lost remained unknown, in ms
    QStringList why;    // it was left to the user
    QStringList faults; // and the steps of the round that has led to them

private:
    struct Script {
        Round round;
        const char* name;
        void (Crossing::*play)();
    };
    static const Script scripts[];
    static constexpr int kShow = 6; // scenes: those that the users turn to
    // On the slow cable a silent change of a scene waits 22 s for each scene before it.
    static constexpr int kPatience = 300'000;

    void changeManners();
    // Acts of the two users
    int perform(Step& step);
    int performHere(Step& step);
    QObject* entryObject(int kind, int entry);
    bool isUnsure(int kind, int entry, bool isRecalled = false);
    void storeScene(bool atConsole, int number);
    void recallScene(bool atConsole, int number);
    void workAtOnce(int actions);
    void workInTurns(int turns);
    void goOnWorking();
    void switchOnline(bool on);
    Result synchronise(bool upload, unsigned options = 0);
    void synchroniseMeanwhile(bool upload);
    void prepareShow(bool atConsole);
    void loadShowIntoConsole();
    void exchangeShowSilently();
    void withoutConsole(const std::function<void()>& meanwhile);
    void note(const QString& text);

    // The rounds
    void atOnce();
    void disturb();
    void fetch() { synchroniseMeanwhile(false); }
    void send() { synchroniseMeanwhile(true); }
    void leaveLibrariesOut();
    void loadShowSilently();
    void exchangeConsole();
    void openSession();
    void workBeforehand();
    void reorder();
    void recallWithFades();
    void takeBackStoreAmidTransfer();
    void exchangeCable();
    void openOlderVersion();
    void recallWithQueue();
    void breakOff();

    // The verdicts
    void handsMove();
    void handsRest();
    void letAllArrive();
    void rest();
    void bringTogether(bool overPerfectCable);
    void beginAnew();
    QStringList differences();
    QStringList leftAfterAWhile();
    bool nothingIsLost() const;
    bool inStep() const;
    bool entriesAreNamed() const;
    bool leftToUser() const;
    int below(int count) { return int(random() % unsigned(count)); }

    Desk desk;
    SceneWatch scenes{desk};
    TwoUsers users, sceneUsers;
    const Line& line;
    std::mt19937 random;
    QStringList steps; // of this round
    QElapsedTimer clock;
    // The row that was edited last, if the console holds another scene there; and whether it has heard of it.
    std::atomic<int> editedRow = 0, leakedRow = 0;
    bool listening = false;    // for what nobody has asked for
    bool silentChange = false; // at the console, since both last held the same
    bool hasReordered = false;
    int spoiledBefore = 0; // messages, by then
};
