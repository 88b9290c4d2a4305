/*
 * Builds a window of four channel strips, each the same form with an EQ, a pan and a fader section
 * on top of one another. Rows and pictures are shared by the strips, while a look worked out from
 * the console's values sets what differs between them. The layers name the sections that can be
 * folded away, which moves the sections below them up.
 */
#include "tests/windows/examples.h"

#include "addons/common/stripwindow.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

using namespace forms;

namespace examples {
namespace {

// Each section is a frame whose controls name it as their parent, so they move and hide with it.
// The frames must meet without gaps: 20 + 44 + 30 gives the form's height of 94.
std::vector<Row> rows() {
    return {
        frame("EQ", "", {0, 0, 60, 20}, "example_section"),
        key("eqOn", "EQ", {8, 4, 43, 11}, "example_eq", "FEkInputEQ/kEQOn"),
        frame("Pan", "", {0, 20, 60, 44}, "example_pans"),
        shownBy("panText", dial("pan", "Pan", {17, 3, 25, 25}, "example_knob", 2, "FEkInputPan/kChannelPan")),
        display("panText", "Pan", {5, 31, 49, 9}, "example_text"),
        frame("Fader", "", {0, 64, 60, 30}, "example_on"),
        key("on", "Fader", {8, 4, 43, 11}, "example_ch_on", "FEkInputOn/kChannelOn"),
        label("number", "Fader", {8, 17, 43, 11}, ""),
    };
}

std::vector<Paint> pictures() {
    const auto section = [](const char* panel) { return panelGround(rows(), panel, {print::ground()}); };
    return {{"example_section", section("EQ")},
            {"example_pans", section("Pan")},
            {"example_on", section("Fader")},
            {"example_eq", art::key("EQ", theme::processing), 3},
            {"example_ch_on", art::key("ON", theme::on), 3},
            {"example_knob", art::knob(theme::neutral, art::RingFrom::centre), 61},
            {"example_text", art::valueBox()}};
}

constexpr Form form{"Strip", "", {60, 94}, rows, pictures};

// A strip whose looks depend on the console: the pan is there only while the channel is on.
class ExampleStrip : public Strip {
public:
    ExampleStrip(QWidget* parent, int number)
        : Strip(form, parent, number) {}

protected:
    // Names refer to objects in the rows. The number counts from 1 and the channel from 0, so the
    // strip that reads "10" looks at channel 9.
    View look(FollowedValues& values) override {
        View view;
        view.texts["number"] = QString::number(number());
        view.shown["pan"] = values.value("kInputOn/kChannelOn", channel());
        return view;
    }
};

// The second name is the frame to fold. Fader has none, so it stays when the others are hidden.
constexpr StripLayer layers[] = {{"EQ", "EQ"}, {"Pan", "Pan"}, {"Fader"}};
// Four strips, the first of them numbered 9.
constexpr Strips strips{"CH 9-12", layers, makeStrip<ExampleStrip>, 4, 9, 8};

} // namespace

AddOn* makeStrips() {
    static constexpr AddOnEntry entries[] = {{.caption = "Strips", .open = opened<StripWindow, &strips>}};
    return new AddOn(CLSID_Strips, entries);
}

} // namespace examples
