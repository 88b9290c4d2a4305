#pragma once

#include "memapi/imemapi.h"

#include <span>

struct ParameterChange {
    IMemAPI::TSingleBaseAddress at;
    int value;
};

// Begins a step of undo for these changes and all that follows from them, for those who make them in another
// way.
void keepForUndo(IMemAPI& memory, std::span<const ParameterChange> changes);

// Changes many values as if the user had, with all their rules; a single step undoes them all. Under the
// memory's lock, which it takes itself if need be.
void changeTogether(IMemAPI& memory, std::span<const ParameterChange> changes);
