#pragma once

#include "console/link/selections.h"
#include "console/SourceFiles/dictionary.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/mirrors.h"
#include "memapi/vocabulary.h"

#include <QByteArray>

#include <optional>
#include <set>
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

// One state of all settings as users see them, in the order of these addresses.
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
    Settings values(settingAddresses().size());
    int* next = values.data();
    for (const ParamAddress& at : settingAddresses())
        *next++ = memory[at.module].GetValue(at.instance, at.parameter);
    return values;
}

inline std::string nameOf(const ParamAddress& at) {
    return std::string(moduleName(at.module)) + '/' + parameterName(at.module, at.parameter) + '[' +
           std::to_string(at.instance) + ']';
}

// The type that gives a setting its meaning: under another one the same number is another value.
inline std::optional<ParamAddress> typeBehind(const ParamAddress& at) {
    const int rack = at.module == kEffect ? at.instance + kFirstEffectRack : at.instance;
    if (at.module == kEffect && (at.parameter <= kTitle4 || at.parameter >= kEffectParam1))
        return paramAddress(kEffect, kEffectType, at.instance);
    if (at.module == kEffect || at.module == kGEQ || at.module == kPEQ)
        return paramAddress(kRackMount, kRackMountType, rack);
    const bool dynamics = at.module == kInputDynamics1 || modules::dynamics.kindOf(at.module);
    if (dynamics && at.parameter >= kDynaAttack && at.parameter <= kDynaThreshold)
        return paramAddress(at.module, kDynaType, at.instance);
    return {};
}

// The settings that hold the words of the same text, by their places.
inline std::vector<std::size_t> textWith(const ParamAddress& at) {
    const auto partOf = [&](int parameter) {
        return QByteArray(parameterName(at.module, parameter)).startsWith("kNameShort") ||
               QByteArray(parameterName(at.module, parameter)).startsWith("kComment");
    };
    std::vector<std::size_t> words;
    for (int p = 0; p < int(ElementDesc[at.module].parameters.size()) && partOf(at.parameter); ++p)
        if (partOf(p)) words.push_back(settingAt(paramAddress(at.module, p, at.instance)));
    return words;
}

// An insert is switched with what is patched into it.
inline std::optional<ParamAddress> patchBehind(const ParamAddress& at) {
    const auto kind = modules::insert.kindOf(at.module);
    if (!kind || at.parameter != kInsertOn) return {};
    return paramAddress(modules::insertPatch[*kind], 0, at.instance);
}

// Acts of this user, each as all settings before and after it.
class PlainHistory {
public:
    void acted(const Settings& before, const Settings& after) {
        if (after == before) return; // selecting and cueing are no acts
        done.push_back({before, after});
    }
    // By an act that can't be taken back.
    void end() {
        done.clear();
        undone.clear();
    }

    // By somebody else.
    void touched(const Settings& before, const Settings& after) {
        for (auto* const list : {&done, &undone})
            for (Act& act : *list)
                for (std::size_t i = 0; i < after.size(); ++i)
                    if (after[i] != before[i]) act.touched.insert(i);
    }

    bool has(bool toUndo) const { return !(toUndo ? done : undone).empty(); }
    // Return what is to stand once the key was pressed. An act of which nothing could be taken back counts as
    // one on the way back, too.
    Settings undo(const Settings& now) {
        if (done.empty()) return now;
        const Settings then = takeBackNewest(done, now);
        undone.push_back({now, then});
        return then;
    }
    Settings redo(const Settings& now) {
        if (undone.empty()) return now;
        const Settings then = takeBackNewest(undone, now);
        if (then == now) done.push_back({now, now});
        acted(now, then);
        return then;
    }

private:
    struct Act {
        Settings before, after;
        std::set<std::size_t> touched{}; // by others since

        bool isAsLeft(std::size_t i, const Settings& now) const {
            return now[i] == after[i] && !touched.contains(i);
        }
        // Whether a setting is this act's work, and nobody else's since. With another type all of its
        // settings are others, also those that have kept their number.
        bool isBehind(std::size_t i, const Settings& now) const {
            if (const auto text = textWith(settingAddresses()[i]); text.size() > 1)
                return std::ranges::all_of(text, [&](std::size_t word) { return isAsLeft(word, now); });
            if (const auto type = typeBehind(settingAddresses()[i])) {
                if (isBehind(settingAt(*type), now)) return true;
                if (!isOfThisType(settingAt(*type), now)) return false;
            }
            if (const auto patch = patchBehind(settingAddresses()[i])) {
                const std::size_t p = settingAt(*patch);
                if (before[p] != after[p] && !isBehind(p, now)) return false;
            }
            return before[i] != after[i] && isAsLeft(i, now);
        }
        bool isOfThisType(std::size_t type, const Settings& now) const {
            const auto behind = typeBehind(settingAddresses()[type]);
            return isAsLeft(type, now) && (!behind || isOfThisType(settingAt(*behind), now));
        }
    };

    static Settings takeBackNewest(std::vector<Act>& acts, const Settings& now) {
        Settings then = now;
        for (std::size_t i = 0; i < now.size(); ++i)
            if (acts.back().isBehind(i, now)) then[i] = acts.back().before[i];
        acts.pop_back();
        return then;
    }

    std::vector<Act> done, undone;
};
