#include "editorhost/windows/strayinput.h"

#include "widgets/controls/click.h"
#include "widgets/controls/compositeaux.h"
#include "widgets/controls/memorycontrol.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/rangecontrol.h"
#include "widgets/forms/panel.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QApplication>
#include <QDialog>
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

constexpr qint64 rest = 400;          // ms, until a hand has followed the eye
constexpr qint64 spin = 120;          // ms between the notches of a wheel that nobody has stopped
constexpr qint64 betweenWords = 3000; // ms, of somebody who believes to be in a text
constexpr int withThePress = 100;     // ms, in which the program comes forward
constexpr int reading = 1000;         // ms, that any question takes

bool hasValue(const QWidget* widget) { return dynamic_cast<const RangeControl*>(widget); }

// The wheel scrolls there, and brings something else beneath the mouse.
bool scrolls(const QWidget* ground) {
    if (hasValue(ground)) return false;
    for (; ground; ground = ground->parentWidget())
        if (const auto* const area = qobject_cast<const QAbstractScrollArea*>(ground))
            if (const QScrollBar& bar = *area->verticalScrollBar(); bar.minimum() < bar.maximum())
                return true;
    return false;
}

bool isOnNewPanel(const QWidget& control) {
    for (const QWidget* ground = control.parentWidget(); ground; ground = ground->parentWidget())
        if (const auto* const panel = qobject_cast<const forms::Panel*>(ground);
            panel && panel->isUnnoticed())
            return true;
    return false;
}

// The fields of lists do without an input method.
bool takesText(const QWidget& widget) {
    return widget.testAttribute(Qt::WA_InputMethodEnabled) || qobject_cast<const QLineEdit*>(&widget);
}

// As shortcuts do. In a question, the arrows go from one answer to the next.
bool leadsElsewhere(const QKeyEvent& key, const QWidget& here) {
    const bool isArrow = key.key() >= Qt::Key_Left && key.key() <= Qt::Key_Down;
    return key.key() == Qt::Key_Escape || (isArrow && qobject_cast<const QAbstractButton*>(&here)) ||
           key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
}

bool isInView(const QWidget& widget) {
    QRect seen = widget.rect();
    for (const QWidget* each = &widget; !each->isWindow(); each = each->parentWidget())
        seen = seen.translated(each->pos()) & each->parentWidget()->rect();
    return !seen.isEmpty();
}

bool isAnswer(int letter, const QWidget& question) {
    const QKeySequence shortcut(Qt::ALT | Qt::Key(letter));
    return std::ranges::any_of(question.findChildren<QAbstractButton*>(), [&](const QAbstractButton* each) {
        return QKeySequence::mnemonic(each->text()) == shortcut;
    });
}

bool leaps(int code) {
    return code == Qt::Key_Home || code == Qt::Key_End || code == Qt::Key_PageUp || code == Qt::Key_PageDown;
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
    cameForward.start();
    QCoreApplication::instance()->installEventFilter(this);
}

StrayInput::~StrayInput() = default;

bool StrayInput::eventFilter(QObject* watched, QEvent* event) {
    auto* const window = watched->isWindowType() ? static_cast<QWindow*>(watched) : nullptr;
    auto* const widget = watched->isWidgetType() ? static_cast<QWidget*>(watched) : nullptr;
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        return window && dropsPress(*window, *static_cast<QMouseEvent*>(event));
    case QEvent::MouseMove:
    case QEvent::MouseButtonRelease:
        return window && dropsRestOfClick(*window, *static_cast<QMouseEvent*>(event));
    case QEvent::Wheel:
        return widget && dropsNotch(*widget, *static_cast<QWheelEvent*>(event));
    case QEvent::KeyPress:
        return widget && dropsKey(*widget, *static_cast<QKeyEvent*>(event));
    case QEvent::WindowActivate:
        if (widget && widget->isWindow()) cameForward.start();
        return false;
    default:
        return false;
    }
}

StrayInput::Aim StrayInput::aimAt(const QWidget& widget) {
    const auto isUnnoticed = [](const QObject* part) {
        const auto* const control = dynamic_cast<const MemoryControl*>(part);
        return control && control->isUnnoticed();
    };
    // Parts such as sends have no widgets of their own.
    const auto isNewPart = [&](const QObject* part) { return !part->isWidgetType() && isUnnoticed(part); };
    if (isUnnoticed(&widget) || std::ranges::any_of(widget.children(), isNewPart)) return {};
    const auto* const control = dynamic_cast<const MemoryControl*>(&widget);
    if (control && control->isBound() && isOnNewPanel(widget)) return {}; // the others lead elsewhere
    return {&widget, control ? control->shown() : 0};
}

// ---- The mouse

bool StrayInput::dropsPress(QWindow& window, const QMouseEvent& mouse) {
    const qint64 now = mouse.timestamp();
    const QPointF at = mouse.globalPosition();
    QWidget* const widget = widgetUnder(mouse, window);
    if (!widget || press.time == now) return isClickDropped; // Qt tells of the second press twice
    const Aim here = aimAt(*widget);
    mayPull = false;
    isClickDropped = !here.widget || (press.goesOn(now) && isNear(at, press.mouse) && press.aim != here);
    if (isClickDropped) return true; // the next one counts from the first, or quick hands would get nowhere
    press = {here, now, QApplication::doubleClickInterval(), at};
    // Somebody who has pressed something has seen what the wheel turns and where the keys go.
    notch = key = {};
    letter = {};
    hasTabbed = false;
    if (!onlyBringsForward(*widget, at)) return false;
    press.aim = {};
    mayPull = mouse.button() == Qt::LeftButton;
    return isClickDropped = true;
}

bool StrayInput::dropsRestOfClick(QWindow& window, const QMouseEvent& mouse) {
    const bool isRelease = mouse.type() == QEvent::MouseButtonRelease;
    const bool isHeld = isRelease || (mouse.type() == QEvent::MouseMove && mouse.buttons());
    if (mayPull && isHeld && Click{press.mouse, press.time}.isPull(mouse)) {
        mayPull = isClickDropped = false;
        pullFromPress(window, mouse);
        return !isRelease;
    }
    const bool isOver = isRelease || !mouse.buttons();
    return isOver ? std::exchange(isClickDropped, mayPull = false) : isClickDropped;
}

// Both are told anew: Qt moves the last event of a mouse to where the next one is.
void StrayInput::pullFromPress(QWindow& window, const QMouseEvent& move) const {
    const QPointF hand = move.globalPosition();
    for (const bool isPress : {true, false}) {
        const QPointF at = isPress ? press.mouse : hand, inWindow = window.mapFromGlobal(at);
        QMouseEvent event(isPress ? QEvent::MouseButtonPress : QEvent::MouseMove, inWindow, inWindow, at,
                          isPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, move.modifiers(),
                          Qt::MouseEventSynthesizedByApplication, move.pointingDevice());
        event.setTimestamp(isPress ? quint64(press.time) : move.timestamp());
        QCoreApplication::sendEvent(&window, &event);
    }
}

// When it brings the program forward, that has happened just before it is told.
bool StrayInput::onlyBringsForward(QWidget& pressed, QPointF mouse) const {
    const auto* const sends = qobject_cast<CCompositeAux*>(&pressed);
    if (!sends || !sends->isLevel(pressed.mapFromGlobal(mouse).toPoint())) return false;
    QWidget* outer = &pressed;
    while (outer && !qobject_cast<QMdiSubWindow*>(outer)) outer = outer->parentWidget();
    auto* const frame = static_cast<QMdiSubWindow*>(outer);
    QMdiArea* const area = frame ? frame->mdiArea() : nullptr;
    if (!area || (area->activeSubWindow() == frame && cameForward.hasExpired(withThePress))) return false;
    area->setActiveSubWindow(frame);
    return true;
}

// ---- The wheel

bool StrayInput::dropsNotch(const QWidget& widget, QWheelEvent& wheel) {
    const qint64 now = wheel.timestamp();
    const QPointF at = wheel.globalPosition();
    const Aim here = aimAt(widget);
    const bool hasMoved = !isNear(at, notch.mouse);
    const bool hasScrolled = !hasMoved && scrolls(notch.aim.widget);
    const bool goesOn = hasScrolled || (hasMoved ? now - notch.time < spin : notch.goesOn(now));
    if (!goesOn) notch = {here, now, rest, at};
    const bool isDropped = hasValue(&widget) && (!here.widget || notch.aim != here);
    if (isDropped)
        wheel.setAccepted(!hasScrolled); // or the view scrolls on
    else if (notch.time != now)          // what lies behind is told of it, too
        notch.mouse = at;
    notch.time = now;
    return isDropped;
}

// ---- The keys

bool StrayInput::dropsKey(const QWidget& receiver, const QKeyEvent& pressed) {
    QWidget* const here = QApplication::focusWidget();
    const int code = pressed.key();
    if (!here || QApplication::activePopupWidget() || leadsElsewhere(pressed, *here)) {
        key.pause = 0;
        letter = {};
        return false;
    }
    if (code == Qt::Key_Tab || code == Qt::Key_Backtab)
        return returnsToNames(*here, pressed.modifiers() & Qt::ShiftModifier);

    const qint64 now = pressed.timestamp();
    const Aim aim = aimAt(*here);
    const bool ends = code == Qt::Key_Return || code == Qt::Key_Enter;
    const bool isDropped =
        !takesText(*here) && (!aim.widget || !isInView(*here) || (key.goesOn(now) && key.aim != aim) ||
                              (code == Qt::Key_Space && now < letter.isTextUntil) ||
                              (ends && letter.isAnswer && now < letter.time + betweenWords));
    if (!isDropped) key = {aim, now, ends ? 0 : rest, {}}; // what Return opens may be answered at once
    if (key.aim.widget) key.time = now;                    // also of a key that is held
    const QString text = pressed.text().trimmed();
    const bool isLetter = !text.isEmpty() && text.front().isPrint();
    // By any field. A list of proposals that has just closed still gets letters, and hands them on.
    const bool isUntaken = isLetter && &receiver == here->window();
    if (isUntaken || (isLetter && isDropped)) { // which a question shows at once
        if (letter.code && letter.code != code) letter.isTextUntil = letter.time + betweenWords;
        letter.code = code;
        letter.time = now;
        letter.isAnswer = letter.isAnswer || isAnswer(code, *here->window());
        key = {{}, now, qobject_cast<QDialog*>(here->window()) ? rest : betweenWords, {}};
    }
    if (qobject_cast<CNameEditor*>(here)) name = here;
    const bool isUnread =
        pressed.isAutoRepeat() || !cameForward.hasExpired(reading) || now < letter.isTextUntil;
    if (isUntaken && !isUnread) letter.isAnswer = false; // what it opens is another question
    return isDropped || (isUntaken && isUnread) ||
           (leaps(code) && hasValue(here) && !here->underMouse() && !hasTabbed);
}

// Return, Escape and saving leave a name to what is around it. From there Tab goes on with the names, or the
// next one would press keys. Whoever has typed nothing since the last Tab looks for something else.
bool StrayInput::returnsToNames(const QWidget& here, bool backwards) {
    hasTabbed = true;
    const Input last = std::exchange(key, {});
    letter = {};
    const bool hasTyped = last.aim.widget || last.pause;
    if (!hasTyped || &here == name || !here.isAncestorOf(name) || !name->isVisible()) return false;
    name->setFocus(Qt::BacktabFocusReason);
    return backwards;
}
