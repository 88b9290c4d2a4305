/*
 * Offers the window that assigns input channels to the eight DCA groups. One Assignment describes
 * the grid, and rows() adds a name field for each group to the controls it yields. When a grid row
 * lights up, paint() recolours the name field beside it, and once the memory is attached,
 * observers tie the fields to the stored names.
 */
#include "addons/common/assignmentgrid.h"
#include "addons/common/assignmentwindow.h"
#include "addons/common/windowids.h"
#include "memapi/channels.h"
#include "memapi/nameobserver.h"
#include "widgets/controls/grid/grid.h"

using namespace forms;

namespace {

constexpr Assignment dcaAreas[] = {{"dcag_in",
                                    "DCA GROUPS",
                                    channels::Inputs,
                                    "FEkInputDCA/kDCAAssign1",
                                    "DCA %1",
                                    "Clear DCA %1 Assigns?",
                                    theme::cue,
                                    {11, 11}}};

std::vector<Row> rows() {
    std::vector<Row> rows = dcaAreas[0].rows();
    // Groups count from 0 and objects from 1, so group 0 has the field dcag_in_name1. The
    // constructor, memoryAttached() and paint() find the fields by the same rule.
    for (int group = 0; group < 8; ++group)
        rows.push_back(nameField(QString("dcag_in_name%1").arg(group + 1), "dcag_in_group",
                                 {Assignment::headLeft, Assignment::top + assignments::rowTop(group), 64, 13},
                                 theme::well, {{"acceptDrops", false}}));
    return rows;
}

std::vector<Paint> pictures() { return dcaAreas[0].pictures(rows, "NAME", ""); }

constexpr Form form{"DCA_Group_Assign", "DCA Group", {1024, 240}, rows, pictures};

class DcaGroups : public AssignmentWindow {
public:
    explicit DcaGroups(AddOn& addOn)
        : AssignmentWindow(addOn, form, dcaAreas) {
        auto* grid = ui.get<CGrid>("dcag_in_cGrid");
        assignments::lightRows(*this, {grid}, [this](int group, bool lit) { paint(group, lit); });
        // Gives the fields their unlit colours at the start, before lightRows() reports a change.
        for (int group = 0; group < 8; ++group) paint(group, false);
    }

protected:
    void memoryAttached(IMemAPI& api) override {
        for (int group = 0; group < 8; ++group)
            TNameObserver::CreateAndConnect(ui.get("dcag_in_name%1", group + 1),
                                            channels::code(group) + "kDCAName/kNameShort1", true, 2, false);
        AssignmentWindow::memoryAttached(api);
    }

private:
    void paint(int group, bool on) {
        QWidget* name = ui.get("dcag_in_name%1", group + 1);
        QPalette colours = name->palette();
        // Ground and text change together, so that the name stays readable on the lit colour.
        colours.setColor(QPalette::Base, on ? theme::cue : theme::well);
        colours.setColor(QPalette::Text, on ? theme::darkLegend : theme::value);
        name->setPalette(colours);
    }
};

constexpr AddOnEntry entries[] = {{.caption = "DCA Group", .open = opened<DcaGroups>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_DCAGroupAssign, entries); }
