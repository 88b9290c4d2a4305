#pragma once

#include "widgets/controls/paintwith.h"

#include <QFrame>
#include <QPixmap>

namespace forms {

// A frame or window that shows a picture behind its widgets.
class Panel : public QFrame {
    Q_OBJECT
    Q_PROPERTY(QPixmap background MEMBER m_background WRITE setBackground)

public:
    explicit Panel(QWidget* parent = nullptr, const char* name = nullptr, Qt::WindowFlags flags = {});

    void setBackground(const QPixmap& picture) { paintWith(*this, m_background, picture); }
    // Whether it keeps to a channel of its own inside a window that shows another.
    virtual bool hasOwnChannel() const { return false; }
    // Nobody here can have seen yet that somebody else has selected the channel that it shows.
    virtual bool isUnnoticed() const { return false; }

protected:
    void paintEvent(QPaintEvent* event) override;
    // Tab walks through the controls as one reads, and not as they were made.
    bool focusNextPrevChild(bool next) override;

private:
    QPixmap m_background;
};

} // namespace forms
