#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <array>
#include <cstddef>
#include <vector>

class CMixerMemory;

// Copies the present state of the console, and pastes chosen parts of it into stored scenes. What is chosen
// stands in the memory: channels in kSetupGlobalPasteChSel..., settings in kSetupGlobalPasteFilter...
class CGlobalPaste {
public:
    explicit CGlobalPaste(CMixerMemory& memory)
        : memory(memory) {}

    // Of what a paste is about; each has its own channels or none.
    enum Kind { Inputs, Outputs, RacksAndDCAs, PatchesAndNames };

    bool HasData() const { return !copied.empty(); }
    // Both return Mem::Done or another code of that namespace, and change nothing unless it is Done.
    int Copy(ChangeKinds, Origin = kFromRule);
    int Paste(int kind, int entry, ChangeKinds, Origin = kFromRule);

private:
    // The head amp that fed an input.
    struct HeadAmpSetting {
        std::int32_t phantom = 0, gain = 0;
    };

    CMixerMemory& memory;
    std::vector<std::byte> copied; // a scene's record
    std::array<HeadAmpSetting, 56> headAmps = {};
};
