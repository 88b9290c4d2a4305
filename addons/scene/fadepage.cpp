#include "addons/scene/fadepage.h"

#include "addons/common/bulkchange.h"
#include "memapi/channels.h"
#include "widgets/forms/panelart.h"
#include "widgets/forms/rows.h"

#include <QAbstractButton>
#include <QEvent>

using namespace forms;

namespace {

constexpr NamedRun inputSide[] = {{"kInputFadeTime/kFadeLevelOn", channels::inputCount},
                                  {"kDCAFadeTime/kFadeLevelOn", 8}};
constexpr NamedRun outputSide[] = {{"kMixFadeTime/kFadeLevelOn", 16},
                                   {"kMatrixFadeTime/kFadeLevelOn", 8},
                                   {"kStereoFadeTime/kFadeLevelOn", 3}};
constexpr struct {
    const char* key;
    std::span<const NamedRun> parameters;
    int value;
} bulkKeys[] = {
    {"setAll_Input", inputSide, 1},
    {"clearAll_Input", inputSide, 0},
    {"setAll_Output", outputSide, 1},
    {"clearAll_Output", outputSide, 0},
};

constexpr Steps across{41, 4, 2};
const QSize keySize(39, 13);
constexpr int second = 100; // as the fade time counts

std::vector<Row> numbered(const char* object, const char* parent, const char* module, int count) {
    return sheet({.object = object,
                  .parent = parent,
                  .first = {{0, 0}, keySize},
                  .count = count,
                  .columns = 16,
                  .across = across,
                  .down = {28},
                  .picture = "talvo_fade_btn_%1",
                  .address = QString("%X") + module + "/kFadeLevelOn"});
}

Row single(const QString& object, const char* parent, int column, const QString& picture, int channel,
           const char* module) {
    return key(object, parent, {{across(column), 0}, keySize}, picture,
               channels::code(channel) + module + "/kFadeLevelOn");
}

std::vector<Row> rows() {
    std::vector<Row> stereo;
    for (int i = 0; i < 8; ++i) {
        const QString number = QString::number(i / 2 + 1);
        stereo.push_back(single("stin_Fade" + number + (i % 2 ? "_R" : "_L"), "stin_BGroup", i,
                                "talvo_fade_btn_" + number + (i % 2 ? "r" : "l"), 48 + i, "kInputFadeTime"));
    }
    const auto bulk = [](const char* object, int left, int top, const char* picture) {
        return pushKey(object, "", {left, top, 63, 13}, picture);
    };
    return joined({
        // A plate for all that one pair of keys sets and clears.
        {frame("inputSide", "", {8, 8, 692, 208}, "talvo_fade_bak_input"),
         frame("outputSide", "", {8, 228, 692, 110}, "talvo_fade_bak_output"),
         frame("sceneSide", "", {8, 350, 692, 76}, "talvo_fade_bak_scene"),
         frame("input_BGroup", "", {24, 39, 661, 69}), frame("stin_BGroup", "", {24, 143, 328, 13}),
         frame("dca_BGroup", "", {24, 191, 328, 13}), frame("mix_BGroup", "", {24, 264, 660, 13}),
         frame("matrix_BGroup", "", {24, 311, 328, 13}), frame("stereo_BGroup", "", {356, 311, 162, 13})},
        numbered("input_Fade%1", "input_BGroup", "kInputFadeTime", 48),
        stereo,
        numbered("dca_Fade%1", "dca_BGroup", "kDCAFadeTime", 8),
        numbered("mix_Fade%1", "mix_BGroup", "kMixFadeTime", 16),
        numbered("matrix_Fade%1", "matrix_BGroup", "kMatrixFadeTime", 8),
        {single("stereo_Fade_L", "stereo_BGroup", 1, "talvo_fade_btn_st_l", 0, "kStereoFadeTime"),
         single("stereo_Fade_R", "stereo_BGroup", 2, "talvo_fade_btn_st_r", 1, "kStereoFadeTime"),
         single("stereo_Fade_Mono", "stereo_BGroup", 3, "talvo_fade_btn_mono", 2, "kStereoFadeTime"),
         bulk("setAll_Input", 553, 191, "talvo_fade_btn_set_all"),
         bulk("clearAll_Input", 621, 191, "talvo_fade_btn_clear_all"),
         bulk("setAll_Output", 553, 311, "talvo_fade_btn_set_all"),
         bulk("clearAll_Output", 621, 311, "talvo_fade_btn_clear_all"),
         key("fading_Button", "sceneSide", {16, 41, 63, 13}, "talvo_fade_btn_enable",
             "00kSceneFadeTimeEnable/kFadeLevelOn"),
         control("dialFadeTime", "CDial", "sceneSide", {118, 35, 25, 25},
                 {{"combinedImage", "talvo_fade_knb_fadetime"}}, {{"wheelStep", second}},
                 "00kSceneFadeTimeEnable/kFadeTimeMaster"),
         control("tsFadeTime", "CTextSlider", "sceneSide", {148, 42, 65, 11}, {},
                 {{"textColor", theme::value},
                  {"wheelStep", second},
                  {"rangeDiv", second},
                  {"valueLabel", " s"},
                  {"matchLabel", "----"},
                  {"editable", true}},
                 "00kSceneFadeTimeEnable/kFadeTimeMaster")},
    });
}

std::vector<Paint> pictures() {
    using namespace print;
    const auto fade = [](const QString& legend) { return art::key(legend, theme::processing); };
    std::vector<Paint> all{
        {"talvo_fade_bak_2", panelGround(rows(), "", {ground()})},
        {"talvo_fade_bak_input", panelGround(rows(), "inputSide",
                                             {plate({}), heading("INPUTS", {11, 10, 666, 12}),
                                              heading("STEREO INPUTS", {11, 114, 333, 12}),
                                              heading("DCA GROUPS", {11, 162, 333, 12})})},
        {"talvo_fade_bak_output",
         panelGround(rows(), "outputSide",
                     {plate({}), heading("MIXES", {11, 15, 666, 12}), heading("MATRICES", {11, 62, 333, 12}),
                      heading("STEREO AND MONO", {384, 62, 130, 12})})},
        {"talvo_fade_bak_scene", panelGround(rows(), "sceneSide",
                                             {plate({}), heading("FADING OF THE SCENE", {11, 10, 666, 12}),
                                              below("dialFadeTime", "TIME", 0)})},
        {"talvo_fade_btn_set_all", art::key("SET ALL", theme::processing), 2},
        {"talvo_fade_btn_clear_all", art::key("CLEAR ALL", theme::processing), 2},
        {"talvo_fade_btn_enable", art::key("ENABLE", theme::on), 3},
        {"talvo_fade_knb_fadetime", art::knob(theme::processing), 61},
        {"talvo_fade_btn_st_l", fade("ST L"), 3},
        {"talvo_fade_btn_st_r", fade("ST R"), 3},
        {"talvo_fade_btn_mono", fade("MONO"), 3},
    };
    for (int number = 1; number <= 48; ++number)
        all.push_back({QString("talvo_fade_btn_%1").arg(number), fade(QString::number(number)), 3});
    for (int number = 1; number <= 4; ++number)
        for (const char* side : {"l", "r"})
            all.push_back({QString("talvo_fade_btn_%1%2").arg(number).arg(side),
                           fade(QString::number(number) + QString(side).toUpper()), 3});
    return all;
}

constexpr Form form{"frame48", "Fade Time", {841, 563}, rows, pictures, "talvo_fade_bak_2"};

} // namespace

FadePage::FadePage(QWidget& parent)
    : StatePanel(form, &parent) {
    for (const auto& bulk : bulkKeys)
        onClick(bulk.key, [this, &bulk] { setAll(*boundMemory(), bulk.parameters, bulk.value); });
    ui.get("tsFadeTime")->installEventFilter(this);
}

View FadePage::look(FollowedValues& values) {
    View view;
    const bool model48 = values.isModel48();
    for (int number = 33; number <= 48; ++number) view.shown[QString("input_Fade%1").arg(number)] = model48;
    return view;
}

// The time is typed after a double click, but a careless drag doesn't change it.
bool FadePage::eventFilter(QObject*, QEvent* event) { return event->type() == QEvent::MouseButtonPress; }
