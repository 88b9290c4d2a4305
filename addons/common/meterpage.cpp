/*
 * Lays out, paints and feeds a page of channel meters from a short list of blocks. rows() makes
 * the controls, pictures() runs rows() again to paint the grounds beneath them, and look() points
 * the meters at the signal point that is chosen on the console. What joins the three are names
 * built from a block's index and the place within it, so page.blocks() has to give the same blocks
 * in the same order at each call.
 */
#include "addons/common/meterpage.h"

#include "memapi/channels.h"
#include "memapi/valuetables.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"
#include "widgets/graphs/meter.h"

#include <QPainter>

using namespace forms;

namespace meterpage {

const Source input{"kMeterInput",
                   "kMeterInputSigma",
                   "kInputFader/kFader",
                   {"kMeterInPreHpf", "kMeterInPreFader", "kMeterInPostOn"}};
const Source mix{"kMeterMix",
                 "kMeterMixSigma",
                 "kMixFader/kFader",
                 {"kMeterOutPreAtt", "kMeterOutPreFader", "kMeterOutPostOn"}};
// The points are copied from mix, which therefore has to be defined above.
const Source matrix{"kMeterMatrix", "kMeterMatrixSigma", "kMatrixFader/kFader", mix.points};
const Source stereo{"kMeterStereo", "kMeterStereoSigma", "kStereoFader/kFader", mix.points};
// Without sums the page makes neither an overload lamp nor a fader's text, and with three equal
// points the choice changes nothing.
const Source monitor{"kMeterMonitor", nullptr, nullptr, {"kMeter", "kMeter", "kMeter"}};
const Source cue{"kMeterCue", nullptr, nullptr, monitor.points};

namespace {

constexpr QPoint origin(62, 78); // of the blocks
constexpr QSize cell(24, 160);
constexpr QPoint legendRoom(14, 26); // left of and above the first channel
constexpr int pitch = 25, eight = 8, gap = 11;
constexpr char ground[] = "meter_base";

// Place 7 begins at 7 * 25 = 175 and place 8 at 8 * 25 + 11 = 211, so the gap comes after eight
// channels. Given lefts replace this and need an entry for each place.
int leftOf(const Block& block, int place) {
    return block.lefts.empty() ? place * pitch + place / eight * gap : block.lefts[std::size_t(place)];
}

// A name for each channel, unlike any other on the page.
QString object(const char* part, int block, int place) {
    return QString("%1_%2_%3").arg(part).arg(block).arg(place + 1);
}

template <class Use> void forEachChannel(const std::vector<Block>& blocks, const Use& use) {
    for (int b = 0; b < int(blocks.size()); ++b)
        for (int place = 0; place < blocks[b].count; ++place) use(blocks[b], b, place);
}

// The point has to be 0, 1 or 2.
QString levelAddress(const Block& block, int place, const char* module, int point) {
    return channels::code(block.firstChannel + place) + module + "/" +
           block.source.points[std::size_t(point)];
}

QString frameOf(int block) { return QString("block_%1").arg(block); }
QString groundOf(const Page& page, int block) {
    return QString("talvo_metr_%1_%2").arg(page.peakHold).arg(block);
}

// The channel's number above its meter, the group's name above these, and levels left of every eight.
Print legends(const Block& block, int b) {
    // Captures the block by value, since the list it comes from may be gone when the picture is
    // painted.
    return [block, b](QPainter& painter, const Plan& plan) {
        // A title "OUT;L;R" puts OUT over the group and L and R over its channels; a title without
        // a semicolon leaves the channels to their numbers.
        const QStringList names = block.title.split(';');
        for (int place = 0; place < block.count; ++place) {
            const QRectF meter = plan.at(object("level", b, place));
            const QString name =
                names.size() > 1 ? names.value(place + 1) : QString::number(block.firstNumber + place);
            theme::drawText(painter, {meter.center().x() - 14, meter.top() - 20, 28, 10}, name,
                            theme::legend);
            if (place == 0)
                theme::drawText(painter, {meter.left() - 9, meter.top() - 33, 100, 11}, names.front(),
                                theme::caption, theme::legendSize + 1, Qt::AlignLeft | Qt::AlignVCenter);
            // A step wider than the pitch, such as 211 - 175 = 36, marks a gap and gets a new
            // scale.
            if (place == 0 || leftOf(block, place) - leftOf(block, place - 1) > pitch)
                print::meterScale(object("level", b, place), meterlevels::normal,
                                  {0, -6, -12, -18, -30, -40, -50, -60}, -3)(painter, plan);
        }
    };
}

} // namespace

std::vector<Row> rows(const Page& page) {
    std::vector<Row> all = {
        frame(ground, "", {0, 0, 940, 515}, QString("talvo_metr_bak_%1").arg(page.peakHold)),
        popup(page.popup, ground, {222, 29, 84, 18}, 1, {84, 18},
              {{"tableId", valuetable::Decibels},
               {"buttonTextColor", QColor(Qt::white)},
               {"labels", page.points}},
              QString("00") + page.point.name),
        key(page.peakHold, ground, {328, 33, 63, 13}, "talvo_metr_btn_peakhold",
            "00kSetupMeterSetup/kMeterSetupPeakHold", {{"focusPolicy", Qt::NoFocus}}),
    };
    const std::vector<Block> blocks = page.blocks();
    for (int b = 0; b < int(blocks.size()); ++b) {
        // For 16 channels: 386 to the last one, 24 for its cell and 14 on either side make 438.
        const int width = leftOf(blocks[b], blocks[b].count - 1) + cell.width() + 2 * legendRoom.x();
        all.push_back(
            frame(frameOf(b), ground,
                  {origin + blocks[b].at - legendRoom, QSize(width, cell.height() + legendRoom.y())},
                  groundOf(page, b)));
    }
    forEachChannel(blocks, [&](const Block& block, int b, int place) {
        // The frame starts legendRoom before the block's place; adding it again puts the first
        // cell exactly at origin + at.
        const QPoint at = legendRoom + QPoint(leftOf(block, place), 0);
        const QString ground = frameOf(b);
        // Meters start at the first point; look() gives them the address of the chosen one.
        all.push_back(meter(object("level", b, place), ground, {at + QPoint(9, 9), QSize(6, 136)},
                            "talvo_metr_lmt_on", "talvo_metr_lmt_off", CMeter::eMtr_Normal,
                            levelAddress(block, place, block.source.level, 0)));
        // A source with sums has to name a fader too, as the text below is built from it.
        if (!block.source.sums) return;
        all.push_back(meter(object("sum", b, place), ground, {at + QPoint(9, 3), QSize(6, 4)},
                            "talvo_metr_lmt_sigma_on", "talvo_metr_lmt_sigma_off", CMeter::eMtr_Sigma,
                            levelAddress(block, place, block.source.sums, 0)));
        // Shows the fader's level but takes no input, and isn't greyed for it. It ends at 149 + 11
        // = 160, the height of a cell.
        all.push_back(control(object("fader", b, place), "CTextSlider", ground,
                              {at + QPoint(0, 149), QSize(24, 11)}, {},
                              {{"tableId", valuetable::PlainLevel},
                               {"useTableId", true},
                               {"greyOnDisable", false},
                               {"enabled", false}},
                              channels::code(block.firstChannel + place) + block.source.fader));
    });
    return all;
}

std::vector<Paint> pictures(const Page& page, const QString& name) {
    using namespace art;
    std::vector<Paint> all = {
        {name, panelGround(rows(page), ground, {print::ground(), print::leftOf(page.popup, "LEVELS AT")})},
        {"talvo_metr_btn_peakhold", key("PEAK HOLD", theme::cue), 3},
        {"talvo_metr_lmt_on", levelMeter(meterlevels::normal, true)},
        {"talvo_metr_lmt_off", levelMeter(meterlevels::normal, false)},
        {"talvo_metr_lmt_sigma_on", overLamp(true)},
        {"talvo_metr_lmt_sigma_off", overLamp(false)},
    };
    const std::vector<Block> blocks = page.blocks();
    // The names repeat those that rows() gave to the frames.
    for (int b = 0; b < int(blocks.size()); ++b)
        all.push_back({groundOf(page, b), panelGround(rows(page), frameOf(b), {legends(blocks[b], b)})});
    return all;
}

View Window::look(FollowedValues& values) {
    View view;
    const std::vector<Block> blocks = page.blocks();
    // Consoles may learn of further points.
    const int point = std::clamp(values.value(page.point, 0), 0, 2);
    if (page.only48 >= 0) view.shown[frameOf(page.only48)] = values.isModel48();
    // The same walk as in rows(), so the addresses go to controls that exist; where there are no
    // sums there is no lamp to address.
    forEachChannel(blocks, [&](const Block& block, int b, int place) {
        const QString level = object("level", b, place), sum = object("sum", b, place);
        view.addresses[level] = levelAddress(block, place, block.source.level, point);
        if (block.source.sums) view.addresses[sum] = levelAddress(block, place, block.source.sums, point);
    });
    return view;
}

} // namespace meterpage
