#include "console/SourceFiles/rules/headamps.h"
#include "console/SourceFiles/rules/mirrors.h"
#include "schema/hooks.h"

namespace {

bool readMirrored(RuleContext& context) {
    ParamRecord& read = context.record;
    const auto module = mirroredBy(read.module);
    if (!module) return false;
    read.value = context.memory[*module].GetRawValue(read.instance, read.parameter);
    return true;
}

// Both buses of a pair have the send to the first.
template <Module pairs> bool readSendToPair(RuleContext& context) {
    ParamRecord& read = context.record;
    if (context.memory[pairs].GetValue(busOfSend(read.parameter), kPair) != 1) return false;
    read.value = context.memory[read.module].GetValue(read.instance, twinSend(read.parameter));
    return true;
}

// A trigger shows as on until the console has it.
bool readTrigger(RuleContext& context) {
    const ParamRecord& read = context.record;
    if (!context.memory[read.module].IsChanged(read.instance, read.parameter, Change::Console)) return false;
    context.record.value = 1;
    return true;
}

// While a scene is previewed, its recall can't be undone.
bool readUndoStatus(RuleContext& context) {
    constexpr int recallUndo = 2, scenes = 0;
    if (context.record.instance != scenes) return false;
    if (context.memory[kBackupKeySelect].GetRawValue(0, kKeySelectPreview) == 0) return false;
    context.record.value &= ~recallUndo;
    return true;
}

constexpr struct {
    Module pairs, sends;
} kSharedSends[] = {{kMixPair, kInputToMix}, {kMatrixPair, kInputToMatrix}};

} // namespace

std::optional<ParamAddress> patchBehind(const ParamAddress& called) {
    if (called.module != kBackupInputHA || called.parameter == kHAConnected) return {};
    return paramAddress(kPatchInInput, 0, called.instance);
}

ParamAddress ownAddressOf(CMixerMemory& memory, const ParamAddress& called) {
    if (const auto module = mirroredBy(called.module))
        return paramAddress(*module, called.parameter, called.instance);
    if (isReadFromFirstBus(memory, called))
        return paramAddress(called.module, twinSend(called.parameter), called.instance);
    const auto patch = patchBehind(called);
    if (!patch) return called;
    const auto headAmp = inpatchToVESKA(memory, memory[patch->module].GetRawValue(patch->instance, 0));
    if (!headAmp) return called;
    const At& own = called.parameter == kHAGain ? headAmp->gain : headAmp->phantom;
    return paramAddress(own.module, own.parameter, own.index);
}

bool isReadFromFirstBus(const CMixerMemory& memory, const ParamAddress& send) {
    const int bus = busOfSend(send.parameter);
    return send.parameter >= kFirstSend && bus & 1 &&
           std::ranges::any_of(kSharedSends, [&](const auto& each) {
               return each.sends == send.module && memory[each.pairs].GetRawValue(bus, kPair);
           });
}

void markSendsThatFollow(CMixerMemory& memory, const ParamAddress& changed) {
    for (const auto& [pairs, sends] : kSharedSends) {
        CElement& element = memory[sends];
        if (changed.module == pairs && changed.parameter == kPair && changed.instance & 1) {
            for (int input = 0; input < element.instances(); ++input)
                for (const SendPart part : kSendParts)
                    element.MarkChanged(input, sendParameter(changed.instance, part), Change::Observers);
        } else if (changed.module == sends && changed.parameter >= kFirstSend) {
            const int twin = twinSend(changed.parameter);
            if (isReadFromFirstBus(memory, paramAddress(sends, twin, changed.instance)))
                element.MarkChanged(changed.instance, twin, Change::Observers);
        }
    }
}

constexpr ReadRedirect ReadRedirectTable[] = {REDIRECT_HOOKS};
