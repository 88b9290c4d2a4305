#include "addons/master/syncdialog.h"

#include "addons/common/windowids.h"
#include "addons/master/online.h"
#include "memapi/imemapixtnd.h"
#include "memapi/parameternamed.h"
#include "platform/appserver.h"
#include "platform/preferences.h"
#include "platform/services.h"
#include "utilities/docusaveload.h"
#include "utilities/input.h"
#include "utilities/transferprogress.h"
#include "utilities/userdialogs.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

#include <algorithm>
#include <ranges>

using NS_Utilities::TDocuSaveLoad;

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

QString sceneCount(std::size_t scenes) {
    return scenes == 0 ? "no scenes" : scenes == 1 ? "1 scene" : QString("%1 scenes").arg(scenes);
}

TDocuSaveLoad* sessionOf(const IMemAPI& memory) { return dynamic_cast<TDocuSaveLoad*>(memory.MAPI_qself()); }

std::vector<int> scenesIn(IMemAPI& memory) {
    TLibraryRange range;
    memory.MAPI_libraryInfo(kSceneLibrary, 0, nullptr, &range, false, 0);
    std::vector<int> scenes;
    for (int number = range.first; number <= range.highest; ++number) {
        QObject* scene = nullptr;
        memory.MAPI_libraryInfo(kSceneLibrary, number, &scene, nullptr, false, 0);
        if (scene && scene->property("lib_valid").toBool() && !scene->property("lib_read_only").toBool())
            scenes.push_back(number);
    }
    return scenes;
}

// "scene #005", "scenes #005, #006 and 3 more"
QString namesOf(const std::vector<int>& scenes) {
    constexpr std::size_t named = 3;
    QStringList names;
    for (const int scene : scenes | std::views::take(named)) names << QString::asprintf("#%03d", scene);
    return (scenes.size() == 1 ? "scene " : "scenes ") + names.join(", ") +
           (scenes.size() > named ? QString(" and %1 more").arg(scenes.size() - named) : "");
}

} // namespace

AskUser2Sync::AskUser2Sync(AddOn& addOn, QWidget* parent)
    : QDialog(parent)
    , EditorFace(addOn)
    , libraries(new QCheckBox("All Libs"))
    , fast(new QCheckBox("Fast Sync"))
    , toPc(new QRadioButton("Console -> PC"))
    , toConsole(new QRadioButton("PC -> Console"))
    , replaced(new QLabel)
    , buttons(new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel)) {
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
    // Tab stops at the chosen one only, or the arrow key after it would choose the other way than is meant.
    for (QRadioButton* const way : {toPc, toConsole}) {
        const auto follow = [way](bool chosen) {
            way->setFocusPolicy(chosen ? Qt::StrongFocus : Qt::ClickFocus);
        };
        follow(way->isChecked());
        connect(way, &QAbstractButton::toggled, way, follow);
    }
    auto* choices = new QHBoxLayout;
    choices->addLayout(options);
    choices->addWidget(direction);
    replaced->setObjectName("replaced_item");
    replaced->setTextFormat(Qt::PlainText);
    replaced->setWordWrap(true);
    replaced->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    // Else OK moves away from the mouse when the other way is chosen, or the console's scenes are counted.
    replaced->setMinimumHeight(5 * replaced->fontMetrics().lineSpacing());
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addLayout(choices);
    all->addWidget(replaced);
    all->addWidget(buttons);
    all->setSizeConstraint(QLayout::SetFixedSize);
    for (const QAbstractButton* choice :
         {static_cast<QAbstractButton*>(libraries), static_cast<QAbstractButton*>(toConsole)})
        connect(choice, &QAbstractButton::toggled, this, &AskUser2Sync::showConsequence);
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
    // What the console's user has done meanwhile is live; another state must not take its place unasked.
    (kept(preference::SyncToConsole, false) && holdsSession(api) ? toConsole : toPc)->setChecked(true);
}

void AskUser2Sync::proposeMix() {
    isProposed = true;
    libraries->setChecked(false);
    toPc->setChecked(true);
}

Result AskUser2Sync::runModal() {
    if (!memory() || shown) return S_OK;
    if (selection) return transfer(upload), S_OK;
    if (!mayStart()) return S_OK;
    toPc->isChecked() ? fetch() : transfer(true);
    return S_OK;
}

// ---- The question

bool AskUser2Sync::mayStart() {
    const QPointer self(this);
    showConsequence();
    askForScenes();
    const bool accepted = exec() == Accepted;
    if (!self) return false;
    counting = {};
    if (!accepted) return false;
    if (IPrefsQuery* preferences = isProposed ? nullptr : memory()->MAPI_prefs()) {
        preferences->PQ_set(preference::FastSync, int(fast->isChecked()));
        preferences->PQ_set(preference::SyncLibraries, int(libraries->isChecked()));
        preferences->PQ_set(preference::SyncToConsole, int(toConsole->isChecked()));
    }
    return true;
}

void AskUser2Sync::askForScenes() {
    IMemAPIxtnd* const extended = memory()->MAPI_xtnd(nullptr);
    if (!extended) return;
    counting = std::jthread([this, extended](std::stop_token stop) {
        const auto scenes = extended->MAPI_consoleEntries(kSceneLibrary, stop);
        postToGui(this, [this, scenes] {
            consoleScenes = scenes;
            showConsequence();
        });
    });
}

// What is live on the console can't be saved here first, so Return doesn't replace it.
void AskUser2Sync::showConsequence() {
    if (!memory()) return;
    replaced->setText(consequence());
    buttons->button(toConsole->isChecked() ? QDialogButtonBox::Cancel : QDialogButtonBox::Ok)
        ->setDefault(true);
}

QString AskUser2Sync::consequence() const {
    return toConsole->isChecked() ? whatSendingDoes() : whatFetchingDoes();
}

QString AskUser2Sync::whatFetchingDoes() const {
    QStringList told{"What is heard stays as it is."};
    told << (libraries->isChecked() ? QString("All that the console holds%1 is shown here.").arg(countThere())
                                    : "The console's mix is shown here. Scenes and libraries stay.");
    const TDocuSaveLoad* const session = sessionOf(*memory());
    if (session && session->DSL_documentSaved())
        told << QString("The file %1 stays as it is.").arg(nameHere());
    if (session && session->DSL_documentDirty()) told << "What isn't saved yet can be saved first.";
    return told.join(' ');
}

QString AskUser2Sync::whatSendingDoes() const {
    QStringList told{QString("The mix of %1 is heard at once.").arg(nameHere())};
    if (libraries->isChecked()) {
        const std::vector<int> here = scenesIn(*memory());
        told << QString("All that the console holds%1 is replaced by what is here (%2).")
                    .arg(countThere(), sceneCount(here.size()));
        std::vector<int> lost;
        if (consoleScenes) std::ranges::set_difference(*consoleScenes, here, std::back_inserter(lost));
        if (!lost.empty()) told << QString("It loses %1.").arg(namesOf(lost));
    } else {
        told << "Scenes and libraries stay.";
    }
    return told.join(' ') + " Nothing takes that back.";
}

QString AskUser2Sync::countThere() const {
    return consoleScenes ? " (" + sceneCount(consoleScenes->size()) + ")" : QString();
}

QString AskUser2Sync::nameHere() const {
    TDocuSaveLoad* const session = sessionOf(*memory());
    return session ? '"' + QFileInfo(session->DSL_documentName()).completeBaseName() + '"' : "this session";
}

// ---- What follows

Result AskUser2Sync::fetch() {
    TDocuSaveLoad* const session = sessionOf(*memory());
    if (!session) return transfer(false);
    return session->DSL_replaceContents(
        parentWidget(), [self = QPointer(this)] { return self ? self->transfer(false) : E_ABORT; });
}

Result AskUser2Sync::transfer(bool up) {
    const QPointer self(this);
    for (;;) {
        const Result ended = synchronize(up);
        if (!self) return E_ABORT;
        const Result code = status != S_OK ? status : ended;
        if (code == S_OK || NS_Utilities::aborted(code) || !maySendAgain(code, code == ended) || !self)
            return code;
    }
}

Result AskUser2Sync::synchronize(bool toConsole) {
    IMemAPIxtnd* const extended = memory()->MAPI_xtnd(nullptr);
    if (!extended) return E_FAIL;
    TransferProgress dialog({}, "Stop", 100, parentWidget());
    dialog.setMinimumWidth(480); // shows the whole title
    dialog.setMinimumDuration(0);
    dialog.setWindowTitle(QString("TALVO V2 - %1Synchronization (%2)")
                              .arg(selection ? "Partial " : "", toConsole ? "pc->console" : "console->pc"));
    shown = &dialog;
    status = S_OK;
    const bool withLibraries = selection || libraries->isChecked();
    IMemAPI& api = *memory();
    const bool wasLinked = isLinked(api);
    const QPointer self(this);
    const Result ended = extended->MAPI_synchronize(
        selection.get(), toConsole, withLibraries ? 0 : unsigned(IMemAPIxtnd::WithoutLibraries), this,
        &status, &dialog);
    // Two that still differ go on leaving each other alone.
    if (!wasLinked && (ended != S_OK || !self || status != S_OK)) switchOnline(api, false);
    return ended;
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

bool AskUser2Sync::maySendAgain(Result code, bool ended) {
    QString reason;
    memory()->MAPI_translateErrorCode(code, &reason);
    const QString text = QString("Synchronization failed.\n\n%1\n[ %2 ]").arg(adviceFor(code, ended), reason);
    if (code != wrongPassword) return UserDialogs::current().warn(parentWidget(), windowTitle(), text), false;
    const QPointer self(this);
    const QString password = UserDialogs::current().password(parentWidget(), windowTitle(), text);
    if (!self || password.isEmpty()) return false;
    constexpr short administrator = ParameterNamed("kUK_Password_Admin/kPassword1").element;
    return memory()->MAPI_xtnd(nullptr)->MAPI_setPassword(administrator, password,
                                                          IMemAPIxtnd::FromPreferences) == S_OK;
}

// ---- Who asks for it

void openSyncDialog(AddOn& addOn, bool onlyMix) {
    IClientServices* const services = addOn.services();
    QWidget* window = nullptr;
    if (!services || services->CS_openEditor(CLSID_Master, kReSynchronize, &window, nullptr, false) != S_OK)
        return;
    const QPointer dialog(dynamic_cast<AskUser2Sync*>(window));
    if (!dialog) return;
    if (onlyMix) dialog->proposeMix();
    dialog->runModal();
    if (dialog) dialog->deleteLater();
}

// He hears beside the pointer that he has gone offline: nobody looks at the status line then, and all faders
// still move.
void switchOnlineByHand(AddOn& addOn, bool on) {
    IMemAPI& memory = *addOn.memory();
    if (on && memory.MAPI_online() & Online::Apart) {
        if (consoleAnswers(memory)) return openSyncDialog(addOn, true);
        return UserDialogs::current().hint("Offline Edit until a console answers");
    }
    switchOnline(memory, on);
    if (!on) UserDialogs::current().hint("Offline Edit: nothing done here is heard");
}

#include "moc_syncdialog.cpp"
