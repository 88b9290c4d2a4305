#pragma once

#include "console/SourceFiles/recall/scenevalues.h"

// Which values of a scene its recall leaves alone. They are marked in the elements, and the marks stay until
// the next recall.
//
// The user protects channels, racks and lists from every recall ("recall safe"), holds the select keys of
// channels during one, or has a scene bring only a part of itself ("focus").

// From the settings. The focus is that of the memory: take it over from the scene first.
void markSafeValues(const Values&);
// What belongs together is protected together: pairs, patches and the head amps behind protected inputs.
void alignSafeMarks(const Values&, const RecordOperation&);

void clearSafeMarks(const Values&);

inline bool recallsFocusOnly(const Values& v) {
    return v.isOn({kSceneFocusRecallMaster, 0, kFocusRecallMode});
}

// Steps of alignSafeMarks.
void alignPairs(const Values&, const IncomingScene&);
void alignOutputPatch(const Values&, const IncomingScene&);
void alignHeadAmps(const Values&, const IncomingScene&, int entry);

// The mark of a single value.
inline bool isSafe(const Values& v, At at) {
    return v.element(at.module).IsSafeMarked(at.index, at.parameter);
}
inline void setSafe(const Values& v, At at, bool on = true) {
    v.element(at.module).SetSafeMark(at.index, at.parameter, on);
}
