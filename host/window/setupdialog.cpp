/*
 * Builds a dialog from the host's ports and the editor's present preferences and, on acceptance,
 * writes the choice to the user's settings. The widgets hold the state: chosenPort() and
 * chosenPreferences() read them, for accept() as well as for whoever opened the dialog. A timer
 * keeps the port lists and the trouble text up to date while it is open. The password is not
 * written here; it is to be fetched with password().
 */
#include "host/window/setupdialog.h"

#include "host/editor/hostobject.h"
#include "host/editor/session.h"
#include "host/window/look.h"
#include "platform/preferences.h"
#include "platform/settings.h"
#include "widgets/artwork/theme.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QTimer>
#include <QVBoxLayout>

#include <algorithm>

using namespace preference;

namespace {

constexpr int Devices = 8;
constexpr int PasswordLength = 8;

// The editor's numbered preferences.
constexpr struct {
    int id;
    const char* text;
} Preferences[] = {
    {SendSelection, "The console follows the channel selected here"},
    {TakeSelection, "The editor follows the channel selected on the console"},
    {ConsoleOpensWindows, "Keys on the console open editor windows"},
    {Meters, "Show level meters"},
    {ConfirmStore, "Storing a scene or preset"},
    {ConfirmRecall, "Recalling a scene or preset"},
    {ConfirmPatchLoss, "A patch change that replaces or removes one"},
    {ConfirmEveryPatch, "Every patch change"},
    {DialsTurn, "Dials turn around their centre instead of following straight movements"},
};

// Used for reading and for writing, so that savedPort() finds what accept() stored.
const char* portKey(bool output) { return output ? "host/midiOutput" : "host/midiInput"; }

} // namespace

// Empty when nothing was saved, which stands for no port here.
QString SetupDialog::savedPort(const QSettings& settings, bool output) {
    return settings.value(portKey(output)).toString();
}

// Host and editor are kept by reference, and the timer asks the host again each second, so the
// dialog must not outlive them.
SetupDialog::SetupDialog(const HostObject& host, const EditorSession& editor, QWidget* parent)
    : QDialog(parent)
    , host(host)
    , editor(editor) {
    setWindowTitle("MIDI Ports and Preferences");
    setStyleSheet(frameStyle());
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* layout = new QVBoxLayout(this);
    layout->setSpacing(10);
    layout->addWidget(portsBox());
    auto* boxes = new QHBoxLayout; // low enough for a small screen
    boxes->setSpacing(10);
    boxes->addWidget(
        preferencesBox("Working together", {SendSelection, TakeSelection, ConsoleOpensWindows, Meters}));
    boxes->addWidget(
        preferencesBox("Ask before", {ConfirmStore, ConfirmRecall, ConfirmPatchLoss, ConfirmEveryPatch}));
    layout->addLayout(boxes);
    layout->addWidget(preferencesBox("Mouse", {DialsTurn}));
    layout->addWidget(buttons);
    // The dialog follows its content, and so grows when the trouble text appears.
    layout->setSizeConstraint(QLayout::SetFixedSize);

    // The timer first fires after a second; the lists are filled before that.
    refreshPorts();
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &SetupDialog::refreshPorts);
    timer->start(1000);
}

QWidget* SetupDialog::portsBox() {
    auto* box = new QGroupBox("Console", this);
    auto* form = new QFormLayout(box);
    // The flag serves as index too: port[0] is the input, port[1] the output.
    for (const bool output : {false, true}) {
        port[output] = new QComboBox(box);
        port[output]->setObjectName(output ? "midiOutput" : "midiInput");
        port[output]->setMinimumWidth(300);
        port[output]->addItem("None", QString());
        // The chosen port is listed even if it is gone, so that refreshPorts() finds it as the
        // current choice. The name is the item's data; empty data means None.
        if (const QString name = host.chosen(HostObject::Direction(output)); !name.isEmpty()) {
            port[output]->addItem(name, name);
            port[output]->setCurrentIndex(1);
        }
        // Ports can't be chosen then, and accept() leaves the saved ones alone.
        port[output]->setDisabled(host.isOneConsole());
        form->addRow(output ? "MIDI &output" : "MIDI &input", port[output]);
    }
    device = new QComboBox(box);
    device->setObjectName("device");
    for (int number = 1; number <= Devices; ++number) device->addItem(QString::number(number));
    // Kept from 0, shown from 1: a stored 4 shows as 5, and a stored 9 is brought down to 7, shown
    // as 8.
    device->setCurrentIndex(std::clamp(editor->preference(DeviceNumber), 0, Devices - 1));
    form->addRow("&Device number", device);
    model = new QComboBox(box);
    model->setObjectName("model");
    model->addItems({"32 input channels", "48 input channels"});
    model->setCurrentIndex(editor->preference(With48Inputs) != 0);
    model->setToolTip("For work without the console. One that is connected says by itself which it is.");
    form->addRow("&Model", model);
    administrator = new QLineEdit(box);
    administrator->setObjectName("password");
    administrator->setEchoMode(QLineEdit::Password);
    administrator->setMaxLength(PasswordLength);
    // The field stays empty even when a password is kept, so password() returns only what was
    // typed now.
    const bool known = editor->preference(Password1) != 0;
    administrator->setPlaceholderText(known ? "Kept; type to change it" : "None");
    administrator->setToolTip("A console with this password takes no other editor's memory.");
    form->addRow("Administrator's &password", administrator);
    trouble = new QLabel(box);
    trouble->setWordWrap(true);
    trouble->setStyleSheet("color: " + theme::cue.name());
    form->addRow(trouble);
    return box;
}

QWidget* SetupDialog::preferencesBox(const char* title, std::initializer_list<int> ids) {
    auto* box = new QGroupBox(title, this);
    auto* layout = new QVBoxLayout(box);
    for (const int id : ids) {
        // Each id passed in needs a row in Preferences, as the search is taken to succeed.
        const auto& preference = *std::ranges::find(Preferences, id, [](const auto& p) { return p.id; });
        auto* check = new QCheckBox(preference.text, box);
        check->setObjectName(QString("preference%1").arg(id));
        check->setChecked(editor->preference(id));
        layout->addWidget(check);
        preferences.append({id, check});
    }
    return box;
}

// Ports may come and go while the dialog is open. The choice stays, also of one that has gone.
void SetupDialog::refreshPorts() {
    for (const bool output : {false, true}) {
        QComboBox* list = port[output];
        // Read before the list is cleared, which would lose it.
        const QString choice = list->currentData().toString();
        QStringList names = host.portNames(HostObject::Direction(output));
        names.prepend(QString());
        // With ports A and B there and C chosen but gone, names becomes empty, A, B, C, and C is
        // selected again at index 3.
        if (!names.contains(choice)) names.append(choice);
        QStringList shown;
        for (int i = 0; i < list->count(); ++i) shown.append(list->itemData(i).toString());
        // An unchanged list is left alone, and so is one the user has open, since refilling would
        // change the entries under the pointer; the next tick tries again.
        if (shown == names || list->view()->isVisible()) continue;
        list->clear();
        for (const QString& name : names) list->addItem(name.isEmpty() ? "None" : name, name);
        list->setCurrentIndex(int(names.indexOf(choice)));
    }
    trouble->setText(host.trouble());
    trouble->setVisible(!trouble->text().isEmpty());
}

QString SetupDialog::password() const { return administrator->text(); }
QString SetupDialog::chosenPort(bool output) const { return port[output]->currentData().toString(); }

QList<std::pair<int, int>> SetupDialog::chosenPreferences() const {
    // The index is the value itself: device 5 gives 4, and 48 inputs give 1.
    QList<std::pair<int, int>> chosen{{DeviceNumber, device->currentIndex()},
                                      {With48Inputs, model->currentIndex()}};
    for (const auto& [id, check] : preferences) chosen.append({id, int(check->isChecked())});
    return chosen;
}

void SetupDialog::accept() {
    // A failure to save is only reported: the dialog closes as accepted either way, so that the
    // choice can still be put into force.
    const bool saved = changeSettings(userSettings(), [this](QSettings& settings) {
        for (const bool output : {false, true})
            if (!host.isOneConsole()) settings.setValue(portKey(output), chosenPort(output));
        for (const auto& [id, value] : chosenPreferences()) settings.setValue(preferenceKey(id), value);
    });
    if (!saved)
        QMessageBox::warning(this, windowTitle(),
                             QString("Can't save the ports and preferences in %1. What you have chosen "
                                     "counts until the editor ends.")
                                 .arg(userSettings().fileName()));
    QDialog::accept();
}
