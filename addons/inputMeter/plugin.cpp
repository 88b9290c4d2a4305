/*
 * Describes a page of input meters as constant data and offers it as one window. The form calls
 * back for rows and pictures, both made from the same page description.
 */
#include "addons/common/meterpage.h"
#include "addons/common/windowids.h"

using namespace meterpage;

namespace {

constexpr int secondLine = 202;

// The blocks take 32, 16 and 8 channels, so the later ones start at 32 and 48, the sums of those
// before. Labels in the second begin at 33, one above its channel index.
std::vector<Block> blocks() {
    return {{input, "CH 1-32", {0, 0}, 32},
            {input, "CH 33-48", {0, secondLine}, 16, 32, 33},
            {input,
             "ST IN;1L;1R;2L;2R;3L;3R;4L;4R",
             {633, secondLine},
             8,
             48,
             1,
             {0, 25, 50, 75, 100, 125, 150, 175}}};
}

constexpr Page page{blocks,           "kSetupMeterSetup/kMeterSetupInpPoint",
                    "popup_inpoint",  "PRE HPF;PRE FADER;POST ON;",
                    "onoff_peakhold", 1};

constexpr forms::Form form{"InputMeter",
                           "METER",
                           {942, 517},
                           [] { return rows(page); },
                           [] { return pictures(page, "talvo_metr_bak_onoff_peakhold"); }};

constexpr AddOnEntry entries[] = {{.caption = "input Meter", .open = opened<Window, &form, &page>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_InputMeter, entries); }
