#pragma once

#include "memapi/undostep.h"

#include <functional>
#include <QByteArray>
#include <QStringList>
#include <span>
#include <vector>

// The console's names and patches as CSV files, so that they can be written and checked in a spreadsheet. A
// folder holds a set of five files.
namespace csvfiles {

// One line of a file: the file's name for a parameter, and the parameter.
struct Line {
    QByteArray code;
    IMemAPI::TSingleBaseAddress at;
    const std::vector<QByteArray>* values; // their codes; null for a name
};

struct File {
    const char* name;
    const char* head; // the first line
    std::vector<Line> (*lines)(IMemAPI& api);
};
std::span<const File> files();

// The whole content of a file as the memory has it.
QByteArray written(IMemAPI& api, const File& file);

// Adds to the changes what a content asks for, and returns what is wrong with it: a patch file is taken as a
// whole or not at all, except for what the console doesn't have.
QString read(IMemAPI& api, const File& file, const QByteArray& content,
             std::vector<ParameterChange>& changes);

// The first of many lines, and how many more there are.
QString listed(const QStringList& all, const QString& between);

// Import and export return what went wrong, a line for each file, or nothing. A folder is read as one step
// for undo.
//
// A user who only wants the names may not know of the patches. So before any patch changes, `ask` gets all
// that would, such as "OMNI 1: ST L -> NONE"; once more if they have become others meanwhile.
enum class Patches { Cancel, Change, Keep };
QString importFrom(IMemAPI& api, const QString& folder,
                   const std::function<Patches(const QStringList& changes)>& ask);
enum class Overwrite { Cancel, Yes, YesToAll, No };
QString exportTo(IMemAPI& api, const QString& folder, const std::function<Overwrite(const QString&)>& ask);

} // namespace csvfiles
