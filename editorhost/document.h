#pragma once

#include "memapi/imemapi.h"
#include "utilities/docusaveload.h"

#include <QObject>

// The document that the memory's contents are to the user. Null without a memory.
inline NS_Utilities::TDocuSaveLoad* documentOf(const IMemAPI* memory) {
    return memory ? dynamic_cast<NS_Utilities::TDocuSaveLoad*>(memory->MAPI_qself()) : nullptr;
}
