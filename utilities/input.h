#pragma once

#include "platform/result.h"

#include <Qt>

class QWidget;

// Threads, keyboard and open dialogs.
namespace NS_Utilities {

// The calling thread owns the widgets.
bool mainThreadRunning();

// Modifier keys as a sum of these: those of an event, or the ones held now.
inline constexpr int ShiftButton = 256;
inline constexpr int ControlButton = 512;
inline constexpr int AltButton = 1024;
int modifierState(Qt::KeyboardModifiers held);
int modifierState();

// The user or the editor called the operation off; that is no failure to report.
constexpr bool aborted(Result code) { return code == kCancelledByUser || code == E_ABORT; }

// The field that somebody has typed in takes what stands there, as with a click elsewhere. That would give up
// a number, so this one stays open.
void finishTyping();

// Closes the open popup, one level. True when none is left, so that the caller may open a dialog.
bool cancelPopupWidgets();

// Text stands in a field that the user has yet to finish.
bool isTyping();

// Somebody types, drags or chooses. What comes by itself can wait for that.
bool handsAtWork();

// -- an interface for others: nothing in this program uses what follows --

// Never under the API lock.
void milisecondDelay(int ms);

} // namespace NS_Utilities
