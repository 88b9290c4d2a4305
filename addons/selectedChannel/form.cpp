#include "addons/selectedChannel/form.h"

#include "widgets/forms/rows.h"

namespace selected {

const std::vector<forms::Row>& formRows() {
    static const std::vector<forms::Row> rows =
        forms::joined({inputRows(), equalizerRows(), dynamicsRows(), outputRows(), channelRows()});
    return rows;
}

std::vector<forms::Row> movingPrints() {
    const auto patch = [](const char* object, const char* parent, int left, int top) {
        return forms::words(object, parent, {left, top, 57, 9}, "talvo_slch_txt_patch");
    };
    // Reduction meters disappear while the dynamics are off; their scales shall not stand beside nothing.
    const auto slot = [](const char* object, const char* parent, int left, int top) {
        return forms::words(object, parent, {left, top, 3, 69}, "talvo_slch_lmt_dyna_gr_off");
    };
    return {
        patch("csOutPatchLabel", "", 181, 40),
        patch("csInPatchLabel", "", 181, 58),
        patch("DirectPatchLabel", "directoutGroup", 74, 21),
        slot("gateReductionSlotL", "gateGroup", 131, 51),
        slot("gateReductionSlotR", "gateGroup", 137, 51),
        slot("compReductionSlotL", "compGroup", 131, 52),
        slot("compReductionSlotR", "compGroup", 137, 52),
    };
}

forms::Ui buildForm(forms::Panel& window) {
    addPictures();
    window.setFixedSize(formSize);
    window.setWindowTitle("Selected Channel");
    window.setBackground(art::pixmap("talvo_slch_bak_main"));
    forms::Ui ui = forms::buildForm(window, forms::joined({formRows(), sendRows(), movingPrints()}));
    for (const forms::Row& print : movingPrints()) ui.get(print.object)->lower();

    for (const char* dial :
         {"HADial", "HPFDial", "DirectDial", "PanDial", "BalanceDial", "CSRDial", "gateGainDial",
          "gateThresholdDial", "gateRangeDial", "gateDecayDial", "gateAttackDial", "gateHoldDial"})
        ui.showValue(dial, QString(dial).replace("Dial", "Display"));
    for (const char* dial :
         {"compThreshold", "compRatio", "compKnee", "compAttack", "compRelease", "compGain", "eqAtt"})
        ui.showValue(dial, QString(dial) + "Display");
    for (const char* family : {"eqQ_%1", "eqF_%1", "eqG_%1"})
        for (int band = 1; band <= 4; ++band)
            ui.showValue(QString(family).arg(band), QString(family).arg(band) + "Display");
    for (const auto& [family, count] :
         {std::pair("mixDial_%1", 16), {"matrixDial_%1", 8}, {"stereoDial_%1", 3}})
        for (int bus = 1; bus <= count; ++bus)
            ui.showValue(QString(family).arg(bus), QString(family).replace('_', "Display_").arg(bus));
    ui.showValue("gateFIlterQ", "gateFilterQDisplay");
    ui.showValue("gateFIlterFreq", "gateFilterFreqDisplay");
    ui.showValue("stereoFader", "faderFaderDisplay");
    return ui;
}

} // namespace selected
