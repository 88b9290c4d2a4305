#include "editorhost/windows/blindtyping.h"

#include "widgets/controls/nameeditor.h"

#include <QApplication>
#include <QKeyEvent>

BlindTyping::BlindTyping(QObject* parent)
    : QObject(parent) {
    QCoreApplication::instance()->installEventFilter(this);
}

bool BlindTyping::eventFilter(QObject* watched, QEvent* event) {
    constexpr int pause = 3000; // ms, between two words
    if (event->type() == QEvent::MouseButtonPress) CNameEditor::lastLeft.clear();
    if (event->type() != QEvent::KeyPress || !watched->isWidgetType() || QApplication::activePopupWidget())
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    const QWidget* const focused = QApplication::focusWidget();
    const QString text = key.text().trimmed();
    if (text.isEmpty() || !text.front().isPrint()) {
        const bool leaves =
            key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab || key.key() == Qt::Key_Escape;
        return focused && focused == place && !end.hasExpired() && !leaves;
    }
    // What nobody has used arrives at the window.
    if (static_cast<const QWidget*>(watched)->isWindow()) {
        place = focused;
        end.setRemainingTime(pause);
    }
    return false;
}
