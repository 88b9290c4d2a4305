#include "console/link/heldturns.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/mixsettings.h"
#include "console/link/movingfaders.h"
#include "console/link/recalledvalues.h"
#include "console/link/records.h"
#include "console/link/sync/agreement.h"
#include "console/SourceFiles/rules/mirrors.h"

#include <QTimer>

#include <algorithm>

namespace {

// A click moves one of several. The console's user may have moved others, which don't show here yet.
bool holdsSwitches(const ParamAddress& at) {
    return at.parameter == kRecallSafeMode && modules::recallSafe.kindOf(at.module);
}

const ParamAddress& atChannel(const HeldTurns::Act& act) { return atChannel(act.called, act.at); }

} // namespace

// ---- What is known

bool HeldTurns::isUnsure(const ParamAddress& at) const {
    if (!api.fullyOnline() || api.agreement().isTransferring() || !isSetting(at)) return false;
    if (api.recalledValues().mayBeAnother(at) || api.movingFaders().mixIsAnother()) return true;
    if (api.agreement().comparer().isOverdue()) return true;
    return !known.contains(at) && (api.movingFaders().mayMove(at) || !api.agreement().agreesOn(at));
}

// The console's user has just moved it, and the last of that may have got lost. So whoever begins to turn it
// asks for it, if that takes but a moment.
bool HeldTurns::asksFirst(const Act& act) const {
    const bool isTurn = act.move.kind != HeldMoves::Move::Typed && isSetting(act.at);
    return isTurn && api.agreement().isMovedThere(act.at) && !api.movingFaders().hasYetToRecall() &&
           (api.agreement().comparer().answersSoon() || api.agreement().hasCrossed(act.at));
}

void HeldTurns::learned(const ParamAddress& at) {
    if (!api.movingFaders().mayMove(at)) known.insert(at);
}

void HeldTurns::learned(const RecordNumber& live, std::span<const std::byte> theirs) {
    for (const auto& [at, value] : valuesIn(live, theirs))
        if (isSetting(at) && rawValue(api.image(), at) == value) learned(at);
}

void HeldTurns::doubt(const RecordNumber& live) {
    const auto ours = MemoryRecords(api.image()).read(live.first, live.second);
    for (const ParamValue& each : valuesIn(live, ours)) known.erase(each.at);
    if (std::ranges::count(shortRecords(), live)) inDoubt.insert(live), inOlderDoubt.insert(live);
}

void HeldTurns::doubtPartners(const ParamAddress& at) {
    std::erase_if(known, [&](const ParamAddress& each) {
        return each.module == at.module && each.parameter == at.parameter && each.instance != at.instance;
    });
}

void HeldTurns::doubtAll() {
    known.clear();
    inDoubt.insert(shortRecords().begin(), shortRecords().end());
    inOlderDoubt = inDoubt;
}

void HeldTurns::doubtRecalled() {
    const auto before = inDoubt;
    doubtAll();
    inOlderDoubt = before;
}

// The record of the selected channel comes first, as it is the likeliest to be turned. Before a new session
// has its first mix, nobody works in it.
std::optional<RecordNumber> HeldTurns::nextInDoubt() const {
    const Agreement& agreement = api.agreement();
    if (inDoubt.empty() || !agreement.isInDoubt() || agreement.stands() == Standing::Blank) return {};
    const int selected = agreement.valueHere({kBackupKeySelect, kKeySelectSelCh, 0});
    for (const int library : {kInputChannelLibrary, kOutputChannelLibrary})
        if (const auto live = recallDestination(library, selected, 0))
            if (const auto number = numberOf(library, *live); number && inDoubt.contains({library, *number}))
                return RecordNumber(library, *number);
    return *inDoubt.begin();
}

// ---- Hands

HeldTurns::Turn* HeldTurns::find(const ParamAddress& at) {
    const auto turn = std::ranges::find(turns, at, [](const Turn& each) { return each.act.at; });
    return turn == turns.end() ? nullptr : &*turn;
}

HeldTurns::Turn HeldTurns::begin(const Act& act) const {
    Turn turn{.act = act, .owners = api.image().marks.ownersOf(atChannel(act)), .step = newestStep()};
    turn.told.push_back({act.at, {}});
    if (const auto patch = patchBehind(act.called); patch && isUnsure(*patch))
        turn.told.push_back({*patch, {}});
    if (api.movingFaders().mayMove(act.at))
        for (const ParamAddress& each : setAlongWith(api.image(), act.at, act.move.to))
            if (isUnsure(each)) turn.told.push_back({each, {}});
    return turn;
}

HeldTurns::Turn& HeldTurns::ask(Turn turn) {
    turn.question.reset();
    if (!api.movingFaders().hasYetToRecall()) {
        std::vector<ParamAddress> values;
        for (auto& [at, value] : turn.told) {
            value.reset();
            values.push_back(at);
        }
        api.distributeNow(); // what the console is told of earlier acts goes ahead
        turn.newestTouch = api.agreement().newestTouch();
        turn.question = api.questions().ask(values);
    }
    return turns.emplace_back(std::move(turn));
}

bool HeldTurns::holds(const Act& act) {
    const bool isTyped = act.move.kind == HeldMoves::Move::Typed;
    if (isTyped) replacedBy(act);
    if (!api.fullyOnline()) return awaitsConsole(act);
    Turn* turn = find(act.at);
    if (!turn || turn->isDone) {
        const auto patch = patchBehind(act.called);
        if (!isUnsure(act.at) && !(patch && isUnsure(*patch)) && (turn || !asksFirst(act))) return false;
        Turn begun = begin(act);
        if (isTyped && begun.told.size() == 1) return false; // wherever it was
        std::erase_if(turns, [&](const Turn& each) { return each.act.at == act.at; });
        turn = &ask(std::move(begun));
    }
    turn->act = act;
    turn->step = newestStep();
    turn->moves.add(act.move, Clock::now());
    dropInTime();
    return true;
}

// It may be back by now, with only its next sign of life missing. Then a turn isn't done without it.
bool HeldTurns::awaitsConsole(const Act& act) {
    const bool isMissed =
        api.MAPI_online() & Online::Wanted && api.agreement().stands() == Standing::Interrupted;
    if (act.move.kind == HeldMoves::Move::Typed || !isMissed) return false;
    Turn* turn = find(act.at);
    if (!turn) turn = &turns.emplace_back(begin(act));
    turn->act = act;
    turn->moves.add(act.move, Clock::now());
    api.questions().lookForConsole();
    dropInTime();
    return true;
}

HeldTurns::Turn& HeldTurns::addDone(const ParamAddress& at) {
    turns.push_back({.act = {.at = at, .called = at, .move = {}},
                     .owners = api.image().marks.ownersOf(at),
                     .isDone = true});
    turns.back().told.push_back({at, {}});
    return turns.back();
}

void HeldTurns::asksBefore(const ParamAddress& at) {
    if (!isUnsure(at) || find(at)) return;
    api.distributeNow();
    const unsigned question = api.questions().ask({{at}});
    addDone(at).question = question;
}

// Answers that the console gives before it hears of the change aren't news any more.
void HeldTurns::wasSet(const ParamAddress& at) {
    if (!api.fullyOnline() || known.contains(at)) return;
    const bool mayMove = api.movingFaders().mayMove(at);
    Turn* turn = find(at);
    if (mayMove && !turn) turn = &addDone(at);
    if (turn && turn->isDone) {
        api.distributeNow();
        turn->question = api.questions().ask();
    }
    if (!api.movingFaders().isRecalling()) known.insert(at);
}

void HeldTurns::belongsTo(const UndoStep& step, const ParamAddress& at) {
    if (Turn* const turn = find(at); turn && turn->isDone && !turn->step) turn->step = step.number;
}

bool HeldTurns::isAwaited(const UndoStep& step) const {
    return std::ranges::any_of(turns, [&](const Turn& each) {
        return each.isDone && each.step == step.number && each.question &&
               !api.questions().isOver(*each.question);
    });
}

bool HeldTurns::isHolding() const {
    return std::ranges::any_of(turns, [](const Turn& each) { return !each.moves.empty(); });
}

unsigned HeldTurns::newestStep() const {
    const UndoStep* const newest = api.undoHistory().newest(UndoHistory::Undo);
    return newest ? newest->number : 0;
}

bool HeldTurns::takeBack() {
    const auto isLast = [newest = newestStep()](const Turn& each) {
        return !each.moves.empty() && each.step == newest;
    };
    return std::erase_if(turns, isLast);
}

void HeldTurns::wasRecalled(const RecordNumber& live) {
    std::erase_if(turns, [&](const Turn& each) { return !each.isDone && isIn(each.act.at, live); });
}

// What is typed goes for those that it takes along, too.
void HeldTurns::replacedBy(const Act& typed) {
    if (turns.empty()) return;
    const auto along = setAlongWith(api.image(), typed.at, typed.move.to);
    std::erase_if(turns, [&](const Turn& each) {
        return !each.isDone && (each.act.at == typed.at || std::ranges::count(along, each.act.at));
    });
}

void HeldTurns::tellThatItStays(const Turn& turn, const char* why) const {
    api.document().tellThatItStays(atChannel(turn.act), why);
}

// ---- The console's answers

bool HeldTurns::intercept(const ParamAddress& at, int value, const Questions::Answer& its) {
    bool isAwaited = false;
    // Somebody else has asked after it was set.
    const auto isYounger = [&](const Turn& turn) {
        return turn.isDone && its.question && its.question->number > turn.question;
    };
    // A fader that travels is elsewhere by now.
    const bool isOld = its.question && api.movingFaders().mayMove(at) &&
                       Clock::now() > its.question->askedAt + api.times.heldTurn;
    for (Turn& turn : turns)
        for (auto& [asked, told] : turn.told)
            if (asked == at && turn.question && !isYounger(turn)) {
                const bool stands =
                    turn.told.size() == 1 && value == told.value_or(rawValue(api.image(), at));
                told = !isOld || stands ? std::optional(value) : std::nullopt;
                // It may be the late answer to an older question.
                if (its.question && !turn.isDone)
                    turn.newestTouch = std::min(turn.newestTouch, its.question->newestTouch);
                isAwaited = true;
            }
    return isAwaited;
}

// The comparer can't see to it: it may be waiting for a long record of which nothing comes.
void HeldTurns::dropInTime() {
    const auto drop = [this] {
        const ApiLocker lock(api.mutex());
        dropLate();
        api.agreement().comparer().wake();
    };
    api.document().onGui([this, drop] { QTimer::singleShot(api.times.heldTurn, &api.document(), drop); });
}

void HeldTurns::dropLate() {
    if (!api.fullyOnline())
        for (Turn& alone : std::exchange(turns, {}))
            if (follows(alone)) finish(alone);
    for (Turn& each : turns)
        if (each.moves.forgetBefore(Clock::now() - api.times.heldTurn))
            tellThatItStays(each, "the console has yet to answer");
}

void HeldTurns::goOn() {
    dropLate();
    const auto isHeardOf = [this](const Turn& each) {
        return each.question ? api.questions().isOver(*each.question) : !api.movingFaders().hasYetToRecall();
    };
    std::vector<Turn> heardOf;
    std::ranges::copy_if(turns, std::back_inserter(heardOf), isHeardOf);
    std::erase_if(turns, isHeardOf);
    for (Turn& turn : heardOf) {
        if (!follows(turn)) continue; // its channel is gone
        // Another hand here may have taken it along since it was asked for.
        const bool isAnswered =
            turn.question && std::ranges::all_of(turn.told, [&](const auto& each) {
                return each.second && !api.agreement().isOvertaken(each.first, turn.newestTouch);
            });
        if (turn.isDone)
            correct(turn);
        else if (isAnswered && !api.movingFaders().hasYetToRecall())
            goOn(std::move(turn));
        else if (!turn.moves.empty())
            ask(std::move(turn));
        else
            tellThatItStays(turn, "the console hasn't answered");
    }
    if (!heardOf.empty()) api.agreement().comparer().wake();
}

void HeldTurns::consoleHasGone() {
    for (const Turn& each : turns)
        if (!each.moves.empty()) tellThatItStays(each, "the console doesn't answer any more");
    forgetAll();
}

// The turn's channel may have got another number since then, and the answers are about whatever stood there.
bool HeldTurns::follows(Turn& turn) const {
    const auto place = api.image().marks.find(atChannel(turn.act), turn.owners);
    if (!place) return false;
    if (*place == atChannel(turn.act)) return true;
    turn.act.called.instance = place->instance;
    if (turn.act.called.module == place->module) turn.act.called.parameter = place->parameter;
    turn.act.at = ownAddressOf(api.image(), *place);
    turn.told = {{turn.act.at, {}}};
    return true;
}

void HeldTurns::correct(const Turn& turn) {
    const auto told = turn.told.front().second;
    if (!turn.step || !told) return;
    api.undoHistory().follow(api.image());
    if (holdsSwitches(turn.act.at)) return moveSwitches(turn.act.at, turn.step, *told);
    if (UndoStep* const step = api.undoHistory().find(turn.step))
        for (UndoStep::Change& each : step->changes)
            if (each.at == turn.act.at) each.before = *told;
}

// What the clicks since this step have moved, they move from where the console's switches were.
void HeldTurns::moveSwitches(const ParamAddress& at, unsigned firstStep, int value) {
    const int shown = rawValue(api.image(), at);
    UndoStep* last = nullptr;
    bool stands = false;
    for (unsigned number = firstStep; number <= newestStep(); ++number) {
        UndoStep* const step = api.undoHistory().find(number);
        if (!step || !step->find(at)) continue;
        last = step;
        UndoStep::Change& change = *std::ranges::find(step->changes, at, &UndoStep::Change::at);
        const int moved = change.before ^ change.after;
        stands = change.hasLeft(shown);
        change.before = std::exchange(value, (value & ~moved) | (change.after & moved));
        change.after = value;
    }
    if (!stands || value == shown) return;
    const auto overwritten = overwrittenBy(api.image(), [&] {
        api.MAPI_setValue(short(at.module), short(at.parameter), short(at.instance), value, Change::All, 1);
    });
    for (const ParamValue& old : overwritten) // by rules, too
        for (UndoStep::Change& each : last->changes)
            if (each.at == old.at && (each.at == at || each.hasLeft(old.value)))
                each.after = rawValue(api.image(), each.at);
}

void HeldTurns::learn(const Turn& turn) {
    std::vector<ValueDifference> news;
    for (const auto& [at, told] : turn.told)
        if (const int ours = rawValue(api.image(), at); ours != *told) news.push_back({at, ours, *told});
    const auto overwritten = overwrittenBy(api.image(), [&] {
        for (const ValueDifference& each : news) api.agreement().judge().take(each.address, {{each}});
    });
    api.undoHistory().leaveToOthers(api.image(), overwritten);
    for (const auto& [at, told] : turn.told) learned(at);
}

void HeldTurns::goOn(Turn turn) {
    learn(turn);
    // By the console's patch there is another head amp behind its input.
    if (const ParamAddress own = ownAddressOf(api.image(), turn.act.called); own != turn.act.at) {
        turn.act.at = own;
        turn.told = {{own, {}}};
        ask(std::move(turn));
        return;
    }
    if (turn.moves.empty()) return tellThatItStays(turn, "the console has answered late, turn it again");
    finish(turn);
    known.insert(turn.act.at);
}

void HeldTurns::finish(const Turn& turn) {
    const auto& [at, called, move, run, canBeUndone] = turn.act;
    const short module = short(called.module), parameter = short(called.parameter),
                instance = short(called.instance);
    const int to = turn.moves.doneFrom(api.MAPI_getValue(module, parameter, instance, 0, nullptr),
                                       api.MAPI_minValue(module, parameter, instance, nullptr),
                                       api.MAPI_maxValue(module, parameter, instance, nullptr));
    api.undoHistory().beginAct(run, canBeUndone, move.kind != HeldMoves::Move::Typed);
    api.setAsAct(at, called, to, Change::All, 1);
    api.undoHistory().endAct();
}
