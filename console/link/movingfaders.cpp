#include "console/link/movingfaders.h"

#include "console/link/corvanimemapi.h"
#include "console/link/document.h"
#include "console/link/mixsettings.h"
#include "console/link/protocol/messages.h"
#include "console/link/settingname.h"
#include "console/link/sync/agreement.h"

#include <algorithm>

namespace {

using Clock = MovingFaders::Clock;

constexpr ParamAddress kNeverChanges{kBackupModelName, 0, 0};

Clock::time_point after(MovingFaders::Duration time) {
    return Clock::now() + std::chrono::duration_cast<Clock::duration>(time);
}

} // namespace

// ---- Recalls

std::span<const ParamAddress> MovingFaders::all() {
    static const std::vector<ParamAddress> faders = [] {
        std::vector<ParamAddress> all;
        for (const ChannelKind kind : {kInputs, kMixes, kMatrices, kStereoOuts, kDCAs})
            for (int i = 0; i < channelsOf(kind).count; ++i)
                all.push_back(paramAddress(modules::fader[kind], kFader, i));
        return all;
    }();
    return faders;
}

std::optional<MovingFaders::Duration> MovingFaders::fadeOf(const ParamAddress& fader) const {
    const auto kind = modules::fader.kindOf(fader.module);
    const auto value = [&](Module module, int parameter, int instance) {
        return api.agreement().valueHere(paramAddress(module, parameter, instance));
    };
    if (!kind || !value(kSceneFadeTimeEnable, kFadeLevelOn, 0)) return {};
    const Module its = modules::fadeTime[*kind];
    if (!value(its, kFadeLevelOn, fader.instance)) return {};
    return (value(its, kFadeStartOffset, fader.instance) + value(its, kFadeTime, fader.instance)) *
           api.times.fadeUnit;
}

MovingFaders::Duration MovingFaders::longestFade() const {
    Duration longest{0};
    for (const ParamAddress& fader : all()) longest = std::max(longest, fadeOf(fader).value_or(longest));
    return longest;
}

void MovingFaders::setOff() {
    takes = longestFade();
    if (takes == Duration(0)) return;
    caught.clear();
    turns.clear();
    recall = askForProof();
    until = after(takes + 5 * api.times.question); // the console may hear of it late
    unsureUntil = std::max(unsureUntil, until);
}

bool MovingFaders::haveArrived() {
    if (Clock::now() < arrival()) return false;
    until = {};
    return true;
}

bool MovingFaders::isMoving(const ParamAddress& fader) const {
    return areExpected() && fadeOf(fader) && !caught.contains(markOf(fader));
}

bool MovingFaders::areMoving() const {
    return areExpected() &&
           std::ranges::any_of(all(), [this](const ParamAddress& each) { return isMoving(each); });
}

void MovingFaders::stopAll() { until = {}; }

void MovingFaders::loseAll() {
    constexpr std::chrono::seconds longest{60};
    caught.clear();
    until = {};
    unsureUntil = after(longest);
}

void MovingFaders::mayMove(const ParamAddress& fader) {
    const auto its = fadeOf(fader);
    if (!its) return;
    if (!turns.contains(markOf(fader))) caught.erase(markOf(fader));
    mayMove(*its);
}

void MovingFaders::mayMove(Duration takes) {
    if (takes > Duration(0)) unsureUntil = std::max(unsureUntil, after(takes + api.times.question));
}

// ---- Hands

Marks::Mark MovingFaders::markOf(const ParamAddress& fader) const {
    const auto kind = fader.parameter == kFader ? modules::fader.kindOf(fader.module) : std::nullopt;
    return kind ? api.image().marks.at(Marks::ofChannels(*kind), fader.instance) : 0;
}

bool MovingFaders::isUnsure(const ParamAddress& fader) const {
    const Marks::Mark mark = Clock::now() < unsureUntil && api.fullyOnline() ? markOf(fader) : 0;
    return mark && !caught.contains(mark) && known != fader;
}

void MovingFaders::ask(const ParamAddress& at) {
    api.send(parameterRequest(api.midiCommunicationChannel(), at.module, at.parameter, at.instance));
}

bool MovingFaders::isProofAwaited() const {
    return asked != answered && Clock::now() < askedAt + api.times.question;
}

unsigned MovingFaders::askForProof() {
    if (!isProofAwaited()) answered = asked; // the last ones are lost
    ask(kNeverChanges);
    askedAt = Clock::now();
    return ++asked;
}

bool MovingFaders::holds(const ParamAddress& fader, int by, const void* run) {
    if (!isUnsure(fader)) return false;
    const Marks::Mark mark = markOf(fader);
    if (!turns.contains(mark) || !isProofAwaited()) {
        api.distributeNow(); // what the console is told of earlier acts goes ahead
        ask(fader);
        turns[mark] = {*modules::fader.kindOf(fader.module), askForProof()};
    }
    turns[mark].by += by;
    turns[mark].run = run;
    return true;
}

bool MovingFaders::isLate() const { return isProofAwaited() && Clock::now() > askedAt + api.times.handsRest; }

void MovingFaders::wasSet(const ParamAddress& fader) {
    const Marks::Mark mark = markOf(fader);
    if (!mark || Clock::now() >= unsureUntil || !api.fullyOnline() || !caught.insert(mark).second) return;
    api.distributeNow();
    turns[mark] = {*modules::fader.kindOf(fader.module), askForProof()};
}

bool MovingFaders::asksBefore(const ParamAddress& fader) {
    if (!isUnsure(fader)) return false;
    api.distributeNow();
    ask(fader);
    return true;
}

void MovingFaders::belongsTo(const UndoStep& step, const ParamAddress& fader) {
    if (const auto turn = turns.find(markOf(fader)); turn != turns.end()) turn->second.step = step.number;
}

bool MovingFaders::take(const ParamAddress& at, int value) {
    if (at == kNeverChanges && asked != answered && value == api.agreement().valueHere(at)) {
        ++answered;
        proven();
        return true;
    }
    const auto turn = turns.find(markOf(at));
    if (turn == turns.end() || !isProofAwaited()) return false;
    turn->second.told = value;
    return true;
}

void MovingFaders::proven() {
    if (recall && recall <= answered) {
        recall = 0;
        if (areExpected()) until = after(takes + api.times.handsRest);
    }
    for (auto each = turns.begin(); each != turns.end();) {
        const auto [mark, turn] = *each;
        if (turn.proof > answered) {
            ++each;
            continue;
        }
        turns.erase(each);
        const int place = api.image().marks.placeOf(Marks::ofChannels(turn.kind), mark);
        if (turn.told && (turn.by || turn.step) && place >= 0)
            goOn(paramAddress(modules::fader[turn.kind], kFader, place), turn);
        each = turns.upper_bound(mark);
    }
}

void MovingFaders::goOn(const ParamAddress& fader, const Turn& turn) {
    if (turn.step) {
        api.undoHistory().follow(api.image());
        if (UndoStep* const step = api.undoHistory().find(turn.step))
            for (UndoStep::Change& each : step->changes)
                if (each.at == fader) each.before = *turn.told;
        return;
    }
    // Those that are linked to it go along, as they will there.
    const auto overwritten = overwrittenBy(api.image(), [&] { api.agreement().learn(fader, *turn.told); });
    api.undoHistory().leaveToOthers(api.image(), overwritten);
    if (Clock::now() > askedAt + api.times.question) // nobody expects any more that it stops
        return api.document().tellLeftOut(
            QStringLiteral("%1 stays as it is: the console has told late how it stands")
                .arg(settingName(fader)));
    const auto [module, parameter, instance] = fader;
    const CElement& faders = api.image()[module];
    const int to = std::clamp(*turn.told + turn.by, faders.GetMinValue(parameter, instance),
                              faders.GetMaxValue(parameter, instance));
    known = fader;
    api.undoHistory().beginAct(turn.run, true);
    api.MAPI_setValue(short(module), short(parameter), short(instance), to, Change::All, 1);
    api.undoHistory().endAct();
    known.reset();
}
