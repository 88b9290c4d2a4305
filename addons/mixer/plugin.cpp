#include "addons/common/channelstrip.h"
#include "addons/common/patchconfirm.h"
#include "addons/common/searchablepopup.h"
#include "addons/common/windowids.h"
#include "memapi/valuetables.h"
#include "widgets/controls/popup.h"
#include "widgets/forms/rows.h"

#include <QPalette>

using namespace forms;

namespace {

constexpr char pictureSet[] = "talvo_mix";
constexpr QColor surroundText{255, 128, 0};

constexpr strips::SendBlock sendBlock{.at = {0, 123, 54, 95}, .layers = "40;41"};
constexpr strips::SendSource matrices[] = {
    {"talvo_mix_bak_ch1_send_mtrx", 8, 1, "FEkMixToMatrix/kMatrix%1Level", nullptr, "TO MATRIX"}};

constexpr StripLayer layers[] = {
    {"Port", "Patch", 14, "patch"},           {"EQ", "EQ", 50, "eq"},
    {"Dynamics1", "Dynamics 1", 28, "dyn_1"}, {"Insert", "Insert", 31, "insert"},
    {"CompositeAux", "Send 1-4", 54},         {"CompositeAux", "Send 5-8", 41},
    {"MixPan", "Pan/Balance", 38, "pan"},     {"VariFix", nullptr, 12},
    {"MixFader", nullptr, 220, "fdr"},
};

std::vector<Row> rows() {
    const strips::Column channel{pictureSet, "Mix", "FE", 0, kFirstMix};
    return joined({
        strips::sections(layers, "talvo_mix_bak_ch1_"),
        {popup("port_popup", "Port", {1, 1, 51, 12}, 8, {52, 12},
               {{"tableId", valuetable::OutputPorts}, {"groupOverride", "1;16;48;16;2"}})},
        channel.equalizer("EQ", "eqButton", "eqCurve"),
        channel.dynamics("Dynamics1", "onofDyn1", "cMeter"),
        {channel.key("insertButton", "Insert", {6, 3}, "btn_ins", "k*Insert/kInsertOn"),
         strips::sends("CompositeAux", "", sendBlock, matrices[0])},
        channel.pan("MixPan", "Pan", "mix_status"),
        {display("VariFix", "", {0, 256, strips::width, 12}, {}, {{"alignment", int(Qt::AlignCenter)}}),
         channel.selectKey("selectButton", "MixFader"), channel.name("nameEdName", "MixFader")},
        channel.fader("MixFader", {.fader = "fader",
                                   .value = "fader_display",
                                   .number = "hotChannel",
                                   .cue = "cueButton",
                                   .on = "onButton",
                                   .muteGroups = "muteGroup"}),
    });
}

std::vector<Paint> pictures() {
    strips::addSendGrounds(sendBlock, matrices);
    strips::addPicture(pictureSet, "knob_balance_61", {21, 21});
    return strips::picturesOf(rows(), pictureSet);
}

constexpr Form form{"MixerChannelStrip", "", {strips::width, 488}, rows, pictures};

// What the mix carries: a surround channel, or sends of variable or fixed level.
struct BusType {
    QString text;
    QColor colour = theme::value;
};

BusType busType(FollowedValues& values, int bus) {
    static constexpr struct {
        ParameterNamed assignment;
        std::array<const char*, 7> roles;
    } modes[] = {
        {"kSetupSurrBusAssign/kSurr31BusAssign", {"L", "R", "C", "S", "C", "Bs", "LFE"}},
        {"kSetupSurrBusAssign/kSurr51BusAssign", {"L", "R", "Ls", "Rs", "C", "LFE", "LFE"}},
        {"kSetupSurrBusAssign/kSurr61BusAssign", {"L", "R", "Ls", "Rs", "C", "Bs", "LFE"}},
    };
    const auto surround = strips::surroundBuses(values);
    if (surround.contain(bus)) {
        const auto& [assignment, roles] = modes[surround.mode - 1];
        const int role = values.value(assignment, bus % 8);
        return {role >= 0 && role < int(roles.size()) ? roles[role] : "", surroundText};
    }
    constexpr int fixed = 2;
    return {values.value("kMixBusType/kBusType", bus) == fixed ? "FIXED" : "VARI"};
}

// The strip of one mix.
class MixerChannelStrip : public ChannelStrip {
public:
    MixerChannelStrip(QWidget* parent, int number)
        : ChannelStrip(form, parent, number) {
        numberIn("hotChannel");
        nameIn("nameEdName", "FEkNameMixModule/kNameShort1");
        sendsShownIn("mix_status");
        openChannelFrom("hotChannel", "fader", kFirstMix);
    }

    void memoryAttached(IMemAPI& api) override {
        using namespace NSPatchCommon;
        chooseDestination(api, *this, outputPatch, *ui.get<CPopup>("port_popup"))
            ->showValue(kFirstMix + channel());
    }

protected:
    View look(FollowedValues& values) override {
        View view;
        const int bus = channel();
        strips::showRouting(view, values.value("kMixStMonoLCR/kStMonoLCR", bus));
        const bool paired = values.value("kMixPair/kPair", bus) == 1;
        view.pictures["Pan"] = paired ? "talvo_mix_knob_balance_61" : "talvo_mix_knob_st_61";
        // The balance of a pair lies with its second mix.
        view.addresses["Pan"] = paired ? QString::asprintf("%02XkMixBalance/kBalance", unsigned(bus | 1))
                                       : QString("FEkMixToStereo/kMixToStereoPan");
        const BusType type = busType(values, bus);
        view.texts["VariFix"] = type.text;
        QPalette colours;
        colours.setColor(QPalette::WindowText, type.colour);
        colours.setColor(QPalette::Window, theme::well);
        view.properties["VariFix.palette"] = colours;
        return view;
    }
};

constexpr Strips overview{"MIX", layers, makeStrip<MixerChannelStrip>, 16};

constexpr AddOnEntry entries[] = {overviewEntry<overview>("Ctrl+Alt+5", 206, 4)};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_MixOverview, entries); }
