// Two buses become a stereo pair, or two of their own again.

#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/channelcopypaste.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/procedures.h"

namespace {
// In the order in which they are copied.
constexpr ByKind kCopiedModules[] = {{kNoModule, kMixPostToStereo},
                                     modules::stMonoLCR,
                                     modules::lcr,
                                     modules::fadeTime,
                                     modules::insert,
                                     modules::on,
                                     modules::balance,
                                     modules::fader,
                                     modules::attenuator,
                                     modules::dynamics,
                                     modules::eqLink,
                                     modules::eq,
                                     modules::toStereo,
                                     modules::toMono,
                                     modules::mute,
                                     modules::dca,
                                     modules::muteSafe,
                                     modules::cue,
                                     modules::focus,
                                     modules::recallSafe,
                                     {kNoModule, kUK_Mix_Processing, kUK_Matrix_Processing},
                                     {kNoModule, kUK_Mix_On_Fad, kUK_Matrix_On_Fad},
                                     {kNoModule, kUK_With_Mix_Send, kUK_With_Matrix_Send}};

struct PairOfBuses {
    ChannelKind kind;
    int changed, partner;
    int even() const { return changed & ~1; }
    int odd() const { return changed | 1; }
    int pan() const { return changed / 2; }
    std::array<int, 2> both() const { return {even(), odd()}; }
};

void copySettings(const Values& v, const PairOfBuses& pair) {
    for (const ByKind& part : kCopiedModules) {
        const Module module = part[pair.kind];
        if (module == kNoModule) continue;
        const bool dynamics = module == modules::dynamics[pair.kind];
        for (int p = 0; p < v.parameters(module); ++p)
            if (!dynamics || (p != kLeftSideChain && p != kDynaKeyIn))
                v.copy({module, pair.changed, p}, {module, pair.partner, p});
    }
}

void linkSendsAlike(const Values& v, const PairOfBuses& pair) {
    const auto bit = pair.kind == kMixes ? LinkMasks::mixBus : LinkMasks::matrixBus;
    const At masks{kGroupSelectorMask, 0, kMixMatrixSelectorMask};
    const std::uint32_t stored = v.get(masks);
    v.set(masks, stored & bit(pair.changed) ? stored | bit(pair.partner) : stored & ~bit(pair.partner));
}

// The second bus gets what the sources send to the first.
void shareSends(const Values& v, const PairOfBuses& pair, Module sends,
                std::optional<ChannelKind> pairedSources) {
    for (int source = 0; source < v.count(sends); ++source) {
        const bool followsSource = pairedSources && source & 1 && isPaired(v, *pairedSources, source);
        for (const SendPart part : kSendParts) {
            const int even = sendParameter(pair.even(), part), odd = sendParameter(pair.odd(), part);
            if (followsSource) {
                v.copy({sends, source - 1, even}, {sends, source, even});
                v.copy({sends, source - 1, odd}, {sends, source, odd});
            } else {
                v.copy({sends, source, even}, {sends, source, odd});
            }
        }
    }
}

// The sends of a pair of mixes to the matrices.
void shareSendsOfMixes(const Values& v, const PairOfBuses& pair) {
    const auto share = [&](Module module, int p) {
        v.copy({module, pair.even(), p}, {module, pair.odd(), p});
    };
    for (int matrix = 0; matrix < channelsOf(kMatrices).count; ++matrix) {
        share(kMixToMatrix, sendParameter(matrix, kSendOn));
        share(kMixToMatrix, sendParameter(matrix, kSendPos));
        if (!isPaired(v, kMatrices, matrix)) continue;
        share(kMixToMatrix, sendParameter(matrix, kSendLevel));
        share(kMixToMatrixPan, matrix / 2);
    }
}

void join(const Rule& rule, const PairOfBuses& pair) {
    const bool cuesDiffer = rule.get({modules::cue[pair.kind], pair.changed}) !=
                            rule.get({modules::cue[pair.kind], pair.partner});
    copySettings(rule, pair);
    for (int group = 0; group < rule.count(kDCAAssignNum); ++group) rules::countOutputsOfDCA(rule, group);
    linkSendsAlike(rule, pair);
    if (pair.kind == kMixes) {
        const CElement& toStereo = rule.element(kMixToStereo);
        rule.set({kMixToStereo, pair.even(), kMixToStereoPan},
                 toStereo.GetMinValue(kMixToStereoPan, pair.even()));
        rule.set({kMixToStereo, pair.odd(), kMixToStereoPan},
                 toStereo.GetMaxValue(kMixToStereoPan, pair.odd()));
        shareSends(rule, pair, kInputToMix, {});
        shareSendsOfMixes(rule, pair);
    } else {
        shareSends(rule, pair, kInputToMatrix, {});
        shareSends(rule, pair, kMixToMatrix, kMixes);
        shareSends(rule, pair, kStereoToMatrix, kStereoOuts);
    }
    rule.copy({modules::attenuator[pair.kind], pair.even(), kAtt},
              {modules::attenuator[pair.kind], pair.odd(), kAtt});
    for (const int i : pair.both()) {
        rule.set({modules::attenuator[pair.kind], i, kAttGang}, 1);
        rule.set({modules::pair[pair.kind], i}, 1);
    }
    updateAllActiveOnMirrors(rule);
    // The cue that the copy switched on or off concerns the other cues.
    if (cuesDiffer)
        rule.runRules({modules::cue[pair.kind], pair.odd()}, rule.get({modules::cue[pair.kind], pair.odd()}));
}

void separate(const Rule& rule, const PairOfBuses& pair) {
    if (pair.kind == kMixes) {
        rule.setAll(kInputToMixPan, pair.pan(), 0);
        for (const int i : pair.both()) rule.set({kMixToStereo, i, kMixToStereoPan}, 0);
    } else {
        for (const Module pans : {kInputToMatrixPan, kMixToMatrixPan, kStereoToMatrixPan})
            rule.setAll(pans, pair.pan(), 0);
    }
    for (const int i : pair.both()) {
        rule.set({modules::attenuator[pair.kind], i, kAttGang}, 0);
        rule.set({modules::balance[pair.kind], i}, 0);
    }
}
} // namespace

void rules::channelPair(Rule& rule, ChannelKind kind) {
    const int changed = rule.change.instance;
    const auto partner = partnerOf(kind, changed);
    if (!partner) return rule.decline();
    const bool buses = kind == kMixes || kind == kMatrices;
    if (buses && rule.change.parameter == kPair) {
        const PairOfBuses pair{kind, changed, *partner};
        if (rule.change.value) {
            join(rule, pair);
            rule.copy(pasteSwitch(kind, changed), pasteSwitch(kind, *partner));
        } else {
            separate(rule, pair);
        }
        for (const int i : pair.both()) rule.set({modules::panLink[kind], i}, 0);
    }
    rule.set(rule.sibling(*partner), rule.change.value);
}
