// A hand that double-clicks everything, types words wherever the keys are and turns the wheel while it
// passes: it changes no value but those that it is on. TALVO_HANDS gives the seconds that it goes on,
// TALVO_SEED other luck.
#include "tests/undo/plainhistory.h"
#include "tests/undo/random.h"
#include "tests/windows/desk.h"

#include "console/link/corvanimemapi.h"
#include "editorhost/windows/strayinput.h"
#include "memapi/memproxy.h"
#include "utilities/input.h"
#include "widgets/controls/nameeditor.h"
#include "widgets/controls/rangecontrol.h"

#include <QApplication>
#include <QLineEdit>
#include <QMdiSubWindow>
#include <QMenu>
#include <QPushButton>
#include <QTest>
#include <QWheelEvent>
#include <QWindow>

namespace {

class ASlipperyHand : public ::testing::Test {
protected:
    ASlipperyHand() {
        api.MAPI_associate(nullptr, nullptr, 0, &desk);
        desk.memory().MAPI_setWorkspace(&workspace);
        workspace.resize(1300, 900);
        workspace.show();
        workspace.activateWindow();
        for (const char* name : {"editor_mainLayer", "mixer", "selectedChannel", "matrix"}) {
            open(desk.add(QString(TALVO_PLUGINS "/libtalvo2_%1_addon.so").arg(name)));
        }
    }

    void open(IGenericEditorPluginInterface& addOn) {
        QWidget* const window = desk.open(addOn, 1).release();
        ASSERT_TRUE(window);
        QMdiSubWindow* const frame = workspace.addSubWindow(window);
        frame->show();
        frame->move(0, 0);
        settle();
    }
    void changeWindows() {
        workspace.setActiveSubWindow(anyOf(random, workspace.subWindowList()));
        settle();
    }

    // Names are what it types.
    Settings settings() {
        const MemLocker lock(api);
        return settingsOf(api.image());
    }
    std::string changedSince(const Settings& before) {
        const Settings now = settings();
        std::string changed;
        for (std::size_t i = 0; i < now.size(); ++i)
            if (const std::string name = nameOf(settingAddresses()[i]);
                now[i] != before[i] && !name.starts_with("kName"))
                changed += ' ' + name;
        return changed.substr(0, 300);
    }

    // A control of the window in front that isn't covered, and its middle.
    template <class Kind> QWidget* anyControl() {
        QWidgetList all;
        for (QWidget* each : workspace.currentSubWindow()->findChildren<QWidget*>())
            if (dynamic_cast<Kind*>(each) && each->isVisible() && each->isEnabled() &&
                under(middleOf(*each)) == each)
                all << each;
        return all.isEmpty() ? nullptr : anyOf(random, all);
    }
    static QPoint middleOf(const QWidget& widget) { return widget.mapToGlobal(widget.rect().center()); }
    QWidget* under(QPoint at) const { return workspace.childAt(workspace.mapFromGlobal(at)); }

    void tell(QEvent::Type type, QPoint at) {
        QWidget* const popup = QApplication::activePopupWidget();
        QWindow* const window = (popup ? popup : &workspace)->windowHandle();
        const bool presses = type == QEvent::MouseButtonPress;
        qt_handleMouseEvent(window, window->mapFromGlobal(at), at, presses ? Qt::LeftButton : Qt::NoButton,
                            Qt::LeftButton, type, {}, int(now));
        settle();
        now += 60;
    }
    void click(QPoint at) {
        tell(QEvent::MouseButtonPress, at);
        tell(QEvent::MouseButtonRelease, at);
    }
    void turnWheel(QPoint at) {
        QWidget* const widget = under(at);
        if (!widget) return;
        QWheelEvent notch(widget->mapFromGlobal(QPointF(at)), at, {}, {0, below(random, 2) ? 120 : -120}, {},
                          {}, Qt::NoScrollPhase, false);
        notch.setTimestamp(now += 40);
        QSpontaneKeyEvent::setSpontaneous(&notch);
        qApp->notify(widget, &notch);
        settle();
    }
    void strike(Qt::Key key, const QString& text = {}) {
        now += 60;
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, {}, text);
            event.setTimestamp(now);
            if (QWidget* const widget = QApplication::focusWidget()) {
                QSpontaneKeyEvent::setSpontaneous(&event);
                qApp->notify(widget, &event);
            }
        }
        settle();
    }

    // A question or a menu closes with the first click. The second one must hit nothing.
    std::string clicksTwiceOnWhatCovers(QWidget& control) {
        const QPoint at = middleOf(control);
        const Settings before = settings();
        QPushButton answer(&workspace);
        QMenu menu;
        if (below(random, 2)) {
            menu.addAction("An entry that is long enough");
            menu.popup(at - QPoint(20, 8));
        } else {
            answer.setGeometry({workspace.mapFromGlobal(at) - QPoint(10, 10), QSize(20, 20)});
            QObject::connect(&answer, &QPushButton::clicked, &answer, &QWidget::hide);
            answer.show();
            answer.raise();
        }
        settle();
        click(at);
        EXPECT_FALSE(menu.isVisible() || answer.isVisible());
        click(at);
        return changedSince(before);
    }
    std::string turnsTheWheelInPassing(QWidget& control) {
        turnWheel(middleOf(control));
        const Settings before = settings();
        for (int i = 0; i < 4; ++i)
            if (QWidget* const other = anyControl<RangeControl>(); other && other != &control)
                turnWheel(middleOf(*other));
        return changedSince(before);
    }
    // After a name, or somewhere else.
    std::string types(QWidget& control) {
        constexpr const char* words[] = {"Kick In", "Hi Hat", "Tom 1 L", "Vox"};
        constexpr Qt::Key keys[] = {Qt::Key_Tab,    Qt::Key_Tab,  Qt::Key_Return,
                                    Qt::Key_Escape, Qt::Key_Home, Qt::Key_PageUp};
        click(middleOf(control));
        const Settings before = settings();
        click(workspace.mapToGlobal(QPoint(workspace.width() - 2, workspace.height() - 2))); // out of the way
        if (qobject_cast<CNameEditor*>(&control)) control.setFocus(Qt::MouseFocusReason);
        for (int i = 0; i < 5; ++i) {
            for (const QChar letter : QString(anyOf(random, words))) {
                if (letter == ' ' && below(random, 2)) now += 1500; // he looks for the next word
                strike(Qt::Key(letter.toUpper().unicode()), letter);
            }
            below(random, 6) ? strike(anyOf(random, keys)) : NS_Utilities::finishTyping(); // as Ctrl+S does
        }
        return changedSince(before);
    }

    Random random{qEnvironmentVariable("TALVO_SEED", "1").toUInt()};
    Desk desk;
    CorvanIMemAPI& api = static_cast<CorvanIMemAPI&>(desk.memory());
    QWorkspace workspace;
    const StrayInput filter{nullptr};
    quint64 now = 1'000'000; // ms, of the events
};

TEST_F(ASlipperyHand, ChangesNothingButWhatItIsOn) {
    const QDeadlineTimer end(qint64(1000 * qEnvironmentVariable("TALVO_HANDS").toDouble()));
    int acts = 0;
    do {
        changeWindows();
        const auto slips = [&](const char* how, QWidget* on, auto act) {
            if (!on) return;
            const std::string what = (on->metaObject()->className() + (' ' + on->objectName())).toStdString();
            now += 10'000; // a hand that has rested
            EXPECT_EQ(act(*on), "") << how << what;
            ++acts;
        };
        const auto typing = [this](QWidget& control) { return types(control); };
        slips("clicked twice over ", anyControl<TMemProxy>(),
              [this](QWidget& control) { return clicksTwiceOnWhatCovers(control); });
        slips("wheel turned over ", anyControl<RangeControl>(),
              [this](QWidget& control) { return turnsTheWheelInPassing(control); });
        slips("typed after ", anyControl<CNameEditor>(), typing);
        slips("typed after ", anyControl<RangeControl>(), typing);
    } while (!HasFailure() && (acts < 60 || !end.hasExpired()));
    EXPECT_GE(acts, 60);
}

} // namespace
