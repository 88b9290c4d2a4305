#include "tests/undo/random.h"
#include "tests/utilities/scripteddialogs.h"
#include "tests/windows/desk.h"

#include "addons/common/bulkchange.h"
#include "memapi/memproxy.h"
#include "memapi/nameobserver.h"
#include "memapi/paramtext.h"
#include "widgets/controls/popup.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMdiSubWindow>
#include <QRegularExpression>
#include <QTimer>

// Two people work at a show. Here the one at the console selects, mounts and retypes whatever he likes, while
// the other presses the keys of a window. What the window shows then is what one shows that was opened only
// now. TALVO_RESTLESS gives the seconds for each window, TALVO_SEED other luck.

namespace {

class SharedDesk : public Desk {
public:
    SharedDesk() {
        for (const QString& each : QString(TALVO_WINDOWS).split(' ', Qt::SkipEmptyParts))
            addOns[each.section(':', 0, 0)] = &add(TALVO_PLUGINS "/lib" + each.section(':', 0, 0) + ".so");
        memory().MAPI_setWorkspace(&workspace);
        workspace.resize(1400, 1000);
        workspace.show();
    }

    QWidget* show(const QString& addOn, int entry) {
        QWidget* const window = open(*addOns.at(addOn), entry).release();
        if (!window) return nullptr;
        workspace.addSubWindow(window)->show();
        settle();
        return window;
    }
    static void close(QWidget* window) { delete window->parentWidget(); }

    // The values that decide most about the looks of windows, and how many there are.
    void actAtTheConsole(Random& random) {
        static constexpr NamedRun lively[] = {{"kBackupKeySelect/kKeySelectSelCh", 1},
                                              {"kBackupKeySelect/kKeySelectGEQ", 1},
                                              {"kBackupKeySelect/kKeySelectEff", 1},
                                              {"kRackMount/kRackMountType", 8},
                                              {"kPatchOutRackSrc/kRackIn1", 8},
                                              {"kEffect/kEffectType", 4},
                                              {"kInputDynamics1/kDynaType", 56},
                                              {"kInputDynamics2/kDynaType", 56},
                                              {"kMixDynamics/kDynaType", 16},
                                              {"kBackupCurrentFs/kCurrentFs", 1},
                                              {"kSceneSurroundMode/kSurroundMode", 1},
                                              {"kMixBusType/kBusType", 16},
                                              {"kInputPair/kPair", 56}};
        if (below(random, 40) == 0) return setModel48(below(random, 2));
        IMemAPI::TSingleBaseAddress at;
        if (below(random, 3)) {
            const NamedRun& run = lively[below(random, int(std::size(lively)))];
            at = run.parameter.on(below(random, run.channels));
        } else {
            at.element = short(1 + below(random, memory().MAPI_numElements(nullptr) - 1));
            at.parameter = short(below(random, memory().MAPI_numParameters(at.element, nullptr)));
            at.channel = short(below(random, memory().MAPI_numChannels(at.element, nullptr)));
        }
        const int lowest = memory().MAPI_minValue(at.element, at.parameter, at.channel, nullptr);
        const auto range =
            unsigned(memory().MAPI_maxValue(at.element, at.parameter, at.channel, nullptr) - lowest);
        const int value = lowest + int(range + 1 ? random() % (range + 1) : random());
        memory().MAPI_xtnd(nullptr)->MAPI_setValueAndNotify(
            at.element, at.parameter, short(~at.channel), value,
            memory().MAPI_allChangeKinds(nullptr) & ~memory().MAPI_consoleChangeKind(nullptr));
    }

    std::map<QString, IGenericEditorPluginInterface*> addOns;
};

// Where the user goes by himself: the master's choice of a scene, and of how a graph is seen.
const QRegularExpression userGoes("^scene_|^qt_scrollarea_.container|Zoom|Anim|Param|OpenCloseLabel");

// One line for each widget that the user sees.
QStringList looksOf(QWidget& window) {
    QStringList all;
    for (QWidget* widget : window.findChildren<QWidget*>()) {
        if (!widget->isVisibleTo(&window) || widget->objectName().contains(userGoes)) continue;
        QString line;
        for (const QWidget* at = widget; at != &window; at = at->parentWidget())
            line.prepend('/' + at->objectName());
        if (auto* const proxy = dynamic_cast<TMemProxy*>(widget))
            line += QString(" at %1/%2[%3]").arg(proxy->element).arg(proxy->parameter).arg(proxy->channel);
        for (const char* property : {"text", "value", "checked", "labels", "valueText"})
            if (const QVariant value = widget->property(property); value.isValid())
                line += QString(", %1 %2").arg(property, value.toString().right(80));
        all << line + (widget->isEnabledTo(&window) ? "" : ", disabled");
    }
    all.sort();
    return all;
}

QStringList differences(QWidget& window, QWidget& other) {
    QStringList only = looksOf(window), missing;
    for (const QString& line : looksOf(other))
        if (!only.removeOne(line)) missing << line;
    return only.replaceInStrings(QRegularExpression("^"), "-") +
           missing.replaceInStrings(QRegularExpression("^"), "+");
}

class BesideASecondUser : public ::testing::TestWithParam<std::string> {};

TEST_P(BesideASecondUser, AWindowShowsWhatANewOneShows) {
    const QString addOn = QString::fromStdString(GetParam()).section(':', 0, 0);
    const int entry = QString::fromStdString(GetParam()).section(':', 1).toInt();
    SharedDesk desk;
    ScriptedDialogs user;
    // Nobody answers what else is asked.
    QTimer closing;
    QObject::connect(&closing, &QTimer::timeout, [] {
        if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) dialog->reject();
        if (QWidget* popup = QApplication::activePopupWidget()) popup->close();
    });
    closing.start(10);

    const unsigned seed = qEnvironmentVariable("TALVO_SEED", "1").toUInt();
    Random random(seed);
    QWidget* const window = desk.show(addOn, entry);
    ASSERT_TRUE(window);
    if (window->windowTitle().contains("[Locked]")) return; // it stays on its channel
    const QDeadlineTimer end(qint64(1000 * qEnvironmentVariable("TALVO_RESTLESS").toDouble()));
    for (int round = 0; round < 3 || !end.hasExpired(); ++round) {
        QStringList done;
        for (int left = 1 + below(random, 12); left > 0; --left) {
            desk.actAtTheConsole(random);
            if (below(random, 4) == 0) {
                QList<QAbstractButton*> keys = window->findChildren<QAbstractButton*>();
                keys.removeIf(
                    [&](QAbstractButton* key) { return !key->isVisibleTo(window) || !key->isEnabled(); });
                if (keys.isEmpty()) continue;
                QAbstractButton* const key = keys[below(random, int(keys.size()))];
                done << key->objectName();
                if (auto* popup = qobject_cast<CPopup*>(key))
                    popup->setSelectionConfirm(below(random, int(popup->labels().count(';')) + 1));
                else
                    key->click();
            }
            if (below(random, 2)) QCoreApplication::processEvents();
        }
        settle();
        QWidget* const fresh = desk.show(addOn, entry);
        if (!fresh) continue; // the console lacks its channels now
        // Where the user went by himself
        auto &face = dynamic_cast<IEditorExtensions&>(*window),
             &freshFace = dynamic_cast<IEditorExtensions&>(*fresh);
        QVariant place;
        if (face.getPrivateData(&place) == S_OK && place.isValid()) freshFace.setPrivateData(place);
        // Racks without anything to select, too: all other windows have followed the console by now.
        if (addOn.contains("geq") || addOn.contains("rackmodule"))
            window->setProperty("channel", fresh->property("channel"));
        const auto sources = window->findChildren<CPopup*>("sendStatePopup");
        if (!sources.isEmpty())
            fresh->findChild<CPopup*>("sendStatePopup")
                ->setSelectionConfirm(sources.front()->currentSelection());
        if (const auto* library = window->findChild<QWidget*>("targetSelector_dynamics"))
            fresh->findChild<QWidget*>("targetSelector_dynamics")
                ->parentWidget()
                ->setProperty("dynamicsId", library->parentWidget()->property("dynamicsId"));
        // Changes that follow from others come from a thread of the memory's own.
        eventually([&] {
            settle();
            return differences(*window, *fresh).isEmpty();
        });
        const QStringList found = differences(*window, *fresh);
        ASSERT_TRUE(found.isEmpty()) << "in round " << round << " after " << qPrintable(done.join(' '))
                                     << '\n'
                                     << qPrintable(found.join('\n'));
        SharedDesk::close(fresh);
    }
}

// The console's user changes selections, racks and types meanwhile.
TEST_P(BesideASecondUser, ATypedNameReachesItsChannel) {
    SharedDesk desk;
    Random random(qEnvironmentVariable("TALVO_SEED", "2").toUInt());
    const QString addOn = QString::fromStdString(GetParam()).section(':', 0, 0);
    const int entry = QString::fromStdString(GetParam()).section(':', 1).toInt();
    for (int rack = 0; rack < 8; ++rack) desk.set("kPatchOutRackSrc/kRackIn1", rack, 1 + rack); // has a name
    for (int round = 100; round < 110; ++round) {
        const std::unique_ptr<QWidget, void (*)(QWidget*)> window(desk.show(addOn, entry), SharedDesk::close);
        if (!window) return; // the console lacks its channels now
        QList<QLineEdit*> fields = window->findChildren<QLineEdit*>();
        fields.removeIf([&](QLineEdit* field) {
            return !field->isVisibleTo(window.get()) || !field->findChild<TNameObserver*>();
        });
        if (fields.isEmpty()) return;
        const QPointer<QLineEdit> field = fields[below(random, int(fields.size()))];
        const IMemAPI::TSingleAddress at = *field->findChild<TNameObserver*>();
        const auto name = [&] { return desk.memory().MAPI_getValue(at.element, 0, at.channel, 0, nullptr); };
        field->setFocus();
        field->selectAll();
        field->insert(QString("Q%1").arg(round));
        for (int left = 1 + below(random, 8); left > 0; --left) {
            desk.actAtTheConsole(random);
            settle();
        }
        if (!field) continue; // for another model of the console the page is made anew
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
        QCoreApplication::sendEvent(field, &enter);
        EXPECT_EQ(name(), int(packCharacters(QString("Q%1").arg(round), 0, u' ')))
            << field->objectName().toStdString() << at.element << '[' << at.channel << ']';
    }
}

std::vector<std::string> windows() {
    std::vector<std::string> all;
    for (const QString& each : QString(TALVO_WINDOWS).split(' ', Qt::SkipEmptyParts))
        for (const QString& entry : each.split(':').mid(1))
            all.push_back((each.section(':', 0, 0) + ':' + entry).toStdString());
    return all;
}

INSTANTIATE_TEST_SUITE_P(Of, BesideASecondUser, ::testing::ValuesIn(windows()), [](const auto& each) {
    std::string name = each.param;
    std::ranges::replace(name, ':', '_');
    return name;
});

} // namespace
