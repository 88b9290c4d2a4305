#pragma once

#include "memapi/vocabulary.h"

#include <QString>

#include <array>

namespace library {

// A library that has a window. Those without a name have no entries to show.
struct Kind {
    LibraryNumber number;
    const char* name = nullptr;
    unsigned char fileCode = 0; // of its records in files

    bool hasEntries() const { return name; }
    QString fileTitle() const { return QString(name ? name : "???") + " Library"; }
    QString title() const {
        return number == kSceneLibrary ? "Scene Memory" : hasEntries() ? fileTitle() : QString();
    }
};

inline constexpr std::array<Kind, 11> kinds{{
    {kSceneLibrary, "Scene", 0x10},
    {kInputPatchLibrary},
    {kOutputPatchLibrary},
    {kInputChannelLibrary, "Input Channel", 0x35},
    {kOutputChannelLibrary, "Output Channel", 0x3D},
    {kInputEQLibrary, "Input EQ", 0x31},
    {kOutputEQLibrary, "Output EQ", 0x3C},
    {kDynamicsLibrary, "Dynamics", 0x3E},
    {kGEQLibrary, "GEQ", 0x36},
    {kEffectLibrary, "Effect", 0x34},
    {kHeadAmpLibrary},
}};

} // namespace library
