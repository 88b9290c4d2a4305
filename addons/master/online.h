#pragma once

#include "memapi/imemapi.h"
#include "memapi/vocabulary.h"
#include "platform/online.h"

// The menu entries and the master window say alike when the editor is online: the user wants it, and the
// console answers.
constexpr int kReSynchronize = 3; // the plug-in's entry

inline bool consoleAnswers(const IMemAPI& memory) { return memory.MAPI_online() & Online::Answers; }
inline bool isLinked(const IMemAPI& memory) {
    return (memory.MAPI_online() & Online::Connected) == Online::Connected;
}

// The connection was lost, and the console's user may have gone on.
inline bool wasLost(const IMemAPI& memory) { return memory.MAPI_online() & Online::Interrupted; }

// The link changes its own bit meanwhile, under the same lock.
inline void switchOnline(IMemAPI& memory, bool on) {
    const MemLocker lock(memory);
    const unsigned bits = memory.MAPI_online();
    memory.MAPI_setOnline(on ? bits | Online::Wanted : bits & ~Online::Wanted);
}
