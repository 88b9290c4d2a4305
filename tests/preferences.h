#pragma once

#include "platform/preferences.h"
#include "platform/services.h"

#include <QMap>
#include <QVariant>

// The preferences that a test sets; all others hold `unset`. No console has been heard yet.
struct FakePreferences : IPrefsQuery {
    explicit FakePreferences(const QVariant& unset = {}, const QMap<int, QVariant>& values = {})
        : unset(unset)
        , values(values) {}

    QVariant PQ_get(int id) override {
        return values.value(id, id == preference::ConsoleMaker ? QVariant(0) : unset);
    }
    QUuid PQ_getUuid(bool) override { return {}; }
    Result PQ_set(int id, const QVariant& value) override { return values[id] = value, S_OK; }
    Result PQ_queryHost(void**) override { return E_FAIL; }
    Result PQ_save(QDataStream&, int) override { return S_OK; }
    Result PQ_load(QDataStream&, int) override { return S_OK; }
    Result PQ_readSettings(QSettings&) override { return S_OK; }
    Result PQ_writeSettings(QSettings&) override { return S_OK; }
    Result PQ_selectSet(bool) override { return S_OK; }

    const QVariant unset;
    QMap<int, QVariant> values;
};
