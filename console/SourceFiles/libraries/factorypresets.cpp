#include "console/SourceFiles/libraries/factorypresets.h"

#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/libraries/initialscene.h"
#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/dynamicspresets.h"

#include <algorithm>

FactoryPresets::FactoryPresets(CMixerMemory& memory)
    : memory(memory)
    , scene(memory.area(StorageArea::Scene).size())
    , client(memory) {
    memory.SetContext(scene.data());
    CElement& effect = memory[kEffect]; // whose titles depend on the types behind them
    for (int unit = 0; unit < effect.instances(); ++unit)
        effect.PutStoredValue(unit, kEffectType, effect.GetInstanceDefault(unit, kEffectType), Change::None);
    for (int m = 0; m < kModuleCount; ++m) {
        CElement& element = memory[m];
        for (int p = 0; element.area() == StorageArea::Scene && p < element.parameters(); ++p)
            for (int i = 0; i < element.instances(); ++i)
                element.PutStoredValue(i, p, initialSceneValue(element, i, p), Change::None);
    }
}

std::string FactoryPresets::show(int library, int kind, int entry) {
    if (library == kDynamicsLibrary && entry > 0) return showDynamics(kind, entry);
    if (library == kEffectLibrary) return showEffect(entry);
    return "Initial Data    ";
}

// The first entries show each type; the defaults of dynamics are read from them.
std::string FactoryPresets::showDynamics(int kind, int entry) {
    constexpr const char* titles[] = {"Gate            ", "Ducking         ", "Compressor      ",
                                      "Expander        ", "Compander-H     ", "Compander-S     ",
                                      "De-Esser        "};
    constexpr Module modules[] = {kInputDynamics1, kInputDynamics2, kMixDynamics, kMatrixDynamics,
                                  kStereoDynamics};
    const auto shown = std::ranges::find(kPresetsOfDynamics, entry);
    const auto type =
        shown == std::end(kPresetsOfDynamics) ? int{kCompressor} : int(shown - kPresetsOfDynamics);

    CElement& element = memory[modules[kind]];
    element.PutStoredValue(0, kDynaType, type, Change::None);
    for (int p = kDynaType + 1; p < element.parameters(); ++p)
        element.PutStoredValue(0, p, element.GetInstanceDefault(0, p), Change::None);
    return titles[type];
}

std::string FactoryPresets::showEffect(int entry) {
    CElement& element = memory[kEffect];
    element.PutStoredValue(0, kEffectType, std::max(0, typeOfEffectPreset(entry)), Change::None);
    for (int p = kEffectMix; p < element.parameters(); ++p)
        if (p != kEffectType) element.PutStoredValue(0, p, element.GetInstanceDefault(0, p), Change::None);
    return entry ? effectPresetTitle(entry) : "Initial Data    ";
}
