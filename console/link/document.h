#pragma once

#include "utilities/docusaveload.h"

#include <QObject>
#include <QTimer>

#include <atomic>

class CorvanIMemAPI;

// The memory's face towards Qt: its signals, the watch over the console, and the document that the user
// saves.
//
// Lives on the GUI thread, and signals are emitted there only; operations marked with "any thread" get there
// by themselves.
class CorvanIMemAPIQObject : public QObject, public NS_Utilities::TDocuSaveLoad {
    Q_OBJECT

public:
    explicit CorvanIMemAPIQObject(CorvanIMemAPI& api);

    // Any thread.
    void markChanged() { changed = true; }
    void consoleResponded();
    void emitOnlineChanged();
    void emitFrequentServiceEvent();
    void emitStartSynchronize();
    void emitSynchronized();
    void emitLibRecalled(int kind, int channel, int entry);
    void emitLibAttrChanged(int kind, int channel, int entry);

    // -- the document --
    enum Format { EditorFile = 0, ConsoleFile = 1, SessionFormat = 2 };
    QString DSL_caption() override;
    void DSL_newDocument() override;
    void DSL_setDocumentDirty(bool on) override;
    bool DSL_documentDirty() const override { return changed; }
    Result DSL_saveToStream(QDataStream& stream, int format) override;
    Result DSL_loadFromStream(QDataStream& stream, int format) override;
    Result DSL_loadTest(QDataStream& stream, int format) override;
    void DSL_clearDocument(int format) override;
    void DSL_setDocumentName(const QString& path) override;
    const char* DSL_applicationName() override;

    bool eventFilter(QObject* watched, QEvent* event) override;

signals:
    void onlineChanged(bool online);
    void frequentServiceEvent();
    void startSynchronize();
    void synchronized();
    void libRecalled(int kind, int channel, int entry);
    void libAttrChanged(int kind, int channel, int entry);

public slots:
    void toggleBlinkOnOffState();
    void consoleNotResponding();
    void doKillUndo(int);
    void doFrequencyChangedNotifications(int);
    void doModelNameChange(int);
    void doUpdateModel();
    void doReleaseSelf();

private:
    template <class Action> void onGui(Action action);

    CorvanIMemAPI& api;
    QTimer watch;
    QTimer modelUpdate;
    std::atomic<bool> changed = false;
};
