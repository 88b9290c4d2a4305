#include "tests/forms/formchecks.h"
#include "tests/windows/desk.h"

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

class EveryWindow : public ::testing::TestWithParam<std::string> {};

TEST_P(EveryWindow, IsSound) {
    const QStringList parts = QString::fromStdString(GetParam()).split(':');
    const QStringList picturesBefore = art::names();
    Desk desk;
    for (const QString& each : allWindows())
        if (!each.startsWith(parts[0] + ":"))
            desk.add(TALVO_PLUGINS "/lib" + each.section(':', 0, 0) + ".so");
    IGenericEditorPluginInterface& addOn = desk.add(TALVO_PLUGINS "/lib" + parts[0] + ".so");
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
        writePicture(*window, parts[0] + "-" + entry);
        // The console may turn out to be the smaller one.
        desk.memory().MAPI_xtnd(nullptr)->MAPI_setConsoleModel(false);
        settle();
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
