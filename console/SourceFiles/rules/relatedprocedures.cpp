#include "console/SourceFiles/rules/procedures.h"

namespace {
template <auto rule, auto... details> bool run(RuleContext& context) {
    Rule change(context);
    return rule(change, details...);
}

// For modules whose kind of channel the rule needs to know.
template <auto rule> bool runForKind(RuleContext& context) {
    Rule change(context);
    for (const ChannelKind kind : kChannelKinds)
        if (modulesOf(kind).has(change.module())) return rule(change, kind);
    return true;
}

constexpr std::array<RelatedProcedure, 132> procedures() {
    using namespace rules;
    std::array<RelatedProcedure, 132> table = {};
    table[1] = run<externalHeadAmp>;
    table[2] = run<externalHeadAmpPort>;
    table[3] = run<indicator>;
    table[4] = run<headAmpOfInput>;
    table[5] = run<geqFaderAssign>;
    table[6] = run<screenPage>;
    table[7] = run<libraryState>;
    table[9] = table[46] = run<stereoInputHalf>;
    table[10] = run<stereoOutputHalf>;
    table[11] = table[76] = run<muteMaster>;
    table[12] = run<matrixShortCut>;
    table[13] = run<mixShortCut>;
    table[14] = table[118] = run<userDefinedKey>;
    table[15] = runForKind<balance>;
    table[16] = runForKind<busType>;
    table[17] = run<text>;
    table[18] = run<samplingRate>;
    table[19] = run<fader, kDCAs>;
    table[20] = run<date>;
    table[21] = run<libraryTitle>;
    table[22] = run<effect>;
    table[23] = run<alwaysZero>;
    table[24] = run<graphicEQ>;
    table[25] = run<gpiFunction>;
    table[27] = run<pasteOutputs>;
    table[28] = run<joinLinkGroup>;
    table[32] = run<groupBecomesRelative>;
    table[33] = run<linkSelectorChanges>;
    table[34] = runForKind<attenuator>;
    table[35] = run<inputDCA>;
    table[36] = run<inputDynamics>;
    table[37] = run<inputEQ>;
    table[38] = run<inputFader>;
    table[39] = run<ownHeadAmp>;
    table[26] = table[40] = table[44] = table[47] = run<linkedInput>;
    table[41] = run<inputLCR>;
    table[42] = table[43] = run<inputOn>;
    table[45] = run<inputPan>;
    table[48] = run<inputSendPan, kMatrices>;
    table[49] = run<inputSend, kMatrices>;
    table[50] = run<inputSendPan, kMixes>;
    table[51] = run<inputSend, kMixes>;
    table[52] = run<surfaceKey>;
    table[53] = run<midiPort>;
    table[54] = run<midiThruPort>;

    table[55] = run<outputDCA, kMatrices>;
    table[56] = run<outputDynamics, kMatrices>;
    table[57] = run<outputEQ, kMatrices>;
    table[58] = run<fader, kMatrices>;
    table[59] = table[60] = run<outputOn, kMatrices>;
    table[61] = run<outputShared, kMatrices>;
    table[62] = run<outputDCA, kMixes>;
    table[63] = run<outputDynamics, kMixes>;
    table[64] = run<outputEQ, kMixes>;
    table[65] = run<fader, kMixes>;
    table[66] = table[69] = run<outputOn, kMixes>;
    table[67] = run<mixLCR>;
    table[70] = run<outputShared, kMixes>;
    table[119] = run<outputDCA, kStereoOuts>;
    table[120] = run<outputDynamics, kStereoOuts>;
    table[121] = run<outputEQ, kStereoOuts>;
    table[122] = run<fader, kStereoOuts>;
    table[123] = table[124] = run<outputOn, kStereoOuts>;
    table[125] = run<outputShared, kStereoOuts>;

    table[68] = run<mixMinus>;
    table[71] = run<mixToMatrixPan>;
    table[72] = run<outputSend, kMixes>;
    table[74] = run<monitorDelay>;
    table[75] = run<monitorSource>;
    table[77] = run<operationLock>;
    table[78] = run<outputTrim>;
    table[79] = runForKind<channelPair>;
    table[80] = runForKind<panLink>;
    table[81] = table[82] = run<pasteFilter>;
    table[83] = run<inputPatch>;
    table[84] = run<insertPatch>;
    table[85] = run<rackSource>;
    table[86] = run<preferenceNumber>;
    table[87] = run<preference>;
    table[88] = run<rackMount>;
    table[89] = table[109] = run<inputRecallMode>;
    table[90] = table[110] = runForKind<outputRecallMode>;
    table[91] = run<remoteFunction>;
    table[92] = run<fadeTimeMaster>;
    table[93] = run<switchesOff, kSceneFocusRecallDCA>;
    table[94] = run<switchesOff, kSceneFocusRecallDCAAll>;
    table[95] = run<focusMaster>;
    table[96] = run<externalHeadAmpSetup>;
    table[97] = run<externalHeadAmpType>;
    table[98] = table[99] = table[100] = run<soleCue>;
    table[101] = run<cue>;
    table[102] = run<cueSetup>;
    table[104] = run<cascade>;
    table[105] = run<meterSetup>;
    table[106] = run<oscillator>;
    table[107] = run<switchesOff, kSetupRecallSafeDCA>;
    table[108] = run<switchesOff, kSetupRecallSafeDCAAll>;
    table[111] = run<remoteLearn>;
    table[112] = run<surroundBusAssign>;
    table[113] = run<surroundMonitorBus>;
    table[114] = run<surroundMonitor>;
    table[115] = run<timeCodeFrameRate>;
    table[116] = run<timeCodeEvent>;
    table[117] = run<talkback>;
    table[126] = run<stereoToMatrixPan>;
    table[127] = run<outputSend, kStereoOuts>;
    table[128] = run<remotePort>;
    table[129] = run<talkbackDimmer>;
    table[130] = run<useCue>;
    table[131] = run<userLevel>;
    return table;
}
} // namespace

// The schema says which module has which number.
constexpr std::array<RelatedProcedure, 132> RelatedProcTable = procedures();
