#pragma once

#include "console/link/corvanimemapi.h"
#include "console/link/files/sessionfiles.h"
#include "console/link/sleepwatch.h"
#include "console/link/sync/changenotice.h"
#include "platform/appserver.h"
#include "utilities/docusaveload.h"

#include <QMessageBox>
#include <QObject>
#include <QPointer>
#include <QTimer>

#include <atomic>

// The memory's face towards Qt: its signals, the watch over the console, and the document that the user
// saves.
//
// Lives on the GUI thread, and signals are emitted there only; operations marked with "any thread" get there
// by themselves.
class CorvanIMemAPIQObject : public QObject, public NS_Utilities::TDocuSaveLoad {
    Q_OBJECT
    // Names what differs between editor and console, or why they have parted, if that is known.
    Q_PROPERTY(QString difference READ difference)
    // Tells for a while which change made here didn't get to the console, or what undo couldn't bring back.
    Q_PROPERTY(QString notice READ notice)
    Q_PROPERTY(QString news READ news) // the notice, if that is of no trouble

public:
    explicit CorvanIMemAPIQObject(CorvanIMemAPI& api);
    ~CorvanIMemAPIQObject() override { delete failure; }

    // Runs an action on the GUI thread: now, when this is it.
    template <class Action> void onGui(Action action) {
        if (onGuiThread())
            action();
        else
            postToGui(this, action);
    }

    // Any thread.
    void markChanged(bool on = true) { changed = on; }
    void consoleResponded();
    void otherDeviceResponded(int device);
    void lookForSleep() { sleep.look(); }
    void emitOnlineChanged();
    void emitFrequentServiceEvent() { emitOnGui(&CorvanIMemAPIQObject::frequentServiceEvent); }
    void emitStartSynchronize() { emitOnGui(&CorvanIMemAPIQObject::startSynchronize); }
    void emitSynchronized() { emitOnGui(&CorvanIMemAPIQObject::synchronized); }
    void emitLibRecalled(int kind, int entry, int channel);
    void emitLibAttrChanged(int kind, int entry, int target);
    // Has the entries that came from a file sent, once no more come for a while.
    void scheduleSelectiveReception();
    // Shows what the console hasn't done. The user may go on working.
    void tellFailure(const QString& what, Result why);
    // Names the changes that undo has left out. Under the lock.
    void tellLeftOut(const QString& what);
    // Names for a moment what it has changed, which may be in no window that is open. Under the lock.
    void tellBroughtBack(const QString& what);
    // Names a setting that wasn't turned, until it is or something else is told. Under the lock.
    void tellThatItStays(const ParamAddress& setting, const QString& why);
    void actDone(const ParamAddress& setting = {}); // an act of this user, on a setting or on many
    // The console's user has replaced or removed this entry. Under the lock.
    void entryIsGone(const RecordNumber& entry, std::span<const std::byte> record);
    void forgetGone(); // for another session; under the lock
    // Names what a file or the console lacks. Under the lock.
    void tellLacking(const QString& what);

    // -- the document --
    void DSL_newDocument() override;
    Result DSL_discardCurrentDocument(QWidget* parent, int arg) override;
    void DSL_setDocumentName(const QString& path) override;
    void DSL_setDocumentDirty(bool on) override;
    bool DSL_documentDirty() const override { return changed; }
    Result DSL_saveToStream(QDataStream& stream, int format) override;
    Result DSL_loadFromStream(QDataStream& stream, int format) override { return files.load(stream, format); }
    Result DSL_loadTest(QDataStream& stream, int format) override;
    void DSL_clearDocument(int format) override;

    QString difference() const;
    QString notice() const;
    QString news() const;
    bool eventFilter(QObject* watched, QEvent* event) override { return api.watchInput(watched, event); }

signals:
    void onlineChanged(bool online);
    void frequentServiceEvent();
    void startSynchronize();
    void synchronized();
    void libRecalled(int kind, int entry, int channel);
    void libAttrChanged(int kind, int entry, int target);

public slots:
    void toggleBlinkOnOffState() { api.toggleBlinkState(); }
    void consoleNotResponding();
    void doKillUndo(int) { api.MAPI_flushUndoBuffers(); }
    void doFrequencyChangedNotifications(int) { api.MAPI_forceRecursiveUpdate(nullptr); }
    void doModelNameChange(int);
    void doUpdateModel();
    void startSelectiveBulkReception();

    // -- an interface for others: nothing in this program calls these --
    void doReleaseSelf() { api.Release(); }

private:
    QString stillToCome() const override;
    bool takesLastCopy() override;
    void olderFileKept(const QString& name) override;
    void savedAs(const QString& name) override;
    template <class Signal> void emitOnGui(Signal signal) {
        onGui([=, this] {
            ApiLock::assertNoneHeld("Telling the windows");
            (this->*signal)();
        });
    }

    void sendPendingEntries();
    void finishSending(QWidget* parent);

    CorvanIMemAPI& api;
    SessionFiles files{api};
    SleepWatch sleep{api};
    QTimer watch;
    int otherDevice = 0; // of a console that isn't meant
    QTimer modelUpdate;
    QTimer selectiveReception;
    QPointer<QMessageBox> failure; // the one that is shown
    QStringList failures;          // what it is about
    std::atomic<bool> changed = false;
    // Entries that the console's user has replaced or removed, as they last were
    using Gone = std::set<std::pair<RecordNumber, QByteArray>>;
    Gone goneBeforeSave; // which the file may still have

    // Under the lock
    std::pair<Notices::Clock::time_point, QString> changesThatDidNotLast() const;
    QString lackingNewer() const;
    Notices leftOut, broughtBack, staying;
    Notices awaited, lacking, olderKept; // about files
    Gone gone;                           // since the last save began
    std::set<SharedItem> newerThere;     // than in the file
    std::chrono::steady_clock::time_point savedAt{};
};
