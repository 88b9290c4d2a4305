#pragma once

#include "memapi/imemapi.h"
#include "memapi/vocabulary.h"
#include "platform/online.h"
#include "utilities/userdialogs.h"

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

// Two that are apart get at each other only if the user insists.
inline void switchOnlineByHand(IMemAPI& memory, bool on, QWidget* parent) {
    const QString question = "This session and the console may hold different shows.\n\n"
                             "Online, whatever is changed here changes the console, and the other way round. "
                             "Re-Synchronize brings them together first.\n\nGo online as they are?";
    const bool asks = on && memory.MAPI_online() & Online::Apart;
    if (!asks || UserDialogs::current().confirm(parent, "Confirmation", question)) switchOnline(memory, on);
}
