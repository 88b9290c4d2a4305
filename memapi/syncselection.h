#pragma once

#include <QBitArray>
#include <QMap>
#include <QMetaType>

#include <memory>

// What a partial synchronisation covers: for each kind of record the entries of the library, and what lies in
// the memory from number 0x200 on.
using SyncSelection = QMap<int, QBitArray>;

// As windows hand it on: the "recall_selective" property of the window that runs a synchronisation.
using SharedSyncSelection = std::shared_ptr<const SyncSelection>;
Q_DECLARE_METATYPE(SharedSyncSelection)
