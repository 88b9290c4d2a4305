#pragma once

#include "console/SourceFiles/libraries/factorypresets.h"

// Like a real console, this one has factory presets that are no plain defaults. An editor can't know them.
class OwnPresets final : public FactoryPresets {
public:
    using FactoryPresets::FactoryPresets;

    std::string show(int library, int kind, int entry) override;

private:
    void put(int module, int parameter, int value);
};
