// Two users work on a set list at random, and after each step both memories are held against a plain list.
// TALVO_EVENINGS=500 plays so many evenings instead of a few, TALVO_FIRST_EVENING=17 begins with that one.
#include "tests/setlist/fixture.h"

#include "console/link/sync/librarylink.h"

#include <QtEndian>

#include <numeric>
#include <random>
#include <set>

namespace {

constexpr int kPlaces = 7; // that are in use, from 1 on
constexpr int kSteps = 60; // of an evening

enum Column { Comment = 3, Focus = 4, Fade = 6 };
constexpr int kFocusInputs = 16;
constexpr struct { int part, bit; } focusKeys[] = {{1, 8}, {5, kFocusInputs}};

struct Scene {
    int mark = 0; // the level of a fader, another one for each store
    QString title, comment;
    int focus = 0;
    bool fade = false, guarded = false;

    bool operator==(const Scene&) const = default;
    void takeRowOf(const Scene& other) {
        const int own = mark;
        *this = other;
        mark = own;
        guarded = false;
    }
};

struct PlainList {
    std::array<std::optional<Scene>, kPlaces + 1> scenes;
    int current = 0;
    Scene live; // what a store at the console would take

    // A new store of the current scene keeps what its row shows. Whether it fades is up to the mix, unless
    // the row's own mark is clicked.
    enum Act { Edit, Replace };
    void rowChanged(int number, const std::optional<Scene>& before, Act act) {
        if (number != current || !scenes[number]) return;
        const auto follow = [&](auto item) {
            if (!before || (*before).*item != (*scenes[number]).*item) live.*item = (*scenes[number]).*item;
        };
        follow(&Scene::title);
        follow(&Scene::comment);
        follow(&Scene::focus);
        if (act == Edit) follow(&Scene::fade);
    }
    // As it was before the act, unless somebody has changed it since. Returns how it was now.
    std::optional<Scene> rowTakenBack(int number, const std::optional<Scene>& left,
                                      const std::optional<Scene>& liveBefore, Act act) {
        if (number != current) return {};
        const Scene now = live;
        if (!left || !scenes[number]) return now;
        const auto giveBack = [&](auto item) {
            if ((*left).*item != (*scenes[number]).*item && live.*item == (*left).*item)
                live.*item = liveBefore.value_or(*scenes[number]).*item;
        };
        giveBack(&Scene::title);
        giveBack(&Scene::comment);
        giveBack(&Scene::focus);
        if (act == Edit) giveBack(&Scene::fade);
        return now;
    }
    void recall(int number) {
        const Scene& scene = *scenes[current = number];
        live.takeRowOf(scene);
        if (!scene.focus || scene.focus & kFocusInputs) live.mark = scene.mark;
    }
    std::set<int> marks() const {
        std::set<int> all;
        for (const auto& scene : scenes)
            if (scene) all.insert(scene->mark);
        return all;
    }
    std::string text() const {
        const auto line = [](const Scene& s) {
            return QString("mark %1 '%2' '%3' focus %4 fade %5 protect %6\n")
                .arg(s.mark)
                .arg(s.title, s.comment)
                .arg(s.focus)
                .arg(s.fade)
                .arg(s.guarded);
        };
        QString all = QString("current %1: ").arg(current) + line(live);
        for (int n = 1; n <= kPlaces; ++n)
            if (scenes[n]) all += QString("%1: ").arg(n) + line(*scenes[n]);
        return all.toStdString();
    }
};

PlainList listIn(CMixerMemory& memory) {
    const auto sceneOf = [](const std::function<int(int module, int parameter)>& value) {
        const auto text = [&](int module, int first, int last) {
            QByteArray bytes;
            for (int word = first; word <= last; ++word)
                for (int shift = 24; shift >= 0; shift -= 8) bytes += char(value(module, word) >> shift);
            return QString(bytes.constData()).trimmed();
        };
        return Scene{value(kInputFader, kFader), text(kBackupLibraryTitle, kTitle1, kTitle4),
                     text(kSceneComment, kComment1, kComment8),
                     value(kSceneFocusRecallMaster, kFocusRecallMode),
                     value(kSceneFadeTimeEnable, kFadeLevelOn) != 0};
    };
    const CLibraryBase& library = *memory.library(kSceneLibrary);
    PlainList list;
    list.current = memory[kBackupLibrary].GetRawValue(kSceneLibrary, kLibLast);
    list.live = sceneOf([&](int module, int parameter) { return memory[module].GetRawValue(0, parameter); });
    for (int n = 1; n <= kPlaces; ++n) {
        if (!library.IsEntryUsed(n)) continue;
        list.scenes[n] = sceneOf([&](int module, int parameter) {
            return library.GetEntryField(n, paramAddress(module, parameter, 0)).value();
        });
        list.scenes[n]->guarded = library.IsProtected(n);
    }
    return list;
}

class Evening : SetList {
public:
    Evening(unsigned seed, bool online)
        : chance(seed)
        , online(online) {
        if (online) meetConsole();
        plain = here();
    }

    void play() {
        using Act = void (Evening::*)(int);
        constexpr std::pair<Act, int> often[] = {
            {&Evening::store, 3},          {&Evening::recall, 2},
            {&Evening::editRow, 3},        {&Evening::protect, 1},
            {&Evening::clear, 2},          {&Evening::copy, 1},
            {&Evening::reorder, 3},        {&Evening::undo, 5},
            {&Evening::guestReorders, 1},  {&Evening::consoleStores, 2},
            {&Evening::consoleRecalls, 1}, {&Evening::consoleTitles, 2},
            {&Evening::consoleClears, 1},  {&Evening::consoleTakesBack, 2},
            {&Evening::consoleCuts, 1},    {&Evening::silence, 1},
        };
        std::vector<Act> acts;
        for (const auto& [act, times] : often) acts.insert(acts.end(), std::size_t(times), act);
        while (story.size() < kSteps && !testing::Test::HasFailure()) {
            const qsizetype told = story.size();
            (this->*acts[below(std::size(acts))])(1 + below(kPlaces));
            if (story.size() == told) continue; // nobody can do that there
            if (waiting && below(2)) send();
            check();
        }
        if (testing::Test::HasFailure()) ADD_FAILURE() << "after\n" << story.join('\n').toStdString();
    }

private:
    int below(int end) { return int(chance() % unsigned(end)); }
    void tell(const QString& what, int number) { story << what + ' ' + QString::number(number); }
    QString newText() { return QString("%1. text").arg(++marks); }
    bool isGuarded(int number) const { return plain.scenes[number] && plain.scenes[number]->guarded; }
    bool mayChange(int number) const { return plain.scenes[number] && !isGuarded(number); }

    PlainList here() {
        const MemLocker lock(*desk.api);
        return listIn(desk.api->image());
    }
    PlainList there() {
        desk.console.settle();
        return listIn(desk.store.memory());
    }
    void check() {
        rest();
        EXPECT_EQ(here().text(), plain.text());
        if (online && !waiting) {
            EXPECT_EQ(there().text(), plain.text()) << "at the console";
        }
        EXPECT_EQ(shownInMaster(), plain.current);
        EXPECT_EQ(closeReports(), "");
        EXPECT_EQ(isLit("onoffUndo"), !steps.empty());
    }
    // Of what the console hasn't done.
    static std::string closeReports() {
        QString told;
        for (QWidget* each : QApplication::topLevelWidgets())
            if (auto* const box = qobject_cast<QMessageBox*>(each); box && box->isVisible()) {
                told += box->text();
                box->close();
            }
        return told.toStdString();
    }
    void send() {
        // A console that is sent a scene can no longer take its last recall back.
        if (const MemLocker lock(*desk.api); desk.api->libraryLink().hasPending()) changedByOther(wholeMix);
        story << "sent";
        sendWaitingEntries();
        waiting = false;
    }

    // ---- The editor's user

    // UNDO is lit until somebody else has changed what it would replace. A recall replaces the whole mix.
    void beginStep(int first, int last, std::function<void()> swap) {
        steps = {{first, last, std::move(swap)}};
    }
    void changedByOther(int first, int last) {
        std::erase_if(steps, [=](const Step& step) { return step.first <= last && step.last >= first; });
    }
    void changedByOther(int number) { changedByOther(number, number); }

    // UNDO brings back the entry as it is now; once more, as it has become.
    void beginStepOn(int number, PlainList::Act act = PlainList::Edit) {
        auto live = number == plain.current ? std::optional(plain.live) : std::nullopt;
        beginStep(number, number, [=, this, kept = plain.scenes[number]]() mutable {
            std::swap(kept, plain.scenes[number]);
            live = plain.rowTakenBack(number, kept, live, act);
            waiting = online;
        });
    }

    void store(int number) {
        if (isGuarded(number)) return;
        const bool inMaster = below(2);
        tell(inMaster ? "store in the master window" : "store", number);
        desk.set(kInputFader, kFader, 0, plain.live.mark = ++marks);
        beginStepOn(number, PlainList::Replace);
        const bool fade = plain.live.fade;
        plain.live.takeRowOf(plain.scenes[number].value_or(Scene()));
        plain.live.fade = fade;
        plain.scenes[plain.current = number] = plain.live;
        if (inMaster) {
            pressInMaster("scene_store_btn", number);
        } else {
            choose(number);
            press("onoffStore");
        }
        if (!plain.live.title.isEmpty()) return;
        const QString title = below(3) ? newText() : QString(); // it is asked for
        type(title);
        if (title.isEmpty()) return;
        story << "with a title";
        plain.scenes[number]->title = plain.live.title = title;
        // The title belongs to the store: taken back before it, and given again after it.
        steps.front().swap = [=, this, store = steps.front().swap, isGiven = true]() mutable {
            const auto give = [&](const QString& now, const QString& before) {
                plain.scenes[number]->title = now;
                if (number == plain.current && plain.live.title == before) plain.live.title = now;
            };
            if (isGiven) give({}, title);
            store();
            if (!isGiven) give(title, {});
            isGiven = !isGiven;
        };
    }

    void recall(int number) {
        if (!plain.scenes[number]) return;
        const bool inMaster = below(2);
        tell(inMaster ? "recall in the master window" : "recall", number);
        beginStep(wholeMix, wholeMix, [this, live = plain.live, current = plain.current]() mutable {
            std::swap(live, plain.live);
            std::swap(current, plain.current);
        });
        plain.recall(number);
        if (inMaster) return pressInMaster("scene_recall_btn", number);
        choose(number);
        press("onoffRecall");
    }

    void editRow(int number) {
        if (!mayChange(number)) return;
        beginStepOn(number);
        Scene& scene = *plain.scenes[number];
        const Scene before = scene;
        switch (below(4)) {
        case 0:
            tell("title", number);
            choose(number);
            QTest::keyClick(&list(), Qt::Key_F2);
            type(scene.title = newText());
            break;
        case 1:
            tell("comment", number);
            click(number, Comment, 0, true);
            type(scene.comment = newText());
            break;
        case 2: {
            tell("FOCUS", number);
            const auto [part, bit] = focusKeys[below(std::size(focusKeys))];
            click(number, Focus, part);
            scene.focus ^= bit;
            break;
        }
        default:
            tell("FADE", number);
            click(number, Fade);
            scene.fade = !scene.fade;
        }
        plain.rowChanged(number, before, PlainList::Edit);
    }

    void protect(int number) {
        if (!plain.scenes[number] || (!isGuarded(number) && below(2))) return;
        tell("protect", number);
        beginStepOn(number);
        plain.scenes[number]->guarded = !isGuarded(number);
        choose(number);
        press("onoffProtect");
    }

    void clear(int number) {
        if (!mayChange(number)) return;
        const int count = number < kPlaces && !isGuarded(number + 1) ? 1 + below(2) : 1;
        tell(QString("clear %1 from").arg(count), number);
        std::vector<Step> ofEach;
        for (int each = number; each < number + count; ++each) {
            if (!mayChange(each)) continue;
            beginStepOn(each);
            ofEach.push_back(steps.front());
            plain.scenes[each].reset();
        }
        steps = std::move(ofEach);
        choose(number, count);
        press("onoffClear");
    }

    void copy(int number) {
        const int target = 1 + below(kPlaces);
        if (!mayChange(number) || target == number || isGuarded(target)) return;
        tell(QString("drop %1 onto").arg(number), target);
        beginStepOn(target, PlainList::Replace);
        const auto before = std::exchange(plain.scenes[target], plain.scenes[number]);
        plain.rowChanged(target, before, PlainList::Replace);
        drag(number, 1, Onto, target);
        waiting = online;
    }

    // The scenes from `first` up to `middle` change places with those from there up to `end`.
    void exchange(int first, int middle, int end) {
        std::rotate(plain.scenes.begin() + first, plain.scenes.begin() + middle, plain.scenes.begin() + end);
        if (plain.current >= first && plain.current < end)
            plain.current += plain.current < middle ? end - middle : first - middle;
        waiting = online;
    }

    void reorder(int number) {
        const int count = 1 + below(2), target = 1 + below(kPlaces);
        const bool up = target < number;
        if (!plain.scenes[number] || number + count > kPlaces + 1 || (!up && target < number + count)) return;
        tell(QString("drag %1 from %2 to").arg(count).arg(number), target);
        drag(number, count, up ? Above : Below, target);
        const int first = std::min(number, target), middle = up ? number : number + count,
                  end = up ? number + count : target + 1;
        for (int place = first; place < end; ++place)
            if (isGuarded(place)) return;
        exchange(first, middle, end);
        beginStep(first, end - 1,
                  [=, this, back = middle]() mutable { exchange(first, back = first + end - back, end); });
        if (!below(4)) consoleStores(first + below(end - first)); // before they are sent
    }

    void guestReorders(int number) {
        if (!online || waiting || !plain.scenes[number] || plain.current <= number) return;
        for (int place = number; place <= plain.current; ++place)
            if (isGuarded(place)) return;
        tell("a guest drags", number);
        logIn(true);
        drag(number, 1, Below, plain.current);
        logIn(false);
        steps.clear();
    }

    void undo(int) {
        if (steps.empty()) return;
        story << "UNDO";
        for (Step& step : steps) step.swap();
        press("onoffUndo");
    }

    // ---- The console's user

    void consoleRecalls(int number) {
        if (!online) return;
        const auto scene = there().scenes[number];
        // The scene may stand elsewhere here, which only one that is there once can show.
        const auto isIt = [&](const auto& other) { return scene && other && other->mark == scene->mark; };
        if (!scene || (waiting && std::ranges::count_if(plain.scenes, isIt) != 1)) return;
        if (waiting && !std::ranges::count(plain.scenes, scene)) return; // it would sound as it is there
        if (waiting && !story.last().startsWith("drag") && story.last() != "UNDO") return;
        tell("the console recalls", number);
        plain.recall(waiting ? int(std::ranges::find_if(plain.scenes, isIt) - plain.scenes.begin()) : number);
        changedByOther(wholeMix);
        consoleDoes("LibRcl__", number);
    }

    void consoleStores(int number) {
        if (!online) return;
        const auto replaced = there().scenes[number];
        if (replaced && replaced->guarded) return;
        tell("the console stores", number);
        desk.console.edit({kInputFader, kFader, 0}, plain.live.mark = ++marks);
        changedByOther(number);
        if (number != plain.current) changedByOther(wholeMix); // the last recall was of another scene
        consoleDoes("LibStr__", number);
        if (waiting) return findAllScenes(replaced);
        plain.scenes[plain.current = number] = plain.live;
    }

    void consoleTitles(int number) {
        if (!online || waiting || !mayChange(number)) return;
        tell("the console titles", number);
        const QByteArray title = (plain.scenes[number]->title = newText()).toLatin1().leftJustified(16);
        changedByOther(number);
        for (int word = 0; word < 4; ++word)
            desk.console.command("LibAtrbt", "SCENE___", {number, kBackupLibraryTitle, kTitle1 + word, 0},
                                 qFromBigEndian<qint32>(title.constData() + 4 * word));
    }

    void consoleClears(int number) {
        if (!online || waiting || !mayChange(number)) return;
        tell("the console clears", number);
        changedByOther(number);
        consoleDoes("LibClr__", number);
        if (below(2)) return plain.scenes[number].reset();
        story << "and takes it back";
        consoleDoes("LibEdtUd", 0);
    }

    void consoleTakesBack(int) {
        if (!online || waiting || steps.empty() || !story.last().startsWith("clear")) return;
        story << "the console takes that back";
        const Scene live = plain.live;
        steps.back().swap();
        steps.pop_back();
        plain.live = live;
        waiting = false;
        consoleDoes("LibEdtUd", 0);
    }

    // A cut: all scenes behind move up.
    void consoleCuts(int number) {
        if (!online || waiting || !mayChange(number)) return;
        tell("the console cuts", number);
        plain.scenes[number].reset();
        std::rotate(plain.scenes.begin() + number, plain.scenes.begin() + number + 1, plain.scenes.end());
        changedByOther(number, kPlaces);
        consoleDoes("LibCut__", number);
    }

    // The console's user may recall during the break, and that recall must not be taken back.
    void silence(int) {
        if (!online || waiting) return;
        story << "nothing is heard of the console";
        desk.loseConsole();
        rest();
        EXPECT_EQ(isLit("onoffUndo"), !steps.empty() && steps.front().first != wholeMix);
        desk.api->document().consoleResponded();
    }

    // The user may have to choose the order of scenes, but none is gone. He takes the console's.
    void findAllScenes(const std::optional<Scene>& replaced) {
        std::set<int> made = plain.marks();
        if (replaced) made.erase(replaced->mark);
        made.insert(plain.live.mark);
        user.answer = UserDialogs::No;
        send();
        user.answer = UserDialogs::Yes;
        closeReports();
        for (const int mark : made)
            EXPECT_TRUE(here().marks().contains(mark) || there().marks().contains(mark))
                << "the scene with mark " << mark << " is gone";
        EXPECT_EQ(desk.synchronise(false), S_OK);
        steps.clear();
        plain = there();
    }

    std::mt19937 chance;
    const bool online;
    PlainList plain;
    // The steps that UNDO can take back: what it does to these entries, or to the mix. None while it is dark.
    struct Step {
        int first, last;
        std::function<void()> swap;
    };
    std::vector<Step> steps;
    bool waiting = false; // entries may not have been sent yet
    int marks = 0;
    QStringList story;
};

} // namespace

TEST(SetLists, KeepTheirScenesWhateverBothUsersDo) {
    constexpr int few = 4;
    const int first = qEnvironmentVariableIntValue("TALVO_FIRST_EVENING"),
              wanted = qEnvironmentVariableIntValue("TALVO_EVENINGS");
    std::vector<int> evenings(std::size_t(wanted ? wanted : few));
    std::iota(evenings.begin(), evenings.end(), first);
    // With this seed, scenes that have reached the console in part are moved once more.
    if (!wanted) evenings.push_back(106);
    for (const int evening : evenings) {
        if (HasFailure()) break;
        SCOPED_TRACE("evening " + std::to_string(evening));
        const bool online = evening % few != 0;
        Evening(unsigned(evening), online).play();
    }
}
