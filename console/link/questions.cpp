#include "console/link/questions.h"

#include "console/link/corvanimemapi.h"
#include "console/link/protocol/messages.h"
#include "console/link/sync/agreement.h"

#include <algorithm>

namespace {

// Several, so that no answer is taken for that to another question, which got lost. None is next to another:
// a console may tell neighbours as well.
constexpr ParamAddress kNeverChange[]{{kBackupModelName, kModelName1, 0},
                                      {kBackupModelName, kModelName2, 0},
                                      {kBackupDIOSlot, kSlotCardID, 0},
                                      {kBackupDIOSlot, kSlotCardID, 2}};

bool neverChanges(const ParamAddress& value) { return std::ranges::count(kNeverChange, value) != 0; }

} // namespace

unsigned Questions::ask(std::span<const ParamAddress> values) {
    for (const ParamAddress& value : values) {
        const auto& [module, parameter, instance] = value;
        api.send(parameterRequest(api.midiCommunicationChannel(), module, parameter, instance));
        alsoAsked(value, By::Act);
    }
    return ask();
}

ParamAddress Questions::nextEnd() const {
    // While the line is silent all may get lost. One value is left for when that is over.
    const bool isSilent = api.agreement().comparer().isSilent();
    const auto isAskedFor = [this](const ParamAddress& each) {
        return std::pair(std::ranges::count(underWay, each, &Question::value), each == lastEnd.value);
    };
    return *std::ranges::min_element(std::span(kNeverChange).first(std::size(kNeverChange) - isSilent), {},
                                     isAskedFor);
}

unsigned Questions::ask(Outbox::Bytes question) {
    if (!question.empty()) api.send(question);
    const auto [module, parameter, instance] = nextEnd();
    alsoAsked({module, parameter, instance}, By::Act);
    api.send(parameterRequest(api.midiCommunicationChannel(), module, parameter, instance));
    api.agreement().comparer().asked();
    api.agreement().comparer().wake(); // so that somebody notices when it gets lost
    return asked;
}

void Questions::lookForConsole() {
    const bool isMissed = (api.MAPI_online() & Online::Connected) == Online::Wanted;
    if (!isMissed || Clock::now() < askedAt + api.times.handsRest) return;
    constexpr ParamAddress name = kNeverChange[0];
    const auto question =
        parameterRequest(api.midiCommunicationChannel(), name.module, name.parameter, name.instance);
    std::erase_if(underWay, [&](const Question& each) { return each.value == name; }); // all in vain
    alsoAsked(name, By::Act);
    api.MAPI_sendMIDI(question.data(), int(question.size()));
}

// Values that a transfer hears late may as well get into the memory.
void Questions::alsoAsked(const ParamAddress& value, By by) {
    const auto now = Clock::now();
    if (neverChanges(value)) {
        giveUpLate();
        askedAt = now;
        underWay.push_back({value, by, ++asked, api.agreement().newestTouch(), now});
    } else if (by != By::Transfer) {
        underWay.push_back({value, by, asked + 1, api.agreement().newestTouch(), now});
    }
}

Questions::Answer Questions::take(const ParamAddress& value, int theirs) {
    std::erase_if(underWay, [&](const Question& each) {
        const bool mayLag = each.by == By::Comparer && !neverChanges(each.value);
        return !mayLag && each.askedAt + api.times.parameter < Clock::now();
    });
    const auto found = std::ranges::find(underWay, value, &Question::value);
    if (found == underWay.end()) return {};
    const Question question = *found;
    if (neverChanges(value)) {
        const auto [lastValue, askedByThen] = std::exchange(lastEnd, {value, asked});
        const bool isSaidTwice =
            value == lastValue && question.number > over + 1 && question.number <= askedByThen;
        if (isSaidTwice) return {Answer::Aside};
        told.insert(value);
        const bool othersGotLost = std::any_of(
            underWay.begin(), found, [this](const Question& each) { return told.contains(each.value); });
        underWay.erase(underWay.begin(), found + 1); // the others get no answer any more
        const bool isLate = isOver(question.number);
        if (!isLate) over = question.number;
        const bool isNews = theirs != api.agreement().valueHere(value); // another model
        if (isNews && question.by != By::Act) return {Answer::None, question};
        if (isNews) api.agreement().learn(value, theirs);
        return {isLate ? Answer::Late : Answer::Ends, question, othersGotLost};
    }
    if (question.by == By::Comparer) {
        // While earlier questions are open, this is a move, or came along with another answer. The answer to
        // this one is still to come.
        if (!isOver(question.number - 1) && Clock::now() < due()) return {Answer::Aside};
        std::erase_if(underWay, [&](const Question& each) { // it asks one thing after the other
            return each.by == By::Comparer && each.askedAt <= question.askedAt;
        });
        return {Answer::None, question};
    }
    underWay.erase(found);
    if (!isOver(question.number)) return {Answer::Aside, question};
    // Should the answer have got lost, this is a move, and nothing that was done here is taken back by it.
    const bool isOvertaken = api.agreement().isOvertaken(value, question.newestTouch);
    return {isOvertaken ? Answer::Late : Answer::None, question};
}

Questions::Clock::time_point Questions::due() const {
    return over == asked ? Clock::time_point::max() : askedAt + api.times.question;
}

void Questions::forgetAll() {
    over = asked;
    told.clear();
}

void Questions::wereInVain() {
    forgetAll();
    underWay.clear();
}

void Questions::giveUpLate() {
    if (Clock::now() >= due()) over = asked;
}
