#pragma once

#include <QMainWindow>

class StatusLine;

// The frame around the editor: its page, and the status line below. The menus are the editor's, with a few
// entries of the program.
class MainWindow : public QMainWindow {
    Q_OBJECT
public:
    MainWindow();

    QWidget* place() const { return page; }
    StatusLine* status() const { return line; }
    // Makes the editor's page as large as it would like to be.
    void fitPage(const QSize& size);
    // Returns when the window has got its size, which the editor places its own windows by.
    void open();
    void showSession(const QString& name, bool changed);

    // Adds the program's entries to the editor's File menu.
    void extend(QMenu& file);
    void showRecent(const QStringList& paths);

signals:
    void openRecent(const QString& path);
    void setUp();
    // The user, or the editor, wants the window closed. It stays until the program ends.
    void closeRequested();
    void pageResized();

protected:
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool fitsScreen() const;

    QWidget* page;
    StatusLine* line;
    QMenu* recent;
};
