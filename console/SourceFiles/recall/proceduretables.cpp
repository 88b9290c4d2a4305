#include "console/SourceFiles/recall/proceduretables.h"
#include "schema/hooks.h"

namespace {
using namespace recall;

// A block that was pasted here goes to the console as a whole; one changed value after it makes the console
// show it.
template <Module module, int parameter, int last = parameter> void sendOn(RecordOperation& recall) {
    if (!recall.withProcedures || !(recall.kinds & Change::Console)) return; // the console's own
    for (int p = parameter; p <= last; ++p)
        recall.memory[module].MarkChanged(recall.channel, p, Change::Console);
}
void afterInputDynamics1(RecordOperation& recall) {
    sendOn<kInputDynamics1, kDynaOn>(recall);
    afterDynamics(recall);
}
} // namespace

constexpr RecordProcedure StoreProcTable[] = {STORE_HOOKS};
constexpr RecordProcedure StoreProcTable2[] = {STORE2_HOOKS};
constexpr RecordProcedure RecallProcTable[] = {BEFORE_HOOKS};
constexpr RecordProcedure RecallProcTable2[] = {AFTER_HOOKS};
