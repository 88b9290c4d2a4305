#include "addons/effect/view.h"

#include "addons/common/followedvalues.h"
#include "memapi/imemapixtnd.h"

namespace effects {
namespace {

// How the memory numbers what belongs to the unit and not to the type's own parameters.
enum Special { Tempo = 66, Freeze = 69, Solo = 81, Reduction = 84 };

struct Answer {
    bool offered = false;
    QString name;
    std::optional<int> parameter; // from 1, of those that types use as they like
};

Answer ask(IMemAPIxtnd& memory, int unit, int number) {
    constexpr int before = 10; // parameters of every effect
    Answer answer;
    int part = 0;
    short element = -1, parameter = -1;
    const Result found = memory.MAPI_effectParameterInfo(&part, &number, &answer.name, &element, &parameter,
                                                         unit, &answer.offered);
    if (found == S_OK && parameter > before) answer.parameter = parameter - before;
    return answer;
}

} // namespace

EffectState readState(IMemAPI& memory, FollowedValues& values, int unit) {
    IMemAPIxtnd& effects = *memory.MAPI_xtnd(nullptr);
    EffectState state{.unit = unit, .type = values.value("kEffect/kEffectType", unit)};
    unsigned program = unsigned(state.type);
    state.program = effects.MAPI_effectTypeIndex(nullptr, &program, nullptr);
    values.value("kSceneSurroundMode/kSurroundMode", 0); // how many speakers some effects have
    state.samplingRate = values.value("kBackupCurrentFs/kCurrentFs", 0);
    effects.MAPI_effectIOText(&state.inputsAndOutputs, state.type);
    for (int i = 0; i < dialCount; ++i) {
        const Answer answer = ask(effects, unit, i);
        state.parameters[i] = {answer.offered, answer.name, {}};
        if (answer.parameter)
            state.parameters[i].address = QString("FEkEffect/kEffectParam%1").arg(*answer.parameter);
    }
    const auto offers = [&](int number) { return ask(effects, unit, number).offered; };
    state.tempo = offers(Tempo);
    state.freeze = offers(Freeze);
    state.solo = offers(Solo);
    state.reduction = offers(Reduction);
    return state;
}

forms::View derive(const EffectState& state, const Page& page) {
    forms::View view;
    // Behind the list's visible part stand types that are only kept for it. The second and the fourth unit
    // have no power for two of the others.
    const bool full = state.unit % 2 == 0;
    forms::Choices& types = view.choices["effect_type"];
    types.removed = {{48, 53}};
    if (!full) types.removed.insert(types.removed.end(), {{41, 41}, {18, 18}});
    types.groups = full ? "5;5;5;5;5;5;5;5;5;3" : "5;5;5;5;5;5;5;5;5;1";
    view.selections["effect_type"] = state.program;
    view.words["effectImageDisplay"] = state.type;
    view.texts["effect_ioType"] = state.inputsAndOutputs;

    // A value means something else in another effect, and at another sampling rate.
    const int meaning = state.type * 4 + state.samplingRate;
    view.ranges["tempo_dial"] = meaning;
    for (int i = 0; i < dialCount; ++i) {
        const EffectState::Parameter& parameter = state.parameters[i];
        const QString number = QString::number(i + 1);
        const QString dial = "dial_group_" + number, name = "parm_name_" + number;
        view.addresses[dial] = parameter.address;
        view.ranges[dial] = meaning;
        view.texts[name] = parameter.name;
        for (const QString& part : {dial, name, "parm_disp_" + number}) view.shown[part] = parameter.shown;
    }
    view.shown["dial_group_tempo"] = state.tempo;
    view.shown["dial_group_plyRec"] = state.freeze;
    view.shown["dial_group_solo"] = state.solo;
    view.shown["dial_group_GR"] = state.reduction;

    const bool second = page.exists && page.shown;
    view.enabled["page_button"] = page.exists;
    view.on["page_button"] = second;
    view.shown["WSPage1"] = !second;
    view.shown["WSPage2"] = second;
    return view;
}

} // namespace effects
