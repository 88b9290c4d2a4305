/*
 * Holds the editor's page and the status line, and passes on what the user does with the window.
 * Closing it, resizing the page and choosing a recent session become signals, for others to act
 * on. An event filter on the page reports its new sizes. open() judges by the size the window has
 * by then, so fitPage() belongs before it.
 */
#include "host/window/mainwindow.h"

#include "host/window/statusline.h"
#include "widgets/artwork/menustyle.h"

#include <QCloseEvent>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFileInfo>
#include <QMenu>
#include <QScreen>
#include <QStyle>
#include <QWindow>

#include <algorithm>

constexpr int kWindowManagerAnswers = 1000; // ms

MainWindow::MainWindow()
    : page(new QWidget(this))
    , line(new StatusLine(this))
    , recent(new QMenu("Open &Recent", this)) {
    setCentralWidget(page);
    setStatusBar(line);
    page->setMinimumSize(640, 400);
    page->installEventFilter(this);
    recent->setStyleSheet(theme::menuStyle());
}

void MainWindow::fitPage(const QSize& size) {
    const QSize least = page->minimumSize();
    // Raised only while adjustSize() works, so the user can make the window smaller afterwards.
    page->setMinimumSize(size);
    adjustSize();
    page->setMinimumSize(least);
}

bool MainWindow::fitsScreen() const {
    const QSize room = screen()->availableSize();
    const int titleBar = style()->pixelMetric(QStyle::PM_TitleBarHeight);
    // height() leaves out the title bar: a window of 750 with a bar of 24 needs 774.
    return width() <= room.width() && height() + titleBar <= room.height();
}

void MainWindow::open() {
    fitsScreen() ? show() : showMaximized();
    // The window manager has the last word.
    const QDeadlineTimer atMost(kWindowManagerAnswers);
    // User input waits in the queue meanwhile; after a second the program goes on regardless.
    while (!windowHandle()->isExposed() && !atMost.hasExpired())
        QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers |
                                        QEventLoop::ExcludeUserInputEvents);
}

void MainWindow::showSession(const QString& name, bool changed) {
    if (name != windowFilePath()) {
        setWindowTitle(QFileInfo(name).completeBaseName() + "[*] - TALVO V2 Editor");
        setWindowFilePath(name);
    }
    if (changed != isWindowModified()) setWindowModified(changed); // which writes the title each time
}

void MainWindow::extend(QMenu& file) {
    // Recent sessions belong beside the entry that opens others.
    const QList<QAction*> entries = file.actions();
    const auto open = std::ranges::find(entries, QKeySequence("Ctrl+O"), &QAction::shortcut);
    // Without such an entry, or when it is the last, the null pointer appends the menu.
    file.insertMenu(open == entries.end() ? nullptr : entries.value(open - entries.begin() + 1), recent);
    file.addSeparator();
    file.addAction("&MIDI Ports and Preferences...", QKeySequence("Ctrl+,"), this, &MainWindow::setUp);
    file.addSeparator();
    file.addAction("&Quit", QKeySequence("Ctrl+Q"), this, &QWidget::close);
}

void MainWindow::showRecent(const QStringList& paths) {
    recent->clear();
    recent->setEnabled(!paths.isEmpty());
    // A single & would mark a shortcut key; doubled, it is shown.
    for (const QString& path : paths)
        recent->addAction(QString(path).replace('&', "&&"), this, [this, path] { emit openRecent(path); });
}

void MainWindow::closeEvent(QCloseEvent* event) {
    // Ignored, the event leaves the window open.
    event->ignore();
    emit closeRequested();
}

bool MainWindow::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize) emit pageResized();
    return QMainWindow::eventFilter(watched, event);
}

#include "moc_mainwindow.cpp"
