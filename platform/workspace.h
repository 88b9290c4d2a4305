#pragma once

#include <QMdiArea>

#include <optional>

// The area that holds the editor windows.
class QWorkspace : public QMdiArea {
    Q_OBJECT

public:
    explicit QWorkspace(QWidget* parent = nullptr);

    // The editor windows themselves, not their frames; in stacking order the topmost comes last.
    QWidgetList windowList(QMdiArea::WindowOrder order = QMdiArea::CreationOrder) const;
    // The window that was active last, also while another program has the focus.
    QWidget* activeWindow() const;

    // The wheel goes on scrolling the area as long as the mouse rests, whatever comes beneath it.
    bool isScrolledBy(const QWheelEvent& wheel);
    void endScrolling() { scrolledFrom.reset(); }

protected:
    void wheelEvent(QWheelEvent* event) override;
    // Tells the way to the windows while none is there.
    void paintEvent(QPaintEvent* event) override;

private:
    std::optional<QPointF> scrolledFrom; // on the screen
};
