#include "editorhost/preferences.h"

#include "platform/preferences.h"
#include "platform/settings.h"
#include "platform/variantstream.h"

#include <vector>

using namespace preference;

namespace {

struct Number {
    int id;
    int value;
};
constexpr Number numbers[] = {
    {DeviceNumber, 0},
    {SendSelection, 1},
    {TakeSelection, 1},
    {3, 1},
    {4, 1},
    {ConsoleOpensWindows, 1},
    {ConfirmStore, 1},
    {ConfirmRecall, 0},
    {ConfirmEveryPatch, 0},
    {ConfirmPatchLoss, 1},
    {14, 1},
    {FastSync, 1},
    {SyncLibraries, 1},
    {SyncToConsole, 0},
    {Meters, 1},
    {DialsTurn, 0},
    {ConsoleMaker, 0},
    {Password1, 0},
    {Password2, 0},
    {With48Inputs, 1},
};
constexpr int texts[] = {11, InputPort, 12, OutputPort};

QVariant defaultOf(int id) {
    for (const Number& number : numbers)
        if (number.id == id) return number.value;
    if (id == InputPort || id == OutputPort) return QUuid().toString();
    return {};
}

std::vector<int> streamed(int mode) {
    if (mode == 1) return {InputPort, OutputPort, 11, 12, With48Inputs};
    return {With48Inputs};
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
    return QUuid(PQ_get(output ? OutputPort : InputPort).toString());
}

void EditorIPrefsQuery::store(int id, const QVariant& value) {
    const std::lock_guard lock(guard);
    sets[current].insert(id, value);
}

Result EditorIPrefsQuery::PQ_set(int id, const QVariant& value) {
    store(id, value);
    {
        const std::lock_guard lock(guard);
        changed.insert(id);
    }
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
    // Kept, too: whoever reads the settings again must find what is in force.
    for (const int id : streamed(mode))
        if (values.contains(id)) PQ_set(id, values[id]);
    return S_OK;
}

Result EditorIPrefsQuery::PQ_readSettings(QSettings& settings) {
    const auto read = [&](int id) {
        return isUnkept(id) ? PQ_get(id) : settings.value(preferenceKey(id), PQ_get(id));
    };
    for (const Number& number : numbers) store(number.id, read(number.id).toInt());
    for (const int id : texts) store(id, read(id).toString());
    return S_OK;
}

// Perhaps for want of room on the disk: it counts all the same.
bool EditorIPrefsQuery::isUnkept(int id) {
    const std::lock_guard lock(guard);
    return changed.contains(id);
}

Result EditorIPrefsQuery::PQ_writeSettings(QSettings& settings) {
    for (const Number& number : numbers)
        settings.setValue(preferenceKey(number.id), PQ_get(number.id).toInt());
    for (const int id : texts) settings.setValue(preferenceKey(id), PQ_get(id).toString());
    return S_OK;
}

void EditorIPrefsQuery::writeChanges(QSettings& settings) {
    std::set<int> ids;
    {
        const std::lock_guard lock(guard);
        ids.swap(changed);
    }
    for (const int id : ids) settings.setValue(preferenceKey(id), PQ_get(id));
}

Result EditorIPrefsQuery::PQ_selectSet(bool second) {
    const std::lock_guard lock(guard);
    current = second;
    return S_OK;
}
