#pragma once

#include "console/SourceFiles/memorytypes.h"

class CMixerMemory;

// Whether the present user level may change a parameter or run an operation.
class CUserLevelLock {
public:
    explicit CUserLevelLock(const CMixerMemory& memory)
        : memory(memory) {}

    // Level 1 to 3. Operation 2 is the change of one parameter; the others name a right and need no address.
    bool IsChangeAllowed(int level, int operation, const ParamAddress& address, std::int32_t newValue) const;

private:
    const CMixerMemory& memory;
};
