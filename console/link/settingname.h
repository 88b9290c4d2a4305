#pragma once

#include "memapi/address.h"

#include <QString>

// What the windows call a setting, as in "CH 2 Gain".
QString settingName(const ParamAddress& at);
