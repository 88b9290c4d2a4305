#include "console/link/questions.h"

#include "console/link/corvanimemapi.h"
#include "console/link/protocol/messages.h"
#include "console/link/sync/agreement.h"

namespace {
constexpr ParamAddress kNeverChanges{kBackupModelName, 0, 0};
}

unsigned Questions::ask(std::span<const ParamAddress> values) {
    for (const auto& [module, parameter, instance] : values)
        api.send(parameterRequest(api.midiCommunicationChannel(), module, parameter, instance));
    return ask();
}

unsigned Questions::ask(Outbox::Bytes question) {
    if (!question.empty()) api.send(question);
    alsoAsked(kNeverChanges);
    const auto [module, parameter, instance] = kNeverChanges;
    api.send(parameterRequest(api.midiCommunicationChannel(), module, parameter, instance));
    api.agreement().comparer().wake(); // so that somebody notices when it gets lost
    return asked;
}

void Questions::alsoAsked(const ParamAddress& value) {
    if (value != kNeverChanges) return;
    giveUpLate();
    askedAt = Clock::now();
    ++asked;
}

bool Questions::take(const ParamAddress& value, int theirs) {
    if (value != kNeverChanges || over == asked || theirs != api.agreement().valueHere(value)) return false;
    ++over;
    return true;
}

Questions::Clock::time_point Questions::due() const {
    return over == asked ? Clock::time_point::max() : askedAt + api.times.question;
}

void Questions::giveUpLate() {
    if (Clock::now() >= due()) over = asked;
}
