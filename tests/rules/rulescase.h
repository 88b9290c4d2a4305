/*
 * Gives the rule tests one shared console memory and a way to describe a case as data. Building
 * the memory is done once; after that fresh() copies saved images back and clears the marks, so
 * that tests don't see each other's changes. check() stores the values of a case without rules,
 * sends one change through the rules and compares the answer, the values and the marks.
 */
#pragma once

#include "console/SourceFiles/rules/channelkind.h"

#include <gtest/gtest.h>

// Parameters of a send.
constexpr int on(int bus) { return sendParameter(bus, kSendOn); }
constexpr int pos(int bus) { return sendParameter(bus, kSendPos); }
constexpr int level(int bus) { return sendParameter(bus, kSendLevel); }

struct Value {
    Module module;
    int index;
    int parameter;
    std::int32_t value;
};

// A change, and what must be true afterwards.
struct RulesCase {
    const char* what;
    std::vector<Value> before;
    Value change;
    std::vector<Value> after;
    // Unchanged as an answer does not promise untouched memory: some cases expect it together with
    // a new value.
    int answer = Mem::Done;
    std::vector<At> sent = {}; // all that the rules leave marked for the console
};

// A memory after a reset, shared by all tests and put back before each case.
class Console {
public:
    // Leaves the memory as it is, so that a test can look at what the last check() left behind.
    static Console& current() {
        static Console console;
        return console;
    }
    // Returns the same object each time, so older references see the restored values too.
    static Console& fresh() {
        current().restore();
        return current();
    }

    CMixerMemory memory;

    // Reads what is stored, without the detours to other parameters that GetValue takes.
    int get(At at) { return memory[at.module].GetRawValue(at.index, at.parameter); }
    void put(const Value& value) { // without rules, ranges and marks
        // A failed assertion leaves only this function: the value is not stored, and the test goes
        // on but counts as failed.
        ASSERT_TRUE(memory[value.module].has(value.index, value.parameter));
        memory.SetValueOf(value.module, value.index, value.parameter, value.value, Change::None);
    }
    int change(const Value& value, ChangeKinds kinds = Change::FromConsole) {
        return memory[value.module].SetValueInternal(value.index, value.parameter, value.value, kinds,
                                                     kFromApi);
    }
    bool isMarked(At at, ChangeKinds kind) {
        return memory[at.module].IsChanged(at.index, at.parameter, kind);
    }
    int markedForConsole() {
        int count = 0;
        // Asking the module first saves the walk through all its values when it has no marks.
        for (int m = 0; m < kModuleCount; ++m)
            for (int p = 0; p < memory[m].parameters() && memory[m].HasChangeKinds(Change::Console); ++p)
                for (int i = 0; i < memory[m].instances(); ++i)
                    count += memory[m].IsChanged(i, p, Change::Console);
        return count;
    }

private:
    // The order ties each area to its image in images, which is found by the same index.
    static constexpr StorageArea areas[] = {StorageArea::Scene, StorageArea::Setup, StorageArea::Backup};

    Console() {
        memory.Init();
        memory.Reset(true);
        // Has to come before the images are taken, so that every restore brings the raised flag
        // back.
        put({kBackupLibrary, 0, kLibEditFlag, 1}); // raised by the first edit, which would be one more mark
        for (const StorageArea area : areas) {
            const auto bytes = memory.area(area);
            images.emplace_back(bytes.begin(), bytes.end());
        }
    }
    void restore() {
        for (std::size_t i = 0; i < images.size(); ++i)
            std::copy(images[i].begin(), images[i].end(), memory.area(areas[i]).begin());
        // Copying bytes sets no marks but clears none either, so those of the last case are
        // removed here.
        for (int m = 0; m < kModuleCount; ++m) memory[m].ResetChangeBitmaps(Change::All);
    }

    std::vector<std::vector<std::byte>> images;
};

inline void check(const RulesCase& expected) {
    SCOPED_TRACE(expected.what);
    Console& console = Console::fresh();
    for (const Value& value : expected.before) console.put(value);
    EXPECT_EQ(console.change(expected.change), expected.answer);
    for (const Value& value : expected.after)
        EXPECT_EQ(console.get({value.module, value.index, value.parameter}), value.value)
            << ElementDesc[value.module].name << ' ' << value.index << ' '
            << ElementDesc[value.module].parameters[value.parameter].name;
    for (const At& at : expected.sent)
        EXPECT_TRUE(console.isMarked(at, Change::Console)) << ElementDesc[at.module].name;
    // Together with the loop above, the count makes sent exact: one mark too many fails as well as
    // a missing one. put() leaves no marks, so they all come from the change.
    EXPECT_EQ(console.markedForConsole(), static_cast<int>(expected.sent.size()));
    EXPECT_FALSE(console.memory.cueUpdateInProgress);
}

inline void check(std::initializer_list<RulesCase> cases) {
    for (const RulesCase& expected : cases) check(expected);
}
