#include "console/link/questions.h"

#include "console/link/corvanimemapi.h"
#include "console/link/protocol/messages.h"
#include "console/link/sync/agreement.h"

#include <algorithm>

namespace {

// Several, so that no answer is taken for that to another question, which got lost.
constexpr ParamAddress kNeverChange[]{{kBackupModelName, kModelName1, 0},
                                      {kBackupModelName, kModelName2, 0},
                                      {kBackupDIOSlot, kSlotCardID, 0},
                                      {kBackupDIOSlot, kSlotCardID, 1},
                                      {kBackupDIOSlot, kSlotCardID, 2}};

bool neverChanges(const ParamAddress& value) { return std::ranges::count(kNeverChange, value) != 0; }

} // namespace

unsigned Questions::ask(std::span<const ParamAddress> values) {
    for (const ParamAddress& value : values) {
        const auto& [module, parameter, instance] = value;
        api.send(parameterRequest(api.midiCommunicationChannel(), module, parameter, instance));
        underWay.push_back({value, asked + 1, api.agreement().touches(), Clock::now()});
    }
    return ask();
}

unsigned Questions::ask(Outbox::Bytes question) {
    if (!question.empty()) api.send(question);
    // While the line is silent all may get lost. One value is left for when that is over.
    const bool isSilent = api.agreement().comparer().isSilent();
    const auto isAskedFor = [this](const ParamAddress& each) {
        return std::ranges::count(underWay, each, &Question::value);
    };
    const auto [module, parameter, instance] = *std::ranges::min_element(
        std::span(kNeverChange).first(std::size(kNeverChange) - isSilent), {}, isAskedFor);
    alsoAsked({module, parameter, instance});
    api.send(parameterRequest(api.midiCommunicationChannel(), module, parameter, instance));
    api.agreement().comparer().asked();
    api.agreement().comparer().wake(); // so that somebody notices when it gets lost
    return asked;
}

void Questions::alsoAsked(const ParamAddress& value) {
    if (!neverChanges(value)) return;
    giveUpLate();
    askedAt = Clock::now();
    underWay.push_back({value, ++asked, api.agreement().touches(), askedAt});
}

// In their order: what was asked before something that never changes gets no answer any more. All else may be
// a move of the console's, and proves nothing.
Questions::Answer Questions::take(const ParamAddress& value, int theirs) {
    std::erase_if(underWay,
                  [&](const Question& each) { return each.askedAt + api.times.parameter < Clock::now(); });
    const auto found = std::ranges::find(underWay, value, &Question::value);
    if (found == underWay.end()) return Answer::None;
    const Question question = *found;
    const bool isLate = isOver(question.number);
    const bool ends = neverChanges(value);
    underWay.erase(ends ? underWay.begin() : found, found + 1);
    if (ends) {
        if (!isLate) over = question.number;
        if (theirs != api.agreement().valueHere(value)) return Answer::None; // another model is news
        return isLate ? Answer::ToOne : Answer::Ends;
    }
    // Should the answer have got lost, this is a move, and nothing that was done here is taken back by it.
    const bool isHarmless = !question.ofBefore && !api.agreement().isOvertaken(value, question.touches);
    return isLate && isHarmless ? Answer::None : Answer::ToOne;
}

Questions::Clock::time_point Questions::due() const {
    return over == asked ? Clock::time_point::max() : askedAt + api.times.question;
}

void Questions::forgetAll() {
    over = asked;
    for (Question& each : underWay) each.ofBefore = true;
}

void Questions::giveUpLate() {
    if (Clock::now() >= due()) over = asked;
}
