#pragma once

#include "console/SourceFiles/memorytypes.h"

class CMixerMemory;

// What needs a right of the user. Loading, recalling and storing are those of scenes; the other libraries
// have the same three again, from kLoadOfLibrary on.
enum UserOperation {
    kNoOperation = 0,
    kChangeOfOneParameter = 2,
    kCurrentScene = 6,
    kLoad,
    kRecall,
    kStore,
    kLoadOfLibrary,
};

// Whether the present user level may change a parameter or run an operation.
class CUserLevelLock {
public:
    explicit CUserLevelLock(CMixerMemory& memory)
        : memory(memory) {}

    // Level 1 to 3. Only the change of one parameter needs an address.
    bool IsChangeAllowed(int level, int operation, const ParamAddress& address, std::int32_t newValue) const;
    // Whether the present user is refused, who is then told. Rules may do anything, and so may a memory that
    // is being set up.
    bool Refuses(Origin, int operation, const ParamAddress& = {}, std::int32_t newValue = 0);
    // So far. Tells whether something that consists of many changes was allowed as a whole.
    int refusals() const { return refused; }

private:
    CMixerMemory& memory;
    int refused = 0;
};
