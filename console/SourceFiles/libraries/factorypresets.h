#pragma once

#include "console/SourceFiles/mem_client.h"

#include <string>
#include <vector>

// What the entries hold that are in the libraries from the beginning. While one of these exists, the current
// client works on a scene of its own, which starts as the initial one.
class FactoryPresets {
public:
    explicit FactoryPresets(CMixerMemory& memory);
    virtual ~FactoryPresets() = default;

    // Puts an entry into the first channel or unit of that scene; returns its title.
    virtual std::string show(int library, int kind, int entry);

protected:
    CMixerMemory& memory;

private:
    std::string showDynamics(int kind, int entry);
    std::string showEffect(int entry);

    std::vector<std::byte> scene;
    ClientScope client;
};
