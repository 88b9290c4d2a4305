#include "addons/master/window.h"

#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

#include <QPainter>

using namespace forms;

namespace {

// Or the space bar would do it again, over what has been changed since.
const Settings clicked{{"focusPolicy", Qt::NoFocus}};
const Settings repeats{{"autoRepeat", true}, {"focusPolicy", Qt::ClickFocus}};

Row opener(const char* object, int left, int top, const char* picture) {
    return pushKey(object, "nvkeyFrame", {left, top, 15, 15}, picture, clicked);
}

Row text(const char* object, const QRect& at, qreal size) {
    return display(object, "sceneFrame", at, {},
                   {{"alignment", int(Qt::AlignCenter)}, {"font", theme::font(size)}});
}

std::vector<Row> rows() {
    return joined({
        {
            frame("chselFrame", "", {6, 21, 128, 85}, "talvo_mstr_bak_ch_select"),
            frame("syncFrame", "", {6, 111, 128, 63}, "talvo_mstr_sync_bak"),
            frame("sceneFrame", "", {6, 181, 128, 151}, "talvo_mstr_scene_bak"),
            frame("nvkeyFrame", "", {3, 341, 134, 96}, "talvo_mstr_control_bak"),
            pushKey("ch_prev_btn", "chselFrame", {0, 29, 19, 49}, "talvo_mstr_btn_left_arrow", repeats),
            pushKey("ch_next_btn", "chselFrame", {109, 29, 19, 49}, "talvo_mstr_btn_right_arrow", repeats),
            ChannelPlate::chooser("chselFrame", {6, 7}, "talvo_mstr_btn_select", 50),
        },
        ChannelPlate::rows("ch_icon_popup", "ch_label", "chselFrame", {20, 29}, "talvo_mstr_icon"),
        {
            key("online_offline_btn", "syncFrame", {6, 17, 115, 16}, "talvo_mstr_btn_on_offline", {},
                clicked),
            pushKey("resync_btn", "syncFrame", {6, 38, 115, 16}, "talvo_mstr_btn_resync", clicked),
            choiceOfWords("scene_state", "sceneFrame", {6, 5, 116, 12}, "talvo_mstr_txt_scene_state"),
            text("scene_label", {23, 20, 78, 23}, 19),
            text("scene_name", {8, 45, 97, 18}, 8),
            choiceOfWords("scene_lock_state", "sceneFrame", {106, 22, 14, 14}, "talvo_mstr_btn_rock"),
            choiceOfWords("scene_edit_state", "sceneFrame", {106, 45, 14, 14}, "talvo_mstr_btn_edit"),
            pushKey("scene_next_btn", "sceneFrame", {48, 71, 34, 34}, "talvo_mstr_btn_up_arrow", repeats),
            pushKey("scene_prev_btn", "sceneFrame", {48, 111, 34, 34}, "talvo_mstr_btn_down_arrow", repeats),
            pushKey("scene_store_btn", "sceneFrame", {7, 92, 34, 34}, "talvo_mstr_btn_store", clicked),
            pushKey("scene_recall_btn", "sceneFrame", {88, 92, 34, 34}, "talvo_mstr_btn_recall", clicked),
            opener("ch1_16_btn", 11, 46, "talvo_mstr_btn_input_ch"),
            opener("ch17_32_btn", 11, 18, "talvo_mstr_btn_input_ch"),
            opener("ch33_48_btn", 105, 18, "talvo_mstr_btn_input_ch"),
            words("ch33_48_text", "nvkeyFrame", {98, 33, 29, 9},
                  "talvo_mstr_txt_33_48"), // not on every console
            opener("stin_btn", 39, 46, "talvo_mstr_btn_input_ch"),
            opener("mix_btn", 71, 36, "talvo_mstr_btn_output_ch"),
            opener("mtrix_btn", 71, 7, "talvo_mstr_btn_output_ch"),
            opener("stereo_btn", 105, 46, "talvo_mstr_btn_output_ch"),
            opener("dca_btn", 71, 64, "talvo_mstr_btn_dca"),
        },
    });
}

// A small padlock: closed, closed for good, or none.
void lockIcon(QPainter& painter, const art::Cell& cell) {
    enum { readOnly, protectedEntry, open };
    if (cell.row == open) return;
    const QColor colour = cell.row == readOnly ? theme::alert : theme::cue;
    const QRectF body(cell.box.left() + 2.5, cell.box.top() + 6, cell.box.width() - 5, 6.5);
    painter.setPen(QPen(colour, 1.4));
    painter.setBrush(Qt::NoBrush);
    painter.drawArc(QRectF(body.left() + 1.6, body.top() - 4.5, body.width() - 3.2, 9), 0, 180 * 16);
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawRoundedRect(body, 1, 1);
}

// Says which scene the keys below are about; the words must be read from afar and without colours.
void sceneState(QPainter& painter, const art::Cell& cell) {
    const bool browsing = cell.row == 1;
    if (browsing) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(theme::cue);
        painter.drawRoundedRect(cell.box, theme::radius, theme::radius);
    }
    theme::drawText(painter, cell.box, browsing ? "NOT RECALLED" : "CURRENT SCENE",
                    browsing ? theme::darkLegend : theme::caption, theme::legendSize + 1);
}

std::vector<Paint> pictures() {
    using namespace print;
    using namespace art;
    const auto sign = [](int degrees) { return key(glyph::arrow(degrees), theme::select); };
    const auto below = [](const char* object, const char* words) { return print::below(object, words); };
    const std::vector<Print> keys = {plate({}),
                                     heading("OVERVIEW", {6, 2, 60, 10}),
                                     below("ch1_16_btn", "1-16"),
                                     below("ch17_32_btn", "17-32"),
                                     below("stin_btn", "ST IN"),
                                     below("mix_btn", "MIX"),
                                     below("mtrix_btn", "MATRIX"),
                                     below("stereo_btn", "STEREO"),
                                     below("dca_btn", "DCA")};
    return {
        {"talvo_mstr_bak_48",
         panelGround(rows(), "", {ground(), heading("SELECTED CHANNEL", {6, 7, 128, 11})})},
        {"talvo_mstr_bak_ch_select", panelGround(rows(), "chselFrame", {plate({})})},
        {"talvo_mstr_sync_bak",
         panelGround(rows(), "syncFrame", {plate({}), heading("CONSOLE", {6, 3, 116, 11})})},
        {"talvo_mstr_scene_bak", panelGround(rows(), "sceneFrame", {plate({})})},
        {"talvo_mstr_control_bak", panelGround(rows(), "nvkeyFrame", keys)},
        {"talvo_mstr_txt_33_48", caption({"33-48"})},
        {"talvo_mstr_btn_left_arrow", sign(180), 2},
        {"talvo_mstr_btn_right_arrow", sign(0), 2},
        {"talvo_mstr_btn_up_arrow", sign(270), 2},
        {"talvo_mstr_btn_down_arrow", sign(90), 2},
        {"talvo_mstr_btn_select", swapped(key("SELECT CHANNEL", theme::select)), 2},
        {"talvo_mstr_icon", channelIcon(), 1, 80},
        {"talvo_mstr_btn_on_offline", key("ONLINE", theme::on), 3},
        {"talvo_mstr_btn_resync", key("RE-SYNCHRONIZE", theme::select), 2},
        {"talvo_mstr_txt_scene_state", sceneState, 2},
        {"talvo_mstr_btn_rock", lockIcon, 3},
        {"talvo_mstr_btn_edit", swapped(lamp("E", theme::cue)), 2},
        {"talvo_mstr_btn_store", key("STORE", theme::alert), 2},
        {"talvo_mstr_btn_recall", key("RECALL", theme::on), 2},
        {"talvo_mstr_btn_input_ch", key("", theme::safe), 2},
        {"talvo_mstr_btn_output_ch", key("", theme::cue), 2},
        {"talvo_mstr_btn_dca", key("", theme::processing), 2},
    };
}

} // namespace

const Form MasterEditor::form{"MasterEditor", "  Master", {140, 450}, rows, pictures, "talvo_mstr_bak_48"};
