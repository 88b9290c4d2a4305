#include "console/SourceFiles/recall/proceduretables.h"
#include "console/SourceFiles/recall/scenevalues.h"

namespace {
enum UserLevel { kAdministrator, kGuest };

bool isLevel(const RecordOperation& recall, UserLevel level) {
    return recall.memory[kUK_UserLevel].GetValue(0, kUserLevel) == level;
}

// The present settings are those of the user at work.
void takeOver(const RecordOperation& recall, UserLevel owner,
              std::initializer_list<std::pair<Module, Module>> modules) {
    if (!isLevel(recall, owner)) return;
    const Values v(recall.memory, recallKinds(recall.kinds));
    for (const auto& [from, to] : modules) v.copyModule(from, to);
}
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
    if (!isLevel(recall, kGuest)) return;
    const Values v(recall.memory, recallKinds(recall.kinds));
    for (int key = kUK_Admin_Power_Users; key <= kUK_UDEF_Keys; ++key)
        for (int i = 0; i < v.memory[key].instances(); ++i)
            v.copy({Module(key), i, kGuestKey}, {Module(key), i, kCurrentKey});
    v.copyModule(kUK_UserName_Guest, kUK_UserName_Current);
    v.copyModule(kUK_Comment_Guest, kUK_Comment_Current);
}

void recall::afterAdminPreferences(RecordOperation& recall) {
    takeOver(
        recall, kAdministrator,
        {{kBackupPreferenceAdmin, kSetupPreference}, {kBackupPreferenceByteAdmin, kSetupPreferenceByte}});
}
void recall::afterGuestPreferences(RecordOperation& recall) {
    takeOver(
        recall, kGuest,
        {{kBackupPreferenceGuest, kSetupPreference}, {kBackupPreferenceByteGuest, kSetupPreferenceByte}});
}
void recall::afterAdminUserKeys(RecordOperation& recall) {
    takeOver(recall, kAdministrator, {{kBackupUserDefineAdmin, kSetupUserDefine}});
}
void recall::afterGuestUserKeys(RecordOperation& recall) {
    takeOver(recall, kGuest, {{kBackupUserDefineGuest, kSetupUserDefine}});
}
