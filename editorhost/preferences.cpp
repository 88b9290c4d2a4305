#include "editorhost/preferences.h"

#include "platform/preferences.h"
#include "platform/settings.h"
#include "platform/variantstream.h"

#include <vector>

namespace {

struct Number {
    int id;
    int value;
};
constexpr Number numbers[] = {
    {0, 0},   {1, 1},   {2, 1},  {3, 1},  {4, 1},  {10, 1}, {6, 1},  {7, 0},
    {5, 0},   {13, 1},  {14, 1}, {15, 1}, {16, 1}, {17, 0}, {22, 1}, {preference::DialsTurn, 0},
    {512, 0}, {513, 0}, {514, 1}};
constexpr int texts[] = {11, preference::InputPort, 12, preference::OutputPort};

QVariant defaultOf(int id) {
    for (const Number& number : numbers)
        if (number.id == id) return number.value;
    if (id == preference::InputPort || id == preference::OutputPort) return QUuid().toString();
    return {};
}

std::vector<int> streamed(int mode) {
    if (mode == 1) return {preference::InputPort, preference::OutputPort, 11, 12, preference::With48Inputs};
    return {preference::With48Inputs};
}

} // namespace

EditorIPrefsQuery::EditorIPrefsQuery(std::function<Result(void**)> queryHost, std::function<void()> keep)
    : queryHost(std::move(queryHost))
    , keep(&context, std::move(keep)) {}

QVariant EditorIPrefsQuery::PQ_get(int id) {
    const std::lock_guard lock(guard);
    const auto found = sets[current].constFind(id);
    return found != sets[current].constEnd() ? *found : defaultOf(id);
}

QUuid EditorIPrefsQuery::PQ_getUuid(bool output) {
    return QUuid(PQ_get(output ? preference::OutputPort : preference::InputPort).toString());
}

void EditorIPrefsQuery::store(int id, const QVariant& value) {
    const std::lock_guard lock(guard);
    sets[current].insert(id, value);
}

Result EditorIPrefsQuery::PQ_set(int id, const QVariant& value) {
    store(id, value);
    keep.request();
    return S_OK;
}

Result EditorIPrefsQuery::PQ_queryHost(void** out) { return out && queryHost ? queryHost(out) : E_FAIL; }

Result EditorIPrefsQuery::PQ_save(QDataStream& stream, int mode) {
    QMap<int, QVariant> values;
    {
        const std::lock_guard lock(guard);
        for (const int id : streamed(mode))
            if (sets[current].contains(id)) values.insert(id, sets[current][id]);
    }
    variantstream::writeMap(stream, values);
    return S_OK;
}

Result EditorIPrefsQuery::PQ_load(QDataStream& stream, int mode) {
    const QMap<int, QVariant> values = variantstream::readMap(stream);
    if (stream.status() != QDataStream::Ok) return E_FAIL;
    for (const int id : streamed(mode))
        if (values.contains(id)) store(id, values[id]);
    return S_OK;
}

Result EditorIPrefsQuery::PQ_readSettings(QSettings& settings) {
    for (const Number& number : numbers)
        store(number.id, settings.value(preferenceKey(number.id), PQ_get(number.id)).toInt());
    for (const int id : texts) store(id, settings.value(preferenceKey(id), PQ_get(id)).toString());
    return S_OK;
}

Result EditorIPrefsQuery::PQ_writeSettings(QSettings& settings) {
    for (const Number& number : numbers)
        settings.setValue(preferenceKey(number.id), PQ_get(number.id).toInt());
    for (const int id : texts) settings.setValue(preferenceKey(id), PQ_get(id).toString());
    return S_OK;
}

Result EditorIPrefsQuery::PQ_selectSet(bool second) {
    const std::lock_guard lock(guard);
    current = second;
    return S_OK;
}
