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

QString adviceFor(Result code, bool ended) {
    switch (code) {
    case kConsoleStartsUp:
    case kConsoleLoads:
        return "Console is busy. Please try again later.";
    case kPasswordsDiffer:
        return "Admin Password is wrong. Please confirm it.";
    default:
        return ended ? "Some data transfer was not complete."
                     : "Please ensure that your cables are connected.";
    }
}

// The things that a transfer of all replaces, in the words of a question.
constexpr struct {
    int library;
    const char* entry;
} kinds[] = {
    {kSceneLibrary, "scene"},
    {kInputChannelLibrary, "input channel preset"},
    {kOutputChannelLibrary, "output channel preset"},
    {kInputEQLibrary, "input EQ preset"},
    {kOutputEQLibrary, "output EQ preset"},
    {kDynamicsLibrary, "dynamics preset"},
    {kGEQLibrary, "GEQ preset"},
    {kEffectLibrary, "effect preset"},
};

TDocuSaveLoad* sessionOf(const IMemAPI& memory) { return dynamic_cast<TDocuSaveLoad*>(memory.MAPI_qself()); }

SessionEntries entriesHere(IMemAPI& memory) {
    IMemAPIxtnd* const extended = memory.MAPI_xtnd(nullptr);
    return extended ? extended->MAPI_entriesHere() : SessionEntries();
}

std::optional<PartingReason> whyApart(IMemAPI& memory) {
    IMemAPIxtnd* const extended = memory.MAPI_xtnd(nullptr);
    return extended ? extended->MAPI_whyApart() : std::nullopt;
}

// What needs no transfer, or wouldn't come by one either.
QString comingTo(const IMemAPI& memory) {
    const bool agrees = memory.MAPI_online() & (Online::InStep | Online::Comparing | Online::MixAgrees);
    const QString missing = agrees ? QString() : memory.MAPI_qself()->property("difference").toString();
    return "Online the console's mix comes by itself" +
           (missing.isEmpty() ? "." : ", as far as the editor can follow.\nNot in step: " + missing) +
           "\nScenes and presets stay.";
}

QString counted(std::size_t entries, const char* one) {
    return QString("%1 %2%3").arg(entries).arg(one, entries == 1 ? "" : "s");
}

// " (1 scene, 41 presets)", once they are known.
QString countOf(const std::optional<LibraryEntries>& entries) {
    if (!entries) return {};
    std::size_t scenes = 0, presets = 0;
    for (const auto& [library, numbers] : *entries)
        (library == kSceneLibrary ? scenes : presets) += numbers.size();
    return " (" + counted(scenes, "scene") + ", " + counted(presets, "preset") + ")";
}

// "scene #005", "scenes #005, #006 and 3 more"
QString namesOf(const std::vector<int>& scenes) {
    constexpr std::size_t named = 3;
    QStringList names;
    for (const int scene : scenes | std::views::take(named)) names << QString::asprintf("#%03d", scene);
    return (scenes.size() == 1 ? "scene " : "scenes ") + names.join(", ") +
           (scenes.size() > named ? QString(" and %1 more").arg(scenes.size() - named) : "");
}

// "scene #005, 41 input channel presets"
QString listOf(const LibraryEntries& entries) {
    QStringList names;
    for (const auto& [library, entry] : kinds)
        if (const auto found = entries.find(library); found != entries.end())
            names << (library == kSceneLibrary ? namesOf(found->second)
                                               : counted(found->second.size(), entry));
    return names.join(", ");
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
    replaced->setMinimumHeight(12 * replaced->fontMetrics().lineSpacing());
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addLayout(choices);
    all->addWidget(replaced);
    all->addWidget(buttons);
    all->setSizeConstraint(QLayout::SetFixedSize);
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
    if (!memory() || shown) return S_OK;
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
    if (shown || selection) return;
    if (!consoleAnswers(*memory())) {
        if (okRests && news.isEmpty()) news = notDone;
        look.reset();
        okRests.reset();
        there = {};
        firstEntries.reset();
    }
    lookAtConsole();
    showConsequence();
}

// Until each answer has come. While the two are apart nobody tells what the console's user stores, or that he
// begins a mix, so it is looked at again and again. Online that would keep all else from being compared.
void AskUser2Sync::lookAtConsole() {
    IMemAPIxtnd* const extended = memory()->MAPI_xtnd(nullptr);
    if (!extended || !consoleAnswers(*memory()) || look || okRests) return;
    const bool isTold = isLinked(*memory());
    const unsigned parts = (isTold && there.hasMix ? 0u : IMemAPIxtnd::ItsMix) |
                           (isTold && there.entries && !areEntriesOld ? 0u : IMemAPIxtnd::ItsEntries);
    if (!parts) return;
    areEntriesOld = false;
    look = std::make_unique<QObject>();
    extended->MAPI_lookAtConsole(look.get(), parts, [=, this](const ConsoleContents& seen) {
        look.reset();
        areEntriesOld |= parts & IMemAPIxtnd::ItsEntries && !seen.entries;
        if (okRests && parts & IMemAPIxtnd::ItsMix) there.hasMix.reset(); // OK waits for this answer
        learn(seen);
        showConsequence();
    });
}

void AskUser2Sync::learn(const ConsoleContents& seen) {
    if (seen.hasMix) {
        there.hasMix = seen.hasMix;
        there.lacksOurs = seen.lacksOurs;
    }
    if (seen.entries) there.entries = seen.entries;
    if (!firstEntries) firstEntries = there.entries;
}

bool AskUser2Sync::thereIsAMix() const {
    return there.hasMix.value_or(isLinked(*memory())) && !there.lacksOurs;
}

// ---- OK

// What OK replaces was read a moment ago. The console's user may have stored since, or his console may have
// lost its mix, so that is looked at once more. Nothing goes that the question hasn't named, and nothing
// later on, if there is no answer.
void AskUser2Sync::accept() {
    const bool withLibraries = libraries->isChecked(), fetches = !toConsole->isChecked();
    if ((!withLibraries && !fetches) || comesAnyway()) return QDialog::accept();
    IMemAPIxtnd* const extended = memory()->MAPI_xtnd(nullptr);
    if (okRests || !extended || !consoleAnswers(*memory())) return;
    const bool needsMix = fetches && (!there.hasMix || thereIsAMix());
    // Over a MIDI cable it takes a while to see what the mix is. If that look isn't over yet, it will do.
    // Dropped, its answer would still fill the cable.
    const bool isLooking = needsMix && look && !(there.hasMix && isLinked(*memory()));
    const bool asksForMix = needsMix && !isLooking;
    if (!isLooking) look.reset();
    const unsigned parts =
        (asksForMix ? IMemAPIxtnd::ItsMix : 0u) | (withLibraries ? IMemAPIxtnd::ItsEntries : 0u);
    const auto goOn = [=, this, named = named, wereKnown = bool(there.entries)](const ConsoleContents& seen) {
        learn(seen);
        const bool isOld = there.hasMix && !there.entries; // and never says which entries it has
        const bool isAnswered =
            (!needsMix || (asksForMix ? seen : there).hasMix) && (!withLibraries || seen.entries || isOld);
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
    extended->MAPI_lookAtConsole(okRests.get(), parts, goOn);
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
    if (!there.entries) return {};
    SessionEntries here = entriesHere(*memory());
    // Offline nobody tells of others, but one that the console's user has stored since the question was put
    // is his own.
    if (!isLinked(*memory())) here.others = without(*there.entries, *firstEntries);
    return lossOf(toConsole->isChecked(), here, *there.entries);
}

QString AskUser2Sync::consequence() const {
    if (comesAnyway()) return comingTo(*memory());
    const bool sends = toConsole->isChecked(), withLibraries = libraries->isChecked();
    QStringList told;
    if (!consoleAnswers(*memory())) told << "No answer from the console.";
    if (!news.isEmpty())
        told << news;
    else if (okRests && consoleAnswers(*memory()))
        told << "Looking at the console once more.";
    const auto why = whyApart(*memory());
    if (why) {
        const QString words = wordsFor(*why);
        told << words[0].toUpper() + words.mid(1) + '.';
    }
    if (there.hasMix == false)
        told << "The console's mix is empty.";
    else if (there.lacksOurs)
        told << "The console still lacks most of the mix here.";
    else if (there.hasMix && !isLinked(*memory()))
        told << "There is a mix at the console.";
    else if (!there.hasMix && !okRests && consoleAnswers(*memory()) && why && why->mixIsLost)
        told << "Looking whether it has its mix back.";
    told << (sends ? QString("What is heard changes to %1 at once.").arg(nameHere())
                   : "What is heard stays as it is.");
    const std::optional<TransferLoss> lost = loss();
    if (!lost)
        told << QString("Which scenes %1 loses isn't known yet.").arg(sends ? "the console" : "this session");
    else if (!lost->entries.empty())
        told
            << QString(sends ? "The console loses %1." : "This session loses %1.").arg(listOf(lost->entries));
    if (lost && !lost->uncompared.empty())
        told << QString("Not compared yet, so they may differ: %1.").arg(listOf(lost->uncompared));
    const auto replacedEntries = [&] {
        return sends ? there.entries : std::optional(entriesHere(*memory()).all);
    };
    told << QString("Replaced %1: mix, %2%3.")
                .arg(sends ? "there" : "here",
                     withLibraries ? "libraries" + countOf(replacedEntries()) + ", " : QString(),
                     sends ? "patches, 48V, recall safe, mute safe, output delays and polarity, monitor, "
                             "all MIDI settings, user-defined keys, preferences"
                           : "the console's set-up");
    if (sends)
        told << QString("House settings %1: clock, digital slots, cascade, output levels, talkback, pan law, "
                        "ports of stage boxes, gains and 48V of new ones, the guest's rights.")
                    .arg(house->isChecked() ? "replaced" : "stay");
    if (sends && !house->isChecked() && why && why->mixIsLost)
        told << "If the console has lost these as well, tick House Settings.";
    if (!withLibraries) told << "Scenes and presets stay.";
    if (sends) return (told << "Nothing takes that back.").join('\n');
    const TDocuSaveLoad* const session = sessionOf(*memory());
    if (session && session->DSL_documentSaved())
        told << QString("The next save keeps the file %1 beside the new one.").arg(nameHere());
    if (session && session->DSL_documentDirty()) told << "What isn't saved yet can be saved first.";
    return told.join('\n');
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
    const auto take = [=, self = QPointer(this), wereApart = areApart(*memory()),
                       hadMix = there.hasMix && thereIsAMix(), named = clashing(*memory())]() -> Result {
        if (!self) return E_ABORT;
        IMemAPI& api = *self->memory();
        // While the question about saving stood, the console may have lost its mix, or some entries have
        // turned out to be others there.
        const bool mayBeLost = hadMix && !(self->there.hasMix && self->thereIsAMix());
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
    const bool withHouse = toConsole && house->isChecked();
    IMemAPI& api = *memory();
    const bool wasLinked = isLinked(api);
    const QPointer self(this);
    const Result ended = extended->MAPI_synchronize(selection.get(), toConsole,
                                                    (withLibraries ? 0u : IMemAPIxtnd::WithoutLibraries) |
                                                        (withHouse ? IMemAPIxtnd::WithHouse : 0u),
                                                    this, &status, &dialog);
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
    if (code != kPasswordsDiffer)
        return UserDialogs::current().warn(parentWidget(), windowTitle(), text), false;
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
