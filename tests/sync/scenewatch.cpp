#include "tests/sync/scenewatch.h"

#include <algorithm>

namespace {

constexpr ParamAddress kMark{SceneWatch::markedAt.element, SceneWatch::markedAt.parameter,
                             SceneWatch::markedAt.channel};

QByteArray lettersOf(int mark) { return QByteArray::fromHex(QByteArray::number(mark, 16)); }

// A scene that a new session makes of a store at the console has no mark: it's nobody's.
int markOrNone(int letters) { return lettersOf(letters).toInt() ? letters : 0; }

} // namespace

SceneWatch::SceneWatch(Desk& desk)
    : desk(desk) {
    // The mark travels ahead of the store. It stays the same scene when that is lost or crossed.
    desk.console.meanwhile([this] {
        this->desk.store.sceneStored = [this](int number) {
            lastStoredThere = number;
            if (const int mark = lastGiven[std::size_t(number)])
                this->desk.store.memory().library(0)->SetEntryField(number, kMark, mark);
        };
    });
}

SceneWatch::~SceneWatch() {
    desk.console.meanwhile([this] { desk.store.sceneStored = {}; });
}

int SceneWatch::newMark(int number) {
    ++marksGiven;
    return lastGiven[std::size_t(number)] = lastMark();
}

// Four digits.
int SceneWatch::lastMark() const { return QByteArray::number(1000 + marksGiven).toHex().toInt(nullptr, 16); }

SceneWatch::Marks SceneWatch::marks(Side side) {
    Marks all{};
    const auto read = [&](CMixerMemory& memory) {
        const CLibraryBase& scenes = *memory.library(0);
        for (int number = 1; number < kNumbers; ++number)
            if (scenes.IsEntryUsed(number))
                all[std::size_t(number)] = markOrNone(*scenes.GetEntryField(number, kMark));
    };
    if (side == There) {
        desk.console.meanwhile([&] { read(desk.store.memory()); });
    } else {
        const MemLocker lock(*desk.api);
        read(desk.api->image());
    }
    return all;
}

void SceneWatch::look() {
    const Marks now[] = {marks(Here), marks(There)};
    for (const Side side : {Here, There})
        for (int number = 1; number < kNumbers; ++number) {
            auto& own = sides[side];
            const int mark = now[side][std::size_t(number)];
            if (!mark) continue;
            // The editor only guesses at a scene that was stored at the console.
            if (side == There || mark == now[There][std::size_t(number)] || own.held.contains(mark))
                own.held[mark] = number;
            if (own.replaced || own.claimed.contains(number)) own.released.insert(mark);
        }
}

void SceneWatch::actedOn(Side side, int number, int mark) {
    if (!desk.api->fullyOnline()) return; // after a break the editor knows that it doesn't know
    sides[side].unheard[number] = mark;
    const auto& other = sides[side == Here ? There : Here].unheard;
    if (!other.contains(number)) return;
    giveUp(mark);
    giveUp(other.at(number));
    for (auto& each : sides) each.claimed.insert(number);
}

void SceneWatch::replaceHere(int number, bool warned, const std::function<bool()>& act) {
    const MemLocker lock(*desk.api);
    look();
    const Marks before = marks(Here), there = marks(There);
    if (!act()) return;
    const Marks after = marks(Here);
    // An undo names no scene. Until all is heard, the console's last store may be another one.
    if (!number && desk.api->fullyOnline()) {
        undoUnderWay = true;
        const int last = lastStoredThere;
        if (!sides[Here].unheard.empty() || sides[There].unheard.contains(last)) {
            sides[There].claimed.insert(last);
            giveUp(there[std::size_t(last)]); // the editor follows, if it was its own store
        }
    }
    for (int each = 1; each < kNumbers; ++each) {
        const auto at = std::size_t(each);
        if (each != number && before[at] == after[at]) continue;
        if (after[at]) sides[Here].held[after[at]] = each;
        sides[Here].released.insert(before[at]);
        if (!(desk.api->MAPI_online() & Online::Wanted)) continue;
        sides[There].released.insert(before[at]);
        actedOn(Here, each, after[at]);
        if (warned) sides[There].claimed.insert(each);
        if (sides[There].claimed.contains(each)) sides[There].released.insert(there[at]);
    }
    look();
}

void SceneWatch::reorderHere(std::span<const int> numbers, std::span<const int> warnedOf, const Act& act) {
    sides[There].claimed.insert(warnedOf.begin(), warnedOf.end());
    for (const int number : numbers)
        if (sides[There].unheard.contains(number)) sides[There].claimed.insert(number);
    eitherWillDo = true;
    look();
    act();
}

void SceneWatch::actThere(int aim, bool shifts, const Act& act) {
    const MemLocker lock(*desk.api); // the editor hears of it afterwards
    look();
    const Marks before = marks(There), here = marks(Here);
    act();
    const Marks after = marks(There);
    bool behind = false;
    for (int number = 1; number < kNumbers; ++number) {
        const auto at = std::size_t(number);
        const bool hit = number == aim || before[at] != after[at];
        behind |= hit && shifts;
        if (hidden && (hit || behind)) sides[Here].released.insert(here[at]); // taken for the same one
        if (!hit) continue;
        if (!aim) undoneThere.insert(number);
        sides[Here].released.insert(before[at]); // also one that has only moved
        if (std::ranges::count(after, before[at]) < std::ranges::count(before, before[at]))
            sides[There].released.insert(before[at]);
        actedOn(There, number, after[at]);
        if (undoUnderWay && number == lastStoredThere) sides[There].released.insert(after[at]);
        if (sides[Here].claimed.contains(number)) sides[Here].released.insert(here[at]);
    }
    look();
}

void SceneWatch::replaceAll(Side side, const Act& act) {
    const bool already = std::exchange(sides[side].replaced, true);
    look();
    if (side == There) {
        // A scene that was stored a moment ago, beside a recall or from a mix that the editor has yet to
        // fetch, can't be told from what comes instead.
        const Marks there = marks(There);
        for (int number = 1; number < kNumbers; ++number)
            if (desk.api->agreement().handOn(RecordNumber{kSceneLibrary, number}) != Agreement::Hand::Nobody)
                giveUp(there[std::size_t(number)]);
    }
    act();
    sides[side].replaced = already;
    const Marks now = marks(side);
    for (int number = 1; number < kNumbers; ++number)
        if (const int mark = now[std::size_t(number)]) sides[side].held[mark] = number;
}

void SceneWatch::hide() {
    hidden = true;
    // Scenes and acts under way there can't know of the change, and may replace it.
    const bool scenesAreSent = eitherWillDo || sides[There].replaced;
    for (const auto& [mark, number] : sides[There].held)
        if (scenesAreSent || sides[Here].unheard.contains(number)) sides[There].released.insert(mark);
    const Marks there = marks(There);
    for (int number = 1; number < kNumbers; ++number)
        if (const int mark = there[std::size_t(number)]) sides[There].unheard[number] = mark;
}

bool SceneWatch::differs(int number) {
    const int here = marks(Here)[std::size_t(number)], there = marks(There)[std::size_t(number)];
    return !hidden && here && there && here != there &&
           std::ranges::none_of(sides, [&](const auto& each) { return each.unheard.contains(number); });
}

void SceneWatch::giveUp(int mark) {
    for (auto& each : sides) each.released.insert(mark);
}

void SceneWatch::allIsHeard() {
    look();
    hidden = undoUnderWay = false;
    if (desk.api->agreement().comparer().goOnToRest()) undoneThere.clear();
    for (auto& each : sides) each.claimed.clear();
    sides[Here].unheard.clear();
    std::erase_if(sides[There].unheard, [&](const auto& act) { return !undoneThere.contains(act.first); });
}

QStringList SceneWatch::verdict() {
    look();
    const Marks now[] = {marks(Here), marks(There)};
    QStringList gone;
    for (const Side side : {Here, There}) {
        auto& own = sides[side];
        for (const auto& [mark, number] : own.held) {
            const auto isIn = [mark](const Marks& all) { return std::ranges::count(all, mark) > 0; };
            if (isIn(now[side]) || own.released.contains(mark)) continue;
            if (eitherWillDo && std::ranges::any_of(now, isIn)) continue;
            gone += QStringLiteral("Scene %1, marked %2, has disappeared from the %3")
                        .arg(number)
                        .arg(lettersOf(mark), side == Here ? "editor" : "console");
        }
        std::erase_if(own.held, [&](const auto& each) { return !std::ranges::count(now[side], each.first); });
    }
    return gone;
}

void SceneWatch::bothHoldTheSame() {
    for (auto& each : sides) each.released.clear();
    eitherWillDo = false;
}

QString SceneWatch::text() {
    QString all;
    for (const Side side : {Here, There}) {
        const Marks now = marks(side);
        all += side == Here ? "here" : ", there";
        for (int number = 1; number < kNumbers; ++number)
            if (const int mark = now[std::size_t(number)])
                all += QStringLiteral(" %1:%2").arg(number).arg(lettersOf(mark));
    }
    return all;
}
