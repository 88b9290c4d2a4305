#pragma once

#include <QMdiSubWindow>

#include <functional>
#include <optional>

// The frame around an editor window in the workspace. Both are shown, hidden and closed together, whichever
// of them is asked; a window that is kept when closed stays in its frame.
//
// A maximised window fills the room beside those that stay on top. It is a place like any other: the window
// has a frame, and others open beside or over it.
class EditorFrame : public QMdiSubWindow {
    Q_OBJECT

public:
    using Room = std::function<QRect()>;
    EditorFrame(QWidget& window, QMdiArea& workspace, Qt::WindowFlags flags, Room room);

    // The frame's position and the window's own size, as projects keep them; of a minimised window, those
    // that it will have again. A maximised one has the whole workspace.
    QRect place() const;
    void setPlace(const QRect& place);
    bool standsAsSaved() const { return pos() == saved; }

    // Where the next window of this kind opens.
    struct Reopening {
        QRect normal; // as high as it can be when this one is, however high that is then
        bool maximised;
    };
    Reopening reopening() const;
    void reopen(const Reopening& last);

    bool fillsRoom() const;
    // Whether the frame could fill more of the room: some windows are as large as they get.
    bool mayFillRoom() const { return fillsRoom() || filling().size() != size(); }
    void fillRoom();
    void leaveRoom();

    bool staysOnTop() const { return windowFlags() & Qt::WindowStaysOnTopHint; }
    bool hasFixedWidth() const { return minimumWidth() == maximumWidth(); }

    // Leaves the window without a parent and ends the frame.
    void releaseWindow();

protected:
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void moveEvent(QMoveEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool isNormal() const { return !isMinimized() && !isShaded(); }
    QRect wholeWorkspace() const;
    QRect filling() const;
    void remember();

    const Room room;
    QSize borders;
    std::optional<QPoint> saved;
    QRect normalPlace;
    QRect filled; // with the frame
};
