#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/hooks.h"

constexpr std::array<RecordPredicate, 6> RecordPredicateTable = {};
