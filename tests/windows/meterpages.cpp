#include "tests/windows/desk.h"

#include "addons/common/followedvalues.h"
#include "addons/common/windowids.h"
#include "widgets/graphs/meter.h"

namespace {

TEST(MeterPages, ShowTheLevelsAtTheConsolesPoint) {
    Desk desk;
    IGenericEditorPluginInterface& inputs = desk.add(TALVO_PLUGINS "/libtalvo2_inputMeter_addon.so");
    IGenericEditorPluginInterface& outputs = desk.add(TALVO_PLUGINS "/libtalvo2_outputMeter_addon.so");
    const auto inputPage = desk.open(inputs, 1), outputPage = desk.open(outputs, 1);
    const auto set = [&](ParameterNamed parameter, int value) {
        desk.set(parameter, 0, value);
        settle();
    };
    set("kSetupMeterSetup/kMeterSetupInpPoint", 1);
    set("kSetupMeterSetup/kMeterSetupOutPoint", 2);
    const struct {
        QWidget& page;
        const char* meter;
        ParameterNamed parameter;
        int channel;
    } cases[] = {
        {*inputPage, "level_0_1", "kMeterInput/kMeterInPreFader", 0},
        {*inputPage, "sum_2_8", "kMeterInputSigma/kMeterInPreFader", 55},
        {*outputPage, "level_0_6", "kMeterMix/kMeterOutPostOn", 5},
        {*outputPage, "sum_1_1", "kMeterMatrixSigma/kMeterOutPostOn", 0},
        {*outputPage, "level_2_3", "kMeterStereo/kMeterOutPostOn", 2},
        {*outputPage, "level_4_2", "kMeterCue/kMeter", 1},
    };
    for (const auto& c : cases) {
        const auto* meter = c.page.findChild<CMeter*>(c.meter);
        ASSERT_TRUE(meter) << c.meter;
        const auto at = c.parameter.on(-1);
        EXPECT_EQ(meter->element, at.element) << c.meter;
        EXPECT_EQ(meter->parameter, at.parameter) << c.meter;
        EXPECT_EQ(meter->channel, c.channel) << c.meter;
    }
    desk.setModel48(false);
    settle();
    EXPECT_TRUE(partOf(*inputPage, "block_1").isHidden());
    EXPECT_FALSE(partOf(*inputPage, "block_2").isHidden());
}

} // namespace
