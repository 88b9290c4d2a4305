#pragma once

#include "memapi/imemapi.h"

#include <span>

class StdIMemAPI;

// All that is changed while this object lives is one act of the user, which a single step of undo takes back.
// Holds the memory's lock, so that nobody else's changes get in between: no dialog meanwhile.
//
// A change that is made by MAPI_setValue alone is an act by itself.
class UserAct {
public:
    // All turns and jumps of a control in one press, or in one run of the wheel or of the keys, are one act,
    // as long as nothing comes in between. A turn moves the value on from where it is; a jump brings it to
    // where the hand is, wherever it was.
    enum Kind { Alone, Turn, Jump };

    explicit UserAct(IMemAPI& memory);
    // Of a control that is bound. When that has lost what it shows, the act changes nothing.
    explicit UserAct(const TMemProxy& control, Kind kind = Alone);
    ~UserAct();
    UserAct(const UserAct&) = delete;
    UserAct& operator=(const UserAct&) = delete;

private:
    const MemLocker lock;
    StdIMemAPI* const memory;
    bool wasRefusing = false;
};

struct ParameterChange {
    IMemAPI::TSingleBaseAddress at;
    int value;
};

// Changes many values as if the user had, with all their rules; a single step undoes them all.
void changeTogether(IMemAPI& memory, std::span<const ParameterChange> changes);
