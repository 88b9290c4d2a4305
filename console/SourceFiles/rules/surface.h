#pragma once

#include "console/SourceFiles/rules/values.h"

// Shows the channels of a navigation key, 0 to 11, on the console's channel strips.
void assignOvalbarStrips(const Values&, int key);
