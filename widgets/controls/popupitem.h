#pragma once

#include "widgets/controls/choicegrid.h"
#include "widgets/controls/paintwith.h"

#include <QFrame>

class CPopup;

// The open grid of a popup button.
class CPopupItem : public QFrame {
    Q_OBJECT

public:
    CPopupItem(CPopup& owner, const QStringList& labels, const ChoiceGrid& grid);

    // Shows the grid below its button, as far as the screen allows.
    void popup();
    // The choices were another channel's. The popup stays for a moment and says so: a click that was meant
    // for them would hit whatever lies behind.
    void expire();
    void updateSelected(int index) { paintWith(*this, m_selected, index); }

protected:
    void paintEvent(QPaintEvent*) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    QRect cell(int row, int column) const;
    int choiceAt(QPoint point) const;
    void hover(int index);
    void choose(int index);

    CPopup& m_owner; // the grid is its child
    const QStringList m_labels;
    const ChoiceGrid m_grid;
    int m_selected;
    int m_hovered = -1;
    int m_pressed = -1;
    bool m_expired = false;
};
