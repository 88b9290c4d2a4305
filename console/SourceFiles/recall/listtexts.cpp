/*
 * Turns names, titles and patches into rows of text and back. Writers append to the caller's
 * string; readers take a view and move it past what they have used. Names and titles are read row
 * by row, in any order, and unusable rows are skipped. Patches must be complete and in the order
 * of patchRows, and are checked as a whole before the first one is stored. The lists of codes give
 * both the text of a source and, by position, its stored value.
 */
#include "console/SourceFiles/recall/listtexts.h"

#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/shorttext.h"

#include <algorithm>
#include <cstdio>

namespace {
constexpr int kNameSize = 4, kTitleSize = 16, kCodeSize = 4;
constexpr std::string_view kLineEnd = "\r\n";

// -- sections --

enum RowSize { kNameRow = 10, kTitleRow = 23, kPatchRow = 11 };
// The row sizes include the line end. A name row such as _01,Kick takes 4 + 4 + 2 = 10 characters,
// a title row 5 + 16 + 2 = 23, and a patch row 4 + 1 + 4 + 2 = 11.
struct Section {
    std::string_view header;
    int rows;
    RowSize rowSize;
};
// Callers name a section by its place here, so the order matters.
constexpr Section kSections[kCsvSections] = {
    {"IN,NAME", 48, kNameRow},
    {"ST,NAME", 8, kNameRow},
    {"FX,NAME", 8, kNameRow},
    {"DCA,NAME", 8, kNameRow},
    {"IN PATCH,SOURCE", 226, kPatchRow},
    {"OUT PATCH,SOURCE", 137, kPatchRow},
    {"SCENE,TITLE", 501, kTitleRow},
    {"IN PATCH LIB,TITLE", 100, kTitleRow},
    {"OUT PATCH LIB,TITLE", 100, kTitleRow},
    {"IN CH LIB,TITLE", 200, kTitleRow},
    {"OUT CH LIB,TITLE", 200, kTitleRow},
    {"IN EQ LIB,TITLE", 199, kTitleRow},
    {"OUT EQ LIB,TITLE", 199, kTitleRow},
    {"COMP LIB,TITLE", 199, kTitleRow},
    {"GEQ LIB,TITLE", 200, kTitleRow},
    {"FX LIB,TITLE", 199, kTitleRow},
    {"HA LIB,TITLE", 200, kTitleRow},
};

// -- numbered rows --

void writeNumber(std::string& text, int digits, int number) {
    // Number 7 becomes _07, with two digits and _007, with three.
    char row[16];
    std::snprintf(row, sizeof row, "_%0*d,", digits, number);
    text += row;
}

// The next line without what readers ignore; false at the end of the text.
bool nextLine(std::string_view& text, std::string& line) {
    if (text.empty()) return false;
    // Lines end at CR. The LF behind it begins the next line and is erased there, so a text that
    // ends with CR LF yields one last empty line, which readNumbered refuses. A last line without
    // CR runs to the end of the text.
    const std::size_t end = std::min(text.find('\r'), text.size());
    line = text.substr(0, end);
    std::erase_if(line, [](char c) { return c == '\n' || c == '\t'; });
    text.remove_prefix(std::min(end + 1, text.size()));
    return true;
}

struct NumberedRow {
    int number;
    std::string text;
};

// Blanks may stand before the row and before the comma.
std::optional<NumberedRow> readNumbered(std::string_view line, int digits, int size, char invalid) {
    // A line of blanks only gives npos, which the minimum turns into the whole rest.
    const auto skipBlanks = [&line] {
        line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
    };
    const auto skip = [&line](char expected) {
        const bool found = !line.empty() && line.front() == expected;
        if (found) line.remove_prefix(1);
        return found;
    };
    skipBlanks();
    if (!skip('_')) return {};
    NumberedRow row{0, {}};
    // Exactly this many digits must stand here. With two, _07, is read, but _7, fails at the comma
    // and _123, fails at the 3.
    for (int i = 0; i < digits; ++i, line.remove_prefix(1)) {
        if (line.empty() || line.front() < '0' || line.front() > '9') return {};
        row.number = 10 * row.number + line.front() - '0';
    }
    skipBlanks();
    // Nothing behind the comma means no row, so the rows that csvWriteTitles leaves empty for
    // unused entries don't come back as blank titles.
    if (!skip(',') || line.empty()) return {};
    row.text = line.substr(0, size);
    // Character 127 passes as valid; csvReadTitles uses it as the replacement.
    const auto isInvalid = [](unsigned char c) { return c < 32 || c > 127; };
    std::replace_if(row.text.begin(), row.text.end(), isInvalid, invalid);
    // Short text is filled with blanks: AB becomes AB and two blanks in a name.
    row.text.resize(size, ' ');
    return row;
}

// -- patches --

using Codes = std::vector<std::string>;

Codes operator+(Codes a, const Codes& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}
// AD 1, AD 2 ... AD10
Codes numbered(std::string_view prefix, int count) {
    Codes codes;
    for (int i = 1; i <= count; ++i) {
        std::string number = std::to_string(i);
        // Fills up to four characters: AD and 1 need one blank, AD and 10 none. Prefix and number
        // together must not be longer than four, because the count of blanks is unsigned.
        number.insert(0, kCodeSize - prefix.size() - number.size(), ' ');
        codes.push_back(std::string(prefix) + number);
    }
    return codes;
}
// RK1L, RK1R, RK2L ...
Codes leftAndRight(std::string_view prefix, int count) {
    Codes codes;
    for (int i = 1; i <= count; ++i)
        for (const char side : {'L', 'R'}) codes.push_back(std::string(prefix) + std::to_string(i) + side);
    return codes;
}
Codes slots() { return numbered("S1", 16) + numbered("S2", 16) + numbered("S3", 16); }

// The place in this list is the value that a patch parameter stores: NONE is 0, AD 1 is 1, AD48 is
// 48, AD1L is 49 and S1 1 is 57. Inserting or moving a code would change the meaning of stored
// patches.
const Codes& inputSources() {
    static const Codes codes =
        Codes{"NONE"} + numbered("AD", 48) + leftAndRight("AD", 4) + slots() + leftAndRight("RK", 8);
    return codes;
}
// Here too the place is the stored value: MX 1 is 1, MT 1 is 17, ST L is 25 and DI 1 is 31.
const Codes& outputSources() {
    static const Codes codes = Codes{"NONE"} + numbered("MX", 16) + numbered("MT", 8) +
                               Codes{"ST L", "ST R", "ST C", "MONL", "MONR", "MONC"} + numbered("DI", 48) +
                               numbered("IC", 48) + numbered("IM", 16) + numbered("IMT", 8) +
                               Codes{"IS L", "IS R", "IS C"} + numbered("CM", 16) + numbered("CMT", 8) +
                               Codes{"CS L", "CS R", "CS C", "CC L", "CC R"};
    return codes;
}

// The names of a module's patch points, running through all parameters of instance 0, then those
// of instance 1, and so on.
struct PatchRow {
    Module module;
    Codes destinations;
};
const std::vector<PatchRow>& patchRows(PatchList list) {
    // The order of modules is the order of rows in the text, for writing and reading alike.
    static const std::vector<PatchRow> inputs = {
        {kPatchInInput, numbered("CH", 48) + leftAndRight("ST", 4)},
        {kPatchInInsertInput, numbered("IC", 48) + leftAndRight("IS", 4)},
        {kPatchInInsertMix, numbered("IM", 16)},
        {kPatchInInsertMatrix, numbered("IMT", 8)},
        {kPatchInInsertStereo, {"IS L", "IS R", "IS C"}}};
    static const std::vector<PatchRow> outputs = {{kPatchOutOmniOutSrc, numbered("OM", 16)},
                                                  {kPatchOutSlotOutSrc, slots()},
                                                  {kPatchOutRackSrc, leftAndRight("RK", 8)},
                                                  {kPatchOutD2trSrc, {"2D L", "2D R"}}};
    return list == PatchList::Inputs ? inputs : outputs;
}

// Calls visit(element, instance, parameter, destination) in the order of the rows, until it returns false.
template <class Visit> bool forEachPatch(CMixerMemory& memory, PatchList list, Visit visit) {
    for (const PatchRow& row : patchRows(list)) {
        CElement& element = memory[row.module];
        auto destination = row.destinations.begin();
        // Ends with the shorter of the two, the module's values or the names, so values without a
        // name get no row.
        for (int i = 0; i < element.instances(); ++i)
            for (int p = 0; p < element.parameters() && destination != row.destinations.end(); ++p)
                if (!visit(element, i, p, *destination++)) return false;
    }
    return true;
}

// The source of a row, which must end with CR; its LF may be missing.
std::optional<std::string_view> readPatch(std::string_view& text, std::string_view destination) {
    // For CH 1,AD 5 the CR is at 9 and the destination has 4 characters, so the source is the 4
    // characters from place 5. On failure the text isn't moved.
    const std::size_t end = text.find('\r');
    if (end == text.npos || !text.starts_with(destination) || text.substr(destination.size(), 1) != ",")
        return {};
    const std::string_view source = text.substr(destination.size() + 1, end - destination.size() - 1);
    text.remove_prefix(end + 1);
    if (text.starts_with('\n')) text.remove_prefix(1);
    return source;
}
} // namespace

std::string_view csvHeader(int section) { return kSections[section].header; }

// The header line plus full rows: FX,NAME gives 7 + 2 + 8 * 10 = 89.
int csvSectionSize(int section) {
    const Section& row = kSections[section];
    return static_cast<int>(row.header.size() + kLineEnd.size()) + row.rows * row.rowSize;
}

// Starts from full rows and takes off 16 for each unused entry, whose row csvWriteTitles ends
// right after the comma.
int csvTitleSectionSize(CMixerMemory& memory, int library, int section) {
    const CLibraryBase& entries = *memory.library(library);
    int size = csvSectionSize(section);
    for (int entry = entries.GetFirstNumber(); entry <= entries.GetMaxNumber(); ++entry)
        if (!entries.IsEntryUsed(entry)) size -= kTitleSize;
    return size;
}

void csvWriteNames(CMixerMemory& memory, Module module, int first, int count, std::string& text) {
    for (int i = 0; i < count; ++i) {
        writeNumber(text, 2, i + 1);
        // A name is four characters in one value, the first in the highest byte: 0x4B69636B is
        // written as Kick.
        const auto name = static_cast<std::uint32_t>(memory[module].GetRawValue(first + i, 0));
        for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(name >> shift);
        text += kLineEnd;
    }
}

void csvWriteTitles(CMixerMemory& memory, int library, std::string& text) {
    const CLibraryBase& entries = *memory.library(library);
    for (int entry = entries.GetFirstNumber(); entry <= entries.GetMaxNumber(); ++entry) {
        writeNumber(text, 3, entry);
        if (entries.IsEntryUsed(entry)) text += entries.GetTitle(entry).value_or("");
        text += kLineEnd;
    }
}

void csvWritePatches(CMixerMemory& memory, PatchList list, std::string& text) {
    const Codes& sources = list == PatchList::Inputs ? inputSources() : outputSources();
    forEachPatch(memory, list, [&](const CElement& element, int i, int p, const std::string& destination) {
        // A value beyond the list is written as NONE. A negative one becomes a very large unsigned
        // number and ends there too.
        const auto source = static_cast<std::size_t>(element.GetRawValue(i, p));
        text += destination + ',' + sources[source < sources.size() ? source : 0];
        text += kLineEnd;
        return true;
    });
}

int csvReadNames(CMixerMemory& memory, Module module, int first, int count, std::string_view& text) {
    int result = kNothingRead;
    for (std::string line; nextLine(text, line);) {
        const auto row = readNumbered(line, 2, kNameSize, ' ');
        // Rows count from 1, so row 1 is instance first. When a number comes twice, the later row
        // is stored last.
        if (!row || row->number < 1 || row->number > count) continue;
        memory[module].SetValueInternal(first + row->number - 1, 0, textWord(row->text), Change::All,
                                        kFromApi);
        result = Mem::Done;
    }
    return result;
}

int csvReadTitles(CMixerMemory& memory, int library, std::string_view& text) {
    constexpr char invalid = 127;
    CLibraryBase& entries = *memory.library(library);
    int result = kNothingRead;
    for (std::string line; nextLine(text, line);) {
        const auto row = readNumbered(line, 3, kTitleSize, invalid);
        // Only a title that was accepted counts as read; a refused one doesn't stop the rows after
        // it.
        if (row && row->number >= entries.GetFirstNumber() && row->number <= entries.GetMaxNumber() &&
            entries.SetEntryTitle(row->number, row->text, Change::All) == Mem::Done)
            result = Mem::Done;
    }
    return result;
}

int csvReadPatches(CMixerMemory& memory, PatchList list, std::string_view& text) {
    constexpr std::size_t longestSource = 31;
    std::vector<std::string> wanted;
    // Reads ahead on a copy, so that the caller's text stays where it was when a row is missing or
    // wrong.
    std::string_view rest = text;
    const bool whole =
        forEachPatch(memory, list, [&](const CElement&, int, int, const std::string& destination) {
            const auto source = readPatch(rest, destination);
            if (!source || source->size() > longestSource) return false;
            // Brings the source to the four characters of the codes, by cutting or by adding
            // blanks, since the search below compares whole strings.
            wanted.emplace_back(source->substr(0, kCodeSize)).resize(kCodeSize, ' ');
            return true;
        });
    if (!whole) return kNothingRead;
    text = rest;

    const Codes& sources = list == PatchList::Inputs ? inputSources() : outputSources();
    // Both walks visit the patches in the same order, so each step takes the code that was read
    // for that patch.
    auto next = wanted.begin();
    forEachPatch(memory, list, [&](CElement& element, int i, int p, const std::string&) {
        // The place found is the value to store. An unknown code leaves its patch as it is, and
        // the result is still Mem::Done.
        const auto source = std::ranges::find(sources, *next++);
        if (source != sources.end())
            element.SetValueInternal(i, p, static_cast<std::int32_t>(source - sources.begin()), Change::All,
                                     kFromApi);
        return true;
    });
    return Mem::Done;
}
