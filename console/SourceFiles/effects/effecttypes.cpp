#include "console/SourceFiles/effects/effecttypes.h"

#include "console/SourceFiles/mem_mixer.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace {

// Instead of a number of inputs or outputs: one for each speaker, and the whole field around the listener.
constexpr int kSpeakers = 0xD0, kField = 0xE0;

constexpr EffectType kTypes[] = {
    // name, layout, inputs, outputs, size if it isn't 1
    {"REVERB HALL     ", 0, 1, 2},
    {"REVERB ROOM     ", 0, 1, 2},
    {"REVERB STAGE    ", 0, 1, 2},
    {"REVERB PLATE    ", 0, 1, 2},
    {"EARLY REF.      ", 1, 1, 2},
    {"GATE REVERB     ", 2, 1, 2},
    {"REVERSE GATE    ", 2, 1, 2},
    {"MONO DELAY      ", 3, 1, 2},
    {"STEREO DELAY    ", 4, 2, 2},
    {"MOD.DELAY       ", 5, 1, 2},
    {"DELAY LCR       ", 6, 1, 2},
    {"ECHO            ", 7, 2, 2},
    {"CHORUS          ", 8, 2, 2},
    {"FLANGE          ", 9, 2, 2},
    {"SYMPHONIC       ", 10, 2, 2},
    {"PHASER          ", 11, 2, 2},
    {"AUTO PAN        ", 12, 2, 2},
    {"TREMOLO         ", 13, 2, 2},
    {"HQ.PITCH        ", 14, 1, 2},
    {"DUAL PITCH      ", 15, 2, 2},
    {"ROTARY          ", 16, 1, 2},
    {"RING MOD.       ", 17, 2, 2},
    {"MOD.FILTER      ", 18, 2, 2},
    {"DISTORTION      ", 19, 1, 2},
    {"AMP SIMULATE    ", 20, 1, 2},
    {"DYNA.FILTER     ", 21, 2, 2},
    {"DYNA.FLANGE     ", 22, 2, 2},
    {"DYNA.PHASER     ", 23, 2, 2},
    {"REV+CHORUS      ", 24, 1, 2},
    {"REV->CHORUS     ", 25, 1, 2},
    {"REV+FLANGE      ", 26, 1, 2},
    {"REV->FLANGE     ", 27, 1, 2},
    {"REV+SYMPHO.     ", 28, 1, 2},
    {"REV->SYMPHO.    ", 29, 1, 2},
    {"REV->PAN        ", 30, 1, 2},
    {"DELAY+ER.       ", 31, 1, 2},
    {"DELAY->ER.      ", 32, 1, 2},
    {"DELAY+REV       ", 33, 1, 2},
    {"DELAY->REV      ", 34, 1, 2},
    {"DIST->DELAY     ", 35, 1, 2},
    {"MULTI FILTER    ", 36, 2, 2},
    {"FREEZE          ", 37, 1, 2},
    {"ST REVERB       ", 38, 2, 2},
    {"REVERB 5.1      ", 39, 1, 6, 4},
    {"OCTA REVERB     ", 40, 8, 8, 4},
    {"AUTO PAN 5.1    ", 41, 6, 6},
    {"CHORUS 5.1      ", 42, 6, 6},
    {"FLANGE 5.1      ", 43, 6, 6},
    {"SYMPHO. 5.1     ", 44, 6, 6},
    {"M.BAND DYNA.    ", 45, 2, 2},
    {"COMP 5.1        ", 46, 6, 6, 4},
    {"COMPAND 5.1     ", 47, 6, 6, 4},
    {"TORVA           ", 48, 2, 2},
    {"TORVAS          ", 49, 2, 2},
    {"GALEN           ", 50, 2, 2},
    {"GALENS          ", 51, 2, 2},
    {"MARLO           ", 52, 2, 2},
    {"REELO           ", 53, 2, 2},
    {"KESTA HALL      ", 54, 2, 2},
    {"KESTA ROOM      ", 54, 2, 2},
    {"KESTA PLATE     ", 54, 2, 2},
    {"M.BAND COMP     ", 55, 2, 2},
    {"ROOM ER         ", 56, 1, kSpeakers},
    {"AUTO DOPPLER    ", 57, 1, kSpeakers},
    {"FLD ROTATION    ", 58, kField, kField},
    {"SPINDA          ", 59, 1, 1},
    {"VNTG PHASER     ", 60, 1, 1},
    {"DUAL PHASER     ", 61, 2, 2},
    {"31BAND GEQ      ", 62, 1, 1},
    {"15BAND GEQ      ", 63, 2, 2},
};
static_assert(std::size(kTypes) == kEffectTypes);

int channels(int code, int surroundMode) {
    enum { Quadro = 1, SixOne = 3 };
    if (code != kSpeakers && code != kField) return code;
    const int more = code == kField;
    return surroundMode == Quadro ? 4 : surroundMode == SixOne ? 6 + more : 5 + more;
}

constexpr auto kPresetTypes = [] {
    std::array<std::uint8_t, kEffectPresets> types = {};
    int entry = 0;
    for (; entry <= 42; ++entry) types[entry] = static_cast<std::uint8_t>(entry);
    for (const int type : {49, 61, 58, 59, 60, 52, 53, 54, 55, 56, 57, 65, 66, 67})
        types[entry++] = static_cast<std::uint8_t>(type);
    return types;
}();

} // namespace

const EffectType* effectType(int type) { return type >= 0 && type < kEffectTypes ? &kTypes[type] : nullptr; }

int findEffectTypeByName(std::string_view name) {
    const auto plain = [](std::string_view text) { return text.substr(0, text.find_last_not_of(' ') + 1); };
    const auto found = std::find_if(std::begin(kTypes), std::end(kTypes), [&](const EffectType& type) {
        return plain(type.name) == plain(name.substr(0, 16));
    });
    return found == std::end(kTypes) ? -1 : static_cast<int>(found - std::begin(kTypes));
}

bool hidesEffectName(int type) { return (type >= 52 && type <= 57) || (type >= 65 && type <= 67); }

std::string effectIOText(const CMixerMemory& memory, int type) {
    const EffectType* const of = effectType(type);
    if (!of) return {};
    const int mode = memory[kSceneSurroundMode].GetRawValue(0, kSurroundMode);
    return std::to_string(channels(of->inputs, mode)) + "IN/" + std::to_string(channels(of->outputs, mode)) +
           "OUT";
}

std::string rackEffectName(const CMixerMemory& memory, int unit) {
    constexpr std::size_t width = 12;
    const CElement& effect = memory[kEffect];
    if (!effect.GetRawValue(unit, kEffectUtility)) return "Not Work !! ";
    const int type = effect.GetRawValue(unit, kEffectType);
    const EffectType* const of = effectType(type);
    return !of || hidesEffectName(type) ? std::string(width, ' ') : std::string(of->name, width);
}

int typeOfEffectPreset(int entry) {
    return entry >= 1 && entry <= kEffectPresets ? kPresetTypes[static_cast<std::size_t>(entry - 1)] : -1;
}

int presetOfEffectType(int type) {
    const auto found = std::find(kPresetTypes.begin(), kPresetTypes.end(), type);
    return found == kPresetTypes.end() ? 0 : static_cast<int>(found - kPresetTypes.begin()) + 1;
}

std::string effectPresetTitle(int entry) {
    const int type = typeOfEffectPreset(entry);
    if (type < 0) return std::string(16, ' ');
    return hidesEffectName(type) ? "Reserved        " : effectType(type)->name;
}
