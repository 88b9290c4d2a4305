#include "console/link/libraries/destinations.h"

#include "console/SourceFiles/mem_mixer.h"
#include "memapi/librarynumbers.h"

namespace {

struct Row {
    int library;
    int firstChannel, count;
    int kind;
};
constexpr Row rows[] = {
    {kInputChannelLibrary, 0, 56, 0},
    {kInputEQLibrary, 0, 56, 0},
    {kOutputChannelLibrary, 56, 16, 0},
    {kOutputEQLibrary, 56, 16, 0},
    {kOutputChannelLibrary, 72, 8, 1},
    {kOutputEQLibrary, 72, 8, 1},
    {kOutputChannelLibrary, 80, 3, 2},
    {kOutputEQLibrary, 80, 3, 2},
    {kDynamicsLibrary, 0, 56, 0},
    {kDynamicsLibrary, 56, 16, 2},
    {kDynamicsLibrary, 72, 8, 3},
    {kDynamicsLibrary, 80, 3, 4},
    {kGEQLibrary, 0, 8, 0},
    {kEffectLibrary, 0, 4, 0},
};

} // namespace

std::optional<LibraryDestination> recallDestination(int library, int channel, int variant) {
    if (library == kSceneLibrary) return LibraryDestination{};
    for (const Row& row : rows) {
        if (row.library != library || channel < row.firstChannel || channel >= row.firstChannel + row.count)
            continue;
        const bool second = library == kDynamicsLibrary && row.kind == 0 && variant != 0;
        return LibraryDestination{row.kind + second, channel - row.firstChannel};
    }
    return {};
}

std::optional<LibraryDestination> selectedDestination(const CMixerMemory& memory, int library, int variant) {
    const auto selected = [&](int parameter) {
        return int(memory[kBackupKeySelect].GetRawValue(0, parameter));
    };
    int channel = selected(kKeySelectSelCh);
    if (library == kEffectLibrary) channel = selected(kKeySelectEff);
    if (library == kGEQLibrary) {
        const int unit = selected(kKeySelectGEQ); // two to a rack, from 1
        channel = unit > 0 ? (unit - 1) / 2 : -1;
    }
    return recallDestination(library, channel, variant);
}
