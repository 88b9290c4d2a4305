/*
 * Offers the page that patches inputs, with two keys added to the common patch page. Both keys
 * take the same path: a question, then a source worked out for each channel, then one joint change
 * of the memory. They differ only in the question and in the function that names the source.
 */
#include "addons/common/patchpage.h"
#include "addons/common/windowids.h"
#include "memapi/channels.h"
#include "memapi/undostep.h"
#include "utilities/userdialogs.h"
#include "widgets/forms/form.h"
#include "widgets/forms/rows.h"

#include <QAbstractButton>
#include <QPointer>

using namespace patches;

namespace {

constexpr PatchRun entrances[] = {inputs};
constexpr PatchGridSpec grids[] = {{.direction = PatchGridSpec::FromPorts,
                                    .destinations = entrances,
                                    .firstPort = LocalIns,
                                    .firstSource = BusOuts,
                                    .picture = "talvo_input_patch_upperframe"}};
constexpr PatchPageSpec page{"I_Patch", "Input Patch", channels::Inputs, grids};

// The second key starts 6 after the end of the first, at 98, and ends at 160, the width of the
// form.
std::vector<forms::Row> toolRows() {
    return {forms::pushKey("presetButton", "", {0, 0, 92, 16}, "talvo_pach_btn_preset_inputpatch"),
            forms::pushKey("clearAllButton", "", {98, 0, 62, 16}, "talvo_pach_btn_clear_all_inputpatch")};
}
std::vector<forms::Paint> toolPictures() {
    return {{"talvo_pach_btn_preset_inputpatch", art::key("FACTORY PRESET", theme::neutral), 2},
            {"talvo_pach_btn_clear_all_inputpatch", art::key("CLEAR ALL", theme::alert), 2}};
}
constexpr forms::Form tools{"setupGroup", "", {160, 16}, toolRows, toolPictures};

// Inputs come from the sockets of the same number, and the stereo inputs from the effects.
int factorySource(int channel) { return channel < 48 ? LocalIns + channel : RackOuts + 8 + channel - 48; }

class InputPatch : public PatchPage {
public:
    explicit InputPatch(AddOn& addOn)
        : PatchPage(addOn, page) {}

protected:
    QWidget* makeTools() override {
        auto* group = new forms::Panel(nullptr, tools.name);
        group->setFixedSize(tools.size);
        const forms::Ui ui = forms::stencilOf(tools).build(*group);
        // The inner lambda copies question and source, since it runs long after this function has
        // returned.
        const auto offer = [&](const char* key, const QString& question, int (*source)(int channel)) {
            connect(ui.get<QAbstractButton>(key), &QAbstractButton::clicked, this,
                    [this, question, source] { patchAll(question, source); });
        };
        // Clearing gives every channel the source 0.
        offer("clearAllButton", tr("Clear All Input Patches?"), [](int) { return 0; });
        // Channel 47 gets LocalIns + 47, and channel 48, the first stereo input, gets RackOuts +
        // 8.
        offer("presetButton", tr("Load Factory Presets to All Input Patches?"), factorySource);
        return group;
    }

private:
    // Also the channels that a smaller console lacks.
    void patchAll(const QString& question, int (*source)(int channel)) {
        // The window can be destroyed while the question is open. The pointer is then null, and no
        // member may be touched any more.
        const QPointer<QWidget> alive(this);
        if (!UserDialogs::current().confirm(this, tr("Confirmation"), question) || !alive) return;
        std::vector<ParameterChange> changes;
        // The bound is the size of the very run that entrances holds, so each index has a
        // destination to dereference.
        for (int channel = 0; channel < inputs.size(); ++channel)
            changes.push_back({*destination(entrances, channel), source(channel)});
        // The changes are gathered first and handed over in one call, not written channel by
        // channel.
        changeTogether(*memory(), changes);
    }
};

constexpr AddOnEntry entries[] = {{.caption = "InputPatch Editor", .flags = 0, .open = opened<InputPatch>}};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_InputPatch, entries); }
