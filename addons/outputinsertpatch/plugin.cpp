#include "addons/common/channels.h"
#include "addons/common/patchpage.h"
#include "addons/common/windowids.h"

using namespace patches;

namespace {

constexpr PatchRun ports[] = {slotOutputs, rackInputs};
constexpr PatchRun returns[] = {mixInserts, matrixInserts, stereoInserts};
constexpr PatchGridSpec grids[] = {
    {.direction = PatchGridSpec::ToPorts,
     .destinations = ports,
     .firstPort = 17,
     .firstSource = BusInsertOuts,
     .picture = "talvo_outputinsert_patch_upperframe_out",
     .title = "INSERT OUT"},
    {.direction = PatchGridSpec::FromPorts,
     .destinations = returns,
     .firstPort = SlotIns,
     .firstSource = BusInsertOuts,
     .picture = "talvo_outputinsert_patch_upperframe_in",
     .title = "INSERT IN"},
};

constexpr PatchPageSpec page{"OI_Patch", "Output Insert Patch", channels::Outputs, grids};

constexpr AddOnEntry entries[] = {
    {.caption = "OutputInsert Editor", .flags = 0, .open = openedPatchPage<page>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_OutputInsertPatch, entries); }
