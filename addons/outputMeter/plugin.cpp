#include "addons/common/meterpage.h"
#include "addons/common/windowids.h"

using namespace meterpage;

namespace {

constexpr int secondLine = 202, secondGroup = 469;

std::vector<Block> blocks() {
    return {{mix, "MIX", {0, 0}, 16},
            {matrix, "MATRIX", {0, secondLine}, 8},
            {stereo, "STEREO;L;R;MONO", {secondGroup, 0}, 3, 0, 1, {0, 25, 75}},
            {monitor, "MONITOR;L;R;C", {secondGroup, 0}, 3, 0, 1, {160, 185, 210}},
            {cue, "CUE;L;R", {secondGroup, 0}, 2, 0, 1, {300, 325}}};
}

constexpr Page page{blocks, "kSetupMeterSetup/kMeterSetupOutPoint", "popup_meterpoint",
                    "PRE EQ;PRE FADER;POST ON;", "onoff_peakhold2"};

constexpr forms::Form form{"OutputMeter",
                           "METER",
                           {942, 517},
                           [] { return rows(page); },
                           [] { return pictures(page, "talvo_metr_bak_onoff_peakhold2"); }};

constexpr AddOnEntry entries[] = {{.caption = "output Meter", .open = opened<Window, &form, &page>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_OutputMeter, entries); }
