#include "console/link/mixsettings.h"

#include "console/link/selections.h"
#include "console/SourceFiles/mem_operation.h"
#include "console/SourceFiles/rules/mirrors.h"
#include "memapi/vocabulary.h"

#include <algorithm>

int rawValue(const CMixerMemory& memory, const ParamAddress& at) {
    return memory[at.module].GetRawValue(at.instance, at.parameter);
}

bool isSetting(const ParamAddress& at) {
    const auto [module, parameter, instance] = at;
    const bool noted =
        module == kBackupLibraryTitle || module == kBackupLibraryExtra || module == kBackupEffectLibrary;
    // A value that mirrors another one may be older than that.
    const bool mirrors = mirroredBy(module) || module == kBackupInputHA;
    // Values that the console isn't told follow from those that it is told.
    return !noted && !mirrors && !isByProduct(at) && ElementDesc[module].trackedKinds & Change::Console &&
           ownerOf(module, parameter) == Owner::Both && !isTrigger(module, parameter);
}

static bool isDynamics(int module) { return module == kInputDynamics1 || modules::dynamics.kindOf(module); }

bool isType(const ParamAddress& at) {
    return at.module == kRackMount || (at.module == kEffect && at.parameter == kEffectType) ||
           (at.parameter == kDynaType && isDynamics(at.module));
}

std::optional<ParamAddress> rulingType(const ParamAddress& at) {
    const auto [module, parameter, instance] = at;
    if (module == kEffect) {
        const bool ofType = parameter <= kTitle4 || parameter >= kEffectParam1;
        return ofType ? ParamAddress{kEffect, kEffectType, instance}
                      : paramAddress(kRackMount, kRackMountType, instance + kFirstEffectRack);
    }
    if (module == kGEQ || module == kPEQ) return ParamAddress{kRackMount, kRackMountType, instance};
    if (parameter >= kFirstTypedDynamics && parameter <= kDynaThreshold && isDynamics(module))
        return ParamAddress{module, kDynaType, instance};
    return {};
}

std::vector<ParamAddress> settingsOfType(const CMixerMemory& memory, const ParamAddress& type) {
    std::vector<ParamAddress> all;
    if (!isType(type)) return all;
    const auto isOfType = [&](const ParamAddress& at) {
        for (auto ruling = rulingType(at); ruling; ruling = rulingType(*ruling))
            if (*ruling == type) return true;
        return false;
    };
    for (const int module : {int(type.module), int(kGEQ), int(kPEQ), int(kEffect)}) {
        if (module != type.module && type.module != kRackMount) continue;
        const CElement& element = memory[module];
        for (int instance = 0; instance < element.instances(); ++instance)
            for (int parameter = 0; parameter < element.parameters(); ++parameter)
                if (const auto at = paramAddress(module, parameter, instance); isSetting(at) && isOfType(at))
                    all.push_back(at);
    }
    return all;
}

std::vector<ParamAddress> wordsOfText(const ParamAddress& at) {
    constexpr int fourLetters = 0x7E7E7E7E;
    const auto& parameters = ElementDesc[at.module].parameters;
    const auto isWord = [&](std::size_t p) { return valueTypeOf(at.module, int(p)).maximum == fourLetters; };
    std::vector<ParamAddress> words;
    for (std::size_t p = 0; p < parameters.size() && isWord(at.parameter); ++p)
        if (isWord(p)) words.push_back(paramAddress(at.module, int(p), at.instance));
    return words;
}

std::optional<ParamAddress> patchOfInsert(const ParamAddress& at) {
    const auto kind = modules::insert.kindOf(at.module);
    if (!kind || at.parameter != kInsertOn) return {};
    return paramAddress(modules::insertPatch[*kind], 0, at.instance);
}

std::vector<ParamAddress> setAlongWith(CMixerMemory& memory, const ParamAddress& at, int value) {
    const MemoryOperation undoneAtTheEnd(memory);
    std::vector<ParamAddress> all;
    for (const ParamValue& old : overwrittenBy(memory, [&] {
             memory[at.module].SetValueInternal(at.instance, at.parameter, value, Change::None, kFromApi);
         }))
        if (old.at != at && isSetting(old.at) && !std::ranges::count(all, old.at)) all.push_back(old.at);
    memory[kBackupLibrary].ClearChanged(0, kLibEditFlag, Change::Console); // nothing has been edited
    return all;
}
