#include "console/link/corvanimemapi.h"

#include "console/link/document.h"
#include "console/link/liverecords.h"
#include "console/link/selections.h"
#include "console/SourceFiles/rules/mirrors.h"
#include "memapi/memproxy.h"
#include "memapi/paraminfo.h"
#include "platform/appserver.h"

#include <QBuffer>
#include <QMouseEvent>

#include <set>

namespace {

template <class Use> void forEachRecord(const QByteArray& step, const Use& use) {
    QDataStream stream(step);
    while (!stream.atEnd()) {
        const TParamInfoReader record(&stream);
        if (!record.valid) return;
        use(record);
    }
}

// What a recall into a channel or rack may change. Values that the console isn't told follow from others, and
// what mirrors another one may be older than it.
std::vector<TParamInfo> contents(const CMixerMemory& memory) {
    std::vector<TParamInfo> all;
    for (int module = 0; module < kModuleCount; ++module) {
        const CElement& element = memory[module];
        const bool noted = module == kBackupLibrary || module == kBackupLibraryTitle ||
                           module == kBackupLibraryExtra || module == kBackupEffectLibrary;
        if (noted || mirroredBy(module) || !(ElementDesc[module].trackedKinds & Change::Console)) continue;
        for (int parameter = 0; parameter < element.parameters(); ++parameter)
            for (int i = 0; i < element.instances() && ownerOf(module, parameter) == Owner::Both; ++i)
                all.push_back(
                    {qint16(module), qint16(i), qint16(parameter), element.GetRawValue(i, parameter)});
    }
    return all;
}

} // namespace

Result CorvanIMemAPI::MAPI_performUndoRedo(bool undoing) {
    const ApiLocker lock(mutex());
    const auto step = undo.takeNewest(undoing ? UndoHistory::Undo : UndoHistory::Redo);
    if (!step) return E_FAIL;
    undo.push(undoing ? UndoHistory::Redo : UndoHistory::Undo, exchange(*step));
    return S_OK;
}

QByteArray CorvanIMemAPI::exchange(const QByteArray& step) {
    QByteArray present;
    QDataStream stream(&present, QIODevice::WriteOnly);
    forEachRecord(step, [&](TParamInfo record) {
        record.value = MAPI_getValue(record.element, record.parameter, record.channel, 0, nullptr);
        TParamInfoWriter(record, &stream);
    });
    // Others follow from a change, and may have been set before it.
    constexpr int rounds = 3;
    for (int round = 0; round < rounds; ++round)
        forEachRecord(step, [&](const TParamInfo& record) {
            MAPI_setValue(record.element, record.parameter, record.channel, record.value, Change::All, 1);
        });
    return present;
}

int CorvanIMemAPI::recall(int library, const LiveRecord& to, int entry, QByteArray* replaced) {
    const auto act = [&] {
        return memory->library(library)->Recall(to.part, to.channel, entry, Change::All, false, kRequested);
    };
    const int result = library == kSceneLibrary ? act() : changeInOneStep(act, replaced);
    if (result == Mem::Done) distributeSoon();
    return result;
}

Result CorvanIMemAPI::MAPI_setWithFollowers(short element, short parameter, short channel, int value) {
    const ApiLocker lock(mutex());
    const TParamInfo before{element, channel, parameter,
                            MAPI_getValue(element, parameter, channel, 0, nullptr)};
    return changeInOneStep([&] { return MAPI_setValue(element, parameter, channel, value, Change::All, 1); },
                           nullptr, &before);
}

// All that the change replaces is one undo step. What it does is answered, Mem::Done for a success.
int CorvanIMemAPI::changeInOneStep(const std::function<int()>& change, QByteArray* replaced,
                                   const TParamInfo* cause) {
    const auto before = contents(*memory);
    if (const int result = change()) return result;
    // What belongs together is brought back together: one value may follow from the next.
    const auto placeOf = [](const TParamInfo& value) { return std::pair(value.element, value.channel); };
    std::set<std::pair<qint16, qint16>> changed;
    const auto after = contents(*memory);
    for (std::size_t i = 0; i < before.size(); ++i)
        if (before[i].value != after[i].value) changed.insert(placeOf(before[i]));
    QByteArray step;
    QDataStream stream(&step, QIODevice::WriteOnly);
    // The cause comes back first, or the others would follow it again.
    if (cause && !changed.empty()) TParamInfoWriter(*cause, &stream);
    for (const TParamInfo& value : before)
        if (changed.contains(placeOf(value))) TParamInfoWriter(value, &stream);
    undo.push(UndoHistory::Undo, step);
    if (replaced) *replaced = step;
    return Mem::Done;
}

Result CorvanIMemAPI::MAPI_save4undo(TMemProxy* proxy) {
    if (!proxy) return E_FAIL;
    const ApiLocker lock(mutex());
    undo.push(UndoHistory::Undo, capture(*proxy));
    return S_OK;
}

Result CorvanIMemAPI::MAPI_pushUndoObject(QBuffer* buffer) {
    const std::unique_ptr<QBuffer> owned(buffer);
    if (!buffer) return E_FAIL;
    const ApiLocker lock(mutex());
    undo.push(UndoHistory::Undo, buffer->buffer());
    return S_OK;
}

Result CorvanIMemAPI::MAPI_flushUndoBuffers() {
    const ApiLocker lock(mutex());
    undo.clear();
    return S_OK;
}

QByteArray CorvanIMemAPI::capture(TMemProxy& proxy) const {
    QByteArray step;
    QDataStream stream(&step, QIODevice::WriteOnly);
    proxy.copyParameters(stream, 0);
    return step;
}

bool CorvanIMemAPI::captureForUndo(QObject* watched, QEvent* event) {
    auto* const control = dynamic_cast<TMemProxy*>(watched);
    if (!control) return false;
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::Wheel) {
        captureAround(*watched, *control);
        return false;
    }
    if (event->type() != QEvent::MouseButtonPress) return false;

    auto* const press = static_cast<QMouseEvent*>(event);
    TMemProxy* const proxy = control->realMemoryProxy(press);
    if (!proxy || proxy->disabledUI() || press->button() != Qt::LeftButton) return false;
    lastCaptured = nullptr;
    if (proxy->isUndoEnable()) MAPI_save4undo(proxy);
    if (!(press->modifiers() & Qt::ControlModifier) || proxy->numDefaultKind() <= 0) return false;
    if (press->modifiers() & Qt::ShiftModifier)
        proxy->reset2AltDefaults(0);
    else
        proxy->reset2defaults(0);
    return true;
}

// Whether the newest step is what keys or wheel began to change on this control.
bool CorvanIMemAPI::continuesStep(const QObject* control) const {
    const ApiLocker lock(mutex());
    return lastCaptured == control && versionCaptured == undo.version();
}

// Keys and wheel change a control in many small steps, which undo takes back as one. Whether an event changes
// anything shows only once the control has had it.
void CorvanIMemAPI::captureAround(QObject& watched, TMemProxy& proxy) {
    if (continuesStep(&watched) || proxy.disabledUI() || !proxy.isUndoEnable() || proxy.autoUndoDisabled())
        return;
    postToGui(documentObject, [this, control = QPointer(&watched), &proxy, before = capture(proxy)] {
        if (!control || continuesStep(control) || capture(proxy) == before) return;
        const ApiLocker lock(mutex());
        undo.push(UndoHistory::Undo, before);
        lastCaptured = control;
        versionCaptured = undo.version();
    });
}
