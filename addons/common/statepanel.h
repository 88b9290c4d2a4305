#pragma once

#include "addons/common/followedvalues.h"
#include "platform/appserver.h"
#include "widgets/controls/sparedrefresh.h"
#include "widgets/forms/form.h"
#include "widgets/forms/panel.h"
#include "widgets/forms/view.h"

#include <QAbstractButton>
#include <QDeadlineTimer>

class QLineEdit;

// A form whose controls are bound to one channel, and whose looks follow from the console's state. Which
// looks, a derived class says with one function:
//
//   forms::View look(FollowedValues& values) override { return derive(readState(values, channel())); }
//
// What look() reads through `values` is followed: when a part of it has changed, the panel is arranged anew,
// at most once per turn of the event loop.
class StatePanel : public forms::Panel {
    Q_OBJECT

public:
    StatePanel(const forms::Form& form, QWidget* parent);
    // For panels that build `ui` themselves.
    explicit StatePanel(const char* name, QWidget* parent = nullptr);
    ~StatePanel() override;

    // Binds all controls, under the memory's lock.
    void bind(IMemAPI& memory, int channel);

    int channel() const { return current; }
    bool hasOwnChannel() const override { return true; }
    bool isUnnoticed() const override { return !unnoticed.hasExpired(); }
    const forms::Ui& widgets() const { return ui; }

Q_SIGNALS:
    // The channel that a question was about isn't shown any more, or has become something else.
    void closePatchConfirmDialog();

protected:
    // How the panel looks now. Under the memory's lock.
    virtual forms::View look(FollowedValues& values);
    // Brings the panel up to date at once. Derived ones may do so with more than look() can say.
    virtual void refresh();
    // Called before another channel is shown, under the memory's lock like look().
    virtual void showChannel() {}
    // Whether what is typed in this field is meant for the channel that is shown, and ends with it.
    virtual bool isAboutChannel(const QWidget& /*field*/) const { return true; }

    // Has the panel show another channel soon; while somebody types in it, once he has finished.
    void follow(int channel);
    // The same for a channel that was selected, here or at the console, by this parameter of the selection.
    void followSelected(int channel, int parameter);
    // Has refresh() called once the event loop turns, or when a hidden window is shown again.
    void arrange();
    template <class Action> void onClick(const QString& key, Action action) {
        connect(ui.get<QAbstractButton>(key), &QAbstractButton::clicked, this, action);
    }
    // While this is true, controls report changes that are not the user's choice.
    bool arranging() const { return atWork; }
    bool hasMoved() const { return current != arrangement.channel(); }
    IMemAPI* boundMemory() const { return api; }

    forms::Ui ui;

private:
    QLineEdit* fieldInUse() const;
    void moveOn();
    void catchUp();
    void endInput();

    IMemAPI* api = nullptr;
    int current = 0, next = 0;
    bool isOthersChoice = false; // the next one
    QDeadlineTimer unnoticed;
    bool atWork = false;
    forms::Arrangement arrangement;
    SparedRefresh spared;
    FollowedValues values{[this] { arrange(); }};
    CoalescedCall arrangeSoon{this, [this] { catchUp(); }};
};
