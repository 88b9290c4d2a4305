#pragma once

#include "console/SourceFiles/rules/values.h"

#include <string>
#include <string_view>

// The console keeps the passwords of its user keys as two numbers each. Packing hides a password from a
// casual look and no more: never write one to a log.
struct PackedPassword {
    std::uint32_t first = 0, second = 0; // kPassword1, kPassword2
};
inline constexpr int kPasswordLength = 8;

PackedPassword packPassword(std::string_view characters); // cut or filled with zeros to eight
std::string unpackPassword(PackedPassword);               // without zeros at its end

// Of the modules kUK_Password_Admin, kUK_Password_Current and kUK_Password_Create; Mem::NotAvailable for
// others.
int setPackedPassword(CMixerMemory&, int module, std::string_view characters, ChangeKinds kinds);
int getPackedPassword(CMixerMemory&, int module, std::string& characters); // eight blanks when it fails
