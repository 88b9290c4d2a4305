#pragma once

#include "platform/appserver.h"
#include "platform/services.h"

#include <QMap>
#include <QObject>

#include <array>
#include <functional>
#include <mutex>
#include <set>

// The editor's numbered preferences: two sets over common defaults. Any thread may ask and set.
class EditorIPrefsQuery : public IPrefsQuery {
public:
    // The host is asked for its own preferences through the first call. The second one keeps what has been
    // set, on the GUI thread.
    explicit EditorIPrefsQuery(
        std::function<Result(void** out)> queryHost = {}, std::function<void()> keep = [] {});

    QVariant PQ_get(int id) override;
    QUuid PQ_getUuid(bool output) override;
    Result PQ_set(int id, const QVariant& value) override;
    Result PQ_queryHost(void** out) override;
    // Mode 1 adds the ports.
    Result PQ_save(QDataStream& stream, int mode) override;
    Result PQ_load(QDataStream& stream, int mode) override;
    Result PQ_readSettings(QSettings& settings) override;
    Result PQ_writeSettings(QSettings& settings) override;
    Result PQ_selectSet(bool second) override;

    // Writes what has been set since the last time, and leaves the rest to others: a second editor may have
    // changed it.
    void writeChanges(QSettings& settings);

private:
    void store(int id, const QVariant& value);
    bool isUnkept(int id);

    std::function<Result(void**)> queryHost;
    std::mutex guard;
    std::array<QMap<int, QVariant>, 2> sets;
    int current = 0;
    std::set<int> changed;
    QObject context;
    CoalescedCall keep;
};
