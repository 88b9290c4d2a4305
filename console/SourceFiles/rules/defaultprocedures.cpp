#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/rules/hooks.h"

constexpr std::array<DefaultProcedure, 16> DefaultProcList1 = {};

void runDefaultProcedures1(CMixerMemory& memory) {
    for (const DefaultProcedure run : DefaultProcList1)
        if (run) run(memory);
    CElement& library = memory[kBackupLibrary];
    for (int i = 0; i < library.instances(); ++i) library.SetValue(i, kLibEditFlag, 0, Change::All, kFromApi);
}

void runDefaultProcedures2(CMixerMemory& memory) {
    CElement& library = memory[kBackupLibrary];
    std::array<bool, kLibraryCount> edited;
    for (int i = 0; i < kLibraryCount; ++i) edited[i] = library.GetRawValue(i, kLibEditFlag) != 0;
    for (const DefaultProcedure run : DefaultProcList2)
        if (run) run(memory);
    for (int i = 0; i < kLibraryCount; ++i)
        library.SetValue(i, kLibEditFlag, edited[i], Change::All, kFromApi);
}
