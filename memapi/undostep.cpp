#include "memapi/undostep.h"

#include "memapi/memproxy.h"
#include "memapi/parameternamed.h"
#include "memapi/stdimemapi.h"

UserAct::UserAct(IMemAPI& memory)
    : lock(memory)
    , memory(dynamic_cast<StdIMemAPI*>(&memory)) {
    if (this->memory) this->memory->beginAct(nullptr, true);
}

UserAct::UserAct(const TMemProxy& control, Kind kind)
    : lock(*control.memAPI)
    , memory(dynamic_cast<StdIMemAPI*>(control.memAPI)) {
    if (memory) memory->beginAct(kind == PartOfRun ? &control : nullptr, control.isUndoEnable());
}

UserAct::~UserAct() {
    if (memory) memory->endAct();
}

void changeTogether(IMemAPI& memory, std::span<const ParameterChange> changes) {
    const UserAct act(memory);
    for (const auto& [at, value] : changes) setValueAt(memory, at, value);
}
