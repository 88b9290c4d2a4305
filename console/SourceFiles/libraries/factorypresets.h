#pragma once

#include "console/SourceFiles/mem_client.h"

#include <string>
#include <vector>

// What the entries hold that are in the libraries from the beginning. While one of these exists, the current
// client works on a scene of its own, which starts as the initial one.
class FactoryPresets {
public:
    explicit FactoryPresets(CMixerMemory& memory);

    // Puts an entry into the first channel or unit of that scene; answers its title.
    std::string show(int library, int kind, int entry);

private:
    std::string showDynamics(int kind, int entry);
    std::string showEffect(int entry);

    CMixerMemory& memory;
    std::vector<std::byte> scene;
    ClientScope client;
};
