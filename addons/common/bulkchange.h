#pragma once

#include <span>

class IMemAPI;

// One parameter of the first channels of its module.
struct ParameterRun {
    const char* parameter; // "kModule/kParameter"
    int channels = 1;
    bool onlyExisting = false; // leaves out the inputs that a smaller console lacks
};

// What the keys "set all" and "clear all" do: one step of undo.
void setAll(IMemAPI& api, std::span<const ParameterRun> runs, int value);
