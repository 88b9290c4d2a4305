#include "addons/common/geqform.h"

#include "memapi/valuetables.h"
#include "widgets/artwork/surfaces.h"
#include "widgets/artwork/theme.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"
#include "widgets/graphs/meter.h"

#include <QPainter>

using namespace forms;

namespace geq {
namespace {

constexpr int pitch = 19; // from band to band
constexpr QRect firstFader{18, 5, 10, 77};
constexpr QSize capSize{10, 15};
constexpr const char* frequencies[bandCount] = {
    "20",    "25",  "31.5", "40",   "50",  "63",  "80",    "100",   "125",  "160", "200",
    "250",   "315", "400",  "500",  "630", "800", "1k",    "1.25k", "1.6k", "2k",  "2.5k",
    "3.15k", "4k",  "5k",   "6.3k", "8k",  "10k", "12.5k", "16k",   "20k"};

// Where a gain in dB lies on a fader, from its top.
constexpr double gainY(double decibels) {
    return capSize.height() / 2.0 + (15 - decibels) * (firstFader.height() - capSize.height()) / 30.0;
}

QString joinedName(const char* begin, const Side& side, const char* end) {
    return QString(begin) + side.patch + end;
}

std::vector<Row> patchRows(const Panel& panel, const Side& side, const char* direction,
                           const char* meterEnd) {
    const QString frame = QString(direction) + "_Meter";
    const int down = 45 * side.place;
    Row level =
        meter(joinedName(direction, side, "Meter"), frame, {69 + 15 * side.place, 38, 6, 103},
              QString(panel.pictures) + "_lmt_on", QString(panel.pictures) + "_lmt_off",
              CMeter::eMtr_Normal_Eff, QString("FEkMeterRack/kMeterRack%1%2").arg(meterEnd, side.letter));
    level.properties.push_back({"peakHoldEnabled", false});
    return {popup(joinedName(direction, side, "Menu"), frame, {6, 69 + down, 55, 11}, 8, {55, 11},
                  {{"enableFocusRect", true}, {"alignment", int(Qt::AlignLeft | Qt::AlignVCenter)}}),
            nameField(joinedName(direction, side, "Name"), frame, {6, 85 + down, 55, 11}, theme::keyFoot,
                      {{"font", theme::font()}}),
            level};
}

std::vector<Row> sideRows(const Panel& panel, const Side& side) {
    const auto named = [&](const char* name) { return QString(name) + side.mark; };
    const auto picture = [&](const char* name) { return QString(panel.pictures) + name; };
    const QString frame = named("frame"), faders = named("fader_scale_bgnd");
    std::vector<Row> rows{
        forms::frame(frame, "", {side.corner, QSize(671, 148)}, picture("_bak_side") + side.mark),
        choiceOfWords(faders, frame, {9, 27, 616, 87}, picture("_bak_fader")),
    };
    for (int band = 0; band < bandCount; ++band) {
        const QString number = QString("_%1").arg(band + 1), value = named("value") + number;
        const bool odd = band % 2;
        rows.push_back(shownBy(
            value,
            control(named("gain") + number, "CFader", faders, firstFader.translated(pitch * band, 0),
                    {{"thumbImage", picture("_fdr_geq")}},
                    {{"flipValues", true}, {"tableId", valuetable::Tenths}, {"focusPolicy", Qt::StrongFocus}},
                    QString("FEkGEQ/kGEQGain%1%2").arg(side.letter).arg(band + 1))));
        rows.push_back(display(value, frame, {15 + pitch * band, odd ? 130 : 114, 33, 11}, {},
                               {{"alignment", int(Qt::AlignCenter)}}));
    }
    rows.push_back(pushKey(named("eqflat"), frame, {614, 130, 49, 11}, picture("_btn_eq_flat")));
    rows.push_back(key(side.onKey, frame, {637, side.onTop, 26, 26}, picture("_btn_on"),
                       QString("FE") + side.parameters.on.name));
    if (!panel.single())
        rows.push_back(display(named("available_faders"), frame, {631, 32, 33, 24}, {},
                               {{"alignment", int(Qt::AlignCenter)}, {"font", theme::font(16)}}));
    return rows;
}

// ---- Pictures

// The grooves of all faders over lines at every 5 dB.
void faderGround(QPainter& painter, const art::Cell& cell) {
    const double left = firstFader.left() - 4, right = firstFader.left() + pitch * bandCount - 5;
    for (const int gain : {15, 10, 5, 0, -5, -10, -15}) {
        const double y = firstFader.top() + std::floor(gainY(gain));
        painter.fillRect(QRectF(left, y, right - left, 1), gain ? theme::hairline : theme::gridZero);
        const QString text = gain > 0 ? QString("+%1").arg(gain) : QString::number(gain);
        const QColor colour = gain ? theme::scale : theme::value;
        theme::drawText(painter, {0, y - 4, left - 2, 9}, text, colour, theme::scaleSize, Qt::AlignRight);
        theme::drawText(painter, {right + 2, y - 4, cell.box.width() - right - 2, 9}, text, colour,
                        theme::scaleSize, Qt::AlignLeft);
    }
    for (int band = 0; band < bandCount; ++band)
        art::drawWell(
            painter,
            QRectF(firstFader.left() + pitch * band + 3, firstFader.top() + 3, 4, firstFader.height() - 6),
            theme::groove);
}

// The curve's axis runs from the first fader to the last one.
void curveGround(QPainter& painter, const art::Cell& cell) {
    painter.fillRect(cell.box, theme::well);
    for (int band = 0; band < bandCount; ++band)
        painter.fillRect(QRectF(band * pitch, 0, 1, cell.box.height()), theme::grid);
    const double middle = std::floor(cell.box.height() / 2);
    for (const int gain : {-15, -10, -5, 5, 10, 15})
        painter.fillRect(QRectF(0, middle - std::round(gain * middle / 20), cell.box.width(), 1),
                         theme::grid);
    painter.fillRect(QRectF(0, middle, cell.box.width(), 1), theme::gridZero);
}

Paint sideGround(const Panel& panel, const Side& side) {
    using namespace print;
    std::vector<Print> prints{plate({})};
    const QString letter = QString(side.mark).remove('_');
    if (!letter.isEmpty()) prints.push_back(heading("SIDE " + letter, {10, 3, 600, 11}));
    prints.push_back([faders = QString("fader_scale_bgnd") + side.mark](QPainter& painter, const Plan& plan) {
        const QPointF corner = plan.at(faders).topLeft();
        for (int band = 0; band < bandCount; ++band)
            theme::drawText(
                painter,
                {corner.x() + firstFader.center().x() + 0.5 + pitch * band - 9.5, corner.y() - 11, 19, 10},
                frequencies[band], theme::legend, theme::scaleSize);
    });
    if (!panel.single()) prints.push_back(above(QString("available_faders") + side.mark, "BANDS LEFT", 3));
    return {QString(panel.pictures) + "_bak_side" + side.mark,
            panelGround(rowsOf(panel), QString("frame") + side.mark, prints)};
}

Paint patchGround(const Panel& panel, const char* direction, const char* title, const char* choice) {
    using namespace print;
    const QString frame = QString(direction) + "_Meter";
    std::vector<Print> prints{plate({}), heading(title, {6, 4, 104, 11})};
    for (const Side& side : panel.sides) {
        const QString letter = QString(side.mark).remove('_');
        prints.push_back(above(joinedName(direction, side, "Menu"), (letter + ' ' + choice).trimmed(), 1));
        if (!letter.isEmpty()) prints.push_back(above(joinedName(direction, side, "Meter"), letter));
    }
    prints.push_back(meterScale(joinedName(direction, panel.sides.back(), "Meter"), meterlevels::effect,
                                {0, -6, -12, -18, -30, -40, -60}, 2));
    return {QString(panel.pictures) + '_' + direction, panelGround(rowsOf(panel), frame, prints)};
}

} // namespace

std::vector<Row> rowsOf(const Panel& panel) {
    const auto picture = [&](const char* name) { return QString(panel.pictures) + name; };
    std::vector<Row> rows{
        display("rack", "", {15, 20, 52, 22}, {},
                {{"alignment", int(Qt::AlignCenter)}, {"font", theme::font(11)}}),
        pushKey("library", "", {143, 70, 49, 11}, picture("_btn_library")),
        frame("input_Meter", "", {15, 126, 116, 145}, picture("_input")),
        frame("output_Meter", "", {15, 278, 116, 145}, picture("_output")),
    };
    if (panel.single()) {
        rows.push_back(control("the_curve", "CGEQCurve", "", {177, 160, 571, 81},
                               {{"background", picture("_bak_graph")}}, {{"textColor", theme::curve}},
                               "FEkGEQ/kGEQGainL1"));
        rows.push_back(frame("linkBtnFrame", "", {699, 114, 110, 11}, picture("_bak_link")));
        rows.push_back(key("link_button", "linkBtnFrame", {61, 0, 49, 11}, picture("_btn_link")));
    } else {
        rows.push_back(key("link_button", "", {760, 114, 49, 11}, picture("_btn_link")));
    }
    for (const Side& side : panel.sides)
        rows = joined({rows, patchRows(panel, side, "input", "Send"),
                       patchRows(panel, side, "output", "Return"), sideRows(panel, side)});
    return rows;
}

std::vector<Paint> picturesOf(const Panel& panel) {
    using namespace art;
    const auto named = [&](const char* name) { return QString(panel.pictures) + name; };
    const Picture caps[] = {{named("_fdr_geq"),
                             [](QPainter& painter, const Cell& cell) {
                                 const bool usable = cell.row == 0;
                                 if (!usable) painter.setOpacity(0.35);
                                 faderCap(usable ? Qt::white : theme::dim)(painter, cell);
                             },
                             capSize, 2}};
    add(caps);
    using namespace print;
    std::vector<Print> ground{print::ground(), print::heading(panel.heading, {15, 52, 794, 12}),
                              print::leftOf("library", "GEQ LIBRARY")};
    if (panel.single()) {
        ground.push_back(recess("the_curve"));
    } else {
        ground.push_back(print::leftOf("link_button", "SIDES A AND B"));
    }
    std::vector<Paint> all{
        {named("_bak"), panelGround(rowsOf(panel), "", ground)},
        {named("_bak_fader"), faderGround},
        {named("_btn_library"), key("LIBRARY", theme::neutral), 2},
        {named("_btn_eq_flat"), key("EQ FLAT", theme::alert), 2},
        {named("_btn_on"), key("ON", theme::on), 3},
        {named("_btn_link"), key("LINK", theme::processing), 3},
        {named("_lmt_on"), levelMeter(meterlevels::effect, true)},
        {named("_lmt_off"), levelMeter(meterlevels::effect, false)},
        patchGround(panel, "input", "INPUT", "FROM"),
        patchGround(panel, "output", "OUTPUT", "TO"),
    };
    if (panel.single()) {
        all.push_back({named("_bak_graph"), curveGround});
        all.push_back({named("_bak_link"), panelGround(rowsOf(panel), "linkBtnFrame",
                                                       {print::leftOf("link_button", "RACK PAIR")})});
    }
    for (const Side& side : panel.sides) all.push_back(sideGround(panel, side));
    return all;
}

} // namespace geq
