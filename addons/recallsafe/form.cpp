/*
 * Lays out and paints the window that chooses what a scene recall leaves untouched: a grid of
 * channels by fields for the inputs, another for the outputs, and a plate of global keys. Both
 * grids come from the two entries of sides, through sideRows() for the widgets and sideGround()
 * for the paint, and share keyLeft() so that heads, cells and bulk keys stand in line. Rows refer
 * to pictures by name, so rows() and pictures() have to change together.
 */
#include "addons/recallsafe/form.h"

#include "addons/common/assignmentgrid.h"
#include "memapi/channels.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

#include <QPainter>

using namespace forms;
using assignments::rowTop;

namespace recallsafe {
namespace {

// The order is that of the grid's columns. The first word becomes part of the names of the bulk
// keys, the second is printed over the column.
constexpr Field inputFields[] = {{"all", "ALL"},
                                 {"ha", "HA"},
                                 {"att", "ATT"},
                                 {"eq", "EQ"},
                                 {"dynamics1", "DYNAMICS 1"},
                                 {"dynamics2", "DYNAMICS 2"},
                                 {"mixon", "MIX ON"},
                                 {"mixsend", "MIX SEND"},
                                 {"matrixon", "MATRIX ON"},
                                 {"matrixsend", "MATRIX SEND"},
                                 {"fader", "FADER"},
                                 {"chon", "CH ON"}};
constexpr Field outputFields[] = {{"all", "ALL"},
                                  {"att", "ATT"},
                                  {"eq", "EQ"},
                                  {"dynamics1", "DYNAMICS 1"},
                                  {"matrixon", "MATRIX ON"},
                                  {"matrixsend", "MATRIX SEND"},
                                  {"fader", "FADER"},
                                  {"chon", "CH ON"},
                                  {"withmixsend", "WITH SEND"}};

// Where the keys of a field stand; the first one, for all fields, is wider.
constexpr int keyLeft(int field) { return field ? 191 + assignments::columnLeft(field - 1) : 168; }

// Measured on a side's plate. The safe keys stand at 132 in a frame that itself starts at 8, which
// makes the 140 here.
constexpr int headsTop = 4, rowsTop = 82, keysTop = 503, channelSafeLeft = 140;

} // namespace

// After the colon, the bits have one number for each field, in the order of the columns: "att" is
// 12 and "eq" is 1 on both sides, though in different columns. A field added above needs its
// number here. The 27 outputs are 16 mixes, 8 matrices and 3 stereo channels. Read as column, row,
// width and height, the disabled cells are the two matrix columns for the matrices, from row 16
// on, and the last column for the stereo channels, from row 24 on.
const Side sides[2] = {
    {"input", 56, inputFields, "FEkSetupRecallSafeIn/kRecallSafeMode", "0,55:0,11,12,1,2,3,7,6,9,8,4,5", "",
     theme::select, theme::inputName},
    {"output", 27, outputFields,
     "FEkSetupRecallSafeMix/kRecallSafeMode;08FEkSetupRecallSafeMatrix/kRecallSafeMode;"
     "03FEkSetupRecallSafeStereo/kRecallSafeMode",
     "0,35:0,12,1,2,9,8,4,5,10", "(4, 16, 2, 8);(8, 24, 1, 3)", theme::cue, theme::outputName},
};

namespace {

// The address of a single channel's safe switch, which is separate from the fields in the grid.
QString channelSafe(const Side& side, int row) {
    // The number of channels is what tells the inputs from the outputs here.
    if (side.channels == 56) return channels::code(row) + "kSetupRecallSafeIn/kRecallSafeOn";
    // Outputs are counted on from the first channel of the group that 56 belongs to. The module
    // and the number within it are looked up for each channel, because the rows run through mixes,
    // matrices and stereo channels in turn.
    const int channel = channels::infoOf(56).first + row;
    return channels::code(channels::moduleChannel(channel)) + "kSetupRecallSafe" +
           channels::infoOf(channel).module + "/kRecallSafeOn";
}

// Names and numbers count from 1, while the places and addresses go by the row from 0.
std::vector<Row> channelRow(const Side& side, int row) {
    const QString parent = side.part("_labels_frame"), number = QString::number(row + 1);
    return {control(side.part("_ch_") + number, "QLabel", parent, {0, rowTop(row), 56, 13}, {},
                    {{"autoFillBackground", true}, {"indent", 2}}),
            nameField(side.part("_name_edit_") + number, parent, {57, rowTop(row), 64, 13}, theme::well),
            key(side.part("_chsafe_onoff_") + number, parent, {132, rowTop(row), 20, 13}, "talvo_recl_btn_on",
                channelSafe(side, row))};
}

// Setting all stands above clearing all. The column comes last in the name, so input and "_eq"
// give input_set_all_eq, and the global pair, without a column, is other_set_all and
// other_clr_all.
std::vector<Row> bulkKeys(const QString& column, const QString& prefix, const QString& parent, int left) {
    return {
        pushKey(prefix + "_set_all" + column, parent, {left, keysTop, 13, 13}, "talvo_recl_btn_set_all"),
        pushKey(prefix + "_clr_all" + column, parent, {left, keysTop + 15, 13, 13}, "talvo_recl_btn_all")};
}

std::vector<Row> sideRows(const Side& side, const QRect& at) {
    const QString plate = side.part("_plate"), body = side.part("_frame_2"),
                  labels = side.part("_labels_frame");
    const int height = rowTop(side.channels - 1) + 13, count = int(side.fields.size());
    // Reaches to the right edge of the last column's keys. The grid starts at 8 + 154 = 162 on the
    // plate and the first key at 168; the 6 added make up for that, as the first column is wider
    // than its key.
    const int gridWidth = keyLeft(count - 1) + 13 - keyLeft(0) + 6;
    std::vector<Row> rows{
        frame(plate, "", at, side.part("_bak")),
        frame(body, plate, {8, rowsTop, 154 + gridWidth, height}),
        frame(labels, body, {0, 0, 152, height}),
        assignments::grid(side.part("_safe_cGrid"), body, {154, 0, gridWidth, height}, side.address,
                          side.cursor, side.channels, count,
                          {{"cellWidths", "27"},
                           {"gridWidths", QString("2,1,").repeated((count + 1) / 2)},
                           {"orientation", 0},
                           {"bitOrder", side.bits},
                           {"disabledRects", side.disabled}}),
    };
    for (int row = 0; row < side.channels; ++row) rows = joined({rows, channelRow(side, row)});
    // The safe keys are 20 wide and the bulk keys 13, so 3 more puts these about in the middle
    // below them.
    rows = joined({rows, bulkKeys("_ch_safe_onoff", side.name, plate, channelSafeLeft + 3)});
    for (int i = 0; i < count; ++i)
        rows = joined({rows, bulkKeys(QString("_") + side.fields[i].name, side.name, plate, keyLeft(i))});
    return rows;
}

std::vector<Row> globalRows() {
    // The object's name also ends the picture's name, so input_patch needs
    // talvo_recl_btn_input_patch among the pictures.
    const auto wide = [](const char* object, int left, int top, const char* module) {
        return key(object, "frameGlobal", {left, top, 55, 21}, QString("talvo_recl_btn_") + object,
                   QString("00kSetupRecallSafe") + module + "/kRecallSafeOn");
    };
    // Makes eight keys, 24 apart downwards. The places left open in name, picture and address are
    // filled in by repeated(). The two DCA columns use one picture for all keys, while the racks
    // have one each.
    const auto eight = [](const char* object, const QRect& first, const char* picture, const char* module) {
        return repeated(key(object, "frameGlobal", first, picture,
                            QString("%XkSetupRecallSafe") + module + "/kRecallSafeOn"),
                        8, {0, 24});
    };
    return joined({{frame("frameGlobal", "", {716, 26, 166, 540}, "talvo_recl_other_bak"),
                    wide("input_patch", 26, 32, "InputPatch"), wide("input_name", 86, 32, "InputName"),
                    wide("output_patch", 26, 56, "OutputPatch"), wide("output_name", 86, 56, "OutputName"),
                    eight("dca_%1_all", {18, 130, 21, 21}, "talvo_recl_btn_all_1", "DCAAll"),
                    eight("dca_%1_level_on", {43, 130, 55, 21}, "talvo_recl_btn_level_on", "DCA"),
                    eight("rack_%1", {105, 130, 55, 21}, "talvo_recl_btn_rack%1", "Rack")},
                   bulkKeys("", "other", "frameGlobal", 67)});
}

std::vector<Row> rows() {
    return joined(
        {sideRows(sides[0], {1, 26, 372, 540}), sideRows(sides[1], {380, 26, 329, 540}), globalRows()});
}

// ---- Pictures

// Words that read upwards over a column.
Print upright(int left, const QString& text) {
    // The origin goes to the foot of the column and the painter turns left, so that x runs
    // upwards: the text starts at 76 and may reach 4, clear of the rows at 82. The turn isn't
    // undone here, so whoever runs the prints has to keep it from the next one.
    return [=](QPainter& painter, const Plan&) {
        painter.translate(left, headsTop + 74);
        painter.rotate(-90);
        theme::drawText(painter, {2, 0, 72, 13}, text, theme::legend, theme::legendSize,
                        Qt::AlignLeft | Qt::AlignVCenter);
    };
}

// The words end at the given edge, a little before the keys: on the sides at 134 with keys from
// 143, on the global plate at 63 with keys from 67.
Print bulkWords(int right) {
    return [right](QPainter& painter, const Plan&) {
        for (const auto& [top, text] : {std::pair(keysTop, "SET ALL"), {keysTop + 15, "CLEAR ALL"}})
            theme::drawText(painter, QRectF(0, top, right, 13), text, theme::caption, theme::captionSize,
                            Qt::AlignRight | Qt::AlignVCenter);
    };
}

art::Recipe sideGround(const Side& side) {
    std::vector<Print> prints{print::plate({}), bulkWords(channelSafeLeft - 6),
                              upright(channelSafeLeft + 3, "SAFE ON/OFF")};
    // The heads take the same left edges as the bulk keys in sideRows(), so each stands over its
    // own column.
    for (int i = 0; i < int(side.fields.size()); ++i)
        prints.push_back(upright(keyLeft(i), side.fields[i].head));
    return panelGround(rows(), side.part("_plate"), prints);
}

// A full or an empty mark, as the cells above will have.
art::Glyph mark(bool full) {
    return [full](QPainter& painter, const QRectF& box, const QColor& colour) {
        painter.setPen(QPen(colour, 1));
        painter.setBrush(full ? QBrush(colour) : QBrush(Qt::NoBrush));
        painter.drawEllipse(box.center(), 2.6, 2.6);
    };
}

// The grounds of the sides go by the names that sideRows() asks for, input_bak and output_bak. The
// picture ending in set_all has the full mark, the one ending in just all is for clearing and has
// the empty one.
std::vector<Paint> pictures() {
    using namespace print;
    const auto safe = [](const char* legend) { return art::key(legend, theme::safe); };
    std::vector<Paint> all{
        {"talvo_recl_bak", panelGround(rows(), "",
                                       {ground(), heading("INPUT RECALL SAFE", {1, 10, 366, 12}),
                                        heading("OUTPUT RECALL SAFE", {380, 10, 323, 12}),
                                        heading("GLOBAL RECALL SAFE", {716, 10, 160, 12})})},
        {"input_bak", sideGround(sides[0])},
        {"output_bak", sideGround(sides[1])},
        {"talvo_recl_other_bak",
         panelGround(rows(), "frameGlobal",
                     {plate({}), heading("PATCH AND NAMES", {4, 14, 156, 11}), groove({9, 96}, {157, 96}),
                      above("dca_1_all", "DCA", 6, 24), above("rack_1", "RACK", 6),
                      each(8, [](int n) { return leftOf(QString("dca_%1_all").arg(n), QString::number(n)); }),
                      bulkWords(63)})},
        {"talvo_recl_btn_on", safe("ON"), 3},
        {"talvo_recl_btn_set_all", art::key(mark(true), theme::safe), 2},
        {"talvo_recl_btn_all", art::key(mark(false), theme::safe), 2},
        {"talvo_recl_btn_input_patch", safe("IN PATCH"), 3},
        {"talvo_recl_btn_input_name", safe("IN NAME"), 3},
        {"talvo_recl_btn_output_patch", safe("OUT PATCH"), 3},
        {"talvo_recl_btn_output_name", safe("OUT NAME"), 3},
        {"talvo_recl_btn_all_1", safe("ALL"), 3},
        {"talvo_recl_btn_level_on", safe("LEVEL/ON"), 3},
    };
    // Counted from 1, to match the names that repeated() makes for the eight rack keys.
    for (int rack = 1; rack <= 8; ++rack)
        all.push_back({QString("talvo_recl_btn_rack%1").arg(rack),
                       art::key(QString("RACK %1").arg(rack), theme::safe), 3});
    return all;
}

} // namespace

// Wide enough for the global plate, which starts at 716 and ends at 882.
const Form form{"RecallSafe", "Recall Safe Editor", {883, 580}, rows, pictures, "talvo_recl_bak"};

} // namespace recallsafe
