/*
 * Describes the direct out patch window as data: one grid from the direct outs to the ports, held
 * by a page specification that PatchPage shows. The page's address is a template argument, so it
 * needs static storage.
 */
#include "addons/common/patchpage.h"
#include "addons/common/windowids.h"
#include "memapi/channels.h"

using namespace patches;

namespace {

constexpr PatchGridSpec grids[] = {{.direction = PatchGridSpec::ToPorts,
                                    .destinations = directPorts,
                                    .firstPort = 1,
                                    .firstSource = DirectOuts,
                                    .picture = "talvo_ptch_bak_directout_upperframe"}};

constexpr PatchPageSpec page{"D_Patch", "Direct Out Patch", channels::Input, grids};

constexpr AddOnEntry entries[] = {
    {.caption = "DirectOutPatch Editor", .flags = 0, .open = opened<PatchPage, &page>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_DirectOutPatch, entries); }
