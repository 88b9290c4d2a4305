// Return and Escape alone lose nothing, and whatever a Yes removes or replaces was named in its question: in
// the list, in the file beside it and at the console.
#include "tests/questions.h"
#include "tests/setlist/fixture.h"

#include "console/link/records.h"
#include "console/SourceFiles/rules/channelcopypaste.h"

#include <QProgressDialog>
#include <QPushButton>
#include <QRegularExpression>

#include <map>
#include <set>

namespace {

enum MemorySide { Here, InFile, There };
using Titles = std::map<int, QString>; // by number

class Library : public SetList {
public:
    explicit Library(int kind)
        : kind(kind)
        , first(userEntriesOf(kind).first)
        , last(userEntriesOf(kind).last) {
        meetConsole();
        desk.preferences.PQ_set(preference::ConfirmStore, 1);
        openList(kind);
        listWindow().activateWindow();
    }
    // The same entries before each act: with gaps, and one at the end.
    void fill() {
        const QByteArray record = anyRecord();
        for (const int at : {0, 1, 3}) {
            put(Here, first + at, record, QString("Own %1").arg(at));
            put(Here, first + at + 10, record, QString("Old %1").arg(at));
            put(InFile, first + at, record, QString("New %1").arg(at));
        }
        put(Here, last, record, "Old end");
        for (const int at : {2, 12}) put(Here, first + at, {}, {});
        put(Here, first + 12, record, "Old 2");
        sendWaitingEntries();
    }
    std::array<Titles, 3> titles() {
        const MemLocker lock(*desk.api);
        std::array<Titles, 3> all;
        for (int number = first; number <= last; ++number) {
            for (const MemorySide side : {Here, InFile})
                if (const QObject& entry = entryOf(side, number); entry.property("lib_valid").toBool())
                    all[side][number] = entry.property("lib_title").toString().trimmed();
            const auto title = desk.store.memory().library(kind)->GetTitle(number);
            if (const QString text = QString::fromStdString(title.value_or("")).trimmed(); !text.isEmpty())
                all[There][number] = text;
        }
        return all;
    }
    void choose(const char* name, int at, int count) {
        CListWidge& rows = list(name);
        const int top = first + at - rows.itemAt(0)->getLibIndex();
        rows.setFocus();
        rows.selectItem(rows.itemAt(top));
        while (--count > 0)
            rows.selectionModel()->select(rows.model()->index(top + count, 0),
                                          QItemSelectionModel::Select | QItemSelectionModel::Rows);
    }
    void key(const char* name, Qt::Key key) { QTest::keyClick(&list(name), key, Qt::ControlModifier); }

    const int kind, first, last;

private:
    QObject& entryOf(MemorySide side, int number) {
        QObject* object = nullptr;
        desk.api->MAPI_libraryInfo(kind, number, &object, nullptr, side == InFile, 0);
        return *object;
    }
    QByteArray anyRecord() {
        for (int number = 0; number <= last; ++number)
            if (const auto record = entryOf(Here, number).property("lib_buffer").toByteArray();
                !record.isEmpty())
                return record;
        return {};
    }
    void put(MemorySide side, int number, const QByteArray& record, const QString& title) {
        QObject& entry = entryOf(side, number);
        entry.setProperty("lib_buffer", record);
        if (!record.isEmpty()) entry.setProperty("lib_title", title);
    }
};

constexpr char console[] = "cListInternal", file[] = "cListFile";

struct Act {
    const char* what;
    std::function<void(Library&)> run;
    int lost; // entries, on each side that it is about
};
const Act acts[] = {
    {"rows of a file are dropped",
     [](Library& l) {
         l.choose(file, 0, 4);
         l.key(file, Qt::Key_C);
         l.hoverCopied(SetList::Onto, l.first + 10);
         l.drop();
     },
     3},
    {"or pasted",
     [](Library& l) {
         l.choose(file, 0, 4);
         l.key(file, Qt::Key_C);
         l.choose(console, 10, 1);
         l.key(console, Qt::Key_V);
     },
     3},
    {"more of them than have room",
     [](Library& l) {
         l.choose(file, 0, 4);
         l.key(file, Qt::Key_C);
         l.hoverCopied(SetList::Onto, l.last);
         l.drop();
     },
     1},
    {"a row is dropped onto another",
     [](Library& l) { l.drag(l.first + 10, 1, SetList::Onto, l.first + 13); }, 1},
    {"rows go into the file",
     [](Library& l) {
         l.choose(console, 10, 4);
         l.key(console, Qt::Key_C);
         l.choose(file, 0, 1);
         l.key(file, Qt::Key_V);
     },
     3},
    {"rows are moved", [](Library& l) { l.drag(l.first + 10, 2, SetList::Below, l.first + 13); }, 0},
    {"CLEAR",
     [](Library& l) {
         l.choose(console, 0, 4);
         l.press("onoffClear");
     },
     3},
    {"CLEAR in the file",
     [](Library& l) {
         l.choose(file, 3, 1);
         l.press("onoffClear");
     },
     1},
};

int namedIn(const QString& question) {
    static const QRegularExpression many(
        "(\\d+) (of \\d+ hold entries now, which are replaced|entries are removed)\\."),
        one("\" (there is replaced|is removed)\\.");
    if (const auto found = many.match(question); found.hasMatch()) return found.captured(1).toInt();
    return one.match(question).hasMatch();
}

int lostBetween(const Titles& before, const Titles& after) {
    return int(std::ranges::count_if(before, [&](const auto& entry) {
        return std::ranges::none_of(after, [&](const auto& now) { return now.second == entry.second; });
    }));
}

} // namespace

TEST(NoAnswer, InALibraryLosesWhatItsQuestionDidNotName) {
    for (const int kind : {kSceneLibrary, kOutputChannelLibrary}) {
        Library l(kind);
        for (const auto& [what, run, lost] : acts) {
            SCOPED_TRACE(testing::Message() << "library " << kind << ", " << what);
            l.fill();
            const auto before = l.titles();
            ASSERT_EQ(before[Here], before[There]);
            l.user.asked.clear();
            run(l);
            l.sendWaitingEntries();
            const auto after = l.titles();
            EXPECT_EQ(after[Here], after[There]);
            EXPECT_EQ(namedIn(l.user.asked.join('\n')), lost) << l.user.asked.join('\n').toStdString();
            EXPECT_EQ(
                std::max(lostBetween(before[Here], after[Here]), lostBetween(before[InFile], after[InFile])),
                lost);
            EXPECT_EQ(l.desk.difference(), "");
        }
    }
}

// Half of a mix would be heard there. The window comes by itself, maybe under a key that was meant for
// another.
TEST(NoAnswer, LeavesHalfOfAMixAtTheConsole) {
    for (const bool onPurpose : {false, true}) {
        SetList s;
        s.meetConsole();
        s.desk.toConsole.become({.secondsPerByte = 1 / 800.});
        for (int channel = 0; channel < 48; ++channel)
            s.desk.set(kInputFader, kFader, channel, 500 + channel);
        int seen = 0;
        QTimer hand;
        QObject::connect(&hand, &QTimer::timeout, [&] {
            auto* const progress = qobject_cast<QProgressDialog*>(QApplication::activeModalWidget());
            if (!progress || (onPurpose && seen)) return;
            ++seen;
            if (onPurpose) return progress->findChild<QPushButton*>()->click();
            for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Escape, Qt::Key_Space})
                QTest::keyClick(progress, key);
        });
        hand.start(10);
        s.user.answer = UserDialogs::Cancel;
        EXPECT_EQ(s.desk.api->document().DSL_discardCurrentDocument(nullptr, 0), E_ABORT);
        hand.stop();
        EXPECT_GT(seen, 0);
        EXPECT_EQ(s.desk.console.value({kInputFader, kFader, 47}) == 547, !onPurpose);
        s.desk.toConsole.become({});
    }
}

// Pairs and link groups take over what is recalled into one of them.
TEST(NoAnswer, ReplacesAChannelThatItsQuestionDidNotName) {
    constexpr int paired = 2, grouped = 8, stereo = kFirstStereoInput + 1;
    constexpr int mix = kFirstMix, matrix = kFirstMatrix + 3, racks = 200;
    const struct {
        int library, entry, to;
        const char* named;
        std::vector<int> replaced;
    } recalls[] = {
        {kInputChannelLibrary, 0, paired, "to CH 3?", {paired}},
        {kInputEQLibrary, 3, grouped, "to CH 9, CH10, STIN1L, and STIN1R?", {8, 9, 48, 49}},
        {kDynamicsLibrary, 2, grouped, "to CH 9 DYNAMICS 1?", {grouped}},
        {kInputChannelLibrary, 0, stereo, "to STIN1R and STIN1L?", {48, 49}},
        {kInputChannelLibrary, 0, grouped, "to CH 9?", {grouped}},
        {kOutputChannelLibrary, 0, mix, "to MIX 1 and MIX 2?", {mix, mix + 1}},
        {kOutputEQLibrary, 2, mix + 2, "to MIX 3?", {mix + 2}},
        {kOutputEQLibrary, 2, matrix, "to MATRIX4 and MATRIX3?", {matrix - 1, matrix}},
        {kDynamicsLibrary, 6, kFirstStereo, "to ST L and ST R?", {kFirstStereo, kFirstStereo + 1}},
        {kOutputChannelLibrary, 0, kFirstMono, "to MONO", {kFirstMono}},
        {kGEQLibrary, 0, racks + 1, "to RACK 2 and RACK 1?", {racks, racks + 1}},
        {kGEQLibrary, 0, racks + 2, "to RACK 3?", {racks + 2}},
    };
    SetList s;
    s.desk.preferences.PQ_set(preference::ConfirmRecall, 1);
    for (const int input : {grouped, grouped + 1, stereo}) s.desk.set(kGroupID_Input, kGroupID, input, 5);
    s.desk.set(kGroupSelectorMask, kSelectorMask, 0, LinkMasks::EQ | LinkMasks::Dynamics2);
    s.desk.set(kInputPair, kPair, paired, 1);
    s.desk.set(kMixPair, kPair, 0, 1);
    s.desk.set(kMatrixPair, kPair, 2, 1);
    for (int rack = 0; rack < 4; ++rack) s.desk.set(kRackMount, kRackMountType, rack, kGEQ31);
    s.desk.set(kGEQ, kGEQLink, 0, 1);

    // Each channel has values that no preset here has.
    std::map<int, std::vector<ParamAddress>> values;
    for (const ChannelKind kind : kChannelKinds)
        for (int i = 0; i < channelsOf(kind).count; ++i)
            for (const Module module : {modules::eq[kind], modules::dynamics[kind]})
                values[channelsOf(kind).firstSelection + i].push_back(
                    paramAddress(module, module == modules::eq[kind] ? kEQ1G : kDynaAttack, i));
    for (int input = 0; input < kFirstMix; ++input)
        values[input].push_back(paramAddress(kInputDynamics1, kDynaAttack, input));
    for (int rack = 0; rack < 4; ++rack) values[racks + rack] = {paramAddress(kGEQ, kGEQGainL1, rack)};

    constexpr int own = 45;
    for (const auto& [library, entry, to, named, replaced] : recalls) {
        SCOPED_TRACE(testing::Message() << "library " << library << " " << named);
        for (const auto& [channel, all] : values)
            for (const ParamAddress& at : all) s.desk.set(at.module, at.parameter, at.instance, own);
        if (to < racks)
            s.desk.set(kBackupKeySelect, kKeySelectSelCh, 0, to);
        else
            s.desk.set(kBackupKeySelect, kKeySelectGEQ, 0, 2 * (to - racks) + 1);
        s.openList(library);
        s.choose(entry);
        s.press("onoffRecall");
        EXPECT_THAT(std::exchange(s.user.asked, {}), testing::ElementsAre(textWith(named)));
        std::vector<int> changed;
        for (const auto& [channel, all] : values)
            if (std::ranges::any_of(all, [&](const ParamAddress& at) {
                    return s.desk.value(at.module, at.parameter, at.instance) != own;
                }))
                changed.push_back(channel);
        EXPECT_EQ(changed, replaced);
    }
}
