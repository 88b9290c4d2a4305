#include "memapi/undostep.h"

#include "memapi/paraminfo.h"

#include <QBuffer>

void keepForUndo(IMemAPI& memory, std::span<const ParameterChange> changes) {
    const MemLocker lock(memory);
    std::unique_ptr<QBuffer> step(memory.MAPI_createUndoObject());
    step->open(QIODevice::WriteOnly);
    QDataStream stream(step.get());
    for (const auto& [at, value] : changes) {
        const int before = memory.MAPI_getValue(at.element, at.parameter, at.channel, 0, nullptr);
        if (before != value) TParamInfoWriter({at.element, at.channel, at.parameter, before}, &stream);
    }
    if (!step->buffer().isEmpty()) memory.MAPI_pushUndoObject(step.release());
}

void changeTogether(IMemAPI& memory, std::span<const ParameterChange> changes) {
    const MemLocker lock(memory);
    keepForUndo(memory, changes);
    for (const auto& [at, value] : changes)
        memory.MAPI_setValue(at.element, at.parameter, at.channel, value, memory.MAPI_allChangeKinds(nullptr),
                             1);
}
