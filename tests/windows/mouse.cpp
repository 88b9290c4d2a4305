// The mouse on each kind of control in every window.
#include "tests/utilities/scripteddialogs.h"
#include "tests/windows/desk.h"

#include "console/link/corvanimemapi.h"
#include "console/link/selections.h"
#include "console/SourceFiles/dictionary.h"
#include "memapi/memproxy.h"
#include "memapi/vocabulary.h"

#include <QApplication>
#include <QDialog>
#include <QMouseEvent>
#include <QTimer>

#include <set>

namespace {

class TheMouse : public ::testing::Test {
protected:
    using Settings = std::vector<int>;

    // The first channels of each kind have partners, and the first effect has a graph.
    TheMouse() {
        for (const QString& each : windows)
            addOns.push_back(&desk.add(TALVO_PLUGINS "/lib" + each.section(':', 0, 0) + ".so"));
        desk.set({kGroupSelectorMask, kSelectorMask}, 0, 0xFF);
        for (const int input : {0, 5}) desk.set({kGroupID_Input, kGroupID}, input, 1);
        for (const Module pairs : {kMixPair, kMatrixPair}) api.MAPI_pairChannels(pairs, 0, 1, 0);
        desk.set({kRackMount, kRackMountType}, 0, kGEQ31);
        constexpr int hall = 46;
        api.MAPI_recallEffectLibrary(hall, 0);
        // Nobody answers what is asked.
        QObject::connect(&closing, &QTimer::timeout, [] {
            if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) dialog->reject();
            if (QWidget* popup = QApplication::activePopupWidget()) popup->close();
        });
        closing.start(1);
    }

    // One control for each module that a class of them shows in a window, at places all over it.
    void everywhere(const std::function<void(QWidget& window, QWidget& control, QPoint)>& act) {
        for (int n = 0; n < windows.size(); ++n) {
            const auto window = desk.open(*addOns[std::size_t(n)], windows[n].section(':', 1, 1).toInt());
            window->show();
            settle();
            std::set<std::pair<const QMetaObject*, int>> seen;
            const QWidgetList all = window->findChildren<QWidget*>();
            for (const QPointer<QWidget>& control : QList<QPointer<QWidget>>(all.begin(), all.end())) {
                const auto* const proxy = dynamic_cast<TMemProxy*>(control.data());
                if (!proxy || !control->isVisible() ||
                    !seen.emplace(control->metaObject(), proxy->element).second)
                    continue;
                SCOPED_TRACE((windows[n] + ' ' + control->objectName()).toStdString());
                for (const QPointF part : {QPointF(0.5, 0.5), {0.05, 0.05}, {0.5, 0.95}})
                    if (control)
                        act(*window, *control,
                            QPoint(int(control->width() * part.x()), int(control->height() * part.y())));
            }
        }
    }
    static void send(QWidget& control, QEvent::Type type, QPoint at) {
        QMouseEvent event(type, at, control.mapToGlobal(at),
                          type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
        QCoreApplication::sendEvent(&control, &event);
    }
    static void letGo(QWidget& control, QPoint pressed, QPoint way) {
        if (!way.isNull()) send(control, QEvent::MouseMove, pressed + way);
        send(control, QEvent::MouseButtonRelease, pressed + way);
    }

    Settings settings() {
        const MemLocker lock(api);
        Settings values(watched.size());
        int* next = values.data();
        for (const ParamAddress& at : watched)
            *next++ = api.image()[at.module].GetRawValue(at.instance, at.parameter);
        return values;
    }
    std::vector<ParamAddress> sharedValues() const {
        const MemLocker lock(api);
        std::vector<ParamAddress> all;
        for (int module = 0; module < kModuleCount; ++module) {
            const CElement& element = api.image()[module];
            if (element.area() == StorageArea::Backup || module == kRP_Input_Fader) continue;
            for (int p = 0; p < element.parameters(); ++p)
                for (int i = 0; i < element.instances() && ownerOf(module, p) == Owner::Both; ++i)
                    all.push_back(paramAddress(module, p, i));
        }
        return all;
    }
    // The first value that is another one now.
    std::string changeSince(const Settings& before) {
        const Settings now = settings();
        if (now == before) return "";
        const auto other = std::ranges::mismatch(now, before).in1 - now.begin();
        return moduleName(watched[std::size_t(other)].module);
    }

    const QStringList windows = QString(TALVO_WINDOWS).split(' ', Qt::SkipEmptyParts);
    const QPoint ways[2] = {{}, {9, -14}}; // a click and a drag
    Desk desk;
    CorvanIMemAPI& api = static_cast<CorvanIMemAPI&>(desk.memory());
    const std::vector<ParamAddress> watched = sharedValues();
    std::vector<IGenericEditorPluginInterface*> addOns;
    ScriptedDialogs user;
    QTimer closing;
};

TEST_F(TheMouse, ChangesNothingThatItsUndoDoesNotBringBack) {
    int steps = 0;
    everywhere([&](QWidget&, QWidget& control, QPoint at) {
        const auto undone = [&](const auto& act) {
            api.MAPI_flushUndoBuffers();
            const Settings before = settings();
            act();
            settle();
            const bool changed = !changeSince(before).empty();
            if (api.MAPI_performUndoRedo(true) != S_OK) return; // not every control makes a step
            steps += changed;
            settle();
            EXPECT_EQ(changeSince(before), "");
        };
        for (const QPoint way : ways)
            undone([&] {
                send(control, QEvent::MouseButtonPress, at);
                letGo(control, at, way);
            });
        undone([&] {
            QWheelEvent notch(at, control.mapToGlobal(at), {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
            for (int i = 0; i < 2; ++i) QCoreApplication::sendEvent(&control, &notch);
        });
    });
    EXPECT_GT(steps, 100);
}

// The console may have a window make way for another one at any time. The mouse stays with the control.
TEST_F(TheMouse, ChangesNothingInAWindowThatWasHiddenUnderIt) {
    everywhere([&](QWidget& window, QWidget& control, QPoint at) {
        for (const QPoint way : ways) {
            send(control, QEvent::MouseButtonPress, at);
            window.hide();
            const Settings before = settings();
            letGo(control, at, way);
            EXPECT_EQ(changeSince(before), "");
            window.show();
        }
    });
}

} // namespace
