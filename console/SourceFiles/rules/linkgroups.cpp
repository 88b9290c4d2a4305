/*
 * Lets the inputs of a link group share their settings, either as equal values or, in a relative
 * group, at a kept distance. The table kLinkedModules says what can be shared, and the selector
 * masks say what is shared at present. PropagateToGroup carries a change from one input to the
 * others before the source is stored, while copyLinkedParameters brings a channel in line with the
 * leader of its group when it joins or when more becomes linked. Relative faders are measured from
 * the baselines in kRP_Input_Fader, which are therefore renewed when a channel joins, a group
 * becomes relative or the fader becomes linked.
 */
#include "console/SourceFiles/rules/channelcopypaste.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/procedures.h"
#include "memapi/faderlaw.h"

#include <cassert>

namespace {
// Head amp gains in a group stay between 0 and this.
constexpr int kMaxGain = 72;

// The sides say which inputs a module may be shared between. Copying from a stereo to a mono input
// needs kStereo and kMono together.
enum LinkFlags : std::uint8_t {
    kStereo = 0x01,   // follows from and to stereo inputs
    kMono = 0x02,     // follows from and to mono inputs
    kPairOnly = 0x04, // only between the two halves of a stereo input
    kRelative = 0x80, // keeps its distance in a relative group
    kBoth = kStereo | kMono,
    kHalves = kStereo | kPairOnly,
};
constexpr int sideOf(int input) { return isStereoInput(input) ? kStereo : kMono; }

// The parameters of a module that link groups share.
struct LinkedModule {
    Module module;
    // Limits a module to parameters 0 to 63; has() turns down higher ones before shifting, as a
    // shift by 64 or more is undefined.
    std::uint64_t parameters; // a bit for each
    std::uint8_t flags;
    // A bit of LinkMasks::selector. Sends are judged by LinkMasks::sends instead when a change is
    // propagated, and by both when a channel is brought in line.
    std::uint32_t category; // 0: followed, but not taken over by a channel that joins
    Module baselines = kNoModule;
    Module mirror = kNoModule;
    Module selectKey = kNoModule; // while it is held, the channel moves alone

    bool has(int parameter) const { return parameter < 64 && parameters >> parameter & 1; }
};

constexpr std::uint64_t only(int parameter) { return std::uint64_t{1} << parameter; }
// range(2, 4) is 32 - 4 = 28, the bits 2, 3 and 4. With last = 63 the shift gives 0, and the
// unsigned subtraction wraps to the right bits.
constexpr std::uint64_t range(int first, int last) { return (only(last) << 1) - only(first); }
// Two runs, because what lies between them isn't shared.
constexpr std::uint64_t kDynamicsParameters = range(kDynaOn, kAutoOn) | range(kDynaFilterOn, kDynaThreshold);

// In the order in which a joining channel takes them over.
constexpr LinkedModule kLinkedModules[] = {
    {kSetupRecallSafeIn, range(kRecallSafeOn, kRecallSafeMode), kHalves, LinkMasks::Always},
    {kBackupInputHA, only(kHAGain), kBoth | kRelative, LinkMasks::HeadAmp, kNoModule, kNoModule,
     kBackupSelPressIn},
    {kInputStMonoLCR, only(kStMonoLCR), kHalves, LinkMasks::Always},
    {kInputLCR, range(kLCROn, kLCRControl), kHalves, LinkMasks::Always},
    {kInputFadeTime, only(kFadeLevelOn) | only(kFadeTime), kHalves, LinkMasks::Always},
    {kInputInsert, range(kInsertOn, kInsertLocation), kStereo, LinkMasks::Insert},
    {kInputDirectOut, range(kDirectOutOn, kDirectOutLocation), kStereo, LinkMasks::DirectOut},
    {kInputOn, only(kChannelOn), kBoth, LinkMasks::On},
    {kBackupActiveInputOn, only(kChannelOn), kBoth, 0},
    {kInputFader, only(kFader), kBoth | kRelative, LinkMasks::Fader, kRP_Input_Fader, kBackupInputFader,
     kBackupSelPressIn},
    {kInputAttenuator, range(kAttGang, kAtt), kBoth, LinkMasks::EQ},
    {kInputDynamics1, kDynamicsParameters, kBoth, LinkMasks::Dynamics1},
    {kInputDynamics2, kDynamicsParameters, kBoth, LinkMasks::Dynamics2},
    {kInputHPF, range(kEQHPFOn, kEQHPFFreq), kBoth, LinkMasks::EQ},
    {kInputEQ, range(kEQType, kEQ4G), kBoth, LinkMasks::EQ},
    {kInputMute, range(kMuteAssign1, kMuteAssign8), kHalves, LinkMasks::Always},
    {kInputDCA, range(kDCAAssign1, kDCAAssign8), kHalves, LinkMasks::Always},
    {kInputToMix, range(kMix1On, kMix16Level), kBoth, LinkMasks::Always},
    {kInputToMixPan, range(kMix0102Pan, kMix1516Pan), kHalves, LinkMasks::Always},
    {kInputToMatrix, range(kMatrix1On, kMatrix8Level), kBoth, LinkMasks::Always},
    {kInputToMatrixPan, range(kMatrix0102Pan, kMatrix0708Pan), kHalves, LinkMasks::Always},
    {kInputToStereo, only(kToStereoOn), kHalves, LinkMasks::Always},
    {kInputToMono, only(kToMonoOn), kHalves, LinkMasks::Always},
    {kSetupGlobalPasteChSelIn, only(kGlobalPasteChOn), kHalves, LinkMasks::Always},
    {kSetupCueInput, only(kCueOn), kStereo, LinkMasks::Always},
    {kSetupCueKeyIn, only(kCueOn), kStereo, LinkMasks::Always},
    {kMuteSafeInput, only(kMuteSafeOn), kHalves, LinkMasks::Always},
    {kSceneFocusRecallIn, range(kFocusRecallOn, kFocusRecallMode), kStereo, LinkMasks::Always},
    {kInputPan, only(kChannelPan), kHalves, LinkMasks::Always, kNoModule, kBackupInputPan},
};

const LinkedModule* findLinked(const ParamRecord& change) {
    // The search ends at the first entry of the module even if that lacks the parameter, so a
    // second entry for the same module would not be found.
    for (const LinkedModule& linked : kLinkedModules)
        if (linked.module == change.module) return linked.has(change.parameter) ? &linked : nullptr;
    return nullptr;
}

// The bits of LinkMasks::sends that a parameter of a sending module stands for; 0 when it is no send.
std::uint32_t sendBits(int module, int parameter) {
    const bool toMix = module == kInputToMix;
    if ((!toMix && module != kInputToMatrix) || parameter < kMix1On) return 0;
    const std::uint32_t parts = toMix ? LinkMasks::MixParts : LinkMasks::MatrixParts;
    // Whatever isn't the on switch counts as level, the position of a send included.
    const std::uint32_t part = partOfSend(parameter) == kSendOn ? LinkMasks::OnParts : LinkMasks::LevelParts;
    const int bus = busOfSend(parameter);
    // A send yields a bit for its part and one for its bus, and both have to be linked.
    return (parts & part) | (toMix ? LinkMasks::mixBus(bus) : LinkMasks::matrixBus(bus));
}

// A send follows when its part is linked, and its bus or the one beside it: whatever else is.
bool isLinked(const LinkMasks& masks, const LinkedModule& linked, const ParamRecord& change) {
    const std::uint32_t own = sendBits(change.module, change.parameter);
    // A category of 0 matches no selector, so in such a module just the other half of a stereo
    // input follows.
    if (!own) return masks.selector & linked.category;
    constexpr std::uint32_t parts = LinkMasks::MixParts | LinkMasks::MatrixParts;
    // With bus 2 linked and bus 3 not, a send to bus 3 still follows when its part is linked,
    // since its twin is bus 2.
    const std::uint32_t buses = (own | sendBits(change.module, twinSend(change.parameter))) & ~parts;
    return own & masks.sends & parts && buses & masks.sends;
}

// The greatest part of a step in gain that every connected head amp of these channels can follow.
int possibleStep(const Values& v, int step, std::span<const int> channels) {
    // Each channel can shorten the step but not turn it round: a step of +10 with gains of 65 and
    // 40 becomes 72 - 65 = +7, and -10 with a gain of 4 becomes -4.
    for (const int channel : channels) {
        if (!v.isOn({kBackupInputHA, channel, kHAConnected})) continue;
        const int gain = v.get({kBackupInputHA, channel, kHAGain});
        // The bounds are kept on either side of 0, so the lower can't pass the upper, which
        // std::clamp requires.
        step = std::clamp(step, std::min(-gain, 0), std::max(kMaxGain - gain, 0));
    }
    return step;
}

// While the select key of a channel is held it moves alone, and the others keep their new distance to it.
void measureDistancesFrom(const Values& v, const ParamRecord& change, const LinkedModule& linked, int group) {
    const int source = change.instance;
    v.set({linked.baselines, source}, change.value);
    // PropagateToGroup returns after this without moving anyone, so the other half of a stereo
    // input is taken along here.
    if (isStereoInput(source)) {
        v.set({linked.baselines, source ^ 1}, change.value);
        v.set({linked.module, source ^ 1, change.parameter}, change.value);
    }
    // The present values of the others become their baselines. The next joint move then starts
    // from the distance that the lone move left.
    for (int i = 0; i < channelsOf(kInputs).count; ++i)
        if (i != source && v.get({kGroupID_Input, i}) == group)
            v.copy({linked.module, i, change.parameter}, {linked.baselines, i});
}
} // namespace

LinkMasks CChannelCopyPaste::readSelectorMasks() const {
    const Values v(memory, Change::None);
    return {static_cast<std::uint32_t>(v.get({kGroupSelectorMask, 0, kSelectorMask})),
            static_cast<std::uint32_t>(v.get({kGroupSelectorMask, 0, kMixMatrixSelectorMask}))};
}

bool CChannelCopyPaste::isRelative(int group) const {
    // Groups count from 1 and the elements from 0. No group, 0, is not relative.
    return group > 0 && group <= kGroupCount && memory[kGroupIsRelative].GetRawValue(group - 1, kIsRelative);
}

// The member with the lowest number acts as leader, from which others copy. Gives -1 for an empty
// group and for a number outside the range.
int CChannelCopyPaste::findFirstGroupMember(int group) const {
    if (group <= 0 || group > kGroupCount) return -1;
    const CElement& groups = memory[kGroupID_Input];
    for (int i = 0; i < groups.instances(); ++i)
        if (groups.GetRawValue(i, kGroupID) == group) return i;
    return -1;
}

// Writes the followers but not the source, whose change the caller stores. Call it before that
// store, since a relative step is the difference from the stored value, and use the change
// afterwards, as its value may have been shortened. Empty followers can mean no group, nothing
// linked or nothing altered; just a refusal means that the change can't be made.
Followers CChannelCopyPaste::PropagateToGroup(const Values& v, ParamRecord& change) {
    const int source = change.instance;
    const CElement& groups = v.element(kGroupID_Input);
    const int group = groups.has(source, kGroupID) ? groups.GetRawValue(source, kGroupID) : 0;
    const LinkedModule* linked = findLinked(change);
    // A joining channel must not send what it copies from its leader back to the group.
    if (!group || !linked || !(linked->flags & sideOf(source)) || isJoining(source)) return {};

    const bool relative = linked->flags & kRelative && isRelative(group);
    // Relative modules come in two sorts: the fader with baselines, and the head amp gain, which
    // moves by steps from the stored values.
    const bool keepsDistance = relative && linked->baselines != kNoModule;
    if (linked->selectKey != kNoModule && v.isOn({linked->selectKey, source})) {
        if (keepsDistance) measureDistancesFrom(v, change, *linked, group);
        return {};
    }

    // The other half of a stereo input always follows, the rest of the group only in what is linked.
    const LinkMasks masks = readSelectorMasks();
    // Selectors play no part for modules marked kPairOnly: there the group beyond the other half
    // is left out.
    const bool groupFollows = !(linked->flags & kPairOnly) && isLinked(masks, *linked, change);
    std::array<int, channelsOf(kInputs).count> members;
    int count = 0;
    for (int i = 0; i < groups.instances(); ++i) {
        const bool otherHalf = isStereoInput(source) && i == (source ^ 1);
        // Even the other half must be in the same group, and a channel that is just joining is
        // passed over.
        if (i != source && (groupFollows || otherHalf) && groups.GetRawValue(i, kGroupID) == group &&
            !isJoining(i))
            members[count++] = i;
    }
    if (!count) return {};

    Followers followers;
    std::array<CElement::IndexedValue, channelsOf(kInputs).count> values;
    const CElement& element = v.element(linked->module);
    if (keepsDistance) {
        const CElement& baselines = v.element(linked->baselines);
        // Measured from the baselines and not from the last position, so conversion errors don't
        // add up over many moves. With baselines at levels -10 and -30, moving the source to -5
        // puts the member at -25.
        const int distance = faderLevel(change.value) - faderLevel(baselines.GetRawValue(source, 0));
        for (int i = 0; i < count; ++i) {
            const int baseline = baselines.GetRawValue(members[i], 0);
            values[i] = {faderValueAtLevel(faderLevel(baseline) + distance), members[i]};
        }
    } else if (relative) {
        const int stored = element.GetRawValue(source, change.parameter);
        const int step = possibleStep(v, change.value - stored, {members.data(), std::size_t(count)});
        // Some connected head amp is at its end, so the whole group stays. A change to the value
        // already stored is no refusal.
        if (!step && change.value != stored) return Followers::refusal();
        // The source takes the shortened step too, or the distances would be lost: from 30 to 40
        // with a member at 65 it goes to 37, and the member to 72.
        change.value = stored + step;
        int able = 0; // a head amp that isn't connected stays behind
        for (int i = 0; i < count; ++i) {
            const int gain = element.GetRawValue(members[i], change.parameter) + step;
            // Connected head amps passed this test in possibleStep, which ignores the others; an
            // unconnected one at 70 would reach 77 and is dropped from the list.
            if (gain >= 0 && gain <= kMaxGain) values[able++] = {gain, members[i]};
        }
        count = able;
    } else {
        for (int i = 0; i < count; ++i) values[i] = {change.value, members[i]};
    }

    const std::span<const CElement::IndexedValue> list(values.data(), count);
    // When nothing was written there are no followers, so callers don't update what depends on
    // them.
    if (v.element(linked->module).SetValueList(change.parameter, list, v.kinds) <= 0) return {};
    if (linked->mirror != kNoModule) v.element(linked->mirror).SetValueList(change.parameter, list, v.kinds);
    for (const auto& [value, member] : list) followers.add(member);
    return followers;
}

void CChannelCopyPaste::joinLinkGroup(const Values& v, ParamRecord& change) {
    const int channel = change.instance;
    // Looked up before the partner gets its new group, or the partner itself could be found as the
    // leader of an empty group.
    const int leader = findFirstGroupMember(change.value);
    int partner = -1;
    if (isStereoInput(channel)) {
        partner = channel ^ 1;
        // A stereo input that leaves its group falls back to one of its own, so its halves stay
        // linked. The leader was sought for 0 and is -1, so nothing is copied.
        if (!change.value) change.value = ownGroupOf(channel);
        v.set({kGroupID_Input, partner}, change.value);
        v.copy({kInputFader, partner}, {kRP_Input_Fader, partner});
    }
    // The channel is named separately because its new group isn't stored yet and the search by
    // group would miss it.
    if (change.value) resetRelativeBaselines(v, change.value, channel);
    if (leader < 0) return;

    // What the newcomers take over must not go back to the group.
    assert(!isJoining(channel));
    // Holds for both halves until the function returns; isJoining then keeps them out of
    // PropagateToGroup as source and as follower.
    const QScopedValueRollback joining(m_excludeFromPresentGroup, {channel, partner});
    const LinkMasks masks = readSelectorMasks();
    copyLinkedParameters(v, masks, channel, leader);
    if (partner >= 0) copyLinkedParameters(v, masks, partner, leader);
}

// Takes the present faders as the new starting points. Group 0 stands for all groups; channels
// without a group are left out unless named.
void CChannelCopyPaste::resetRelativeBaselines(const Values& v, int group, int alsoChannel) {
    for (int i = 0; i < channelsOf(kInputs).count; ++i) {
        const int own = v.get({kGroupID_Input, i});
        if (i == alsoChannel || (own && (own == group || !group)))
            v.copy({kInputFader, i}, {kRP_Input_Fader, i});
    }
}

void CChannelCopyPaste::copyNewlyLinkedFromLeaders(const Values& v, const LinkMasks& masks) {
    std::array<int, kGroupCount + 1> leaders;
    // -1 marks a group whose leader hasn't been met. The first member in channel order becomes the
    // leader, and later ones copy from it in the same pass.
    leaders.fill(-1);
    for (int i = 0; i < channelsOf(kInputs).count; ++i) {
        const int group = v.get({kGroupID_Input, i});
        if (group <= 0 || group > kGroupCount) continue;
        if (leaders[group] < 0)
            leaders[group] = i;
        else
            copyLinkedParameters(v, masks, i, leaders[group]);
    }
}

void CChannelCopyPaste::copyLinkedParameters(const Values& v, const LinkMasks& masks, int destination,
                                             int source) {
    // Happens on joining when a half of the same stereo input is the leader.
    if (destination == source) return;
    // Asked of the source, because the group of a joining channel may not be stored yet.
    const bool relative = isRelative(v.get({kGroupID_Input, source}));
    const bool halves = isStereoInput(source) && destination == (source ^ 1);
    const int sides = sideOf(source) | sideOf(destination);
    for (const LinkedModule& linked : kLinkedModules) {
        if (linked.category != LinkMasks::Always && !(linked.category & masks.selector)) continue;
        // Both sides must be allowed: a module with kStereo alone is not copied between a stereo
        // and a mono input.
        if ((linked.flags & sides) != sides || (linked.flags & kPairOnly && !halves)) continue;
        // In a relative group the faders and gains keep their own values, which is what makes
        // their distance.
        if (linked.flags & kRelative && relative) continue;
        for (int p = 0; p < v.parameters(linked.module); ++p) {
            // No send gives 0, which passes the test below. A send needs both its part and its own
            // bus in the mask; here the twin bus doesn't count.
            const std::uint32_t sends = sendBits(linked.module, p);
            if (linked.has(p) && (sends & masks.sends) == sends)
                v.setWithRules({linked.module, destination, p}, v.get({linked.module, source, p}), kFromApi);
        }
    }
}

// -- the related procedures --

void rules::joinLinkGroup(Rule& rule) { rule.memory.channelCopyPaste().joinLinkGroup(rule, rule.change); }

void rules::groupBecomesRelative(Rule& rule) {
    // The group number is the instance plus 1. Distances are kept from where the faders stand now.
    if (rule.change.value)
        rule.memory.channelCopyPaste().resetRelativeBaselines(rule, rule.change.instance + 1);
}

void rules::linkSelectorChanges(Rule& rule) {
    std::uint32_t wanted = rule.change.value;
    const std::uint32_t stored = rule.old();
    LinkMasks added;
    if (rule.change.parameter == kMixMatrixSelectorMask) {
        // Paired buses are linked together.
        const auto alignPairs = [&](ChannelKind kind, std::uint32_t (*bit)(int)) {
            // Linking bus 2 of a pair also sets the bit of bus 3, and unlinking it clears that
            // bit. The result goes back into the change, so the stored mask has both.
            for (int bus = 0; bus < channelsOf(kind).count; ++bus)
                if ((rule.change.value ^ stored) & bit(bus) && isPaired(rule, kind, bus))
                    wanted = wanted & bit(bus) ? wanted | bit(bus ^ 1) : wanted & ~bit(bus ^ 1);
        };
        alignPairs(kMixes, LinkMasks::mixBus);
        alignPairs(kMatrices, LinkMasks::matrixBus);
        rule.change.value = wanted;

        // A part that is new concerns every linked bus, and a new bus every linked part.
        added.sends = wanted & ~stored;
        // Kept apart from added.sends, so that bits added by one step aren't taken for new ones by
        // the next.
        const std::uint32_t fresh = added.sends;
        // copyLinkedParameters wants part and bus in the mask. If level is newly linked while
        // buses 0 and 1 already were, the level bit alone would copy nothing, so the bits of those
        // buses are added.
        const auto complete = [&](std::uint32_t parts, std::uint32_t buses) {
            if (fresh & parts) added.sends |= wanted & buses;
            if (fresh & buses) added.sends |= wanted & parts;
        };
        complete(LinkMasks::MixParts, LinkMasks::MixBuses);
        complete(LinkMasks::MatrixParts, LinkMasks::MatrixBuses);
    } else {
        added.selector = wanted & ~stored;
    }
    // Unlinking copies nothing; the channels keep the values they have.
    if (!added.selector && !added.sends) return;

    CChannelCopyPaste& groups = rule.memory.channelCopyPaste();
    // Group 0 renews the baselines of all groups, since faders may have moved apart while they
    // weren't linked.
    if (added.selector & LinkMasks::Fader) groups.resetRelativeBaselines(rule, 0);
    // The copies run with rules, and PropagateToGroup reads the masks from the memory, so the new
    // ones must be there first.
    rule.store();
    groups.copyNewlyLinkedFromLeaders(rule, added);
}
