/*
 * Shows the stereo and mono masters as one strip, three columns wide, in an overview window of its
 * own. The columns are left, right and mono; controls common to both stereo sides sit across the
 * first two. rows() places the widgets, layers names the sections that the window can fold, and
 * the constructor fills in labels and names and ties the three blocks of matrix sends together.
 * The window knows the left block alone, so its signals carry folding and moving to the other two.
 */
#include "addons/common/channelstrip.h"
#include "addons/common/windowids.h"
#include "memapi/valuetables.h"
#include "widgets/controls/labeldisplay.h"
#include "widgets/forms/rows.h"

using namespace forms;

namespace {

constexpr char pictureSet[] = "talvo_st";
// One strip width each for left, right and mono.
constexpr int width = 3 * strips::width;

// The three blocks differ only in their left edge. They start at 110, below Equalizer, Compressor
// and Insert (51 + 28 + 31), and are 95 high, the two send layers together (54 + 41).
constexpr strips::SendBlock sendBlock(int left) {
    return {.at = {left, 110, strips::width, 95}, .layers = "40;41"};
}
// In the order of the columns: rows() gives entry 0 to the left block, 1 to the right and 2 to the
// mono one.
constexpr strips::SendSource matrices[] = {
    {"talvo_st_bak_send_mtrx_l", 8, 1, "FEkStereoToMatrix/kMatrix%1Level", nullptr, "L TO MTRX"},
    {"talvo_st_bak_send_mtrx_r", 8, 1, "FDkStereoToMatrix/kMatrix%1Level", nullptr, "R TO MTRX"},
    {"talvo_st_bak_send_mtrx_c", 8, 1, "F8kStereoToMatrix/kMatrix%1Level", nullptr, "M TO MTRX"},
};

// CompositeAuxL stands here twice because its sends fold in two parts, 1-4 and 5-8. The heights
// add up to 51 + 28 + 31 + 54 + 41 + 38 + 220 = 463, the height of the form.
constexpr StripLayer layers[] = {
    {"Equalizer", "EQ", 51, "eq"},      {"Compressor", "Dynamics 1", 28, "dyn_1"},
    {"Insert", "Insert", 31, "insert"}, {"CompositeAuxL", "Send 1-4", 54},
    {"CompositeAuxL", "Send 5-8", 41},  {"Pan", "Balance", 38, "pan"},
    {"Fader", nullptr, 220, "fdr"},
};

std::vector<Row> rows() {
    // The columns differ in the prefix of their parameters and in their offset, while all three
    // count channels from kFirstStereo.
    const strips::Column left{pictureSet, "Stereo", "FE", 0, kFirstStereo};
    const strips::Column right{pictureSet, "Stereo", "FD", strips::width, kFirstStereo};
    const strips::Column mono{pictureSet, "Stereo", "F8", 2 * strips::width, kFirstStereo};
    // Half a width to the right, so a control of one column's width is centred over the left and
    // right columns.
    const strips::Column stereo = left.at(strips::width / 2); // what both sides have in common
    return joined({
        strips::sections(layers, "talvo_st_bak_", width),
        stereo.equalizer("Equalizer", "onofEqLR", "eqEqLR"),
        mono.equalizer("Equalizer", "onofEqC", "eqEqC"),
        stereo.dynamics("Compressor", "onofDyn1LR", "metDyn1LR"),
        mono.dynamics("Compressor", "onofDyn1C", "metDyn1C"),
        {
            stereo.key("stInsertButton", "Insert", {6, 3}, "btn_ins", "k*Insert/kInsertOn"),
            mono.key("monoInsertButton", "Insert", {6, 3}, "btn_ins", "k*Insert/kInsertOn"),
            strips::sends("CompositeAuxL", "", sendBlock(0), matrices[0]),
            strips::sends("CompositeAuxR", "", sendBlock(strips::width), matrices[1]),
            strips::sends("CompositeAuxC", "", sendBlock(2 * strips::width), matrices[2]),
            shownBy("lblPanLR", forms::dial("dialPanLR", "Pan", {43, 3, 21, 21}, "talvo_st_knob_balance_61",
                                            valuetable::Pan, "01kStereoBalance/kBalance")),
            stereo.value("lblPanLR", "Pan", 28),
            left.selectKey("onofSelectL", "Fader"),
            right.selectKey("onofSelectR", "Fader"),
            mono.selectKey("onofSelectC", "Fader"),
            left.name("nameEdNameL", "Fader"),
            right.name("nameEdNameR", "Fader"),
            mono.name("nameEdNameC", "Fader"),
        },
        stereo.fader("Fader", {"fadMainFaderLR", "lblFaderLR", "hotChannelLR", "onofCueLR", "onofOnLR",
                               "muteGroupLR", "recallSafeLR", "muteSafeLR", "fdr_st_knob"}),
        mono.fader("Fader", {"fadMainFaderC", "lblFaderC", "hotChannelC", "onofCueC", "onofOnC", "muteGroupC",
                             "recallSafeC", "muteSafeC", "fdr_mono_knob"}),
    });
}

// One block is enough for all three sources, since the blocks are equal but for their left edge.
std::vector<Paint> pictures() {
    strips::addSendGrounds(sendBlock(0), matrices);
    return strips::picturesOf(rows(), pictureSet);
}

// A new or changed layer alters the sum of heights, and 463 has to follow.
constexpr Form form{"CMastStereo", "", {width, 463}, rows, pictures};

// The stereo and the mono master in one strip.
class CMastStereo : public ChannelStrip {
public:
    CMastStereo(QWidget* parent, int number)
        : ChannelStrip(form, parent, number) {
        // Fixed texts, as these masters are labelled by kind and not by a channel number.
        ui.get<CLabelDisplay>("hotChannelLR")->setText("ST");
        ui.get<CLabelDisplay>("hotChannelC")->setText("M");
        // Left and right have names of their own although they share a fader, so each column reads
        // its own parameter.
        nameIn("nameEdNameL", "FEkNameStereoOutModule/kNameShort1");
        nameIn("nameEdNameR", "FDkNameStereoOutModule/kNameShort1");
        nameIn("nameEdNameC", "F8kNameStereoOutModule/kNameShort1");
        sendsShownIn("lblPanLR");
        // Both halves pass the same first channel; they differ in the label and fader they are
        // opened from.
        openChannelFrom("hotChannelLR", "fadMainFaderLR", kFirstStereo);
        openChannelFrom("hotChannelC", "fadMainFaderC", kFirstStereo);
        // The window folds the left sends, and the others go with them.
        auto* sends = ui.get<CCompositeAux>("CompositeAuxL");
        // layers doesn't mention these two blocks, so without the connections they would stay put
        // while the left one folds or moves, and the columns would no longer line up. The link
        // runs one way, from left to the others.
        for (const char* name : {"CompositeAuxR", "CompositeAuxC"}) {
            auto* others = ui.get<CCompositeAux>(name);
            connect(sends, &CCompositeAux::layerChanged, others, &CCompositeAux::setLayerCollapsed);
            connect(sends, &CCompositeAux::layerMoved, others, &CCompositeAux::setLayerMoved);
        }
    }
};

// A single strip, since CMastStereo already holds both masters. It is a namespace constant because
// overviewEntry takes it as a template argument.
constexpr Strips overview{"ST/MONO", layers, makeStrip<CMastStereo>, 1};

constexpr AddOnEntry entries[] = {overviewEntry<overview>("Ctrl+Alt+7", 208, 6, "STEREO/MONO")};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_StereoMonoOverview, entries); }
