// The two channels of a pair are protected alike, or stop sharing what one of them alone protects.

#include "console/SourceFiles/recall/safemarks.h"

#include <algorithm>

namespace {
// What only concerns channels that are paired, and what concerns both in any case.
struct SharedValues {
    ByKind module;
    ParameterRange parameters = {};
    // Rows with this set are compared for unpaired neighbours too. For two unpaired mixes these
    // are the pair flag and the bus type, while their faders may be marked differently.
    bool always = false;
};
constexpr bool kAlways = true;

constexpr SharedValues kSharedValues[] = {
    {modules::eqLink},
    {kInputHPF},
    {modules::eq},
    {modules::fadeTime},
    {modules::fader},
    {kInputToMix},
    {modules::toMatrix.ofOutputs(), sends(kSendOn, kMatrices)},
    {modules::toMatrix.ofOutputs(), single(kToMatrixLoc)},
    {modules::toMatrix.ofOutputs(), sends(kSendPos, kMatrices)},
    {modules::pair, {}, kAlways},
    {{kNoModule, kMixBusType}, {}, kAlways},
    {{kNoModule, kMixPostToStereo}},
    {kInputMS, {}, kAlways},
    {kInputSurround, {kSurroundLink, kSurroundPattLink}, kAlways},
    {modules::lcr},
    {modules::insert},
    {kInputDirectOut, {kDirectOutOn, kDirectOutLocation}},
    {modules::on},
    {modules::balance},
    {modules::mute},
    {modules::dca},
    {modules::toStereo},
};

// A pair of dynamics works as one, so it can't have the settings of two scenes.
struct SharedDynamics {
    // The flag that joins the dynamics of two channels, and the dynamics that it joins.
    ByKind pair, dynamics;
};
constexpr SharedDynamics kSharedDynamics[] = {{kInputDyna1Pair, kInputDynamics1},
                                              {modules::dynamicsPair, modules::dynamics}};

// The methods are const, yet they change marks and values of the memory behind v. A pair is named
// by its left index, which is even, so that left + 1 or an exclusive or with 1 gives the other
// half.
class PairMarks {
public:
    PairMarks(const Values& v, const IncomingScene& scene)
        : v(v)
        , scene(scene) {}

    void align(ChannelKind kind, int left) const {
        // Goes before the table: its kInputToMix row may mark kFollowPan for both, and
        // sendsFollowPan has to see the mark that each channel has of its own.
        if (kind == kInputs) alignPans(left);
        const bool paired = isPaired(v, kind, left);
        for (const SharedValues& shared : kSharedValues)
            if (paired || shared.always) protectBoth(shared.module[kind], shared.parameters, left);
        if (kind == kInputs) alignAttenuators(left);
        // Sends to a mix are kept with the input, two parameters of one instance for two buses, so
        // the table, which compares instances, can't cover them.
        if (kind == kMixes && paired) protectSendsToBoth(left);
        // Independent of paired: if dynamics are marked at index 4 but not at 5, both flags go to
        // 0 and are marked.
        for (const SharedDynamics& shared : kSharedDynamics)
            if (differ(shared.pair[kind], {}, left) || differ(shared.dynamics[kind], {}, left))
                release({shared.pair[kind], left});
    }

    bool differ(Module module, const ParameterRange& parameters, int left) const {
        if (!v.element(module).HasSafeMarks()) return false;
        bool found = false;
        // One parameter that is marked on one side only is enough.
        parameters.forEach(v, module, [&](int p) {
            found |= isSafe(v, {module, left, p}) != isSafe(v, {module, left + 1, p});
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
    // When one of them is.
    void protectBoth(At a, At b) const {
        // Marks are only added here: one of two becomes both, none stays none.
        if (isSafe(v, a) == isSafe(v, b)) return;
        setSafe(v, a);
        setSafe(v, b);
    }
    void protectBoth(Module module, const ParameterRange& parameters, int left) const {
        if (!v.element(module).HasSafeMarks()) return;
        parameters.forEach(v, module, [&](int p) { protectBoth({module, left, p}, {module, left + 1, p}); });
    }

    void protectSendsToBoth(int mix) const {
        if (!v.element(kInputToMix).HasSafeMarks()) return;
        for (int input = 0; input < v.count(kInputToMix); ++input)
            for (const SendPart part : kSendParts)
                protectBoth({kInputToMix, input, sendParameter(mix, part)},
                            {kInputToMix, input, sendParameter(mix + 1, part)});
    }

    void alignPans(int left) const {
        const int right = left + 1;
        // Has to come first, as it may set the kChannelPan marks that protectPansLikeOwn hands on
        // to the sends.
        const bool balanceStays = alignPanMode(left);
        const bool leftFollows = sendsFollowPan(left), rightFollows = sendsFollowPan(right);
        if (leftFollows || (balanceStays && rightFollows)) protectPansLikeOwn(left);
        if (rightFollows || (balanceStays && leftFollows)) protectPansLikeOwn(right);
    }

    // True when both keep the pan that they have as a balance.
    bool alignPanMode(int left) const {
        const auto mode = [](int input) { return At{kInputPan, input, kPanMode}; };
        const auto protect = [this](int input) {
            for (const int p : {kPanMode, kChannelPan}) setSafe(v, {kInputPan, input, p});
        };
        // From here on exactly one of the two modes is marked. With left 4 marked, open is 5 and
        // safe is 4.
        if (isSafe(v, mode(left)) == isSafe(v, mode(left + 1))) return false;
        const int open = isSafe(v, mode(left)) ? left + 1 : left, safe = open ^ 1;
        const std::int32_t live = v.get(mode(open)), incoming = scene.get(mode(open));
        // A step into or out of balance would leave only one of the two as a balance, so the open
        // channel keeps its live mode and pan as well.
        if (live != incoming && (live == kBalanceMode || incoming == kBalanceMode)) {
            protect(open);
        } else if (live != incoming) {
            // Two modes other than balance: the mark is taken away, and the scene sets the mode of
            // both.
            setSafe(v, mode(safe), false);
        } else if (live == kBalanceMode) {
            protect(open);
            protect(safe);
            return true;
        } else {
            // The open channel's mode doesn't change, so the protected one, which no recall will
            // touch, gets the same value right here.
            v.set(mode(safe), incoming);
        }
        return false;
    }
    bool sendsFollowPan(int input) const {
        const At follow{kInputToMix, input, kFollowPan};
        // The state after the recall: the live one if it is marked, otherwise that of the scene.
        return isSafe(v, follow) ? v.isOn(follow) : scene.isOn(follow);
    }
    void protectPansLikeOwn(int input) const {
        const bool safe = isSafe(v, {kInputPan, input, kChannelPan});
        // Copies the mark in both directions, so a send pan that was protected becomes open when
        // the channel's own pan is open.
        for (int p = 0; p < v.parameters(kInputToMixPan); ++p) setSafe(v, {kInputToMixPan, input, p}, safe);
    }

    // The gang of the attenuators needs both channels.
    void alignAttenuators(int left) const {
        const At gangs[] = {{kInputAttenuator, left, kAttGang}, {kInputAttenuator, left + 1, kAttGang}};
        if (isSafe(v, gangs[0]) == isSafe(v, gangs[1])) return;
        const bool leftIsSafe = isSafe(v, gangs[0]);
        // The protected gang takes the value that the open one is about to get. With the left one
        // marked, gangs[0] is set from the scene's gangs[1].
        v.set(gangs[!leftIsSafe], scene.get(gangs[leftIsSafe]));
    }

    const Values& v;
    const IncomingScene& scene;
};

// The buses of a surround mode have their types from the scene.
void openSurroundBuses(const Values& v, const IncomingScene& scene) {
    // Indexed by the mode, so mode 2 opens the types of six buses, starting at the first mix or at
    // the middle one. A mode outside 0 to 3 opens none.
    constexpr int buses[] = {0, 4, 6, 8};
    const int mode = scene.get({kSceneSurroundMode});
    if (mode < 0 || mode >= static_cast<int>(std::size(buses))) return;
    const int first = v.isOn({kSetupSurrBusGroup}) ? channelsOf(kMixes).count / 2 : 0;
    for (int mix = first; mix < first + buses[mode]; ++mix) setSafe(v, {kMixBusType, mix}, false);
}
} // namespace

void alignPairs(const Values& v, const IncomingScene& scene) {
    const PairMarks marks(v, scene);
    for (const ChannelKind kind : kChannelKinds) {
        for (int left = 0; left + 1 < channelsOf(kind).count; left += 2) marks.align(kind, left);
        if (kind == kMixes) openSurroundBuses(v, scene);
    }
    // Racks are no channels, so they have a loop of their own. Only the marks of the link are
    // compared, not those of the other equalizer settings.
    for (int rack = 0; rack + 1 < v.count(kGEQ); rack += 2)
        if (marks.differ(kGEQ, single(kGEQLink), rack)) marks.release({kGEQ, rack, kGEQLink});
}
