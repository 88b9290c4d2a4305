/*
 * Gives the library and collection tests a memory that has just been reset, short ways to its
 * values, and a list of the events it tells. The list is static and shared by the tests, so the
 * constructor empties it.
 */
#pragma once

#include "console/SourceFiles/libraries/sceneitems.h"
#include "console/SourceFiles/mem_mixer.h"

#include <gtest/gtest.h>

#include <algorithm>

class LibraryTest : public testing::Test {
protected:
    LibraryTest() {
        memory.Init();
        memory.Reset(true);
        // Added after the reset, whose events are thus not recorded. The lambda captures nothing,
        // so it can reach the list only because that is static.
        memory.AddCallbackToAll(~0u, [](const MemEventRecord& event) { events.push_back(event); });
        events.clear();
    }

    CLibraryBase& library(int number) { return *memory.library(number); }
    int get(int module, int index = 0, int parameter = 0) {
        return memory[module].GetRawValue(index, parameter);
    }
    void put(int module, int index, int parameter, int value) {
        memory.SetValueOf(module, index, parameter, value, Change::None);
    }
    int noted(int parameter, int number = kSceneLibrary) { return get(kBackupLibrary, number, parameter); }

    // A scene that the first fader tells from others.
    void store(int entry, int fader) {
        put(kInputFader, 0, kFader, fader);
        // A failed assertion leaves this helper, not the test that called it.
        ASSERT_EQ(library(kSceneLibrary).Store(0, 0, entry, Change::All), Mem::Done);
    }
    // -1 for an entry that is not in use
    int faderOf(int entry) {
        return library(kSceneLibrary).GetEntryField(entry, {kInputFader, kFader}).value_or(-1);
    }
    // A copy, which stays the same when the entry changes later.
    std::vector<std::byte> recordOf(int number, int entry) {
        const auto record = library(number).GetEntryRecord(entry);
        return {record.begin(), record.end()};
    }

    // Finds the first event of this sort. The pointer leads into the list and is void once that
    // grows or is cleared.
    static const MemEventRecord* told(MemEvent event) {
        for (const MemEventRecord& each : events)
            if (each.event == event) return &each;
        return nullptr;
    }

    inline static std::vector<MemEventRecord> events;
    CMixerMemory memory;
};
