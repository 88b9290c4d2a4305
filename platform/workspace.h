#pragma once

#include <QMdiArea>

// The area that holds the editor windows.
class QWorkspace : public QMdiArea {
    Q_OBJECT

public:
    explicit QWorkspace(QWidget* parent = nullptr);

    // The editor windows themselves, not their frames; in stacking order the topmost comes last.
    QWidgetList windowList(QMdiArea::WindowOrder order = QMdiArea::CreationOrder) const;
    // The window that was active last, also while another program has the focus.
    QWidget* activeWindow() const;

protected:
    // Tells the way to the windows while none is there.
    void paintEvent(QPaintEvent* event) override;
};
