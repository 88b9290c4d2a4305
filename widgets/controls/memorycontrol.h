#pragma once

#include "memapi/memproxy.h"
#include "memapi/parameternamed.h"
#include "memapi/undostep.h"
#include "widgets/controls/rangecontrol.h"
#include "widgets/controls/sparedrefresh.h"

#include <QDeadlineTimer>
#include <QPointF>

#include <atomic>
#include <optional>
#include <vector>

class QEvent;
class QWidget;

// What every control that shows or edits a parameter does alike. A class adds MEMORY_CONTROL behind its
// Q_OBJECT and tells in showValue() how it shows a value.
//
// A user's change goes through writeValue(), which does nothing while the control shows what the memory
// holds. Resetting and pasting write the memory first; the control then shows what the memory made of it.
class MemoryControl : public TMemProxy {
public:
    // Whether the memory lets clicks reset the parameter and keeps its value for undo. A control that only
    // shows takes no operation but being refreshed.
    enum class Clicks { ResetAndUndo, Plain, OnlyShows };

    // self is the same object as a QObject; a widget is also shown, hidden and enabled by the memory.
    explicit MemoryControl(QObject* self, Clicks clicks = Clicks::ResetAndUndo);

    void process(const Q_UINT8* data, int operation, Q_UINT32 extra) override;
    void connectMemAPI() override;
    void disconnectMemAPI() override;

    // A number that changes once something else is shown.
    int shown() const { return m_shown; }
    // Nobody can have seen yet that another channel has come.
    bool isUnnoticed() const { return !m_unnoticed.hasExpired(); }
    static int untilSeen; // ms. Tests may be slower than any hand.

protected:
    using Address = IMemAPI::TSingleBaseAddress;

    // Which operations of the memory mean anything to the control; the others do nothing.
    virtual bool takes(int operation) const {
        return m_onlyShows ? operation == MemOperation::Refresh
                           : operation != MemOperation::AlternativeDefaults;
    }
    // Does an operation of the memory that the control takes. Graphs and meters, which show more than one
    // value or none, do it in their own way and need no showValue().
    virtual void perform(int operation, const Q_UINT8* data, bool force);
    // Shows a value of the memory; force asks for the texts and signals even if nothing changed. Runs with
    // the busy counter raised.
    virtual void showValue(int /*value*/, bool /*force*/) {}
    // What the user has begun ends: the control is hidden or comes to show another parameter or channel.
    // Under the lock.
    virtual void letGo() {}

    // A hand drags the control. It moves the values by so much from where they are now: since its last
    // movement the console's user may have moved them, too, or the memory may have refused. Then it takes
    // hold of them anew where it was, and goes on from there. Those that come to the hand, as a Jump, need no
    // hold before somebody else has moved them.
    void takeHold(QPointF hand, UserAct::Kind as = UserAct::Turn); // at the press
    void drag(QPointF hand);
    // What it moves. Decided by the press.
    virtual std::vector<Address> dragged() const { return {shownAddress()}; }
    // From now on the hand, which is here, and the values belong together as they are.
    virtual void grip(QPointF /*hand*/) {}
    // The hand has come here, and takes the values along.
    virtual void pull(QPointF /*hand*/) {}

    // The parameter that is shown and written, when it is another than the bound one.
    virtual Address shownAddress() const { return *this; }
    // Everything that the control shows.
    virtual std::vector<Address> observed() const { return {shownAddress()}; }
    // False when the memory refused.
    virtual bool storeValue(int value);

    // A user's change. False when nothing was written. When the memory keeps another value, the control shows
    // that one soon after.
    bool writeValue(int value, UserAct::Kind kind = UserAct::Alone);
    // Writes the value of a control that steps on from what it shows, and so has to show at once what the
    // memory made of it. True when that was another value, which the control has reported by then.
    bool writeRange(RangeControl& self);
    // Writes a value that was typed, or one of the ends. The console may have another than is shown, so it is
    // told also what seems to be there already.
    void writeChosen(RangeControl& self, int value);
    // How moves are written: a typed number has nothing to do with those before it.
    UserAct::Kind writesAs = UserAct::Turn;
    // Does an operation of the memory on each parameter of a control that shows several.
    void performOnEach(const std::vector<Address>& parameters, int operation, const Q_UINT8* data);
    // Another parameter of the bound element and channel.
    Address beside(int parameter) const { return {element, channel, short(parameter)}; }
    int valueOf(int parameter) const { return valueAt(*memAPI, beside(parameter)); }
    // For a control that changes several parameters: in one press they are one act of the user.
    void writeTo(const Address& at, int value);
    void writeTo(int parameter, int value) { writeTo(beside(parameter), value); }
    int memoryValue() const;
    int memoryMinimum() const;
    int memoryMaximum() const;
    // The value that reads as a typed number.
    int valueFromNumber(int table, double number) const;
    // The text of a value of this control's parameter. Of an effect, that of the present one.
    QString valueText(int table, int value, int variant = 0, QPixmap* picture = nullptr) const;
    // How an effect's parameter would show another value; nothing for others.
    std::optional<QString> effectText(int value) const;

private:
    void interrupt();
    std::optional<int> valueFor(int operation, const Q_UINT8* data) const;
    void unregister();
    static void watchInput(QWidget& widget);
    std::vector<int> draggedValues() const;

    QWidget* const m_widget;
    const bool m_onlyShows;
    std::vector<Address> m_observed; // as long as the control is connected
    SparedRefresh m_spared;
    std::atomic<bool> m_forced = false; // asked for by another thread
    int m_shown = 0;
    int m_known = 0;               // the memory's value, as shown or written last
    std::optional<QPointF> m_hand; // that drags
    std::vector<int> m_leftByHand; // the values after its last movement
    bool m_isRefused = false;      // what it wanted then
    QDeadlineTimer m_unnoticed;    // until the user can have seen that another channel has come
};

#define MEMORY_CONTROL                                                                                       \
    Q_PROPERTY(QString namedAddress READ namedAddress WRITE setNamedAddress)                                 \
    Q_PROPERTY(bool undoEnable READ isUndoEnable WRITE setUndoEnable)                                        \
    Q_PROPERTY(int numDefaultKind READ numDefaultKind WRITE setNumDefaultKind)                               \
public:                                                                                                      \
    Q_SLOT void process(const Q_UINT8* data, int operation, Q_UINT32 extra) override {                       \
        MemoryControl::process(data, operation, extra);                                                      \
    }                                                                                                        \
                                                                                                             \
private:
