/*
 * Describes one window of 48 keys, a pairing key and twelve pan dials as plain data, and hands it
 * out as a plug-in. The rows say where each control stands, which picture it wears and which
 * console value it is bound to. The form joins them with the functions that paint those pictures,
 * and the plug-in's single entry opens an editor window on that form.
 */
#include "tests/windows/examples.h"

#include "addons/common/editorwindow.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

using namespace forms;

namespace examples {
namespace {

// The mute safe of all inputs, and the pan of the first twelve.
std::vector<Row> rows() {
    // Dial and display stand relative to their pan frame, and frames repeat 30 apart: the twelfth
    // starts at 60 + 11 * 30 = 390 and ends at 418, within the form's 440.
    return joined({
        sheet({.object = "safe_%1",
               .parent = "",
               .first = {60, 40, 24, 13},
               .count = 48,
               .columns = 12,
               .across = {28, 4, 6},
               .down = {18},
               .picture = "example_key",
               .address = "%XkMuteSafeInput/kMuteSafeOn"}),
        {key("all", "", {20, 120, 32, 11}, "example_all", "00kSetupPairMode/kPairMode")},
        repeated({frame("pan_%1", "", {60, 130, 28, 40}),
                  shownBy("panDisplay_%1", dial("panDial_%1", "pan_%1", {2, 2, 25, 25}, "example_pan", 2,
                                                "%XkInputPan/kChannelPan")),
                  display("panDisplay_%1", "pan_%1", {0, 30, 28, 9}, "example_box")},
                 {12, {30, 0}}),
    });
}

// Rows find their pictures by these names, so a name changed here must change there too.
std::vector<Paint> pictures() {
    using namespace print;
    return {{"example_key", art::key("SAFE", theme::safe), 3},
            {"example_all", art::key("PAIR", theme::on), 3},
            {"example_pan", art::knob(theme::neutral, art::RingFrom::centre), 61},
            {"example_box", art::valueBox()},
            {"example_ground", panelGround(rows(), "", {ground(), heading("MUTE SAFE", {8, 8, 420, 11})})}};
}

constexpr Form form{"Example sheet", "Mute Safe", {440, 190}, rows, pictures, "example_ground"};

} // namespace

AddOn* makeSheet() {
    static constexpr AddOnEntry entries[] = {{.caption = "Sheet", .open = opened<EditorWindow, &form>}};
    return new AddOn(CLSID_Sheet, entries);
}

} // namespace examples
