#include "addons/common/channelstrip.h"
#include "addons/common/windowids.h"
#include "widgets/controls/popup.h"
#include "widgets/forms/rows.h"

using namespace forms;

namespace {

constexpr char pictureSet[] = "talvo_mtrx";

constexpr char fromMixes[] = "%1kMixToMatrix/@kMatrix1Level";
constexpr char fromInputs[] = "%1kInputToMatrix/@kMatrix1Level";
constexpr strips::SendBlock sendBlock{
    .at = {0, 0, 54, 173}, .layers = "40;40;40;38", .header = 15, .mode = CCompositeAux::eMatrix};
constexpr strips::SendSource sources[] = {
    {"talvo_mtrx_bak_ch1_send_mix", 16, 1, fromMixes},
    {"talvo_mtrx_bak_ch1_send_ch1_16", 16, 1, fromInputs},
    {"talvo_mtrx_bak_ch1_send_ch17_32", 16, 17, fromInputs},
    {"talvo_mtrx_bak_ch1_send_ch33_48", 16, 33, fromInputs},
    {"talvo_mtrx_bak_ch1_send_stin", 8, 49, fromInputs, "1L;1R;2L;2R;3L;3R;4L;4R"},
};
constexpr int lastInputs = 3; // which the smaller console lacks

constexpr strips::SendBlock masterBlock{
    .at = {0, 173, 54, 59}, .layers = "43", .header = 16, .mode = CCompositeAux::eMatrix};
constexpr strips::SendSource masters[] = {
    {"talvo_mtrx_bak_ch1_send_st", 3, 1, "%1kStereoToMatrix/#kMatrix1Level", "L;R;M", "MASTERS"}};

constexpr StripLayer layers[] = {
    {"CompositeAux", "Send 1-4", 55},     {"CompositeAux", "Send 5-8", 40},
    {"CompositeAux", "Send 9-12", 40},    {"CompositeAux", "Send 13-16", 38},
    {"Stereo", "Send Stereo", 59},        {"EQ", "EQ", 50, "eq"},
    {"Comp", "Dynamics 1", 28, "dyn_1"},  {"Insert", "Insert", 31, "insert"},
    {"MatrixFader", nullptr, 220, "fdr"},
};

std::vector<Row> rows() {
    const strips::Column channel{pictureSet, "Matrix", "FE", 0, kFirstMatrix};
    return joined({
        strips::sections(layers, "talvo_mtrx_bak_ch1_"),
        {strips::sends("CompositeAux", "", sendBlock, sources[0]),
         control("sendStatePopup", "CPopup", "CompositeAux", {3, 2, 48, 12}, {},
                 {{"columnsCount", 1}, {"labelSizeToContents", true}}),
         strips::sends("Stereo", "", masterBlock, masters[0]), channel.value("labSend", "Stereo", 48)},
        channel.equalizer("EQ", "eqButton", "eqCurve"),
        channel.dynamics("Comp", "compButton", "compGRMeter"),
        {channel.key("insertButton", "Insert", {6, 3}, "btn_ins", "k*Insert/kInsertOn"),
         channel.selectKey("selectButton", "MatrixFader"), channel.name("nameEdName", "MatrixFader")},
        channel.fader("MatrixFader", {.fader = "fader",
                                      .value = "faderDisplay",
                                      .number = "chIndex_Display",
                                      .cue = "cueButton",
                                      .on = "onButton",
                                      .muteGroups = "muteGroup"}),
    });
}

std::vector<Paint> pictures() {
    strips::addSendGrounds(sendBlock, sources);
    strips::addSendGrounds(masterBlock, masters);
    return strips::picturesOf(rows(), pictureSet);
}

constexpr Form form{"MatrixChannelStrip", "", {strips::width, 561}, rows, pictures};

// The strip of one matrix, with what is sent to it.
class MatrixChannelStrip : public SendStrip {
public:
    MatrixChannelStrip(QWidget* parent, int number)
        : SendStrip(form, parent, number, sources) {
        numberIn("chIndex_Display");
        nameIn("nameEdName", "FEkNameMatrixModule/kNameShort1");
        sendsShownIn("labSend");
        ui.get<CLabelDisplay>("labSend")->setText("---");
        openChannelFrom("chIndex_Display", "fader", kFirstMatrix);
        connect(ui.get<CPopup>("sendStatePopup"), &CPopup::rawSelectionChanged, this, [this](int chosen) {
            if (!arranging()) chooseForAll(chosen);
        });
    }

protected:
    View look(FollowedValues& values) override {
        View view;
        Choices& choices = view.choices["sendStatePopup"];
        choices.labels = "MIX;CH 1-16;CH17-32;CH33-48;STIN 1-4";
        if (!values.isModel48()) {
            choices.removed = {{lastInputs, lastInputs}};
            if (source() == lastInputs) chooseForAll(0);
        }
        view.selections["sendStatePopup"] = source();
        return view;
    }
};

constexpr Strips overview{"MATRIX", layers, makeStrip<MatrixChannelStrip>, 8};

constexpr AddOnEntry entries[] = {overviewEntry<overview>("Ctrl+Alt+6", 207, 5)};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_MatrixOverview, entries); }
