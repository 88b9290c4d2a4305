/*
 * Describes the Channel Link window as data: rows() lists the controls with their places,
 * pictures() the artwork that those controls name, and form ties both to a title and a size. Rows
 * and pictures meet by name, so a picture must be called the same in both lists. selectorKeys and
 * busKeys() give the keys once more in another order, the one of the bits they switch.
 */
#include "addons/channelLink/form.h"

#include "widgets/artwork/surfaces.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

#include <QPainter>

using namespace forms;

namespace channellink {

// The index is the bit, so ha_btn is bit 0 and eq_btn bit 3, although EQ is second from the left
// in the window. Sorting this list by position would make keys switch the wrong bits.
const QStringList selectorKeys{"ha_btn", "bynamics1_btn", "bynamics2_btn", "eq_btn", "chon_btn", "fader_btn"};

// Bits 0 to 3 are the four general keys, then mix n has bit 3 + n and matrix n bit 19 + n. The
// last, matrix 8, is bit 27, so they fit into 32 bits.
QStringList busKeys() {
    QStringList keys{"mix_send__btn", "mix_on__btn", "matrix_send_btn", "matrix_on_btn"};
    for (int mix = 1; mix <= 16; ++mix) keys << QString("mix%1_btn").arg(mix);
    for (int matrix = 1; matrix <= 8; ++matrix) keys << QString("matrix%1_btn").arg(matrix);
    return keys;
}

namespace {

constexpr struct {
    // Both rows() and pictures() walk this table, so one new line gives a key and its picture.
    const char* object;
    int left;
    const char* picture;
    const char* legend;
    QColor colour;
} shared[] = {
    {"ha_btn", 13, "talvo_link_btn_ha", "HA", theme::mute},
    {"eq_btn", 80, "talvo_link_btn_eq", "EQ", theme::processing},
    {"bynamics1_btn", 147, "talvo_link_btn_dynamics1", "DYNAMICS 1", theme::processing},
    {"bynamics2_btn", 214, "talvo_link_btn_dynamics2", "DYNAMICS 2", theme::processing},
    {"mix_on__btn", 284, "talvo_link_btn_mix_on", "MIX ON", theme::on},
    {"mix_send__btn", 346, "talvo_link_btn_mix_send", "MIX SEND", theme::on},
    {"matrix_on_btn", 416, "talvo_link_btn_matrix_on", "MATRIX ON", theme::on},
    {"matrix_send_btn", 478, "talvo_link_btn_matrix_send", "MATRIX SEND", theme::on},
    {"fader_btn", 548, "talvo_link_btn_fader", "FADER", theme::neutral},
    {"chon_btn", 615, "talvo_link_btn_ch_on", "CH ON", theme::on},
};

// The number of the leftmost key is first: with 9, the names run from mix9_btn to mix16_btn.
std::vector<Row> busRow(const char* object, int first, int top, const char* picture) {
    constexpr int lefts[] = {20, 103, 185, 268, 351, 434, 516, 599};
    std::vector<Row> rows;
    for (int i = 0; i < 8; ++i)
        rows.push_back(key(QString(object).arg(first + i), "linkParam_frame", {lefts[i], top, 67, 25},
                           QString(picture).arg(first + i)));
    return rows;
}

std::vector<Row> rows() {
    std::vector<Row> rows{
        frame("chLinkmap_frame", "", {11, 11, 686, 237}, "talvo_chLinkMapBak"),
        pushKey("clear_all_btn", "chLinkmap_frame", {610, 203, 63, 13}, "talvo_link_btn_clear_all"),
        frame("linkParam_frame", "", {11, 266, 686, 249}, "talvo_LinkParamBak"),
    };
    for (int unit = 0; unit < units; ++unit) {
        constexpr int tops[] = {53, 97, 141, 199};
        // Sixteen units to a line, with 2 more pixels after every fourth. Unit 20 has column 4, so
        // left is 13 + 164 + 2 = 179 and top is tops[1], 97; units 48 to 51 start the last line.
        const int column = unit % 16, left = 13 + 41 * column + column / 4 * 2, top = tops[unit / 16];
        rows.push_back(control(
            QString("number_%1").arg(unit + 1), "CTransLabel", "chLinkmap_frame", {left, top - 11, 39, 10},
            {},
            {{"text", unit < inputs ? QString::number(unit + 1) : QString("ST IN %1").arg(unit - inputs + 1)},
             {"textColor", theme::caption},
             {"alignment", int(Qt::AlignCenter)}}));
        rows.push_back(
            control(QString("link_btn_%1").arg(unit + 1), "CPopup", "chLinkmap_frame", {left, top, 39, 14},
                    {{"combinedImage", "talvo_menu"}},
                    {{"focusPolicy", Qt::TabFocus}, {"columnsCount", 6}, {"labelSize", QSize(36, 16)}}));
    }
    for (const auto& each : shared)
        rows.push_back(key(each.object, "linkParam_frame", {each.left, 27, 58, 31}, each.picture));
    return joined({rows, busRow("mix%1_btn", 1, 111, "talvo_link_btn_mix_%1"),
                   busRow("mix%1_btn", 9, 144, "talvo_link_btn_mix_%1"),
                   busRow("matrix%1_btn", 1, 201, "talvo_link_btn_matrix_%1")});
}

// A column for each value. Members of a group share letter and colour.
void groupMark(QPainter& painter, const art::Cell& cell) {
    // Column 0 is no group, and 27 to 30 are the numbers of stereo inputs without one; these get
    // the dash. Colours repeat after four letters: column 5 is E in the colour of A.
    const bool linked = cell.column >= 1 && cell.column <= lastGroup;
    art::drawWell(painter, cell.box);
    if (linked) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(theme::buses[(cell.column - 1) % 4]);
        painter.drawRoundedRect(cell.box.adjusted(1, 1, -1, -1), theme::radius, theme::radius);
    }
    art::drawChoiceMark(painter, cell.box.adjusted(30, 0, 0, 0), linked ? theme::darkLegend : theme::scale);
    theme::drawText(painter, cell.box.adjusted(2, 0, -8, 0),
                    linked ? QString(QChar('A' + cell.column - 1)) : QString("-"),
                    linked ? theme::darkLegend : theme::dim, linked ? 10 : theme::legendSize);
}

std::vector<Paint> pictures() {
    using namespace print;
    std::vector<Paint> all{
        {"talvo_chLinkMapBak",
         panelGround(rows(), "chLinkmap_frame",
                     {plate({}), heading("LINK GROUPS OF THE INPUTS", {8, 12, 664, 12})})},
        {"talvo_LinkParamBak", panelGround(rows(), "linkParam_frame",
                                           {plate({}), heading("LINKED PARAMETERS", {8, 8, 664, 12}),
                                            heading("LINKED MIX SENDS", {8, 88, 664, 12}),
                                            heading("LINKED MATRIX SENDS", {8, 181, 664, 12})})},
        {"talvo_menu", groupMark, 1, lastGroup + 5},
        {"talvo_link_btn_clear_all", art::key("CLEAR ALL", theme::mute), 2},
    };
    for (const auto& each : shared) all.push_back({each.picture, art::key(each.legend, each.colour), 3});
    // The names must match what busRow() makes from its pattern.
    for (int mix = 1; mix <= 16; ++mix)
        all.push_back({QString("talvo_link_btn_mix_%1").arg(mix),
                       art::key(QString("MIX %1").arg(mix), theme::bus(mix)), 3});
    for (int matrix = 1; matrix <= 8; ++matrix)
        all.push_back({QString("talvo_link_btn_matrix_%1").arg(matrix),
                       art::key(QString("MATRIX %1").arg(matrix), theme::bus(matrix)), 3});
    return all;
}

} // namespace

// The extern declaration in the header gives this constant external linkage; const alone would
// keep it to this file.
const Form form{"ChannelLink", "Channel Link", {710, 526}, rows, pictures};

} // namespace channellink
