#include "addons/common/channels.h"
#include "addons/common/patchpage.h"
#include "addons/common/windowids.h"

using namespace patches;

namespace {

constexpr PatchRun ports[] = {slotOutputs, rackInputs};
constexpr PatchRun returns[] = {inputInserts};
constexpr PatchGridSpec grids[] = {
    {.direction = PatchGridSpec::ToPorts,
     .destinations = ports,
     .firstPort = 17,
     .firstSource = InputInsertOuts,
     .picture = "talvo_inputinsert_patch_upperframe_out",
     .title = "INSERT OUT"},
    {.direction = PatchGridSpec::FromPorts,
     .destinations = returns,
     .firstPort = SlotIns,
     .firstSource = InputInsertOuts,
     .picture = "talvo_inputinsert_patch_upperframe_in",
     .title = "INSERT IN"},
};

constexpr PatchPageSpec page{"II_Patch", "Input Insert Patch", channels::Input, grids};

constexpr AddOnEntry entries[] = {
    {.caption = "InputInsert Editor", .flags = 0, .open = openedPatchPage<page>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_InputInsertPatch, entries); }
