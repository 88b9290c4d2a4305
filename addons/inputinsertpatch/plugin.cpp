/*
 * Describes the patch page for input inserts as constant data. The run of inserts gives the grids,
 * the grids go into the page, and the page is the template argument of the one entry's open
 * function.
 */
#include "addons/common/patchpage.h"
#include "addons/common/windowids.h"
#include "memapi/channels.h"

using namespace patches;

namespace {

constexpr PatchRun returns[] = {inputInserts};
constexpr auto grids = insertGrids(returns, InputInsertOuts, "talvo_inputinsert_patch_upperframe_out",
                                   "talvo_inputinsert_patch_upperframe_in");

constexpr PatchPageSpec page{"II_Patch", "Input Insert Patch", channels::Input, grids};

constexpr AddOnEntry entries[] = {
    {.caption = "InputInsert Editor", .flags = 0, .open = opened<PatchPage, &page>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_InputInsertPatch, entries); }
