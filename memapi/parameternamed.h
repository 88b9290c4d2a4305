#pragma once

#include "memapi/imemapi.h"

// A parameter by the name that addresses use, "kModule/kParameter"; the module's default parameter without
// the second half. GUI thread.
IMemAPI::TSingleBaseAddress parameterNamed(IMemAPI& api, const char* name);
