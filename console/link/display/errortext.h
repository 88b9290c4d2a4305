#pragma once

#include "platform/result.h"

#include <QString>

// The text of a message box about a result code: the reason and the code.
QString errorText(Result code);
