#pragma once

#include "platform/unknown.h"

#include <QString>

// A class id, built from the eleven parts in which such ids are written.
using K_GUID = GUID;

// A new object of a class that its library has registered, or null.
IUnknown* CreateIUnknown(const IID& interfaceId, const GUID& classId);

// A text for a receiver without QString, who frees it with std::free(). Null when there is no memory.
char16_t* CreateOLEString(const QString& text);
char16_t* CreateOLEString(const char16_t* text);
