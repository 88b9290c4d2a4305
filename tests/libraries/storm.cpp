#include "tests/libraries/fixture.h"

#include <cstdlib>
#include <random>

namespace {

struct Entry {
    bool used = false;
    int value = -1;
    std::string title = std::string(16, ' ');
    bool isProtected = false;

    bool operator==(const Entry&) const = default;
};

// A library as a plain list. One value stands for the whole record.
class Model {
public:
    Model(int last, int lastPreset, bool isSceneList)
        : entries(last + 1)
        , lastPreset(lastPreset)
        , isSceneList(isSceneList) {}

    std::vector<Entry> entries;

    int last() const { return static_cast<int>(entries.size()) - 1; }
    int refusal(int e, bool force = false) const {
        if (e < 0 || e > last()) return Mem::OutOfRange;
        if (e <= lastPreset) return Mem::ReadOnlyPreset;
        return entries[e].isProtected && !force ? Mem::ProtectedEntry : Mem::Done;
    }

    int editRefusal(int e, bool force = false) const {
        return e <= lastPreset ? int(Mem::OutOfRange) : refusal(e, force);
    }

    int store(int e, int value, const std::string& title) {
        if (const int code = refusal(e)) return code;
        if (edit && (entries[e].used || e == editEntry || e == last())) edit = 0;
        undoOfStore.reset();
        if (isSceneList && entries[e].used) undoOfStore = {e, entries[e]};
        entries[e] = {true, value, title};
        return Mem::Done;
    }
    int undoStore() {
        if (!undoOfStore) return Mem::NotAvailable;
        auto& [e, entry] = *undoOfStore;
        if (const int code = refusal(e)) return code;
        std::swap(entries[e], entry);
        return Mem::Done;
    }
    int load(int e, const Entry& entry, bool force) {
        if (const int code = refusal(e, force)) return code;
        entries[e] = entry;
        edit = 0;
        if (undoOfStore && undoOfStore->first == e) undoOfStore.reset();
        return Mem::Done;
    }
    int setTitle(int e, const std::string& title) {
        if (e >= 0 && e <= last() && e > lastPreset && !entries[e].used) return Mem::NotAvailable;
        if (const int code = refusal(e)) return code;
        entries[e].title = title;
        return Mem::Done;
    }
    int protect(int e, bool on) {
        if (e >= 0 && e <= last() && e > lastPreset && !entries[e].used) return Mem::NotAvailable;
        if (const int code = refusal(e, true)) return code;
        entries[e].isProtected = on;
        return Mem::Done;
    }
    int clear(int e, bool force) {
        if (!isSceneList && e >= 0 && e <= last() && e > lastPreset && !entries[e].used)
            return Mem::BadChecksum;
        if (const int code = isSceneList ? editRefusal(e, force) : refusal(e)) return code;
        if (isSceneList) begin(Cleared, e);
        entries[e] = {};
        return Mem::Done;
    }
    int copy(int e) {
        if (!isSceneList) return Mem::NotAvailable;
        if (e < 0 || e > last()) return Mem::OutOfRange;
        if (!entries[e].used) return Mem::BadChecksum;
        copied = entries[e];
        copied->isProtected = false;
        undoOfStore.reset();
        return Mem::Done;
    }
    int paste(int e) {
        if (!isSceneList) return Mem::NotAvailable;
        if (const int code = refusal(e)) return code;
        if (!copied) return Mem::NotAvailable;
        begin(Pasted, e);
        entries[e] = *copied;
        return Mem::Done;
    }
    int cut(int e, bool force) {
        if (!isSceneList) return Mem::NotAvailable;
        if (const int code = editRefusal(e, force)) return code;
        begin(Cut, e);
        copied = entries[e];
        entries.erase(entries.begin() + e);
        entries.emplace_back();
        return Mem::Done;
    }
    int insert(int e) {
        if (!isSceneList) return Mem::NotAvailable;
        if (const int code = editRefusal(e)) return code;
        if (entries.back().isProtected) return Mem::ProtectedEntry;
        if (!copied) return Mem::NotAvailable;
        begin(Inserted, e);
        before = entries.back();
        entries.pop_back();
        entries.insert(entries.begin() + e, *copied);
        return Mem::Done;
    }
    int undoEdit() {
        if (!edit) return Mem::NotAvailable;
        const int e = editEntry;
        if (entries[e].isProtected || (edit == Cut && entries.back().isProtected)) return Mem::ProtectedEntry;
        if (edit == Cut) {
            entries.pop_back();
            entries.insert(entries.begin() + e, before);
        } else if (edit == Inserted) {
            entries.erase(entries.begin() + e);
            entries.push_back(before);
        } else {
            entries[e] = before;
        }
        edit = 0;
        undoOfStore.reset();
        return Mem::Done;
    }

private:
    enum { Cut = 1, Cleared, Inserted, Pasted };

    void begin(int kind, int e) {
        edit = kind;
        editEntry = e;
        before = entries[e];
        undoOfStore.reset();
    }

    const int lastPreset;
    const bool isSceneList;
    int edit = 0, editEntry = 0;
    Entry before;
    std::optional<Entry> copied;
    std::optional<std::pair<int, Entry>> undoOfStore;
};

} // namespace

class LibraryStorm : public LibraryTest {
protected:
    struct Subject {
        int library;
        ParamAddress value; // that tells the entries apart
        Model model;
    };

    int number(const Subject& subject) {
        const int last = subject.model.last();
        switch (random() % 12) {
        case 0:
            return last + static_cast<int>(random() % 3) - 1;
        case 1:
            return static_cast<int>(random() % 3) - 1;
        case 2:
            return static_cast<int>(random());
        default: // a few that are used again and again
            return static_cast<int>(LibraryDesc[subject.library].lastPreset + random() % 20);
        }
    }

    Entry stored(const Subject& subject, int e) {
        const CLibraryBase& from = library(subject.library);
        if (!from.IsEntryUsed(e)) return {};
        return {from.IsEntryUsed(e, true), from.GetEntryField(e, subject.value).value_or(-1),
                *from.GetTitle(e), from.IsProtected(e)};
    }

    void compare(const Subject& subject) {
        for (int e = LibraryDesc[subject.library].lastPreset + 1; e <= subject.model.last(); ++e)
            ASSERT_EQ(stored(subject, e), subject.model.entries[e])
                << "library " << subject.library << ", entry " << e;
    }

    void step(Subject& subject) {
        CLibraryBase& real = library(subject.library);
        Model& model = subject.model;
        const int e = number(subject);
        const bool force = random() % 4 == 0;
        const std::string title = "T" + std::to_string(random() % 100000 + 100000) + "         ";
        const int value = static_cast<int>(random() % 30);
        switch (const int kind = static_cast<int>(random() % 16)) {
        case 0:
        case 1:
        case 2:
            put(subject.value.module, 0, subject.value.parameter, value);
            real.SetEntryTitle(kNoEntry, title, Change::None);
            // The numbers of the scenes that a recall takes mean more than their entries.
            ASSERT_EQ(real.Store(0, 0, e, Change::All), model.store(e, value, title));
            break;
        case 3:
            if (e > LibraryDesc[subject.library].lastPreset && e <= model.last()) {
                const Entry& entry = model.entries[e];
                ASSERT_EQ(real.Recall(0, 0, e, Change::All), entry.used ? Mem::Done : Mem::BadChecksum);
                if (entry.used) {
                    ASSERT_EQ(get(subject.value.module, 0, subject.value.parameter), entry.value);
                }
            }
            break;
        case 4:
            ASSERT_EQ(real.StoreUndo(Change::All), model.undoStore());
            break;
        case 5:
        case 6: {
            std::vector<std::byte> record(real.GetRecordSize());
            const int from = number(subject);
            const bool exists = from > LibraryDesc[subject.library].lastPreset && from <= model.last();
            if (!exists || !model.entries[from].used) break;
            ASSERT_EQ(real.ExportEntry(from, record), Mem::Done);
            if (kind == 5) {
                record[kRecordHeaderSize + random() % (real.GetKindRecordSize(0) - kRecordHeaderSize)] ^=
                    std::byte{4};
                const int refused = model.refusal(e, force);
                ASSERT_EQ(real.LoadEntry(e, record, Change::All, force),
                          refused ? refused : Mem::BadChecksum);
            } else {
                const Entry copy = model.entries[from];
                ASSERT_EQ(real.LoadEntry(e, record, Change::All, force), model.load(e, copy, force));
            }
            break;
        }
        case 7:
            ASSERT_EQ(real.SetEntryTitle(e, title, Change::All), model.setTitle(e, title));
            break;
        case 8:
            ASSERT_EQ(real.SetAttribute(e, force, Change::All), model.protect(e, force));
            break;
        case 9:
            ASSERT_EQ(subject.library == kSceneLibrary ? real.EditClear(e, force, Change::All)
                                                       : real.Clear(e, Change::All),
                      model.clear(e, force));
            break;
        case 10:
            // The initial scene is no part of the model.
            if (e > LibraryDesc[subject.library].lastPreset) {
                ASSERT_EQ(real.EditCopy(e, Change::All), model.copy(e));
            }
            break;
        case 11:
            ASSERT_EQ(real.EditPaste(e, Change::All), model.paste(e));
            break;
        case 12:
            ASSERT_EQ(real.EditCut(e, force, Change::All), model.cut(e, force));
            break;
        case 13:
            ASSERT_EQ(real.EditInsert(e, Change::All), model.insert(e));
            break;
        case 14:
            ASSERT_EQ(real.EditUndo(Change::All), model.undoEdit());
            break;
        case 15: {
            const int code = subject.model.refusal(e);
            if (code == Mem::Done && model.entries[e].used) {
                const int result = real.SetEntryField(e, subject.value, value);
                ASSERT_EQ(result, value == model.entries[e].value ? Mem::Unchanged : Mem::Done);
                model.entries[e].value = value;
            }
            break;
        }
        }
        if (e >= 0 && e <= model.last() && e > LibraryDesc[subject.library].lastPreset) {
            ASSERT_EQ(stored(subject, e), model.entries[e]) << e;
        }
    }

    // Another storm in every round of --gtest_shuffle --gtest_repeat=N.
    std::mt19937 random{4711u + testing::UnitTest::GetInstance()->random_seed()};
};

// TALVO_STORM=1000000 is for the night.
TEST_F(LibraryStorm, DoesWhatPlainListsDo) {
    const char* const wanted = std::getenv("TALVO_STORM");
    const int steps = wanted ? std::atoi(wanted) : 12000;
    Subject subjects[] = {{kSceneLibrary, {kInputFader}, {300, 0, true}},
                          {kInputEQLibrary, {kInputEQ, kEQ1Q}, {199, 40, false}}};
    for (int i = 0; i < steps && !HasFatalFailure(); ++i) {
        step(subjects[i % 3 == 0]);
        if (i % 1000 == 0) {
            for (const Subject& subject : subjects) compare(subject);
            events.clear();
        }
    }
    for (const Subject& subject : subjects) compare(subject);
}
