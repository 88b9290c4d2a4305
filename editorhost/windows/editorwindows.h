#pragma once

#include "editorhost/plugins/pluginlist.h"
#include "editorhost/windows/editorframe.h"
#include "editorhost/windows/windowlist.h"
#include "platform/appserver.h"

#include <functional>

#include <QMap>
#include <QPointer>

class CompIMPInitialise;
class QMdiArea;
class QWorkspace;

// How many of the system's window and picture handles the process has in use. Platforms without such a limit
// leave both at 0.
struct GuiResources {
    int pictures = 0;
    int windows = 0;
};

struct OpenRequest {
    bool show = true;
    bool alternative = false;     // the entry's alternative form
    bool handOver = false;        // the caller runs a modal window itself
    const QRect* place = nullptr; // as it was saved
    bool maximised = false;
    QVariant privateData;    // as it was saved
    QWidget* page = nullptr; // of another window, in the place of a frame in the workspace
};

// Opens the plug-ins' windows in the workspace and knows them by key. GUI thread.
class EditorWindows : public QObject {
public:
    explicit EditorWindows(CompIMPInitialise& editor);
    ~EditorWindows() override;

    // Null until it was first needed; it outlives the page that shows it.
    QWorkspace* workspace() const;
    QWorkspace& makeWorkspace();

    // Entry 0 stands for the windows that the plug-in wants open when nothing else is known.
    QWidget* open(TAddOnDescriptor& addOn, int entry, const OpenRequest& request);
    // Opens such windows of all plug-ins. Null when there are none.
    QWidget* openDefaults();
    // Makes a window a page of another one, or gives it back to the workspace for a null parent.
    Result adopt(QWidget* window, QWidget* parent, const QPoint& position, bool show);
    void close(QWidget* window);
    void closeAll();
    void destroyHidden();
    // Tiling and cascading leave windows that stay on top where they are, and cut none off.
    void tile();
    void cascade();

    QWidget* find(const EditorKey& key) const;
    bool anyVisible() const;
    WindowList list() const;

    // A window is being opened or runs modally: plug-in code is at work further up the stack.
    bool busy() const { return depth > 0; }

    std::function<GuiResources()> guiResources = [] { return GuiResources(); };

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct OpenWindow {
        QWidget* window;
        EditorKey key;
    };

    QWidget* openDefaultsOf(TAddOnDescriptor& addOn, const OpenRequest& request, quint16 flags);
    QWidget* create(IGenericEditorPluginInterface& maker, const TEditorMenuEntry& entry,
                    const EditorKey& key);
    void attach(IGenericEditorPluginInterface& maker, QWidget& window, quint16 flags);
    void putIntoWorkspace(QWidget& window, quint16 flags);
    void closeOtherEntries(IGenericEditorPluginInterface& maker, int entry, const EditorKey& key);
    // A window that opens goes to its saved place, or to where the last one of the key was; one that is open
    // already comes into view.
    void place(EditorFrame& frame, const EditorKey& key, const OpenRequest& request);
    Wish wishOf(const EditorFrame& frame, const EditorKey& key, const OpenRequest& request) const;
    void bringIntoView(EditorFrame& frame);
    void takeBack(EditorFrame& frame);
    void stand(EditorFrame& frame);
    void fillRoomAgain();
    // After the view or a window's limits have changed. Windows on top move into the view, and what they
    // newly cover moves aside. Any other stays, unless it can go where its user wants it.
    void followView();
    void follow(EditorFrame& frame);
    void scrollHome();
    void show(QWidget& window);
    bool roomForWindow(const QString& caption);

    EditorFrame* frameOf(const QWidget* window) const;
    QList<EditorFrame*> frames() const; // the open ones in stacking order
    std::vector<EditorFrame*> arrangeable() const;
    std::vector<StandingWindow> othersThan(const EditorFrame* frame) const;
    std::vector<StandingWindow> onTop(const EditorFrame* butNot = nullptr) const;
    // The part of the workspace that one sees while no window is larger: a larger one brings a bar for
    // scrolling, which mustn't lie over the window's own keys.
    QRect viewOf(const QSize& largest) const;
    QRect viewFor(const EditorFrame& frame) const;
    bool isHidden(const QWidget* window) const;
    void forget(QObject* window);
    void leaveMinimised();
    void destroy(QWidget* window);

    CompIMPInitialise& editor;
    QPointer<QWorkspace> area;
    std::vector<OpenWindow> windows;
    QMap<QString, Wish> lastWishes;
    CoalescedCall followViewSoon{this, [this] { followView(); }};
    int depth = 0;
};
