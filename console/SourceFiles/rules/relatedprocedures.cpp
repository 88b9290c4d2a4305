#include "console/SourceFiles/rules/procedures.h"
#include "schema/hooks.h"

#include <type_traits>

namespace {
// The schema names the kind of channel of each module; not every rule needs to know it.
template <auto rule, auto... kind> bool run(RuleContext& context) {
    Rule change(context);
    if constexpr (std::is_invocable_v<decltype(rule), Rule&, decltype(kind)...>)
        rule(change, kind...);
    else
        rule(change);
    return !change.declined();
}
} // namespace

constexpr RelatedProcedure RelatedProcTable[] = {PROCEDURE_HOOKS};
