#pragma once

#include "memapi/imemapi.h"
#include "memapi/vocabulary.h"
#include "platform/online.h"
#include "utilities/userdialogs.h"

#include <QVariant>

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

// Two that are apart get at each other only if the user insists. He hears beside the pointer that he has gone
// offline: nobody looks at the status line then, and all faders still move.
inline void switchOnlineByHand(IMemAPI& memory, bool on, QWidget* parent) {
    const QString question =
        "%1.\n\nRe-Synchronize brings the console and the editor together. Without it, the windows "
        "go on showing other settings than are heard. A dial or fader that you turn goes on "
        "from what is heard.\n\nGo online without it?";
    const bool asks = on && memory.MAPI_online() & Online::Apart;
    QString why = asks ? memory.MAPI_qself()->property("difference").toString() : QString();
    if (!why.isEmpty()) why[0] = why[0].toUpper();
    if (asks && !UserDialogs::current().confirm(parent, "Confirmation", question.arg(why))) return;
    switchOnline(memory, on);
    if (!on) UserDialogs::current().hint("Offline Edit: nothing done here is heard");
}
