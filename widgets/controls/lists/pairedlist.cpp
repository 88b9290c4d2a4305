#include "widgets/controls/lists/pairedlist.h"

#include "widgets/forms/registry.h"

FORM_CLASS(CPairedListWidge)

#include "moc_pairedlist.cpp"
