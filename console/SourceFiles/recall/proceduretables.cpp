#include "console/SourceFiles/recall/proceduretables.h"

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

constexpr std::array<RecordProcedure, 9> StoreProcTable = {
    nullptr,      storeScene,    storeInputChannel, storeOutputChannel,
    storeVariant, // output EQ
    storeVariant, // dynamics
    storeEffect,  storeHeadAmps, storeRemoteTitle};

// The scenes see by themselves that an undo doesn't cost the last one.
constexpr std::array<RecordProcedure, 3> StoreProcTable2 = {nullptr, nullptr, afterStoringInputChannel};

constexpr std::array<RecordProcedure, 9> RecallProcTable = {
    nullptr,        beforeScene, beforeInputChannel, beforeOutputChannel, beforeGEQ,
    beforeHeadAmps, beforeSetup, beforeGEQLeft,      beforeGEQRight};

constexpr std::array<RecordProcedure, 24> RecallProcTable2 = {nullptr,
                                                              afterScene,
                                                              afterInputChannel,
                                                              afterOutputChannel,
                                                              nullptr,
                                                              afterDynamics,
                                                              afterEffect,
                                                              afterHeadAmps,
                                                              afterTimeCode,
                                                              sendOn<kInputEQ, kEQOn>,
                                                              sendOn<kMixEQ, kEQOn>,
                                                              sendOn<kMatrixEQ, kEQOn>,
                                                              sendOn<kStereoEQ, kEQOn>,
                                                              afterInputDynamics1,
                                                              sendOn<kInputDynamics2, kDynaOn>,
                                                              sendOn<kMixDynamics, kDynaOn>,
                                                              sendOn<kMatrixDynamics, kDynaOn>,
                                                              sendOn<kStereoDynamics, kDynaOn>,
                                                              sendOn<kEffect, kTitle1, kTitle4>,
                                                              afterGuestKeys,
                                                              afterAdminPreferences,
                                                              afterGuestPreferences,
                                                              afterAdminUserKeys,
                                                              afterGuestUserKeys};
