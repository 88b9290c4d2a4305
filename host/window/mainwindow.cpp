#include "host/window/mainwindow.h"

#include "host/window/statusline.h"
#include "platform/menustyle.h"

#include <QCloseEvent>
#include <QFileInfo>
#include <QMenuBar>
#include <QScreen>
#include <QStyle>

MainWindow::MainWindow()
    : page(new QWidget(this))
    , line(new StatusLine(this)) {
    setCentralWidget(page);
    setStatusBar(line);
    page->setMinimumSize(640, 400);
    page->installEventFilter(this);

    // The editor below has the shortcuts with Ctrl alone.
    menuBar()->setStyleSheet(kMenuStyle);
    QMenu* project = menuBar()->addMenu("Pro&ject");
    project->addAction("&New", QKeySequence("Ctrl+Shift+N"), this, &MainWindow::newProject);
    project->addAction("&Open...", QKeySequence("Ctrl+Shift+O"), this, &MainWindow::openProject);
    recent = project->addMenu("Open &Recent");
    project->addSeparator();
    project->addAction("&Save", QKeySequence("Ctrl+Shift+S"), this, &MainWindow::save);
    project->addAction("Save &As...", this, &MainWindow::saveAs);
    project->addSeparator();
    project->addAction("&Quit", QKeySequence("Ctrl+Shift+Q"), this, &QWidget::close);
    QMenu* setup = menuBar()->addMenu("Set-&up");
    setup->addAction("&MIDI Ports and Preferences...", QKeySequence("Ctrl+Shift+P"), this,
                     &MainWindow::setUp);
    showProject({});
    showRecent({});
}

void MainWindow::fitPage(const QSize& size) {
    const QSize least = page->minimumSize();
    page->setMinimumSize(size);
    adjustSize();
    page->setMinimumSize(least);
}

bool MainWindow::fitsScreen() const {
    const QSize room = screen()->availableSize();
    const int titleBar = style()->pixelMetric(QStyle::PM_TitleBarHeight);
    return width() <= room.width() && height() + titleBar <= room.height();
}

void MainWindow::showProject(const QString& path) {
    setWindowTitle((path.isEmpty() ? "New Project" : QFileInfo(path).completeBaseName()) + "[*]");
    setWindowFilePath(path);
}

void MainWindow::showRecent(const QStringList& paths) {
    recent->clear();
    recent->setEnabled(!paths.isEmpty());
    for (const QString& path : paths)
        recent->addAction(QString(path).replace('&', "&&"), this, [this, path] { emit openRecent(path); });
}

void MainWindow::closeEvent(QCloseEvent* event) {
    event->ignore();
    emit closeRequested();
}

bool MainWindow::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize) emit pageResized();
    return QMainWindow::eventFilter(watched, event);
}

#include "moc_mainwindow.cpp"
