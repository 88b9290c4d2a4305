#pragma once

#include <QString>

// The server's library, and what keeps it in the host's process.
namespace module {

// The library's own file.
QString file();
QString folder();

// Live objects and locks of class factories.
void addObject();
// Counted until the application object is gone, for posted calls may still lead here.
void removeObject();
void addLock();
void removeLock();
bool inUse();

} // namespace module
