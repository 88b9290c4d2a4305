#pragma once

#include <QBitArray>
#include <QMap>
#include <QMetaType>

#include <memory>

// What a partial synchronisation covers: for each kind of record the entries of the library, and what lies in
// the memory from number 0x200 on.
using SyncSelection = QMap<int, QBitArray>;
inline bool isSelected(const SyncSelection& selection, int kind, int number) {
    const QBitArray chosen = selection.value(kind);
    return number >= 0 && number < chosen.size() && chosen.testBit(number);
}

// As windows hand it on: the "recall_selective" property of the window that runs a synchronisation.
using SharedSyncSelection = std::shared_ptr<const SyncSelection>;
Q_DECLARE_METATYPE(SharedSyncSelection)
