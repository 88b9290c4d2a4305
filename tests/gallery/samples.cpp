#include "tests/gallery/samples.h"

#include "widgets/artwork/recipes.h"

namespace gallery {

void addSamples() {
    using namespace art;
    const std::vector<QString> groups{"1", "2", "3", "4", "5", "6", "7", "8"};
    const std::vector<Picture> samples = {
        {"sample_key", key("EQ", theme::processing), {43, 11}, 4},
        {"sample_select", key("SEL", theme::select), {43, 11}, 4},
        {"sample_lamp", lamp("R", theme::safe), {7, 9}, 2},
        {"sample_dot", dot(theme::cue), {5, 5}, 2},
        {"sample_groups_on", bits(groups, theme::cue, true), {6, 97}},
        {"sample_groups_off", bits(groups, theme::cue, false), {6, 97}},
        {"sample_gate", gateStates(), {43, 10}, 4},
        {"sample_compressor", reductionSteps(), {43, 10}, 7},
        {"sample_send_on_post", sendBar(theme::bus(5), true, false), {36, 7}},
        {"sample_send_on_pre", sendBar(theme::bus(5), true, true), {36, 7}},
        {"sample_send_off_post", sendBar(theme::bus(5), false, false), {36, 7}},
        {"sample_send_off_pre", sendBar(theme::bus(5), false, true), {36, 7}},
        {"sample_send_cap", sendCap(), {3, 7}},
        {"sample_equalizer", equalizerGraph({36, 31}), {36, 31}},
    };
    add(samples);
}

} // namespace gallery
