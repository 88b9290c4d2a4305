#pragma once

#include "editorhost/windows/windowlist.h"

#include <atomic>
#include <mutex>

#include <QObject>
#include <QPointer>

class EditorWindows;
class PluginList;
class QMdiSubWindow;

// The list of open windows on its way into projects and from one page to the next, and the reopening of them,
// one a turn of the event loop. Any thread may save, load and ask for the reopening.
class SavedWindows : public QObject {
public:
    SavedWindows(EditorWindows& windows, PluginList& plugins);

    // Takes the list of open windows. Saving from another thread writes what was taken last.
    void capture();
    void save(QDataStream& stream);
    Result load(QDataStream& stream);

    // Has the windows that are open now wait for the next reopening.
    void keep();
    // Opens what waits. When nothing does, the windows of the last program start or the plug-ins' default
    // windows open at the first time, and the latter later too when they are wanted.
    void reopen(bool defaultsWanted);

    void pageShown() { shown = true; }
    // Before the page's windows close.
    void pageHides();

private:
    std::optional<SavedWindow> takeWaiting();
    void begin();
    void bringForwardThoseOnTop();
    void openNext();
    void openWindow(const SavedWindow& saved);

    EditorWindows& windows;
    PluginList& plugins;
    bool shown = false;
    QPointer<QMdiSubWindow> lastInFront; // by the reopening

    std::mutex guard;
    WindowList waiting;
    WindowList captured;

    std::atomic<bool> reopening = false;
    std::atomic<bool> firstTime = true;
    std::atomic<bool> projectLoaded = false;
};
