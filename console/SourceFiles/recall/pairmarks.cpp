// The two channels of a pair are protected alike, or stop sharing what one of them alone protects.

#include "console/SourceFiles/recall/safemarks.h"

#include <algorithm>

namespace {
// What only concerns channels that are paired, and what concerns both in any case.
struct SharedValues {
    ParameterRun values;
    bool always = false;
};
constexpr bool kAlways = true;

constexpr SharedValues kSharedByInputs[] = {
    {{kInputEQLink}},
    {{kInputHPF}},
    {{kInputEQ}},
    {{kInputFadeTime}},
    {{kInputFader}},
    {{kInputToMix}},
    {{kInputPair, kPair, kPair}, kAlways},
    {{kInputMS}, kAlways},
    {{kInputSurround, kSurroundLink, kSurroundPattLink}, kAlways},
    {{kInputLCR}},
    {{kInputInsert}},
    {{kInputDirectOut, 0, 1}},
    {{kInputOn}},
    {{kInputMute}},
    {{kInputDCA}},
    {{kInputToStereo}},
};
constexpr SharedValues kSharedByMixes[] = {
    {{kMixEQLink}},
    {{kMixEQ}},
    {{kMixFadeTime}},
    {{kMixFader}},
    {sends(kMixToMatrix, kSendOn, kMatrixBuses)},
    {{kMixToMatrix, kToMatrixLoc, kToMatrixLoc}},
    {sends(kMixToMatrix, kSendPos, kMatrixBuses)},
    {{kMixPair}, kAlways},
    {{kMixBusType}, kAlways},
    {{kMixPostToStereo}},
    {{kMixLCR}},
    {{kMixInsert}},
    {{kMixOn}},
    {{kMixBalance}},
    {{kMixToStereo}},
    {{kMixGroup}},
    {{kMixDCA}},
};
constexpr SharedValues kSharedByMatrices[] = {
    {{kMatrixEQLink}},
    {{kMatrixEQ}},
    {{kMatrixFadeTime}},
    {{kMatrixFader}},
    {{kMatrixPair, kPair, kPair}, kAlways},
    {{kMatrixInsert}},
    {{kMatrixOn}},
    {{kMatrixBalance}},
    {{kMatrixGroup}},
    {{kMatrixDCA}},
};
constexpr SharedValues kSharedByStereoOuts[] = {
    {{kStereoEQLink}},
    {{kStereoEQ}},
    {{kStereoFadeTime}},
    {{kStereoFader}},
    {sends(kStereoToMatrix, kSendOn, kMatrixBuses)},
    {{kStereoToMatrix, kToMatrixLoc, kToMatrixLoc}},
    {sends(kStereoToMatrix, kSendPos, kMatrixBuses)},
    {{kStereoPair, kPair, kPair}, kAlways},
    {{kStereoInsert}},
    {{kStereoOn}},
    {{kStereoBalance}},
    {{kStereoGroup}},
    {{kStereoDCA}},
};

// A pair of dynamics works as one, so it can't have the settings of two scenes.
struct SharedDynamics {
    Module pair, dynamics;
};
constexpr SharedDynamics kInputDynamics[] = {{kInputDyna1Pair, kInputDynamics1},
                                             {kInputDyna2Pair, kInputDynamics2}};
constexpr SharedDynamics kMixDynamicsPairs[] = {{kMixDynaPair, kMixDynamics}};
constexpr SharedDynamics kMatrixDynamicsPairs[] = {{kMatrixDynaPair, kMatrixDynamics}};
constexpr SharedDynamics kStereoDynamicsPairs[] = {{kStereoDynaPair, kStereoDynamics}};

struct PairKind {
    ChannelKind kind;
    std::span<const SharedValues> shared;
    std::span<const SharedDynamics> dynamics;
};
constexpr PairKind kPairKinds[] = {{kInputs, kSharedByInputs, kInputDynamics},
                                   {kMixes, kSharedByMixes, kMixDynamicsPairs},
                                   {kMatrices, kSharedByMatrices, kMatrixDynamicsPairs},
                                   {kStereoOuts, kSharedByStereoOuts, kStereoDynamicsPairs}};

class PairMarks {
public:
    PairMarks(const Values& v, const IncomingScene& scene)
        : v(v)
        , scene(scene) {}

    void align(const PairKind& row, int left) const {
        if (row.kind == kInputs) alignPans(left);
        const bool paired = isPaired(v, row.kind, left);
        for (const SharedValues& shared : row.shared)
            if (paired || shared.always) protectBoth(shared.values, left);
        if (row.kind == kInputs) alignAttenuators(left);
        if (row.kind == kMixes && paired) protectSendsToBoth(left);
        for (const SharedDynamics& each : row.dynamics)
            if (differ({each.pair}, left) || differ({each.dynamics}, left)) release({each.pair, left});
    }

    bool differ(const ParameterRun& values, int left) const {
        if (!v.element(values.module).HasSafeMarks()) return false;
        bool found = false;
        values.forEach(v, [&](int p) {
            found |= isSafe(v, {values.module, left, p}) != isSafe(v, {values.module, left + 1, p});
        });
        return found;
    }
    // Switches a link between two off, and keeps the scene from switching it on again.
    void release(At link) const {
        for (const int index : {link.index, link.index + 1}) {
            setSafe(v, {link.module, index, link.parameter});
            v.set({link.module, index, link.parameter}, 0);
        }
    }

private:
    void protectBoth(const ParameterRun& values, int left) const {
        if (!v.element(values.module).HasSafeMarks()) return;
        values.forEach(v, [&](int p) {
            const At a{values.module, left, p}, b{values.module, left + 1, p};
            if (isSafe(v, a) == isSafe(v, b)) return;
            setSafe(v, a);
            setSafe(v, b);
        });
    }

    void protectSendsToBoth(int mix) const {
        if (!v.element(kInputToMix).HasSafeMarks()) return;
        for (int input = 0; input < v.count(kInputToMix); ++input)
            for (const SendPart part : kSendParts) {
                const At a{kInputToMix, input, sendParameter(mix, part)};
                const At b{kInputToMix, input, sendParameter(mix + 1, part)};
                if (isSafe(v, a) == isSafe(v, b)) continue;
                setSafe(v, a);
                setSafe(v, b);
            }
    }

    void alignPans(int left) const {
        const int right = left + 1;
        const bool balanceStays = alignPanMode(left);
        const bool leftFollows = sendsFollowPan(left), rightFollows = sendsFollowPan(right);
        if (leftFollows || (balanceStays && rightFollows)) protectPansLikeOwn(left);
        if (rightFollows || (balanceStays && leftFollows)) protectPansLikeOwn(right);
    }

    // True when both keep the pan that they have as a balance.
    bool alignPanMode(int left) const {
        constexpr int balance = 3;
        const auto mode = [](int input) { return At{kInputPan, input, kPanMode}; };
        const auto protect = [this](int input) {
            for (const int p : {kPanMode, kChannelPan}) setSafe(v, {kInputPan, input, p});
        };
        if (isSafe(v, mode(left)) == isSafe(v, mode(left + 1))) return false;
        const int open = isSafe(v, mode(left)) ? left + 1 : left, safe = open ^ 1;
        const std::int32_t live = v.get(mode(open)), incoming = scene.get(mode(open));
        if (live != incoming && (live == balance || incoming == balance)) {
            protect(open);
        } else if (live != incoming) {
            setSafe(v, mode(safe), false);
        } else if (live == balance) {
            protect(open);
            protect(safe);
            return true;
        } else {
            v.set(mode(safe), incoming);
        }
        return false;
    }
    bool sendsFollowPan(int input) const {
        const At follow{kInputToMix, input, kFollowPan};
        return isSafe(v, follow) ? v.isOn(follow) : scene.isOn(follow);
    }
    void protectPansLikeOwn(int input) const {
        const bool safe = isSafe(v, {kInputPan, input, kChannelPan});
        for (int p = 0; p < v.parameters(kInputToMixPan); ++p) setSafe(v, {kInputToMixPan, input, p}, safe);
    }

    // The gang of the attenuators needs both channels.
    void alignAttenuators(int left) const {
        const At gangs[] = {{kInputAttenuator, left, kAttGang}, {kInputAttenuator, left + 1, kAttGang}};
        if (isSafe(v, gangs[0]) == isSafe(v, gangs[1])) return;
        const bool leftIsSafe = isSafe(v, gangs[0]);
        v.set(gangs[!leftIsSafe], scene.get(gangs[leftIsSafe]));
    }

    const Values& v;
    const IncomingScene& scene;
};

// The buses of a surround mode have their types from the scene.
void openSurroundBuses(const Values& v, const IncomingScene& scene) {
    constexpr int buses[] = {0, 4, 6, 8};
    const int mode = scene.get({kSceneSurroundMode});
    if (mode < 0 || mode >= static_cast<int>(std::size(buses))) return;
    const int first = v.isOn({kSetupSurrBusGroup}) ? kMixBuses / 2 : 0;
    for (int mix = first; mix < first + buses[mode]; ++mix) setSafe(v, {kMixBusType, mix}, false);
}
} // namespace

void alignPairs(const Values& v, const IncomingScene& scene) {
    const PairMarks marks(v, scene);
    for (const PairKind& row : kPairKinds) {
        for (int left = 0; left + 1 < modulesOf(row.kind).count; left += 2) marks.align(row, left);
        if (row.kind == kMixes) openSurroundBuses(v, scene);
    }
    for (int rack = 0; rack + 1 < v.count(kGEQ); rack += 2)
        if (marks.differ({kGEQ, kGEQLink, kGEQLink}, rack)) marks.release({kGEQ, rack, kGEQLink});
}
