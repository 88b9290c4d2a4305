#include "console/link/sync/lostmemory.h"

#include "console/link/corvanimemapi.h"
#include "console/link/mixsettings.h"
#include "console/link/records.h"
#include "console/link/selections.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/initialmix.h"
#include "console/link/sync/parameterlists.h"
#include "console/SourceFiles/libraries/library.h"

#include <map>

namespace {

// The console finds these by itself.
bool isOfPluggedBoxes(const ParamAddress& each) {
    return each.module == kSetupVESKAType ||
           (each.module == kSetupVESKA && each.parameter == kVESKAPortValidity);
}

// What belongs to the console's house, by the record that holds it.
using House = std::map<RecordNumber, std::vector<ParamAddress>>;

const House& house() {
    static const House all = [] {
        House records;
        for (const auto& list : {SyncLists::ofTheHouse, SyncLists::rightsOfItsGuest})
            for (const ParamAddress& each : list)
                if (!isOfPluggedBoxes(each) && !isTestTone(each.module, each.parameter))
                    records[std::get<RecordNumber>(*partWith(each))].push_back(each);
        return records;
    }();
    return all;
}

std::optional<bool> isAtFirstScene(CorvanIMemAPI& api, RecordTransfer& records) {
    bool isFirst = false;
    const auto look = [&](const CCollectionBase& owner, std::span<const std::byte> theirs) {
        isFirst = owner.GetRecordField(kSounding, theirs) == kInitialScene;
    };
    const Result seen = lookAt(api, records, std::get<RecordNumber>(*partWith(kSounding)), look);
    return seen == S_OK ? std::optional(isFirst) : std::nullopt;
}

// Whether the console has hardly any of the mix here.
std::optional<bool> hasNoMix(CorvanIMemAPI& api, RecordTransfer& records) {
    const auto look = [&](const CCollectionBase&, std::span<const std::byte> theirs) {
        const auto ours = MemoryRecords(api.image()).read(kMix.first, kMix.second);
        if (!keepsWork(theirs, ours, [](const auto&) { return false; })) api.agreement().foundNoMix();
    };
    if (lookAt(api, records, kMix, look) != S_OK) return {};
    return api.agreement().hasLostItsMix();
}

} // namespace

Result lookAt(CorvanIMemAPI& api, RecordTransfer& records, const RecordNumber& live, const Look& look) {
    return records.receive(rowOf(live), numberOnCable(live), [&](std::span<const std::byte> record) {
        const CCollectionBase& owner = *collectionOf(api.image(), live.first);
        std::vector<std::byte> theirs(std::size_t(owner.GetRecordSize()));
        const Result imported = owner.ImportRecord(record, theirs);
        if (imported == S_OK) look(owner, theirs);
        return imported;
    });
}

// Short records tell first, and mostly at once. But once the console has lost its mix, a fader that somebody
// has moved there since doesn't bring it back, so the whole mix is read.
ConsoleContents mixThere(CorvanIMemAPI& api, RecordTransfer& records) {
    const auto readHere = [&](const RecordNumber& part) {
        const ApiLocker lock(api.mutex());
        return MemoryRecords(api.image()).read(part.first, part.second);
    };
    if (api.fullyOnline() && isInitial(kMix, readHere(kMix))) return {.hasMix = true};
    const bool wasLost = api.agreement().hasLostItsMix();
    std::vector<RecordNumber> parts = wasLost ? std::vector<RecordNumber>() : shortRecords();
    parts.push_back(kMix);
    bool isMade = false, lacksOurs = false, isWhole = false;
    for (const RecordNumber& part : parts) {
        const auto look = [&](std::span<const std::byte> theirs) {
            const auto ours = readHere(part);
            if (theirs.size() != ours.size() || !hasValidChecksum(theirs)) return E_FAIL;
            isMade = !isInitial(part, theirs);
            isWhole = !wasLost && isMade && differencesOf(part, ours, theirs).empty();
            lacksOurs = wasLost && !keepsWork(theirs, ours, [](const auto&) { return false; });
            return S_OK;
        };
        if (records.receive(rowOf(part), numberOnCable(part), look) != S_OK) return {};
        if (isMade) break;
    }
    {
        const ApiLocker lock(api.mutex());
        api.agreement().tellOfItsMix(!isMade);
    }
    const bool lacksHouse =
        !isWhole && api.agreement().mayHaveLostItsHouse() && hasLostItsHouse(api, records) == true;
    // What tells of the house may tell of the mix as well.
    lacksOurs |= !wasLost && api.agreement().hasLostItsMix();
    return {.hasMix = isMade, .lacksOurs = lacksOurs, .lacksHouse = lacksHouse};
}

std::optional<bool> hasLostItsHouse(CorvanIMemAPI& api, RecordTransfer& records) {
    const bool wasLost = api.agreement().hasLostItsMix();
    // Of most consoles this short record tells that they are whole.
    const auto mayBeNew = wasLost ? std::optional(true) : isAtFirstScene(api, records);
    if (mayBeNew != true) return mayBeNew;
    bool isSet = false, isGone = false;
    for (const auto& [record, settings] : house()) {
        const auto compare = [&](const CCollectionBase& owner, std::span<const std::byte> theirs) {
            int left = 0, gone = 0;
            for (const ParamAddress& each : settings) {
                const auto value = owner.GetRecordField(each, theirs);
                const int ours = rawValue(api.image(), each), initial = initialValueOf(each);
                if (!value || (*value == ours && ours == initial)) continue;
                *value == ours ? ++left : *value == initial ? ++gone : isSet = true;
            }
            isGone |= gone > 0;
            isSet |= gone > 0 && left > gone; // a power cut would have taken the others of this record, too
        };
        if (lookAt(api, records, record, compare) != S_OK) return {};
    }
    if (isSet || !isGone) return false;
    return wasLost ? true : hasNoMix(api, records);
}
