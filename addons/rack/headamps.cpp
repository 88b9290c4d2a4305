#include "addons/rack/headamps.h"

#include "addons/rack/page.h"
#include "memapi/valuetables.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

#include <QPainter>

using namespace forms;

namespace rack {
namespace {

constexpr int unitCount = 6, channelCount = 8;

std::vector<Row> rows() {
    return joined({
        {
            frame("unit", "", {0, 0, 500, 79}, "talvo_rack_bak_unit_ha"),
            choiceOfWords("pixmapSwitcherRackNo", "unit", {6, 6, 34, 26}, "talvo_rack_bak_box_1_6"),
            choiceOfWords("pixmapSwitcherType", "unit", {42, 6, 56, 26}, "talvo_rack_txt_type_ha"),
            popup("popupSlot", "unit", {12, 50, 80, 16}, 1, {64, 16}, {{"enableFocusRect", true}},
                  "FEkSetupVESKA/kVESKAPort"),
            frame("pixmapSwitcherModule", "unit", {104, 0, 396, 79}, "talvo_rack_bak_velor_ha"),
            choiceOfWords("pixmapSwitcherPhantomMaster", "pixmapSwitcherModule", {366, 32, 26, 13},
                          "talvo_rack_led_master_ha"),
        },
        repeated({frame("channel%1", "pixmapSwitcherModule", {2, 0, 44, 79}),
                  key("onOffPhantom%1", "channel%1", {1, 13, 20, 11}, "talvo_rack_btn_48_ha",
                      "FEkVESKA/kVESKAPhantom%1"),
                  key("onOffHPF%1", "channel%1", {23, 13, 20, 11}, "talvo_rack_btn_hpf_ha",
                      "FEkVESKA/kVESKAHPF%1"),
                  shownBy("labelDisplayGain%1",
                          dial("knobGain%1", "channel%1", {9, 27, 25, 25}, "talvo_rack_knob_ha_61",
                               valuetable::HeadAmpGain, "FEkVESKA/kVESKAGain%1")),
                  display("labelDisplayGain%1", "channel%1", {3, 56, 38, 11}, {},
                          {{"editFormat", "%.0f"}, {"alignment", int(Qt::AlignCenter)}})},
                 {channelCount, {45, 0}}),
    });
}

Print channelNumbers() {
    return print::each(channelCount, [](int number) {
        return print::above(QString("knobGain%1").arg(number), QString::number(number), 16);
    });
}

std::vector<Paint> pictures() {
    using namespace print;
    return {
        {"talvo_rack_bak_ha", panelGround(rows(), "", {ground()})},
        {"talvo_rack_bak_unit_ha",
         panelGround(rows(), "unit", {plate({}), above("popupSlot", "CONNECTED TO", 2)})},
        {"talvo_rack_bak_velor_ha",
         panelGround(rows(), "pixmapSwitcherModule",
                     {channelNumbers(), above("pixmapSwitcherPhantomMaster", "MASTER")})},
        {"talvo_rack_bak_box_1_6",
         [](QPainter& painter, const art::Cell& cell) {
             theme::drawText(painter, {0, 0, 34, 9}, "HA", theme::caption, theme::captionSize);
             theme::drawText(painter, {0, 9, 34, 16}, QString::number(cell.row + 1), theme::value, 14);
         },
         unitCount},
        {"talvo_rack_txt_type_ha", art::caption({"NO UNIT", "1 dB STEPS", "6 dB STEPS"}), 3},
        {"talvo_rack_led_master_ha", art::lamp("+48V", theme::alert), 2},
        {"talvo_rack_btn_48_ha", art::key("48V", theme::alert), 3},
        {"talvo_rack_btn_hpf_ha", art::key("HPF", theme::processing), 3},
        {"talvo_rack_knob_ha_61", art::knob(theme::alert), 61},
    };
}

// The console refuses a port that another unit has, so that one's name stands there.
Choices portsFor(FollowedValues& values, IMemAPI& memory, int unit) {
    QStringList ports;
    memory.MAPI_stringList(valuetable::HeadAmpSlots, &ports);
    for (int other = 0; other < unitCount; ++other)
        if (const int port = values.value("kSetupVESKA/kVESKAPort", other); port && other != unit)
            ports[port] += QString(" has HA %1").arg(other + 1);
    return {.labels = ports.join(';'), .groups = "1;1;1;1;1;1;1", .width = 110};
}

constexpr Form form{"ExternalHARack", "ExternalHARack", {500, 79}, rows, pictures, "talvo_rack_bak_ha"};

constexpr int tops[unitCount] = {32, 121, 210, 299, 388, 477};

std::vector<Paint> pageGround() {
    using namespace print;
    return {{"talvo_rack_bak_has",
             panelGround({}, "", {ground(), heading("EXTERNAL HEAD AMPS", {10, 14, 500, 11})})}};
}
constexpr Form page{"ExternalHA", "ExternalHA",        {536, 640}, [] { return std::vector<Row>(); },
                    pageGround,   "talvo_rack_bak_has"};

} // namespace

HeadAmp::HeadAmp(AddOn& addOn, int unit)
    : EditorWindow(addOn, form) {
    follow(unit);
}

View HeadAmp::look(FollowedValues& values) {
    const int type = values.value("kSetupVESKAType/kVESKAType", channel());
    View view;
    view.words["pixmapSwitcherRackNo"] = channel();
    view.words["pixmapSwitcherType"] = type;
    view.words["pixmapSwitcherPhantomMaster"] =
        values.value("kBackupPhantomMaster/kPhantomMaster", channel()) != 0;
    view.shown["pixmapSwitcherModule"] = type != 0;
    view.choices["popupSlot"] = portsFor(values, *memory(), channel());
    return view;
}

QWidget* openedHeadAmps(AddOn& addOn, Result&) { return new UnitPage<HeadAmp>(addOn, page, tops); }

} // namespace rack
