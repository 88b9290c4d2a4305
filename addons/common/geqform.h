#pragma once

#include "memapi/parameternamed.h"
#include "widgets/forms/form.h"

#include <span>

// The panels of the graphic equalizers: one or two sides of 31 bands with their patches and meters.
namespace geq {

inline constexpr int bandCount = 31;

struct SideParameters {
    ParameterNamed on, flat, bandsLeft, firstGain;
};
inline constexpr SideParameters left{"kGEQ/kGEQOnL", "kGEQ/kGEQFlatL", "kGEQ/kAvailableBandsL",
                                     "kGEQ/kGEQGainL1"};
inline constexpr SideParameters right{"kGEQ/kGEQOnR", "kGEQ/kGEQFlatR", "kGEQ/kAvailableBandsR",
                                      "kGEQ/kGEQGainR1"};

struct Side {
    const char* mark;  // of its widgets: "gain_A_1"
    const char* patch; // the same in the names of patches and meters: "inputA_Menu"
    const char* onKey;
    const char* letter; // of its meters: "kMeterRackSendL"
    SideParameters parameters;
    QPoint corner;
    int onTop; // of the key, in its frame
    int place; // of its patches, from the top
};

// A single side has a curve and may be linked with the neighbouring rack. Two sides can be linked with each
// other, and each has a limited number of bands to use at once.
struct Panel {
    const char* pictures; // how their names begin
    const char* heading;
    std::span<const Side> sides;
    bool single() const { return sides.size() == 1; }
};

inline constexpr Side singleSide[] = {{"", "", "geq_on_off_switch", "L", left, {146, 251}, 57, 1}};
inline constexpr Side bothSides[] = {{"_A", "A_", "geqA_onoff_btn", "L", left, {146, 128}, 75, 0},
                                     {"_B", "B_", "geqB_onoff_btn", "R", right, {146, 280}, 75, 1}};
inline constexpr Panel singlePanel{"talvo_31b", "31-BAND GRAPHIC EQUALIZER", singleSide};
inline constexpr Panel doublePanel{"talvo_v15", "VARO15 GRAPHIC EQUALIZER", bothSides};

std::vector<forms::Row> rowsOf(const Panel& panel);
std::vector<forms::Paint> picturesOf(const Panel& panel);

template <const Panel& panel> std::vector<forms::Row> rows() { return rowsOf(panel); }
template <const Panel& panel> std::vector<forms::Paint> pictures() { return picturesOf(panel); }

inline constexpr QSize windowSize{836, 468};
inline constexpr forms::Form singleForm{
    "GEQ", "GEQ Editor", windowSize, rows<singlePanel>, pictures<singlePanel>, "talvo_31b_bak"};
inline constexpr forms::Form doubleForm{
    "GEQ", "Varo15GEQ Editor", windowSize, rows<doublePanel>, pictures<doublePanel>, "talvo_v15_bak"};

} // namespace geq
