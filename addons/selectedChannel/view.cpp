/*
 * Turns the state of one channel into a description of the whole window: which objects are shown,
 * what their dials are bound to, and which words, pictures and choices they carry. derive() starts
 * from an empty View and hands it through the parts, which write into it by object name and read
 * nothing from each other. Everything depends on the ChannelState alone, so the same state gives
 * the same view. A kind is a bit, and groups such as Inputs are masks, so most choices are a test
 * of kind against a mask.
 */
#include "addons/selectedChannel/view.h"

#include "addons/common/channelplate.h"
#include "addons/common/patchconfirm.h"
#include "addons/selectedChannel/form.h"
#include "memapi/channels.h"
#include "memapi/valuetables.h"

namespace selected {

using namespace channels;

namespace {

// An object is shown when the channel's kind is among its kinds. Input is narrower than Inputs,
// which takes in the stereo inputs as well: insertGroup and directoutGroup therefore stay hidden
// for a stereo input.
constexpr struct {
    const char* object;
    unsigned kinds;
} sections[] = {
    {"phaseGroup", Inputs},
    {"hpfGroup", Inputs},
    {"ModeGroup", Inputs | Mix},
    {"ModePanGroup", Inputs | Mix},
    {"insertGroup", Input | Outputs},
    {"insertOutInPopup", Input},
    {"insertOutOutPopup", Outputs},
    {"directoutGroup", Input},
    {"csInPatchPopup", Inputs},
    {"csInPatchLabel", Inputs},
    {"csOutPatchPopup", Outputs},
    {"csOutPatchLabel", Outputs},
    {"dcaGroup", Inputs},
    {"compGroup", Inputs},
    {"mixSends", Inputs | Matrix},
    {"matrixSends", Inputs | Mix | Stereo | Mono},
    {"stereoSends", Matrix},
};

void addBalance(View& view, Kind kind, const ChannelState& state) {
    // The second channel of a pair holds the balance of both.
    const QString right = code(moduleChannel(state.channel) | 1);
    // A stereo channel has a balance by itself, a mix or matrix only as part of a pair.
    const bool balanced = kind == Stereo || (kind & (Mix | Matrix) && state.paired);
    view.shown["ModeBalance"] = balanced;
    // Without a balance the address is emptied, so that the dial keeps no binding from the channel
    // shown before.
    view.addresses["BalanceDial"] = !balanced        ? QString()
                                    : kind == Mix    ? right + "kMixBalance/kBalance"
                                    : kind == Matrix ? right + "kMatrixBalance/kBalance"
                                                     : right + "kStereoBalance/kBalance";
    // The condition covers the whole of "kind & (Inputs | Mix) || balanced". Word 1 is thus left
    // to an unpaired matrix and to mono.
    view.words["ToStereoMonoLabel"] = kind & (Inputs | Mix) || balanced ? 0 : 1;
}

void addPopups(View& view, const ChannelState& state) {
    Choices inputPorts = NSPatchCommon::inputPorts(state.model48);
    // Ranges are removed by position, first and last included. The highest range goes first, so
    // that taking it out doesn't shift the positions of the ranges still to come.
    inputPorts.removed.insert(inputPorts.removed.begin(), {137, 148}); // from the last choice on
    view.choices["channelSelectPopup"] = ChannelPlate::choices(state.model48);
    view.choices["csInPatchPopup"] = inputPorts;
    view.choices["DirectPopup"] = {.removed = {{65, 82}}};
    for (const char* popup : {"insertInPopup", "insertOutInPopup", "insertOutOutPopup"})
        view.choices[popup] = {.removed = {{1, 56}}};
    // The popup is set from the state, so it also follows when the channel was changed elsewhere.
    view.selections["channelSelectPopup"] = state.channel;
}

} // namespace

void addSections(View& view, const ChannelState& state) {
    const Kind kind = kindOf(state.channel);
    for (const auto& [object, kinds] : sections) view.shown[object] = kind & kinds;
    // Both are needed: the mask test binds tighter than &&, so this reads (kind & Inputs) &&
    // state.headAmp.
    view.shown["HAGroup"] = kind & Inputs && state.headAmp;

    const bool lcr = kind & (Inputs | Mix) && state.lcr;
    // The LCR and the stereo and mono controls replace each other; exactly one of the two sets is
    // shown. Matrix, stereo and mono channels get the second set whatever state.lcr says.
    view.shown["ModeCSR"] = view.shown["PanLCR"] = lcr;
    view.shown["PanST"] = view.shown["PanMono"] = !lcr;
    view.words["PanBalanceLabel"] = kind == StereoInput ? 1 : 0;
    view.pictures["PanDial"] = kind == StereoInput ? "talvo_slch_knob_dyna_att_61" : "talvo_slch_knob_pan_61";
    // Word 0 is for inputs, 2 for a matrix, and 1 for what remains: mix, stereo and mono.
    view.words["MixMatrixLabel"] = kind & Inputs ? 0 : kind == Matrix ? 2 : 1;
    view.pictures["stereoFader"] = kind == Stereo ? "talvo_slch_fdr_st_knob"
                                   : kind == Mono ? "talvo_slch_fdr_mono_knob"
                                                  : "talvo_slch_knob_fader";
    // A locked view can't use the libraries.
    for (const char* library :
         {"csLibraryButton", "eqLibraryButton", "gateLibraryButton", "compLibraryButton"})
        view.enabled[library] = !state.locked;
    addBalance(view, kind, state);
    addPopups(view, state);
}

// Binds the send dials by pairs of buses. The odd bus of a pair, called first, gives its number to
// the object names, and its dial changes between level and pan; the even dial needs no new
// binding, because a pair is panned with the first one.
void addSends(View& view, const ChannelState& state) {
    const Kind kind = kindOf(state.channel);
    const auto pairOf = [&](const QString& dial, int first, bool paired) {
        view.shown[QString("%1Pair_%2").arg(dial).arg(first)] = paired;
        // A pair is panned with its first dial; into a matrix, each bus keeps its level.
        const bool pans = paired && kind != Matrix;
        view.tables[QString("%1Dial_%2").arg(dial).arg(first)] = pans ? valuetable::Pan : valuetable::Level;
        view.pictures[QString("%1Dial_%2").arg(dial).arg(first)] = sendKnob(first, pans);
    };
    for (int k = 0; k < int(state.mixPairs.size()); ++k) {
        // Pairs count from 0 and buses from 1: k = 3 gives buses 7 and 8.
        const int first = 2 * k + 1;
        const bool paired = state.mixPairs[k];
        pairOf("mix", first, paired);
        // For k = 1 a pair gives kInputToMixPan/kMix0304Pan, with two digits for each bus, and
        // single buses give kInputToMix/kMix3Level, with no leading zero.
        const QString send = paired ? QString::asprintf("kInputToMixPan/kMix%02d%02dPan", first, first + 1)
                                    : QString("kInputToMix/kMix%1Level").arg(first);
        // The list has a part for each group of channels, split by semicolons. Mix and stereo
        // channels have no parameter here, as mixSends is hidden for them. For a matrix the level
        // belongs to the sending mix, not to the channel shown, so the mix is named by its code,
        // counted from 0.
        view.addresses[QString("mixDial_%1").arg(first)] =
            QString("FE%1;10FE;08%2kMixToMatrix/@kMatrix1Level;03FE").arg(send, code(first - 1));
        // fixedMixes has one flag for a pair, so both buses lose their controls together. The flag
        // counts for inputs only; a matrix keeps its dials.
        const bool adjustable = !(kind & Inputs && state.fixedMixes[k]);
        for (const int bus : {first, first + 1})
            for (const char* control : {"mixDial_%1", "mixPre_%1", "mixDialDisplay_%1"})
                view.shown[QString(control).arg(bus)] = adjustable;
    }
    for (int k = 0; k < int(state.matrixPairs.size()); ++k) {
        const int first = 2 * k + 1;
        const bool paired = state.matrixPairs[k];
        pairOf("matrix", first, paired);
        const QString numbers = QString::asprintf("%02d%02d", first, first + 1);
        const QString level = QString("/kMatrix%1Level").arg(first);
        const QString pan = "Pan/kToMatrixPan" + numbers;
        // Inputs and buses name their pan parameters differently. For the first pair, inputs use
        // kInputToMatrixPan/kMatrix0102Pan, while mix and stereo use Pan/kToMatrixPan0102 after
        // their module name. Unpaired, they all end in /kMatrix1Level. The matrix part stays
        // empty, since matrixSends is hidden there.
        view.addresses[QString("matrixDial_%1").arg(first)] =
            QString("FEkInputToMatrix%1;10FEkMixToMatrix%2;08FE;03FEkStereoToMatrix%2")
                .arg(paired ? "Pan/kMatrix" + numbers + "Pan" : level, paired ? pan : level);
    }
}

void addEqualizer(View& view, const ChannelState& state) {
    // A shelf has no Q; a filter has no gain either, and the dial becomes its switch.
    const auto outerBand = [&](int band, int type, const char* filter) {
        // Only the gain dial is bound anew. Band 4 of type 2 gets k*EQ/kEQ4LPFOn, and of type 0 or
        // 1 k*EQ/kEQ4G.
        const QString dial = QString("eqG_%1").arg(band);
        view.shown[QString("eq%1_Group").arg(band)] = type == 0;
        view.onOffTexts[dial] = type == 2;
        view.addresses[dial] = eachKind("k*EQ/kEQ" + QString::number(band) + (type == 2 ? filter : "G"));
    };
    // Band 4 can become the low-pass filter and band 1 the high-pass filter, which is why each
    // brings its own switch parameter.
    outerBand(4, state.highBand, "LPFOn");
    outerBand(1, state.lowBand, "HPFOn");
    view.shown["eqHPF"] = kindOf(state.channel) & Outputs;
}

// No two parts write the same entry of the same map, so their order is free. A new part has to
// keep to that, or the later one wins.
View derive(const ChannelState& state) {
    View view;
    addSections(view, state);
    addSends(view, state);
    addEqualizer(view, state);
    addDynamics(view, state);
    addMeters(view, state);
    return view;
}

} // namespace selected
