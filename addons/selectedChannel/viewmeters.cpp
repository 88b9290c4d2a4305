/*
 * Binds the level and gain reduction meters of the dynamics sections and the fader meter. A Meters
 * object works out once whether the channel is one of a stereo pair, and add() then shows and
 * binds either two meters or one. A single channel uses an address made for each kind of channel,
 * while a pair needs two addresses that name their channels. addMeters() then matches slots,
 * labels and pictures to that choice.
 */
#include "addons/selectedChannel/view.h"
#include "memapi/channels.h"

#include <algorithm>

namespace selected {

using namespace channels;

namespace {

// The two point names differ between inputs and outputs, so each gets its full text under the same
// module.
QString ofEachKind(const QString& module, const char* input, const char* output) {
    return eachKind(module + input, module + output);
}

// Left and right meter of one point, "L" and "R". A single channel has one meter, of the given side.
class Meters {
public:
    Meters(View& view, const ChannelState& state)
        : view(view)
        , channel(state.channel) {
        const Kind kind = kindOf(channel);
        // Stereo inputs and stereo channels are pairs by nature, mix and matrix only when joined.
        // Paired mono inputs still show one meter, as each has its own view.
        pair = kind & (StereoInput | Stereo) || (kind & (Mix | Matrix) && state.paired);
    }

    void add(const QString& name, char singleSide, const char* input, const char* output,
             bool on = true) const {
        const QString left = name + 'L', right = name + 'R', single = name + singleSide;
        // A pair shows both sides, a single channel just the one named by singleSide. With on
        // false both are hidden, but they are still bound below.
        for (const QString& meter : {left, right}) view.shown[meter] = on && (pair || meter == single);
        if (!pair) {
            view.addresses[single] = ofEachKind("kMeter*/", input, output);
            return;
        }
        const Kind kind = kindOf(channel);
        const QString module = QString("kMeter%1/").arg(infoOf(channel).module);
        const QString point = module + (kind & Inputs ? input : output);
        // The view may stand on either half, so the lowest bit is cleared for the left and set for
        // the right. Module channels 6 and 7 both give 6 on the left and 7 on the right.
        view.addresses[left] = code(moduleChannel(channel) & ~1) + point;
        view.addresses[right] = code(moduleChannel(channel) | 1) + point;
    }

    bool pair = false;

private:
    View& view;
    const int channel;
};

void addFaderMeters(View& view, int point) {
    // The order is that of the meter point setting, which is used as the index.
    static constexpr struct {
        const char* input;
        const char* output;
    } points[] = {{"kMeterInPreHpf", "kMeterOutPreAtt"},
                  {"kMeterInPreFader", "kMeterOutPreFader"},
                  {"kMeterInPostOn", "kMeterOutPostOn"}};
    // A value out of range takes the nearest point, so 5 is read as 2 and -1 as 0.
    const auto& [input, output] = points[std::clamp(point, 0, int(std::size(points)) - 1)];
    view.addresses["faderMeter"] = ofEachKind("kMeter*/", input, output);
    view.addresses["faderMeterSigma"] = ofEachKind("kMeter*Sigma/", input, output);
}

} // namespace

void addMeters(View& view, const ChannelState& state) {
    const Meters meters(view, state);
    meters.add("gateLevelInMeter", 'R', "kMeterInPostEQ", "kMeterOutPostEQ");
    meters.add("gateLevelOutMeter", 'L', "kMeterInPostDYN1", "kMeterOutPostDYN");
    // Gain reduction is shown only while the processor is on.
    meters.add("gateCompGRMeter", 'R', "kMeterInDYN1GR", "kMeterOutDYNGR", state.dynamics1.on);
    const bool input = kindOf(state.channel) & Inputs;
    // Only inputs have a second processor.
    if (input) {
        meters.add("compLevelInMeter", 'R', "kMeterInPostDYN1", "kMeterOutPostDYN");
        meters.add("compLevelOutMeter", 'L', "kMeterInPostDYN2", "kMeterOutPostDYN");
        meters.add("compGRMeter", 'R', "kMeterInDYN2GR", "kMeterOutDYNGR", state.dynamics2.on);
    }
    view.shown["gateReductionSlotL"] = view.shown["compReductionSlotL"] = meters.pair;
    view.words["gateLRLabel"] = view.words["compLRLabel"] = meters.pair;
    // Only type 0, the gate, has its own picture. Ducking shares the one of the compressor,
    // although the section treats it as a gate elsewhere.
    view.pictures["gateCompGRMeterL"] = view.pictures["gateCompGRMeterR"] =
        input && state.dynamics1.type == 0 ? "talvo_slch_lmt_dyna_gr_on_gate"
                                           : "talvo_slch_lmt_dyna_gr_on_comp";
    addFaderMeters(view, state.meterPoint);
}

} // namespace selected
