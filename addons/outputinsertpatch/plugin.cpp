#include "addons/common/patchpage.h"
#include "addons/common/windowids.h"
#include "memapi/channels.h"

using namespace patches;

namespace {

constexpr PatchRun returns[] = {mixInserts, matrixInserts, stereoInserts};
constexpr auto grids = insertGrids(returns, BusInsertOuts, "talvo_outputinsert_patch_upperframe_out",
                                   "talvo_outputinsert_patch_upperframe_in");

constexpr PatchPageSpec page{"OI_Patch", "Output Insert Patch", channels::Outputs, grids};

constexpr AddOnEntry entries[] = {
    {.caption = "OutputInsert Editor", .flags = 0, .open = opened<PatchPage, &page>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_OutputInsertPatch, entries); }
