#include "console/link/recalledvalues.h"

#include "console/link/corvanimemapi.h"
#include "console/link/mixsettings.h"
#include "console/link/protocol/answers.h"
#include "console/link/protocol/messages.h"
#include "console/link/questions.h"
#include "console/link/records.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/recordtransfer.h"
#include "console/SourceFiles/recordlayout.h"
#include "memapi/channelkinds.h"

#include <algorithm>

namespace {

// A processor of that type begins with settings of its own.
std::optional<RecordNumber> recordOfType(const ParamAddress& at) {
    const auto [module, parameter, instance] = at;
    const auto record = [](int library, int channel, int variant) -> std::optional<RecordNumber> {
        const auto live = recallDestination(library, channel, variant);
        const auto number = live ? numberOf(library, *live) : std::nullopt;
        return number ? std::optional(RecordNumber(library, *number)) : std::nullopt;
    };
    if (module == kEffect && parameter == kEffectType) return record(kEffectLibrary, instance, 0);
    if (module == kInputDynamics1 && parameter == kDynaType) return record(kDynamicsLibrary, instance, 0);
    const auto kind = modules::dynamics.kindOf(module);
    if (!kind || parameter != kDynaType) return {};
    return record(kDynamicsLibrary, channelsOf(*kind).firstSelection + instance, 1);
}

} // namespace

void RecalledValues::ask(const RecordNumber& live, UndoStep& by) {
    if (!isShared(live)) return;
    // Also what has stayed the same here: the console may have changed it.
    const MemoryRecords records(api.image());
    for (const ParamValue& each : valuesIn(live, records.read(live.first, live.second)))
        if (isSetting(each.at)) by.addUnchanged(api.image(), each.at);
    if (!api.fullyOnline()) return;
    ++by.awaited;
    api.distributeNow(); // what the console is told of this act goes ahead
    send({live, by.number, api.agreement().newestTouch(), api.blocks().ticket()});
}

void RecalledValues::askForTypes(std::span<const ParamValue> overwritten, UndoStep& by) {
    for (const auto& [at, old] : overwritten)
        if (const auto live = recordOfType(at); live && rawValue(api.image(), at) != old) ask(*live, by);
}

void RecalledValues::send(Question question) {
    question.number = api.questions().ask(bulkRequest(
        api.midiCommunicationChannel(), rowOf(question.live).dataType, numberOnCable(question.live)));
    ++question.tries;
    questions.push_back(question);
}

// The record of a channel or rack fits into one packet.
bool RecalledValues::take(std::span<const std::uint8_t> body) {
    const auto isBehind = [&](const Question& each) { return each.ticket == api.blocks().ticket(); };
    if (std::ranges::any_of(questions, isBehind) && api.blocks().take(body)) return true;
    for (auto each = questions.begin(); each != questions.end(); ++each) {
        BulkReceiver answer(rowOf(each->live).dataType, numberOnCable(each->live));
        if (answer.add(body) != S_OK) continue;
        const Question question = *each;
        questions.erase(each);
        judge(question, std::as_bytes(std::span(answer.data())));
        return true;
    }
    return false;
}

void RecalledValues::giveUp(const Question& question) {
    if (UndoStep* const step = api.undoHistory().find(question.step)) --step->awaited;
}

void RecalledValues::forgetAll() {
    for (const Question& each : questions) giveUp(each);
    questions.clear();
}

bool RecalledValues::isAwaited(const ParamAddress& at) const {
    return std::ranges::any_of(questions, [&](const Question& each) {
        const UndoStep* const recall = api.undoHistory().find(each.step);
        return recall && recall->find(at);
    });
}

bool RecalledValues::mayBeAnother(const ParamAddress& at) const {
    return std::ranges::any_of(questions, [&](const Question& each) {
        const UndoStep* const act = api.undoHistory().find(each.step);
        if (!act || !act->find(at)) return false;
        const auto entry = act->recall ? std::optional(RecordNumber(act->recall->library, act->recall->entry))
                                       : std::nullopt;
        return !entry || !isShared(*entry) || !api.agreement().isCommon(*entry);
    });
}

bool RecalledValues::isAwaited(const UndoStep& step) const {
    return step.awaited || std::ranges::any_of(step.changes, [this](const UndoStep::Change& each) {
               return isAwaited(each.at);
           });
}

void RecalledValues::goOn() {
    constexpr int mostTries = 3; // after that it is compared like everything else
    const auto isLost = [&](const Question& each) { return api.questions().isOver(each.number); };
    std::vector<Question> again;
    std::ranges::copy_if(questions, std::back_inserter(again), isLost);
    std::erase_if(questions, isLost);
    for (Question& each : again) {
        each.newestTouch = api.agreement().newestTouch();
        each.tries < mostTries ? send(each) : giveUp(each);
    }
}

void RecalledValues::judge(const Question& question, std::span<const std::byte> theirs) {
    const auto [kind, number] = question.live;
    const auto ours = MemoryRecords(api.image()).read(kind, number);
    if (theirs.size() != ours.size() || !hasValidChecksum(theirs)) return giveUp(question);
    auto differences = differencesOf(question.live, ours, theirs);
    api.undoHistory().follow(api.image());
    UndoStep* const step = api.undoHistory().find(question.step);
    if (step) {
        const auto last = api.undoHistory().correct(*step, valuesIn(question.live, theirs));
        std::erase_if(differences, [&](const auto& each) { return !std::ranges::count(last, each.address); });
    }
    auto overwritten = overwrittenBy(api.image(), [&] {
        api.agreement().judge().recallAnswered(question.live, std::move(differences), question.newestTouch);
    });
    if (!step) return;
    const bool hadChanged = step->hasChanged();
    std::erase_if(overwritten, [](const ParamValue& old) { return !isSetting(old.at); });
    step->add(api.image(), overwritten);
    --step->awaited;
    if (hadChanged) tellIfLost(*step, question.live, theirs);
    api.undoHistory().joinRecalls();
    api.showNewestStep();
}

void RecalledValues::tellIfLost(const UndoStep& step, const RecordNumber& live,
                                std::span<const std::byte> theirs) {
    if (!step.recall) {
        if (!step.hasChanged()) api.agreement().changeNotice().lost("of " + nameOf(step.changes.front().at));
        return;
    }
    const RecordNumber entry{step.recall->library, step.recall->entry};
    std::vector<std::byte>& known = recalled[entry];
    const bool isKnown = known.size() == theirs.size() && differencesOf(live, known, theirs).empty();
    if (step.hasChanged() || isKnown)
        known.assign(theirs.begin(), theirs.end());
    else // it got lost, or the console had just this preset there
        api.agreement().changeNotice().recalledNothing(entry);
}
