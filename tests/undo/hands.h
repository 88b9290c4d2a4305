#pragma once

#include "tests/events.h"
#include "tests/undo/random.h"
#include "utilities/userdialogs.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QDialog>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QTest>
#include <QThread>
#include <QTimer>
#include <QWheelEvent>

#include <gtest/gtest.h>

#include <functional>

// A user's hands on a control. As with real ones, the event loop turns between press and release.
class Hands : public UserDialogs {
public:
    explicit Hands(Random& random)
        : random(random) {
        // Some questions hold up the program until they are answered, also while another is being answered.
        const auto answerIfHeldUp = [this] {
            if (QThread::currentThread()->loopLevel() > 0) answer();
        };
        QObject::connect(&heldUp, &QTimer::timeout, &heldUp, answerIfHeldUp, Qt::QueuedConnection);
        heldUp.start(1);
    }

    struct Way {
        const char* name;
        void (Hands::*act)(QWidget& control, QPoint at);
    };
    static const Way ways[7];
    // Called while he holds something. Returns false when that is over before the event loop turns.
    std::function<bool()> meanwhile;

    // Until everything that opened is answered.
    void use(QWidget& control, const Way& way, QPoint at) {
        time += 10'000; // a hand that has rested
        answers = 0;
        usage = QStringLiteral("%1 %2 was %3").arg(nameOf(control), control.objectName(), way.name);
        (this->*way.act)(control, at);
        // The hand always lets go, whatever has become of what it held.
        QWidget nowhere;
        if (QApplication::mouseButtons()) QTest::mouseRelease(&nowhere, Qt::LeftButton);
        while (questionInFront()) answer();
        settle();
    }

private:
    static void turn() {
        for (int turns = 0; turns < 3; ++turns) QCoreApplication::processEvents();
    }
    void hold() {
        if (!meanwhile || meanwhile()) turn();
    }

    static QString nameOf(const QWidget& widget) { return widget.metaObject()->className(); }
    static QWidget* questionInFront() {
        QWidget* const popup = QApplication::activePopupWidget();
        return popup ? popup : QApplication::activeModalWidget();
    }

    static QWidget& surfaceOf(QWidget& control) {
        const auto* const list = qobject_cast<QAbstractItemView*>(&control);
        return list ? *list->viewport() : control;
    }

    void click(QWidget& control, QPoint at) { press(control, at, {}, {}); }
    void reset(QWidget& control, QPoint at) { press(control, at, {}, Qt::ControlModifier); }
    void drag(QWidget& control, QPoint at) {
        press(control, at, {below(random, 41) - 20, below(random, 81) - 40}, {});
    }
    void press(QWidget& pressed, QPoint at, QPoint way, Qt::KeyboardModifiers held) {
        const QPointer<QWidget> control(&surfaceOf(pressed));
        QTest::mousePress(control, Qt::LeftButton, held, at);
        hold();
        for (int part = 1; part <= 3 && control && !way.isNull(); ++part) {
            const QPoint to = at + way * part / 3;
            QMouseEvent move(QEvent::MouseMove, to, control->mapToGlobal(to), Qt::NoButton, Qt::LeftButton,
                             held);
            QCoreApplication::sendEvent(control, &move);
            hold();
        }
        if (control) QTest::mouseRelease(control, Qt::LeftButton, held, at + way);
    }
    void turnWheel(QWidget& turned, QPoint at) {
        const QPointer<QWidget> control(&surfaceOf(turned));
        const int notch = below(random, 2) ? 120 : -120;
        for (int notches = 1 + below(random, 4); notches > 0 && control; --notches) {
            QWheelEvent event(at, control->mapToGlobal(at), {}, {0, notch}, {}, {}, Qt::NoScrollPhase, false);
            event.setTimestamp(time += 50);
            QCoreApplication::sendEvent(control, &event);
            hold();
        }
    }

    void pressSpace(QWidget& control, QPoint) { pressKeys(control, Qt::Key_Space, 1); }
    void pressArrows(QWidget& control, QPoint) {
        constexpr Qt::Key arrows[] = {Qt::Key_Up, Qt::Key_Down, Qt::Key_Left, Qt::Key_Right};
        pressKeys(control, anyOf(random, arrows), 1 + below(random, 4));
    }
    void pressKeys(QWidget& control, Qt::Key key, int times) {
        if (!(control.focusPolicy() & Qt::TabFocus)) return;
        control.setFocus(Qt::TabFocusReason);
        for (; times > 0 && QApplication::focusWidget(); --times) strike(*QApplication::focusWidget(), key);
    }
    void strike(QWidget& pressed, Qt::Key key, const QString& text = {}) {
        const QPointer<QWidget> widget(&pressed);
        time += 50;
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, {}, text);
            event.setTimestamp(time);
            if (widget) QCoreApplication::sendEvent(widget, &event);
            hold();
        }
    }

    // Values and names open a field, which takes both. Anything else would be switched to and fro.
    void type(QWidget& typed, QPoint at) {
        const QPointer<QWidget> control(&typed);
        const bool takesText = qobject_cast<QLineEdit*>(control) ||
                               qobject_cast<QAbstractItemView*>(control) ||
                               control->property("editable").toBool();
        if (!takesText) return press(typed, at, {}, {});
        QTest::mouseClick(&surfaceOf(typed), Qt::LeftButton, {}, at);
        turn();
        if (!control) return;
        QTest::mouseDClick(&surfaceOf(*control), Qt::LeftButton, {}, at);
        turn();
        auto* const field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
        if (!field) return;
        constexpr const char* texts[] = {"-20", "0", "3.5", "7", "250", "VOX", "Git 2"};
        field->selectAll();
        // Somebody who doesn't look goes on typing, wherever the keys go.
        const auto strikeOn = [this](Qt::Key key, const QString& text = {}) {
            if (QWidget* const widget = QApplication::focusWidget()) strike(*widget, key, text);
        };
        for (const QChar letter : QString(anyOf(random, texts)))
            strikeOn(Qt::Key(letter.toUpper().unicode()), letter);
        strikeOn(Qt::Key_Return);
    }

    // Popups and dialogs are answered by keyboard, with something.
    void answer() {
        const int level = QThread::currentThread()->loopLevel();
        if (level <= answeredAt) return;
        const QScopedValueRollback once(answeredAt, level);
        if (QWidget* const question = questionInFront(); question && ++answers > 100) {
            ADD_FAILURE() << qPrintable(usage) << ", and " << qPrintable(nameOf(*question)) << " \""
                          << qPrintable(question->windowTitle()) << "\" stays whatever the answer is";
            return question->hide();
        }
        if (const QPointer<QWidget> popup = QApplication::activePopupWidget()) {
            constexpr Qt::Key arrows[] = {Qt::Key_Down, Qt::Key_Right};
            for (int steps = 1 + below(random, 6); steps > 0 && popup; --steps)
                strike(*popup, anyOf(random, arrows));
            if (popup) strike(*popup, Qt::Key_Return);
            if (popup) popup->close();
        } else if (const QPointer<QWidget> dialog = QApplication::activeModalWidget()) {
            const auto keys = dialog->findChildren<QAbstractButton*>();
            if (!keys.isEmpty()) anyOf(random, keys)->click();
            if (dialog) dialog->close();
        }
    }
    Answer ask(QWidget*, const QString&, const QString&) override { return Answer(below(random, 2)); }
    bool confirm(QWidget*, const QString&, const QString&) override {
        hold();
        return below(random, 4) != 0;
    }
    void warn(QWidget*, const QString&, const QString&) override {}
    void fail(QWidget*, const QString&, const QString&) override {}
    void hint(const QString&) override {}
    QString password(QWidget*, const QString&, const QString&) override { return {}; }
    QString fileToSave(QWidget*, const QString&, const QString&, const QString&, QString*) override {
        return {};
    }
    QString fileToOpen(QWidget*, const QString&, const QString&, QString*) override { return {}; }
    bool show(const QString&) override { return false; }

    Random& random;
    DialogsReplaced inPlace{*this};
    QTimer heldUp;
    int answeredAt = -1; // level of the event loop
    int answers = 0;     // to what a single use has opened
    QString usage;
    quint64 time = 0; // ms, of the events
};

inline const Hands::Way Hands::ways[] = {{"clicked", &Hands::click},
                                         {"dragged", &Hands::drag},
                                         {"reset by Ctrl and a click", &Hands::reset},
                                         {"turned by the wheel", &Hands::turnWheel},
                                         {"pressed with the space bar", &Hands::pressSpace},
                                         {"moved by arrow keys", &Hands::pressArrows},
                                         {"given a typed value", &Hands::type}};
