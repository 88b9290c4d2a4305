#include "addons/patchlist/form.h"

#include "memapi/channels.h"
#include "memapi/valuetables.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

using namespace forms;

namespace {

// A channel's name stands between what it is called and what it is patched to.
struct List {
    const char* panel;
    const char *label, *name, *popup;
    QColor colour;
    int labelWidth, popupWidth;
    int table;
    const char* address;
};
const List inputs{"inputFrame",
                  "chDisplay%1",
                  "nameEditor%1",
                  "busPopup%1",
                  theme::select,
                  36,
                  40,
                  valuetable::ShortInputPorts,
                  "%XkPatchInInput/kPatchIn"};
const List outputs{"outputFrame",
                   "chDisplayOut%1",
                   "chNameOut%1",
                   "busPopupOut%1",
                   theme::cue,
                   54,
                   44,
                   valuetable::ShortOutputPorts,
                   ""};

void add(std::vector<Row>& rows, const List& list, int number, QPoint at) {
    constexpr int height = 13, nameWidth = 54;
    const auto text = [&](const char* family) { return QString(family).arg(number); };
    const int name = at.x() + list.labelWidth + 1, popup = name + nameWidth + 1;
    const QString address = QString(list.address).replace("%X", channels::code(number - 1));
    rows.push_back(control(
        text(list.label), "CLabelDisplay", list.panel, {at, QSize(list.labelWidth, height)}, {},
        {{"textColor", list.colour}, {"backgroundColor", theme::panel}, {"focusPolicy", Qt::NoFocus}}));
    rows.push_back(nameField(text(list.name), list.panel, {name, at.y(), nameWidth, height}, theme::well));
    rows.push_back(forms::popup(text(list.popup), list.panel, {popup, at.y(), list.popupWidth, height}, 8,
                                {55, 16}, {{"tableId", list.table}}, address));
}

// Four by four.
constexpr Steps down{15, 4, 2};

std::vector<Row> rows() {
    std::vector<Row> rows{
        frame("inputFrame", "", {13, 61, 441, 390}, "talvo_ptch_bak_input"),
        frame("outputFrame", "", {467, 61, 334, 390}, "talvo_ptch_bak_output"),
        pushKey("importButton", "", {605, 16, 95, 16}, "talvo_ptch_btn_import"),
        pushKey("exportButton", "", {706, 16, 95, 16}, "talvo_ptch_btn_export"),
    };
    for (int i = 0; i < channels::inputCount; ++i)
        add(rows, inputs, i + 1, {8 + i / 24 * 143, 11 + down(i % 24)});
    for (int i = 0; i < patchListOutputs; ++i) {
        const int row = i % 16, lastBus = 10;
        const int top = i > 26 ? down(lastBus) + 17 + (row - lastBus) * down.pitch : down(row);
        add(rows, outputs, i + 1, {8 + i / 16 * 161, 11 + top});
    }
    return rows;
}

std::vector<Paint> pictures() {
    const auto panel = [](const char* name) { return panelGround(rows(), name, {print::plate({})}); };
    return {{"talvo_ptch_bak_input", panel("inputFrame")},
            {"talvo_ptch_bak_output", panel("outputFrame")},
            {"talvo_ptch_btn_import", art::key("IMPORT CSV...", theme::neutral), 2},
            {"talvo_ptch_btn_export", art::key("EXPORT CSV...", theme::neutral), 2},
            {"talvo_ptch_bak_list",
             panelGround(rows(), "",
                         {print::ground(), print::heading("INPUT PATCH", {13, 44, 441, 12}),
                          print::heading("OUTPUT PATCH", {467, 44, 334, 12})})}};
}

} // namespace

const Form patchListForm{"PatchList", "PatchList", {818, 508}, rows, pictures, "talvo_ptch_bak_list"};
