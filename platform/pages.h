#pragma once

#include "platform/unknown.h"

class QWidget;

// The plug-in whose third entry asks how to re-synchronise: the one window that others than plug-ins open.
inline constexpr GUID CLSID_Master = uuid(0x2786BF57, 0x952C, 0x403C, 0xADDE, 0x93E0F040CC0B);
inline constexpr int kReSynchronize = 3;

// A second face of the client services, for windows that hold those of other plug-ins. Found by a dynamic
// cast.
class IPageServices {
public:
    // Opens the window inside another one, without a frame. One that is open already moves there.
    virtual Result CS_openPage(const GUID& classId, int entryId, QWidget* page, QWidget** window) = 0;

protected:
    ~IPageServices() = default;
};
