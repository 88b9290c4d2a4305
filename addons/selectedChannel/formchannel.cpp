#include "addons/selectedChannel/form.h"

#include "addons/common/channelplate.h"
#include "memapi/valuetables.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/rows.h"

namespace selected {

using namespace forms;

std::vector<Row> channelRows() {
    const Settings stepping{{"checkable", false}, {"autoRepeat", true}};
    return joined({ChannelPlate::rows("ch_popup", "channel_label", "", {46, 52}, "talvo_slch_icon"),
                   {
                       choiceOfWords("MixMatrixLabel", "", {2, 113, 244, 10}, "talvo_slch_txt_mix_matrix"),
                       key("ChannelPrev", "", {27, 52, 19, 49}, "talvo_slch_btn_arrow_left", {}, stepping),
                       {"channelSelectPopup",
                        "CPopup",
                        "",
                        {32, 30, 115, 16},
                        {{"combinedImage", "talvo_slch_btn_select"}},
                        {{"checkable", false},
                         {"imagesSwapped", true},
                         {"columnsCount", 8},
                         {"labelSize", QSize(55, 16)},
                         {"tableId", valuetable::ChannelNames}}},
                       key("ChannelNext", "", {135, 52, 19, 49}, "talvo_slch_btn_arrow_right", {}, stepping),
                       popup("csOutPatchPopup", "", {181, 51, 57, 11},
                             {{"undoEnable", false},
                              {"columnsCount", 8},
                              {"labelSize", QSize(64, 16)},
                              {"tableId", valuetable::OutputPorts},
                              {"text", "slot"}}),
                       popup("csInPatchPopup", "", {181, 69, 57, 11},
                             {{"columnsCount", 8},
                              {"labelSize", QSize(64, 16)},
                              {"tableId", valuetable::InputPorts},
                              {"groupOverride", "1;48;8;48;16"},
                              {"text", "slot"}},
                             "FEkPatchInInput/kPatchIn;"),
                       key("csLibraryButton", "", {183, 9, 55, 11}, "talvo_slch_btn_library", {},
                           {{"checkable", false}}),
                   }});
}

} // namespace selected
