#pragma once

#include "console/SourceFiles/memorydescription.h"
#include "memapi/address.h"

// What the link has to know of a parameter. The schema says it, and explains the words.
inline Owner ownerOf(int module, int parameter) { return valueTypeOf(module, parameter).owner; }
inline Owner ownerOf(const ParamAddress& at) { return ownerOf(at.module, at.parameter); }

inline bool isTrigger(int module, int parameter) { return valueTypeOf(module, parameter).trigger; }
inline bool isSelection(const ParamAddress& at) { return valueTypeOf(at.module, at.parameter).selection; }
inline bool isChannelSelection(int module, int parameter) {
    return valueTypeOf(module, parameter).channelSelection;
}
inline bool isOfCues(const ParamAddress& at) { return valueTypeOf(at.module, at.parameter).ofCues; }
inline bool isOneForAll(const ParamAddress& at) { return valueTypeOf(at.module, at.parameter).oneForAll; }
inline bool isByProduct(const ParamAddress& at) { return valueTypeOf(at.module, at.parameter).byProduct; }
inline bool changesOthers(const ParamAddress& at) {
    return valueTypeOf(at.module, at.parameter).changesOthers;
}
