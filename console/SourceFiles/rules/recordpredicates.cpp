#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/hooks.h"
#include "schema/hooks.h"

namespace {

bool isNotSafe(const CMixerMemory& memory, const ParamAddress& at) {
    return !memory[at.module].IsSafeMarked(at.instance, at.parameter);
}

// A channel that is recalled stays paired, or single, as it is.
template <Module pairs> bool keepsPair(const CMixerMemory&, const ParamAddress& at) {
    return at.module != pairs;
}

} // namespace

constexpr RecordPredicate RecordPredicateTable[] = {PREDICATE_HOOKS};
