#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <optional>
#include <span>
#include <vector>

class CMixerMemory;

struct CPatchPortBase {
    const char* kind; // such as "SLOT1 IN"
    int number;       // within the kind
    std::optional<ParamAddress> name;
};

struct CPatchPortSrc : CPatchPortBase {
    std::vector<int> destinations; // rising
};

struct CPatchPortDst : CPatchPortBase {
    ParamAddress patch; // the value that names the source: 0 for none, else 1 + its index
    std::optional<int> source;
};

// Which sources feed which destinations, as the patch values told when it was last synchronised. Ports are
// numbered through all kinds of a side.
class CPatcher {
public:
    enum class Side { Input, Output };
    explicit CPatcher(Side side);

    void SyncFromMemory(const CMixerMemory& memory);

    std::span<const CPatchPortSrc> sources() const { return sourcePorts; }
    std::span<const CPatchPortDst> destinations() const { return destinationPorts; }

private:
    std::vector<CPatchPortSrc> sourcePorts;
    std::vector<CPatchPortDst> destinationPorts;
};
