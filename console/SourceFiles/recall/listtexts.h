#pragma once

#include "console/SourceFiles/memorytypes.h"
#include "schema/parameters.h"

#include <string>
#include <string_view>

class CMixerMemory;

// -- an interface for others: nothing in this program uses what follows --

// Names, library titles and patches as lines of comma-separated text.
//
// A list consists of sections, each headed by a line of its own. The writers append rows to a text, the
// readers take them from the beginning of one. Lines end with CR LF; a reader pays no attention to LF and
// tabs.
//
//     _01,Kick               a name of four characters, counted from the first instance
//     _012,Sunday morning    the title of a library entry, nothing behind the comma for an empty one
//     CH 1,AD 1              a destination and the source that is patched to it

inline constexpr int kCsvSections = 17;
std::string_view csvHeader(int section);
int csvSectionSize(int section); // in bytes, when all of its rows are there
int csvTitleSectionSize(CMixerMemory&, int library, int section);

void csvWriteNames(CMixerMemory&, Module, int first, int count, std::string& text);
void csvWriteTitles(CMixerMemory&, int library, std::string& text);

enum class PatchList { Inputs = 138, Outputs = 150 };
void csvWritePatches(CMixerMemory&, PatchList, std::string& text);

// The readers return Mem::Done, or kNothingRead when no line was good. Names and titles are taken line by
// line, patches only when every line has the destination that belongs there; an unknown source leaves its
// patch as it was.
inline constexpr int kNothingRead = -17;
int csvReadNames(CMixerMemory&, Module, int first, int count, std::string_view& text);
int csvReadTitles(CMixerMemory&, int library, std::string_view& text);
int csvReadPatches(CMixerMemory&, PatchList, std::string_view& text);
