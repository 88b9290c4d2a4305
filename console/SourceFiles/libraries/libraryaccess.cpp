/*
 * Answers the number and option queries from the library's row in LibraryDesc. Its recall computes
 * the initial scene value by value instead of reading a stored entry.
 */
#include "console/SourceFiles/libraries/libraryaccess.h"

#include "console/SourceFiles/libraries/initialscene.h"
#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/headamps.h"

int LibraryAccess::GetFirstNumber() const { return LibraryDesc[libraryNumber].firstEntry; }
int LibraryAccess::GetMaxNumber() const { return LibraryDesc[libraryNumber].lastEntry; }
int LibraryAccess::GetLastNumber() const { return LibraryDesc[libraryNumber].lastPreset; }
bool LibraryAccess::Has(RecordKind::Option option) const {
    return LibraryDesc[libraryNumber].kinds[0].options & option;
}

int LibraryAccess::Recall(int, int, int entry, ChangeKinds kinds, bool, int) {
    // Only entry 0 of library 0 can be produced without stored data; other requests end here
    // before the memory is touched.
    if (libraryNumber != 0 || entry != 0) return Mem::BadChecksum;
    for (int m = 0; m < kModuleCount; ++m) {
        CElement& element = memory[m];
        if (element.area() != StorageArea::Scene) continue;
        for (int p = 0; p < element.parameters(); ++p)
            for (int i = 0; i < element.instances(); ++i)
                memory.SetValueOf(m, i, p, initialSceneValue(element, i, p), kinds);
    }
    // Both updates work on the memory through v, so they run after the last scene value is
    // written.
    const Values v(memory, kinds);
    updateAllActiveOnMirrors(v);
    updateVESKAFromPatch(v);
    return Mem::Done;
}
