#pragma once

#include "console/SourceFiles/libraries/recordoperation.h"
#include "console/SourceFiles/recordlayout.h"
#include "console/SourceFiles/rules/channelkind.h"

#include <algorithm>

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
