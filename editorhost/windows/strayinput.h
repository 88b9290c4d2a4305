#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QPointer>
#include <QPointF>

class QKeyEvent;
class QMouseEvent;
class QWheelEvent;
class QWidget;
class QWindow;

// A hand doesn't stop at once when something else comes beneath the mouse or gets the keys. What it still
// does acts only on what it began on, and is dropped anywhere else:
//   - The second half of a double click presses what the first half has pressed, or nothing.
//   - A wheel that spins on turns no other control until it has rested. A tenth of a second will do where the
//     mouse has moved to another; after scrolling, the mouse has to move.
//   - Typing that goes on presses no key and turns no value until it has rested, or Tab, Escape, Return or a
//     shortcut has led the keys there.
//   - A word typed past its field does nothing. After a letter that no field took, the keys are dead until
//     they have rested for seconds, or Tab, Escape, a shortcut or a click shows that no text is meant.
//
// Nor does anybody mean what he can't have seen. So these are dropped, too:
//   - whatever is for a control that has just come to show another channel
//   - any key for what was scrolled out of view
//   - a letter that would answer a question, if that has just come, the key is held, or another letter was
//     typed shortly before: these are a text
//   - Return, which would give the proposed answer, soon after such a letter that was another one
//   - Home, End and the page keys for a value that is neither under the mouse nor reached by Tab
//   - a press on a send's level, which would jump there, if it brings the window forward. If it turns out to
//     pull, the level goes on from where it is.
class StrayInput : public QObject {
public:
    explicit StrayInput(QObject* parent);
    ~StrayInput();

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    // The widget and the value that an input is for.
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
    // The last letter that no field took, and until when all that follows is the rest of a text.
    struct Letter {
        int code = 0;
        qint64 time = 0, isTextUntil = 0;
        bool isAnswer = false; // it, or one shortly before, to a question that didn't take it
    };
    static Aim aimAt(const QWidget& widget);

    // Each remembers the input, and returns whether it is dropped.
    bool dropsPress(QWindow& window, const QMouseEvent& mouse);
    bool dropsRestOfClick(QWindow& window, const QMouseEvent& mouse);
    bool dropsNotch(const QWidget& widget, QWheelEvent& wheel);
    bool dropsKey(const QWidget& receiver, const QKeyEvent& pressed);

    bool onlyBringsForward(QWidget& pressed, QPointF mouse) const;
    void pullFromPress(QWindow& window, const QMouseEvent& move) const;
    bool returnsToNames(const QWidget& here, bool backwards);

    Input press, notch, key;
    Letter letter;
    bool isClickDropped = false; // until the release
    bool mayPull = false;        // the hand may, from a press that was dropped
    QElapsedTimer cameForward;   // one of the program's windows, maybe by the press that follows
    QPointer<QWidget> name;      // that was typed last
    bool hasTabbed = false;      // since the last press
};
