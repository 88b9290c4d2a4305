#include "editorhost/windows/strayinput.h"

#include "widgets/controls/compositeaux.h"
#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/rangecontrol.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QApplication>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMouseEvent>
#include <QScrollBar>
#include <QWheelEvent>
#include <QWindow>

#include <algorithm>
#include <utility>

namespace {

constexpr quint64 rest = 400;          // ms, until a hand has followed the eye
constexpr quint64 betweenWords = 3000; // ms
constexpr double tremor = 6;           // of the hand, in pixels

bool isNear(QPointF one, QPointF other) { return (one - other).manhattanLength() <= tremor; }

bool hasValue(const QWidget* widget) { return dynamic_cast<const RangeControl*>(widget); }

// Nobody can have seen yet that other channels have come to this place.
bool isUnnoticed(const QWidget& widget) {
    const auto isNew = [](const QObject* shows) {
        const auto* const control = dynamic_cast<const MemoryControl*>(shows);
        return control && control->isUnnoticed();
    };
    return isNew(&widget) || std::ranges::any_of(widget.children(), [&](const QObject* part) {
               return !part->isWidgetType() && isNew(part);
           });
}

// Whoever turns the wheel there moves what lies beneath the mouse.
bool scrolls(const QWidget* ground) {
    if (hasValue(ground)) return false;
    for (; ground; ground = ground->parentWidget())
        if (const auto* const area = qobject_cast<const QAbstractScrollArea*>(ground))
            if (const QScrollBar& bar = *area->verticalScrollBar(); bar.minimum() < bar.maximum())
                return true;
    return false;
}

// The fields of lists do without an input method.
bool takesText(const QWidget& widget) {
    return widget.testAttribute(Qt::WA_InputMethodEnabled) || qobject_cast<const QLineEdit*>(&widget);
}

// The arrows do as Tab does, from one answer of a question to the next.
bool leadsOn(const QKeyEvent& key, const QWidget& here) {
    return key.key() >= Qt::Key_Left && key.key() <= Qt::Key_Down &&
           qobject_cast<const QAbstractButton*>(&here);
}

// As Qt will find it.
QWidget* widgetUnder(const QMouseEvent& mouse, const QWindow& window) {
    QWidget* const popup = QApplication::activePopupWidget();
    QWidget* const outer = popup ? popup : QWidget::find(window.winId());
    QWidget* const inner =
        outer ? outer->childAt(outer->mapFromGlobal(mouse.globalPosition().toPoint())) : nullptr;
    return inner ? inner : outer;
}

} // namespace

StrayInput::StrayInput(QObject* parent)
    : QObject(parent) {
    QCoreApplication::instance()->installEventFilter(this);
}

StrayInput::~StrayInput() = default;

bool StrayInput::eventFilter(QObject* watched, QEvent* event) {
    auto* const widget = watched->isWidgetType() ? static_cast<QWidget*>(watched) : nullptr;
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease:
        return watched->isWindowType() &&
               strays(static_cast<QWindow&>(*watched), *static_cast<QMouseEvent*>(event));
    case QEvent::Wheel:
        return widget && strays(*widget, *static_cast<QWheelEvent*>(event));
    case QEvent::KeyPress:
        return widget && strays(*widget, *static_cast<QKeyEvent*>(event));
    case QEvent::Shortcut:
        typing = {}; // it has led the keys where the user wants them
        return false;
    case QEvent::WindowActivate:
        if (widget && widget->isWindow()) cameForward.start();
        return false;
    case QEvent::FocusIn:
        if (const auto reason = static_cast<QFocusEvent*>(event)->reason();
            reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason)
            ledTo = widget;
        return false;
    case QEvent::FocusOut:
        if (auto* const left = qobject_cast<CNameEditor*>(watched)) name = left;
        return false;
    default:
        return false;
    }
}

bool StrayInput::Input::strays(bool goesOn, const QWidget& here) {
    const auto* const control = dynamic_cast<const MemoryControl*>(&here);
    const Place place{&here, control ? control->shown() : 0};
    if (!goesOn) began = isUnnoticed(here) ? Place() : place;
    return began != place;
}

// ---- The mouse

bool StrayInput::strays(QWindow& window, const QMouseEvent& mouse) {
    const bool presses =
        mouse.type() == QEvent::MouseButtonPress || mouse.type() == QEvent::MouseButtonDblClick;
    if (!presses) {
        const bool drags = press && mouse.buttons() && !isNear(mouse.globalPosition(), click.mouse);
        if (drags) {
            isClickStray = false;
            QCoreApplication::sendEvent(&window, std::exchange(press, nullptr).get());
        }
        const bool isOver = mouse.type() == QEvent::MouseButtonRelease || !mouse.buttons();
        return isOver ? std::exchange(isClickStray, false) : isClickStray;
    }
    if (click.time == mouse.timestamp()) return isClickStray; // Qt tells of the second press twice
    QWidget* const here = widgetUnder(mouse, window);
    if (!here) return false;
    const bool goesOn =
        click.isWithin(rest, mouse.timestamp()) && isNear(mouse.globalPosition(), click.mouse);
    isClickStray = click.strays(goesOn, *here);
    press.reset();
    if (isClickStray) return true; // and the next one counts from the first, or quick hands would get nowhere
    click.time = mouse.timestamp();
    click.mouse = mouse.globalPosition();
    // Whoever has pressed something has seen what the wheel turns and where the keys go.
    turn = {};
    typing = {};
    name.clear();
    ledTo.clear();
    if (!onlyBringsForward(*here)) return false;
    click.began = {};
    press.reset(static_cast<QMouseEvent*>(mouse.clone()));
    return isClickStray = true;
}

// A send jumps to where it is pressed, which nobody wants who only looks for a window. That of another
// program has given way just before the press is told.
bool StrayInput::onlyBringsForward(QWidget& pressed) {
    constexpr int withThePress = 100; // ms
    if (!qobject_cast<CCompositeAux*>(&pressed)) return false;
    QWidget* outer = &pressed;
    while (outer && !qobject_cast<QMdiSubWindow*>(outer)) outer = outer->parentWidget();
    auto* const frame = static_cast<QMdiSubWindow*>(outer);
    if (!frame || !frame->mdiArea()) return false;
    const bool wasBehind = cameForward.isValid() && !cameForward.hasExpired(withThePress);
    if (!wasBehind && frame->mdiArea()->activeSubWindow() == frame) return false;
    frame->mdiArea()->setActiveSubWindow(frame);
    return true;
}

// ---- The wheel

bool StrayInput::strays(const QWidget& here, QWheelEvent& wheel) {
    // Whoever scrolls doesn't look at what comes beneath the mouse, however long he takes.
    const bool goesOnScrolling = scrolls(turn.began.widget);
    // Whoever has moved on sees what he turns, once the wheel has come to rest.
    constexpr quint64 betweenNotches = 200; // ms
    const bool hasMoved = !isNear(wheel.globalPosition(), turn.mouse);
    const bool goesOn =
        turn.isWithin(hasMoved ? betweenNotches : rest, wheel.timestamp()) || (goesOnScrolling && !hasMoved);
    const bool isStray = turn.strays(goesOn, here);
    turn.time = wheel.timestamp();
    turn.mouse = wheel.globalPosition();
    if (!isStray || !hasValue(&here)) return false;
    wheel.setAccepted(!goesOnScrolling);
    return true;
}

// ---- The keys

bool StrayInput::strays(const QWidget& receiver, const QKeyEvent& key) {
    const QWidget* const here = QApplication::focusWidget();
    if (!here) return false;
    if (QApplication::activePopupWidget()) {
        typing = {}; // it has the keys, and may end with them
        return false;
    }
    const bool tabs = key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab;
    if (tabs || key.key() == Qt::Key_Escape || leadsOn(key, *here)) {
        typing = {};
        return tabs && goesOnWithNames(key.key() == Qt::Key_Backtab || key.modifiers() & Qt::ShiftModifier);
    }
    if (key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier)) return false;

    const quint64 now = key.timestamp();
    const Input meant{{here}, now, {}};
    const bool ends = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    if (takesText(*here)) {
        typing = {};
        if (!ends) typing.last = meant;
        return false;
    }
    const QString text = key.text().trimmed();
    const bool isLetter = !text.isEmpty() && text.front().isPrint();
    const bool isBlind =
        typing.unused.began.widget == here && typing.unused.isWithin(isLetter ? rest : betweenWords, now);
    const bool isStray = typing.last.strays(typing.last.isWithin(rest, now), *here) || isBlind;
    typing.last.time = now;
    if (isLetter && (isBlind || receiver.isWindow())) typing.unused = meant;
    if (ends && !isStray) typing = {}; // what opens then may be answered at once
    // These two lead far away, and a value that isn't under the mouse isn't in view either.
    const bool jumps = (key.key() == Qt::Key_Home || key.key() == Qt::Key_End) && hasValue(here);
    return isStray || (jumps && !here->underMouse() && here != ledTo);
}

// Return, Escape, saving and the last Tab leave a name to what is around it. From there Tab goes on with the
// names, or more of them would press keys.
bool StrayInput::goesOnWithNames(bool backwards) {
    const QWidget* const here = QApplication::focusWidget();
    if (here == name || !here->isAncestorOf(name) || !name->isVisible()) return false;
    name->setFocus(Qt::BacktabFocusReason);
    return backwards;
}
