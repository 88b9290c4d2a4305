#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <array>

class CMixerMemory;

// The rules around a value are plain functions. The schema names them, and the generator fills the tables
// below, each in the file of its name; entry 0 is null and means that there is no such rule.

// What a rule works on. It may change the record; whoever called it goes on with what the record then says.
struct RuleContext {
    CMixerMemory& memory;
    ParamRecord& record;
    ChangeKinds kinds; // carried by the change, and by the dependent changes that a rule makes
};

enum class Bound { Minimum, Maximum };

// The limit of one instance; the record's value is the limit of the value type. rules/rangehooks.cpp
using RangeHook = std::int32_t (*)(const RuleContext&, Bound);
// The default of one instance, limited to its range by the caller; the record's value is the default of the
// value type. rules/defaulthooks.cpp
using DefaultHook = std::int32_t (*)(const RuleContext&);
// Checks, rewrites or refuses a change before it is stored: Mem::Done goes on with the record, Mem::Handled
// ends the change as done, any other code refuses it. rules/requestfilters.cpp
using RequestFilter = int (*)(RuleContext&);
// Puts another value into the record than the stored one; false leaves the stored one.
// rules/readredirects.cpp
using ReadRedirect = bool (*)(RuleContext&);
// Lets other parameters follow a change. False stores nothing more and returns Mem::Unchanged.
// rules/relatedprocedures.cpp
using RelatedProcedure = bool (*)(RuleContext&);
// Whether a recall may write this value. rules/recordpredicates.cpp
using RecordPredicate = bool (*)(const CMixerMemory&, const ParamAddress&);
// Sets values that no single default can express, when the memory is built or reset.
// rules/defaultprocedures.cpp
using DefaultProcedure = void (*)(CMixerMemory&);

extern const RangeHook RangeHookTable[];
extern const DefaultHook DefaultHookTable[];
extern const RequestFilter RequestFilterTable[];
extern const ReadRedirect ReadRedirectTable[];
extern const RelatedProcedure RelatedProcTable[];
extern const RecordPredicate RecordPredicateTable[];
extern const std::array<DefaultProcedure, 16> DefaultProcList1;
extern const std::array<DefaultProcedure, 24> DefaultProcList2;

// Run the lists, in order. The second keeps the edited flags of the libraries as they were.
void runDefaultProcedures1(CMixerMemory&);
void runDefaultProcedures2(CMixerMemory&);
