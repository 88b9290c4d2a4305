/*
 * Builds the overview of the stereo inputs, where one strip covers two channels, left and right.
 * rows() lays out the form: some controls come twice, once for each half, and the shared ones
 * stand between them. CStin1_4 joins the controls of one strip, and its look() computes what
 * depends on the console. The send area shows either mixes or matrices, and source() is the index
 * that ties the sources table, the display and the fixed sends together.
 */
#include "addons/common/channelstrip.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/windowids.h"
#include "memapi/valuetables.h"
#include "widgets/controls/popup.h"
#include "widgets/controls/statedisplay.h"
#include "widgets/forms/rows.h"

using namespace forms;

namespace {

constexpr char pictureSet[] = "talvo_st_in";
// A strip is as wide as two ordinary ones, one for each half.
constexpr int width = 2 * strips::width;

constexpr strips::SendBlock sendBlock{
    .at = {0, 215, width, 175}, .margin = 37, .mode = CCompositeAux::eInputs};
// The position is the value of source(): 0 for the 16 mixes, 1 for the 8 matrices. Code below
// relies on there being just these two.
constexpr strips::SendSource sources[] = {
    {"talvo_st_in_bak_1ch_send_mix", 16, 1, "FCkInputToMix/kMix%1Level"},
    {"talvo_st_in_bak_1ch_send_matrix", 8, 1, "FCkInputToMatrix/kMatrix%1Level"},
};

// Used by the form and by the overview, so that the sections of both agree.
constexpr auto layers = strips::inputSections("Source", "Balance");

std::vector<Row> rows() {
    // Stereo inputs follow the 48 others in their modules, each half on a channel of its own.
    const strips::Column left{pictureSet, "Input", "FC", 0, kFirstStereoInput};
    const strips::Column right{pictureSet, "Input", "FB", strips::width, kFirstStereoInput};
    // Made from the left column and moved to the middle, so the shared controls work with the left
    // channel's address.
    const strips::Column both = left.at(strips::width / 2);
    const auto source = [](const char* object, int at, const char* address) {
        return popup(object, "Source", {at, 1, 51, 12}, 8, {53, 13}, {{"tableId", valuetable::InputPorts}},
                     address);
    };
    // The console's selected channel is told by the strip's own channel.
    const auto select = [](strips::Column half, const char* code, const char* object) {
        // half is a copy, so the changed code stays with this key and the other controls of the
        // column keep theirs.
        half.code = code;
        return half.selectKey(object, "Fader");
    };
    // Stereo inputs have no insert, so a dimmed text fills the place.
    Row noInsert = label("noInsert", "Insert", {0, 10, width, 11}, "NO INSERT");
    noInsert.properties.push_back({"textColor", theme::dim});
    // The rows name their section as parent, which is why the sections come first.
    return joined({
        strips::sections(layers, "talvo_st_in_bak_1ch_", width),
        {source("popSourceL", 1, "FCkPatchInInput/kPatchIn"),
         source("popSourceR", 55, "FBkPatchInInput/kPatchIn")},
        left.headAmp({"dialHaGainL", "labHaGainL", "onof48vL", "onofPhaseL", "onoffHpfL", "labHpfL"}),
        right.headAmp({"dialHaGainR", "labHaGainR", "onof48vR", "onofPhaseR", "onoffHpfR", "labHpfR"}),
        {noInsert}, // its section keeps the others level with those of the other inputs
        both.equalizer("Equalizer", "onofEq", "eqEqualiser"),
        {both.key("onofGate", "Gate", {6, 2}, "btn_dyn_1", "kInputDynamics1/kDynaOn"),
         left.reduction("threshGateL", "Gate", 1), right.reduction("threshGateR", "Gate", 1)},
        {both.key("onofCompress", "Compressor", {6, 2}, "btn_dyn_2", "kInputDynamics2/kDynaOn"),
         left.reduction("metCompressL", "Compressor", 2), right.reduction("metCompressR", "Compressor", 2)},
        {strips::sends("CompositeAux", "", sendBlock, sources[0]),
         choiceOfWords("sendStateDisp", "CompositeAux", {33, 2, 43, 11}, "talvo_st_in_btn_mix_matrix")},
        both.pan("Pan", "dialPan", "labPan", "knob_balance_61"),
        {select(left, "FE", "onofSelectL"), select(right, "FD", "onofSelectR"), left.name("edNameL", "Fader"),
         right.name("edNameR", "Fader")},
        both.fader("Fader", {.fader = "fadFader",
                             .value = "labVol",
                             .number = "hotChan",
                             .cue = "onofCue",
                             .on = "onofOn",
                             .muteGroups = "muteGroup"}),
    });
}

std::vector<Paint> pictures() {
    strips::addSendGrounds(sendBlock, sources);
    return strips::picturesOf(rows(), pictureSet);
}

// The form has its pictures and rows made by the functions above; both start from the same rows(),
// so they can't drift apart.
constexpr Form form{"CStin1_4", "", {width, 648}, rows, pictures};

// The strip of one stereo input.
class CStin1_4 : public SendStrip {
public:
    CStin1_4(QWidget* parent, int number)
        : SendStrip(form, parent, number, sources) {
        numberIn("hotChan");
        // The two halves have names of their own, under the same codes as their columns: FC for
        // left and FB for right.
        nameIn("edNameL", "FCkNameInputChannel/kNameShort1");
        nameIn("edNameR", "FBkNameInputChannel/kNameShort1");
        sendsShownIn("labPan");
        openChannelFrom("hotChan", "fadFader", 0);
        // 1 - source() swaps 0 and 1, and the choice is made for all strips together, not just for
        // the one clicked.
        connect(ui.get<StateDisplayWidget>("sendStateDisp"), &StateDisplayWidget::clicked, this,
                [this] { chooseForAll(1 - source()); });
    }

    void memoryAttached(IMemAPI& api) override {
        // The two halves can be patched to different ports, so each popup has its own
        // confirmation.
        for (const char* source : {"popSourceL", "popSourceR"})
            new NSPatchCommon::PatchConfirm(api, *this, NSPatchCommon::inputPatch, *ui.get<CPopup>(source));
    }

protected:
    // Computes the look from the values of both channels. What can differ between the halves, such
    // as the head amp, is read for each; routing and dynamics type are read from the left one and
    // stand for both.
    View look(FollowedValues& values) override {
        View view;
        // channel() counts from the first stereo input and gives the left half; the right one
        // follows directly.
        const int left = kFirstStereoInput + channel(), right = left + 1;
        for (const char* source : {"popSourceL", "popSourceR"})
            view.choices[source] = NSPatchCommon::inputPorts(values.isModel48());
        strips::showHeadAmp(view, {"dialHaGainL", "onof48vL", "labHaGainL"},
                            values.value("kBackupInputHA/kHAConnected", left));
        strips::showHeadAmp(view, {"dialHaGainR", "onof48vR", "labHaGainR"},
                            values.value("kBackupInputHA/kHAConnected", right));
        strips::showRouting(view, values.value("kInputStMonoLCR/kStMonoLCR", left));
        const int type = values.value("kInputDynamics1/kDynaType", left);
        // One type for both meters, as the pair shares its gate.
        for (const char* meter : {"threshGateL", "threshGateR"})
            strips::showDynamics1(view, meter, pictureSet, type);
        view.words["sendStateDisp"] = source();
        // Cleared first, because bits left from the mixes would otherwise count for the matrices,
        // which use the same numbers.
        fixedSends = 0;
        if (source() == 0) {
            // Surround buses are fed by the panner, at a level of its own.
            const auto surround = strips::surroundBuses(values);
            // One bit for each mix. With count 4 and first 2, (1 << 4) - 1 is 15 and the shift
            // makes it 60, which marks bits 2 to 5. The shift binds tighter than |, so the mask is
            // complete before it is joined; a count of 0 adds nothing.
            fixedSends = strips::fixedMixes(values) | ((1u << surround.count) - 1) << surround.first;
        }
        return view;
    }
};

constexpr Strips overview{"ST IN", layers, makeStrip<CStin1_4>, 4, 1, 0, 2};

constexpr AddOnEntry entries[] = {overviewEntry<overview>("Ctrl+Alt+4", 204, 3)};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_StereoInOverview, entries); }
