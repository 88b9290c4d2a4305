#pragma once

#include "memapi/address.h"

#include <cstdint>

struct ParamValue {
    ParamAddress at;
    std::int32_t value = 0;

    bool operator==(const ParamValue&) const = default;
};

// A change on its way into the memory, or a value on its way out. Rules may rewrite any field.
struct ParamRecord {
    int module = 0;
    int instance = 0;
    int parameter = 0;
    std::int32_t value = 0;
};

// Who has yet to learn of a change: one bit per kind.
using ChangeKinds = std::uint32_t;
namespace Change {
inline constexpr ChangeKinds None = 0;
inline constexpr ChangeKinds Recall =
    0x001; // kind 0: for the recall procedures, one mark per group of parameters
inline constexpr ChangeKinds Observers = 0x002; // kind 1: observers not yet told
inline constexpr ChangeKinds Console = 0x010;   // kind 4: not yet sent to the console
inline constexpr ChangeKinds Cue = 0x020;       // kind 5: a cue that other rules released
inline constexpr ChangeKinds All = 0x7FF;
inline constexpr ChangeKinds FromConsole = All & ~Console;
inline constexpr int Count = 11;
} // namespace Change

// What the operations of the memory return: 0, a count, or one of these.
namespace Mem {
inline constexpr int Done = 0;
inline constexpr int OutOfRange = -1;
inline constexpr int BadChecksum = -2; // also: the entry is not in use
inline constexpr int NotAvailable = -3;
inline constexpr int Unchanged = -4; // equal to the stored value, or declined by a rule
inline constexpr int ReadOnlyPreset = -5;
inline constexpr int WrongSize = -6;
inline constexpr int NotConvertible = -7;
inline constexpr int NoLayout = -9;
inline constexpr int ProtectedEntry = -11;
inline constexpr int EffectNotAllowed = -12;
inline constexpr int BufferTooSmall = -16;
inline constexpr int Locked = -18;
inline constexpr int Handled = -19; // a request filter has done the change itself
inline constexpr int UserRefused = -23;
} // namespace Mem

// Who asks for a change. Only requests from outside are checked against the rights of the user level.
enum Origin { kFromRule = 0, kRequested = 1, kFromApi = 2 };
