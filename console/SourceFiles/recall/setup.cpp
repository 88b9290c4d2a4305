#include "console/SourceFiles/recall/proceduretables.h"
#include "console/SourceFiles/rules/procedures.h"
#include "console/SourceFiles/rules/usersettings.h"

namespace {
enum UserLevel { kAdministrator, kGuest };

int userLevel(const RecordOperation& recall) { return recall.memory[kUK_UserLevel].GetValue(0, kUserLevel); }
} // namespace

void recall::storeRemoteTitle(RecordOperation& store) {
    constexpr int titleOfRemoteLayers = 13;
    const Values v(store.memory, store.kinds);
    for (int word = 0; word < 4; ++word)
        v.copy({kSetupRemoteTitle, store.channel, kTitle1 + word},
               {kBackupLibraryTitle, titleOfRemoteLayers, kTitle1 + word});
}

// A port serves one unit only, so the old units must not be in the way of the new ones.
void recall::beforeSetup(RecordOperation& recall) {
    const Values v(recall.memory, Change::All);
    v.set({kSetupTrackingRecallMaster, 0, kTrackingOffsetLock}, 0);
    for (int unit = 0; unit < v.count(kSetupVESKA); ++unit)
        v.setWithRules({kSetupVESKA, unit, kVESKAPort}, 0, recall.origin);
}

void recall::afterTimeCode(RecordOperation& recall) {
    const Values v(recall.memory, recallKinds(recall.kinds));
    for (const int list : {0, 1})
        v.setWithRules({kSetupTCEventSetting, list, kTCEventCanUndo}, 0, recall.origin);
}

void recall::afterGuestKeys(RecordOperation& recall) {
    if (userLevel(recall) != kGuest) return;
    const Values v(recall.memory, recallKinds(recall.kinds));
    for (int key = kUK_Admin_Power_Users; key <= kUK_UDEF_Keys; ++key)
        for (int i = 0; i < v.memory[key].instances(); ++i)
            v.copy({Module(key), i, kGuestKey}, {Module(key), i, kCurrentKey});
    v.copyModule(kUK_UserName_Guest, kUK_UserName_Current);
    v.copyModule(kUK_Comment_Guest, kUK_Comment_Current);
}

// The present settings are those of the user at work.
void recall::afterPreferences(RecordOperation& recall) {
    const int level = userLevel(recall);
    if (level != kAdministrator && level != kGuest) return;
    for (const auto& [present, admin, guest] : rules::kPreferenceCopies) {
        const Module own = level == kGuest ? guest : admin;
        if (recall.incoming({own})) Values(recall.memory, recallKinds(recall.kinds)).copyModule(own, present);
    }
}
