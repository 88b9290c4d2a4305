#pragma once

#include "memapi/imemapixtnd.h"

// What a transfer of the libraries takes from the side that it changes.
struct TransferLoss {
    LibraryEntries entries;    // nothing takes their place, or another one
    LibraryEntries uncompared; // what takes their place may be another one
};

TransferLoss lossOf(bool toConsole, const SessionEntries& here, const LibraryEntries& there);

// What is in the first and not in the second.
LibraryEntries without(LibraryEntries all, const LibraryEntries& some);
