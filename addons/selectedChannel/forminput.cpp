/*
 * Builds the rows of an input's phase, high-pass filter, insert, direct output and head amplifier
 * controls as one flat list. Each section starts with a frame, and the rows after it name that
 * frame as their parent, so their coordinates count from its corner: the insert's input popup at
 * 74, 32 lands at 554, 461 on the page. A dial reaches its number through shownBy, whose first
 * argument has to be the name of a display row in the list.
 */
#include "addons/selectedChannel/form.h"

#include "memapi/valuetables.h"

namespace selected {

using namespace forms;

namespace {

// insertOutOutPopup and insertOutInPopup share left 14 and the same text, so one covers the other
// when both are visible. They also leave the address empty, unlike insertInPopup.
Row insertPopup(const QString& object, int left, const QString& text, const QString& address = {}) {
    return popup(object, "insertGroup", {left, 32, 57, 11}, 8, {55, 16},
                 {{"tableId", valuetable::InputPorts}, {"text", text}}, address);
}

} // namespace

// The insert's popups start at 14, 74 and 134 to match the one picture that carries their
// captions: it starts at 14 too and is 177 wide, three columns of 57 with gaps of 3. Moving a
// popup therefore needs a new picture. choiceOfWords takes the place of words where a label's
// picture holds several texts, here FREQ and FREQUENCY. The popups with fixed choices list them in
// one text, parted by semicolons: three places for the insert, four for the direct output.
std::vector<Row> inputRows() {
    return {
        frame("phaseGroup", "", {350, 9, 25, 40}),
        words("phaselabel", "phaseGroup", {0, 9, 25, 10}, "talvo_slch_txt_phase"),
        key("phaseOnOff", "phaseGroup", {0, 22, 24, 18}, "talvo_slch_btn_phase", "FEkInputPhase/kPhase",
            {ownDisabledLook}),

        frame("hpfGroup", "", {410, 9, 55, 63}),
        words("HPFlabel", "hpfGroup", {2, 0, 25, 10}, "talvo_slch_txt_hpf"),
        shownBy("HPFDisplay", dial("HPFDial", "hpfGroup", {2, 15, 25, 25}, "talvo_slch_knob_hpf_61",
                                   valuetable::Frequency, "FEkInputHPF/kEQHPFFreq")),
        choiceOfWords("FrequencyLabel", "hpfGroup", {4, 54, 47, 9}, "talvo_slch_txt_frequency"),
        key("HPFOnOff", "hpfGroup", {31, 22, 24, 11}, "talvo_slch_btn_on", "FEkInputHPF/kEQHPFOn",
            {ownDisabledLook}),
        display("HPFDisplay", "hpfGroup", {0, 43, 55, 9}),

        frame("insertGroup", "", {480, 429, 200, 50}),
        key("insertOn", "insertGroup", {159, 0, 32, 11}, "talvo_slch_btn_on_l",
            eachKind("k*Insert/kInsertOn"), {ownDisabledLook}),
        words("InsertLabel", "insertGroup", {0, 1, 156, 10}, "talvo_slch_txt_insert"),
        insertPopup("insertInPopup", 74, "in", eachKind("kPatchInInsert*/kPatchIn")),
        insertPopup("insertOutOutPopup", 14, "out"),
        insertPopup("insertOutInPopup", 14, "out"),
        popup("insertPosPopup", "insertGroup", {134, 32, 57, 11}, 1, {68, 16},
              {{"labels", "PRE EQ;PRE FADER;POST ON"}, {"text", "position"}},
              eachKind("k*Insert/kInsertLocation")),
        words("inoutpointLabel", "insertGroup", {14, 20, 177, 9}, "talvo_slch_txt_out_in_point"),

        frame("directoutGroup", "", {480, 482, 200, 65}),
        words("DirectPatchLabel", "directoutGroup", {74, 21, 57, 9}, "talvo_slch_txt_patch"),
        words("pointLabel", "directoutGroup", {134, 21, 57, 9}, "talvo_slch_txt_point"),
        words("DirectLabel", "directoutGroup", {0, 1, 156, 10}, "talvo_slch_txt_direct_out"),
        shownBy("DirectDisplay",
                dial("DirectDial", "directoutGroup", {30, 22, 25, 25}, "talvo_slch_knob_dyna_att_61",
                     valuetable::Level, "FEkInputDirectOut/kDirectOutLevel")),
        popup("DirectPopup", "directoutGroup", {74, 32, 57, 11}, 8, {55, 16},
              {{"tableId", valuetable::DirectOutPorts}, {"text", "direct"}}),
        popup("DirectPointPopup", "directoutGroup", {134, 32, 57, 11}, 1, {55, 16},
              {{"cellSpacing", -2}, {"labels", "PRE HPF;PRE EQ;PRE FADER;POST ON"}},
              "FEkInputDirectOut/kDirectOutLocation"),
        display("DirectDisplay", "directoutGroup", {21, 50, 42, 9}, "talvo_slch_txtbox_m",
                {{"editFormat", "%.2f"}}),
        key("DirectOnOff", "directoutGroup", {159, 0, 32, 11}, "talvo_slch_btn_on_l",
            "FEkInputDirectOut/kDirectOutOn", {ownDisabledLook}),

        frame("HAGroup", "", {261, 9, 55, 52}),
        words("haGainLabel", "HAGroup", {2, 0, 25, 10}, "talvo_slch_txt_ha"),
        key("onof48v", "HAGroup", {30, 22, 24, 11}, "talvo_slch_btn_+48", "FEkBackupInputHA/kHAPhantom",
            {ownDisabledLook}),
        shownBy("HADisplay", control("HADial", "CHADial", "HAGroup", {2, 15, 25, 25},
                                     {{"combinedImage", "talvo_slch_knob_ha_61"}},
                                     {{"tableId", valuetable::HeadAmpGain}}, "FEkBackupInputHA/kHAGain")),
        display("HADisplay", "HAGroup", {0, 43, 55, 9}, {},
                {{"lineWidth", 1}, {"greyOnDisable", true}, {"editFormat", "%.0f"}}),
    };
}

} // namespace selected
