#pragma once

#include "memapi/vocabulary.h"

#include <QString>

#include <array>

namespace library {

// The columns of a list, see ListColumns. A "*" in the widths stands for what the others leave free.
struct Columns {
    const char* titles = "No.;TITLE";
    const char* widths = "35.3;*.0";
};

// A library that has a window. Those without a name have no entries to show.
struct Kind {
    LibraryNumber number;
    const char* name = nullptr;
    unsigned char fileCode = 0; // of its records in files
    Columns main;
    Columns detail = {nullptr, nullptr}; // the same ones, as a second list beside the first shows them

    bool hasEntries() const { return name; }
    bool hasDetail() const { return detail.titles; }
    QString fileTitle() const { return QString(name ? name : "???") + " Library"; }
    QString title() const {
        return number == kSceneLibrary ? "Scene Memory" : hasEntries() ? fileTitle() : QString();
    }
};

inline constexpr Columns plain{"No.;TITLE;R", "35.3;*.0;20.3"};
inline constexpr Columns typed{"No.;TITLE;R;TYPE", "35.3;*.0;20.3;100.0"};

inline constexpr std::array<Kind, 11> kinds{{
    {kSceneLibrary,
     "Scene",
     0x10,
     {",No.;,TITLE; ; ; ; ; ", "33.3;*.0;0;0;0:0:0:0:0:0:0:0;0;0"},
     {" ; ;@talvo_scen_bak_rock.png;COMMENT;FOCUS, : : : : : : : ;TIME STAMP;FADING",
      "0;0;20.6;*.0;33.6:33.6:33.6:33.6:33.6:33.6:33.6:33.6;130.6;56.6"}},
    {kInputPatchLibrary},
    {kOutputPatchLibrary},
    {kInputChannelLibrary, "Input Channel", 0x35, plain},
    {kOutputChannelLibrary, "Output Channel", 0x3D, typed},
    {kInputEQLibrary, "Input EQ", 0x31, plain},
    {kOutputEQLibrary, "Output EQ", 0x3C, plain},
    {kDynamicsLibrary, "Dynamics", 0x3E, {"No.;TITLE;R;TYPE;;", "35.3;*.0;20.3;105.0;20.0;20.0"}},
    {kGEQLibrary, "GEQ", 0x36, typed},
    {kEffectLibrary, "Effect", 0x34, plain},
    {kHeadAmpLibrary},
}};

} // namespace library
