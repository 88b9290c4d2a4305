#pragma once

#include "console/SourceFiles/mem_mixer.h"

#include <gtest/gtest.h>

// A memory after power-up, of which nobody has yet to learn anything.
class MemoryTest : public testing::Test {
protected:
    MemoryTest() {
        memory.Init();
        memory.Reset(true);
        forgetChanges();
    }

    void forgetChanges() {
        for (int m = 0; m < kModuleCount; ++m) memory[m].ResetChangeBitmaps(Change::All);
        changed();
    }

    std::vector<ParamAddress> changed() {
        std::vector<ParamAddress> addresses;
        memory.takeChanged(addresses);
        return addresses;
    }

    CMixerMemory memory;
};
