#include "addons/common/channelname.h"
#include "addons/common/editorwindow.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/searchablepopup.h"
#include "addons/common/windowids.h"
#include "addons/patchlist/csvfiles.h"
#include "memapi/channels.h"
#include "memapi/valuetables.h"
#include "utilities/userdialogs.h"
#include "widgets/controls/popup.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

#include <QAbstractButton>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>

using namespace forms;

namespace {

constexpr int outputRows = 30; // of the list, by the numbers in their widgets' names

// A channel's name stands between what it is called and what it is patched to.
struct List {
    const char* panel;
    const char *label, *name, *popup;
    QColor colour;
    int labelWidth, popupWidth;
    int table;
    const char* address;
};
const List inputList{"inputFrame",
                     "chDisplay%1",
                     "nameEditor%1",
                     "busPopup%1",
                     theme::select,
                     36,
                     40,
                     valuetable::ShortInputPorts,
                     "%XkPatchInInput/kPatchIn"};
const List outputList{"outputFrame",
                      "chDisplayOut%1",
                      "chNameOut%1",
                      "busPopupOut%1",
                      theme::cue,
                      54,
                      44,
                      valuetable::ShortOutputPorts,
                      ""};

void add(std::vector<Row>& rows, const List& list, int number, QPoint at) {
    constexpr int height = 13, nameWidth = 54;
    const auto text = [&](const char* family) { return QString(family).arg(number); };
    const int name = at.x() + list.labelWidth + 1, popup = name + nameWidth + 1;
    const QString address = QString(list.address).replace("%X", channels::code(number - 1));
    rows.push_back(control(
        text(list.label), "CLabelDisplay", list.panel, {at, QSize(list.labelWidth, height)}, {},
        {{"textColor", list.colour}, {"backgroundColor", theme::panel}, {"focusPolicy", Qt::NoFocus}}));
    rows.push_back(nameField(text(list.name), list.panel, {name, at.y(), nameWidth, height}, theme::well));
    rows.push_back(forms::popup(text(list.popup), list.panel, {popup, at.y(), list.popupWidth, height}, 8,
                                {55, 16}, {{"tableId", list.table}}, address));
}

// Four by four.
constexpr Steps down{15, 4, 2};

std::vector<Row> rows() {
    std::vector<Row> rows{
        frame("inputFrame", "", {13, 61, 441, 390}, "talvo_ptch_bak_input"),
        frame("outputFrame", "", {467, 61, 334, 390}, "talvo_ptch_bak_output"),
        pushKey("importButton", "", {605, 16, 95, 16}, "talvo_ptch_btn_import"),
        pushKey("exportButton", "", {706, 16, 95, 16}, "talvo_ptch_btn_export"),
    };
    for (int i = 0; i < channels::inputCount; ++i)
        add(rows, inputList, i + 1, {8 + i / 24 * 143, 11 + down(i % 24)});
    for (int i = 0; i < outputRows; ++i) {
        const int row = i % 16, lastBus = 10;
        const int top = i > 26 ? down(lastBus) + 17 + (row - lastBus) * down.pitch : down(row);
        add(rows, outputList, i + 1, {8 + i / 16 * 161, 11 + top});
    }
    return rows;
}

std::vector<Paint> pictures() {
    const auto panel = [](const char* name) { return panelGround(rows(), name, {print::plate({})}); };
    return {{"talvo_ptch_bak_input", panel("inputFrame")},
            {"talvo_ptch_bak_output", panel("outputFrame")},
            {"talvo_ptch_btn_import", art::key("IMPORT CSV...", theme::neutral), 2},
            {"talvo_ptch_btn_export", art::key("EXPORT CSV...", theme::neutral), 2},
            {"talvo_ptch_bak_list",
             panelGround(rows(), "",
                         {print::ground(), print::heading("INPUT PATCH", {13, 44, 441, 12}),
                          print::heading("OUTPUT PATCH", {467, 44, 334, 12})})}};
}

constexpr Form form{"PatchList", "PatchList", {818, 508}, rows, pictures, "talvo_ptch_bak_list"};

// Where every input comes from and every output goes to.
class PatchList : public EditorWindow {
public:
    explicit PatchList(AddOn& addOn)
        : EditorWindow(addOn, form) {
        onClick("importButton", [this] { importFiles(); });
        onClick("exportButton", [this] { exportFiles(); });
    }

protected:
    void memoryAttached(IMemAPI& api) override;
    View look(FollowedValues& values) override;

private:
    QString folder(const QString& caption, const QString& first, const QString& second);
    void importFiles();
    void exportFiles();

    QString importFolder, exportFolder;
};

void PatchList::memoryAttached(IMemAPI& api) {
    EditorWindow::memoryAttached(api);
    using namespace NSPatchCommon;
    const auto label = [&](const char* family, int number, int channel) {
        ui.get<QLabel>(family, number)->setText(channelText(api, channel));
    };
    for (int channel = 0; channel < channels::inputCount; ++channel) {
        label("chDisplay%1", channel + 1, channel);
        channels::showName(api, *ui.get("nameEditor%1", channel + 1), channel);
        new PatchConfirm(api, *this, inputPatch, *ui.get<CPopup>("busPopup%1", channel + 1));
    }
    for (int number = 1; number <= outputRows; ++number) {
        const int channel = channels::inputCount + number - 1;
        label("chDisplayOut%1", number, channel);
        auto* name = ui.get<QLineEdit>("chNameOut%1", number);
        channels::valid(channel) ? void(channels::showName(api, *name, channel)) : name->setReadOnly(true);
        chooseDestination(api, *this, outputPatch, *ui.get<CPopup>("busPopupOut%1", number))
            ->showValue(channel);
    }
}

View PatchList::look(FollowedValues& values) {
    const bool model48 = values.isModel48();
    View view;
    for (int channel = 0; channel < channels::inputCount; ++channel) {
        for (const char* family : {"chDisplay%1", "nameEditor%1", "busPopup%1"})
            view.shown[QString(family).arg(channel + 1)] = channels::exists(channel, model48);
        view.choices[QString("busPopup%1").arg(channel + 1)] = NSPatchCommon::inputPorts(model48);
    }
    for (int monitor = 28; monitor <= outputRows; ++monitor) // don't feed the racks
        view.choices[QString("busPopupOut%1").arg(monitor)].removed = {{65, 80}};
    return view;
}

// ---- Files

QString questionOf(const QStringList& changes) {
    return PatchList::tr("These files also hold patches. They would change what is heard:") + "\n\n" +
           csvfiles::listed(changes, "\n") + "\n\n" +
           PatchList::tr("Import the patches, too? No imports only the names, Cancel nothing.");
}

// No is the default. Escape calls everything off, and so does closing the window.
int answerTo(QWidget* parent, const QString& title, const QString& text,
             QMessageBox::StandardButtons besides = {}) {
    const QPointer<QMessageBox> box =
        new QMessageBox(QMessageBox::Warning, title, text,
                        QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel | besides, parent);
    box->setTextFormat(Qt::PlainText); // it names channels
    box->setDefaultButton(QMessageBox::No);
    const int answer = box->exec();
    if (!box) return QMessageBox::Cancel;
    delete box;
    return answer;
}

QString PatchList::folder(const QString& caption, const QString& first, const QString& second) {
    QString start = QDir::currentPath();
    for (const QString& last : {second, first})
        if (QFileInfo(last).isDir()) start = last; // it may have gone, such as with a stick
    return QFileDialog::getExistingDirectory(this, caption, start);
}

void PatchList::importFiles() {
    const QPointer<QWidget> alive(this);
    const QString from =
        folder(tr("Choose a folder where CSV files are located."), importFolder, exportFolder);
    if (!alive || from.isEmpty()) return;
    importFolder = from;
    const QString failures = csvfiles::importFrom(*memory(), from, [&](const QStringList& changes) {
        using enum csvfiles::Patches;
        const int answer = answerTo(this, tr("Import CSV Files"), questionOf(changes));
        return answer == QMessageBox::Yes ? Change : answer == QMessageBox::No ? Keep : Cancel;
    });
    if (!failures.isEmpty() && alive) UserDialogs::current().warn(this, tr("Import CSV Files"), failures);
}

void PatchList::exportFiles() {
    const QPointer<QWidget> alive(this);
    const QString to = folder(tr("Choose a folder where CSV files are saved."), exportFolder, importFolder);
    if (!alive || to.isEmpty()) return;
    exportFolder = to;
    const QString failures = csvfiles::exportTo(*memory(), to, [&](const QString& file) {
        using enum csvfiles::Overwrite;
        const int answer = answerTo(this, tr("File already exists"),
                                    tr("The file %1 already exists.\nDo you want to overwrite it?").arg(file),
                                    QMessageBox::YesToAll);
        return answer == QMessageBox::Yes        ? Yes
               : answer == QMessageBox::YesToAll ? YesToAll
               : answer == QMessageBox::No       ? No
                                                 : Cancel;
    });
    if (!failures.isEmpty() && alive)
        UserDialogs::current().warn(this, tr("Export CSV Files"), tr("Not saved:") + "\n" + failures);
}

constexpr AddOnEntry entries[] = {{.caption = "PatchList Editor", .flags = 0, .open = opened<PatchList>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_PatchList, entries); }
