#pragma once

#include "host/editor/editorserver.h"
#include "host/editor/hostobject.h"
#include "host/endsignals.h"
#include "host/options.h"
#include "host/window/mainwindow.h"

#include <QObject>
#include <QTimer>

#include <memory>

class EditorSession;
class QSessionManager;

// The running program: one window, and the editor in it.
//
// The editor is only taken apart when no other event loop runs below: a dialog, a menu or a synchronisation
// may still be on the stack when the user ends the program. So that leaves every loop first, and run() goes
// on from there.
class Program : public QObject {
    Q_OBJECT
public:
    explicit Program(std::unique_ptr<MidiBackend> midi);
    ~Program() override;

    // False, with the reason on standard error, when something that was asked for isn't possible.
    bool start(const Options& options);
    // The program's exit code.
    int run();

private slots:
    void refreshStatus();

private:
    bool startEditor(QString* error);
    void showEditor();
    void signalled(int signal);
    void askToEnd();
    void quit(int code);
    void endWithDesktop(QSessionManager& desktop);
    void openWindow(const QUuid& addOn, int entry);
    void finish(const Options& options);

    QString whyNotLoaded(const QString& path);
    void openSession(const QString& path);
    void setUp();
    void rememberSession(const QString& path);
    void tell(const QString& problem);
    bool takeScreenshot(const QString& path);

    EndSignals endSignals;
    HostObject host;
    EditorServer server;
    MainWindow window;
    std::unique_ptr<EditorSession> editor;
    std::optional<int> exitCode;
    bool asksToEnd = false;   // at this moment
    bool interrupted = false; // by Ctrl+C, which isn't answered yet
    QTimer statusTimer;
};
