// A user selects rows with mouse and keys, in the console's and the file's list and in either half of the
// scene list, and acts on them at random. After each step the window is held against a plain picture of what
// is lit and what each row holds. TALVO_HANDS=500 plays so many hands, TALVO_FIRST_HAND=17 begins with that
// one.
#include "tests/setlist/fixture.h"

#include <gtest/gtest.h>

#include <QLineEdit>

#include <random>
#include <set>

namespace {

enum Side { Console, File };
// Bits that add up: 18 is Inputs and InPatch. All is 0, so a scene without any bit recalls
// everything.
enum Focus { All = 0, Inputs = 16, InPatch = 2, Racks = 8 }; // of a scene, that are recalled
constexpr int kRows = 12;                                    // where the user clicks
constexpr int kActs = 80;                                    // of a hand

// What a row holds as far as the test knows. An empty place has no Entry at all. guarded is what
// the user can take back, readOnly what he can't; shownIn() never sets both.
struct Entry {
    int mark = -1; // the value that a recall brings back; not known of the console's own presets
    QString title;
    int focus = 0;
    bool guarded = false, readOnly = false;
};
using Entries = std::vector<std::optional<Entry>>;

struct Rows {
    std::set<int> lit;
    int cursor = 0, anchor = -1; // where the arrows and where Shift begin

    void only(int row) { lit = {cursor = anchor = row}; }
    // The anchor stays where it is, so the range turns around it: from 3, going to 6 lights 3 to
    // 6, and then going to 2 lights 2 and 3.
    void to(int row) {
        cursor = row;
        if (anchor < 0) anchor = row;
        lit.clear();
        for (int i = std::min(row, anchor); i <= std::max(row, anchor); ++i) lit.insert(i);
    }
    void toggle(int row) {
        if (!lit.erase(row)) lit.insert(row);
        // A row that was switched off hands the cursor to the first one still lit: with 2 and 5
        // lit, Ctrl on 5 leaves 2 as cursor and anchor. If nothing is left, they stay at the row
        // itself.
        cursor = anchor = lit.contains(row) || lit.empty() ? row : *lit.begin();
    }
};

// An act does two things: it works the window with mouse and key events, and it changes entries,
// sides and copied by the rules that the window should follow. check() then compares the two. An
// act that isn't possible at the moment returns early, sometimes after pressing the key, to show
// that nothing happens.
class Hand : SetList {
public:
    Hand(unsigned seed, int kind)
        : chance(seed)
        , kind(kind) {
        openList(kind);
        listWindow().resize(1000, 700);
        listWindow().activateWindow();
        EXPECT_TRUE(eventually([&] { return listWindow().isActiveWindow(); }));
        for (const Side each : {Console, File})
            for (CListWidgeItem* row : main(each).items()) entries[each].push_back(shownIn(*row));
        while (entries[Console][presets] && entries[Console][presets]->readOnly) ++presets;
        // Scene 0 brings back the level as it is before the first act; no other mark is known yet.
        if (isScenes()) entries[Console][0]->mark = live();
    }

    void play() {
        using Act = void (Hand::*)();
        // What stands here more often is drawn more often: a click in 5 of 25 cases.
        constexpr Act acts[] = {&Hand::click, &Hand::click, &Hand::click,  &Hand::click,  &Hand::click,
                                &Hand::key,   &Hand::key,   &Hand::key,    &Hand::store,  &Hand::store,
                                &Hand::store, &Hand::clear, &Hand::recall, &Hand::recall, &Hand::protect,
                                &Hand::type,  &Hand::copy,  &Hand::paste,  &Hand::paste,  &Hand::drop,
                                &Hand::mark,  &Hand::move,  &Hand::move,   &Hand::undo,   &Hand::undo};
        click();
        // Counts what was told, not what was tried: an act that returns at once adds nothing to
        // the story.
        while (story.size() < kActs && !testing::Test::HasFailure()) {
            (this->*acts[below(std::size(acts))])();
            check();
        }
        if (testing::Test::HasFailure()) ADD_FAILURE() << "after\n" << story.join('\n').toStdString();
    }

private:
    int below(int end) { return int(chance() % unsigned(end)); }
    // The last of the console's presets, and some that can be written.
    int someRow(Side side) { return below(kRows) + (side == Console ? presets - 1 : 0); }
    bool isScenes() const { return kind == kSceneLibrary; }
    CListWidge& main(Side side) { return list(side == Console ? "cListInternal" : "cListFile"); }
    CListWidge& half(Side side, bool right) {
        return right ? list(side == Console ? "cListInternal2" : "cListFile2") : main(side);
    }
    static std::set<int> litRows(CListWidge& list) {
        std::set<int> lit;
        for (const CListWidgeItem* row : list.selectedItems()) lit.insert(list.position(row));
        return lit;
    }
    Rows& rows() { return sides[active]; }
    Entries& held() { return entries[active]; }

    // A row in the list and the number in the library can differ, so the number is taken from the
    // row's item.
    QObject& object(Side side, int row) {
        QObject* found = nullptr;
        desk.api->MAPI_libraryInfo(kind, main(side).itemAt(row)->getLibIndex(), &found, nullptr, side == File,
                                   0);
        return *found;
    }
    // Reads an entry off the window. mark stays -1, as no row shows the values in it.
    std::optional<Entry> shownIn(CListWidgeItem& row) {
        if (!row.isValid()) return {};
        const Side side = row.listView() == &main(File) ? File : Console;
        const QVariant focus = object(side, main(side).position(&row)).property("lib_focusrecall");
        return Entry{-1, row.columnText(row.TitleColumn, false), isScenes() ? focus.toInt() : 0,
                     row.isProtected() && !row.isReadOnly(), row.isReadOnly()};
    }
    // The one value by which store() and recall() recognise an entry. setLive() has to write the
    // same one.
    int live() { return isScenes() ? valueOf(kInputFader, kFader) : valueOf(kInputEQ, kEQ1G); }
    int valueOf(int module, int parameter) {
        const MemLocker lock(*desk.api);
        return desk.api->image()[module].GetRawValue(0, parameter);
    }
    void setLive(int value) {
        isScenes() ? desk.set(kInputFader, kFader, 0, value) : desk.set(kInputEQ, kEQ1G, 0, value);
    }
    int fades() { return valueOf(kSceneFadeTimeEnable, kFadeLevelOn); }

    void check() {
        settle();
        EXPECT_TRUE(main(active).hasFocus()) << "the arrows are for the lit rows";
        // Taken out and emptied, so each message is judged once. The missing first letter lets
        // both Protected and protected pass.
        for (const QString& text : std::exchange(user.said, {})) // nothing else hinders him
            EXPECT_TRUE(text.contains("rotected") || text.contains("Read only")) << text.toStdString();
        for (const Side side : {Console, File}) {
            // Only the active list shows lit rows. The other's are still in sides, and Ctrl or
            // Shift go on from them when he returns to it.
            const auto lit = side == active ? sides[side].lit : std::set<int>();
            for (const bool right : {false, true})
                if (isScenes() || !right) {
                    EXPECT_EQ(litRows(half(side, right)), lit)
                        << (side == File ? "file" : "console") << right;
                }
            // All rows are compared, so a change in a row that nobody touched is found too. mark
            // isn't visible and is tested by recall() alone.
            for (int row = 0; row < int(entries[side].size()); ++row) {
                const auto shown = shownIn(*main(side).itemAt(row));
                const auto& held = entries[side][row];
                const auto text = [](const std::optional<Entry>& entry) {
                    return !entry ? std::string("empty")
                                  : QString("'%1' focus %2 protect %3")
                                        .arg(entry->title)
                                        .arg(entry->focus)
                                        .arg(entry->guarded)
                                        .toStdString();
                };
                EXPECT_EQ(text(shown), text(held)) << (side == File ? "file " : "console ") << row;
            }
        }
        std::vector<Entry*> lit;
        for (const int row : rows().lit)
            if (held()[row]) lit.push_back(&*held()[row]);
        const auto locked = std::ranges::count_if(lit, [](auto* e) { return e->guarded || e->readOnly; });
        const auto readOnly = std::ranges::count_if(lit, [](auto* e) { return e->readOnly; });
        // STORE may have empty rows as its target, CLEAR needs at least one with data, and both
        // give way to a single locked row. RECALL needs exactly one row of the console's, with
        // data.
        EXPECT_EQ(isLit("onoffStore"), !rows().lit.empty() && !locked);
        EXPECT_EQ(isLit("onoffClear"), !lit.empty() && !locked);
        EXPECT_EQ(isLit("onoffRecall"), active == Console && lit.size() == 1 && rows().lit.size() == 1);
        if (isScenes()) {
            // Guarded rows count here, since the same key takes the guard off. Three entries of
            // which one is read-only leave the key lit.
            EXPECT_EQ(isLit("onoffProtect"), std::ptrdiff_t(lit.size()) > readOnly);
        }
        const QString number =
            rows().lit.empty()
                ? "NOTHING"
                : QString::asprintf("%03d", main(active).itemAt(*rows().lit.begin())->getLibIndex());
        EXPECT_TRUE(partOf(listWindow(), "chosenEntry").accessibleName().contains(number))
            << number.toStdString();
    }

    // ---- Selecting

    QPoint placeOf(CListWidge& in, int row, int column, int x) {
        main(active).scrollTo(main(active).model()->index(row, 0));
        const QRect cell = in.visualRect(in.model()->index(row, column));
        return in.viewport()->mapTo(&listWindow(), QPoint(cell.left() + x, cell.center().y()));
    }
    // Sent to the window, not to a widget, so that Qt finds the widget under the mouse and moves
    // the focus as it does for a user.
    void pressAt(QPoint place, Qt::KeyboardModifiers held = {}) {
        QWindow* const screen = listWindow().windowHandle();
        QTest::mousePress(screen, Qt::LeftButton, held, place);
        settle();
        QTest::mouseRelease(screen, Qt::LeftButton, held, place);
        settle();
    }
    void click() {
        enum { Title = 1, Comment = 3, Time = 5 };
        // 0 to 2 are plain clicks, 3 is with Ctrl and 4 with Shift.
        const int way = below(5);
        const bool right = isScenes() && below(2);
        // He stays in his list in five of six cases: two thirds at once, and half of the remaining
        // third.
        active = below(3) ? active : Side(below(2));
        const int row = someRow(active);
        constexpr Qt::KeyboardModifiers keys[] = {{}, {}, {}, Qt::ControlModifier, Qt::ShiftModifier};
        story << QString("%1click %2 in the %3 %4")
                     .arg(QStringList{"", "", "", "Ctrl+", "Shift+"}[way])
                     .arg(row)
                     .arg(active == File ? "file's" : "console's", right ? "right half" : "list");
        const int column = !right ? Title : below(2) ? Comment : Time;
        pressAt(placeOf(half(active, right), row, column, 10), keys[way]);
        if (way == 4)
            rows().to(row);
        else if (way == 3)
            rows().toggle(row);
        else
            rows().only(row);
    }
    void press(Qt::Key key, Qt::KeyboardModifiers held = {}) {
        story << QKeySequence(key | held).toString();
        QTest::keyClick(listWindow().windowHandle(), key, held);
        settle();
    }
    void key() {
        // Worked out before a key is pressed. PageDown goes from the first lit row and not from
        // the cursor: with 3 lit and 20 rows in view to 23, or at most to the last row.
        const int last = int(held().size()) - 1,
                  page = main(active).viewport()->height() / main(active).getRowHeight(),
                  first = rows().lit.empty() ? rows().cursor : *rows().lit.begin();
        const int arrow = below(2) ? Qt::Key_Down : Qt::Key_Up,
                  next = rows().cursor + (arrow == Qt::Key_Down ? 1 : -1);
        const bool moves = next >= 0 && next <= last;
        // Some keys change nothing and are pressed to see just that: Space, an arrow at the end of
        // the list, or PageDown with nothing lit.
        switch (below(9)) {
        case 0:
            press(Qt::Key_Home);
            return rows().only(0);
        case 8:
            press(Qt::Key_A, Qt::ControlModifier);
            for (int row = 0; row <= last; ++row) rows().lit.insert(row);
            rows().anchor = rows().cursor;
            return;
        case 1:
            press(Qt::Key_PageDown);
            if (!rows().lit.empty()) rows().only(std::min(first + page, last));
            return;
        case 2:
            return press(Qt::Key_Space);
        case 3:
        case 4:
            press(Qt::Key(arrow), Qt::ShiftModifier);
            if (moves) rows().to(next);
            return;
        case 5:
            press(Qt::Key(arrow), Qt::ControlModifier);
            if (moves) rows().only(next);
            return;
        default:
            press(Qt::Key(arrow));
            if (moves) rows().only(next);
        }
    }

    // ---- Acting

    void use(const char* key) {
        QWidget& button = partOf(listWindow(), key);
        story << key;
        pressAt(button.mapTo(&listWindow(), button.rect().center()));
        // What UNDO has to bring back, so the callers change entries only after use().
        before = entries;
        EXPECT_EQ(user.said.join('\n').toStdString(), "") << "from a key that is lit";
    }
    template <class Change> void change(Change change) {
        for (const int row : rows().lit) change(held()[row]);
    }
    void store() {
        // After Ctrl+A this would fill the whole list.
        if (!isLit("onoffStore") || rows().lit.size() > kRows) return;
        // Runs from 1 to 30, so marks are 5 to 150 and never the 155 that recall() sets before it
        // recalls.
        marks = marks % 30 + 1;
        setLive(marks * 5);
        use("onoffStore");
        if (qobject_cast<QLineEdit*>(QApplication::focusWidget())) press(Qt::Key_Escape); // asks for a title
        for (const int row : rows().lit) {
            auto& entry = held()[row];
            if (!entry) entry = shownIn(*main(active).itemAt(row)); // with the title and FOCUS that are live
            if (!entry) return ADD_FAILURE() << row << " wasn't stored";
            entry->mark = marks * 5;
        }
    }
    void clear() {
        if (!isLit("onoffClear")) return;
        use("onoffClear");
        change([](auto& entry) { entry.reset(); });
    }
    void protect() {
        if (!isScenes() || !isLit("onoffProtect")) return;
        use("onoffProtect");
        // One guarded row is enough to take the guard off all of them; otherwise all get it. So
        // all have to be looked at before the first is changed.
        bool wasGuarded = false;
        change([&](auto& entry) { wasGuarded |= entry && entry->guarded; });
        change([&](auto& entry) {
            if (entry && !entry->readOnly) entry->guarded = !wasGuarded;
        });
    }
    // RECALL does what the row shows.
    void recall() {
        if (!isLit("onoffRecall") || rows().lit.empty()) return;
        const Entry entry = held()[*rows().lit.begin()].value_or(Entry{});
        setLive(155);
        use("onoffRecall");
        // A FOCUS without the bit Inputs leaves the fader alone: with 2 it stays at 155, with 18
        // it gets the mark.
        const bool everything = !entry.focus || entry.focus & Inputs;
        if (entry.mark >= 0) {
            EXPECT_EQ(live(), everything ? entry.mark : 155) << "FOCUS " << entry.focus;
        }
    }
    void undo() {
        if (!isLit("onoffUndo")) return;
        // use() overwrites before with the present state, so the copy is taken first. That also
        // makes a second UNDO bring back what the first took away.
        const std::array now = before;
        use("onoffUndo");
        entries = now;
    }
    // With Alt and an arrow, past the next row.
    void move() {
        const std::set<int> lit = rows().lit;
        // Only rows without a gap: 2, 3 and 5 span 3, which isn't less than their number.
        if (lit.empty() || lit.size() > kRows || *lit.rbegin() - *lit.begin() >= int(lit.size())) return;
        const bool up = below(2);
        press(up ? Qt::Key_Up : Qt::Key_Down, Qt::AltModifier);
        // The block and the row it passes: 2 and 3 going up concern 1 to 3, going down 2 to 4. end
        // is one behind the last.
        const int first = *lit.begin() - up, end = *lit.rbegin() + 2 - up;
        if (first < 0 || end > int(held().size())) return;
        const auto from = held().begin() + first, to = held().begin() + end;
        // A locked row holds up the move even if it is only the one to be passed.
        if (std::any_of(from, to, [](const auto& e) { return e && (e->guarded || e->readOnly); })) return;
        before = entries;
        std::rotate(from, up ? from + 1 : to - 1, to);
        rows().only(up ? first : first + 1);
        for (int row = 1; row < int(lit.size()); ++row) rows().lit.insert(rows().cursor + row);
    }
    void type() {
        if (rows().lit.empty()) return;
        // Set at random, to see that typing a title leaves it as it is, whether on or off.
        desk.set(kSceneFadeTimeEnable, kFadeLevelOn, 0, below(2));
        const int faded = fades();
        press(Qt::Key_F2);
        auto* const field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        auto& entry = held()[*rows().lit.begin()];
        const bool opens = entry && !entry->guarded && !entry->readOnly;
        EXPECT_EQ(bool(field), opens);
        if (!field || !opens) return;
        before = entries;
        entry->title = QString("Title %1").arg(++titles);
        story << entry->title;
        for (const QChar letter : entry->title)
            QTest::keyClick(listWindow().windowHandle(), letter.toLatin1());
        press(Qt::Key_Return);
        EXPECT_EQ(fades(), faded) << "ENABLE on the page FADE TIME";
    }
    void mark() {
        if (!isScenes()) return;
        constexpr struct { int part, bit; } keys[] = {{0, All}, {1, Racks}, {3, InPatch}, {5, Inputs}};
        const auto [part, bit] = keys[below(std::size(keys))];
        const int row = someRow(active);
        story << QString("click FOCUS %1 of %2 in the %3 list")
                     .arg(bit)
                     .arg(row)
                     .arg(active == File ? "file's" : "console's");
        pressAt(placeOf(half(active, true), row, 4, part * 33 + 12));
        // Read before only() changes lit. A click into a row that wasn't lit selects it and leaves
        // its FOCUS alone.
        const bool onlySelects = !rows().lit.contains(row);
        rows().only(row);
        auto& entry = held()[row];
        if (onlySelects || !entry || entry->guarded || entry->readOnly || (bit == All && entry->focus == All))
            return;
        before = entries;
        // Each bit is switched by itself: 16 and a click on Racks give 24, another gives 16 again.
        entry->focus = bit == All ? All : entry->focus ^ bit;
    }

    // Keeps a place for empty rows, so that put() can preserve the gaps.
    Entries litEntries() {
        Entries all;
        for (const int row : rows().lit) all.push_back(held()[row]);
        return all;
    }
    void copy() {
        if (rows().lit.empty() || rows().lit.size() > kRows) return;
        press(Qt::Key_C, Qt::ControlModifier);
        copied = litEntries();
    }
    // Rows without data keep their place and do nothing.
    void paste() {
        if (rows().lit.empty() || copied.empty()) return;
        const int target = *rows().lit.begin();
        press(Qt::Key_V, Qt::ControlModifier);
        put(copied, target);
    }
    // First all targets are examined, then all are written, so one locked row stops the whole. A
    // gap in the source passes even over a locked row, and what reaches beyond the end is dropped.
    // Three copied rows with an empty second one, put at 5, write and light 5 and 7.
    void put(const Entries& from, int target) {
        std::set<int> written;
        for (int i = 0; i < int(from.size()) && target + i < int(held().size()); ++i) {
            const auto& there = held()[target + i];
            if (!from[i]) continue;
            if (there && (there->guarded || there->readOnly)) return; // the user is told
            written.insert(target + i);
        }
        if (written.empty()) return;
        before = entries;
        for (const int row : written) {
            held()[row] = from[row - target];
            // A copy is open, even if it comes from a locked entry.
            held()[row]->guarded = held()[row]->readOnly = false;
        }
        rows().only(*written.begin());
        rows().lit = written;
    }
    // Onto other rows; what the system's own part in it does is left out.
    void drop() {
        if (rows().lit.empty() || rows().lit.size() > kRows) return;
        const Side to = Side(below(2));
        const int target = someRow(to);
        if (to == active && target == *rows().lit.begin()) return;
        press(Qt::Key_C, Qt::ControlModifier); // a drag carries the same
        const Entries dragged = copied = litEntries();
        const QMimeData* const data = QGuiApplication::clipboard()->mimeData();
        story << QString("drop it on %1 in the %2 list").arg(target).arg(to == File ? "file's" : "console's");
        CListWidge& on = half(to, isScenes() && below(2));
        main(to).scrollTo(main(to).model()->index(target, 0));
        const QPoint at(
            on.viewport()->width() / 2,
            on.visualRect(on.model()->index(target, on.columnAt(on.viewport()->width() / 2))).center().y());
        QDragEnterEvent enter(at, Qt::MoveAction, data, Qt::LeftButton, {});
        QDragMoveEvent move(at, Qt::MoveAction, data, Qt::LeftButton, {});
        QDropEvent drop(at, Qt::MoveAction, data, Qt::LeftButton, {});
        for (QEvent* event : std::initializer_list<QEvent*>{&enter, &move, &drop})
            QCoreApplication::sendEvent(on.viewport(), event);
        settle();
        // Must be set before put(), which works on the active list; the dragged entries come from
        // the one before.
        active = to;
        put(dragged, target);
    }

    std::mt19937 chance;
    const int kind;
    Side active = Console;
    Rows sides[2];
    std::array<Entries, 2> entries, before; // the last act
    Entries copied;
    int marks = 0, titles = 0, presets = 0;
    QStringList story;
};

} // namespace

TEST(SetLists, ActOnTheRowsThatAreLit) {
    constexpr int few = 6;
    const int first = qEnvironmentVariableIntValue("TALVO_FIRST_HAND"),
              wanted = qEnvironmentVariableIntValue("TALVO_HANDS");
    for (int hand = first; hand < first + (wanted ? wanted : few) && !HasFailure(); ++hand) {
        SCOPED_TRACE("hand " + std::to_string(hand));
        // The six usual hands take scenes three times, input EQs twice and input channels once.
        // Hand 17 has input EQs, as 17 modulo 4 is 1.
        constexpr int kinds[] = {kSceneLibrary, kInputEQLibrary, kSceneLibrary, kInputChannelLibrary};
        Hand(unsigned(hand), kinds[hand % 4]).play();
    }
}

TEST(SetLists, TellAGuestWhatHeMayNotDo) {
    SetList s;
    s.meetConsole();
    s.choose(1);
    // A title is stored before the guest logs in, so that there is something in row 1 that he
    // could change.
    s.press("onoffStore");
    SetList::type("Opening");
    s.logIn(true);
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"STORE", [&] { s.press("onoffStore"); }},
        {"CLEAR", [&] { s.press("onoffClear"); }},
        {"PROTECT", [&] { s.press("onoffProtect"); }},
        {"FOCUS", [&] { s.click(1, 4, 5); }},
        {"FADING", [&] { s.click(1, 6); }},
        {"a title",
         [&] {
             QTest::keyClick(&s.list(), Qt::Key_F2);
             SetList::type("Mine");
         }},
        {"a comment",
         [&] {
             s.click(1, 3, 0, true);
             SetList::type("Mine");
         }},
        {"a copy", [&] { s.drag(1, 1, SetList::Onto, 2); }},
        {"the order", [&] { s.drag(1, 1, SetList::Below, 3); }},
    };
    for (const auto& [name, act] : cases) {
        s.choose(1);
        s.user.said.clear();
        act();
        // All messages are joined, so a second one would fail as well.
        EXPECT_EQ(s.user.said.join('\n').toStdString(), "Error|The present user may not do this.") << name;
    }
}
