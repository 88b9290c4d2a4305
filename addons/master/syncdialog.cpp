#include "addons/master/syncdialog.h"

#include "addons/common/windowids.h"
#include "addons/master/consequence.h"
#include "addons/master/online.h"
#include "memapi/imemapixtnd.h"
#include "platform/appserver.h"
#include "platform/preferences.h"
#include "platform/services.h"
#include "utilities/docusaveload.h"
#include "utilities/userdialogs.h"

#include <QApplication>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QTimer>

#include <algorithm>
#include <ranges>
#include <utility>

using NS_Utilities::TDocuSaveLoad;

namespace {

constexpr char notDone[] = "Nothing was done, as the console didn't answer. Is the cable to it plugged in?";

TDocuSaveLoad* sessionOf(const IMemAPI& memory) { return dynamic_cast<TDocuSaveLoad*>(memory.MAPI_qself()); }

SessionEntries entriesHere(IMemAPI& memory) {
    IMemAPIxtnd* const extended = memory.MAPI_xtnd(nullptr);
    return extended ? extended->MAPI_entriesHere() : SessionEntries();
}

std::optional<PartingReason> whyApart(IMemAPI& memory) {
    IMemAPIxtnd* const extended = memory.MAPI_xtnd(nullptr);
    return extended ? extended->MAPI_whyApart() : std::nullopt;
}

} // namespace

AskUser2Sync::AskUser2Sync(AddOn& addOn, QWidget* parent)
    : QDialog(parent)
    , EditorFace(addOn)
    , libraries(new QCheckBox("All Libs"))
    , house(new QCheckBox("House Settings"))
    , fast(new QCheckBox("Fast Sync"))
    , toPc(new QRadioButton("Console -> PC"))
    , toConsole(new QRadioButton("PC -> Console"))
    , replaced(new QLabel)
    , buttons(new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel)) {
    setObjectName("askUser2Sync");
    setWindowTitle("Re-Synchronize");
    setModal(true);
    libraries->setObjectName("allLibs_item");
    house->setObjectName("house_item");
    fast->setObjectName("fastsync_item");
    toPc->setObjectName("console2pc_item");
    toConsole->setObjectName("pc2console_item");
    libraries->setChecked(true);
    toPc->setChecked(true);
    house->setEnabled(false);
    connect(toConsole, &QAbstractButton::toggled, house, &QWidget::setEnabled);
    // The consoles of this editor have none; its wish is kept for those that will.
    fast->setEnabled(false);

    auto* options = new QVBoxLayout;
    options->addWidget(libraries);
    options->addWidget(house);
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
    choices->addStretch();
    replaced->setObjectName("replaced_item");
    replaced->setTextFormat(Qt::PlainText);
    replaced->setWordWrap(true);
    replaced->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    // Else OK moves away from the mouse when the other way is chosen, or the console's scenes are counted.
    replaced->setFixedWidth(64 * replaced->fontMetrics().averageCharWidth());
    replaced->setMinimumHeight(18 * replaced->fontMetrics().lineSpacing());
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addLayout(choices);
    all->addWidget(replaced);
    all->addWidget(buttons);
    all->setSizeConstraint(QLayout::SetFixedSize);
    // Whoever answers by heart with Tab and Space doesn't tick it on the way.
    setTabOrder(buttons->button(QDialogButtonBox::Cancel), house);
    for (const QAbstractButton* choice : std::initializer_list<QAbstractButton*>{libraries, house, toConsole})
        connect(choice, &QAbstractButton::toggled, this, [this] {
            okRests.reset(); // it was about what was chosen before
            news.clear();
            showConsequence();
        });
}

void AskUser2Sync::memoryAttached(IMemAPI& api) {
    api.MAPI_signalSlot(SIGNAL(onlineChanged(bool)), this, SLOT(handle_onlineChanged(bool)), true);
    api.MAPI_signalSlot(SIGNAL(libAttrChanged(int, int, int)), this,
                        SLOT(handle_libAttrChanged(int, int, int)), true);
    IPrefsQuery* const preferences = api.MAPI_prefs();
    if (!preferences) return;
    const auto kept = [preferences](int id, bool otherwise) {
        const QVariant value = preferences->PQ_get(id);
        return value.isValid() ? value.toInt() != 0 : otherwise;
    };
    fast->setChecked(kept(preference::FastSync, false));
    libraries->setChecked(kept(preference::SyncLibraries, true));
    // The work of the console's user is live; another state must not take its place unasked.
    (kept(preference::SyncToConsole, false) && holdsSession(api) ? toConsole : toPc)->setChecked(true);
}

void AskUser2Sync::proposeMix() {
    isProposed = true;
    libraries->setChecked(false);
    toPc->setChecked(true);
}

Result AskUser2Sync::runModal() {
    if (!memory() || isTransferring()) return S_OK;
    if (selection) return transfer(upload), S_OK;
    if (!mayStart()) return S_OK;
    toPc->isChecked() ? fetch() : transfer(true);
    return S_OK;
}

// ---- The question

bool AskUser2Sync::mayStart() {
    const QPointer self(this);
    news.clear();
    lookAtConsole();
    showConsequence();
    const bool accepted = exec() == Accepted;
    if (!self) return false;
    okRests.reset();
    if (!accepted) return false;
    if (IPrefsQuery* preferences = isProposed ? nullptr : memory()->MAPI_prefs()) {
        preferences->PQ_set(preference::FastSync, int(fast->isChecked()));
        preferences->PQ_set(preference::SyncLibraries, int(libraries->isChecked()));
        preferences->PQ_set(preference::SyncToConsole, int(toConsole->isChecked()));
    }
    return true;
}

// Comes with each sign of life. What the console had before a silence says nothing any more.
void AskUser2Sync::handle_onlineChanged(bool) {
    if (isTransferring() || selection) return;
    if (!consoleAnswers(*memory())) {
        if (okRests && news.isEmpty()) news = notDone;
        okRests.reset();
        seen.forget();
    }
    lookAtConsole();
    showConsequence();
}

// Not while OK waits for its own look.
void AskUser2Sync::lookAtConsole() {
    if (!okRests) seen.look(*memory());
}

// ---- OK

// What OK replaces was read a moment ago. The console's user may have stored since, or his console may have
// lost its mix, so that is looked at once more. Nothing goes that the question hasn't named, and nothing
// later on, if there is no answer.
void AskUser2Sync::accept() {
    const bool withLibraries = libraries->isChecked(), fetches = !toConsole->isChecked();
    if ((!withLibraries && !fetches) || comesAnyway()) return QDialog::accept();
    if (okRests || !memory()->MAPI_xtnd(nullptr) || !consoleAnswers(*memory())) return;
    const bool needsMix = fetches && (!seen.contents().hasMix || thereIsAMix());
    const unsigned parts =
        (needsMix ? IMemAPIxtnd::ItsMix : 0u) | (withLibraries ? IMemAPIxtnd::ItsEntries : 0u);
    const auto goOn = [=, this, named = named, wereKnown = bool(seen.contents().entries)](bool isAnswered) {
        // What was named as perhaps another one may go. But if nothing could be named yet, that is done
        // first.
        const LibraryEntries more =
            without(wereKnown ? loss().value_or(TransferLoss()).entries : allNamed(), named);
        if (isAnswered && more.empty() && (!needsMix || thereIsAMix())) return QDialog::accept();
        news = !isAnswered                  ? notDone
               : more.empty() || !wereKnown ? "There is news since OK was pressed." // or it is known only now
                                            : QString("New since OK was pressed: %1.").arg(listOf(more));
        // The second half of a double click means what stood there before.
        letOkRest();
        QTimer::singleShot(QApplication::doubleClickInterval(), okRests.get(), [this] {
            okRests.reset();
            showConsequence();
        });
    };
    news.clear();
    letOkRest();
    seen.lookOnceMore(*memory(), okRests.get(), parts, goOn);
}

void AskUser2Sync::letOkRest() {
    okRests = std::make_unique<QObject>();
    showConsequence();
}

// The console's live mix can't be saved here first, so Return doesn't replace it. Nor does it fetch an
// empty mix, or one that has hardly been begun since the console lost its own.
void AskUser2Sync::showConsequence() {
    if (!memory()) return;
    replaced->setText(consequence());
    named = allNamed();
    buttons->button(QDialogButtonBox::Ok)->setEnabled(consoleAnswers(*memory()) && !okRests);
    const bool isHarmless = !toConsole->isChecked() && thereIsAMix();
    buttons->button(isHarmless ? QDialogButtonBox::Ok : QDialogButtonBox::Cancel)->setDefault(true);
}

// All that goes, or may go unseen.
LibraryEntries AskUser2Sync::allNamed() const {
    auto [all, uncompared] = loss().value_or(TransferLoss());
    for (const auto& [library, numbers] : uncompared) {
        std::vector<int>& its = all[library];
        its.insert(its.end(), numbers.begin(), numbers.end());
        std::ranges::sort(its);
    }
    return all;
}

// Whoever has chosen nothing else than was proposed needn't wait for a transfer.
bool AskUser2Sync::comesAnyway() const {
    return isProposed && isLinked(*memory()) && toPc->isChecked() && !libraries->isChecked();
}

// Nothing while the console's entries aren't known yet.
std::optional<TransferLoss> AskUser2Sync::loss() const {
    if (!libraries->isChecked()) return TransferLoss();
    if (!seen.contents().entries) return {};
    SessionEntries here = entriesHere(*memory());
    // Offline nobody tells of others, but one that the console's user has stored since the question was put
    // is his own.
    if (!isLinked(*memory())) here.others = seen.storedSinceFirstLook();
    return lossOf(toConsole->isChecked(), here, *seen.contents().entries);
}

QString AskUser2Sync::consequence() const {
    if (comesAnyway()) {
        const bool agrees =
            memory()->MAPI_online() & (Online::InStep | Online::Comparing | Online::MixAgrees);
        return consequenceOfFollowing(agrees ? QString()
                                             : memory()->MAPI_qself()->property("difference").toString());
    }
    const TDocuSaveLoad* const session = sessionOf(*memory());
    return consequenceOf({.toConsole = toConsole->isChecked(),
                          .withLibraries = libraries->isChecked(),
                          .withHouse = house->isChecked(),
                          .consoleAnswers = consoleAnswers(*memory()),
                          .isLinked = isLinked(*memory()),
                          .okIsPressed = bool(okRests),
                          .news = news,
                          .why = whyApart(*memory()),
                          .there = seen.contents(),
                          .here = entriesHere(*memory()),
                          .loss = loss(),
                          .session = nameHere(),
                          .isSaved = session && session->DSL_documentSaved(),
                          .isUnsaved = session && session->DSL_documentDirty()});
}

QString AskUser2Sync::nameHere() const {
    TDocuSaveLoad* const session = sessionOf(*memory());
    return session ? '"' + QFileInfo(session->DSL_documentName()).completeBaseName() + '"' : "this session";
}

// ---- What follows

Result AskUser2Sync::fetch() {
    if (comesAnyway()) return S_OK;
    const auto areApart = [](const IMemAPI& api) { return bool(api.MAPI_online() & Online::Apart); };
    const auto clashing = [withLibraries = libraries->isChecked()](IMemAPI& api) {
        return withLibraries ? entriesHere(api).others : LibraryEntries();
    };
    const auto take = [=, self = QPointer(this), wereApart = areApart(*memory()), hadMix = hasSeenMix(),
                       named = clashing(*memory())]() -> Result {
        if (!self) return E_ABORT;
        IMemAPI& api = *self->memory();
        // While the question about saving stood, the console may have lost its mix, or some entries have
        // turned out to be others there.
        const bool mayBeLost = hadMix && !self->hasSeenMix();
        const LibraryEntries more = without(clashing(api), named);
        if (mayBeLost || !more.empty() || (!wereApart && areApart(api))) {
            UserDialogs::current().hint("Nothing was fetched: " +
                                        (mayBeLost      ? "the console may have lost its mix"
                                         : more.empty() ? "the status line tells why"
                                                        : "this session would also lose " + listOf(more)));
            return S_OK; // what is here is whole, and keeps its file
        }
        const bool comesByItself = !(api.MAPI_online() & Online::Wanted) && !self->libraries->isChecked();
        if (!comesByItself) return self->transfer(false);
        switchOnline(api, true);
        return S_OK;
    };
    TDocuSaveLoad* const session = sessionOf(*memory());
    return session ? session->DSL_replaceContents(parentWidget(), take) : take();
}

Result AskUser2Sync::transfer(bool up) {
    const unsigned options = (selection || libraries->isChecked() ? 0u : IMemAPIxtnd::WithoutLibraries) |
                             (up && house->isChecked() ? IMemAPIxtnd::WithHouse : 0u);
    Transfer all(*memory(), *this, {selection, up, options});
    running = &all;
    return all.run();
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

void tellThatNoneAnswers(const IMemAPI& memory) {
    UserDialogs::current().hint(memory.MAPI_online() & Online::OtherDevice
                                    ? "The console has another device number"
                                    : "No answer from the console");
}

// A user who has gone offline is told so beside the pointer: nobody looks at the status line then, and all
// faders still move.
void switchOnlineByHand(AddOn& addOn, bool on) {
    IMemAPI& memory = *addOn.memory();
    if (on && !consoleAnswers(memory)) tellThatNoneAnswers(memory);
    if (on && memory.MAPI_online() & Online::Apart) {
        if (consoleAnswers(memory)) openSyncDialog(addOn, true);
        return;
    }
    switchOnline(memory, on);
    if (!on) UserDialogs::current().hint("Offline Edit: nothing done here is heard");
}

#include "moc_syncdialog.cpp"
