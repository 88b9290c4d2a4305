#pragma once

#include <QObject>
#include <QTimer>

#include <atomic>

class CorvanIMemAPI;

// The memory's face towards Qt: its signals, the watch over the console, and the document that the user
// saves.
//
// Lives on the GUI thread, and signals are emitted there only; operations marked with "any thread" get there
// by themselves.
class CorvanIMemAPIQObject : public QObject {
    Q_OBJECT

public:
    explicit CorvanIMemAPIQObject(CorvanIMemAPI& api);

    // Any thread.
    void markChanged() { dirty = true; }
    void consoleResponded();
    void emitOnlineChanged();
    void emitFrequentServiceEvent();
    void emitStartSynchronize();
    void emitSynchronized();
    void emitLibRecalled(int kind, int channel, int entry);
    void emitLibAttrChanged(int kind, int channel, int entry);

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
    std::atomic<bool> dirty = false;
};
