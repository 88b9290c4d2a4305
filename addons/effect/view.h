#pragma once

#include "widgets/forms/form.h"
#include "widgets/forms/view.h"

#include <array>

class FollowedValues;
class IMemAPI;

namespace effects {

extern const forms::Form form;

inline constexpr int unitCount = 4;
inline constexpr int dialCount = 32;

// What an effect unit is loaded with, as far as it decides what the editor offers.
struct EffectState {
    struct Parameter {
        bool shown = false;
        QString name;
        QString address; // empty when there is nothing to turn
    };

    int unit = 0;
    int type = 0;    // as the memory numbers them
    int program = 0; // place in the list that users choose from; behind its end for others
    int samplingRate = 0;
    QString inputsAndOutputs;
    std::array<Parameter, dialCount> parameters;
    bool tempo = false, freeze = false, solo = false, reduction = false;
};
EffectState readState(IMemAPI& memory, FollowedValues& values, int unit);

// A type may have an editor of its own, as a second page.
struct Page {
    bool exists = false, shown = false;
};
forms::View derive(const EffectState& state, const Page& page);

} // namespace effects
