#pragma once

#include "memapi/imemapi.h"

#include <map>
#include <memory>
#include <span>
#include <tuple>

class CCorvanLibInfoBase;
class CorvanIMemAPI;

// What the windows want of the console's libraries: an object for each entry, recalls into a channel, and
// what they note about the library files that are open.
class LibraryOperations {
public:
    explicit LibraryOperations(CorvanIMemAPI& api);
    ~LibraryOperations();

    // Library 0 to 10, or collection -kind - 1, which has no entries. Always the same object for an entry of
    // a library, or for one of a library file.
    Result info(int kind, int entry, QObject** object, TLibraryRange* range, bool fromFile);
    Result recall(int kind, int entry, int channel, int variant);
    Result recallEffect(int entry, int rack);
    Result recordSize(int kind, unsigned* size) const;
    // Checks a record and brings it into the present form.
    Result convert(int kind, std::span<const std::byte> record, std::span<std::byte> converted) const;

    // Lets nothing be undone any more in a library.
    void clearUndo(int kind);
    // Before the memory goes that the entries belong to, those of library files too.
    void forgetEntries();

    // -- library files --
    Result setModified(int kind, bool on);
    bool isModified(int kind) const;
    Result setFileName(int kind, const QString& name);
    QString fileName(int kind) const;
    // Asks whether changed library files may be given up. False when the user wants to keep them. GUI thread.
    bool confirmCloseModified(QWidget* parent);

private:
    struct File {
        bool modified = false;
        QString name;
    };
    using Key = std::tuple<int, int, bool>; // kind, entry, of a file

    CorvanIMemAPI& api;
    // Under the API lock
    std::map<Key, std::unique_ptr<CCorvanLibInfoBase>> entries;
    std::map<int, File> files;
};
