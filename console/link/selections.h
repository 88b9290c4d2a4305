#pragma once

#include "console/schema/parameters.h"

// Which channel the console or its cue shows is each side's own affair, unless the user wants them coupled.
constexpr bool isSelection(int element, int parameter) {
    return (element == kBackupKeySelect && (parameter == kKeySelectSelCh || parameter == kKeySelectIn)) ||
           (element == kSetupCueKeyIn && parameter == kCueOn);
}

// The parameters that hold which channel is selected; each runs over the channels of its range.
constexpr bool isChannelSelection(int element, int parameter) {
    return element == kBackupKeySelect && parameter >= kKeySelectSelCh && parameter < kKeySelectSelCh + 16;
}
