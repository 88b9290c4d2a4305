#include "tests/setlist/fixture.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QRegularExpression>
#include <QtEndian>

#include <map>
#include <random>

// The session has scenes 1 and 2; the console has another first one, and a third.
TEST(TwoShows, TheListAsksBeforeItGetsAtAnEntryThatMayBeAnotherThere) {
    SetList s;
    s.meetConsole();
    for (const int scene : {1, 2}) s.consoleDoes("LibStr__", scene);
    s.desk.loseConsole(); // without a break, the third would be taken
    s.desk.console.setValue({kInputFader, kFader, 3}, 700);
    for (const int scene : {1, 3})
        s.desk.store.memory().library(kSceneLibrary)->Store(0, 0, scene, Change::None);
    s.desk.api->document().consoleResponded();
    s.rest();
    const auto press = [&s](int scene, const char* key) {
        return [=, &s] { s.choose(scene), s.press(key); };
    };
    const struct {
        const char* what;
        std::function<void()> act;
        bool asks;
    } cases[] = {
        {"RECALL", press(1, "onoffRecall"), true},
        {"STORE", press(3, "onoffStore"), true},
        {"a drop", [&] { s.drag(2, 1, SetList::Onto, 3); }, true},
        {"a move across one", [&] { s.drag(2, 1, SetList::Below, 4); }, true},
        {"UNDO, which sends a whole scene", [&] { press(1, "onoffProtect")(), s.press("onoffUndo"); }, true},
        {"RECALL of a common one", press(2, "onoffRecall"), false},
        {"a drop into a place that is empty on both sides", [&] { s.drag(2, 1, SetList::Onto, 5); }, false},
    };
    const auto theirs = [&](int scene) {
        const MemLocker lock(*s.desk.api);
        const QByteArray block = s.desk.console.block('M', scene);
        return s.desk.library(kSceneLibrary)
            .GetRecordField({kInputFader, kFader, 3}, std::as_bytes(std::span(block)));
    };
    s.user.answer = UserDialogs::No;
    for (const auto& c : cases) {
        s.user.asked.clear();
        c.act();
        s.sendWaitingEntries();
        EXPECT_EQ(s.user.asked.join(' ').contains("The console holds"), c.asks) << c.what;
        EXPECT_EQ(std::pair(theirs(1), theirs(3)), std::pair(std::optional(700), std::optional(700)))
            << c.what;
    }
    // The third isn't here, but is no empty one.
    s.choose(3);
    EXPECT_TRUE(partOf(s.listWindow(), "chosenEntry").accessibleName().contains("003 (at the console)"));
    s.user.answer = UserDialogs::Yes;
    for (const bool inMaster : {false, true}) {
        s.desk.console.edit({kInputFader, kFader, 3}, 200);
        s.rest();
        s.lookAt(5);
        inMaster ? s.pressInMaster("scene_recall_btn", 3) : press(3, "onoffRecall")();
        s.rest();
        EXPECT_EQ(s.desk.value(kInputFader, kFader, 3), 700) << inMaster;
        EXPECT_EQ(s.shownInMaster(), 3) << inMaster;
    }
}

// The console may answer while its user works alone.
TEST(TwoShows, WhatIsOnlyAtTheConsoleIsRecalledOnlineAndNeverOffline) {
    SetList s;
    s.meetConsole();
    s.consoleDoes("LibStr__", 1);
    s.desk.loseConsole(); // without a break, the second would be taken
    s.desk.console.setValue({kInputFader, kFader, 3}, 700);
    s.desk.store.memory().library(kSceneLibrary)->Store(0, 0, 2, Change::None);
    s.desk.api->document().consoleResponded();
    s.rest();
    s.choose(2);
    s.lookAt(2);
    for (const bool isOnline : {true, false, true}) {
        const unsigned bits = s.desk.api->MAPI_online();
        s.desk.api->MAPI_setOnline(isOnline ? bits | Online::Wanted : bits & ~Online::Wanted);
        s.rest();
        EXPECT_EQ(s.isLit("onoffRecall"), isOnline);
        EXPECT_EQ(partOf(s.masterWindow(), "scene_recall_btn").isHidden(), !isOnline);
    }
}

// Each side has another first scene, and the console's sounds.
TEST(TwoShows, TheMasterWindowNamesTheSceneThatSounds) {
    SetList s;
    s.meetConsole();
    s.consoleDoes("LibStr__", 1);
    s.pullCable();
    s.desk.console.meanwhile([&] {
        CMixerMemory& theirs = s.desk.store.memory();
        theirs.SetValueOf(kInputFader, 3, kFader, 700, Change::None);
        theirs.library(kSceneLibrary)->Store(0, 0, 1, Change::None);
        theirs.library(kSceneLibrary)->SetEntryTitle(1, "Segen", Change::None);
    });
    s.desk.api->document().consoleResponded();
    s.rest();
    s.consoleDoes("LibRcl__", 1);
    EXPECT_EQ(partOf<QLabel>(s.masterWindow(), "scene_name").text().trimmed(), "Segen");
}

namespace {

constexpr wire::Address kLevel{kInputFader, kFader, 0};

// Each scene has a level of its own, and that as its title when it was stored at the console.
class SharedList : SetList {
public:
    explicit SharedList(unsigned seed)
        : chance(seed) {
        meetConsole();
        for (int scene = 1; scene <= kPlaces; scene += 2) consoleStores(scene);
        pullCable();
        for (int scene = 2; scene <= kPlaces; scene += 1 + below(2)) storeUnheard(scene);
        desk.api->document().consoleResponded();
        rest();
    }

    void play() {
        using Act = void (SharedList::*)(int);
        constexpr Act ours[] = {&SharedList::store,        &SharedList::clear,  &SharedList::copy,
                                &SharedList::reorder,      &SharedList::rename, &SharedList::undo,
                                &SharedList::bringTogether},
                      theirs[] = {&SharedList::consoleStores, &SharedList::consoleClears,
                                  &SharedList::consoleCuts, &SharedList::storeInABreak,
                                  &SharedList::recallInABreak};
        for (int step = 0; step < 30 && !testing::Test::HasFailure(); ++step) {
            if (!below(3)) {
                (this->*theirs[below(std::size(theirs))])(1 + below(kPlaces));
                below(2) ? rest() : awaitMemory();
                continue;
            }
            there = listIn(desk.store.memory());
            here = listHere();
            user.react = [&](const QString&) {
                here.merge(listHere());
                return UserDialogs::Yes;
            };
            user.asked.clear();
            (this->*ours[below(std::size(ours))])(1 + below(kPlaces));
            sendWaitingEntries();
            if (desk.api->MAPI_online() & (Online::InStep | Online::MixAgrees)) {
                const MemLocker lock(*desk.api);
                EXPECT_EQ(soundingIn(desk.api->image()), soundingIn(desk.store.memory()));
            }
            auto left = listIn(desk.store.memory());
            left.merge(listHere());
            const QString asked = user.asked.join('\n');
            // One that its user has just stored is named by its number alone.
            static const QRegularExpression unseen("holds another entry.*(there|#\\d{3})(\\.|, #)");
            for (const auto& [level, title] : there)
                EXPECT_TRUE(left.contains(level) || here.contains(level) || asked.contains(title) ||
                            asked.contains("The console may hold another entry") || asked.contains(unseen))
                    << title.toStdString() << " went without a word: " << asked.toStdString();
        }
        if (testing::Test::HasFailure()) ADD_FAILURE() << "after\n" << story.join('\n').toStdString();
    }

private:
    static constexpr int kPlaces = 7;
    using Titles = std::map<int, QString>; // by the level

    int below(std::size_t end) { return int(chance() % end); }
    static Titles listIn(CMixerMemory& memory) {
        Titles all;
        const CLibraryBase& scenes = *memory.library(kSceneLibrary);
        for (int number = 1; number <= 2 * kPlaces; ++number)
            if (scenes.IsEntryUsed(number))
                all[*scenes.GetEntryField(number, {kInputFader, kFader, 0})] =
                    '"' + QString::fromStdString(*scenes.GetTitle(number)).trimmed() + '"';
        return all;
    }
    // The number and the title of the current scene, and the level of what is heard.
    static std::string soundingIn(CMixerMemory& memory) {
        return QString("%1 \"%2\" %3")
            .arg(memory[kBackupLibrary].GetRawValue(kSceneLibrary, kLibLast))
            .arg(QString::fromStdString(*memory.library(kSceneLibrary)->GetTitle(kNoEntry)).trimmed())
            .arg(memory[kInputFader].GetRawValue(0, kFader))
            .toStdString();
    }
    using Scenes = std::map<int, int>; // their numbers, by the level
    Scenes scenesOfBoth() {
        Scenes all;
        const auto add = [&](CMixerMemory& memory) {
            const CLibraryBase& scenes = *memory.library(kSceneLibrary);
            for (int number = 1; number <= 50; ++number)
                if (scenes.IsEntryUsed(number))
                    all[*scenes.GetEntryField(number, {kInputFader, kFader, 0})] = number;
        };
        desk.console.meanwhile([&] { add(desk.store.memory()); });
        const MemLocker lock(*desk.api);
        add(desk.api->image());
        return all;
    }
    Titles listHere() {
        const MemLocker lock(*desk.api);
        return listIn(desk.api->image());
    }
    void tell(const char* what, int scene) { story << QString("%1 %2").arg(what).arg(scene); }

    void consoleStores(int scene) {
        tell("the console stores", scene);
        desk.console.edit(kLevel, ++levels);
        const QByteArray title = QByteArray::number(1000 + levels);
        desk.console.edit({kBackupLibraryTitle, kTitle1, kSceneLibrary},
                          qFromBigEndian<qint32>(title.data()));
        desk.console.command("LibStr__", "SCENE___", {scene, wholeMix});
    }
    void storeUnheard(int scene) {
        tell("the console stores unheard", scene);
        desk.console.meanwhile([&] {
            CMixerMemory& theirs = desk.store.memory();
            theirs.SetValueOf(kInputFader, 0, kFader, ++levels, Change::None);
            theirs.library(kSceneLibrary)->Store(0, 0, scene, Change::None);
            theirs.library(kSceneLibrary)->SetEntryTitle(scene, std::to_string(1000 + levels), Change::None);
        });
    }
    void storeInABreak(int scene) {
        pullCable();
        storeUnheard(scene);
        desk.api->document().consoleResponded();
    }
    void recallInABreak(int scene) {
        pullCable();
        tell("the console recalls unheard", scene);
        desk.console.meanwhile(
            [&] { desk.store.memory().library(kSceneLibrary)->Recall(0, 0, scene, Change::None); });
        desk.api->document().consoleResponded();
    }
    void consoleClears(int scene) {
        tell("the console clears", scene);
        desk.console.command("LibClr__", "SCENE___", {scene, 0, 0});
    }
    void consoleCuts(int scene) {
        tell("the console cuts", scene);
        desk.console.command("LibCut__", "SCENE___", {scene, 0, 0});
    }
    void consolePastes(int scene) {
        const int target = 1 + below(2 * kPlaces);
        tell("the console copies", scene);
        tell(below(2) ? "and pastes it at" : "and inserts it at", target);
        desk.console.command("LibCpy__", "SCENE___", {scene, 0, 0});
        const bool inserts = story.last().startsWith("and inserts");
        desk.console.command(inserts ? "LibIns__" : "LibPst__", "SCENE___", {0, 0, target});
    }

    // A scene may have come into its row before the hand got there.
    void dragSeeing(int scene, Where where, int target) {
        hover(scene, 1, where, target);
        here.merge(listHere());
        EXPECT_TRUE(drop());
    }
    void clickIfLit(const char* key) {
        here.merge(listHere()); // as above
        partOf<QAbstractButton>(listWindow(), key).click();
        settle();
    }
    void store(int scene) {
        tell("store", scene);
        desk.set(kInputFader, kFader, 0, ++levels);
        if (below(2)) {
            lookAt(scene);
            here.merge(listHere());
            return clickInMaster("scene_store_btn");
        }
        choose(scene);
        clickIfLit("onoffStore");
    }
    void clear(int scene) {
        choose(scene, 1 + below(2));
        tell("clear", scene);
        clickIfLit("onoffClear");
    }
    void copy(int scene) {
        const int target = 1 + below(kPlaces);
        if (target == scene) return;
        tell("drop from", scene);
        tell("onto", target);
        dragSeeing(scene, Onto, target);
    }
    void reorder(int scene) {
        const int target = 1 + below(kPlaces);
        if (target == scene) return;
        tell("drag", scene);
        tell("to", target);
        dragSeeing(scene, target < scene ? Above : Below, target);
    }
    void rename(int scene) {
        choose(scene); // the console's user may have moved it
        if (!entry(kSceneLibrary, scene).property("lib_valid").toBool()) return;
        tell("rename", scene);
        QTest::keyClick(&list(), Qt::Key_F2);
        type("Own " + QString::number(++levels));
    }
    void undo(int) {
        story << "UNDO";
        clickIfLit("onoffUndo");
    }
    // While the question stands, the console's user goes on.
    void bringTogether(int) {
        const bool toConsole = below(2);
        if (!below(3)) desk.api->leaveConsole();
        bool isHeard = desk.api->fullyOnline(); // what the console's user stores
        story << (toConsole ? "PC -> Console" : "Console -> PC") + QString(isHeard ? "" : ", apart");
        const int newest = levels;
        Scenes before;
        QString told;
        SetList::reSynchronize(toConsole, [&](QDialog& question) {
            if (below(2)) rest();
            for (int acts = below(4); acts > 0; --acts) {
                using Act = void (SharedList::*)(int);
                constexpr Act theirs[] = {&SharedList::consoleStores, &SharedList::consoleStores,
                                          &SharedList::consoleClears, &SharedList::consoleCuts,
                                          &SharedList::consolePastes};
                (this->*theirs[below(std::size(theirs))])(1 + below(kPlaces));
                if (below(2)) desk.api->document().consoleResponded();
                below(2) ? rest() : awaitMemory();
            }
            const auto& ok = *question.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
            EXPECT_TRUE(eventually([&] {
                desk.api->document().consoleResponded();
                if (!ok.isEnabled()) return !question.isVisible();
                told = partOf<QLabel>(question, "replaced_item").text();
                before = scenesOfBoth();
                isHeard &= desk.api->fullyOnline();
                question.accept();
                return !question.isVisible();
            }));
        });
        const Scenes left = scenesOfBoth();
        for (const auto& [level, number] : before) {
            const bool isNew = level > newest && isHeard,
                       isDoubted = told.contains("may differ") || told.contains("isn't known yet");
            EXPECT_TRUE(left.contains(level) || told.contains(QString::asprintf("#%03d", number)) ||
                        told.contains(" more.") || (!isNew && isDoubted))
                << "the scene with level " << level << " at " << number
                << " went without a word: " << told.toStdString();
        }
        there.clear(); // nothing else was done by this user
    }

    std::mt19937 chance;
    int levels = 0;
    Titles here;  // what the list has shown by the time of an act, or of its question
    Titles there; // what the console held before it
    QStringList story;
};

} // namespace

// A scene that only the console had may go by an act here, but not before a question has named it or has said
// that there may be one. TALVO_EVENINGS=500 plays so many evenings instead of a few.
TEST(TwoShows, NoSceneOfTheOtherGoesUnnamed) {
    const int wanted = qEnvironmentVariableIntValue("TALVO_EVENINGS"),
              first = qEnvironmentVariableIntValue("TALVO_FIRST_EVENING");
    for (int evening = first; evening < first + (wanted ? wanted : 2) && !HasFailure(); ++evening) {
        SCOPED_TRACE("evening " + std::to_string(evening));
        SharedList(unsigned(evening)).play();
    }
}
