#include "widgets/controls/memorycontrol.h"

#include "memapi/imemapixtnd.h"
#include "memapi/paraminfo.h"
#include "platform/appserver.h"

#include <QEvent>
#include <QHash>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWidget>

#include <algorithm>
#include <utility>

namespace {

// Qt joins the areas of the widgets that are to be painted, which takes the square of their number. When very
// many change in one turn of the event loop, their window is painted as one area instead.
void paintTogether(const QWidget& control) {
    constexpr int many = 50;
    static QHash<QWidget*, int> changes;
    QWidget* window = control.parentWidget();
    while (window && !window->isWindow() && window->windowType() != Qt::SubWindow)
        window = window->parentWidget();
    if (!window) return;
    if (changes.isEmpty()) QTimer::singleShot(0, [] { changes.clear(); });
    if (++changes[window] == many) window->update();
}

unsigned keyOf(const IMemAPI::TSingleBaseAddress& at) {
    return observerKey(at.element, at.parameter, at.channel);
}

} // namespace

MemoryControl::MemoryControl(QObject* self, Clicks clicks)
    : m_widget(qobject_cast<QWidget*>(self))
    , m_onlyShows(clicks == Clicks::OnlyShows) {
    if (m_widget) watchInput(*m_widget);
    if (clicks == Clicks::ResetAndUndo) return;
    defaultKind = 0;
    undoEnable = false;
}

// Qt leaves the mouse with the widget that it was pressed on, also when nobody sees that any more.
void MemoryControl::watchInput(QWidget& widget) {
    static struct : QObject {
        bool eventFilter(QObject* watched, QEvent* event) override {
            auto* const control = dynamic_cast<MemoryControl*>(watched);
            if (!control) return false;
            if (event->type() == QEvent::Hide) control->m_hand.reset(), control->letGo();
            return false;
        }
    } watcher;
    widget.installEventFilter(&watcher);
}

int MemoryControl::untilSeen = 400;

std::vector<int> MemoryControl::draggedValues() const {
    std::vector<int> values;
    if (isBound())
        for (const Address& each : dragged()) values.push_back(valueAt(*memAPI, each));
    return values;
}

void MemoryControl::takeHold(QPointF hand, UserAct::Kind as) {
    m_hand = hand;
    writesAs = as;
    m_leftByHand = draggedValues();
    m_isRefused = false;
}

void MemoryControl::drag(QPointF hand) {
    if (!m_hand) return;
    std::optional<MemLocker> lock; // nobody else moves them meanwhile
    if (isBound()) lock.emplace(*memAPI);
    const bool isRefused = std::exchange(m_isRefused, false) && writesAs != UserAct::Jump;
    if (isRefused || draggedValues() != m_leftByHand) {
        process(nullptr, MemOperation::Refresh, 0); // they may have yet to be shown
        if (!m_hand) return;
        writesAs = UserAct::Turn;
        grip(*m_hand);
    }
    m_hand = hand;
    pull(hand);
    m_leftByHand = draggedValues();
}

void MemoryControl::interrupt() {
    letGo();
    m_hand.reset();
    ++m_shown;
}

void MemoryControl::process(const Q_UINT8* data, int operation, Q_UINT32 extra) {
    if (!onGuiThread()) {
        if (extra) m_forced = true;
        MAPI_postObserverEvent(memAPI, this);
        return;
    }
    if (!isBound() || !takes(operation)) return;
    if (operation == MemOperation::Refresh && m_widget &&
        m_spared.postpone(*m_widget, [this] { process(nullptr, MemOperation::Refresh, 1); }))
        return;
    if (operation == MemOperation::Refresh && !data && lookAgain()) {
        interrupt();
        m_unnoticed.setRemainingTime(untilSeen);
    }
    const bool asked = operation != MemOperation::Copy && m_forced.exchange(false);
    perform(operation, data, asked || extra != 0);
}

void MemoryControl::perform(int operation, const Q_UINT8* data, bool force) {
    if (m_widget) setWidgetShowState(m_widget);
    if (operation == MemOperation::Copy) {
        const Address shown = shownAddress();
        TParamInfoWriter({shown.element, shown.channel, shown.parameter, memoryValue()},
                         MemOperation::stream(data));
        return;
    }
    if (operation != MemOperation::Refresh) {
        const std::optional<int> value = valueFor(operation, data);
        const UserAct act(*this);
        if (value && *value != memoryValue()) storeValue(*value);
    }
    const TMemSilentHelper silent(busy, MemOperation::Refresh);
    if (m_widget) paintTogether(*m_widget);
    m_known = memoryValue();
    showValue(m_known, force);
}

std::optional<int> MemoryControl::valueFor(int operation, const Q_UINT8* data) const {
    switch (operation) {
    case MemOperation::AlternativeDefaults: {
        Result result = S_OK;
        const int value = memAPI->MAPI_defaultValue(element, parameter, channel, true, &result);
        if (result == S_OK) return value;
        [[fallthrough]];
    }
    case MemOperation::Defaults:
        return memAPI->MAPI_defaultValue(element, parameter, channel, false, nullptr);
    case MemOperation::Paste: {
        const TParamInfoReader info(MemOperation::stream(data));
        const bool fits =
            info.valid && memAPI->MAPI_sameParameterGroup(element, parameter, info.parameter, nullptr);
        return fits ? std::optional(info.value) : std::nullopt;
    }
    default:
        return std::nullopt;
    }
}

void MemoryControl::connectMemAPI() {
    if (!isBound()) return;
    const TMemSilentHelper silent(busy, MemOperation::Refresh);
    interrupt();
    lookAgain();
    unregister();
    m_observed = observed();
    for (const Address& at : m_observed) memAPI->MAPI_registerObserver(this, keyOf(at));
    if (!refreshFollows) process(nullptr, MemOperation::Refresh, 0);
}

void MemoryControl::disconnectMemAPI() {
    unregister();
    connected = false;
}

void MemoryControl::unregister() {
    for (const Address& at : std::exchange(m_observed, {})) memAPI->MAPI_unregisterObserver(this, keyOf(at));
}

bool MemoryControl::storeValue(int value) {
    const bool stored = succeeded(setValueAt(*memAPI, shownAddress(), value));
    m_known = memoryValue();
    return stored;
}

bool MemoryControl::writeValue(int value, UserAct::Kind kind) {
    if (busy != 0 || !isBound() || !onGuiThread()) return false;
    const UserAct act(*this, kind);
    const bool stored = storeValue(value);
    m_isRefused = !stored;
    if (memoryValue() != value) MAPI_postObserverEvent(memAPI, this);
    return stored;
}

bool MemoryControl::writeRange(RangeControl& self) {
    if (busy != 0 || !isBound() || !onGuiThread()) return false;
    const int wanted = self.value();
    {
        const UserAct act(*this, writesAs);
        // A step from where it was would take back what the console has just done.
        const bool isShown = memoryValue() == m_known || writesAs == UserAct::Alone;
        m_isRefused = !isShown || !storeValue(wanted);
        m_known = memoryValue();
    }
    const int kept = m_known;
    if (kept == wanted) return false;
    const TMemSilentHelper silent(busy, MemOperation::Refresh);
    self.setValue(kept);
    return self.value() != wanted;
}

void MemoryControl::writeChosen(RangeControl& self, int value) {
    const QScopedValueRollback alone(writesAs, UserAct::Alone);
    value = std::clamp(value, self.minValue(), self.maxValue());
    value == self.value() ? void(writeValue(value)) : self.setValue(value);
}

void MemoryControl::performOnEach(const std::vector<Address>& parameters, int operation,
                                  const Q_UINT8* data) {
    QDataStream* const stream = MemOperation::stream(data);
    const UserAct act(*this);
    for (const auto& at : parameters) {
        if (operation == MemOperation::Copy)
            TParamInfoWriter({at.element, at.channel, at.parameter, valueAt(*memAPI, at)}, stream);
        if (operation == MemOperation::Defaults)
            setValueAt(*memAPI, at,
                       memAPI->MAPI_defaultValue(at.element, at.parameter, at.channel, false, nullptr));
        if (operation != MemOperation::Paste) continue;
        const TParamInfoReader info(stream);
        if (info.valid && memAPI->MAPI_sameParameterGroup(at.element, at.parameter, info.parameter, nullptr))
            setValueAt(*memAPI, at, info.value);
    }
}

void MemoryControl::writeTo(const Address& at, int value) {
    const UserAct act(*this, writesAs);
    if (succeeded(setValueAt(*memAPI, at, value))) return;
    m_isRefused = true;
    MAPI_postObserverEvent(memAPI, this);
}

int MemoryControl::memoryValue() const { return valueAt(*memAPI, shownAddress()); }

int MemoryControl::memoryMinimum() const {
    const Address shown = shownAddress();
    return memAPI->MAPI_minValue(shown.element, shown.parameter, shown.channel, nullptr);
}

int MemoryControl::memoryMaximum() const {
    const Address shown = shownAddress();
    return memAPI->MAPI_maxValue(shown.element, shown.parameter, shown.channel, nullptr);
}

int MemoryControl::valueFromNumber(int table, double number) const {
    IMemAPIxtnd* const console = memAPI->MAPI_xtnd(nullptr);
    return console ? console->MAPI_parameterFromDisplay(element, parameter, channel, table, float(number))
                   : memAPI->MAPI_valueFromDisplay(table, float(number), 0);
}

std::optional<QString> MemoryControl::effectText(int value) const {
    IMemAPIxtnd* const console = isBound() ? memAPI->MAPI_xtnd(nullptr) : nullptr;
    return console ? console->MAPI_effectValueText(element, parameter, channel, value) : std::nullopt;
}

QString MemoryControl::valueText(int table, int value, int variant, QPixmap* picture) const {
    QString text;
    if (element == 0) return text; // the channel has no such parameter
    memAPI->MAPI_valueText(channel + firstChannel, table, &text, picture, value, variant, element, parameter);
    return text;
}
