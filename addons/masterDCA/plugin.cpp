#include "addons/common/channelstrip.h"
#include "addons/common/windowids.h"
#include "widgets/forms/rows.h"

using namespace forms;

namespace {

constexpr char pictureSet[] = "talvo_dca";
constexpr char whole[] = "frmMain";

std::vector<Row> rows() {
    const strips::Column dca{pictureSet, "DCA"};
    Row on = dca.key("onofOn", whole, {6, 15}, "btn_on", "kDCAMute/kDCAMuteOn");
    on.properties = {{"invertedLogic", true}};
    return joined({
        {
            frame(whole, "", {0, 0, strips::width, 203}, "talvo_dca_bak_1ch"),
            dca.key("onofCue", whole, {6, 2}, "btn_cue", "kSetupCueDCA/kCueOn"),
            on,
            // Lit at 0 dB, level with the fader's cap.
            control("NominalDisplay", "StateDisplayWidget", whole, {39, 68, 5, 5},
                    {{"combinedImage", "talvo_dca_led_dot"}},
                    {{"booleanLogic", true}, {"cmpValue", kNominalLevel}}, "FEkDCAFader/kFader"),
            dca.name("edName", whole, 187),
        },
        dca.fader(whole, {.fader = "fadFader",
                          .value = "lblFader",
                          .number = "hotTitle",
                          .recallSafe = "RecallSafePixmap",
                          .muteSafe = nullptr,
                          .top = 33}),
    });
}

std::vector<Paint> pictures() { return strips::picturesOf(rows(), pictureSet); }

constexpr Form form{"CMasterDCA", "", {strips::width, 203}, rows, pictures};

// The strip of one DCA.
class CMasterDCA : public ChannelStrip {
public:
    CMasterDCA(QWidget* parent, int number)
        : ChannelStrip(form, parent, number) {
        numberIn("hotTitle");
        nameIn("edName", "FEkDCAName/kNameShort1");
    }

protected:
    View look(FollowedValues& values) override {
        View view;
        view.words["RecallSafePixmap"] = values.value("kSetupRecallSafeDCA/kRecallSafeOn", channel()) ||
                                         values.value("kSetupRecallSafeDCAAll/kRecallSafeOn", channel());
        return view;
    }
};

constexpr StripLayer layers[] = {{whole}};
constexpr Strips overview{"DCA", layers, makeStrip<CMasterDCA>, 8};

constexpr AddOnEntry entries[] = {overviewEntry<overview>("Ctrl+Alt+8", 209, 7)};

} // namespace

IGenericEditorPluginInterface* talvo2_factory() { return new AddOn(CLSID_DCAOverview, entries); }
