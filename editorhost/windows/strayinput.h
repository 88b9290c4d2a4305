#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QPointer>
#include <QPointF>

#include <memory>
#include <optional>

class QKeyEvent;
class QMouseEvent;
class QWheelEvent;
class QWidget;
class QWindow;

// What goes on from an input a moment ago acts only where that input began, in all windows of the program. A
// hand doesn't stop at once when something else comes under the mouse or gets the keys: the second half of a
// double click, a wheel that spins on, a word typed past its field.
class StrayInput : public QObject {
public:
    explicit StrayInput(QObject* parent);
    ~StrayInput();

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    // Something that the user has seen.
    struct Place {
        QPointer<const QWidget> widget;
        int shown = 0; // a control comes to show other parameters
        bool operator==(const Place&) const = default;
    };
    struct Input {
        Place began; // nowhere, when that wasn't meant for anything
        std::optional<quint64> time;
        QPointF mouse;

        bool isWithin(quint64 ms, quint64 now) const { return time && now - *time < ms; }
        // Whether what comes now belongs elsewhere. What doesn't go on begins here.
        bool strays(bool goesOn, const QWidget& here);
    };

    bool strays(QWindow& window, const QMouseEvent& mouse);
    bool strays(const QWidget& here, QWheelEvent& wheel);
    bool strays(const QWidget& receiver, const QKeyEvent& key);
    bool onlyBringsForward(QWidget& pressed);
    bool goesOnWithNames(bool backwards);

    Input click, turn;
    struct {
        Input last;
        // A letter that nobody used comes from somebody who believes to be in a text. While the same widget
        // has the keys, more of it may follow.
        Input unused;
    } typing;
    bool isClickStray = false;          // until the release
    std::unique_ptr<QMouseEvent> press; // that only brings a window forward, unless the mouse drags
    QElapsedTimer cameForward;          // the program's window
    QPointer<QWidget> name;             // that was typed last
    QPointer<const QWidget> ledTo;      // by Tab
};
