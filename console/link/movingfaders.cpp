#include "console/link/movingfaders.h"

#include "console/link/corvanimemapi.h"
#include "console/link/heldturns.h"
#include "console/link/mixsettings.h"
#include "console/link/questions.h"
#include "console/link/records.h"
#include "console/link/sync/agreement.h"
#include "console/SourceFiles/libraries/library.h"
#include "memapi/channelkinds.h"

#include <algorithm>
#include <map>

namespace {

using Clock = MovingFaders::Clock;

constexpr auto never = Travels::never;
constexpr std::chrono::seconds longest{60}; // that any fader may take

Clock::time_point later(Clock::time_point time, MovingFaders::Duration by) {
    return time + std::chrono::duration_cast<Clock::duration>(by);
}

bool isFader(const ParamAddress& at) { return at.parameter == kFader && modules::fader.kindOf(at.module); }

} // namespace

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

std::span<const ParamAddress> MovingFaders::toldAhead() {
    static const std::vector<ParamAddress> values = [] {
        std::vector<ParamAddress> ahead{kFades};
        ahead.insert(ahead.end(), all().begin(), all().end());
        for (int dca = 0; dca < channelsOf(kDCAs).count; ++dca)
            for (const int time : {kFadeLevelOn, kFadeStartOffset, kFadeTime})
                ahead.push_back(paramAddress(kDCAFadeTime, time, dca));
        return ahead;
    }();
    return values;
}

// ---- How long they take

std::optional<MovingFaders::Duration> MovingFaders::fadeOf(const ParamAddress& fader) const {
    const auto kind = modules::fader.kindOf(fader.module);
    const auto value = [&](Module module, int parameter, int instance) {
        return api.agreement().valueHere(paramAddress(module, parameter, instance));
    };
    if (!kind || !api.agreement().valueHere(kFades)) return {};
    const Module its = modules::fadeTime[*kind];
    if (!value(its, kFadeLevelOn, fader.instance)) return {};
    return (value(its, kFadeStartOffset, fader.instance) + value(its, kFadeTime, fader.instance)) *
           api.times.fadeUnit;
}

bool MovingFaders::fadesIn(const CLibraryBase& scenes, std::span<const std::byte> scene,
                           const ParamAddress& fader) {
    const auto kind = modules::fader.kindOf(fader.module);
    const auto isOn = [&](const ParamAddress& fade) {
        return scenes.GetRecordField(fade, scene).value_or(0) != 0;
    };
    return kind && isOn(kFades) && isOn(paramAddress(modules::fadeTime[*kind], kFadeLevelOn, fader.instance));
}

MovingFaders::Duration MovingFaders::longestFade() const {
    Duration longest{0};
    for (const ParamAddress& fader : all()) longest = std::max(longest, fadeOf(fader).value_or(longest));
    return longest;
}

Travels::Faders MovingFaders::fading() const {
    Travels::Faders some;
    for (const ParamAddress& each : all())
        if (fadeOf(each)) some.insert(each);
    return some;
}

// ---- Recalls

// Chooses a few values that were others in each of the earlier mixes. Faders may rest before they set off, so
// other settings tell more.
std::vector<MovingFaders::Sign> MovingFaders::signsOf(std::span<const std::vector<std::byte>> earlier) const {
    constexpr std::size_t most = 3;
    const auto now = MemoryRecords(api.image()).read(kMix.first, kMix.second);
    std::map<ParamAddress, std::vector<int>> before;
    for (const auto& mix : earlier)
        for (const ValueDifference& each : differencesOf(kMix, mix, now))
            if (isSetting(each.address)) before[each.address].push_back(each.ours);
    std::vector<Sign> settings, faders;
    for (auto& [at, values] : before)
        if (values.size() == earlier.size())
            (isFader(at) ? faders : settings)
                .push_back({at, std::move(values), api.agreement().valueHere(at)});
    const auto& best = settings.empty() ? faders : settings;
    const std::size_t count = std::min(most, best.size());
    std::vector<Sign> signs;
    for (std::size_t i = 0; i < count; ++i)
        signs.push_back(best[i * (best.size() - 1) / std::max<std::size_t>(1, count - 1)]);
    return signs;
}

void MovingFaders::recalled(bool isByThisUser) {
    if (!api.fullyOnline()) return;
    api.heldTurns().forgetAnswers();
    using enum Recall::DoneBy;
    Recall next;
    const auto last = std::exchange(begun, Clock::now());
    if (recall) {
        next = {.by = recall->by == Signs ? Signs : Time,
                .earlier = std::move(recall->earlier),
                .isAnother = recall->isAnother};
        travels.delay(begun - last); // its fades haven't begun yet either, as far as anybody here knows
    }
    const auto now = MemoryRecords(api.image()).read(kMix.first, kMix.second);
    std::vector<std::byte> before(now.size());
    if (api.image().library(kSceneLibrary)->GetUndoData(CLibraryBase::OfRecall, before) == Mem::Done) {
        sendOff(differencesOf(kMix, before, now));
        if (!signsOf({&before, 1}).empty()) next.earlier.push_back(std::move(before));
    }
    if (next.by == Signs) next.signs = signsOf(next.earlier);
    // It changes nothing, unless the console had another mix.
    if (!recall && next.earlier.empty()) next.by = News;
    begin(std::move(next));
    if (isByThisUser) behindRecall = recall->question;
}

void MovingFaders::sendOff(std::span<const ValueDifference> differences) {
    Travels::Faders changed, some;
    Duration takes{0};
    for (const ValueDifference& each : differences) {
        if (!isFader(each.address)) continue;
        changed.insert(each.address);
        const auto fade = fadeOf(each.address);
        if (!fade) continue;
        some.insert(each.address);
        takes = std::max(takes, *fade);
    }
    travels.replace(changed, some, later(begun, takes + api.times.handsRest), !recall);
}

void MovingFaders::recalledElsewhere() {
    if (!api.fullyOnline()) return;
    api.heldTurns().doubtRecalled();
    // The other mix may come from the last recall, which has come out otherwise at the console.
    const bool isAlone = !recall || (recall->by != Recall::DoneBy::Time && recall->earlier.size() < 2);
    begun = Clock::now();
    begin({.by = isAlone ? Recall::DoneBy::News : Recall::DoneBy::Time, .isAnother = true});
    travels = {};
    travels.maySetOff({all().begin(), all().end()}, later(begun, longest), begun);
}

void MovingFaders::recalledThere(int soundedBefore, bool isByThisUser) {
    if (!recall) return;
    const int scene = api.agreement().valueHere(kSounding);
    const bool tells = soundedBefore != scene && recall->by == Recall::DoneBy::News;
    if (!tells && !isByThisUser) return;
    recall->by = tells ? Recall::DoneBy::Number : Recall::DoneBy::Time;
    if (tells) recall->signs = {{kSounding, {soundedBefore}, scene}};
    ask();
    if (isByThisUser) behindRecall = recall->question;
}

bool MovingFaders::isUnheard() const { return !api.questions().isOver(behindRecall); }

void MovingFaders::begin(Recall next) {
    recall = std::move(next);
    sceneIsSure = true;
    ask();
}

void MovingFaders::ask() {
    std::vector<ParamAddress> values;
    for (const Sign& each : recall->signs) values.push_back(each.at);
    recall->question = api.questions().ask(values);
    recall->next = recall->signs.empty() ? never : Clock::now() + api.times.recallLook;
}

void MovingFaders::mixIsNews() {
    if (recall && recall->by == Recall::DoneBy::News) recall->isDone = true;
}

// Also when nobody here has heard of a recall, they may be on their way: a second look tells.
void MovingFaders::timesCame() {
    const Travels::Faders some = fading();
    const auto now = Clock::now(), over = later(begun, longestFade());
    // How late the console is at a recall will be known when it has done that.
    travels.timesCame(some,
                      some.empty() ? now : later(recall ? over : std::max(over, now), api.times.handsRest));
    for (const ParamAddress& each : some) api.heldTurns().doubt(each);
}

std::optional<Clock::time_point> MovingFaders::afterUnheardRecall() {
    const Travels::Faders some = fading();
    if (some.empty()) return {};
    const auto now = Clock::now(), over = later(now, longestFade() + api.times.handsRest);
    travels.maySetOff(some, over, now);
    return over;
}

// ---- Faders

bool MovingFaders::isMoving(const ParamAddress& fader) const {
    return travels.isElsewhere(fader) && !api.heldTurns().hasLearned(fader);
}

bool MovingFaders::travel() const {
    return std::ranges::any_of(all(), [this](const ParamAddress& each) { return isMoving(each); });
}

bool MovingFaders::areAtRest() const { return !isRecalling() && sceneIsSure && !travel(); }

bool MovingFaders::provesNothing(const ParamAddress& asked) const {
    const auto isAboutScene = [&] {
        return tellsWhatSounds(asked) || partWith(asked) == partWith(kSounding);
    };
    return isMoving(asked) || (!sceneIsSure && isAboutScene());
}

Clock::time_point MovingFaders::comparedBy() const {
    return travel() ? travels.arrival() : Clock::time_point();
}

bool MovingFaders::mayMove(const ParamAddress& fader) const { return travels.mayMove(fader, Clock::now()); }

void MovingFaders::learned(const ParamAddress& setting) {
    if (setting == kFades && !api.agreement().valueHere(kFades) && !recall) travels.nothingFades();
}

void MovingFaders::wasElsewhere(const ParamAddress& fader) {
    const auto takes = isFader(fader) ? fadeOf(fader) : std::nullopt;
    if (!takes) return;
    api.heldTurns().doubt(fader);
    const auto now = Clock::now();
    travels.found(fader, later(now, *takes + api.times.question),
                  recall ? never : later(now, api.times.handsRest));
}

// ---- The console's answers

bool MovingFaders::intercept(const ParamAddress& at, int value) {
    if (!recall || api.questions().isOver(recall->question)) return false;
    const auto its = std::ranges::find(recall->signs, at, &Sign::at);
    if (its == recall->signs.end()) return false;
    const bool isOld = std::ranges::count(its->before, value);
    its->hasChanged = fades(at) ? !isOld : value == its->after;
    recall->isAnother |= isOld && !fades(at);
    // A single one may be a move of the console's user.
    recall->isDone |=
        2 * std::ranges::count(recall->signs, true, &Sign::hasChanged) > std::ssize(recall->signs);
    return isOld || isFader(at) || at == kSounding || value == its->after;
}

bool MovingFaders::goOn() {
    const auto now = Clock::now();
    const bool isAnswered = recall && api.questions().isOver(recall->question);
    if (isAnswered && !recall->heard) recall->heard = now;
    const bool isDone = recall && (recall->isDone || now >= mustBeDone());
    if (isDone) {
        const bool isProven = recall->isDone;
        // A change of a single fader may be a move of the console's user.
        sceneIsSure = !recall->isDone || recall->signs.size() != 1 || !fades(recall->signs.front().at);
        const auto last = std::exchange(begun, sceneIsSure ? now : now + api.times.recall);
        travels.delay(begun - last);
        recall.reset();
        // The console may have told which scene sounds before the recall was done.
        if (sceneIsSure) api.agreement().mayDiffer(kSounding, Agreement::Hand::Nobody);
        if (!isProven) api.agreement().mayDiffer(kMix);
    } else if (isAnswered && now >= recall->next) {
        ask();
    }
    if (!recall && !sceneIsSure && now >= begun) {
        sceneIsSure = true;
        api.agreement().mayDiffer(kSounding, Agreement::Hand::Nobody);
        api.agreement().mayDiffer(kMix);
        api.agreement().editFlagsMayDiffer(kSounding); // a move raises them, and the recall ends that
    }
    if (!recall && now >= travels.arrival()) {
        std::vector<ParamAddress> unknown;
        std::ranges::copy_if(all(), std::back_inserter(unknown), [this](const ParamAddress& each) {
            return fades(each) || (api.agreement().isInDoubt() && !api.heldTurns().hasLearned(each));
        });
        travels.haveArrived(now);
        api.agreement().mayBeStranger() ? api.agreement().compareMix() : api.agreement().compare(unknown);
    }
    return isDone;
}

Clock::time_point MovingFaders::mustBeDone() const {
    return recall->heard ? *recall->heard + api.times.recall : never;
}

Clock::time_point MovingFaders::due() const {
    if (!recall) return sceneIsSure ? travels.arrival() : std::min(travels.arrival(), begun);
    const bool isAnswered = api.questions().isOver(recall->question);
    return isAnswered ? std::min(recall->next, mustBeDone()) : Clock::now() + api.times.recallLook;
}
