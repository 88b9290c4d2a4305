#pragma once

#include "console/SourceFiles/libraries/recordoperation.h"
#include "console/SourceFiles/recordlayout.h"
#include "console/SourceFiles/rules/channelkind.h"

#include <algorithm>

// Parameters of a module, every one or every `step`th: sends lie three to a bus.
struct ParameterRun {
    static constexpr int ToTheLast = -1;

    Module module;
    int first = 0, last = ToTheLast, step = 1;

    template <class Visit> void forEach(const Values& v, Visit visit) const {
        const int end = last == ToTheLast ? v.parameters(module) : last + 1;
        for (int p = first; p < end; p += step) visit(p);
    }
};

inline constexpr int kMixBuses = modulesOf(kMixes).count, kMatrixBuses = modulesOf(kMatrices).count;
constexpr ParameterRun sends(Module module, SendPart part, int buses) {
    return {module, sendParameter(0, part), sendParameter(buses - 1, part), 3};
}

// A scene on its way into the memory, read beside the live one.
class IncomingScene {
public:
    IncomingScene(CMixerMemory& memory, std::span<std::byte> record)
        : memory(memory)
        , image(record.data() + kRecordHeaderSize) {}
    explicit IncomingScene(const RecordOperation& operation)
        : IncomingScene(operation.memory, operation.record) {}

    std::int32_t get(At at) const {
        std::byte*& context = memory.client().context;
        std::byte* const live = context;
        context = image;
        const std::int32_t value = memory[at.module].GetRawValue(at.index, at.parameter);
        context = live;
        return value;
    }
    bool isOn(At at) const { return get(at) != 0; }
    // Whether all instances of a parameter have the values of the live scene.
    bool hasLiveValues(Module module, int parameter) const {
        const CElement& element = memory[module];
        const std::byte* const live = element.StoredValues(parameter);
        const std::byte* const incoming = image + (live - memory.client().context);
        return std::equal(live, live + element.GetParamStorageSize(parameter), incoming);
    }

private:
    CMixerMemory& memory;
    std::byte* const image;
};
