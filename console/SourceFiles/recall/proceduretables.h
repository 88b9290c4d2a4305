#pragma once

#include "console/SourceFiles/libraries/recordoperation.h"
#include "console/SourceFiles/rules/values.h"

// What is particular to each kind of record when it is stored or recalled. They are grouped by the file that
// holds them.
namespace recall {

// Where a block comes with all the values that belong together, nothing needs to be adapted.
inline bool isWholeBlock(const RecordOperation& operation) {
    return operation.entry == kNoEntry && !operation.withProcedures;
}

// scenes.cpp
void storeScene(RecordOperation&);
void beforeScene(RecordOperation&);
void afterScene(RecordOperation&);

// channels.cpp
void storeInputChannel(RecordOperation&);
void afterStoringInputChannel(RecordOperation&);
void beforeInputChannel(RecordOperation&);
void afterInputChannel(RecordOperation&);
void storeOutputChannel(RecordOperation&);
void beforeOutputChannel(RecordOperation&);
void afterOutputChannel(RecordOperation&);

void afterDynamics(RecordOperation&);
void storeVariant(RecordOperation&); // of output EQs and dynamics

// racks.cpp
void storeEffect(RecordOperation&);
void afterEffect(RecordOperation&);
void beforeGEQ(RecordOperation&);
void beforeGEQLeft(RecordOperation&);
void beforeGEQRight(RecordOperation&);
void storeHeadAmps(RecordOperation&);
void beforeHeadAmps(RecordOperation&);
void afterHeadAmps(RecordOperation&);

// setup.cpp
void storeRemoteTitle(RecordOperation&);
void beforeSetup(RecordOperation&);
void afterTimeCode(RecordOperation&);
void afterGuestKeys(RecordOperation&);
void afterPreferences(RecordOperation&);

// -- what several of them do --

// The key-in cue belongs to a gate or a compressor; another type of dynamics ends it.
void releaseKeyInCue(const RecordOperation&, ChangeKinds);

} // namespace recall
