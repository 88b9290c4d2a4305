#pragma once

#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/SourceFiles/memorydescription.h"
#include "console/SourceFiles/memorytypes.h"
#include "memapi/vocabulary.h"

#include <QString>

#include <optional>
#include <set>
#include <span>
#include <utility>
#include <variant>
#include <vector>

struct TBulkBlockInfo;

// What editor and console share: live values and records, library entries, and which entries there are.
using RecordNumber = std::pair<int, int>; // kind and number
using SharedItem = std::variant<ParamAddress, RecordNumber>;
inline constexpr int kUsage = -1;                    // in place of an entry: which of them are in use
inline constexpr RecordNumber kMix{0, kLiveRecords}; // the live values that a scene holds

// The scene that was recalled last. Where the two differ in this, a recall got lost on its way here or there.
inline constexpr ParamAddress kSounding{kBackupLibrary, kLibLast, kSceneLibrary};
// The scene's number or title may also give away another console.
constexpr bool tellsWhatSounds(const ParamAddress& address) {
    return address == kSounding ||
           (address.module == kBackupLibraryTitle && address.instance == kSceneLibrary);
}
// The group of cues that is heard.
inline constexpr ParamAddress kHeardCues{kSetupCue, kCueActive, 0};

// The title of what sounds comes with a store or a recall, or from its entry. That it was replaced is no
// loss.
constexpr bool isLiveTitle(const ParamAddress& address) { return address.module == kBackupLibraryTitle; }
// Whether no act is about this value alone. Those on scenes change the number of the one that sounds.
inline bool followsFromActs(const ParamAddress& address) {
    return isByProduct(address) && address != kSounding;
}

constexpr bool isEntry(const SharedItem& item) {
    const auto* const record = std::get_if<RecordNumber>(&item);
    return record && record->second >= 0 && record->second < kLiveRecords;
}

// Whether there is such a record on both sides. Of entries, only those that the user may fill.
bool isShared(const RecordNumber& record);
// For the user: "Scene 5", "CH 4 Fader".
QString nameOf(const SharedItem& item);
QString namesOf(const std::set<SharedItem>& items); // of the first few

// How a shared record travels.
const TBulkBlockInfo& rowOf(const RecordNumber& record);
int numberOnCable(const RecordNumber& record);
constexpr int bytesOnCable(std::size_t size) { return int(size * 8 / 7); }

// The parts that make up the mix, and what each takes on the cable.
struct SharedPart {
    SharedItem item;
    int bytes;
};
const std::vector<SharedPart>& sharedMix();
inline constexpr int kBytesOfAQuestion = 32; // for a single value, with its answer

// Short records that hold nearly all of the mix that a hand may turn: of channels, racks and effects.
const std::vector<RecordNumber>& shortRecords();

// The part that holds a value; nothing when it isn't shared.
std::optional<SharedItem> partWith(const ParamAddress& address);

// Whether a block holds the values of whoever works at the console, which it is never sent.
bool isOfConsole(const TBulkBlockInfo& row);

// Where two records, of live values or entries of one kind, differ in what both sides share or only the
// console knows.
struct ValueDifference {
    ParamAddress address;
    std::int32_t ours, theirs;
    int offset = 0, place = 0; // in the record
    StorageKind stored = kSInt32;
};
std::vector<ValueDifference> differencesOf(const RecordNumber& record, std::span<const std::byte> ours,
                                           std::span<const std::byte> theirs);
// Whether a record of live values holds this one.
bool isIn(const ParamAddress& value, const RecordNumber& live);
// The values of a live record that a recall writes.
std::vector<ParamValue> valuesIn(const RecordNumber& live, std::span<const std::byte> data);
