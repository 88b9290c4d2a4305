#include "host/program.h"

#include "host/editor/session.h"
#include "host/settingscheck.h"
#include "host/window/setupdialog.h"
#include "host/window/statusline.h"
#include "platform/settings.h"

#include <QApplication>
#include <QFileDialog>
#include <QFileInfo>
#include <QMessageBox>

#include <chrono>
#include <cstdio>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr char kRecent[] = "host/recentProjects", kGeometry[] = "host/window";
constexpr char kFilter[] = "TALVO V2 projects (*.talvo2);;All files (*)";
constexpr char kSuffix[] = "talvo2";
constexpr int MostRecent = 8;
// Whoever ends the program doesn't wait longer, whatever a plug-in or a driver may do.
constexpr auto EndAtMost = 3800ms;

void complain(const QString& text) { std::fprintf(stderr, "talvo2: %s\n", qPrintable(text)); }

void endInTime(int code) {
    std::thread([code] {
        std::this_thread::sleep_for(EndAtMost);
        complain("the editor did not end in time");
        std::_Exit(code ? code : 1);
    }).detach();
}

} // namespace

Program::Program(std::unique_ptr<MidiBackend> midi)
    : endSignals([this] { quit(0); })
    , host(std::move(midi)) {
    connect(&window, &MainWindow::newProject, this, &Program::newProject);
    connect(&window, &MainWindow::openProject, this, &Program::chooseProject);
    connect(&window, &MainWindow::openRecent, this, &Program::openProject);
    connect(&window, &MainWindow::save, this, &Program::save);
    connect(&window, &MainWindow::saveAs, this, &Program::saveAs);
    connect(&window, &MainWindow::setUp, this, &Program::setUp);
    connect(&window, &MainWindow::closeRequested, this, [this] {
        if (mayLeave()) quit(0);
    });
    connect(&window, &MainWindow::pageResized, this, [this] {
        if (session) session->fit(window.place());
    });
    connect(&statusTimer, &QTimer::timeout, this, &Program::refreshStatus);
}

Program::~Program() = default;

bool Program::start(const Options& options) {
    QString error;
    Next first;
    if (!options.project.isEmpty()) {
        const auto file = ProjectFile::read(options.project, &error);
        if (!file) return complain(error), false;
        first = {QFileInfo(options.project).absoluteFilePath(), *file};
    }
    const QStringList problems = setDamagedSettingsAside();
    if (!host.start()) return complain(host.trouble()), false;
    if (!server.load(&error)) return complain(error), false;

    if (host.isOneConsole())
        host.choose(host.portNames(MidiBackend::Input).value(0),
                    host.portNames(MidiBackend::Output).value(0));
    choosePorts();
    window.showRecent(userSettings().value(kRecent).toStringList());
    if (!openSession(first, &error)) return complain(error), false;
    statusTimer.start(250);
    if (!problems.isEmpty()) QTimer::singleShot(0, this, [=, this] { tell(problems.join("\n\n")); });
    // In the event loop, since a window may be modal.
    if (!options.addOn.isNull())
        QTimer::singleShot(0, this, [=, this] { openWindow(options.addOn, options.entry); });
    if (options.quitAfter || !options.screenshot.isEmpty())
        QTimer::singleShot(options.quitAfter.value_or(1000), this, [=, this] { finish(options); });
    return true;
}

void Program::openWindow(const QUuid& addOn, int entry) {
    if (succeeded(session->openWindow(addOn, entry))) return;
    complain(QString("the editor has no window %1;%2").arg(addOn.toString()).arg(entry));
    quit(1);
}

void Program::finish(const Options& options) {
    const bool ok = options.screenshot.isEmpty() || takeScreenshot(options.screenshot);
    if (options.quitAfter || !ok) quit(ok ? 0 : 1);
}

int Program::run() {
    while (!exitCode) {
        const int code = QApplication::exec();
        if (!next) {
            if (!exitCode) exitCode = code;
            break;
        }
        Next wanted = std::move(*next);
        next.reset();
        QString error;
        if (openSession(std::move(wanted), &error)) continue;
        tell(error);
        if (!exitCode && !openSession({}, &error)) {
            complain(error);
            exitCode = 1;
        }
    }
    closeSession();
    return *exitCode;
}

// ---- projects

bool Program::openSession(Next wanted, QString* error) {
    closeSession();
    session = EditorSession::start(server, host, wanted.file.part(CLSID_EditorHost), error);
    if (!session) return false;
    project = std::move(wanted.file);
    projectPath = wanted.path;
    window.showProject(projectPath);
    if (!projectPath.isEmpty()) rememberProject(projectPath);
    if (!window.isVisible()) {
        if (!window.restoreGeometry(userSettings().value(kGeometry).toByteArray()))
            window.fitPage(session->wantedSize());
        window.fitsScreen() ? window.show() : window.showMaximized();
    }
    session->show(window.place());
    refreshStatus();
    return true;
}

void Program::closeSession() {
    if (!session) return;
    userSettings().setValue(kGeometry, window.saveGeometry());
    session.reset();
}

void Program::replaceProject(Next wanted) {
    session->cancelSynchronisation();
    next = std::move(wanted);
    QApplication::exit();
}

void Program::quit(int code) {
    if (exitCode) return;
    exitCode = code;
    endInTime(code);
    next.reset();
    if (session) session->cancelSynchronisation();
    QApplication::exit(code);
}

void Program::newProject() {
    if (mayLeave()) replaceProject({});
}

QString Program::lastFolder() const {
    const QString last = userSettings().value(kRecent).toStringList().value(0);
    return QFileInfo(projectPath.isEmpty() ? last : projectPath).path();
}

void Program::chooseProject() {
    const QString path = QFileDialog::getOpenFileName(&window, "Open Project", lastFolder(), kFilter);
    if (!path.isEmpty()) openProject(path);
}

void Program::openProject(const QString& path) {
    QString error;
    const auto file = ProjectFile::read(path, &error);
    if (!file) return tell(error);
    if (mayLeave()) replaceProject({path, *file});
}

bool Program::save() { return projectPath.isEmpty() ? saveAs() : saveTo(projectPath); }

bool Program::saveAs() {
    QFileDialog dialog(&window, "Save Project", projectPath.isEmpty() ? lastFolder() : projectPath, kFilter);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(kSuffix);
    return dialog.exec() == QDialog::Accepted && saveTo(dialog.selectedFiles().constFirst());
}

bool Program::saveTo(const QString& path) {
    // The editor counts as saved only once the file is there.
    const QByteArray data = session->save(false);
    if (data.isNull()) return tell("The editor can't save now"), false;
    ProjectFile file = project;
    file.setPart(CLSID_EditorHost, data);
    QString error;
    if (!file.write(path, &error)) return tell(error), false;
    session->save(true);
    project = std::move(file);
    projectPath = path;
    window.showProject(path);
    rememberProject(path);
    refreshStatus();
    return true;
}

// Asks what to do with changes. False when the user wants to stay.
bool Program::mayLeave() {
    if (!session->changed()) return true;
    const auto answer = QMessageBox::question(
        &window, "TALVO V2 Editor", "The project has changed. Do you want to save it?",
        QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel, QMessageBox::Save);
    if (answer == QMessageBox::Save) return save();
    return answer == QMessageBox::Discard;
}

void Program::rememberProject(const QString& path) {
    QSettings settings = userSettings();
    QStringList paths = settings.value(kRecent).toStringList();
    paths.removeAll(path);
    paths.prepend(path);
    paths = paths.first(std::min<qsizetype>(paths.size(), MostRecent));
    settings.setValue(kRecent, paths);
    window.showRecent(paths);
}

// ---- ports and preferences

void Program::choosePorts() {
    const QSettings settings = userSettings();
    if (!host.isOneConsole())
        host.choose(SetupDialog::savedPort(settings, false), SetupDialog::savedPort(settings, true));
}

void Program::setUp() {
    SetupDialog dialog(host, &window);
    if (dialog.exec() != QDialog::Accepted) return;
    choosePorts();
    if (failed(session->restart())) tell("The editor doesn't take the new set-up");
}

void Program::refreshStatus() {
    if (!session) return;
    const quint32 online = session->online();
    window.status()->showDropped(session->droppedMessages());
    window.status()->showTrouble(host.trouble());
    const auto chosen = [this](HostObject::Direction d) {
        return std::pair(host.chosen(d), host.chosenIsThere(d));
    };
    const auto [input, inputThere] = chosen(MidiBackend::Input);
    const auto [output, outputThere] = chosen(MidiBackend::Output);
    const bool connected = inputThere && outputThere && (online & 1);
    window.status()->showLink(!connected    ? StatusLine::Link::Offline
                              : (online & 3) == 3 ? StatusLine::Link::Online
                                            : StatusLine::Link::Waiting);
    window.status()->showPorts(input, inputThere, output, outputThere);
    window.setWindowModified(session->changed());
}

void Program::tell(const QString& problem) {
    complain(problem);
    QMessageBox::critical(&window, "TALVO V2 Editor", problem);
}

bool Program::takeScreenshot(const QString& path) {
    if (window.grab().save(path)) return true;
    complain(QString("can't write the picture %1").arg(path));
    return false;
}

#include "moc_program.cpp"
