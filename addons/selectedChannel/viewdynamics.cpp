/*
 * Describes the two dynamics sections and their key-in popups for the channel shown. The processor
 * type decides nearly everything: it picks the parameter and value table behind each dial, the
 * range of the dial, the labels and the groups on view. Inputs have two processors and other
 * channels one, so the first section has separate bindings for inputs and outputs, while the
 * second is filled in for inputs. addDynamics() runs both sections and then builds the list of
 * key-in sources they share.
 */
#include "addons/selectedChannel/form.h"
#include "addons/selectedChannel/view.h"
#include "memapi/channels.h"
#include "memapi/valuetables.h"

namespace selected {

using namespace channels;

namespace {

// The position of a name is the number of its type, from GATE = 0 to DE-ESSER = 6. Popups drop the
// names they don't offer by these numbers and select by them too, so the order must stay as it is.
const QString typeNames = "GATE;DUCKING;COMPRESSOR;EXPANDER;COMPANDER-H;COMPANDER-S;DE-ESSER";

// Dials keep their names, whatever they show.
struct Value {
    const char* dial;
    const char* parameter;
    int table;
};

// Sets address and table of a dial together, since a table left over from another parameter would
// show its value in the wrong unit. addressOf turns the bare parameter name into the full address.
void addValues(View& view, std::initializer_list<Value> values, const auto& addressOf) {
    for (const auto& [dial, parameter, table] : values) {
        view.addresses[dial] = addressOf(parameter);
        view.tables[dial] = table;
    }
}

// The same dials serve two layouts. Compressor and expander put ratio, knee and decay on the
// range, decay and hold dials; gate and ducking put range, decay and hold there. The gain dial is
// bound for all types, though its group is hidden for gate and ducking.
void addInputDynamics1(View& view, int type) {
    const auto address = [](const char* parameter) { return QString("FEkInputDynamics1/") + parameter; };
    addValues(view, {{"gateGainDial", "kDynaGain", valuetable::Gain}}, address);
    if (type == kCompressor || type == kExpander) {
        addValues(view,
                  {{"gateRangeDial", "kDynaRatio", valuetable::Ratio},
                   {"gateDecayDial", "kDynaKnee", valuetable::Knee},
                   {"gateHoldDial", "kDynaDecay", valuetable::DecayTime}},
                  address);
    } else {
        addValues(
            view,
            {{"gateRangeDial", "kDynaRange", type == kDucking ? valuetable::Decibels : valuetable::GateRange},
             {"gateDecayDial", "kDynaDecay", valuetable::DecayTime},
             {"gateHoldDial", "kDynaHold", valuetable::HoldTime}},
            address);
    }
}

// Outputs have their release on the hold dial. A compander has a width where the others have a
// knee, under the same parameter kDynaKnee, so that only the table changes.
void addOutputDynamics(View& view, int type) {
    addValues(
        view,
        {{"gateRangeDial", "kDynaRatio", valuetable::Ratio},
         {"gateDecayDial", "kDynaKnee", isCompander(type) ? valuetable::Width : valuetable::Knee},
         {"gateHoldDial", "kDynaRelease", valuetable::DecayTime},
         {"gateGainDial", "kDynaGain", isCompander(type) ? valuetable::NegativeGain : valuetable::Gain}},
        [](const char* parameter) {
            // Inputs have no release here, but the text must name something that they have.
            return eachKind("kInputDynamics1/kDynaHold", QString("k*Dynamics/") + parameter);
        });
}

void addDynamics1(View& view, const ChannelState& state) {
    const bool input = kindOf(state.channel) & Inputs;
    const int type = state.dynamics1.type;
    // Of the types offered for inputs this leaves gate and ducking. Outputs never count as gates.
    const bool gates = input && type != kCompressor && type != kExpander;
    input ? addInputDynamics1(view, type) : addOutputDynamics(view, type);
    // One parameter can have other limits under another type, so the dials are told the type as
    // well.
    for (const char* dial : {"gateThresholdDial", "gateRangeDial", "gateDecayDial"}) view.ranges[dial] = type;

    // Gates show a filter and a cue, the others a gain: the two sets of groups are never shown
    // together.
    view.shown["gateCurve"] = gates;
    view.shown["gateCompCurve"] = !gates;
    view.shown["gateGainGroup"] = !gates;
    view.shown["gateFilterGroup"] = gates;
    view.shown["filterQGroup"] = state.bandPass;
    view.shown["gateCue"] = gates && !state.locked;
    view.words["gateRangeRatioLabel"] = view.words["gateHoldReleaseLabel"] = !gates;
    // Word 0 is for the decay of a gate, 1 for a knee and 2 for the width of a compander, which
    // only outputs have here.
    view.words["gateDecayKneeWidthLabel"] = gates ? 0 : !input && isCompander(type) ? 2 : 1;
    // Inputs drop 4 to 6 and keep gate, ducking, compressor and expander. Outputs drop 6 and then
    // 0 to 1, and keep compressor, expander and both companders. The higher range comes first, so
    // the lower one still finds its positions.
    view.choices["gateTypePopup"] = {typeNames, input ? std::vector<std::pair<int, int>>{{4, 6}}
                                                      : std::vector<std::pair<int, int>>{{6, 6}, {0, 1}}};
    view.selections["gateTypePopup"] = type;
}

// Inputs only; the section is hidden for other channels.
void addDynamics2(View& view, const ChannelState& state) {
    const int type = state.dynamics2.type;
    const bool deEsser = type == kDeEsser;
    const bool compander = isCompander(type);
    // A de-esser has a frequency instead of a ratio, and that frequency is kept in kDynaRelease.
    // The ratio dial is bound to it and given the frequency table.
    addValues(view,
              {{"compRatio", deEsser ? "kDynaRelease" : "kDynaRatio",
                deEsser ? valuetable::Frequency : valuetable::Ratio},
               {"compKnee", "kDynaKnee", compander ? valuetable::Width : valuetable::Knee},
               {"compGain", "kDynaGain", compander ? valuetable::NegativeGain : valuetable::Gain}},
              [](const char* parameter) { return QString("FEkInputDynamics2/") + parameter; });
    for (const char* dial : {"compThreshold", "compRatio", "compKnee", "compRelease"})
        view.ranges[dial] = type;
    // A de-esser is left with its threshold and frequency.
    for (const char* group : {"compAttackGroup", "compReleaseGroup", "compGainGroup", "compKneeGroup"})
        view.shown[group] = !deEsser;
    view.words["compRatioFreqLabel"] = deEsser;
    view.words["compKneeWidthLabel"] = compander;
    // The de-esser takes no key-in source, so another object stands in the place of the popup.
    view.shown["compKeyInPopup"] = view.enabled["compKeyInPopup"] = !deEsser;
    view.shown["compKeyInDeEsser"] = deEsser;
    // Leaves compressor, both companders and de-esser, the numbers 2, 4, 5 and 6.
    view.choices["compTypePopup"] = {typeNames, {{3, 3}, {0, 1}}};
    view.selections["compTypePopup"] = type;
}

// The channels of the block of eight, which can open each other's dynamics.
QStringList keyInChannels(const ChannelState& state) {
    // Integer division finds the start of the block: channel 13 gives 8.
    const int first = state.channel / 8 * 8;
    QStringList names;
    // Vertical pairs join a channel with the one 24 above it, so a block holds four pairs. For
    // channel 13, first is 8 and the channels are 4, 28, 5, 29, 6, 30, 7 and 31, counted from 0.
    if (kindOf(state.channel) == Input && state.paired && state.verticalPairs) {
        for (int channel = first / 2; channel < first / 2 + 4; ++channel)
            names << nameOf(channel) << nameOf(channel + 24);
        return names;
    }
    // The last block may be shorter than eight and ends with the last channel.
    for (int channel = first; channel < std::min(first + 8, count); ++channel) names << nameOf(channel);
    return names;
}

// Both popups offer the same sources: the channel itself, four mix outputs, then the channels of
// the block.
void addKeyIn(View& view, const ChannelState& state) {
    QString labels = "SELF PRE EQ;SELF POST EQ;MIX OUT 13;MIX OUT 14;MIX OUT 15;MIX OUT 16";
    for (const QString& name : keyInChannels(state)) labels += ";" + name + " POST EQ";
    const bool wide = kindOf(state.channel) & (Stereo | Mono);
    // The groups must add up to the number of labels. A full block gives 2 + 4 + 8 = 14, split as
    // 2;4;4;4; the block with the stereo and mono channels has three names, giving 9 as 2;4;3.
    view.choices["gateSourcePopup"] = {labels, {}, wide ? "2;4;3" : "2;4;4;4", wide ? 100 : 76};
    view.choices["compKeyInPopup"] = {.labels = labels, .groups = "2;4;4;4"};
}

} // namespace

void addDynamics(View& view, const ChannelState& state) {
    addDynamics1(view, state);
    addDynamics2(view, state);
    addKeyIn(view, state);
}

} // namespace selected
