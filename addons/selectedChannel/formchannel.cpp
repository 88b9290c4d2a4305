#include "addons/selectedChannel/form.h"

#include "addons/common/channelplate.h"
#include "memapi/valuetables.h"

namespace selected {

using namespace forms;

std::vector<Row> channelRows() {
    const Settings stepping{{"autoRepeat", true}};
    return joined(
        {ChannelPlate::rows("ch_popup", "channel_label", "", {46, 52}, "talvo_slch_icon"),
         {
             choiceOfWords("MixMatrixLabel", "", {2, 113, 244, 10}, "talvo_slch_txt_mix_matrix"),
             pushKey("ChannelPrev", "", {27, 52, 19, 49}, "talvo_slch_btn_arrow_left", stepping),
             ChannelPlate::chooser("", {32, 30}, "talvo_slch_btn_select", 55),
             pushKey("ChannelNext", "", {135, 52, 19, 49}, "talvo_slch_btn_arrow_right", stepping),
             popup("csOutPatchPopup", "", {181, 51, 57, 11}, 8, {64, 16},
                   {{"undoEnable", false}, {"tableId", valuetable::OutputPorts}, {"text", "slot"}}),
             popup("csInPatchPopup", "", {181, 69, 57, 11}, 8, {64, 16},
                   {{"tableId", valuetable::InputPorts}, {"groupOverride", "1;48;8;48;16"}, {"text", "slot"}},
                   "FEkPatchInInput/kPatchIn;"),
             pushKey("csLibraryButton", "", {183, 9, 55, 11}, "talvo_slch_btn_library"),
         }});
}

} // namespace selected
