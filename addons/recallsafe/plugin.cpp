/*
 * Builds and runs an editor that marks what a recall leaves alone, in three panels: inputs,
 * outputs and the whole console. The two sides are described by one table, from which rows() makes
 * the widgets and pictures() their artwork. The window then finds the widgets again by the same
 * names, made of the side's name, a word and a number from 1. Single keys and the grids carry
 * their addresses in the form, while keys that set or clear many values act through click
 * handlers. look() works out the input labels and which input rows are shown.
 */
#include "addons/common/assignmentgrid.h"
#include "addons/common/bulkchange.h"
#include "addons/common/channelname.h"
#include "addons/common/editorwindow.h"
#include "addons/common/windowids.h"
#include "memapi/channels.h"
#include "memapi/undostep.h"
#include "memapi/valuetables.h"
#include "widgets/controls/grid/grid.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

#include <QAbstractButton>
#include <QEvent>
#include <QLabel>
#include <QPainter>

#include <span>

using namespace forms;
using assignments::rowTop;

namespace {

// ---- The form

// A column of a grid, with a key to set and one to clear it for all channels.
struct Field {
    const char* name; // ends the names of its keys
    const char* head;
};

// Describes one of the two channel panels, so that the same functions can build, draw and connect
// both. The position of a field in the list is also its column in the grid and the number that
// setAllChannelsForField() gets.
struct Side {
    const char* name; // begins the names of the widgets
    int channels;
    std::span<const Field> fields;
    const char* address;
    const char* bits; // of the fields, as CGrid takes them
    const char* disabled;
    QColor text;   // of the channels' labels
    QColor cursor; // behind them
    QString part(const char* what) const { return QString(name) + what; }
};

// The order has to agree with the numbers after the colon in the side's bit order, twelve here and
// nine for the outputs. ATT goes with 12 and EQ with 1 on both sides, though they stand in
// different columns.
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

// The view of the grid begins at 82 and is 415 high, so it ends at 497, six pixels before the keys
// at 503. The 140 is the place of the channel keys on the plate: the body starts at 8 and they
// stand at 132 within it.
constexpr int headsTop = 4, rowsTop = 82, keysTop = 503, channelSafeLeft = 140;

// The disabled rectangles give column, row, width and height in cells: (4, 16, 2, 8) takes MATRIX
// ON and MATRIX SEND from the eight matrices, and (8, 24, 1, 3) takes WITH SEND from the last
// three rows. Moving a field or a row means changing these numbers too.
const Side sides[2] = {
    {"input", 56, inputFields, "FEkSetupRecallSafeIn/kRecallSafeMode", "0,55:0,11,12,1,2,3,7,6,9,8,4,5", "",
     theme::select, theme::inputName},
    {"output", 27, outputFields,
     "FEkSetupRecallSafeMix/kRecallSafeMode;08FEkSetupRecallSafeMatrix/kRecallSafeMode;"
     "03FEkSetupRecallSafeStereo/kRecallSafeMode",
     "0,35:0,12,1,2,9,8,4,5,10", "(4, 16, 2, 8);(8, 24, 1, 3)", theme::cue, theme::outputName},
};

// The outputs are one run of rows here but several modules in the memory, so a row first becomes a
// channel of the whole console and then a number within its module. Row 16 has to be addressed as
// the first matrix, not as a seventeenth mix. The count of 56 is what tells the inputs from the
// outputs.
QString channelSafe(const Side& side, int row) {
    if (side.channels == 56) return channels::code(row) + "kSetupRecallSafeIn/kRecallSafeOn";
    const int channel = channels::infoOf(56).first + row;
    return channels::code(channels::moduleChannel(channel)) + "kSetupRecallSafe" +
           channels::infoOf(channel).module + "/kRecallSafeOn";
}

// Rows count from 0 and names from 1; the window looks the widgets up again with row + 1. The
// label has to fill its own background, or the colour that paint() gives it behind the text would
// not show.
std::vector<Row> channelRow(const Side& side, int row) {
    const QString parent = side.part("_labels_frame"), number = QString::number(row + 1);
    return {control(side.part("_ch_") + number, "QLabel", parent, {0, rowTop(row), 56, 13}, {},
                    {{"autoFillBackground", true}, {"indent", 2}}),
            nameField(side.part("_name_edit_") + number, parent, {57, rowTop(row), 64, 13}, theme::well),
            key(side.part("_chsafe_onoff_") + number, parent, {132, rowTop(row), 20, 13}, "talvo_recl_btn_on",
                channelSafe(side, row))};
}

// The column is either empty or begins with an underscore, which gives names such as
// input_set_all_dynamics1 or other_set_all. The click handlers of the window are tied to exactly
// these names.
std::vector<Row> bulkKeys(const QString& column, const QString& prefix, const QString& parent, int left) {
    return {
        pushKey(prefix + "_set_all" + column, parent, {left, keysTop, 13, 13}, "talvo_recl_btn_set_all"),
        pushKey(prefix + "_clr_all" + column, parent, {left, keysTop + 15, 13, 13}, "talvo_recl_btn_all")};
}

// Labels and grid are both children of the body, which setUp() later puts into a scrolling view,
// so they move together. The keys for whole columns belong to the plate and stay in place below.
std::vector<Row> sideRows(const Side& side, const QRect& at) {
    const QString plate = side.part("_plate"), body = side.part("_frame_2"),
                  labels = side.part("_labels_frame");
    const int height = rowTop(side.channels - 1) + 13, count = int(side.fields.size());
    // The grid starts at 8 + 154 = 162 on the plate, six pixels before the first key. Adding those
    // six to the distance from the first key's left to the last key's right makes the grid end
    // flush with the last key.
    const int gridWidth = keyLeft(count - 1) + 13 - keyLeft(0) + 6;
    // The pattern of line widths holds two numbers, so it is repeated for half the fields, rounded
    // up: six times for twelve fields, and five times for nine, where one number is left over.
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
    rows = joined({rows, bulkKeys("_ch_safe_onoff", side.name, plate, channelSafeLeft + 3)});
    for (int i = 0; i < count; ++i)
        rows = joined({rows, bulkKeys(QString("_") + side.fields[i].name, side.name, plate, keyLeft(i))});
    return rows;
}

std::vector<Row> globalRows() {
    const auto wide = [](const char* object, int left, int top, const char* module) {
        return key(object, "frameGlobal", {left, top, 55, 21}, QString("talvo_recl_btn_") + object,
                   QString("00kSetupRecallSafe") + module + "/kRecallSafeOn");
    };
    // Makes eight keys from the first, each 24 pixels below the one before. The %1 in the name and
    // in the rack's picture stands for the number from 1, so pictures() has to supply
    // talvo_recl_btn_rack1 to talvo_recl_btn_rack8.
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

// The three panels leave seven pixels between them: the inputs end at 373, the outputs run from
// 380 to 709, and the global panel begins at 716.
std::vector<Row> rows() {
    return joined(
        {sideRows(sides[0], {1, 26, 372, 540}), sideRows(sides[1], {380, 26, 329, 540}), globalRows()});
}

// ---- Pictures

// Words that read upwards over a column.
Print upright(int left, const QString& text) {
    return [=](QPainter& painter, const Plan&) {
        // After the turn, x runs upwards from 78 and y to the right from the column's left edge. A
        // box from 2 to 74 therefore covers the heights from 76 up to 4, which is headsTop.
        painter.translate(left, headsTop + 74);
        painter.rotate(-90);
        theme::drawText(painter, {2, 0, 72, 13}, text, theme::legend, theme::legendSize,
                        Qt::AlignLeft | Qt::AlignVCenter);
    };
}

Print bulkWords(int right) {
    return [right](QPainter& painter, const Plan&) {
        // The first entry is written out as a pair to give the list its type; the second takes it
        // over. The tops are those that bulkKeys() uses, so words and keys stay level.
        for (const auto& [top, text] : {std::pair(keysTop, "SET ALL"), {keysTop + 15, "CLEAR ALL"}})
            theme::drawText(painter, QRectF(0, top, right, 13), text, theme::caption, theme::captionSize,
                            Qt::AlignRight | Qt::AlignVCenter);
    };
}

art::Recipe sideGround(const Side& side) {
    std::vector<Print> prints{print::plate({}), bulkWords(channelSafeLeft - 6),
                              upright(channelSafeLeft + 3, "SAFE ON/OFF")};
    // Heads take their place from keyLeft(), as the keys under the columns do, so a new field
    // brings its head along.
    for (int i = 0; i < int(side.fields.size()); ++i)
        prints.push_back(upright(keyLeft(i), side.fields[i].head));
    return panelGround(rows(), side.part("_plate"), prints);
}

// A full or an empty mark, as the cells above will have.
art::Glyph mark(bool full) {
    // The radius of 2.6 gives a dot about five pixels wide in a key of 13. The full one goes on
    // the keys that set and the empty one on those that clear.
    return [full](QPainter& painter, const QRectF& box, const QColor& colour) {
        painter.setPen(QPen(colour, 1));
        painter.setBrush(full ? QBrush(colour) : QBrush(Qt::NoBrush));
        painter.drawEllipse(box.center(), 2.6, 2.6);
    };
}

// The names have to match the pictures that the rows ask for, including those put together from
// parts, such as input_bak. The number at the end is 3 for keys that stay on or off and 2 for
// those that are only pushed.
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
    for (int rack = 1; rack <= 8; ++rack)
        all.push_back({QString("talvo_recl_btn_rack%1").arg(rack),
                       art::key(QString("RACK %1").arg(rack), theme::safe), 3});
    return all;
}

constexpr Form form{"RecallSafe", "Recall Safe Editor", {883, 580}, rows, pictures, "talvo_recl_bak"};

// ---- The window

constexpr NamedRun inputSafe[] = {{"kSetupRecallSafeIn/kRecallSafeOn", 56, true}};
// The runs cover 16 + 8 + 3 = 27 channels, the same as the rows of the output side, and have to
// change along with it.
constexpr NamedRun outputSafe[] = {{"kSetupRecallSafeMix/kRecallSafeOn", 16},
                                   {"kSetupRecallSafeMatrix/kRecallSafeOn", 8},
                                   {"kSetupRecallSafeStereo/kRecallSafeOn", 3}};
// The level keys of the DCA groups are left out on purpose of this list: SET ALL does not touch
// them, and CLEAR ALL resets them through clearLevels() before it goes through the list.
constexpr NamedRun global[] = {
    {"kSetupRecallSafeInputPatch/kRecallSafeOn"},  {"kSetupRecallSafeInputName/kRecallSafeOn"},
    {"kSetupRecallSafeOutputPatch/kRecallSafeOn"}, {"kSetupRecallSafeOutputName/kRecallSafeOn"},
    {"kSetupRecallSafeDCAAll/kRecallSafeOn", 8},   {"kSetupRecallSafeRack/kRecallSafeOn", 8}};

// Protects settings from recalls: fields of the inputs, fields of the outputs, and all that concerns the
// whole console.
class RecallSafe : public EditorWindow {
public:
    // The keys for single fields are connected in setUp(), those for the channel keys and the
    // global panel here. The handlers ask for memory() when clicked instead of keeping what it is
    // during construction.
    explicit RecallSafe(AddOn& addOn)
        : EditorWindow(addOn, form) {
        for (int i = 0; i < 2; ++i) setUp(i);
        onClick("input_set_all_ch_safe_onoff", [this] { setAll(*memory(), inputSafe, 1); });
        onClick("input_clr_all_ch_safe_onoff", [this] { setAll(*memory(), inputSafe, 0); });
        onClick("output_set_all_ch_safe_onoff", [this] { setAll(*memory(), outputSafe, 1); });
        onClick("output_clr_all_ch_safe_onoff", [this] { setAll(*memory(), outputSafe, 0); });
        onClick("other_set_all", [this] { setAll(*memory(), global, 1); });
        onClick("other_clr_all", [this] {
            clearLevels();
            setAll(*memory(), global, 0);
        });
    }

protected:
    void memoryAttached(IMemAPI& api) override {
        EditorWindow::memoryAttached(api);
        // The channel numbers of the outputs follow those of the inputs, so row 0 of the second
        // side is channel inputCount.
        for (int i = 0; i < 2; ++i)
            for (int row = 0; row < sides[i].channels; ++row)
                channels::showName(api, *ui.get(sides[i].part("_name_edit_%1"), row + 1),
                                   i * channels::inputCount + row);
    }

    View look(FollowedValues& values) override {
        View view;
        const bool model48 = values.isModel48();
        const int pairMode = values.value("kSetupPairMode/kPairMode", 0);
        // The rectangle spans all twelve fields and the rows 32 to 47, the sixteen channels that
        // only the larger model has.
        view.properties["input_safe_cGrid.disabledRects"] = model48 ? "" : "(0, 32, 12, 16)";
        for (int row = 0; row < channels::inputCount; ++row) {
            QString text;
            memory()->MAPI_valueText(0, valuetable::ChannelNames, &text, nullptr, row, pairMode == 1, 0, 0);
            view.texts[QString("input_ch_%1").arg(row + 1)] = text;
            // Name field and channel key disappear for a channel that the model lacks. The label
            // is not in this list and keeps its place in the row.
            for (const char* object : {"input_name_edit_%1", "input_chsafe_onoff_%1"})
                view.shown[QString(object).arg(row + 1)] = channels::exists(row, model48);
        }
        return view;
    }

    // A name that is dropped on a field still has to be confirmed there.
    bool eventFilter(QObject* field, QEvent* event) override {
        // The filter runs before the field sees the event, so the field has the focus by the time
        // it takes the drop. setUp() installs it on the name fields, which are widgets, and
        // returning false lets the event go on to them.
        if (event->type() == QEvent::Drop) static_cast<QWidget*>(field)->setFocus();
        return false;
    }

private:
    // Levels only matter for groups that are not safe as a whole, and are a step of undo by themselves.
    void clearLevels() {
        // Lives until the function returns, so that all eight writes fall within it.
        const UserAct act(*memory());
        for (int group = 0; group < 8; ++group)
            setValueAt(*memory(), "kSetupRecallSafeDCA/kRecallSafeOn", group, 0);
    }

    void setUp(int index) {
        const Side& side = sides[index];
        auto* content = ui.get(side.part("_frame_2"));
        auto* view = new assignments::GridView(ui.get(side.part("_plate")));
        view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        // The place has to be read before setWidget(), which moves the content into the view and
        // so changes its coordinates. The 16 extra pixels leave room for a vertical scroll bar
        // beside the grid.
        view->setGeometry(content->x(), content->y(), content->width() + 16, 415);
        view->setWidget(content);

        auto* grid = ui.get<CGrid>(side.part("_safe_cGrid"));
        assignments::outfit(*grid, addOn(), theme::safe);
        grid->setAutoUpdates(true);
        // The number of the field is handed to the grid as its column. The handler takes its own
        // copy of on, because the pair it comes from is gone after the loop.
        for (int field = 0; field < int(side.fields.size()); ++field)
            for (const auto& [keys, on] : {std::pair("_set_all_", true), {"_clr_all_", false}})
                onClick(side.part(keys) + side.fields[field].name,
                        [grid, field, on = on] { grid->setAllChannelsForField(field, on); });

        for (int row = 0; row < side.channels; ++row) {
            ui.get(side.part("_name_edit_%1"), row + 1)->installEventFilter(this);
            // Output labels never change and are written once; those of the inputs come from
            // look(). The call of paint() gives each label its unlit colours before lightRows()
            // reports anything.
            if (index == 1) label(index, row)->setText(outputText(row));
            paint(index, row, false);
        }
        assignments::lightRows(*this, {grid}, [this, index](int row, bool lit) { paint(index, row, lit); });
    }

    // Expects rows 0 to 26. Row 0 gives "MIX 1" with a space that keeps it as long as "MIX16", row
    // 16 gives "MATRIX1", and 24 to 26 pick from the list, which has nothing beyond that.
    static QString outputText(int row) {
        if (row < 16) return QString::asprintf("MIX%2d", row + 1);
        if (row < 24) return QString("MATRIX%1").arg(row - 15);
        return QStringList{"ST L", "ST R", "MONO(C)"}[row - 24];
    }

    QLabel* label(int side, int row) { return ui.get<QLabel>(sides[side].part("_ch_%1"), row + 1); }
    void paint(int side, int row, bool lit) {
        QPalette colours = label(side, row)->palette();
        colours.setColor(QPalette::WindowText, lit ? theme::value : sides[side].text);
        colours.setColor(QPalette::Window, lit ? sides[side].cursor : theme::ground);
        label(side, row)->setPalette(colours);
    }
};

constexpr AddOnEntry entries[] = {{.caption = "RecallSafe Editor", .open = opened<RecallSafe>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_RecallSafe, entries); }
