#include "console/SourceFiles/libraries/recordoperation.h"
#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/headamps.h"

namespace {

void postRecallScene(RecordOperation& recall) {
    const Values values(recall.memory, recallKinds(recall.kinds));
    updateAllActiveOnMirrors(values);
    updateVESKAFromPatch(values);
}

} // namespace

constexpr std::array<RecordProcedure, 9> StoreProcTable = {};
constexpr std::array<RecordProcedure, 3> StoreProcTable2 = {};
constexpr std::array<RecordProcedure, 9> RecallProcTable = {};
constexpr std::array<RecordProcedure, 24> RecallProcTable2 = {nullptr, postRecallScene};
