#pragma once

#include "platform/result.h"

#include <QString>

// What a message box says about a result code: the reason and the code.
QString errorText(Result code);
