/*
 * Tells where editor and console hold something different, as readable lines. compareMemories
 * first compares single values at the addresses that exchanged() gathers, then reads whole records
 * from both sides and hands each pair to compareRecords, which looks into the layout only if the
 * bytes differ. Both ways leave out values by isFleeting, which depends on a flag that
 * compareMemories sets before anything else.
 */
#include "tests/console/desk/compare.h"

#include "console/link/corvanimemapi.h"
#include "console/link/selections.h"
#include "console/link/sync/parameterlists.h"
#include "console/SourceFiles/dictionary.h"
#include "console/SourceFiles/libraries/library.h"
#include "console/SourceFiles/rules/cue.h"
#include "tests/console/desk/deskstore.h"
#include "tests/console/desk/records.h"

#include <set>

namespace {

// Single values stop adding lines at 12. Records test the limit only after adding, so with 12
// lines told each further record that differs can still add one.
constexpr int kMostTold = 12;
// Set anew by each compareMemories. Each thread has its own, so that comparisons on two threads
// don't mix.
thread_local bool ownAffairsApart = false;

QString nameOf(int module, int parameter, int instance) {
    return QStringLiteral("%1/%2[%3]")
        .arg(moduleName(module), parameterName(module, parameter))
        .arg(instance);
}

// Numbers that stand for a moment, not for a setting, and what each side can take back for itself.
bool isFleeting(int module, int parameter) {
    return (ownAffairsApart && ownerOf(module, parameter) == Owner::Each) || module == kSetupDateTime ||
           (module == kBackupLibrary && parameter >= kLibUndoStatus) ||
           (module == kBackupEffect && parameter == kEffectRecTimer);
}

// No user sets these. They follow from how a record was made, and nothing reads them from a live one.
bool describesRecord(int module) {
    return module == kBackupLibraryVersion || module == kBackupLibraryAttribute ||
           module == kBackupLibraryExtra || module == kBackupLibraryCheckSum;
}

// A cue that waits for nothing.
bool isLeftOver(DeskStore& console, const ParamAddress& address) {
    // A module without a row in kCueModules never counts as left over. For the others the
    // console's cue state decides, not the editor's.
    const auto row = std::ranges::find(kCueModules, address.module, &CueModule::stack);
    return row != kCueModules.end() && !mayReturn(*row, console.memory()[kSetupCue].GetValue(0, kCueActive));
}

// A set, since the lists and the runs can name the same address, and a field that isn't laid out
// per record yields the same places for each record.
std::set<ParamAddress> exchanged() {
    std::set<ParamAddress> all;
    for (const auto& list : {SyncLists::initialPrologue, SyncLists::prologue, SyncLists::epilogue})
        for (const ParamAddress& address : list) all.insert(address);
    for (const wire::BlockRun& run : wire::blockRuns()) {
        const auto [kind, part] = kindOfRun(run);
        if (kind > 0) continue; // the scene holds what these do
        for (int record = 0; record < run.count; ++record)
            for (const records::Place& place : records::placesOf(kind, part, record))
                if (ElementDesc[std::size_t(place.module)].area != StorageArea::Backup || kind < 0)
                    all.insert({std::uint16_t(place.module), std::uint16_t(place.parameter),
                                std::uint16_t(place.instance)});
    }
    std::erase_if(all, [](const ParamAddress& a) {
        return describesRecord(a.module) ||
               a.module == kVESKASetup || // copied from the set-up whenever a scene's record is made
               a.module == kSceneDateTime || isFleeting(a.module, a.parameter);
    });
    return all;
}

// The time of a scene counts once it is stored.
void compareRecords(const QString& name, int kind, bool live, const QByteArray& ours,
                    const QByteArray& theirs, QStringList& differences) {
    if (ours == theirs) return;
    if (ours.size() != theirs.size()) {
        differences +=
            QStringLiteral("%1: %2 bytes, console %3").arg(name).arg(ours.size()).arg(theirs.size());
        return;
    }
    // Byte 19 is where records::build puts the part.
    const int part = kind < 0 ? 0 : ours[19];
    bool named = false;
    // Offsets don't depend on the record's number, so the layout of record 0 serves for all. The
    // instance in a line is then that of record 0, and `name` tells which record it is.
    for (const records::Place& place : records::placesOf(kind, part, 0)) {
        const std::int32_t here = records::valueAt(ours, place), there = records::valueAt(theirs, place);
        // The last four bytes are the checksum, which only follows from the rest.
        if (here == there || place.offset + 4 == ours.size()) continue;
        // Set before the filters, or a record that differs in a skipped value alone would be told
        // as having stray bytes.
        named = true;
        if (isFleeting(place.module, place.parameter)) continue;
        if (live && (place.module == kSceneDateTime || describesRecord(place.module))) continue;
        differences += QStringLiteral("%1, %2: %3, console %4")
                           .arg(name, nameOf(place.module, place.parameter, place.instance))
                           .arg(here)
                           .arg(there);
        if (differences.size() > kMostTold) return;
    }
    if (!named && kind >= 0) differences += name + QStringLiteral(": bytes that belong to no value");
}

// Asks twice, first without a buffer for the size, then for the bytes. A failed read gives an
// empty array, and two empty ones count as equal.
QByteArray blockOf(CorvanIMemAPI& editor, int kind, int number) {
    unsigned size = 0;
    editor.MAPI_readBulkBlock(0, kind, number, 0, nullptr, 0, &size);
    QByteArray record(qsizetype(size), '\0');
    return editor.MAPI_readBulkBlock(0, kind, number, 0, record.data(), size, nullptr) == S_OK ? record
                                                                                               : QByteArray();
}

} // namespace

Comparison compareMemories(CorvanIMemAPI& editor, DeskStore& console, bool withOwnAffairs) {
    // Has to come before exchanged(), which already filters by it.
    ownAffairsApart = !withOwnAffairs;
    const MemLocker lock(editor);
    Comparison result;
    QStringList& differences = result.differences;
    for (const ParamAddress& a : exchanged()) {
        ++result.values;
        const int ours = editor.image()[a.module].GetValue(a.instance, a.parameter);
        const int theirs = console.memory()[a.module].GetValue(a.instance, a.parameter);
        if (ours != theirs && differences.size() < kMostTold && !isLeftOver(console, a))
            differences += QStringLiteral("%1: %2, console %3")
                               .arg(nameOf(a.module, a.parameter, a.instance))
                               .arg(ours)
                               .arg(theirs);
    }
    for (const wire::BlockRun& run : wire::blockRuns()) {
        const auto [kind, part] = kindOfRun(run);
        // A channel's record in use is part of the scene.
        for (int i = 0; i < run.count && kind <= 0; ++i) {
            ++result.records;
            const QString name = QStringLiteral("%1 %2").arg(run.name).arg(i);
            compareRecords(name, kind, true, blockOf(editor, kind, 0x200 + i),
                           console.block(run.type, run.first + i), differences);
        }
        // A library can have several runs, one for each part, but its entries are walked only
        // once, with the run of part 0.
        if (!run.library || part != 0) continue;
        // Each side has its own presets, which needn't be alike.
        const CLibraryBase& library = *editor.image().library(kind);
        for (int entry = library.GetLastNumber() + 1; entry <= library.GetMaxNumber(); ++entry) {
            ++result.records;
            QByteArray ours = blockOf(editor, kind, entry);
            const QByteArray theirs = console.block(run.type, entry);
            // With 100 bytes here and 60 there, 60 are compared. An empty answer from the console
            // is left to show as a difference in size.
            if (ours.size() > theirs.size() && !theirs.isEmpty()) ours.truncate(theirs.size()); // filled up
            compareRecords(QStringLiteral("%1 entry %2").arg(run.name).arg(entry), kind, false, ours, theirs,
                           differences);
        }
    }
    return result;
}
