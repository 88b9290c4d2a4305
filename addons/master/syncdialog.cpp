#include "addons/master/syncdialog.h"

#include "memapi/imemapixtnd.h"
#include "platform/preferences.h"
#include "platform/services.h"
#include "utilities/input.h"
#include "utilities/userdialogs.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QProgressDialog>
#include <QRadioButton>

namespace {

constexpr Result wrongPassword = -664, busyStarting = -665, busy = -666;

QString adviceFor(Result code, bool ended) {
    switch (code) {
    case busy:
    case busyStarting:
        return "Console is busy. Please try again later.";
    case wrongPassword:
        return "Admin Password is wrong. Please confirm it.";
    default:
        return ended ? "Some data transfer was not complete."
                     : "Please ensure that your cables are connected.";
    }
}

} // namespace

AskUser2Sync::AskUser2Sync(AddOn& addOn, QWidget* parent)
    : QDialog(parent)
    , EditorFace(addOn)
    , libraries(new QCheckBox("All Libs"))
    , fast(new QCheckBox("Fast Sync"))
    , toPc(new QRadioButton("Console -> PC"))
    , toConsole(new QRadioButton("PC -> Console")) {
    setObjectName("askUser2Sync");
    setWindowTitle("Re-Synchronize");
    setModal(true);
    libraries->setObjectName("allLibs_item");
    fast->setObjectName("fastsync_item");
    toPc->setObjectName("console2pc_item");
    toConsole->setObjectName("pc2console_item");
    libraries->setChecked(true);
    toPc->setChecked(true);
    // The consoles of this editor have none; its wish is kept for those that will.
    fast->setEnabled(false);

    auto* options = new QVBoxLayout;
    options->addWidget(libraries);
    options->addWidget(fast);
    auto* direction = new QGroupBox("Direction");
    auto* ways = new QHBoxLayout(direction);
    ways->addWidget(toPc);
    ways->addWidget(toConsole);
    auto* choices = new QHBoxLayout;
    choices->addLayout(options);
    choices->addWidget(direction);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addLayout(choices);
    all->addWidget(buttons);
    all->setSizeConstraint(QLayout::SetFixedSize);
}

void AskUser2Sync::memoryAttached(IMemAPI& api) {
    IPrefsQuery* const preferences = api.MAPI_prefs();
    if (!preferences) return;
    const auto kept = [preferences](int id, bool otherwise) {
        const QVariant value = preferences->PQ_get(id);
        return value.isValid() ? value.toInt() != 0 : otherwise;
    };
    fast->setChecked(kept(preference::FastSync, false));
    libraries->setChecked(kept(preference::SyncLibraries, true));
    (kept(preference::SyncToConsole, false) ? toConsole : toPc)->setChecked(true);
}

Result AskUser2Sync::runModal() {
    const QPointer self(this);
    if (!memory() || shown) return S_OK;
    if (!selection) {
        if (exec() != Accepted || !self) return S_OK;
        if (IPrefsQuery* preferences = memory()->MAPI_prefs()) {
            preferences->PQ_set(preference::FastSync, int(fast->isChecked()));
            preferences->PQ_set(preference::SyncLibraries, int(libraries->isChecked()));
            preferences->PQ_set(preference::SyncToConsole, int(toConsole->isChecked()));
        }
    }
    const Result ended = synchronize(selection ? upload : toConsole->isChecked());
    if (!self) return S_OK;
    const Result code = status != S_OK ? status : ended;
    if (code != S_OK && !NS_Utilities::aborted(code)) report(code, code == ended);
    return S_OK;
}

Result AskUser2Sync::synchronize(bool toConsole) {
    IMemAPIxtnd* const extended = memory()->MAPI_xtnd(nullptr);
    if (!extended) return E_FAIL;
    QProgressDialog dialog({}, "Stop", 0, 100, parentWidget());
    dialog.setWindowTitle(QString("TALVO V2 - %1Synchronization (%2)")
                              .arg(selection ? "Partial " : "", toConsole ? "pc->console" : "console->pc"));
    dialog.setWindowModality(Qt::ApplicationModal);
    dialog.setMinimumWidth(480); // shows the whole title
    dialog.setMinimumDuration(0);
    // The link closes it at the end; closed before, it stops the work.
    dialog.setAutoClose(false);
    dialog.setAutoReset(false);
    shown = &dialog;
    status = S_OK;
    const bool withLibraries = selection || libraries->isChecked();
    return extended->MAPI_synchronize(selection.get(), toConsole,
                                      withLibraries ? 0 : unsigned(IMemAPIxtnd::WithoutLibraries), this,
                                      &status, &dialog);
}

Result AskUser2Sync::progress(IUnknown*, int done, int total, const char16_t* text) {
    if (!shown || shown->wasCanceled()) return S_OK;
    shown->setLabelText(text ? QString::fromUtf16(text) : QString());
    shown->setMaximum(total);
    shown->setValue(done);
    return S_OK;
}

// The first failure is the cause; what follows are its consequences.
Result AskUser2Sync::setStatus(void*, Result code) {
    if (status == S_OK) status = code;
    return S_OK;
}

void AskUser2Sync::report(Result code, bool ended) {
    QString reason;
    memory()->MAPI_translateErrorCode(code, &reason);
    UserDialogs::current().warn(
        parentWidget(), windowTitle(),
        QString("Synchronization failed.\n\n%1\n[ %2 ]").arg(adviceFor(code, ended), reason));
}

#include "moc_syncdialog.cpp"
