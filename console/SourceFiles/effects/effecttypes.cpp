#include "console/SourceFiles/effects/effecttypes.h"

#include "console/SourceFiles/effects/effectlayouts.h"
#include "console/SourceFiles/mem_mixer.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace {

// Instead of a number of inputs or outputs: one for each speaker, and the whole field around the listener.
constexpr int kSpeakers = 0xD0, kField = 0xE0;

constexpr EffectType kTypes[] = {
    // name, parameters, inputs, outputs, size if it isn't 1
    {"REVERB HALL     ", effectlayout::reverb, 1, 2},
    {"REVERB ROOM     ", effectlayout::reverb, 1, 2},
    {"REVERB STAGE    ", effectlayout::reverb, 1, 2},
    {"REVERB PLATE    ", effectlayout::reverb, 1, 2},
    {"EARLY REF.      ", effectlayout::earlyReflections, 1, 2},
    {"GATE REVERB     ", effectlayout::gateReverb, 1, 2},
    {"REVERSE GATE    ", effectlayout::gateReverb, 1, 2},
    {"MONO DELAY      ", effectlayout::monoDelay, 1, 2},
    {"STEREO DELAY    ", effectlayout::stereoDelay, 2, 2},
    {"MOD.DELAY       ", effectlayout::modulatedDelay, 1, 2},
    {"DELAY LCR       ", effectlayout::delayLCR, 1, 2},
    {"ECHO            ", effectlayout::echo, 2, 2},
    {"CHORUS          ", effectlayout::chorus, 2, 2},
    {"FLANGE          ", effectlayout::flange, 2, 2},
    {"SYMPHONIC       ", effectlayout::symphonic, 2, 2},
    {"PHASER          ", effectlayout::phaser, 2, 2},
    {"AUTO PAN        ", effectlayout::autoPan, 2, 2},
    {"TREMOLO         ", effectlayout::tremolo, 2, 2},
    {"HQ.PITCH        ", effectlayout::hqPitch, 1, 2},
    {"DUAL PITCH      ", effectlayout::dualPitch, 2, 2},
    {"ROTARY          ", effectlayout::rotary, 1, 2},
    {"RING MOD.       ", effectlayout::ringModulation, 2, 2},
    {"MOD.FILTER      ", effectlayout::modulatedFilter, 2, 2},
    {"DISTORTION      ", effectlayout::distortion, 1, 2},
    {"AMP SIMULATE    ", effectlayout::ampSimulation, 1, 2},
    {"DYNA.FILTER     ", effectlayout::dynaFilter, 2, 2},
    {"DYNA.FLANGE     ", effectlayout::dynaFlange, 2, 2},
    {"DYNA.PHASER     ", effectlayout::dynaPhaser, 2, 2},
    {"REV+CHORUS      ", effectlayout::reverbPlusChorus, 1, 2},
    {"REV->CHORUS     ", effectlayout::reverbThenChorus, 1, 2},
    {"REV+FLANGE      ", effectlayout::reverbPlusFlange, 1, 2},
    {"REV->FLANGE     ", effectlayout::reverbThenFlange, 1, 2},
    {"REV+SYMPHO.     ", effectlayout::reverbPlusSymphonic, 1, 2},
    {"REV->SYMPHO.    ", effectlayout::reverbThenSymphonic, 1, 2},
    {"REV->PAN        ", effectlayout::reverbThenPan, 1, 2},
    {"DELAY+ER.       ", effectlayout::delayPlusEarly, 1, 2},
    {"DELAY->ER.      ", effectlayout::delayThenEarly, 1, 2},
    {"DELAY+REV       ", effectlayout::delayPlusReverb, 1, 2},
    {"DELAY->REV      ", effectlayout::delayThenReverb, 1, 2},
    {"DIST->DELAY     ", effectlayout::distortionThenDelay, 1, 2},
    {"MULTI FILTER    ", effectlayout::multiFilter, 2, 2},
    {"FREEZE          ", effectlayout::freeze, 1, 2},
    {"ST REVERB       ", effectlayout::stereoReverb, 2, 2},
    {"REVERB 5.1      ", effectlayout::reverb51, 1, 6, 4},
    {"OCTA REVERB     ", effectlayout::octaReverb, 8, 8, 4},
    {"AUTO PAN 5.1    ", effectlayout::autoPan51, 6, 6},
    {"CHORUS 5.1      ", effectlayout::chorus51, 6, 6},
    {"FLANGE 5.1      ", effectlayout::flange51, 6, 6},
    {"SYMPHO. 5.1     ", effectlayout::symphonic51, 6, 6},
    {"M.BAND DYNA.    ", effectlayout::bandDynamics, 2, 2},
    {"COMP 5.1        ", effectlayout::compressor51, 6, 6, 4},
    {"COMPAND 5.1     ", effectlayout::compander51, 6, 6, 4},
    {"TORVA           ", effectlayout::torva, 2, 2},
    {"TORVAS          ", effectlayout::torvas, 2, 2},
    {"GALEN           ", effectlayout::galen, 2, 2},
    {"GALENS          ", effectlayout::galens, 2, 2},
    {"MARLO           ", effectlayout::marlo, 2, 2},
    {"REELO           ", effectlayout::reelo, 2, 2},
    {"KESTA HALL      ", effectlayout::kesta, 2, 2},
    {"KESTA ROOM      ", effectlayout::kesta, 2, 2},
    {"KESTA PLATE     ", effectlayout::kesta, 2, 2},
    {"M.BAND COMP     ", effectlayout::bandCompressor, 2, 2},
    {"ROOM ER         ", effectlayout::roomReflections, 1, kSpeakers},
    {"AUTO DOPPLER    ", effectlayout::autoDoppler, 1, kSpeakers},
    {"FLD ROTATION    ", effectlayout::fieldRotation, kField, kField},
    {"SPINDA          ", effectlayout::spinda, 1, 1},
    {"VNTG PHASER     ", effectlayout::vintagePhaser, 1, 1},
    {"DUAL PHASER     ", effectlayout::dualPhaser, 2, 2},
    {"31BAND GEQ      ", {}, 1, 1},
    {"15BAND GEQ      ", {}, 2, 2},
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
