#include "memapi/undostep.h"

#include "memapi/memproxy.h"
#include "memapi/parameternamed.h"
#include "memapi/stdimemapi.h"

#include <utility>

UserAct::UserAct(IMemAPI& memory)
    : lock(memory)
    , memory(dynamic_cast<StdIMemAPI*>(&memory)) {
    if (!this->memory) return;
    this->memory->beginAct(nullptr, true, false);
    wasRefusing = this->memory->refusing;
}

UserAct::UserAct(const TMemProxy& control, Kind kind)
    : lock(*control.memAPI)
    , memory(dynamic_cast<StdIMemAPI*>(control.memAPI)) {
    if (!memory) return;
    memory->beginAct(kind == Alone ? nullptr : &control, control.isUndoEnable(), kind == Turn);
    wasRefusing = std::exchange(memory->refusing, memory->refusing || control.hasLost());
}

UserAct::~UserAct() {
    if (!memory) return;
    memory->refusing = wasRefusing;
    memory->endAct();
}

void changeTogether(IMemAPI& memory, std::span<const ParameterChange> changes) {
    const UserAct act(memory);
    for (const auto& [at, value] : changes) setValueAt(memory, at, value);
}
