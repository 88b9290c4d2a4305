/*
 * Decides whether a user level may make a change or run an operation, from rights kept in the
 * user-key modules of the memory. Refuses is the entry for a running user: it lets exempt callers
 * pass, reads the present level and asks IsChangeAllowed. That reduces the request to at most two
 * keys, finds the row of each and needs both to grant. A request that needs no key is allowed.
 */
#include "console/SourceFiles/rules/userlevellock.h"

#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/headamps.h"
#include "console/SourceFiles/rules/lookup.h"
#include "memapi/vocabulary.h"

#include <algorithm>

namespace {

// The user keys whose rights a change or an operation needs, 0 for none.
struct Keys {
    int first = 0, second = 0;
};

// By the number of the operation.
constexpr int OperationAccessTable[] = {
    0,
    0,
    0,
    kUK_UserSetup_Load,
    kUK_SystemSetup_Load,
    kUK_MIDITable_Load,
    kUK_CurrentScene_Load,
    kUK_SceneList_Load,
    kUK_SceneList_Recall,
    kUK_SceneList_Store_Sort,
    kUK_LibraryList_Load,
    kUK_LibraryList_Recall,
    kUK_LibraryList_Store_Clear,
    kUK_Rack1_8,
};

// The direct and insert outs of inputs belong to the input patch.
int keyOfSource(std::int32_t source) {
    // Source 0 needs no right, so connecting a free output asks only for the key of its new
    // source.
    if (source == 0) return 0;
    return patches::isOutOfInput(source) ? kUK_Input_Module_Patch : kUK_Output_Module_Patch;
}

Keys keysOf(const CMixerMemory& memory, const ParamAddress& at, std::int32_t newValue) {
    const CElement& element = memory[at.module];
    // An address the element does not have needs no key, and has to be caught before its value is
    // read.
    if (!element.has(at.instance, at.parameter)) return {};
    // An output is taken from one source and given to another.
    if (at.module >= kPatchOutOmniOutSrc && at.module <= kPatchOutD2trSrc)
        return {keyOfSource(element.GetRawValue(at.instance, at.parameter)), keyOfSource(newValue)};
    const ValueTypeRecord& type = valueTypeOf(at.module, at.parameter);
    return {type.userKey, type.secondUserKey};
}

// Rights are given for each channel or rack, and for each group that channels are assigned to.
int rowOf(const ParamAddress& at, int key) {
    if (at.module == kEffect) return at.instance + kFirstEffectRack;
    return key == kUK_Mute_Assign || key == kUK_DCA_Assign ? at.parameter : at.instance;
}

int busOf(const ParamAddress& at) {
    // One pan parameter serves a pair of buses, so parameter 3 belongs to bus 6.
    const bool pan = at.module == kInputToMixPan || at.module == kInputToMatrixPan ||
                     at.module == kMixToMatrixPan || at.module == kStereoToMatrixPan;
    return pan ? at.parameter * 2 : busOfSend(at.parameter);
}

} // namespace

bool CUserLevelLock::IsChangeAllowed(int level, int operation, const ParamAddress& address,
                                     std::int32_t newValue) const {
    // A head amp is its inputs' affair, from wherever it is set.
    if (operation == kChangeOfOneParameter && address.module == kVESKA) {
        const At headAmp{kVESKA, address.instance, address.parameter};
        // Each input fed must be allowed in its own right. A head amp that feeds none is free, as
        // all_of is true for an empty list.
        return std::ranges::all_of(inputsFedBy(Values(memory, Change::None), headAmp), [&](const At& input) {
            return IsChangeAllowed(level, operation, paramAddress(input.module, input.parameter, input.index),
                                   newValue);
        });
    }
    Keys keys = operation == kChangeOfOneParameter ? keysOf(memory, address, newValue)
                                                   : Keys{lookUp(OperationAccessTable, operation)};
    // Leaves a lone key in first: {0, X} and {X, X} both become {X, 0}, so the same right is not
    // asked twice.
    if (keys.first == 0 || keys.first == keys.second) keys = {keys.second};
    if (keys.first == 0) return true;

    const int right = level == 1 ? kGuestKey : kCurrentKey;
    const auto grants = [&](int key, int row) {
        const CElement& element = memory[key];
        // The row wraps at the number of instances, so a key with a single instance answers for
        // all rows: 5 % 1 = 0.
        return element.GetRawValue(row % element.instances(), right) != 0;
    };
    const int row = rowOf(address, keys.first);
    if (!grants(keys.first, row)) return false;
    if (keys.second == 0) return true;
    const bool ofBus = keys.second == kUK_With_Mix_Send || keys.second == kUK_With_Matrix_Send;
    return grants(keys.second, ofBus ? busOf(address) : row);
}

bool CUserLevelLock::Refuses(Origin origin, int operation, const ParamAddress& address,
                             std::int32_t newValue) {
    const ClientRecord& client = memory.client();
    if (origin == kFromRule || memory.rawAccess || !memory.hasUser() ||
        (client.suppressNotify && !client.forcePatchCheck))
        return false;
    // Levels outside 1 to 3 are never refused.
    const int level = memory[kUK_UserLevel].GetRawValue(0, kUserLevel);
    if (level < 1 || level > 3 || IsChangeAllowed(level, operation, address, newValue)) return false;
    // Counted before the message goes out; comparing refusals() before and after a batch shows
    // whether any part was refused.
    ++refused;
    memory.post(kChangeRefused, Change::All, {operation});
    return true;
}
