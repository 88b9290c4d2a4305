#pragma once

#include <QSaveFile>

// Puts the new file in the place of the old one, if all of it could be written; else the old one stays. Never
// call commit() directly: it forgets the error when only the last, buffered bytes don't fit on the disk.
inline bool commitWhole(QSaveFile& file) { return file.flush() && file.commit(); }
