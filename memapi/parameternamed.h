#pragma once

#include "memapi/imemapi.h"

// A parameter by the name that addresses use, "kModule/kParameter"; the module's default parameter without
// the second half. GUI thread.
IMemAPI::TSingleBaseAddress parameterNamed(IMemAPI& api, const char* name, int channel = -1);

int valueAt(IMemAPI& api, const IMemAPI::TSingleBaseAddress& at);
int valueAt(IMemAPI& api, const char* name, int channel = 0);

// As the user does it.
Result setValueAt(IMemAPI& api, const IMemAPI::TSingleBaseAddress& at, int value);
Result setValueAt(IMemAPI& api, const char* name, int channel, int value);
