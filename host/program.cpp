#include "host/program.h"

#include "host/editor/session.h"
#include "host/settingscheck.h"
#include "host/window/setupdialog.h"
#include "host/window/statusline.h"
#include "platform/openfile.h"
#include "platform/preferences.h"
#include "platform/settings.h"

#include <QApplication>
#include <QFileInfo>
#include <QMessageBox>
#include <QSessionManager>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <optional>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr char kRecent[] = "host/recentSessions", kGeometry[] = "host/window";
constexpr int MostRecent = 8;
// As wide as a laptop shows it, so that further windows stand beside the first.
constexpr QSize kFirstPage{1340, 0};
// The program ends by then, whatever a plug-in or a driver may do.
constexpr auto EndAtMost = 3800ms;
constexpr auto askAgain = 200ms; // whether it may end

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
    : endSignals([this](int signal) { signalled(signal); })
    , host(std::move(midi)) {
    connect(&window, &MainWindow::openRecent, this, &Program::openSession);
    connect(window.status(), &StatusLine::synchronize, this, [this] { (*editor)->askToSynchronize(); });
    connect(&window, &MainWindow::setUp, this, &Program::setUp);
    connect(&window, &MainWindow::closeRequested, this, &Program::askToEnd);
    connect(qApp, &QGuiApplication::commitDataRequest, this, &Program::endWithDesktop, Qt::DirectConnection);
    connect(&window, &MainWindow::pageResized, this, [this] {
        if (editor) editor->fit(window.place());
    });
    connect(&statusTimer, &QTimer::timeout, this, &Program::refreshStatus);
}

Program::~Program() = default;

bool Program::start(const Options& options) {
    QStringList problems = setDamagedSettingsAside();
    QString error;
    if (!startEditor(&error)) return complain(error), false;
    if (!options.session.isEmpty()) problems << whyNotLoaded(QFileInfo(options.session).absoluteFilePath());
    problems.removeAll({});
    showEditor();
    statusTimer.start(250);
    if (!problems.isEmpty()) QTimer::singleShot(0, this, [=, this] { tell(problems.join("\n\n")); });
    // In the event loop, since a window may be modal.
    if (!options.addOn.isNull())
        QTimer::singleShot(0, this, [=, this] { openWindow(options.addOn, options.entry); });
    if (options.quitAfter || !options.screenshot.isEmpty())
        QTimer::singleShot(options.quitAfter.value_or(1000), this, [=, this] { finish(options); });
    return true;
}

bool Program::startEditor(QString* error) {
    if (!host.start()) {
        *error = host.trouble();
        return false;
    }
    const QSettings settings = userSettings();
    if (host.isOneConsole())
        host.choose(host.portNames(MidiBackend::Input).value(0),
                    host.portNames(MidiBackend::Output).value(0));
    else
        host.choose(SetupDialog::savedPort(settings, false), SetupDialog::savedPort(settings, true));
    if (!server.load(error)) return false;
    editor = EditorSession::start(server, host, error);
    return editor != nullptr;
}

void Program::showEditor() {
    if (!window.restoreGeometry(userSettings().value(kGeometry).toByteArray())) {
        window.fitPage(editor->wantedSize().expandedTo(kFirstPage));
        window.setWindowState(Qt::WindowMaximized); // the more room, the fewer windows cover each other
    }
    refreshStatus();
    (*editor)->followOnline(this, SLOT(refreshStatus()));
    window.open();
    editor->show(window.place());
    window.showRecent(userSettings().value(kRecent).toStringList());
    if (QMenu* const file = (*editor)->fileMenu()) window.extend(*file);
}

void Program::openWindow(const QUuid& addOn, int entry) {
    if (succeeded((*editor)->openWindow(addOn, entry))) return;
    complain(QString("the editor has no window %1;%2").arg(addOn.toString()).arg(entry));
    quit(1);
}

void Program::finish(const Options& options) {
    const bool ok = options.screenshot.isEmpty() || takeScreenshot(options.screenshot);
    if (options.quitAfter || !ok) quit(ok ? 0 : 1);
}

int Program::run() {
    // The program may have been ended while its window opened.
    const int code = exitCode ? *exitCode : QApplication::exec();
    changeUserSetting(kGeometry, window.saveGeometry());
    statusTimer.stop();
    editor.reset();
    return exitCode.value_or(code);
}

// A terminal that closes, or in which Ctrl+C is pressed, is hardly meant to take the user's work along.
void Program::signalled(int signal) {
    if (!editor || signal == SIGTERM || (signal == SIGINT && std::exchange(interrupted, true)))
        return quit(0);
    while (QWidget* const menu = QApplication::activePopupWidget()) menu->close();
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized); // or nobody would see the question
    window.raise();
    askToEnd();
}

void Program::askToEnd() {
    if (!editor || std::exchange(asksToEnd, true)) return;
    const Result may = (*editor)->mayEnd();
    asksToEnd = false;
    if (may == S_FALSE) return QTimer::singleShot(askAgain, this, &Program::askToEnd);
    interrupted = false;
    if (may == S_OK) quit(0);
}

void Program::quit(int code) {
    if (exitCode) return;
    exitCode = code;
    endInTime(code);
    if (editor) editor->cancelSynchronisation();
    QApplication::exit(code);
}

// The desktop waits for the answer only as long as it asks; what stands open later goes with the screen.
void Program::endWithDesktop(QSessionManager& desktop) {
    if (!editor || !desktop.allowsInteraction()) return;
    const bool agreed = (*editor)->mayEnd() == S_OK;
    desktop.release();
    if (!agreed)
        desktop.cancel();
    else if (editor->changed())
        quit(0); // or the question would come again
}

// ---- sessions

// Nothing when it is loaded, or when the user has called that off.
QString Program::whyNotLoaded(const QString& path) {
    QFile file(path);
    QString reason = whyNotOpened(file);
    if (reason.isEmpty()) (*editor)->openSession(path, &reason);
    return reason.isEmpty() ? QString() : QString("Can't open %1: %2").arg(path, reason);
}

void Program::openSession(const QString& path) {
    if (const QString problem = whyNotLoaded(path); !problem.isEmpty()) tell(problem);
}

void Program::rememberSession(const QString& path) {
    QStringList paths = userSettings().value(kRecent).toStringList();
    if (paths.value(0) == path) return;
    paths.removeAll(path);
    paths.prepend(path);
    paths = paths.first(std::min<qsizetype>(paths.size(), MostRecent));
    changeUserSetting(kRecent, paths);
    window.showRecent(paths);
}

// ---- ports and preferences

void Program::setUp() {
    const auto ports = [this] {
        return std::pair(host.chosen(MidiBackend::Input), host.chosen(MidiBackend::Output));
    };
    const auto portsBefore = ports();
    const int deviceBefore = (*editor)->preference(preference::DeviceNumber);
    SetupDialog dialog(host, *editor, &window);
    if (dialog.exec() != QDialog::Accepted) return;
    if (!host.isOneConsole()) host.choose(dialog.chosenPort(false), dialog.chosenPort(true));
    for (const auto& [id, value] : dialog.chosenPreferences()) (*editor)->setPreference(id, value);
    // A new start breaks the link, with all that is on its way.
    const int device = (*editor)->preference(preference::DeviceNumber);
    if (ports() == portsBefore && device == deviceBefore)
        (*editor)->takePreferences();
    else if (failed(editor->restart()))
        return tell("The editor doesn't take the new ports and preferences");
    if (!dialog.password().isEmpty()) (*editor)->setAdministratorPassword(dialog.password());
}

void Program::refreshStatus() {
    if (!editor) return; // it tells of its ports even as it ends
    window.status()->showDropped((*editor)->droppedMessages());
    const QString notice = (*editor)->notice(); // which soon makes room again
    if (const QString news = (*editor)->news(); !news.isEmpty())
        window.status()->showNews(news);
    else
        window.status()->showTrouble(notice.isEmpty() ? host.trouble() : notice);
    const auto chosen = [this](HostObject::Direction d) {
        return std::pair(host.chosen(d), host.chosenIsThere(d));
    };
    const auto [input, inputThere] = chosen(MidiBackend::Input);
    const auto [output, outputThere] = chosen(MidiBackend::Output);
    window.status()->showLink(inputThere && outputThere ? std::optional((*editor)->online()) : std::nullopt,
                              (*editor)->difference());
    window.status()->showPorts(input, inputThere, output, outputThere);
    const QString session = (*editor)->sessionName();
    // Until it is saved, its name is no path.
    if (session != window.windowFilePath() && QFileInfo(session).isAbsolute()) rememberSession(session);
    window.showSession(session, editor->changed());
}

void Program::tell(const QString& problem) {
    complain(problem);
    QMessageBox box(QMessageBox::Critical, "TALVO V2 Editor", problem, QMessageBox::Ok, &window);
    box.setTextFormat(Qt::PlainText); // it may name a file
    box.exec();
}

bool Program::takeScreenshot(const QString& path) {
    if (window.grab().save(path)) return true;
    complain(QString("can't write the picture %1").arg(path));
    return false;
}

#include "moc_program.cpp"
