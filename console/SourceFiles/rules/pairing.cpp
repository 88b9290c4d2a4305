#include "console/SourceFiles/mem_mixer.h"

int CElement::SetPairOn(int, int, PairMode, ChangeKinds) { return Mem::NotAvailable; }

int CElement::SetPairOff(int, int, ChangeKinds) { return Mem::NotAvailable; }
