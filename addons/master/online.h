#pragma once

#include "memapi/imemapi.h"
#include "memapi/vocabulary.h"
#include "platform/online.h"

// The menu entries and the master window say alike when the editor is online: the user wants it, and the
// console answers. While it answers, the two can be brought together.
inline bool consoleAnswers(const IMemAPI& memory) { return memory.MAPI_online() & Online::Answers; }
inline bool isLinked(const IMemAPI& memory) {
    return (memory.MAPI_online() & Online::Connected) == Online::Connected;
}

// Whether the console has held this session, without a break since: or its user may have gone on.
inline bool holdsSession(const IMemAPI& memory) { return memory.MAPI_online() & Online::Shared; }

// The link changes its own bit meanwhile, under the same lock.
inline void switchOnline(IMemAPI& memory, bool on) {
    const MemLocker lock(memory);
    const unsigned bits = memory.MAPI_online();
    memory.MAPI_setOnline(on ? bits | Online::Wanted : bits & ~Online::Wanted);
}
