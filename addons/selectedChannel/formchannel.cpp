#include "addons/selectedChannel/form.h"

#include "widgets/artwork/theme.h"
#include "widgets/forms/rows.h"

namespace selected {

using namespace forms;

std::vector<Row> channelRows() {
    const Settings stepping{{"checkable", false}, {"autoRepeat", true}};
    const QRect name(5, 37, 62, 11);
    return {
        choiceOfWords("MixMatrixLabel", "", {2, 113, 244, 10}, "talvo_slch_txt_mix_matrix"),
        {"ch_popup",
         "CPopup",
         "",
         {46, 52, 89, 49},
         {{"combinedImage", "talvo_slch_icon"}},
         {{"focusPolicy", Qt::ClickFocus},
          {"labelSize", QSize(65, 16)},
          {"tableId", 1010},
          {"groupOverride", "8;8;8;8;8"}},
         eachKind("kIcon*Channel/kIconID")},
        {"channel_label",
         "CTransLabel",
         "ch_popup",
         {5, 17, 60, 18},
         {},
         {{"focusPolicy", Qt::ClickFocus}, {"textColor", QColor(Qt::white)}, {"font", theme::font(11)}}},
        {"NameEditLabel",
         "CTransLabel",
         "ch_popup",
         name,
         {},
         {{"textColor", QColor(Qt::white)}, {"alignment", int(Qt::AlignHCenter | Qt::AlignTop)}}},
        {"ch_name",
         "CNameEditor",
         "ch_popup",
         name,
         {},
         {{"frame", false},
          {"maxLength", 8},
          {"alignment", int(Qt::AlignHCenter)},
          {"textColor", theme::nameText},
          {"backgroundColor", theme::inputName}}},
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
          {"tableId", 23}}},
        key("ChannelNext", "", {135, 52, 19, 49}, "talvo_slch_btn_arrow_right", {}, stepping),
        popup("csOutPatchPopup", "", {181, 51, 57, 11},
              {{"undoEnable", false},
               {"columnsCount", 8},
               {"labelSize", QSize(64, 16)},
               {"tableId", 152},
               {"text", "slot"}}),
        popup("csInPatchPopup", "", {181, 69, 57, 11},
              {{"columnsCount", 8},
               {"labelSize", QSize(64, 16)},
               {"tableId", 15},
               {"groupOverride", "1;48;8;48;16"},
               {"text", "slot"}},
              "FEkPatchInInput/kPatchIn;"),
        key("csLibraryButton", "", {183, 9, 55, 11}, "talvo_slch_btn_library", {}, {{"checkable", false}}),
    };
}

} // namespace selected
