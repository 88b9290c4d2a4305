#pragma once

#include "console/SourceFiles/rules/values.h"

#include <optional>

// Preferences and user-defined keys are those of the user at work. The administrator and the guest have
// copies, which sessions hold. What belongs to any other user is in his own file, and at the console while he
// is there.
namespace rules {

struct PreferenceCopies {
    Module present, admin, guest;
};
inline constexpr PreferenceCopies kPreferenceCopies[] = {
    {kSetupPreference, kBackupPreferenceAdmin, kBackupPreferenceGuest},
    {kSetupPreferenceByte, kBackupPreferenceByteAdmin, kBackupPreferenceByteGuest},
    {kSetupUserDefine, kBackupUserDefineAdmin, kBackupUserDefineGuest},
};

// The copy of a user of this level, if he has one.
std::optional<Module> copyOf(int userLevel, bool guestHasOwn, const PreferenceCopies&);
// The present settings become those of a user of this level, if he has copies.
void takeOwnSettings(const Values&, int userLevel);

} // namespace rules
