#pragma once

#include "platform/result.h"

class QWidget;

// Threads, keyboard and open dialogs.
namespace NS_Utilities {

// The calling thread owns the widgets.
bool mainThreadRunning();

// The modifier keys held now, as a sum of these.
inline constexpr int ShiftButton = 256;
inline constexpr int ControlButton = 512;
inline constexpr int AltButton = 1024;
int modifierState();

// Never under the API lock.
void milisecondDelay(int ms);

// The user or the editor called the operation off; that is no failure to report.
constexpr bool aborted(Result code) { return code == kCancelledByUser || code == E_ABORT; }

// Closes the open popup, one level. True when none is left, so that the caller may open a dialog.
bool cancelPopupWidgets();

} // namespace NS_Utilities
