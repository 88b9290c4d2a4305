#include "console/schema/hooks.h"
#include "console/SourceFiles/rules/procedures.h"

#include <type_traits>

namespace {
// Rules that need to know the kind of channel get it from the schema, or else that of the changed module.
template <auto rule, auto... details> bool run(RuleContext& context) {
    Rule change(context);
    if constexpr (std::is_invocable_v<decltype(rule), Rule&, decltype(details)...>) {
        rule(change, details...);
    } else {
        for (const ByKind& part : {modules::pair, modules::attenuator, modules::balance, modules::busType,
                                   modules::panLink, modules::focus, modules::recallSafe})
            if (const auto kind = part.kindOf(change.module())) rule(change, *kind);
    }
    return !change.declined();
}
} // namespace

constexpr RelatedProcedure RelatedProcTable[] = {PROCEDURE_HOOKS};
