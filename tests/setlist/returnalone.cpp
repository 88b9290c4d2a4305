// To answer everything with Return alone, or with Escape alone, loses nothing: neither here nor at the
// console. What has to go from here is in a file first.
#include "tests/setlist/fixture.h"

#include "console/link/protocol/bulkblocks.h"
#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/link/sync/sharedmix.h"
#include "platform/settings.h"

#include <QDir>
#include <QDirIterator>
#include <QFileDialog>
#include <QMessageBox>
#include <QTemporaryDir>

#include <map>

namespace {

// ---- What a side holds

using Holdings = std::map<RecordNumber, std::vector<std::byte>>;

// Maps each record to its bytes. Empty ones are left out, so that only what exists can be missing
// later. A record that both loops find is entered once, as the key is the same.
Holdings holdingsOf(CMixerMemory& memory) {
    const MemoryRecords records(memory);
    Holdings all;
    const auto add = [&](int kind, int number) {
        if (auto record = records.read(kind, number); !record.empty()) all[{kind, number}] = record;
    };
    // The conditions on the row stand in the loop and don't depend on i, so a row of another kind,
    // or one that belongs to the console, is skipped as a whole.
    for (const TBulkBlockInfo& row : bulkBlockTable(BulkTable::Console))
        for (int i = 0; i < row.count && row.kind <= kSceneLibrary && !isOfConsole(row); ++i)
            add(row.kind, row.indexBase + i);
    for (int library = 0; library < kLibraryCount; ++library)
        for (int entry = userEntriesOf(library).first; entry <= userEntriesOf(library).last; ++entry)
            add(library, entry);
    return all;
}

// Of live values, those that somebody has set.
bool isSame(const RecordNumber& record, std::span<const std::byte> one, std::span<const std::byte> other) {
    // Below kLiveRecords each byte counts. In live records a difference is accepted if it is a
    // by-product or the value doesn't belong to both sides.
    if (record.second < kLiveRecords) return std::ranges::equal(one, other);
    return one.size() == other.size() &&
           std::ranges::all_of(differencesOf(record, one, other), [](const ValueDifference& each) {
               return isByProduct(each.address) || ownerOf(each.address) != Owner::Both;
           });
}

// A record may be in any of the places but must be whole in one: scene 1 may be here and scene 2
// in a file. An empty result means that nothing is missing.
std::string missingOf(const Holdings& before, const std::vector<Holdings>& places) {
    QStringList missing;
    for (const auto& [record, data] : before) {
        const auto holdsIt = [&](const Holdings& place) {
            const auto same = place.find(record);
            return same != place.end() && isSame(record, data, same->second);
        };
        if (std::ranges::none_of(places, holdsIt)) missing << nameOf(record);
    }
    return missing.join(", ").toStdString();
}

// ---- Who answers

// Presses one key in whatever window comes.
class OneKey {
public:
    // A modal window keeps its caller waiting in an event loop of its own. The timer fires in that
    // loop, so the key is pressed although the test itself stands still in act().
    explicit OneKey(Qt::Key key) {
        QObject::connect(&watch, &QTimer::timeout, [=, this] {
            QWidget* const window = QApplication::activeModalWidget();
            if (!window || !window->isVisible()) return;
            // A window can be there for several ticks, so a text is noted again only after another
            // one.
            if (const QString text = textOf(*window); asked.isEmpty() || asked.last() != text) asked << text;
            QTest::keyClick(window->focusWidget() ? window->focusWidget() : window, key);
        });
        watch.start(5);
    }

    QStringList asked;

private:
    // A message box is known by its text, another window by the label replaced_item, or without
    // that by its title.
    static QString textOf(const QWidget& window) {
        if (const auto* box = qobject_cast<const QMessageBox*>(&window)) return box->text();
        const auto* const label = window.findChild<QLabel*>("replaced_item");
        return label ? label->text() : window.windowTitle();
    }

    QTimer watch;
    // Stands before inPlace, which is built from it. Members go in the reverse order, so it also
    // outlives inPlace.
    UserDialogs real;
    DialogsReplaced inPlace{real};
};

// ---- The questions

// Each side has scenes and presets that the other hasn't, unless they are in step.
enum class Met {
    Never,        // offline, with another mix on each side
    BeforeABreak, // the same, as both have gone on during the break
    ForTheMix,    // online with the console's
    Unsure,       // the same after a break, and nothing has been compared yet
    InStep,       // with what isn't saved
};

struct Question {
    const char* name;
    Met met;
    const char* says; // among what the user is asked
    std::function<void(SetList&)> act;
};
// googletest finds this by the type of the argument and prints the name instead of the bytes of
// the object.
void PrintTo(const Question& each, std::ostream* out) { *out << each.name; }

const auto click = [](const char* key) { return [key](SetList& s) { s.clickInMaster(key); }; };
const char* const fetches = "What is heard stays as it is";

// A library file beside the list, which isn't saved.
void fillFile(SetList& s) {
    for (const int scene : {1, 3}) {
        QObject* entry = nullptr;
        s.desk.api->MAPI_libraryInfo(kSceneLibrary, scene, &entry, nullptr, true, 0);
        entry->setProperty("lib_store", 0);
    }
    s.desk.api->MAPI_setLibraryModified(kSceneLibrary, true);
}
void copyFromFile(SetList& s) {
    fillFile(s);
    CListWidge& file = s.list("cListFile");
    s.listWindow().activateWindow();
    file.setFocus();
    for (const int row : {0, 1, 2})
        file.selectionModel()->select(file.model()->index(row, 0),
                                      QItemSelectionModel::Select | QItemSelectionModel::Rows);
    QTest::keyClick(&file, Qt::Key_C, Qt::ControlModifier);
}

// The names become part of the test names, so they are plain letters and each occurs once.
const Question questions[] = {
    {"Online", Met::Never, fetches, click("online_offline_btn")},
    {"ReSynchronize", Met::Never, fetches, click("resync_btn")},
    {"ReSynchronizeAfterABreak", Met::BeforeABreak, fetches, click("resync_btn")},
    {"ReSynchronizeAsLastTime", Met::InStep, "Nothing takes that back",
     [](SetList& s) {
         // With this preference the same key asks another question than in the rows above.
         s.desk.preferences.PQ_set(preference::SyncToConsole, 1);
         s.clickInMaster("resync_btn");
     }},
    {"StoreWhileUnsure", Met::Unsure, "another mix since the break",
     [](SetList& s) { s.pressInMaster("scene_store_btn", 2); }},
    {"RecallOfWhatTheConsoleLacks", Met::ForTheMix, "has to be sent first",
     [](SetList& s) { s.pressInMaster("scene_recall_btn", 1); }},
    {"RowsOfAFileDropped", Met::InStep, "are replaced",
     [](SetList& s) { copyFromFile(s), s.hoverCopied(SetList::Onto, 1), s.drop(); }},
    {"RowsOfAFilePasted", Met::InStep, "are replaced",
     [](SetList& s) {
         copyFromFile(s), s.choose(1);
         QTest::keyClick(&s.list(), Qt::Key_V, Qt::ControlModifier);
     }},
    {"Clear", Met::InStep, "are removed", [](SetList& s) { s.choose(1, 9), s.press("onoffClear"); }},
    {"OpenSessionBesideALibraryFile", Met::InStep, "what isn't saved of the library file is lost",
     [](SetList& s) { fillFile(s), s.desk.api->document().DSL_load(nullptr, 0); }},
    {"NewSession", Met::InStep, "Save changes", [](SetList& s) { s.desk.api->document().DSL_newDocument(); }},
    {"Quit", Met::InStep, "Save changes",
     [](SetList& s) { s.desk.api->document().DSL_discardCurrentDocument(nullptr, 0); }},
};

class ReturnAlone : public testing::TestWithParam<std::tuple<Question, Qt::Key>>, public SetList {
protected:
    // The confirmations are switched on, or there might be no question to answer. Files go to the
    // temporary folder, where files() looks for them.
    ReturnAlone() {
        for (const preference::Id question : {preference::ConfirmStore, preference::ConfirmRecall})
            desk.preferences.PQ_set(question, 1);
        changeUserSetting("files/folder", folder.path());
    }
    void storeHere(int kind, int number) {
        // The two sides store different levels: scene 2 is 302 here and 602 at the console.
        desk.set(kInputFader, kFader, 0, 300 + number);
        entry(kind, number).setProperty("lib_store", 0);
    }
    void storeThere(int kind, int number) {
        desk.console.setValue({kInputFader, kFader, 0}, 600 + number);
        desk.store.memory().library(kind)->Store(0, 0, number, Change::None);
    }
    void work() {
        // Scene 1 is stored only here, scene 3 only there, and scene 2 on both sides with
        // different content. Of the presets 60 is stored only here and 61 only there.
        for (const int scene : {1, 2}) storeHere(kSceneLibrary, scene), storeThere(kSceneLibrary, scene + 1);
        storeHere(kInputEQLibrary, 60), storeThere(kInputEQLibrary, 61);
    }
    // For a break meetConsole() comes before work(), so that the sides part afterwards; for being
    // in step it comes after it. Scene 9 is stored last and is still unsaved.
    void meet(Met when) {
        if (when == Met::BeforeABreak) {
            meetConsole();
            desk.api->switchOnline(0, Online::Answers);
        }
        work();
        if (when == Met::InStep) {
            meetConsole();
            storeHere(kSceneLibrary, 9);
        }
        if (when == Met::ForTheMix || when == Met::Unsure) {
            desk.switchOn();
            desk.goOnline();
            // Leaves the libraries out, so their entries still differ although both sides are
            // online.
            EXPECT_EQ(desk.synchronise(false, IMemAPIxtnd::WithoutLibraries), S_OK);
            rest();
        }
        if (when == Met::Unsure) {
            // The comparing is paused before the break, so that nothing has been compared when the
            // console responds again.
            desk.paused.emplace(desk.api->agreement().comparer());
            desk.api->switchOnline(0, Online::Answers);
        }
        desk.api->document().consoleResponded();
        rest();
    }
    // Loading replaces what is here, so the caller has to read here() before this.
    std::vector<Holdings> files() {
        std::vector<Holdings> all;
        for (QDirIterator file(folder.path(), {"*.KTD"}); file.hasNext();) {
            desk.api->document().DSL_setDocumentDirty(false); // or it would be saved first
            EXPECT_EQ(desk.api->document().DSL_loadFile(nullptr, file.next()), S_OK);
            all.push_back(here());
        }
        return all;
    }
    Holdings here() {
        const MemLocker lock(*desk.api);
        return holdingsOf(desk.api->image());
    }
    Holdings there() { return holdingsOf(desk.store.memory()); }

    QTemporaryDir folder;
};

TEST_P(ReturnAlone, LosesNothing) {
    const auto& [question, key] = GetParam();
    meet(question.met);
    // Taken after meet(), which may have moved records itself and isn't what is tested.
    const Holdings hereBefore = here(), thereBefore = there();
    {
        // Goes at the end of the block, so it presses nothing while the files are loaded below.
        const OneKey user(key);
        question.act(*this);
        rest();
        // Without this the test would also pass if no question came.
        EXPECT_TRUE(user.asked.join('\n').contains(question.says)) << user.asked.join('\n').toStdString();
    }
    // The console has to keep everything itself, while what was here may be in a file instead.
    EXPECT_EQ(missingOf(thereBefore, {there()}), "");
    std::vector<Holdings> kept{here()};
    for (Holdings& file : files()) kept.push_back(std::move(file));
    EXPECT_EQ(missingOf(hereBefore, kept), "");
}

// Twelve questions with two keys each make 24 tests, with names such as OnlineReturn.
INSTANTIATE_TEST_SUITE_P(At, ReturnAlone,
                         testing::Combine(testing::ValuesIn(questions),
                                          testing::Values(Qt::Key_Return, Qt::Key_Escape)),
                         [](const auto& each) {
                             const bool isReturn = std::get<Qt::Key>(each.param) == Qt::Key_Return;
                             return std::get<Question>(each.param).name +
                                    std::string(isReturn ? "Return" : "Escape");
                         });

} // namespace
