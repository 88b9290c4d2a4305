#pragma once

#include "memapi/address.h"

#include <QString>

// The name of a setting in the windows, as in "CH 2 Gain".
QString settingName(const ParamAddress& at);
