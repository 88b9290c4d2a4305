#include "addons/common/patchpage.h"
#include "addons/common/windowids.h"
#include "memapi/channels.h"

using namespace patches;

namespace {

// The monitor can't feed the racks.
constexpr PatchGridSpec grids[] = {{.direction = PatchGridSpec::ToPorts,
                                    .destinations = outputPorts,
                                    .firstPort = 1,
                                    .firstSource = BusOuts,
                                    .picture = "talvo_ptch_bak_output_l_upperframe",
                                    .disabled = "(64, 27, 16, 3)"}};

constexpr PatchPageSpec page{"O_Patch", "Output Patch", channels::Outputs, grids, true};

constexpr AddOnEntry entries[] = {
    {.caption = "OutputPatch Editor", .flags = 0, .open = opened<PatchPage, &page>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_OutputPatch, entries); }
