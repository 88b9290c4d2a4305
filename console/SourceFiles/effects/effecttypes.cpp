#include "console/SourceFiles/effects/effecttypes.h"

#include "console/SourceFiles/mem_mixer.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace {

// Instead of a number of inputs or outputs: one for each speaker, and the whole field around the listener.
constexpr int kSpeakers = 0xD0, kField = 0xE0;
constexpr int kNoTempo = EffectType::kNoTempo;

constexpr EffectType kTypes[] = {
    // name, layout, parameters, tempo group, inputs, outputs, size
    {"REVERB HALL     ", 0, 14, kNoTempo, 1, 2, 1},
    {"REVERB ROOM     ", 0, 14, kNoTempo, 1, 2, 1},
    {"REVERB STAGE    ", 0, 14, kNoTempo, 1, 2, 1},
    {"REVERB PLATE    ", 0, 14, kNoTempo, 1, 2, 1},
    {"EARLY REF.      ", 1, 11, kNoTempo, 1, 2, 1},
    {"GATE REVERB     ", 2, 11, kNoTempo, 1, 2, 1},
    {"REVERSE GATE    ", 2, 11, kNoTempo, 1, 2, 1},
    {"MONO DELAY      ", 3, 7, 0, 1, 2, 1},
    {"STEREO DELAY    ", 4, 10, 1, 2, 2, 1},
    {"MOD.DELAY       ", 5, 11, 2, 1, 2, 1},
    {"DELAY LCR       ", 6, 16, 3, 1, 2, 1},
    {"ECHO            ", 7, 16, 4, 2, 2, 1},
    {"CHORUS          ", 8, 14, 5, 2, 2, 1},
    {"FLANGE          ", 9, 14, 6, 2, 2, 1},
    {"SYMPHONIC       ", 10, 13, 7, 2, 2, 1},
    {"PHASER          ", 11, 12, 8, 2, 2, 1},
    {"AUTO PAN        ", 12, 13, 9, 2, 2, 1},
    {"TREMOLO         ", 13, 12, 10, 2, 2, 1},
    {"HQ.PITCH        ", 14, 7, 11, 1, 2, 1},
    {"DUAL PITCH      ", 15, 16, 12, 2, 2, 1},
    {"ROTARY          ", 16, 8, kNoTempo, 1, 2, 1},
    {"RING MOD.       ", 17, 6, 13, 2, 2, 1},
    {"MOD.FILTER      ", 18, 9, 14, 2, 2, 1},
    {"DISTORTION      ", 19, 5, kNoTempo, 1, 2, 1},
    {"AMP SIMULATE    ", 20, 12, kNoTempo, 1, 2, 1},
    {"DYNA.FILTER     ", 21, 8, kNoTempo, 2, 2, 1},
    {"DYNA.FLANGE     ", 22, 13, kNoTempo, 2, 2, 1},
    {"DYNA.PHASER     ", 23, 11, kNoTempo, 2, 2, 1},
    {"REV+CHORUS      ", 24, 15, 15, 1, 2, 1},
    {"REV->CHORUS     ", 25, 15, 15, 1, 2, 1},
    {"REV+FLANGE      ", 26, 15, 16, 1, 2, 1},
    {"REV->FLANGE     ", 27, 15, 16, 1, 2, 1},
    {"REV+SYMPHO.     ", 28, 14, 17, 1, 2, 1},
    {"REV->SYMPHO.    ", 29, 14, 17, 1, 2, 1},
    {"REV->PAN        ", 30, 14, 18, 1, 2, 1},
    {"DELAY+ER.       ", 31, 19, 19, 1, 2, 1},
    {"DELAY->ER.      ", 32, 19, 19, 1, 2, 1},
    {"DELAY+REV       ", 33, 17, 20, 1, 2, 1},
    {"DELAY->REV      ", 34, 17, 20, 1, 2, 1},
    {"DIST->DELAY     ", 35, 14, 21, 1, 2, 1},
    {"MULTI FILTER    ", 36, 12, kNoTempo, 2, 2, 1},
    {"FREEZE          ", 37, 15, kNoTempo, 1, 2, 1},
    {"ST REVERB       ", 38, 10, kNoTempo, 2, 2, 1},
    {"REVERB 5.1      ", 39, 23, kNoTempo, 1, 6, 4},
    {"OCTA REVERB     ", 40, 10, kNoTempo, 8, 8, 4},
    {"AUTO PAN 5.1    ", 41, 9, kNoTempo, 6, 6, 1},
    {"CHORUS 5.1      ", 42, 9, 22, 6, 6, 1},
    {"FLANGE 5.1      ", 43, 9, 23, 6, 6, 1},
    {"SYMPHO. 5.1     ", 44, 8, 24, 6, 6, 1},
    {"M.BAND DYNA.    ", 45, 24, kNoTempo, 2, 2, 1},
    {"COMP 5.1        ", 46, 15, kNoTempo, 6, 6, 4},
    {"COMPAND 5.1     ", 47, 16, kNoTempo, 6, 6, 4},
    {"TORVA           ", 48, 14, kNoTempo, 2, 2, 1},
    {"TORVAS          ", 49, 7, kNoTempo, 2, 2, 1},
    {"GALEN           ", 50, 13, kNoTempo, 2, 2, 1},
    {"GALENS          ", 51, 6, kNoTempo, 2, 2, 1},
    {"MARLO           ", 52, 27, kNoTempo, 2, 2, 1},
    {"REELO           ", 53, 11, kNoTempo, 2, 2, 1},
    {"KESTA HALL      ", 54, 10, kNoTempo, 2, 2, 1},
    {"KESTA ROOM      ", 54, 10, kNoTempo, 2, 2, 1},
    {"KESTA PLATE     ", 54, 10, kNoTempo, 2, 2, 1},
    {"M.BAND COMP     ", 55, 16, kNoTempo, 2, 2, 1},
    {"ROOM ER         ", 56, 27, kNoTempo, 1, kSpeakers, 1},
    {"AUTO DOPPLER    ", 57, 16, kNoTempo, 1, kSpeakers, 1},
    {"FLD ROTATION    ", 58, 29, kNoTempo, kField, kField, 1},
    {"SPINDA          ", 59, 2, 25, 1, 1, 1},
    {"VNTG PHASER     ", 60, 7, 26, 1, 1, 1},
    {"DUAL PHASER     ", 61, 13, 27, 2, 2, 1},
    {"31BAND GEQ      ", 62, 31, kNoTempo, 1, 1, 1},
    {"15BAND GEQ      ", 63, 31, kNoTempo, 2, 2, 1},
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
