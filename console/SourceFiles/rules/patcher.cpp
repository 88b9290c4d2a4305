/*
 * Builds the lists of source and destination ports for one side of the patching from constant
 * tables, then links them by the patch values in memory. The constructor lays the kinds of a table
 * end to end, so a port's index runs through all kinds in table order. SyncFromMemory reads one
 * patch value for each destination and rebuilds the links in both directions. Since a patch value
 * is 1 + a source's index, the order and sizes of the source tables fix what stored values mean.
 */
#include "console/SourceFiles/rules/patcher.h"

#include "console/SourceFiles/mem_mixer.h"

#include <array>

namespace {

// Where the values of a kind's ports lie: in one instance each, or in one parameter each of a single
// instance.
struct Addresses {
    ParamAddress first;
    enum { Nowhere, ByInstance, ByParameter } step = Nowhere;

    // Port 3 of SLOT2 IN starts from instance 16 and so gets name instance 19. A kind without
    // addresses stays at Nowhere and yields nothing.
    std::optional<ParamAddress> of(int port) const {
        if (step == Nowhere) return {};
        ParamAddress address = first;
        (step == ByInstance ? address.instance : address.parameter) += port;
        return address;
    }
};
// ParamAddress takes the parameter before the instance, the reverse of the arguments here.
constexpr Addresses instances(Module module, std::uint16_t first = 0, std::uint16_t parameter = 0) {
    return {{module, parameter, first}, Addresses::ByInstance};
}
constexpr Addresses parametersOf(Module module, std::uint16_t instance) {
    return {{module, 0, instance}, Addresses::ByParameter};
}

struct PortKind {
    const char* name;
    int ports;
    Addresses names = {};
    Addresses patches = {};
};

// Patch values 1 to 56 are ADIN, 57 to 72 SLOT1 IN, and RACK1 OUT begins at 105. A kind put in,
// moved or resized shifts the meaning of all values after it.
constexpr PortKind InputSourceKinds[] = {
    {"ADIN", 56, instances(kSetupPortNameAD)},
    {"SLOT1 IN", 16, instances(kSetupPortNameSlotIn)},
    {"SLOT2 IN", 16, instances(kSetupPortNameSlotIn, 16)},
    {"SLOT3 IN", 16, instances(kSetupPortNameSlotIn, 32)},
    {"RACK1 OUT", 2},
    {"RACK2 OUT", 2},
    {"RACK3 OUT", 2},
    {"RACK4 OUT", 2},
    {"RACK5 OUT", 2},
    {"RACK6 OUT", 2},
    {"RACK7 OUT", 2},
    {"RACK8 OUT", 2},
};

constexpr PortKind InputDestKinds[] = {
    {"INPUT", 56, instances(kNameInputChannel), instances(kPatchInInput)},
    {"INS IN IN", 48, {}, instances(kPatchInInsertInput)},
    {"INS IN MIX", 16, {}, instances(kPatchInInsertMix)},
    {"INS IN MTX", 8, {}, instances(kPatchInInsertMatrix)},
    {"INS IN ST", 3, {}, instances(kPatchInInsertStereo)},
    {"CAS IN MIX", 16, {}, instances(kPatchInCascadeMix)},
    {"CAS IN MTX", 8, {}, instances(kPatchInCascadeMatrix)},
    {"CAS IN ST", 3, {}, instances(kPatchInCascadeStereo)},
    {"CAS IN CUE", 2, {}, instances(kPatchInCascadeCue)},
    {"TALKBACK", 1, {}, instances(kSetupTalkback, 0, kTalkbackADCh)},
};

constexpr PortKind OutputSourceKinds[] = {
    {"MIX", 16, instances(kNameMixModule)},
    {"MTX", 8, instances(kNameMatrixModule)},
    {"ST", 3, instances(kNameStereoOutModule)},
    {"MONI", 3},
    {"DIRECT", 48},
    {"INS OUT IN", 48},
    {"INS OUT MIX", 16},
    {"INS OUT MTX", 8},
    {"INS OUT ST", 3},
    {"CAS OUT MIX", 16},
    {"CAS OUT MTX", 8},
    {"CAS OUT ST", 3},
    {"CAS OUT CUE", 2},
};

// The slots' names run through instances while their patches run through parameters: port 3 of
// SLOT2 OUT has name instance 19, but patch parameter 3 of instance 1.
constexpr PortKind OutputDestKinds[] = {
    {"OMNI OUT", 16, {}, instances(kPatchOutOmniOutSrc)},
    {"SLOT1 OUT", 16, instances(kSetupPortNameSlotOut), parametersOf(kPatchOutSlotOutSrc, 0)},
    {"SLOT2 OUT", 16, instances(kSetupPortNameSlotOut, 16), parametersOf(kPatchOutSlotOutSrc, 1)},
    {"SLOT3 OUT", 16, instances(kSetupPortNameSlotOut, 32), parametersOf(kPatchOutSlotOutSrc, 2)},
    {"RACK1 IN", 2, {}, parametersOf(kPatchOutRackSrc, 0)},
    {"RACK2 IN", 2, {}, parametersOf(kPatchOutRackSrc, 1)},
    {"RACK3 IN", 2, {}, parametersOf(kPatchOutRackSrc, 2)},
    {"RACK4 IN", 2, {}, parametersOf(kPatchOutRackSrc, 3)},
    {"RACK5 IN", 2, {}, parametersOf(kPatchOutRackSrc, 4)},
    {"RACK6 IN", 2, {}, parametersOf(kPatchOutRackSrc, 5)},
    {"RACK7 IN", 2, {}, parametersOf(kPatchOutRackSrc, 6)},
    {"RACK8 IN", 2, {}, parametersOf(kPatchOutRackSrc, 7)},
    {"D2TR OUT", 2, instances(kSetupPortNameD2TrOut), instances(kPatchOutD2trSrc)},
};

} // namespace

CPatcher::CPatcher(Side side) {
    const bool input = side == Side::Input;
    const std::span<const PortKind> from =
        input ? std::span<const PortKind>(InputSourceKinds) : OutputSourceKinds;
    const std::span<const PortKind> to = input ? std::span<const PortKind>(InputDestKinds) : OutputDestKinds;
    for (const PortKind& kind : from)
        for (int i = 0; i < kind.ports; ++i) sourcePorts.push_back({{kind.name, i, kind.names.of(i)}, {}});
    // The patch address is dereferenced, so a kind in a destination table must have one; only
    // names may be left out.
    for (const PortKind& kind : to)
        for (int i = 0; i < kind.ports; ++i)
            destinationPorts.push_back({{kind.name, i, kind.names.of(i)}, *kind.patches.of(i), {}});
}

void CPatcher::SyncFromMemory(const CMixerMemory& memory) {
    // Emptied first, or each synchronising would add to the links of the last.
    for (CPatchPortSrc& port : sourcePorts) port.destinations.clear();
    for (int i = 0; CPatchPortDst & port : destinationPorts) {
        const ParamAddress& patch = port.patch;
        // The value 0 becomes -1 and so fails the range check below, as does a value past the last
        // source. Both leave the port without a source.
        const int source = memory[patch.module].GetRawValue(patch.instance, patch.parameter) - 1;
        port.source.reset();
        if (source >= 0 && source < static_cast<int>(sourcePorts.size())) {
            port.source = source;
            sourcePorts[source].destinations.push_back(i);
        }
        ++i;
    }
}
