#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <QPointer>

class QWidget;

// Letters that nobody uses come from somebody who believes to be in a text field. For a while after them only
// Tab and Escape work where the keys are, or a name with a space in it would mute a channel.
class BlindTyping : public QObject {
public:
    explicit BlindTyping(QObject* parent);

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QPointer<const QWidget> place; // that had the keys
    QDeadlineTimer end;
};
