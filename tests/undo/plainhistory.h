#pragma once

#include "console/link/selections.h"
#include "console/SourceFiles/dictionary.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/mirrors.h"

#include <vector>

// The rule of Ctrl+Z, written down as a plain list that knows nothing of how the program does it:
//
//   An undo or a redo changes exactly those values that this user's last act changed and that nobody has
//   touched since. Everything else stays.

// Values that somebody sets. All others follow from them, or are each side's own affair.
inline bool isSetting(int module, int parameter) {
    const auto isOneOf = [&](std::initializer_list<int> modules) {
        return std::ranges::find(modules, module) != modules.end();
    };
    const bool notes =
        isOneOf({kBackupLibrary, kBackupLibraryTitle, kBackupLibraryExtra, kBackupEffectLibrary});
    const bool repeats = mirroredBy(module) || module == kBackupInputHA;
    const bool counts = isOneOf({kDCAAssignNum, kRP_Input_Fader}) ||
                        (module == kGEQ && (parameter == kAvailableBandsL || parameter == kAvailableBandsR));
    return ownerOf(module, parameter) == Owner::Both && !isTrigger(module, parameter) && !notes && !repeats &&
           !counts && ElementDesc[std::size_t(module)].trackedKinds & Change::Console;
}

// One state of all settings, in the order of these addresses.
using Settings = std::vector<int>;

inline const std::vector<ParamAddress>& settingAddresses() {
    static const std::vector<ParamAddress> all = [] {
        std::vector<ParamAddress> addresses;
        for (int module = 0; module < kModuleCount; ++module)
            for (int parameter = 0; parameter < int(ElementDesc[module].parameters.size()); ++parameter)
                for (int i = 0; i < ElementDesc[module].instances && isSetting(module, parameter); ++i)
                    addresses.push_back(paramAddress(module, parameter, i));
        return addresses;
    }();
    return all;
}

inline std::size_t settingAt(const ParamAddress& at) {
    return std::size_t(std::ranges::lower_bound(settingAddresses(), at) - settingAddresses().begin());
}

inline Settings settingsOf(const CMixerMemory& memory) {
    Settings values;
    values.reserve(settingAddresses().size());
    for (const ParamAddress& at : settingAddresses())
        values.push_back(memory[at.module].GetRawValue(at.instance, at.parameter));
    return values;
}

inline std::string nameOf(const ParamAddress& at) {
    return std::string(moduleName(at.module)) + '/' + parameterName(at.module, at.parameter) + '[' +
           std::to_string(at.instance) + ']';
}

// The type that gives a setting its meaning, or the setting itself.
inline ParamAddress typeBehind(const ParamAddress& at) {
    if (at.module == kGEQ) return paramAddress(kRackMount, kRackMountType, at.instance);
    if (at.module == kEffect && (at.parameter <= kTitle4 || at.parameter >= kEffectType))
        return paramAddress(kEffect, kEffectType, at.instance);
    const bool dynamics = at.module == kInputDynamics1 || modules::dynamics.kindOf(at.module);
    return dynamics && at.parameter >= kDynaAttack ? paramAddress(at.module, kDynaType, at.instance) : at;
}

class PlainHistory {
public:
    // What this user has changed in one act. Nothing is no act.
    void acted(const Settings& before, const Settings& after) {
        Act act;
        for (std::size_t i = 0; i < before.size(); ++i) {
            const std::size_t type = settingAt(typeBehind(settingAddresses()[i]));
            // With another type all of its parameters are others, also those that have kept their number.
            if (before[i] != after[i] || before[type] != after[type])
                act.push_back({i, before[i], after[i], type, before[type], after[type]});
        }
        if (!act.empty()) done.push_back(std::move(act));
    }
    // Answers what is to stand once the key was pressed.
    Settings undo(const Settings& now) { return takeBack(done, undone, now); }
    Settings redo(const Settings& now) { return takeBack(undone, done, now); }
    // By an act that can't be taken back.
    void end() {
        done.clear();
        undone.clear();
    }
    bool canUndo() const { return !done.empty(); }

private:
    struct Change {
        std::size_t at;
        int before, after;
        std::size_t type;
        int typeBefore, typeAfter;
    };
    using Act = std::vector<Change>;

    static bool isUntouched(const Change& change, const Settings& now) {
        const bool ofNewType = change.typeBefore != change.typeAfter;
        return now[change.type] == change.typeAfter && (ofNewType || now[change.at] == change.after);
    }
    static Settings takeBack(std::vector<Act>& from, std::vector<Act>& to, const Settings& now) {
        if (from.empty()) return now;
        Settings then = now;
        Act back;
        for (const Change& change : from.back())
            if (isUntouched(change, now)) {
                then[change.at] = change.before;
                back.push_back({change.at, change.after, change.before, change.type, change.typeAfter,
                                change.typeBefore});
            }
        from.pop_back();
        if (!back.empty()) to.push_back(std::move(back));
        return then;
    }

    std::vector<Act> done, undone;
};
