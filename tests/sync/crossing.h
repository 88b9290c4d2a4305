#pragma once

#include "tests/link/cable.h"
#include "tests/sync/storm.h"

// Two users who work at the same time, so that their messages cross, over cables that may be slow, cut for a
// while or bad. Whenever the editor says that both sides hold the same, they have to. What got lost on
// the way is found within some minutes.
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

    Crossing(unsigned seed, const Line& line);

    void round();

    int rounds = 0, green = 0, apart = 0, lost = 0;
    qint64 longest = 0; // that something lost remained unknown, in ms
    QStringList why;    // it was left to the user
    QStringList lies;   // what differed under the green lamp

private:
    void workAtOnce(int actions);
    void synchroniseMeanwhile(bool upload);
    void disturb();
    void loseOneMessage();
    void rest();
    QStringList differences();
    QStringList leftAfterAWhile(const std::function<void()>& meanwhile);
    bool isSound() const { return !line.withCuts && line.nature.faults == 0; }
    bool inStep() const;
    bool leftToUser() const;
    int below(int count) { return int(random() % unsigned(count)); }

    Desk desk;
    TwoUsers users;
    const Line& line;
    std::mt19937 random;
};
