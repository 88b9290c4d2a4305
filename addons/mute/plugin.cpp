#include "addons/common/assignmentgrid.h"
#include "addons/common/assignmentwindow.h"
#include "addons/common/windowids.h"
#include "memapi/channels.h"

using namespace forms;

namespace {

constexpr Assignment muteAreas[] = {
    {"mutg_in",
     "MUTE GROUPS: INPUTS",
     channels::Inputs,
     "FEkInputMute/kMuteAssign1",
     "MUTE %1",
     "Clear MUTE MASTER %1 Assigns?",
     theme::alert,
     {11, 11}},
    {"mutg_out",
     "MUTE GROUPS: OUTPUTS",
     channels::Outputs,
     "FEkMixGroup/kMuteAssign1;08FEkMatrixGroup/kMuteAssign1;04FEkStereoGroup/kMuteAssign1",
     "MUTE %1",
     "Clear MUTE MASTER %1 Assigns?",
     theme::alert,
     {11, 240}},
};

std::vector<Row> rows() {
    using assignments::columnLeft, assignments::rowTop;
    std::vector<Row> rows = joined({muteAreas[0].rows(), muteAreas[1].rows()});
    // Both areas show the same masters.
    for (const auto& [area, name] : {std::pair(&muteAreas[0], "_mute%1_2"), {&muteAreas[1], "_mute%1"}})
        for (int group = 0; group < 8; ++group)
            rows.push_back(key(area->part(name).arg(group + 1), area->part("_group"),
                               {Assignment::headLeft + 2, Assignment::top + 1 + rowTop(group), 59, 11},
                               "talvo_mute_btn_mute",
                               channels::code(group) + "kSceneMuteMaster/kMuteMaster"));

    const auto addSafe = [&](const Assignment& area, int column, const QString& name, const char* module,
                             int channel) {
        rows.push_back(key(area.part("_safe_") + name, area.part("_grid"),
                           {columnLeft(column), Assignment::foot, 13, 13}, "talvo_mute_btn_on",
                           channels::code(channel) + module + "/kMuteSafeOn", {{"hasDisableImage", true}}));
    };
    for (int i = 0; i < channels::inputCount; ++i)
        addSafe(muteAreas[0], i,
                i < 48 ? QString::number(i + 1) : QString::number(i / 2 - 23) + (i % 2 ? "R" : "L"),
                "kMuteSafeInput", i);
    for (int i = 0; i < 16; ++i) addSafe(muteAreas[1], i, QString::number(i + 1), "kMuteSafeMix", i);
    for (int i = 0; i < 8; ++i)
        addSafe(muteAreas[1], 16 + i, QString("M%1").arg(i + 1), "kMuteSafeMatrix", i);
    for (int i = 0; i < 3; ++i)
        addSafe(muteAreas[1], 24 + i, QStringList{"STL", "STR", "STC"}[i], "kMuteSafeStereo", i);
    return rows;
}

std::vector<Paint> pictures() {
    std::vector<Paint> all = muteAreas[0].pictures(rows, "MASTER", "MUTE SAFE");
    for (const Paint& paint : muteAreas[1].pictures(rows, "MASTER", "MUTE SAFE")) all.push_back(paint);
    all.push_back({"talvo_mute_btn_mute", art::key("MUTE", theme::alert), 3});
    all.push_back({"talvo_mute_btn_on", art::key("S", theme::safe), 4});
    return all;
}

constexpr Form form{"MUTE_Group_Assign", "Mute Group", {1024, 470}, rows, pictures};

class MuteGroups : public AssignmentWindow {
public:
    explicit MuteGroups(AddOn& addOn)
        : AssignmentWindow(addOn, form, muteAreas) {}

protected:
    View look(FollowedValues& values) override {
        View view = AssignmentWindow::look(values);
        const bool model48 = values.isModel48();
        for (int number = 33; number <= 48; ++number)
            view.enabled[QString("mutg_in_safe_%1").arg(number)] = model48;
        return view;
    }
};

constexpr AddOnEntry entries[] = {{.caption = "Mute Group", .open = opened<MuteGroups>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_MuteGroupAssign, entries); }
