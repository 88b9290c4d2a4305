#pragma once

#include "host/editor/editorserver.h"
#include "host/editor/hostobject.h"
#include "host/endsignals.h"
#include "host/options.h"
#include "host/project/projectfile.h"
#include "host/window/mainwindow.h"

#include <QObject>
#include <QTimer>

#include <memory>

class EditorSession;

// The running program: one window, one project at a time, and the editor that shows it.
//
// Editors are only taken apart when no other event loop runs below: a dialog, a menu or a synchronisation of
// the old editor may still be on the stack when the user asks for another project. So a change of project
// leaves every loop first, and run() goes on from there.
class Program : public QObject {
    Q_OBJECT
public:
    explicit Program(std::unique_ptr<MidiBackend> midi);
    ~Program() override;

    // False, with the reason on standard error, when something that was asked for isn't possible.
    bool start(const Options& options);
    // The program's exit code.
    int run();

private:
    struct Next {
        QString path; // empty: a new project
        ProjectFile file;
    };

    bool openSession(Next next, QString* error);
    void closeSession();
    void replaceProject(Next next);
    void quit(int code);
    void openWindow(const QUuid& addOn, int entry);
    void finish(const Options& options);

    void newProject();
    void chooseProject();
    QString lastFolder() const;
    void openProject(const QString& path);
    bool save();
    bool saveAs();
    bool saveTo(const QString& path);
    bool mayLeave();
    void setUp();
    void choosePorts();
    void rememberProject(const QString& path);
    void refreshStatus();
    void tell(const QString& problem);
    bool takeScreenshot(const QString& path);

    EndSignals endSignals;
    HostObject host;
    EditorServer server;
    MainWindow window;
    std::unique_ptr<EditorSession> session;
    ProjectFile project;
    QString projectPath;
    std::optional<Next> next;
    std::optional<int> exitCode;
    QTimer statusTimer;
};
