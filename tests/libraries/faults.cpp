/*
 * Checks that a library operation interrupted by a failing write leaves the memory as it was. A
 * factory gives the memory elements that count their writes against one shared number and throw
 * when it is used up. The test repeats a step with one more write allowed each time, until it gets
 * through, and compares a snapshot of the memory after each failure. The number outlives the
 * fixture, so it has to be negative again before a test ends.
 */
#include "tests/libraries/fixture.h"

#include <new>

// Lets the writes to the memory fail one after the other, as they do when there is no room left.
namespace {

int writesLeft = -1; // negative: none fails

// Zero is not counted down further: with 2, two writes pass and the third throws, as does any
// later one, even one made while the operation is taking its changes back. That lasts until the
// test sets the number to -1.
void countWrite() {
    if (writesLeft < 0) return;
    if (writesLeft == 0) throw std::bad_alloc();
    --writesLeft;
}

class FailingElement : public CElement {
public:
    using CElement::CElement;
    // Counts before it writes, so a write that throws has not touched the value.
    int PutValue(int index, int parameter, std::int32_t value, ChangeKinds kinds) override {
        countWrite();
        return CElement::PutValue(index, parameter, value, kinds);
    }
    // Draws on the same number as PutValue, so writes of both sorts fail in the order in which
    // they come.
    void PutStoredValue(int index, int parameter, std::int32_t value, ChangeKinds kinds) override {
        countWrite();
        CElement::PutStoredValue(index, parameter, value, kinds);
    }
};

struct FailingFactory : CMemAPIFactory {
    std::unique_ptr<CElement> CreateElement(CMixerMemory& memory, int module) const override {
        return std::make_unique<FailingElement>(memory, module);
    }
};

} // namespace

class Faults : public testing::Test {
protected:
    // Runs with a negative number, so the set-up itself can't fail. The factory is a temporary and
    // gone after the call to Init.
    Faults() {
        memory.Init(1, nullptr, FailingFactory());
        memory.Reset(true);
    }

    // All that a user could miss afterwards.
    std::vector<std::byte> everything() {
        std::vector<std::byte> all;
        for (const StorageArea area : {StorageArea::Scene, StorageArea::Setup, StorageArea::Backup})
            all.insert(all.end(), memory.area(area).begin(), memory.area(area).end());
        for (const int number : {0, 1, 5})
            for (int entry = 0; entry <= memory.library(number)->GetMaxNumber(); ++entry) {
                // An entry without a record adds no bytes, so the flag behind it is what tells it
                // from one that has a record.
                const auto record = memory.library(number)->GetEntryRecord(entry);
                all.insert(all.end(), record.begin(), record.end());
                all.push_back(static_cast<std::byte>(record.empty()));
            }
        // What can be undone is part of the state too: a failed step must neither offer a new undo
        // nor lose the old one.
        all.push_back(static_cast<std::byte>(memory.library(0)->CanUndo()));
        return all;
    }

    CMixerMemory memory;
};

TEST_F(Faults, NoOperationLeavesHalfAChange) {
    CLibraryBase &scenes = *memory.library(0), &patches = *memory.library(1),
                 &equalisers = *memory.library(5);
    // Gives the live values a new look, so that the next store or recall has something to change:
    // 300 puts the faders at 300 to 319 and the gain at 30.
    const auto change = [&](int value) {
        for (int i = 0; i < 20; ++i) memory.SetValueOf(kInputFader, i, kFader, value + i, Change::None);
        memory.SetValueOf(kInputEQ, 3, kEQ1G, value / 10, Change::None);
        memory.SetValueOf(kPatchInInput, 3, 0, value % 50, Change::None);
    };
    struct Step {
        const char* what;
        std::function<int()> run;
        // Zero leaves the live values as the step before left them.
        int valuesBefore = 0;
    };
    // The steps build on each other and can't be reordered: the recall needs the scene stored at
    // 300, each undo the operation just before it, and the paste what was cut. Each must also
    // change something that everything() sees.
    const Step steps[] = {
        {"store", [&] { return scenes.Store(0, 0, 5, Change::All); }},
        {"store another", [&] { return scenes.Store(0, 0, 300, Change::All); }, 300},
        {"store over it", [&] { return scenes.Store(0, 0, 5, Change::All); }, 400},
        {"undo of the store", [&] { return scenes.StoreUndo(Change::All); }},
        {"recall", [&] { return scenes.Recall(0, 0, 300, Change::All); }},
        {"undo of the recall", [&] { return scenes.RecallUndo(Change::All); }},
        {"copy", [&] { return scenes.EditCopy(5, Change::All); }},
        {"insert", [&] { return scenes.EditInsert(3, Change::All); }},
        {"undo of the insertion", [&] { return scenes.EditUndo(Change::All); }},
        {"cut", [&] { return scenes.EditCut(5, false, Change::All); }},
        {"undo of the cut", [&] { return scenes.EditUndo(Change::All); }},
        {"paste", [&] { return scenes.EditPaste(300, Change::All); }},
        {"clear", [&] { return scenes.EditClear(300, false, Change::All); }},
        {"value of a scene",
         [&] {
             return scenes.SetEntryParam(5, {kMixPair, 0, 4}, 1, Change::All);
         }},
        {"store of a patch", [&] { return patches.Store(0, 0, 1, Change::All); }},
        {"recall of a patch", [&] { return patches.Recall(0, 0, 1, Change::All); }, 500},
        {"store of an equaliser", [&] { return equalisers.Store(0, 3, 77, Change::All); }},
        {"recall of an equaliser", [&] { return equalisers.Recall(0, 9, 77, Change::All); }},
    };
    change(100);
    for (const Step& step : steps) {
        if (step.valuesBefore) change(step.valuesBefore);
        std::vector<std::byte> before;
        int failures = 0;
        // The count of failures is also the number of writes allowed. A step that needs three
        // writes throws with 0, 1 and 2, and gets through with 3.
        for (;; ++failures) {
            // Ends the loop for a step that would go on failing however many writes it has.
            ASSERT_LT(failures, 2000) << step.what;
            // Taken anew in each round, so that after the loop it shows the state just before the
            // run that succeeded.
            before = everything();
            writesLeft = failures;
            try {
                const int result = step.run();
                // Has to come before the assertion, which leaves the test at once if it fails and
                // would let the writes of later tests throw.
                writesLeft = -1;
                ASSERT_EQ(result, Mem::Done) << step.what;
                break;
            } catch (const std::bad_alloc&) {
                writesLeft = -1;
                ASSERT_TRUE(everything() == before) << step.what << ", write " << failures;
            }
        }
        // A step that changed nothing would have passed the comparisons above without proving
        // anything.
        EXPECT_TRUE(everything() != before) << step.what;
        // An operation may switch these for its own work; an exception on the way must not leave
        // them switched.
        EXPECT_TRUE(memory.contextIsLive() && memory.client().applyRules && !memory.client().suppressNotify);
        EXPECT_FALSE(scenes.GetLastOperation());
    }
}
