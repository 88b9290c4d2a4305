#include "tests/sync/crossing.h"

#include "console/link/records.h"

using namespace std::chrono_literals;

// The cable comes loose, or the console loses its power, at any moment of a recall, a store or a transfer.
// Its user goes on, and often the one here does as well. In the end they have one mix, or have parted. They
// part over a mix that the console has lost, but not over what its user does meanwhile.
void Crossing::breakOff() {
    letAllArrive();
    if (!eventually([this] { return inStep(); }, 20'000)) return;
    const auto soundingThere = [this] {
        return desk.console.value({kSounding.module, kSounding.parameter, kSounding.instance});
    };
    const bool losesPower = !below(3), worksHere = below(2), wasInitial = !soundingThere();
    std::size_t before = 0; // steps
    bool isOver = false;
    const auto goOnThere = [&] {
        if (!losesPower) return users.workAtTheConsole(1 + below(3));
        const int scene = 1 + below(kShow);
        if (!below(6)) return recallScene(true, scene);
        desk.console.edit({kInputFader, kFader, below(8)}, 1 + below(1000));
        note("console's user begins anew");
    };
    const auto losePower = [&] {
        before = users.steps.size();
        const bool withScenes = below(2);
        scenes.replaceAll(SceneWatch::There, [&] {
            desk.console.meanwhile([&] {
                CMixerMemory& theirs = desk.store.memory();
                withScenes ? theirs.Reset(true) : void(theirs.library(0)->Recall(0, 0, 0, Change::None));
            });
            desk.console.setModel(true);
        });
        scenes.hide();
        note(withScenes ? "the console loses all that it has" : "the console loses its mix");
    };
    const int begins = below(2) ? below(60) : below(1500);
    const int lasts = losesPower ? 1200 + below(1000) : below(2500);
    QTimer::singleShot(begins, [&] {
        silentChange = true;
        desk.fromConsole.pullOut();
        if (losesPower || below(3)) desk.toConsole.pullOut();
        note(QStringLiteral("a break of %1 ms").arg(lasts));
        if (losesPower) losePower();
        QTimer::singleShot(lasts, [&] {
            if (below(2)) goOnThere();
            desk.fromConsole.cut(0ms);
            desk.toConsole.cut(0ms);
            isOver = true;
            note("the break is over");
        });
    });
    const int what = worksHere ? below(6) : below(2);
    const int scene = 1 + below(kShow);
    what == 0   ? recallScene(true, scene)
    : what == 1 ? storeScene(true, scene)
    : what == 2 ? recallScene(false, scene)
    : what == 3 ? storeScene(false, scene)
                : void(synchronise(what == 4));
    while (!isOver) {
        letPass(below(300));
        if (worksHere && !below(3)) users.workAtTheEditor(1);
        if (!losesPower && !below(3)) goOnThere();
    }
    letPass(below(2) * below(1000));
    if (below(2)) goOnThere();

    handsRest();
    const bool ends = eventually([this] { return inStep() || leftToUser(); }, kPatience);
    const bool haveParted = desk.api->MAPI_online() & Online::Apart;
    if (!ends) faults += "Comparing doesn't come to an end";
    const bool isChosen = std::any_of(users.steps.begin() + std::ptrdiff_t(before), users.steps.end(),
                                      [](const Step& each) { return each.deed == Step::Recalls; });
    if (losesPower && !soundingThere() && !isChosen && !wasInitial && !haveParted)
        faults += "A mix that the console has lost was followed";
    if (!losesPower && !worksHere && haveParted && soundingThere())
        faults += "They have parted: " + desk.api->agreement().difference();
    constexpr int mostTimes = 100; // mostly it is asked for some five times, on a busy machine for more
    std::map<std::pair<char, int>, int> asked;
    for (const QByteArray& each : desk.console.messages())
        if (const auto record = wire::askedRecord(each);
            record && ++asked[{record->type, record->number}] == mostTimes)
            faults += "The same record is asked for again and again: " + each.toHex(' ');
}
