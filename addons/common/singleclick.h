#pragma once

#include <QEvent>
#include <QWidget>

// Keeps the second half of a double-click from a key: done twice, its act couldn't be taken back any more.
class SingleClick : public QObject {
public:
    explicit SingleClick(QWidget& key)
        : QObject(&key) {
        key.installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        return event->type() == QEvent::MouseButtonDblClick;
    }
};
