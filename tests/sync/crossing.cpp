/*
 * Plays randomised rounds in which one user at the editor and one at a simulated console work on
 * the same show, and then judges what both sides hold. The constructor ends with a fetch, so that
 * the first round starts from equal sides. play() draws the conditions, runs the round's script
 * and leaves the verdicts to rest(). Users' steps come through perform(), which tells SceneWatch
 * which scenes they replace. handsRest() and handsMove() enclose the times in which the console
 * should hear only questions; silentChange and spoiledBefore decide whether a difference is a
 * fault at once or first gets time to be found.
 */
#include "tests/sync/crossing.h"

#include "console/link/heldturns.h"
#include "console/link/sync/librarylink.h"

#include <QIODevice>
#include <QRegularExpression>
#include <QTimer>

#include <numeric>

using namespace std::chrono_literals;

namespace {

constexpr LinkTimes quick{.consoleSilence = 500ms,
                          .handsRest = 30ms,
                          .question = 200ms,
                          .heldTurn = 50ms,
                          .pulse = 70ms,
                          .longestRest = 24s,
                          .fadeUnit = 1ms,
                          .recall = 200ms,
                          .recallLook = 3ms,
                          .parameter = 1000ms,
                          .libraryCommand = 1000ms,
                          .packetTaken = 1000ms,
                          .wholeBlock = 4000ms,
                          .nextPacket = 400ms,
                          .selectiveReception = 1h}; // the users send such entries themselves
constexpr int kWholeMix = 512;

// How many packets of this scene the console has heard, behind so many other messages.
int packetsOfScene(const QList<QByteArray>& messages, qsizetype behind, int number) {
    // With the size of an earlier list as "behind", only the messages that came since are counted.
    return int(std::ranges::count_if(messages.mid(behind), [&](const QByteArray& each) {
        return wire::isPacketOf({wire::WholeMix.type, number}, each);
    }));
}

// The scene of which this message changes a title, an item or the protection; 0 for all others.
int editedBy(const QByteArray& message) {
    // Without its last byte, the command serves as the beginning that such messages share. The two
    // bytes behind it are the scene's number, seven bits each, the high ones first: 1 and 2 give 1
    // << 7 | 2 = 130. The size is tested first, so a shorter message gives 0.
    const QByteArray head = wire::command(0, "LibAtrbt", "SCENE___").end().chopped(1);
    const int high = int(head.size()), low = high + 1;
    return message.size() > low && message.startsWith(head) ? message[high] << 7 | message[low] : 0;
}

} // namespace

std::span<const Crossing::Line> Crossing::lines() {
    // MIDI carries 31250 bits a second and needs ten for a byte, which makes 320 µs. Divided by
    // ten, as time runs ten times as fast here, that is 32 µs.
    constexpr double midi = 320e-6 / 10; // seconds a byte
    // Static, because the span points into it and a Crossing keeps a reference to its line.
    static const Line all[] = {
        {"fast", {0, 2ms, 0}, false},
        {"slow", {midi, 1ms, 0}, false},
        {"cut now and then", {0, 2ms, 0}, true},
        {"bad and cut", {0, 1ms, 0.01}, true},
    };
    return all;
}

// play() draws a row, not a Round, so repeated rows are weights: "at once" comes in about 3 of 19
// draws, "disturbed" in 2. Each Round but Any needs a row here, since play() dereferences what it
// finds without a test.
const Crossing::Script Crossing::scripts[] = {
    {Round::AtOnce, "at once", &Crossing::atOnce},
    {Round::AtOnce, "at once", &Crossing::atOnce},
    {Round::AtOnce, "at once", &Crossing::atOnce},
    {Round::Disturbed, "disturbed", &Crossing::disturb},
    {Round::Disturbed, "disturbed", &Crossing::disturb},
    {Round::Fetch, "fetch", &Crossing::fetch},
    {Round::Send, "send", &Crossing::send},
    {Round::WithoutLibraries, "without libraries", &Crossing::leaveLibrariesOut},
    {Round::SilentShow, "silent show", &Crossing::loadShowSilently},
    {Round::AnotherConsole, "another console", &Crossing::exchangeConsole},
    {Round::OpenedSession, "opened session", &Crossing::openSession},
    {Round::WorkBeforehand, "work beforehand", &Crossing::workBeforehand},
    {Round::Reorder, "reorder", &Crossing::reorder},
    {Round::Fades, "fades", &Crossing::recallWithFades},
    {Round::StoreTakenBack, "store taken back", &Crossing::takeBackStoreAmidTransfer},
    {Round::CableExchanged, "cable exchanged", &Crossing::exchangeCable},
    {Round::OlderVersion, "older version", &Crossing::openOlderVersion},
    {Round::Queue, "queue", &Crossing::recallWithQueue},
    {Round::Break, "break", &Crossing::breakOff},
};

Crossing::Round Crossing::named(const QString& name) {
    // An unknown name gives Any, with which play() draws a round at random.
    const auto found = std::ranges::find_if(scripts, [&](const Script& each) { return name == each.name; });
    return found == std::end(scripts) ? Round::Any : found->round;
}

// All random sources start from the one seed, so a run's choices can be drawn again. The hooks and
// the clock have to be set before the users begin, since perform() writes notes that read the
// clock.
Crossing::Crossing(unsigned seed, const Line& line)
    : desk(quick)
    , users(desk, seed)
    , sceneUsers(desk, seed, {"SCENE___"})
    , line(line)
    , random(seed) {
    users.perform = sceneUsers.perform = [this](Step& step) { return perform(step); };
    desk.port.overhear([this](const QByteArray& message) {
        // Messages that edit no scene give 0, and editedRow is 0 while no row is watched. Without
        // the first test these two would match and wipe out a leak that was already found.
        if (const int number = editedBy(message); number && number == editedRow) leakedRow = number;
    });
    clock.start();
    desk.goOnline();
    desk.console.setAliveEvery(100ms);
    users.workAtTheConsole(100);
    prepareShow(true);
    bringTogether(true);
}

// The conditions are drawn before the script runs, so they hold from its first step. The steps are
// cleared here and added to the faults at the end, so that a fault comes with the round that led
// to it.
void Crossing::play(Round round) {
    const Script& script = round == Round::Any ? scripts[below(int(std::size(scripts)))]
                                               : *std::ranges::find(scripts, round, &Script::round);
    ++rounds;
    steps.clear();
    note(QStringLiteral("round %1: %2").arg(rounds).arg(script.name));
    // On a line with cuts, every other round on average starts with one direction dead for 100 to
    // 999 ms; the other direction goes on working.
    if (line.withCuts && !below(2)) {
        const bool back = below(2);
        const int time = 100 + below(900);
        (back ? desk.fromConsole : desk.toConsole).cut(std::chrono::milliseconds(time));
        note(QStringLiteral("the cable %1 the console is cut for %2 ms").arg(back ? "from" : "to").arg(time));
    }
    desk.console.setFades(SimConsole::Fades(below(3)), quick.fadeUnit);
    // Two rounds in three recall without delay, the others with one of 0 to 79 ms.
    desk.console.setRecallDelay(below(3) ? 0ms : std::chrono::milliseconds(below(80)));
    if (hasManners) changeManners();
    (this->*script.play)();
    rest();
    if (!faults.isEmpty()) faults += steps;
}

void Crossing::changeManners() {
    using Manner = SimConsole::Manner;
    const std::pair<Manner, const char*> manners[] = {{Manner::AnswersTwice, "answers twice"},
                                                      {Manner::BringsNeighbours, "brings neighbours"},
                                                      {Manner::TellsTime, "tells the time"},
                                                      {Manner::Echoes, "echoes"}};
    for (const auto& [manner, name] : manners) {
        if (manner == Manner::Echoes && rounds > 1) continue; // the last messages would never come back
        // Drawn anew for each round with a chance of one in four, and a manner from the round
        // before is taken away otherwise. Echoes is skipped after round 1 and so stays as it was
        // drawn there.
        const bool has = !below(4);
        desk.console.setManner(manner, has);
        if (has) note(QStringLiteral("the console %1").arg(name));
    }
    // This console lacks some functions, which doesn't matter here.
    if (rounds == 1)
        for (const int each : {0, 1, 2, 3, 4}) desk.console.setUnknown({kBackupOperationLock, each, 0});
}

// ---- What the users do

void Crossing::note(const QString& text) {
    // rest() cuts the text of a round's first step out between ": " and " [", so these marks have
    // to stay.
    steps += QStringLiteral("%1 ms: %2 [online %3; %4]")
                 .arg(clock.elapsed())
                 .arg(text)
                 .arg(desk.api->MAPI_online())
                 .arg(scenes.text());
}

// The act runs inside SceneWatch's call on either side, so that the watch knows which scene is
// replaced, and by whom. Acts at the console that replace no scene are passed with entry 0.
int Crossing::perform(Step& step) {
    int result = 0;
    const bool ofScene = step.kind == kSceneLibrary && step.deed >= Step::Stores;
    if (step.atConsole)
        scenes.actThere(ofScene ? step.entry : 0, step.deed == Step::Shifts, [&] {
            // The mark has to be in the mix before the store runs, so that the stored scene
            // carries it and can be recognised later on either side.
            if (ofScene && step.deed == Step::Stores)
                desk.console.edit(SceneWatch::markedAt, scenes.newMark(step.entry));
            result = step.act(desk);
        });
    else
        result = performHere(step);
    note(result ? QStringLiteral("%1: %2").arg(step.text).arg(result) : step.text);
    return result;
}

QObject* Crossing::entryObject(int kind, int entry) {
    QObject* object = nullptr;
    // The object stays null if the call fills in none. isUnsure() dereferences it at once, so it
    // may be asked only about entries that have one.
    desk.api->MAPI_libraryInfo(kind, entry, &object, nullptr, false, 0);
    return object;
}

// Whether the user is asked before he replaces this entry. RECALL asks less often.
bool Crossing::isUnsure(int kind, int entry, bool isRecalled) {
    const QObject& object = *entryObject(kind, entry);
    return object.property("lib_unsure").toBool() ||
           (!isRecalled && object.property("lib_new_there").toBool());
}

int Crossing::performHere(Step& step) {
    // From here on the console hears messages that the user has caused, so the time of listening
    // has to end first. The lock is then held until the act is done: what the user is asked about
    // can't change between the question and his act.
    handsMove();
    const MemLocker lock(*desk.api);
    const bool edits = step.deed == Step::Edits && step.kind == kSceneLibrary;
    // Set at every step of the editor's user, so only the latest edit is watched and any other
    // step ends the watch. Rows whose scene is the same on both sides don't count, as an edit may
    // reach the console there.
    editedRow = edits && isUnsure(step.kind, step.entry) && scenes.differs(step.entry) ? step.entry : 0;
    const bool warned =
        step.deed > Step::Edits && step.entry && isUnsure(step.kind, step.entry, step.deed == Step::Recalls);
    // The user says No three times out of four; nothing is done then, and SceneWatch hears of no
    // replacement.
    if (warned && below(4)) {
        step.text += ", but says No";
        return 0;
    }
    if (warned) step.text += ", and says Yes";
    if (step.kind != kSceneLibrary || step.deed < Step::Stores) return step.act(desk);
    int result = 0;
    // The watch learns whether the user was warned, and from the returned value whether the act
    // succeeded; a store or recall that was refused has replaced nothing.
    scenes.replaceHere(step.entry, warned, [&] {
        if (step.deed == Step::Stores) {
            const auto [module, parameter, instance] = SceneWatch::markedAt;
            // The mark is made for this scene only if the editor wants to be online and the entry
            // isn't protected. Otherwise it is made for 0, as the console isn't expected to hear
            // of this store.
            const bool heard = desk.api->MAPI_online() & Online::Wanted &&
                               !desk.library(kSceneLibrary).IsProtected(step.entry);
            desk.set(module, parameter, instance, scenes.newMark(heard ? step.entry : 0));
        }
        result = step.act(desk);
        return result == Mem::Done;
    });
    return result;
}

void Crossing::storeScene(bool atConsole, int number) {
    // The last three values are what perform() and performHere() go by when they set a mark, warn
    // the user and tell SceneWatch. The console's command has no result to report, hence the 0.
    users.take({atConsole,
                QStringLiteral("%1 stores scene %2").arg(atConsole ? "console" : "editor").arg(number),
                [=](Desk& d) {
                    if (!atConsole)
                        return d.library(kSceneLibrary).Store(0, 0, number, Change::All, kFromApi);
                    d.console.command("LibStr__", "SCENE___", {number, kWholeMix});
                    return 0;
                },
                Step::Stores, kSceneLibrary, number});
}

void Crossing::recallScene(bool atConsole, int number) {
    users.take({atConsole,
                QStringLiteral("%1 recalls scene %2").arg(atConsole ? "console" : "editor").arg(number),
                [=](Desk& d) {
                    // As the step is marked as Recalls, isUnsure() leaves lib_new_there out when
                    // it decides about a warning.
                    if (!atConsole)
                        return d.library(kSceneLibrary).Recall(0, 0, number, Change::All, false, kFromApi);
                    d.console.command("LibRcl__", "SCENE___", {number, kWholeMix});
                    return 0;
                },
                Step::Recalls, kSceneLibrary, number});
}

// Each number gets two random steps and is then stored three times out of four, so some scenes
// keep what they had, or stay empty.
void Crossing::prepareShow(bool atConsole) {
    for (int number = 1; number <= kShow; ++number) {
        atConsole ? users.workAtTheConsole(2) : users.workAtTheEditor(2);
        if (below(4)) storeScene(atConsole, number);
    }
}

// Nothing here waits for messages to arrive, which is what makes them cross. One action in four is
// left to the users who only deal with scenes, and after one in three up to 7 ms pass.
void Crossing::workAtOnce(int actions) {
    for (int i = 0; i < actions; ++i) {
        TwoUsers& two = below(4) ? users : sceneUsers;
        below(2) ? two.workAtTheEditor(1) : two.workAtTheConsole(1);
        if (!below(20)) two.replaceAtTheConsole();
        if (!below(3)) letPass(below(8));
    }
}

// Nothing crosses, so there is no excuse for a scene that disappears.
void Crossing::workInTurns(int turns) {
    // Every turn starts only when the last one has arrived on the other side, and the last turn is
    // awaited too. Even with 0 turns this waits once.
    for (int i = 0; i < turns; ++i) {
        letAllArrive();
        if (!below(4))
            storeScene(below(2), 1 + below(kShow));
        else
            below(2) ? sceneUsers.workAtTheEditor(2) : sceneUsers.workAtTheConsole(2);
    }
    letAllArrive();
}

// However the two stand now, and before or after the editor has found that out.
void Crossing::goOnWorking() {
    handsRest();
    // Half of the time work goes on at once, before the editor can have noticed much; otherwise up
    // to 999 ms pass.
    letPass(below(2) ? below(1000) : 0);
    workInTurns(below(12));
    // Some rounds leave the editor offline. Two times out of three it goes online again here, so
    // that the work done apart has to be brought together.
    if (!(desk.api->MAPI_online() & Online::Wanted) && below(3)) {
        switchOnline(true);
        letPass(below(2) ? below(500) : 0);
        workInTurns(below(12));
    }
    if (!below(3)) workAtOnce(below(10));
}

void Crossing::switchOnline(bool on) {
    // The lock spans reading and writing, so that no flag that the link changes in between is
    // overwritten with its old value.
    const MemLocker lock(*desk.api);
    const unsigned others = desk.api->MAPI_online() & ~Online::Wanted;
    desk.api->MAPI_setOnline(on ? others | Online::Wanted : others);
    note(on ? "editor goes online" : "editor goes offline");
}

Result Crossing::synchronise(bool upload, unsigned options) {
    // What a transfer sends is asked for, so it mustn't be counted as unasked.
    handsMove();
    // Nobody is offered this while the console is silent.
    eventually([this] { return bool(desk.api->MAPI_online() & Online::Answers); }, kPatience);
    const bool withLibraries = !(options & CorvanIMemAPI::WithoutLibraries);
    note(QStringLiteral("editor %1 %2")
             .arg(upload ? "sends" : "fetches", withLibraries ? "all" : "all but the libraries"));
    Result result = S_OK;
    const auto transfer = [&] { result = desk.synchronise(upload, options); };
    // Sending replaces the scenes there, fetching those here. Without the libraries no scene is
    // replaced, so the watch isn't told of any.
    withLibraries ? scenes.replaceAll(upload ? SceneWatch::There : SceneWatch::Here, transfer) : transfer();
    note(QStringLiteral("the transfer ends with %1").arg(result));
    sendEntriesToFollow(desk);
    return result;
}

void Crossing::synchroniseMeanwhile(bool upload) {
    QTimer hands;
    // Only the first 30 ticks act; the later ones do nothing, so that the transfer can come to its
    // end. About one act in 60 exchanges the console's whole show instead of a single step.
    int left = 30;
    QObject::connect(&hands, &QTimer::timeout, [&] {
        if (left-- > 0) below(60) ? workAtOnce(1) : exchangeShowSilently();
    });
    // A tick every 5 ms, or half of the time every 5 to 64 ms.
    hands.start(5 + below(2) * below(60));
    synchronise(upload);
}

// Of which it says nothing. Its scenes may have the titles of those here, or nearly their mix.
void Crossing::loadShowIntoConsole() {
    // With one channel the scenes differ in few values, but their titles follow the mark. With 56
    // channels the mixes differ widely and the title isn't touched. So neither the title nor a
    // look at a few values tells the scenes apart.
    const int channels = below(2) ? 1 : 56;
    scenes.replaceAll(SceneWatch::There, [&] {
        desk.console.meanwhile([&] {
            CLibraryBase& list = *desk.store.memory().library(kSceneLibrary);
            // Cleared first, because one number in four isn't stored below and would otherwise
            // keep the scene of the old show.
            list.ClearUserEntries();
            for (int number = 1; number <= kShow; ++number) {
                for (int channel = 0; channel < channels; ++channel)
                    for (const wire::Address& each : {wire::Address{kInputFader, kFader, channel},
                                                      wire::Address{kInputEQ, kEQ1G, channel}})
                        desk.store.change(each, below(100));
                const int mark = scenes.newMark();
                desk.store.change(SceneWatch::markedAt, mark);
                if (channels == 1) desk.store.change({kBackupLibraryTitle, kTitle1, kSceneLibrary}, mark);
                if (below(4)) list.Store(0, 0, number, Change::None);
            }
        });
    });
    note("the console holds another show");
}

void Crossing::exchangeShowSilently() {
    loadShowIntoConsole();
    scenes.hide();
    // Makes nothingIsLost() false until beginAnew(), so that rest() gives the editor time to find
    // the change before a difference is a fault.
    silentChange = true;
}

// Long enough for the editor to notice.
void Crossing::withoutConsole(const std::function<void()>& meanwhile) {
    // What is still on its way arrives before the cables are pulled out, so that it doesn't count
    // as lost.
    letAllArrive();
    // Has to come before spoiledBefore is set anew below, which would hide earlier losses. If 3
    // messages were spoiled by then and 5 are now, the editor may not know of the other 2, and
    // silentChange keeps that in mind.
    silentChange |= !nothingIsLost();
    desk.fromConsole.pullOut();
    desk.toConsole.pullOut();
    eventually([this] { return !(desk.api->MAPI_online() & Online::Answers); }, kPatience);
    note("the console is gone");
    meanwhile();
    // What the editor's user did meanwhile goes out while the cables are still unplugged, so the
    // new console doesn't hear it.
    handsRest();
    desk.fromConsole.cut(0ms);
    desk.toConsole.cut(0ms);
    eventually([this] { return desk.api->MAPI_online() & Online::Answers; }, kPatience);
    // The editor knows of these losses.
    spoiledBefore = desk.fromConsole.spoiled() + desk.toConsole.spoiled();
    note("a console appears");
}

// ---- The rounds

void Crossing::atOnce() { workAtOnce(1 + below(30)); }

// What happens around the link while both work.
void Crossing::disturb() {
    workAtOnce(below(10));
    switch (below(4)) {
    case 0: // the user works offline for a while
        switchOnline(false);
        workAtOnce(below(10));
        switchOnline(true);
        break;
    case 1:
        desk.api->MAPI_setOnline(desk.api->MAPI_online() & ~Online::Answers);
        note("the ports are exchanged");
        break;
    case 2:
        handsMove();
        scenes.replaceAll(SceneWatch::Here, [this] { desk.api->rebuild(); });
        note("a new session");
        break;
    case 3:
        desk.fromConsole.cut(300ms);
        desk.toConsole.cut(300ms);
        // Set while both cables are cut, so the editor may not hear of it; hence silentChange.
        desk.console.setValue({kBackupPhantomMaster, kPhantomMaster, 0}, below(2));
        desk.console.setValue({kBackupCurrentFs, kCurrentFs, 0}, below(4));
        silentChange = true;
        note("another console, whose mix is the same");
        letPass(300);
    }
    workAtOnce(below(10));
}

void Crossing::leaveLibrariesOut() {
    letAllArrive();
    // What is prepared offline on one side stays unknown to the other. The transfer then leaves
    // the scenes as they are, so they may still differ when work goes on.
    switchOnline(false);
    prepareShow(below(2));
    letAllArrive();
    synchronise(below(2), CorvanIMemAPI::WithoutLibraries);
    goOnWorking();
}

void Crossing::loadShowSilently() {
    workAtOnce(below(20));
    letAllArrive(); // a console takes its time to load one
    exchangeShowSilently();
    goOnWorking();
}

void Crossing::exchangeConsole() {
    withoutConsole([this] { loadShowIntoConsole(); });
    goOnWorking();
}

// Opens a session that was saved before the console got another show.
void Crossing::openSession() {
    QByteArray file;
    QDataStream saved(&file, QIODevice::WriteOnly);
    if (desk.api->MAPI_saveViaStream(saved) != S_OK) faults += "The session can't be saved";
    withoutConsole([this] { loadShowIntoConsole(); });
    // The editor takes over the new show first. Then it opens the old session, so its scenes come
    // from before the exchange while the console holds those of the new show.
    bringTogether(true);
    QDataStream opened(file);
    scenes.replaceAll(SceneWatch::Here, [&] {
        if (desk.api->MAPI_loadViaStream(opened) != S_OK) faults += "The session can't be opened";
    });
    note("a session is opened");
    goOnWorking();
}

void Crossing::workBeforehand() {
    // The new session and its scenes come about while no console answers, so each side has scenes
    // of its own when one appears.
    withoutConsole([this] {
        scenes.replaceAll(SceneWatch::Here, [this] { desk.api->rebuild(); });
        note("a new session");
        prepareShow(false);
    });
    goOnWorking();
}

// The console's user turns to one of the scenes before they are sent in their new order, or meanwhile.
void Crossing::reorder() {
    // Two to four neighbours that fit into the show: with 4 of them the first is 1 to 3, so the
    // last is 6 at most.
    const int count = 2 + below(3), first = 1 + below(kShow - count + 1);
    QList<int> from(count), warnedOf;
    std::iota(from.begin(), from.end(), first);
    for (const int number : from)
        if (below(4)) storeScene(true, number);
    letAllArrive();
    eventually([this] { return inStep() || leftToUser(); }, 5000);
    handsMove();
    {
        // Held until the new order is set, so that the warnings noted for SceneWatch still apply
        // to the scenes that are moved.
        const MemLocker lock(*desk.api);
        // Rotated by 1 to count - 1 places, so the order really changes: 2, 3, 4 becomes 3, 4, 2
        // or 4, 2, 3.
        std::ranges::rotate(from, from.begin() + 1 + below(count - 1));
        std::ranges::copy_if(from, std::back_inserter(warnedOf),
                             [this](int number) { return isUnsure(kSceneLibrary, number); });
        scenes.reorderHere(from, warnedOf, [&] {
            entryObject(kSceneLibrary, first)->setProperty("lib_order", QVariant::fromValue(from));
        });
        hasReordered = true;
        note(QStringLiteral("editor reorders %1 scenes from %2 on").arg(count).arg(first));
    }

    const int number = first + below(count);
    int stored = 0;
    // Which act it will be is drawn now and not when the timer fires, so this choice doesn't
    // depend on timing. Two cases in five are a store, and only these leave a mark in "stored".
    const auto cross = [&, what = below(5)] {
        if (what == 0)
            users.take({true, QStringLiteral("console clears scene %1").arg(number),
                        [=](Desk& d) {
                            d.console.command("LibClr__", "SCENE___", {number, 0, 0});
                            return 0;
                        },
                        Step::Replaces, kSceneLibrary, number});
        else if (what == 1)
            users.take({true, QStringLiteral("console renames scene %1").arg(number), [=](Desk& d) {
                            d.console.command("LibAtrbt", "SCENE___",
                                              {number, kBackupLibraryTitle, kTitle1, 0}, 0x4E657720);
                            return 0;
                        }});
        else if (what == 2)
            exchangeShowSilently();
        else
            storeScene(true, number);
        stored = what > 2 ? scenes.lastMark() : 0;
    };
    // Meanwhile is when the console has heard some of their packets.
    const int packets = below(2) ? 0 : 1 + below(4 * count);
    const qsizetype start = desk.console.messages().size();
    QTimer hand;
    QObject::connect(&hand, &QTimer::timeout, [&] {
        const QList<QByteArray> heard = desk.console.messages();
        int sum = 0;
        for (const int each : from) sum += packetsOfScene(heard, start, each);
        if (sum < packets) return;
        // Stopped before the act, so that it happens only once even if events are handled during
        // it.
        hand.stop();
        cross();
    });
    hand.start(1);
    const auto wait = [&] {
        if (!packets) eventually([&] { return !hand.isActive(); });
        letPass(below(2) * below(400));
    };
    // Half of the time the pause comes before the transfer as well; sendEntriesToFollow() gets the
    // same pause in any case.
    if (below(2)) wait();
    note(QStringLiteral("their transfer ends with %1").arg(sendEntriesToFollow(desk, wait).value_or(1)));
    if (!nothingIsLost()) scenes.giveUp(stored); // the editor may never have heard of it
}

// ---- The verdicts

void Crossing::handsMove() {
    // Only the first call after handsRest() judges, so this may be called before every act. Up to
    // five unasked messages are reported, each cut to 140 characters.
    if (!std::exchange(listening, false)) return;
    for (const QString& message : sentBack(desk).mid(0, 5)) faults += "Unasked, " + message.left(140);
}

void Crossing::handsRest() {
    // While listening, a second call must not get as far as forget(), which would drop the very
    // messages that handsMove() has to report.
    if (listening) return;
    eventually([this] { // a typed level of a pair waits until the console has told where both are
        const MemLocker lock(*desk.api);
        desk.api->distributeNow();
        return !desk.api->heldTurns().isHolding();
    });
    // The order matters: first what is held back goes out, then the outbox empties, then the
    // cable. Only then does the console forget what it heard, so that whatever follows is unasked.
    desk.awaitOutbox(kPatience);
    eventually([this] { return desk.toConsole.idle(); }, kPatience);
    desk.console.forget();
    listening = true;
}

void Crossing::letAllArrive() {
    handsRest();
    eventually([this] { return desk.console.hasSaidAll() && desk.fromConsole.idle(); }, kPatience);
    const MemLocker lock(*desk.api);
    // The watch may take everything as heard only if no message was spoiled, nothing was changed
    // silently and nothing is still pending.
    if (nothingIsLost() && !desk.hasPending()) scenes.allIsHeard();
}

bool Crossing::nothingIsLost() const {
    return !silentChange && desk.fromConsole.spoiled() + desk.toConsole.spoiled() == spoiledBefore;
}

bool Crossing::inStep() const { return desk.api->MAPI_online() & Online::InStep; }

bool Crossing::entriesAreNamed() const {
    const MemLocker lock(*desk.api);
    return desk.api->MAPI_online() & Online::MixAgrees && !desk.api->agreement().difference().isEmpty();
}

bool Crossing::leftToUser() const { return entriesAreNamed() || desk.api->MAPI_online() & Online::Apart; }

// Between what the editor says is the same.
QStringList Crossing::differences() {
    const MemLocker lock(*desk.api);
    // The editor claims nothing here, so nothing can contradict it. An empty list therefore
    // doesn't prove that both sides are the same.
    if (!inStep() && !entriesAreNamed()) return {};
    QStringList all = compareMemories(*desk.api, desk.store, false).differences;
    // A console can't tell values that it doesn't know, whatever its random user has set there.
    if (hasManners) all.removeIf([](const QString& each) { return each.contains("kBackupOperationLock"); });
    // A current scene that was moved here and never got to its new place there has another number on each
    // side.
    const QString current =
        QStringLiteral("SCENE___ entry %1\\b").arg(desk.value(kBackupLibrary, kLibLast, 0));
    // Looked up before the entries are removed below, as it needs their lines. If only the mix
    // agrees, differing entries are no fault, nor are the numbers of a current scene that was left
    // behind.
    const bool leftBehind = hasReordered && !all.filter(QRegularExpression(current)).isEmpty();
    if (!inStep())
        all.removeIf([&](const QString& each) {
            const bool isItsNumber = each.contains("kLibNow[0]") || each.contains("kLibLast[0]");
            return each.contains(" entry ") || (leftBehind && isItsNumber);
        });
    for (QString& each : all) each.prepend(inStep() ? "In step, but " : "The mix agrees, but ");
    return all;
}

// A lost change is found when its turn comes, or the editor says that it can't follow.
QStringList Crossing::leftAfterAWhile() {
    QElapsedTimer time;
    time.start();
    for (;;) {
        handsRest();
        const bool told = eventually([this] { return inStep() || leftToUser(); }, 1000);
        const QStringList left = told ? differences() : QStringList("The editor comes to no end");
        // The state can change between the wait and the comparison. The list is then empty only
        // because the editor no longer claims anything, so this look doesn't count.
        if (left.isEmpty() && !inStep() && !leftToUser()) continue;
        // Ends when nothing differs or patience has run out; in that case the remaining
        // differences become faults. Either way the time counts for "longest".
        if (left.isEmpty() || time.hasExpired(kPatience)) {
            longest = std::max(longest, time.elapsed());
            return left;
        }
        letPass(400);
    }
}

void Crossing::rest() {
    letAllArrive();
    // Looks twice, at once and after another second, since a claim that holds at first may turn
    // out wrong. After a loss these looks report nothing, and leftAfterAWhile() alone decides.
    for (const int quiet : {0, 1000}) {
        letPass(quiet);
        eventually([this] { return inStep() || leftToUser(); }, 5000);
        faults += nothingIsLost() ? differences() : QStringList();
    }
    faults += leftAfterAWhile();
    note("at rest: " + desk.api->agreement().difference());
    handsMove();
    // Read and set back in one go, so that a leak is reported for one round only.
    if (const int number = leakedRow.exchange(0))
        faults += QStringLiteral("The edit of a row has changed the console's own scene %1").arg(number);
    faults += scenes.verdict();
    // After a fault both sides are left as they are, without another transfer.
    if (!faults.isEmpty()) return;
    if (inStep()) {
        ++green;
        beginAnew();
    } else {
        ++apart;
        // From "81 ms: round 7: fetch [online 1; ...]" this takes "round 7: fetch".
        why += steps.first().section(": ", 1).section(" [", 0, 0) + ": " + desk.api->agreement().difference();
        bringTogether(below(4));
    }
}

// A perfect cable saves time, and over it a fetch has to end in step. What the console's user stores
// meanwhile comes after it, and is left to the user here if a busy machine lets the console fall silent
// before that.
void Crossing::bringTogether(bool overPerfectCable) {
    const auto useCable = [this](const Cable::Nature& nature) {
        desk.fromConsole.become(nature);
        desk.toConsole.become(nature);
    };
    if (overPerfectCable) useCable({});
    letAllArrive();
    constexpr int attempts = 5;
    int failed = 0;
    // Each failed attempt leaves the editor's message in "why"; a success ends the loop at once.
    for (; failed < attempts && synchronise(false) != S_OK; ++failed) why += desk.listener.text;
    // Five failures over the real line lead to one more call with a perfect cable. That call can't
    // get here again, so the recursion ends.
    if (failed == attempts && !overPerfectCable) return bringTogether(true);
    if (overPerfectCable && !eventually([this] { return inStep(); }, kPatience))
        faults += "Not in step after a fetch: " + desk.api->agreement().difference();
    // The line's own nature comes back before the next round, whichever cable was used.
    useCable(line.nature);
    faults += scenes.verdict();
    beginAnew();
}

// Begins with the same on both sides.
void Crossing::beginAnew() {
    // These three have to be set before letAllArrive(), which asks nothingIsLost(): with the old
    // count, a loss of the last round would keep the watch from taking everything as heard.
    scenes.bothHoldTheSame();
    silentChange = false;
    spoiledBefore = desk.fromConsole.spoiled() + desk.toConsole.spoiled();
    letAllArrive();
}
