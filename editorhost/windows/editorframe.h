#pragma once

#include <QMdiSubWindow>

// The frame around an editor window in the workspace. Both are shown, hidden and closed together, whichever
// of them is asked; a window that is kept when closed stays in its frame.
class EditorFrame : public QMdiSubWindow {
    Q_OBJECT

public:
    EditorFrame(QWidget& window, QMdiArea& workspace, Qt::WindowFlags flags);

    // The frame's position and the window's own size, as projects keep them; of a minimised window, those
    // that it will have again.
    QRect place() const;
    // A place that fills the workspace maximises the window.
    void setPlace(const QRect& place);

    // Where the next window of this kind opens. It is again as high as it can be, however high that is then.
    QRect reopeningPlace() const;

    bool staysOnTop() const { return windowFlags() & Qt::WindowStaysOnTopHint; }
    bool hasFixedWidth() const { return minimumWidth() == maximumWidth(); }

    // Leaves the window without a parent and ends the frame.
    void releaseWindow();

protected:
    void closeEvent(QCloseEvent* event) override;
    void moveEvent(QMoveEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool isNormal() const { return !isMinimized() && !isMaximized() && !isShaded(); }
    QRect wholeWorkspace() const;
    void remember();

    QSize borders;
    QRect normalPlace;
};
