// The user begins something with a scene, scenes get other numbers, and he ends it. Nothing may happen to a
// scene that he didn't mean. TALVO_RENUMBERED=1000 plays so many rounds, TALVO_FIRST_ROUND=17 begins with
// that one.
#include "tests/setlist/fixture.h"

#include <QRegularExpression>
#include <QtEndian>

#include <map>
#include <random>

namespace {

// Songs 1 to 6 are stored in each round. songs() reads twice as many numbers, so that a scene
// pushed past 6 is still found.
constexpr int kSongs = 6;
constexpr wire::Address kSongLevel{kInputFader, kFader, 0};
// Arrays with names of their own, since press() takes its key as a template argument, which a
// string literal can't be.
constexpr char recallKey[] = "onoffRecall", storeKey[] = "onoffStore", clearKey[] = "onoffClear",
               protectKey[] = "onoffProtect", undoKey[] = "onoffUndo", masterRecall[] = "scene_recall_btn",
               masterStore[] = "scene_store_btn";
using Songs = std::vector<QByteArray>; // their records by number, of which no two are equal

// An act is split in two: begin picks a song by number, and end finishes without being told which.
// In between, others give the scenes new numbers, so the end must still reach the song that was
// meant. play() lets that happen before the end, during a question or after it; cross() lets it
// happen while the message is on its way.
class Renumbering : public SetList {
public:
    Renumbering() { meetConsole(); }

    void play(int round) {
        chance.seed(unsigned(round));
        prepare(round);
        const Act& act = acts[std::size_t(round) % acts.size()];
        const int song = 1 + below(kSongs - 1); // the last one is current
        const bool asked = act.asks && below(2), seen = below(2);
        for (const preference::Id question : {preference::ConfirmStore, preference::ConfirmRecall})
            desk.preferences.PQ_set(question, asked);
        story = QString("%1 %2").arg(act.name).arg(song);
        (this->*act.begin)(song);
        // Read after begin, which may have changed the record itself, as protect() and
        // storeUntitled() do. From here on the song is known by its bytes, not by its number.
        const QByteArray meant = songs()[std::size_t(song)];
        const int levelBefore = level(), songsLevel = 10 * song;

        Songs before;
        // Runs once in a round. songs() gives twelve records, so before isn't empty afterwards,
        // which tells the later calls that it has been done.
        const auto renumber = [&] {
            // reorder() is the last of others and the user's own act, so an UNDO would take that
            // back instead of the PROTECT.
            const bool wouldTakeItBack = act.does == TakesBack; // the last one, which is his own
            (this->*others[below(std::size(others) - wouldTakeItBack)])(1 + below(kSongs));
            seen ? rest() : awaitMemory();
            before = songs();
        };
        if (!asked) renumber();
        // The user agrees to the first question, if it is about his song.
        user.react = [&, questions = 0](const QString& question) mutable {
            // Looked up before renumber(), as the number in the question belongs to the order in
            // which it was asked. A question without a number counts as his.
            const QString number = QRegularExpression("#(\\d+)").match(question).captured(1);
            const bool isHis = number.isEmpty() || songs()[std::size_t(number.toInt())] == meant;
            if (before.empty()) renumber();
            return isHis && !questions++ ? UserDialogs::Yes : UserDialogs::No;
        };
        (this->*act.end)();
        user.react = {};
        if (before.empty()) renumber(); // nobody has asked
        rest();

        Songs now = songs();
        // If the song was cut or cleared, at is 12, the size, and no record is excepted from the
        // comparison.
        const auto at = std::ranges::find(before, meant) - before.begin();
        const bool isThere = at < std::ssize(before);
        // A drag shifts the numbers of others as well. So the song and the empty places are taken
        // out of both pictures, and what is left must have kept its contents and its order.
        if (act.does == Moves) {
            for (Songs* each : {&before, &now})
                std::erase_if(*each, [&](auto& s) { return s.isEmpty() || s == meant; });
        } else if (act.does != Recalls && isThere) {
            // Counts whether the act has reached its song, then puts the old record back, so that
            // the comparison is about the others.
            done[act.name] += now[at] != before[at];
            now[at] = before[at];
        }
        EXPECT_TRUE(now == before) << text(before) << " became " << text(now);
        if (act.does == Recalls) {
            // With song 3 the level is what it was, or 30 if that song still exists. A 40 would
            // mean that another scene was recalled.
            EXPECT_TRUE(level() == levelBefore || (isThere && level() == songsLevel)) << level();
            done[act.name] += level() == songsLevel;
        }
        user.said.clear();
        for (const char* name : {"cListInternal", "cListInternal2"})
            if (list(name).isEditing()) list(name).editDoneCan();
        sendWaitingEntries();
        EXPECT_EQ(desk.difference(), "");
        if (testing::Test::HasFailure()) ADD_FAILURE() << "in round " << round << ": " << story.toStdString();
    }

    // The console's user does it just before the first message of the act gets there. So that may meet
    // another scene there, but each is still on one of the sides, and the editor knows where they differ.
    void cross(int round) {
        chance.seed(unsigned(round));
        // The round before may have ended with a difference that the editor knows of, so both
        // sides are made equal first.
        ASSERT_EQ(desk.synchronise(false), S_OK);
        prepare(round);
        const Act& act = acts[std::size_t(round) % acts.size()];
        const int song = 1 + below(kSongs - 1), theirs = 1 + below(kSongs);
        // The first five only give commands to the console. moveToTheTop() would wait with rest()
        // in the middle of a message, and reorder() is done in the editor.
        const Other other = others[below(5)];
        story = QString("%1 %2").arg(act.name).arg(song);
        for (const preference::Id question : {preference::ConfirmStore, preference::ConfirmRecall})
            desk.preferences.PQ_set(question, 0);
        (this->*act.begin)(song);
        rest();
        const Songs before = songs();
        // A message of more than 100 bytes counts as a record. done is set before the other act
        // runs, so that messages which follow from it don't start it again.
        desk.port.overhear([&, done = false](const QByteArray& message) mutable {
            const bool isRecord = message.size() > 100, isCommand = message.contains("Lib");
            if (!done && (isRecord || isCommand)) done = true, (this->*other)(theirs);
        });
        (this->*act.end)();
        rest();
        desk.port.overhear({});
        sendWaitingEntries();
        user.said.clear();
        for (const char* name : {"cListInternal", "cListInternal2"})
            if (list(name).isEditing()) list(name).editDoneCan();
        const Songs now = songs();
        for (int number = 1; number <= kSongs; ++number) {
            // By the stored level, as the act may have changed the title or FOCUS: song 4 is
            // whichever record holds 40.
            const auto isIt = [&](const QByteArray& each) { return levelIn(each) == 10 * number; };
            const bool isHere = std::ranges::any_of(now, isIt);
            // The other user may remove or overwrite the scene at theirs, and the act may replace
            // the content of its own song. Every other song has to be found somewhere.
            const bool mayGo = number == theirs || (number == song && act.does == Changes);
            EXPECT_TRUE(isHere || mayGo)
                << "song " << number << " is gone: " << text(before) << " became " << text(now);
        }
        if (desk.api->agreement().difference().isEmpty()) {
            EXPECT_EQ(desk.difference(), "");
        }
        if (testing::Test::HasFailure()) ADD_FAILURE() << "in round " << round << ": " << story.toStdString();
    }

    std::map<std::string, int> done;

private:
    // Takes the remainder of the generator's own numbers, which the standard fixes, instead of a
    // distribution, which it doesn't. end must not be 0.
    int below(std::size_t end) { return int(chance() % end); }
    int level() { return desk.value(kInputFader, kFader, 0); }
    int levelIn(const QByteArray& record) {
        const MemLocker lock(*desk.api);
        return desk.library(kSceneLibrary)
            .GetRecordField({kInputFader, kFader, 0}, std::as_bytes(std::span(record)))
            .value_or(-1);
    }
    Songs songs() {
        const MemLocker lock(*desk.api);
        Songs all;
        for (int number = 0; number < 2 * kSongs; ++number)
            all.push_back(entry(kSceneLibrary, number).property("lib_buffer").toByteArray());
        return all;
    }
    static std::string text(const Songs& songs) {
        std::string titles;
        for (const QByteArray& song : songs)
            titles += song.isEmpty() ? "- " : song.left(4).toStdString() + " ";
        return titles;
    }
    void prepare(int round) {
        for (int song = 2 * kSongs - 1; song > 0; --song) {
            desk.console.command("LibAtrbt", "SCENE___", {song, kBackupLibraryAttribute, 0, 0}, 0);
            if (song > kSongs) desk.console.command("LibClr__", "SCENE___", {song, 0, 0});
        }
        for (int song = 1; song <= kSongs; ++song) {
            // Four digits for the four bytes that are read from it: song 3 in round 17 is 3017.
            // The remainder keeps it at four digits in later rounds.
            const QByteArray title = QByteArray::number(1000 * song + round % 1000);
            desk.console.edit({kBackupLibraryTitle, kTitle1, kSceneLibrary},
                              qFromBigEndian<qint32>(title.data()));
            desk.console.edit(kSongLevel, 10 * song);
            desk.console.command("LibStr__", "SCENE___", {song, wholeMix});
        }
        // No song is stored with this level, so a RECALL can be seen.
        desk.console.edit(kSongLevel, 500);
        rest();
    }

    // ---- What others do

    void tell(const char* what, int number) { story += QString(", %1 %2").arg(what).arg(number); }
    void command(const char* name, std::initializer_list<int> operands) {
        desk.console.command(name, "SCENE___", operands);
    }
    void cut(int number) {
        tell("cut", number);
        command("LibCut__", {number, 0, 0});
    }
    // Song 6 exists twice afterwards. The user's song is one of 1 to 5, so searching for its
    // record still finds just one.
    void insert(int number) {
        tell("insert at", number);
        command("LibCpy__", {kSongs, 0, 0});
        command("LibIns__", {0, 0, number});
    }
    void paste(int number) {
        tell("paste at", number);
        command("LibCpy__", {kSongs, 0, 0});
        command("LibPst__", {0, 0, number});
    }
    void clear(int number) {
        tell("clear", number);
        command("LibClr__", {number, 0, 0});
    }
    void cutAndTakeBack(int number) {
        cut(number);
        command("LibEdtUd", {0, 0, 0});
    }
    // The console doesn't say what has gone where.
    void moveToTheTop(int number) {
        tell("move to the top", number);
        desk.console.meanwhile([&] {
            CLibraryBase& list = *desk.store.memory().library(kSceneLibrary);
            list.EditCut(number, true, Change::None);
            list.EditInsert(1, Change::None);
        });
        desk.console.say(wire::command(0, "LibMov__", "SCENE___").word(0).word(0).word(0).end());
        rest(); // or nobody could tell which scene is which
    }
    // By the user himself, in another window.
    void reorder(int number) {
        tell("reorder up to", number);
        // The new order from the top: for 4 it is 4, 1, 2, 3.
        QList<int> from{number};
        for (int other = 1; other < number; ++other) from << other;
        entry(kSceneLibrary, 1).setProperty("lib_order", QVariant::fromValue(from));
    }
    using Other = void (Renumbering::*)(int);
    // The order counts: cross() draws from the first five, and play() leaves out the last one
    // before an UNDO.
    static constexpr Other others[] = {
        &Renumbering::cut,    &Renumbering::insert,         &Renumbering::paste,
        &Renumbering::clear,  &Renumbering::cutAndTakeBack, &Renumbering::moveToTheTop,
        &Renumbering::reorder};

    // ---- What the user does

    void selectRow(int song) { choose(song); }
    template <int field> void openText(int song) {
        if (field == 1) {
            choose(song);
            QTest::keyClick(&list(), Qt::Key_F2);
        } else {
            click(song, field, 0, true);
        }
        settle();
    }
    // Leaves the field open with half a word. endText() makes it "Newer", and that belongs to the
    // song where the typing began.
    template <int field> void beginText(int song) {
        openText<field>(song);
        QTest::keyClicks(QApplication::focusWidget(), "New");
    }
    template <Qt::Key tab> void typeInNext() {
        QTest::keyClick(QApplication::focusWidget(), tab);
        endText();
    }
    void endText() {
        // If no text field has the focus any more, the letters would go to some other widget, so
        // none are typed.
        if (QWidget* const field = QApplication::focusWidget(); field && field->inherits("QLineEdit")) {
            QTest::keyClicks(field, "er");
            QTest::keyClick(field, Qt::Key_Return);
        }
        settle();
    }
    void copyOnto(int song) {
        choose(kSongs);
        QTest::keyClick(&list(), Qt::Key_C, Qt::ControlModifier);
        choose(song);
    }
    void pasteHere() {
        QTest::keyClick(&list(), Qt::Key_V, Qt::ControlModifier);
        settle();
    }
    void dragAway(int song) { hover(song, 1, below(2) ? Above : Below, song % 2 ? song + 2 : song - 1); }
    void dragOnto(int song) { hover(kSongs, 1, Onto, song); }
    void letGo() { drop(); }
    void pressFocus(int song) {
        choose(song);
        CListWidge& marks = list("cListInternal2");
        constexpr int focus = 4, inputs = 5 * 33;
        const QRect cell = marks.visualRect(marks.model()->index(song, focus));
        // Kept for the release, which has to happen at the same place even if another scene is in
        // this row by then.
        focusKey = {cell.left() + inputs + 12, cell.center().y()};
        QTest::mousePress(marks.viewport(), Qt::LeftButton, {}, focusKey);
    }
    void releaseFocus() {
        QTest::mouseRelease(list("cListInternal2").viewport(), Qt::LeftButton, {}, focusKey);
        settle();
    }
    void protect(int song) {
        choose(song);
        press<protectKey>();
    }
    template <auto& key> void press() {
        partOf<QAbstractButton>(listWindow(), key).click();
        settle();
    }
    template <auto& key> void pressMaster() { clickInMaster(key); }
    void storeUntitled(int song) {
        // A scene without a title makes STORE ask for one, and endText() finishes in that field.
        entry(kSceneLibrary, song).setProperty("lib_title", "");
        rest();
        pressInMaster("scene_store_btn", song);
        rest(); // what crosses a store on its way is another test
    }

    // How play() judges an act: Changes and TakesBack may alter the one record, Moves only its
    // place, Recalls none at all, only the live level.
    enum Does { Changes, TakesBack, Moves, Recalls };
    struct Act {
        const char* name;
        void (Renumbering::*begin)(int song);
        void (Renumbering::*end)();
        Does does;
        bool asks = false;
    };
    static const std::vector<Act> acts;

    std::mt19937 chance;
    QPoint focusKey;
    QString story;
};

// Round 17 plays entry 1, as 17 modulo 16 is 1. A new entry changes which act a known round number
// means.
const std::vector<Renumbering::Act> Renumbering::acts = {
    {"RECALL of row", &Renumbering::selectRow, &Renumbering::press<recallKey>, Recalls, true},
    {"STORE onto row", &Renumbering::selectRow, &Renumbering::press<storeKey>, Changes, true},
    {"CLEAR of row", &Renumbering::selectRow, &Renumbering::press<clearKey>, Changes, true},
    {"PROTECT of row", &Renumbering::selectRow, &Renumbering::press<protectKey>, Changes},
    {"UNDO of PROTECT on row", &Renumbering::protect, &Renumbering::press<undoKey>, TakesBack},
    {"title of row", &Renumbering::beginText<1>, &Renumbering::endText, Changes},
    {"comment of row", &Renumbering::beginText<3>, &Renumbering::endText, Changes},
    {"comment behind the title of row", &Renumbering::openText<1>, &Renumbering::typeInNext<Qt::Key_Tab>,
     Changes},
    {"title before the comment of row", &Renumbering::openText<3>, &Renumbering::typeInNext<Qt::Key_Backtab>,
     Changes},
    {"FOCUS of row", &Renumbering::pressFocus, &Renumbering::releaseFocus, Changes},
    {"paste onto row", &Renumbering::copyOnto, &Renumbering::pasteHere, Changes, true},
    {"drop onto row", &Renumbering::dragOnto, &Renumbering::letGo, Changes, true},
    {"drag of row", &Renumbering::dragAway, &Renumbering::letGo, Moves},
    {"RECALL in the master window of", &Renumbering::lookAt, &Renumbering::pressMaster<masterRecall>, Recalls,
     true},
    {"STORE in the master window onto", &Renumbering::lookAt, &Renumbering::pressMaster<masterStore>, Changes,
     true},
    {"title in the master window of", &Renumbering::storeUntitled, &Renumbering::endText, Changes},
};

} // namespace

TEST(SetLists, TouchNoSceneThatTheUserDidNotMean) {
    const int first = qEnvironmentVariableIntValue("TALVO_FIRST_ROUND"),
              wanted = qEnvironmentVariableIntValue("TALVO_RENUMBERED");
    Renumbering evening;
    for (int round = first; round < first + (wanted ? wanted : 70) && !HasFailure(); ++round)
        evening.play(round);
    if (wanted) return;
    // An act that never does anything would pass each comparison, so the acts counted in done must
    // have worked at least once.
    for (const auto& [act, times] : evening.done) EXPECT_GT(times, 0) << act;
}

TEST(SetLists, LoseNoSceneWhenACommandMeetsAnother) {
    const int first = qEnvironmentVariableIntValue("TALVO_FIRST_ROUND"),
              wanted = qEnvironmentVariableIntValue("TALVO_RENUMBERED");
    Renumbering evening;
    // 28 rounds play the first twelve acts twice and the last four once.
    for (int round = first; round < first + (wanted ? wanted : 28) && !HasFailure(); ++round)
        evening.cross(round);
}
