#pragma once

#include <optional>

class CMixerMemory;

// Where in the memory an entry of a library belongs.
struct LibraryDestination {
    int kind = 0;    // of record
    int channel = 0; // bus or rack of that kind

    bool operator==(const LibraryDestination&) const = default;
};

// Channels are numbered as they are selected on the console: 56 inputs, 16 mixes, 8 matrices, 3 outputs;
// racks from 0. The variant chooses between the two dynamics of an input. Nothing where the library doesn't
// fit.
std::optional<LibraryDestination> recallDestination(int library, int channel, int variant);
// The same for what is selected on the console now.
std::optional<LibraryDestination> selectedDestination(const CMixerMemory& memory, int library, int variant);
