#include "memapi/undostep.h"

#include "memapi/parameternamed.h"
#include "memapi/paraminfo.h"

#include <QBuffer>

void keepForUndo(IMemAPI& memory, std::span<const ParameterChange> changes) {
    const MemLocker lock(memory);
    std::unique_ptr<QBuffer> step(memory.MAPI_createUndoObject());
    step->open(QIODevice::WriteOnly);
    QDataStream stream(step.get());
    for (const auto& [at, value] : changes)
        if (const int before = valueAt(memory, at); before != value)
            TParamInfoWriter({at.element, at.channel, at.parameter, before}, &stream);
    if (step->size()) memory.MAPI_pushUndoObject(step.release());
}

void changeTogether(IMemAPI& memory, std::span<const ParameterChange> changes) {
    const MemLocker lock(memory);
    keepForUndo(memory, changes);
    for (const auto& [at, value] : changes) setValueAt(memory, at, value);
}
