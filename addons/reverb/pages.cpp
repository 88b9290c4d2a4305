/*
 * Lays out the page that the three reverbs share and draws its pictures. Each entry of the table
 * at the end supplies names, colour, first zoom and a form, and the form calls back into rowsOf()
 * and picturesOf() with that same entry. Both go through the one list of parameters, so a slider
 * and its legend cannot drift apart. The names built here are the ones by which the window finds
 * its widgets.
 */
#include "addons/reverb/pages.h"

#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"
#include "widgets/graphs/effects/reverbgraph.h"

#include <QPainter>

using namespace forms;

namespace {

// The position in this list is the zoom step, for the menu as well as for the picture that
// shownSpan() draws. It has to hold as many entries as spanCount, or the last cells would stay
// without text.
constexpr char spans[] = "500ms;1s;2s;3s;4s;5s;10s;25s;50s";
constexpr int spanCount = CReverbGraph::lastZoom + 1;
// With 51 pictures the meter moves in fiftieths, from 0 at the first to full at the last.
constexpr int meterSteps = 51, meterTable = 1140;

// One slider with its legend. The object is only the end of the widget's name: "ReverbTime"
// becomes largeHallParamReverbTime on the first page. The parameter number settles both the
// address and the table of texts.
struct Value {
    const char* object;
    const char* legend;
    QPoint at;
    int parameter;
};
constexpr int left = 100, right = 237;
constexpr Value values[] = {
    {"ReverbTime", "REVERB TIME", {left, 7}, 1},
    {"InitialDelay", "INITIAL DELAY", {left, 22}, 2},
    {"Decay", "DECAY", {left, 37}, 7},
    {"RoomSize", "ROOM SIZE", {left, 52}, 6},
    {"Diffusion", "DIFFUSION", {left, 67}, 5},
    {"HPF", "HPF", {right, 7}, 9},
    {"LPF", "LPF", {right, 22}, 10},
    {"HiRatio", "HI RATIO", {right, 37}, 3},
    {"LowRatio", "LOW RATIO", {right, 52}, 4},
    {"LowFreq", "LOW FREQ", {right, 67}, 8},
};

// Meter names are built from the picture's part and not from the prefix, so they come out as
// KestaHallMeter_L and KestaHallMeter_R.
QString meterOf(const ReverbPage& page) { return QString("Kesta%1Meter_").arg(page.picture); }

std::vector<Row> rowsOf(const ReverbPage& page) {
    const auto name = [&](const char* object) { return page.prefix + QString(object); };
    const auto picture = [&](const char* text) { return "talvo_revb_" + QString(text).arg(page.picture); };
    const auto returns = [&](const char* side, int top) {
        return control(meterOf(page) + side, "CPixmapMeter", name("BG"), {102, top, 156, 5},
                       {{"combinedImage", "talvo_revb_KestaMeter"}}, {{"meterTableId", meterTable}},
                       QString("FEkMeterRack/kMeterRackReturn") + side);
    };
    // The drawer and the Params frame cover the same rectangle, so the sliders appear exactly
    // where the drawer has come to rest. The name for the shorter span is taken whole from the
    // page, as it is not spelled alike on all three. That button shows a plus because a shorter
    // span means a closer view.
    std::vector<Row> rows{
        frame(name("BG"), "", {0, 0, 530, 450}, picture("ReverbBack_%1")),
        control(name("ReverbGraph"), "CReverbGraph", name("BG"), {13, 30, 504, 372}, {},
                {{"reverbType", page.type}}, "FEkEffect/"),
        frame(name("ZoomCtrlGroup"), name("BG"), {434, 373, 84, 29}),
        key(name("AutoZoomButton"), name("ZoomCtrlGroup"), {0, 0, 84, 14}, "talvo_revb_az"),
        control(name("ZoomPDMenu"), "CPullDownMenu", name("ZoomCtrlGroup"), {0, 14, 50, 15},
                {{"combinedImage", "talvo_revb_ZoomText"}},
                {{"menuItemList", spans}, {"enableFocusRect", true}}),
        pushKey(name("IncZoomTgl"), name("ZoomCtrlGroup"), {50, 14, 17, 15}, "talvo_revb_ZoomMinus"),
        pushKey(page.decrease, name("ZoomCtrlGroup"), {67, 14, 17, 15}, "talvo_revb_ZoomPlus"),
        control(name("AnimMenu"), "CAnimMenu", name("BG"), {215, 23, 298, 92},
                {{"closeImage", "talvo_revb_ParamsClose"}, {"moveImage", picture("ReverbParamsMove%1")}}),
        control(name("OpenCloseLabel"), "CPixmapSwitcher", name("BG"), {215, 2, 296, 23},
                {{"combinedImage", "talvo_revb_OpenLabel"}}),
        pushKey(name("AnimDial"), name("BG"), {513, 2, 15, 23}, "talvo_revb_Drawer"),
        control(name("MixFader"), "CFader", name("BG"), {351, 425, 140, 20}, {},
                {{"orientation", Qt::Horizontal}}, "FEkEffect/kEffectMix"),
        returns("R", 435),
        returns("L", 430),
        frame(name("Params"), name("BG"), {215, 23, 298, 92}, picture("Reverb%1ParamsOpen")),
    };
    // Table numbers count down from -100, so parameter 1 uses -101 and parameter 10 uses -110. The
    // positions are relative to the Params frame, which hides and shows the sliders together.
    for (const Value& value : values)
        rows.push_back(control(name("Param") + value.object, "CTextSlider", name("Params"),
                               {value.at, QSize(42, 9)}, {},
                               {{"useTableId", true},
                                {"tableId", -100 - value.parameter},
                                {"pageStep", 441},
                                {"editable", true},
                                {"enableFocusRect", true},
                                {"focusPolicy", Qt::StrongFocus},
                                {"textColor", page.colour}},
                               QString("FEkEffect/kEffectParam%1").arg(value.parameter)));
    return rows;
}

// ---- Pictures

void shownSpan(QPainter& painter, const art::Cell& cell) {
    art::drawWell(painter, cell.box);
    constexpr qreal mark = 7;
    art::drawChoiceMark(painter, {cell.box.right() - mark, 0, mark, cell.box.height()}, theme::value);
    // The text keeps clear of the mark by the same seven pixels. Row 0 shows "500ms" and row 8
    // shows "50s".
    theme::drawText(painter, cell.box.adjusted(0, 0, -mark, 0),
                    QString(spans).section(';', cell.row, cell.row), theme::value);
}

// Draws one step of the meter in up to three colours. Row 45 of 51 is a level of 0.9: the first
// colour fills up to 0.8, the second from there to 0.9, and the third nothing. The division needs
// at least two rows.
void returnLevel(QPainter& painter, const art::Cell& cell) {
    painter.fillRect(cell.box, theme::meterUnlit);
    constexpr qreal loud = 0.8, loudest = 0.96;
    const qreal level = qreal(cell.row) / (cell.rows - 1), width = cell.box.width();
    // Each band is cut off at the level, and one that begins at or above it is skipped, so row 0
    // stays unlit. The bar is four pixels high in a meter of five, which keeps the left and right
    // bars apart.
    const auto fill = [&](qreal from, qreal to, const QColor& colour) {
        to = std::min(to, level);
        if (to > from) painter.fillRect(QRectF(from * width, 0, (to - from) * width, 4), colour);
    };
    fill(0, loud, theme::on);
    fill(loud, loudest, theme::cue);
    fill(loudest, 1, theme::alert);
}

void drawerLabel(QPainter& painter, const art::Cell& cell) {
    // Row 1 is the open state, as the window chooses it when the drawer reports a change.
    const bool open = cell.row == 1;
    theme::drawText(painter, cell.box.adjusted(0, 0, -6, 0), open ? "PARAMETERS" : "SHOW PARAMETERS",
                    open ? theme::value : theme::legend, theme::legendSize,
                    Qt::AlignRight | Qt::AlignVCenter);
}

std::vector<Paint> picturesOf(const ReverbPage& page) {
    using namespace print;
    // The rows are built again here because the legends are placed by the positions of the widgets
    // they name.
    const std::vector<Row> rows = rowsOf(page);
    const auto name = [&](const char* object) { return page.prefix + QString(object); };
    const auto picture = [&](const char* text) { return "talvo_revb_" + QString(text).arg(page.picture); };
    std::vector<Print> legends{plate({})};
    for (const Value& value : values) legends.push_back(leftOf(name("Param") + value.object, value.legend));
    // Used for the open drawer and for the moving one, so the panel looks the same while it
    // slides. The closed drawer gets a picture with nothing drawn in it.
    const art::Recipe parameters = panelGround(rows, name("Params"), legends);
    return {
        {picture("ReverbBack_%1"), panelGround(rows, name("BG"),
                                               {plate({}), heading(page.form.name, {13, 8, 190, 11}),
                                                near(meterOf(page) + "L", {-64, 0, 60, 10}, "RETURN L/R"),
                                                leftOf(name("MixFader"), "MIX")})},
        {picture("Reverb%1ParamsOpen"), parameters},
        {picture("ReverbParamsMove%1"), parameters},
        {"talvo_revb_ParamsClose", [](QPainter&, const art::Cell&) {}},
        {"talvo_revb_OpenLabel", drawerLabel, 2},
        {"talvo_revb_Drawer", art::key(art::glyph::arrow(90), theme::select), 2},
        {"talvo_revb_az", art::key("AUTO ZOOM", theme::on), 3},
        {"talvo_revb_ZoomText", shownSpan, spanCount},
        {"talvo_revb_ZoomPlus", art::key("+", theme::select), 2},
        {"talvo_revb_ZoomMinus", art::key("-", theme::select), 2},
        {"talvo_revb_KestaMeter", returnLevel, meterSteps},
    };
}

// The page is a template argument so that the two functions need no capture. They read the table
// only when they are called, which lets the table hold forms that refer back to it.
template <int page> Form form(const char* name, const char* title, QSize size) {
    return {name, title, size, [] { return rowsOf(reverbPages[page]); },
            [] { return picturesOf(reverbPages[page]); }};
}

} // namespace

// The number given to form<> has to be the entry's own position, and the order also decides the
// program number and window that the add-on registers. The zoom is a position in spans: 4 starts
// the hall at 4s, 1 the room at 1s and 3 the plate at 3s. The form's name is also what the window
// looks up to learn its effect type.
const ReverbPage reverbPages[] = {
    {"largeHall", "Hall", "largeHallDecZoomTgl", CReverbGraph::Large_Hall, 4, theme::value,
     form<0>("KESTA HALL", "KESTA Hall", QSize(530, 450))},
    {"warmRoom", "Room", "warmRoomDecZomTgl", CReverbGraph::Warm_Room, 1, theme::bus(1),
     form<1>("KESTA ROOM", "KESTA Room", QSize(529, 450))},
    {"plate1", "Plate", "plate1DecZoomTgl", CReverbGraph::Plate_1, 3, theme::alert,
     form<2>("KESTA PLATE", "KESTA Plate", QSize(530, 451))},
};
