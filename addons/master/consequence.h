#pragma once

#include "addons/master/transferloss.h"
#include "memapi/imemapixtnd.h"

// What a synchronisation would do, and all that the question about it says of that.
struct PlannedTransfer {
    bool toConsole = false, withLibraries = true, withHouse = false;
    bool consoleAnswers = false, isLinked = false;
    bool okIsPressed = false;         // the console is looked at once more
    QString news;                     // since then
    std::optional<PartingReason> why; // the two are apart
    ConsoleContents there;
    SessionEntries here;
    std::optional<TransferLoss> loss; // nothing while the console's entries aren't known yet
    QString session;                  // as its user calls it
    bool isSaved = false, isUnsaved = false;
};
QString consequenceOf(const PlannedTransfer& plan);

// The same of a mix that needs no transfer, but for what wouldn't come by one either.
QString consequenceOfFollowing(const QString& missing);

// "scene #005, 41 input channel presets"
QString listOf(const LibraryEntries& entries);
