#include "memapi/undostep.h"

#include "memapi/parameternamed.h"
#include "memapi/paraminfo.h"

#include <QBuffer>

#include <vector>

namespace {

void pushStep(IMemAPI& memory, std::span<const TParamInfo> values) {
    if (values.empty()) return;
    std::unique_ptr<QBuffer> step(memory.MAPI_createUndoObject());
    step->open(QIODevice::WriteOnly);
    QDataStream stream(step.get());
    for (const TParamInfo& value : values) TParamInfoWriter(value, &stream);
    memory.MAPI_pushUndoObject(step.release());
}

TParamInfo present(IMemAPI& memory, const IMemAPI::TSingleBaseAddress& at) {
    return {at.element, at.channel, at.parameter, valueAt(memory, at)};
}

std::vector<TParamInfo> valuesOfChannels(IMemAPI& memory, short like) {
    const short channels = memory.MAPI_numChannels(like, nullptr);
    std::vector<TParamInfo> values;
    for (short element = 1; element < memory.MAPI_numElements(nullptr); ++element) {
        if (memory.MAPI_numChannels(element, nullptr) != channels) continue;
        const short parameters = memory.MAPI_numParameters(element, nullptr);
        for (short channel = 0; channel < channels; ++channel)
            for (short parameter = 0; parameter < parameters; ++parameter)
                values.push_back({element, channel, parameter,
                                  memory.MAPI_getValue(element, parameter, channel, 0, nullptr)});
    }
    return values;
}

} // namespace

void keepForUndo(IMemAPI& memory, std::span<const ParameterChange> changes) {
    const MemLocker lock(memory);
    std::vector<TParamInfo> replaced;
    for (const auto& [at, value] : changes)
        if (const TParamInfo before = present(memory, at); before.value != value) replaced.push_back(before);
    pushStep(memory, replaced);
}

void changeTogether(IMemAPI& memory, std::span<const ParameterChange> changes) {
    const MemLocker lock(memory);
    keepForUndo(memory, changes);
    for (const auto& [at, value] : changes) setValueAt(memory, at, value);
}

void changeWithCopies(IMemAPI& memory, const ParameterChange& wanted, short element) {
    const MemLocker lock(memory);
    // The change itself comes back first, or the others would be copied again.
    std::vector<TParamInfo> replaced{present(memory, wanted.at)};
    const std::vector<TParamInfo> before = valuesOfChannels(memory, element);
    setValueAt(memory, wanted.at, wanted.value);
    const std::vector<TParamInfo> after = valuesOfChannels(memory, element);
    for (std::size_t i = 0; i < before.size(); ++i)
        if (before[i].value != after[i].value) replaced.push_back(before[i]);
    if (present(memory, wanted.at).value != replaced.front().value) pushStep(memory, replaced);
}
