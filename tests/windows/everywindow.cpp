#include "tests/forms/formchecks.h"
#include "tests/windows/desk.h"

#include "addons/common/channels.h"
#include "addons/common/followedvalues.h"
#include "widgets/artwork/art.h"

#include <QAbstractScrollArea>
#include <QLabel>

// Opens every window that a plug-in names behind WINDOWS in its CMakeLists.txt, and looks for what would be
// wrong in any window.

namespace {

// "talvo2_selectedChannel_addon:1:2"
QStringList allWindows() { return QString(TALVO_WINDOWS).split(' ', Qt::SkipEmptyParts); }

QStringList faultsOf(QWidget& window) {
    QStringList faults;
    QWidgetList all = window.findChildren<QWidget*>();
    all.prepend(&window);
    for (const QWidget* widget : all) {
        const QString name = widget->objectName();
        faults << widget->property("formErrors").toStringList();
        const bool isControl = widget->metaObject()->indexOfProperty("namedAddress") >= 0;
        if (!isControl || !widget->isVisibleTo(&window) || !widget->parentWidget()) continue;
        if (qobject_cast<QAbstractScrollArea*>(widget->parentWidget()->parentWidget())) continue;
        if (!widget->parentWidget()->rect().adjusted(-1, -1, 1, 1).contains(widget->geometry()))
            faults << name + " is cut off";
    }
    faults.removeDuplicates();
    return faults;
}

// Controls forget the texts of their addresses once they are bound.
QStringList badAddressesIn(QWidget& window) {
    std::vector<forms::Row> rows;
    for (const QObject* object : window.findChildren<QObject*>())
        rows.push_back(
            {.object = object->objectName(), .address = object->property("namedAddress").toString()});
    return formchecks::badAddresses(rows);
}

// A console as it stands in a show, for the pictures.
void useDesk(IMemAPI& memory) {
    const auto set = [&](const char* parameter, int channel, int value) {
        const auto at = parameterNamed(memory, parameter);
        memory.MAPI_setValue(at.element, at.parameter, short(channel), value,
                             memory.MAPI_allChangeKinds(nullptr), 1);
    };
    for (int n = 0; n < 48; ++n) {
        set("kInputFader/kFader", n, 823 - n * 37 % 500);
        set("kInputOn/kChannelOn", n, n % 5 != 4);
        set("kInputEQ/kEQ2G", n, n * 13 % 240 - 120);
        set("kInputEQ/kEQ3G", n, 90 - n * 29 % 180);
        set("kInputToMix/kMix1Level", n, 400 + n * 41 % 400);
        set("kInputToMix/kMix2Level", n, n * 97 % 800);
        set("kInputMute/kMuteAssign1", n, n % 3 == 0);
    }
    for (int n = 0; n < 16; ++n) set("kMixFader/kFader", n, 823 - n * 20);
}

// A window that shows one channel looks different for each kind of them.
void takePictures(QWidget& window, const QString& name) {
    writePicture(window, name);
    if (qEnvironmentVariable("TALVO_PICTURES").isEmpty() || window.objectName() != "selectedChannel") return;
    for (const channels::KindInfo& kind : channels::kinds) {
        window.setProperty("channel", kind.first);
        settle();
        writePicture(window, name + "-" + kind.module + QString::number(kind.first));
    }
    window.setProperty("channel", 0);
    settle();
}

class EveryWindow : public ::testing::TestWithParam<std::string> {};

TEST_P(EveryWindow, IsSound) {
    const QStringList parts = QString::fromStdString(GetParam()).split(':');
    const QStringList picturesBefore = art::names();
    Desk desk;
    for (const QString& each : allWindows())
        if (!each.startsWith(parts[0] + ":"))
            desk.add(TALVO_PLUGINS "/lib" + each.section(':', 0, 0) + ".so");
    IGenericEditorPluginInterface& addOn = desk.add(TALVO_PLUGINS "/lib" + parts[0] + ".so");
    if (!qEnvironmentVariable("TALVO_PICTURES").isEmpty()) useDesk(desk.memory());
    for (const QString& entry : parts.mid(1)) {
        SCOPED_TRACE(entry.toStdString());
        QStringList faults;
        desk.beforeBinding = [&](QWidget& made) { faults << badAddressesIn(made); };
        const auto window = desk.open(addOn, entry.toInt());
        ASSERT_TRUE(window);
        window->show();
        settle();
        faults << faultsOf(*window);
        EXPECT_TRUE(faults.isEmpty()) << qPrintable(faults.join('\n'));
        takePictures(*window, parts[0] + "-" + entry);
        // The console may turn out to be the smaller one.
        desk.memory().MAPI_xtnd(nullptr)->MAPI_setConsoleModel(false);
        settle();
        writePicture(*window, parts[0] + "-" + entry + "-32");
        desk.memory().MAPI_xtnd(nullptr)->MAPI_setConsoleModel(true);
    }
    QStringList pictures = art::names();
    pictures.removeIf([&](const QString& name) { return picturesBefore.contains(name); });
    const QStringList alike = formchecks::looksTooMuchAlike(pictures);
    EXPECT_TRUE(alike.isEmpty()) << qPrintable(alike.join('\n'));
}

std::vector<std::string> names() {
    std::vector<std::string> all;
    for (const QString& each : allWindows()) all.push_back(each.toStdString());
    return all;
}

INSTANTIATE_TEST_SUITE_P(Of, EveryWindow, ::testing::ValuesIn(names()), [](const auto& each) {
    return each.param.substr(0, each.param.find(':')); // the plug-in's name
});

} // namespace
