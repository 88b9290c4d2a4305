#include "console/link/document.h"

#include "console/link/settingname.h"
#include "console/link/sync/agreement.h"
#include "console/link/sync/librarylink.h"
#include "console/link/sync/synchronizer.h"
#include "console/SourceFiles/recordlayout.h"
#include "platform/services.h"
#include "platform/workspace.h"
#include "utilities/input.h"
#include "utilities/transferprogress.h"
#include "utilities/userdialogs.h"

#include <QApplication>
#include <QEventLoop>
#include <QFileInfo>

#include <algorithm>
#include <array>
#include <functional>

namespace {

using Clock = std::chrono::steady_clock;

// The first ones, and how many there are besides.
QStringList shortened(const QStringList& texts, const QString& besides) {
    constexpr qsizetype most = 8;
    QStringList shown = texts.first(std::min(texts.size(), most));
    if (texts.size() > most) shown << besides.arg(texts.size() - most);
    return shown;
}

} // namespace

CorvanIMemAPIQObject::CorvanIMemAPIQObject(CorvanIMemAPI& api)
    : api(api) {
    DSL_registerExtension(".KTD", "Editor File");
    DSL_registerExtension(".TVC", "Console File");
    connect(&watch, &QTimer::timeout, this, &CorvanIMemAPIQObject::consoleNotResponding);
    watch.start(api.times.consoleSilence);
    modelUpdate.setSingleShot(true);
    connect(&modelUpdate, &QTimer::timeout, this, &CorvanIMemAPIQObject::doUpdateModel);
    selectiveReception.setSingleShot(true);
    connect(&selectiveReception, &QTimer::timeout, this, &CorvanIMemAPIQObject::startSelectiveBulkReception);
}

void CorvanIMemAPIQObject::consoleResponded() {
    onGui([this] {
        watch.start();
        api.switchOnline(Online::Answers, Online::OtherDevice);
        emitOnlineChanged();
    });
}

// Another console at the same cable is of interest only where the right one doesn't answer.
void CorvanIMemAPIQObject::otherDeviceResponded(int device) {
    onGui([=, this] {
        if (api.MAPI_online() & Online::Answers) return;
        otherDevice = device;
        watch.start();
        api.switchOnline(Online::OtherDevice, 0);
    });
}

void CorvanIMemAPIQObject::consoleNotResponding() {
    // A block may keep a slow cable busy for longer than this, and so may all that the console has to tell.
    if (api.synchronizer().running() ? api.wasHeardLately() : api.isArriving()) return;
    api.switchOnline(0, Online::Answers | Online::OtherDevice);
    emitOnlineChanged();
}

// These changes are told amid operations, under the API lock, where no window may do anything. So the signals
// wait.
void CorvanIMemAPIQObject::emitOnlineChanged() {
    postToGui(this, [this] { emit onlineChanged(api.fullyOnline()); });
}

void CorvanIMemAPIQObject::emitLibRecalled(int kind, int entry, int channel) {
    postToGui(this, [=, this] { emit libRecalled(kind, entry, channel); });
}

void CorvanIMemAPIQObject::emitLibAttrChanged(int kind, int entry, int target) {
    postToGui(this, [=, this] { emit libAttrChanged(kind, entry, target); });
}

void CorvanIMemAPIQObject::tellFailure(const QString& what, Result why) {
    onGui([=, this] {
        QString reason;
        api.MAPI_translateErrorCode(why, &reason);
        const QString text = what + QStringLiteral("\n") + reason;
        // One window tells of all failures while it is open.
        if (!failure) failures.clear();
        if (!failures.contains(text)) failures << text;
        const QString shown = shortened(failures, "... and %1 more").join("\n\n");
        if (failure) {
            failure->setText(shown);
            return failure->raise();
        }
        // The window stays in front of the main window, whatever is clicked there.
        failure = new QMessageBox(QMessageBox::Warning, DSL_caption(), shown, QMessageBox::Ok,
                                  api.MAPI_workspace(nullptr));
        failure->setTextFormat(Qt::PlainText);
        failure->setAttribute(Qt::WA_DeleteOnClose);
        failure->setAttribute(Qt::WA_ShowWithoutActivating); // somebody may be typing
        failure->setWindowModality(Qt::NonModal);
        failure->show();
    });
}

QString CorvanIMemAPIQObject::difference() const {
    if (!(api.MAPI_online() & Online::OtherDevice)) return api.agreement().difference();
    return QStringLiteral("%1, see MIDI Ports and Preferences").arg(otherDevice + 1);
}

// Of acts the newest is told. What else is said of files waits until that was read.
QString CorvanIMemAPIQObject::notice() const {
    const ApiLocker lock(api.mutex());
    std::array ofActs{leftOut.told(), broughtBack.told(), awaited.told(), changesThatDidNotLast()};
    std::ranges::sort(ofActs, std::greater());
    for (const auto& [at, text] : ofActs)
        if (!text.isEmpty()) return text;
    for (const QString& text : {lacking.text(), lackingNewer()})
        if (!text.isEmpty()) return text;
    return olderKept.text();
}

QString CorvanIMemAPIQObject::news() const {
    const ApiLocker lock(api.mutex());
    const QString told = broughtBack.text();
    return told == notice() ? told : QString();
}

std::pair<Clock::time_point, QString> CorvanIMemAPIQObject::changesThatDidNotLast() const {
    const auto lostAt = api.agreement().changeNotice().toldAt(), staysAt = staying.toldAt();
    QStringList texts{staying.text(), api.agreement().notice()};
    if (lostAt > staysAt) texts.swapItemsAt(0, 1);
    texts.removeAll(QString());
    return {std::max(lostAt, staysAt), texts.join(". ")};
}

// Some may have been found to be the same since the save.
QString CorvanIMemAPIQObject::lackingNewer() const {
    if (Clock::now() > savedAt + 2 * api.times.notice || newerThere.empty()) return {};
    std::set<SharedItem> newer = api.agreement().newerThere();
    std::erase_if(newer, [this](const SharedItem& each) { return !newerThere.contains(each); });
    return newer.empty() ? QString() : "The file lacks the console's newer " + namesOf(newer);
}

void CorvanIMemAPIQObject::entryIsGone(const RecordNumber& entry, std::span<const std::byte> record) {
    gone.emplace(entry, QByteArray(reinterpret_cast<const char*>(record.data()), qsizetype(record.size())));
}

void CorvanIMemAPIQObject::forgetGone() {
    gone.clear();
    goneBeforeSave.clear();
}

// A copy for each that went would only fill the folder: the file may never have had it, and it may be here
// again or in the last file that was kept. What was stored, edited, retitled or moved since the last save
// still has its number, its title or its values there.
bool CorvanIMemAPIQObject::takesLastCopy() {
    {
        const ApiLocker lock(api.mutex());
        goneBeforeSave.merge(std::exchange(gone, {}));
    }
    if (goneBeforeSave.empty()) return false;
    const auto saved = SessionFiles::entriesIn(documentName);
    auto others = SessionFiles::entriesIn(olderBeside(documentName).first);
    others.merge(ConsoleData::entriesIn(files.consoleFile()));
    const auto isLastCopy = [&](const auto& entry) {
        const auto& [record, number] = entry;
        const auto isIt = [&](const auto& one) {
            const auto& [last, was] = one;
            const auto values = was.sliced(kRecordHeaderSize).chopped(4); // without the checksum
            const bool isAlike = record.startsWith(was.first(kRecordTitleSize)) ||
                                 record.mid(kRecordHeaderSize).startsWith(values);
            return last == number || (last.first == number.first && isAlike);
        };
        return !others.contains(record) && std::ranges::any_of(goneBeforeSave, isIt);
    };
    return saved.empty() || std::ranges::any_of(saved, isLastCopy);
}

void CorvanIMemAPIQObject::olderFileKept(const QString& name) {
    const ApiLocker lock(api.mutex());
    olderKept.tellOnly("The file as it was is kept as " + QFileInfo(name).fileName(), 3 * api.times.notice);
}

void CorvanIMemAPIQObject::savedAs(const QString& name) {
    const ApiLocker lock(api.mutex());
    tellLacking({}); // that was about the file before
    api.agreement().beganFile(QFileInfo(name).fileName());
}

void CorvanIMemAPIQObject::tellLeftOut(const QString& what) {
    leftOut.tellOnly(what, api.times.notice);
    broughtBack = staying = {};
}

void CorvanIMemAPIQObject::tellBroughtBack(const QString& what) {
    tellLeftOut({});
    broughtBack.tellOnly(what, api.times.notice / 10);
}

// Only the latest reason counts.
void CorvanIMemAPIQObject::tellThatItStays(const ParamAddress& setting, const QString& why) {
    actDone(setting);
    staying.tell({"%1 stays as it is: " + why, "%1 stay as they are: " + why}, settingName(setting),
                 api.times.notice, setting);
}

// What was told of the act before is read, but other settings that stay as they are still do so.
void CorvanIMemAPIQObject::actDone(const ParamAddress& setting) {
    leftOut = broughtBack = {};
    staying.forget([&](const Notices::About& about) { return about == Notices::About(setting); });
}

void CorvanIMemAPIQObject::tellLacking(const QString& what) { lacking.tellOnly(what, 2 * api.times.notice); }

// The console has said which model it is. This is told under the API lock, where no window may be opened.
void CorvanIMemAPIQObject::doModelNameChange(int) {
    api.modelChanged();
    if (api.fullyOnline() && !api.MAPI_isModel48(nullptr)) tellLacking("This console has no CH 33 to 48");
    modelUpdate.start(0);
}

// The windows are built for one model, so they are opened anew.
void CorvanIMemAPIQObject::doUpdateModel() {
    if (!api.MAPI_workspace(nullptr)) return;
    if (QApplication::activeModalWidget() || NS_Utilities::handsAtWork()) {
        modelUpdate.start(api.times.modelRetry);
        return;
    }
    IClientServices* const services = api.MAPI_cs();
    if (!services) return;
    api.MAPI_setIgnoreIntermediateChanges(true);
    services->CS_closeEditors(nullptr);
    services->CS_restoreEditorWindows(false);
    api.MAPI_setIgnoreIntermediateChanges(false);
}

// ---- The document

void CorvanIMemAPIQObject::DSL_newDocument() {
    api.MAPI_setIgnoreIntermediateChanges(true);
    if (DSL_discardCurrentDocument(api.MAPI_workspace(nullptr), 0) == S_OK && !DSL_documentDirty())
        DSL_clearDocument(SessionFiles::ConsoleFile);
    api.MAPI_setIgnoreIntermediateChanges(false);
}

void CorvanIMemAPIQObject::DSL_setDocumentName(const QString& path) {
    goneBeforeSave.clear();
    TDocuSaveLoad::DSL_setDocumentName(path);
}

void CorvanIMemAPIQObject::DSL_setDocumentDirty(bool on) {
    changed = on;
    if (on) return;
    onGui([this] {
        const ApiLocker lock(api.mutex());
        const bool edited = changed;
        api.applyModelPreference(); // no edit of the user
        changed = edited;
    });
}

// Told at once, and again by whoever asks whether the session may go. Until it is complete it counts as
// unsaved.
Result CorvanIMemAPIQObject::DSL_saveToStream(QDataStream& stream, int format) {
    {
        const ApiLocker lock(api.mutex());
        const QString missing = stillToCome();
        awaited.tellOnly(missing, api.times.notice);
        if (!missing.isEmpty()) markChanged();
    }
    const Result result = files.save(stream, format);
    if (result != S_OK) return result;
    const ApiLocker lock(api.mutex());
    newerThere = api.agreement().newerThere();
    savedAt = Clock::now();
    return result;
}

QString CorvanIMemAPIQObject::stillToCome() const {
    const ApiLocker lock(api.mutex());
    return api.agreement().awaitsEntries() || api.agreement().awaitsStore()
               ? QStringLiteral("Scenes or presets are still to come from the console: the file doesn't hold "
                                "them yet")
               : QString();
}

// The console would keep half of what was done, and differ from the file. If the rest takes long, the user
// sees how far it is and may leave it.
void CorvanIMemAPIQObject::finishSending(QWidget* parent) {
    const auto isPending = [this] {
        const ApiLocker lock(api.mutex());
        return api.libraryLink().hasPending();
    };
    if (isPending()) sendPendingEntries();
    const Outbox& outbox = api.outbox();
    const std::size_t first = outbox.done(), last = outbox.posted();
    const auto isDone = [&] { return outbox.done() >= last || !api.fullyOnline(); };
    if (isDone()) return;
    TransferProgress progress("What was done here is still being sent to the console.", "Leave the Rest",
                              int(last - first), parent);
    progress.setWindowTitle(DSL_caption());
    progress.setMinimumDuration(300);
    QEventLoop waiting; // ends with the program, too
    QTimer look;
    connect(&progress, &QProgressDialog::canceled, &waiting, &QEventLoop::quit);
    connect(&look, &QTimer::timeout, &waiting, [&] {
        progress.setValue(int(std::min(outbox.done(), last) - first));
        if (isDone()) waiting.quit();
    });
    look.start(20);
    waiting.exec();
}

// Files that library windows have open are closed with the session.
Result CorvanIMemAPIQObject::DSL_discardCurrentDocument(QWidget* parent, int arg) {
    NS_Utilities::finishTyping(); // in a library window, for one
    if (api.synchronizer().running()) return S_FALSE;
    finishSending(parent);
    if (!api.confirmCloseLibraryFiles(parent)) return E_ABORT;
    return TDocuSaveLoad::DSL_discardCurrentDocument(parent, arg);
}

// One damaged record must not cost the whole show, but the user is to know what will be missing.
Result CorvanIMemAPIQObject::DSL_loadTest(QDataStream& stream, int format) {
    QStringList refused;
    const Result result = files.test(stream, format, refused);
    if (refused.isEmpty()) return result;
    const QString question = QStringLiteral("A part of this file can't be read:\n\n%1\n\nOpen the rest? The "
                                            "file stays as it is; an older copy may still have all.")
                                 .arg(shortened(refused, "and %1 more").join('\n'));
    return UserDialogs::current().confirm(api.MAPI_workspace(nullptr), DSL_caption(), question) ? S_OK
                                                                                                : E_ABORT;
}

// After a new document or a console file the windows stay open; an editor file brings its own.
void CorvanIMemAPIQObject::DSL_clearDocument(int format) {
    CAppServer::PrepareForBusyAction();
    api.forgetLibraryWindows(); // or their windows would remind of unsaved files
    IClientServices* const services = api.MAPI_cs();
    if (services) services->CS_closeEditors(nullptr);
    api.leaveConsole();
    api.rebuild();
    DSL_setDocumentDirty(false);
    forgetFile();
    {
        const ApiLocker lock(api.mutex());
        awaited = {};
    }
    if (services && format == SessionFiles::ConsoleFile) services->CS_restoreEditorWindows(false);
}

#include "moc_document.cpp"
