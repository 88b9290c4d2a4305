#pragma once

#include "tests/addons/addonwindows.h"
#include "tests/events.h"

#include <map>

#include <QDir>

// The windows of plug-ins, with a memory of their own.
class Desk : public AddOnMemory, public AddOnWindows {
public:
    Desk()
        : AddOnWindows(memory()) {
        memory().MAPI_associate(nullptr, nullptr, 0, this);
    }
    ~Desk() { memory().MAPI_closingDown(true); }
};

// Into the folder that TALVO_PICTURES names, if any; see tools/render.
inline void writePicture(QWidget& window, const QString& name) {
    const QString folder = qEnvironmentVariable("TALVO_PICTURES");
    if (folder.isEmpty()) return;
    const QString file = QString("%1@%2x.png").arg(name).arg(window.devicePixelRatio());
    EXPECT_TRUE(QDir().mkpath(folder) && window.grab().save(QDir(folder).filePath(file)));
}
