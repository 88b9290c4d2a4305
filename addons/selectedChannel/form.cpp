#include "addons/selectedChannel/form.h"

#include "widgets/forms/rows.h"

namespace selected {

const std::vector<forms::Row>& formRows() {
    static const std::vector<forms::Row> rows =
        forms::joined({inputRows(), equalizerRows(), dynamicsRows(), outputRows(), channelRows()});
    return rows;
}

forms::Ui buildForm(forms::Panel& window) {
    addPictures();
    window.setFixedSize(formSize);
    window.setWindowTitle("Selected Channel");
    window.setBackground(art::pixmap("talvo_slch_bak_main"));
    forms::Ui ui = forms::buildForm(window, forms::joined({formRows(), sendRows()}));

    using enum forms::Joint;
    for (const char* dial :
         {"HADial", "HPFDial", "DirectDial", "PanDial", "BalanceDial", "CSRDial", "gateGainDial"})
        ui.showValue(dial, QString(dial).replace("Dial", "Display"), textAndNumber);
    for (const char* dial :
         {"gateThresholdDial", "gateRangeDial", "gateDecayDial", "gateAttackDial", "gateHoldDial"})
        ui.showValue(dial, QString(dial).replace("Dial", "Display"), text);
    for (const char* dial : {"compThreshold", "compRatio"})
        ui.showValue(dial, QString(dial) + "Display", text);
    for (const char* dial : {"compKnee", "compAttack", "compRelease", "compGain", "eqAtt"})
        ui.showValue(dial, QString(dial) + "Display", textAndNumber);
    for (const char* family : {"eqQ_%1", "eqF_%1", "eqG_%1"})
        for (int band = 1; band <= 4; ++band)
            ui.showValue(QString(family).arg(band), QString(family).arg(band) + "Display", textAndNumber);
    for (const auto& [family, count] :
         {std::pair("mixDial_%1", 16), {"matrixDial_%1", 8}, {"stereoDial_%1", 3}})
        for (int bus = 1; bus <= count; ++bus)
            ui.showValue(QString(family).arg(bus), QString(family).replace('_', "Display_").arg(bus),
                         textAndNumber);
    ui.showValue("gateFIlterQ", "gateFilterQDisplay", textAndNumber);
    ui.showValue("gateFIlterFreq", "gateFilterFreqDisplay", textAndNumber);
    ui.showValue("stereoFader", "faderFaderDisplay", textAndNumber);

    // The channel's name: a label that gives way to the editor while one types.
    ui.connect("ch_popup", SIGNAL(labelEdit()), "ch_name", SLOT(focusIn()));
    ui.connect("ch_name", SIGNAL(hideEdit()), "NameEditLabel", SLOT(showLabel()));
    ui.connect("ch_name", SIGNAL(setLabel(QString)), "NameEditLabel", SLOT(setText(QString)));
    ui.connect("ch_popup", SIGNAL(hideLabel()), "NameEditLabel", SLOT(hideLabel()));
    return ui;
}

} // namespace selected
