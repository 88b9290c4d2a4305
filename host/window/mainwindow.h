#pragma once

#include <QMainWindow>

class StatusLine;

// The frame around the editor: a short menu bar of its own, the editor's page, and the status line.
class MainWindow : public QMainWindow {
    Q_OBJECT
public:
    MainWindow();

    QWidget* place() const { return page; }
    StatusLine* status() const { return line; }
    // Makes the editor's page as large as it would like to be.
    void fitPage(const QSize& size);
    bool fitsScreen() const;
    void showProject(const QString& path);
    void showRecent(const QStringList& paths);

signals:
    void newProject();
    void openProject();
    void openRecent(const QString& path);
    void save();
    void saveAs();
    void setUp();
    // The user, or the editor, wants the window closed. It stays until the program ends.
    void closeRequested();
    void pageResized();

protected:
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget* page;
    StatusLine* line;
    QMenu* recent;
};
