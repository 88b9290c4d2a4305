#pragma once

#include "editorhost/windows/placement.h"

#include <QMdiSubWindow>

// The frame around an editor window in the workspace. Both are shown, hidden and closed together, whichever
// of them is asked; a window that is kept when closed stays in its frame.
//
// The frame knows what its user wants of the window, and leaves to others where it stands. It treats the
// window as a desktop does: it keeps to the window's smallest and largest size, and takes a new size that the
// window gives itself for its user's wish.
class EditorFrame : public QMdiSubWindow {
    Q_OBJECT

public:
    EditorFrame(QWidget& window, QMdiArea& workspace, Qt::WindowFlags flags);

    const Wish& wish() const { return wished; }
    void setWish(const Wish& wish) { wished = wish; }
    // A window that is as large as it gets remains so, whatever it shows.
    QSize wishFor(const QSize& size) const;

    // As projects keep places: the frame's position and the window's own size.
    QRect savedPlace() const;
    QRect fromSaved(const QRect& place) const;

    QRect place() const;
    void stand(const QRect& place);
    SizeLimits limits() const;

    bool isNormal() const { return !isMinimized() && !isShaded(); }
    bool staysOnTop() const { return windowFlags() & Qt::WindowStaysOnTopHint; }
    // A maximised window fills the room beside those that stay on top. It is a place like any other: the
    // window has a frame, and others open beside or over it. One with a largest size just gets that.
    bool mayBeLarger() const;
    int contentWidth() const;

    // Leaves the window without a parent and ends the frame.
    void releaseWindow();

Q_SIGNALS:
    void placeWanted();   // by the user, who has changed his wish or shows the window again
    void limitsChanged(); // by the window
    void letGo();         // by a hand that has moved it

protected:
    bool event(QEvent* event) override;
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QPoint scrolled() const;
    void noticeButton(const QMouseEvent& press);
    void takeFromHand();
    void takeSize(const QSize& before, const QSize& now);

    QSize borders;
    int firstWidth;
    Wish wished;
    struct {
        QRect place;
        Wish wish;
    } atGrasp; // when a hand took hold of the frame
};
