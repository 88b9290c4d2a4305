#pragma once

#include "platform/unknown.h"

class QWidget;

// A second face of the client services, for windows that hold those of other plug-ins. Found by a dynamic
// cast.
class IPageServices {
public:
    // Opens the window inside another one, without a frame. One that is open already moves there.
    virtual Result CS_openPage(const GUID& classId, int entryId, QWidget* page, QWidget** window) = 0;

protected:
    ~IPageServices() = default;
};
