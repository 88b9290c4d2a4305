#include "console/SourceFiles/libraries/libraryaccess.h"

#include "console/SourceFiles/mem_mixer.h"

namespace {

struct LibraryNumbers {
    int highest, first, lastPreset, features;
};
using enum LibraryAccess::Feature;
constexpr LibraryNumbers numbers[kLibraryCount] = {{300, 0, 0, StoreUndo | RecallUndo | EditUndo},
                                                   {1, 0, 0, RecallUndo},
                                                   {1, 0, 0, RecallUndo},
                                                   {199, 0, 0, 0},
                                                   {199, 0, 0, 0},
                                                   {199, 1, 40, 0},
                                                   {199, 1, 3, 0},
                                                   {199, 1, 41, 0},
                                                   {199, 0, 0, 0},
                                                   {199, 1, 57, 0},
                                                   {1, 0, 0, RecallUndo}};

} // namespace

int LibraryAccess::GetFirstNumber() const { return numbers[libraryNumber].first; }
int LibraryAccess::GetMaxNumber() const { return numbers[libraryNumber].highest; }
int LibraryAccess::GetLastNumber() const { return numbers[libraryNumber].lastPreset; }
bool LibraryAccess::Has(Feature feature) const { return numbers[libraryNumber].features & feature; }

int LibraryAccess::Recall(int, int, int entry, ChangeKinds kinds, bool, int) {
    if (libraryNumber != 0 || entry != 0) return Mem::BadChecksum;
    for (int m = 0; m < kModuleCount; ++m) {
        CElement& element = memory[m];
        if (element.area() != StorageArea::Scene) continue;
        for (int p = 0; p < element.parameters(); ++p)
            for (int i = 0; i < element.instances(); ++i)
                memory.SetValueOf(m, i, p, element.GetInstanceDefault(i, p), kinds);
    }
    return Mem::Done;
}
