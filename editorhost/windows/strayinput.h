#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <QPointer>
#include <QPointF>

#include <memory>

class QKeyEvent;
class QMouseEvent;
class QWheelEvent;
class QWidget;
class QWindow;

// A hand doesn't stop at once when something else comes beneath the mouse or gets the keys. So an input that
// goes on from the last one of its kind acts only where that one began, and is dropped anywhere else: the
// second half of a double click presses what the first half has pressed, or nothing.
//
//   A press goes on    at the same spot, for as long as a double click may take.
//   The wheel goes on  until it has rested, after scrolling until the mouse moves. Where the mouse has moved
//                      to, it goes on only while it spins.
//   Typing goes on     until it has rested, or Tab, Escape, Return or a shortcut has led the keys elsewhere.
//
// Nor does anybody mean what he can't have seen. So these are dropped, too:
//   - whatever is for a control that has just come to show another channel
//   - keys after a letter that no field took, as its typist believes to be in a text
//   - Home, End and the page keys for a value that is neither under the mouse nor reached by Tab
//   - a press on a send's level, which would jump there, if it brings the window forward and doesn't drag
class StrayInput : public QObject {
public:
    explicit StrayInput(QObject* parent);
    ~StrayInput();

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    // What an input is for.
    struct Aim {
        QPointer<const QWidget> widget; // none when nobody can have meant what is there
        int shown = 0;                  // a control comes to show other parameters
        bool operator==(const Aim&) const = default;
    };
    struct Input {
        Aim aim;          // where it began
        qint64 time = 0;  // of the last that went on from it
        qint64 pause = 0; // ms, that ends it
        QPointF mouse;

        bool goesOn(qint64 now) const { return now - time < pause; }
    };
    static Aim aimAt(const QWidget& widget);

    // Each remembers the input, and returns whether it is dropped.
    bool dropsPress(QWindow& window, const QMouseEvent& mouse);
    bool dropsRestOfClick(QWindow& window, const QMouseEvent& mouse);
    bool dropsNotch(const QWidget& widget, QWheelEvent& wheel);
    bool dropsKey(const QWidget& receiver, const QKeyEvent& pressed);

    bool onlyBringsForward(QWidget& pressed, QPointF mouse) const;
    bool returnsToNames(const QWidget& here, bool backwards);

    Input press, notch, key;
    bool isClickDropped = false;          // until the release
    std::unique_ptr<QMouseEvent> mayDrag; // a press that was dropped, unless the mouse drags
    QDeadlineTimer cameForward;           // the program's window, maybe by the press that follows
    QPointer<QWidget> name;               // that was typed last
    bool hasTabbed = false;               // since the last press
};
