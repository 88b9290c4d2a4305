#pragma once

#include "memapi/parameternamed.h"

#include <span>

// One parameter of the first channels of its module.
struct NamedRun {
    ParameterNamed parameter;
    int channels = 1;
    bool onlyExisting = false; // leaves out the inputs that a smaller console lacks
};

// Done by the keys "set all" and "clear all", as one step of undo.
void setAll(IMemAPI& api, std::span<const NamedRun> runs, int value);
