#include "addons/common/channelname.h"
#include "addons/common/editorwindow.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/searchablepopup.h"
#include "addons/common/windowids.h"
#include "addons/patchlist/csvfiles.h"
#include "addons/patchlist/form.h"
#include "memapi/channels.h"
#include "utilities/userdialogs.h"
#include "widgets/controls/popup.h"

#include <QAbstractButton>
#include <QDir>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPointer>

using namespace patches;

namespace {

// Where every input comes from and every output goes to.
class PatchList : public EditorWindow {
public:
    explicit PatchList(AddOn& addOn)
        : EditorWindow(addOn, patchListForm) {
        connect(ui.get<QAbstractButton>("importButton"), &QAbstractButton::clicked, this,
                [this] { importFiles(); });
        connect(ui.get<QAbstractButton>("exportButton"), &QAbstractButton::clicked, this,
                [this] { exportFiles(); });
    }

protected:
    void memoryAttached(IMemAPI& api) override;
    forms::View look(FollowedValues& values) override;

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
    for (int number = 1; number <= patchListOutputs; ++number) {
        const int channel = channels::inputCount + number - 1;
        label("chDisplayOut%1", number, channel);
        auto* name = ui.get<QLineEdit>("chNameOut%1", number);
        channels::valid(channel) ? void(channels::showName(api, *name, channel)) : name->setReadOnly(true);
        auto* popup = ui.get<CPopup>("busPopupOut%1", number);
        auto* search = new CSearchablePopup(*popup, {std::begin(outputPorts), std::end(outputPorts)},
                                            BusOuts - channels::inputCount, CSearchablePopup::Raw);
        search->setMemAPI(api);
        search->showValue(channel);
        new PatchConfirm(api, *this, outputPatch, *popup, search);
    }
}

forms::View PatchList::look(FollowedValues& values) {
    const bool model48 = values.isModel48();
    forms::View view;
    for (int channel = 0; channel < channels::inputCount; ++channel) {
        for (const char* family : {"chDisplay%1", "nameEditor%1", "busPopup%1"})
            view.shown[QString(family).arg(channel + 1)] = channels::exists(channel, model48);
        forms::Choices& sources = view.choices[QString("busPopup%1").arg(channel + 1)];
        if (!model48) sources.removed = {{33, 48}};
        sources.groups = model48 ? "1;48;8;48;16" : "1;32;8;48;16";
    }
    for (int monitor = 28; monitor <= patchListOutputs; ++monitor) // don't feed the racks
        view.choices[QString("busPopupOut%1").arg(monitor)].removed = {{65, 80}};
    return view;
}

// ---- Files

QString PatchList::folder(const QString& caption, const QString& first, const QString& second) {
    const QString start = !first.isEmpty() ? first : !second.isEmpty() ? second : QDir::currentPath();
    return QFileDialog::getExistingDirectory(this, caption, start);
}

void PatchList::importFiles() {
    const QPointer<QWidget> alive(this);
    const QString from =
        folder(tr("Choose a folder where CSV files are located."), importFolder, exportFolder);
    if (!alive || from.isEmpty()) return;
    importFolder = from;
    const QString failures = csvfiles::importFrom(*memory(), from);
    if (!failures.isEmpty()) UserDialogs::current().warn(this, tr("Import CSV Files"), failures);
}

void PatchList::exportFiles() {
    const QPointer<QWidget> alive(this);
    const QString to = folder(tr("Choose a folder where CSV files are saved."), exportFolder, importFolder);
    if (!alive || to.isEmpty()) return;
    exportFolder = to;
    const QString failures = csvfiles::exportTo(*memory(), to, [&](const QString& file) {
        using enum csvfiles::Overwrite;
        const QPointer<QMessageBox> box = new QMessageBox(
            QMessageBox::Warning, tr("File already exists"),
            tr("The file %1 already exists.\nDo you want to overwrite it?").arg(file),
            QMessageBox::Yes | QMessageBox::YesToAll | QMessageBox::No | QMessageBox::Cancel, this);
        box->setDefaultButton(QMessageBox::No);
        const int answer = box->exec();
        if (!box) return Cancel; // closed with its window
        delete box;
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
