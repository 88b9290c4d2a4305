// The sends of input channels to mixes and matrices, their pans, and mix minus.

#include "console/SourceFiles/rules/channelcopypaste.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/procedures.h"

namespace {
// Looking at the even bus is enough, since rules::panLink gives both buses of a pair the same
// value.
bool panFollowsInput(const Values& v, ChannelKind buses, int pair) {
    return isPaired(v, buses, 2 * pair) && v.isOn({modules::panLink[buses], 2 * pair});
}

// Sets a dependent value of an input, which its link group then takes over; false when it was so already.
bool setLinked(const Values& v, At at, std::int32_t value) {
    // Stopping here when nothing changes also spares the group a needless write.
    if (!v.set(at, value)) return false;
    ParamRecord change{at.module, at.index, at.parameter, value};
    v.memory.channelCopyPaste().PropagateToGroup(v, change);
    return true;
}

// Pans an input alike to every pair of buses that follows its pan; true when one changed.
bool panToLinkedPairs(const Rule& rule, ChannelKind buses, int except = -1) {
    // Gathered with |=, which still calls setLinked after a change has been found; a || would
    // leave the later pairs behind.
    bool changed = false;
    for (int pair = 0; pair < channelsOf(buses).count / 2; ++pair)
        if (pair != except && panFollowsInput(rule, buses, pair))
            changed |= setLinked(rule, {modules::inputSendPans[buses], rule.change.instance, pair},
                                 rule.change.value);
    return changed;
}
} // namespace

void rules::inputPan(Rule& rule) {
    linkedInput(rule);
    // Other parameters of the module have no effect on the sends, but still reach the backup
    // below.
    if (rule.change.parameter == kChannelPan) {
        panToLinkedPairs(rule, kMixes);
        panToLinkedPairs(rule, kMatrices);
    }
    rule.set({kBackupInputPan, rule.change.instance, rule.change.parameter}, rule.change.value);
}

void rules::inputSendPan(Rule& rule) {
    const ChannelKind kind = modules::inputSendPans.kindOf(rule.module()).value();
    linkedInput(rule);
    const int pair = rule.change.parameter;
    // The moved pair is left out, since its value comes from the change itself. When other pairs
    // moved too, the input's pan and the pairs of the other kind of bus follow.
    if (panFollowsInput(rule, kind, pair) && panToLinkedPairs(rule, kind, pair)) {
        setLinked(rule, {kInputPan, rule.change.instance, kChannelPan}, rule.change.value);
        panToLinkedPairs(rule, kind == kMixes ? kMatrices : kMixes);
    }
}

void rules::inputSend(Rule& rule) {
    const ChannelKind kind = modules::inputSends.kindOf(rule.module()).value();
    const int parameter = rule.change.parameter;
    // Parameters below kFirstSend belong to no bus, so busOfSend and twinSend must not be asked
    // about them.
    if (parameter < kFirstSend) return;
    const int bus = busOfSend(parameter);
    // A bus of fixed level allows neither another position nor another level. This is enforced
    // before propagating, so that the group and the twin bus take the corrected value.
    if (rule.get({modules::busType[kind], bus}) == kFixedLevelBus) {
        if (partOfSend(parameter) == kSendPos) rule.change.value = 0;
        if (partOfSend(parameter) == kSendLevel) rule.change.value = kNominalLevel;
    }
    const Followers followers = rule.memory.channelCopyPaste().PropagateToGroup(rule, rule.change);
    // PropagateToGroup writes the changed parameter alone, so the twin bus has to be set for the
    // source and for the followers too.
    if (isPaired(rule, kind, bus)) {
        rule.set({rule.module(), rule.change.instance, twinSend(parameter)}, rule.change.value);
        for (const int input : followers)
            rule.set({rule.module(), input, twinSend(parameter)}, rule.change.value);
    }
}

void rules::busType(Rule& rule, ChannelKind kind) {
    const int bus = rule.change.instance;
    const bool fixed = rule.change.value == kFixedLevelBus, wasFixed = rule.old() == kFixedLevelBus;
    rule.set(rule.sibling(bus ^ 1), rule.change.value);
    // Sends are reset just on the way into or out of the fixed type; other type changes leave them
    // as they are.
    if (!fixed && !wasFixed) return;
    // Both buses of the pair are covered whichever was changed: bus 5 gives 4 and 5.
    for (int input = 0; input < channelsOf(kInputs).count; ++input)
        for (const int b : {bus & ~1, bus | 1}) {
            // Becoming fixed switches the send off at nominal level; leaving the fixed type
            // switches it on at level 0.
            rule.set({modules::inputSends[kind], input, sendParameter(b, kSendOn)}, !fixed);
            rule.set({modules::inputSends[kind], input, sendParameter(b, kSendPos)}, 0);
            rule.set({modules::inputSends[kind], input, sendParameter(b, kSendLevel)},
                     fixed ? kNominalLevel : 0);
        }
}

void rules::panLink(Rule& rule, ChannelKind kind) {
    const int bus = rule.change.instance;
    rule.set(rule.sibling(bus ^ 1), rule.change.value);
    // Linking pulls the pan of the pair to that of the input at once. Unlinking leaves the pans
    // where they are.
    if (rule.change.value == 1)
        for (int input = 0; input < channelsOf(kInputs).count; ++input)
            rule.copy({kInputPan, input, kChannelPan}, {modules::inputSendPans[kind], input, bus / 2});
}

// A mix of everything but one input, for whoever is heard on that input.
void rules::mixMinus(Rule& rule) {
    if (rule.change.parameter != kDoMixMinus || rule.change.value != 1) return;
    const int mix = rule.get({kBackupMixMinus, 0, kMixChannel});
    const int left = rule.get({kBackupMixMinus, 0, kInputChannel});
    // Nothing has been written yet at this point, so declining leaves no half-made mix.
    if (mix >= channelsOf(kMixes).count || left >= channelsOf(kInputs).count) return rule.decline();
    // Without a partner both names mean the same channel, and the loops below merely write it
    // twice.
    const int otherMix = pairedWith(rule, kMixes, mix).value_or(mix);
    const int right = pairedWith(rule, kInputs, left).value_or(left);
    for (const int m : {mix, otherMix}) rule.set({kMixPostToStereo, m}, 1);

    {
        // Notifications are held back while the sends of all inputs are written; the scope ends
        // before the command is sent.
        ClientScope client(rule.memory);
        client->suppressNotify = true;
        const bool fixed = rule.get({kMixBusType, mix}) == kFixedLevelBus;
        for (int input = 0; input < channelsOf(kInputs).count; ++input) {
            const bool silent = input == left || input == right;
            for (const int m : {mix, otherMix}) {
                // On a variable bus the excluded input stays on at level 0. On a fixed bus the
                // level stays nominal, so the input is switched off instead.
                rule.set({kInputToMix, input, sendParameter(m, kSendLevel)},
                         silent && !fixed ? 0 : kNominalLevel);
                rule.set({kInputToMix, input, sendParameter(m, kSendOn)}, !(silent && fixed));
            }
            const bool followsPan = rule.isOn({kInputToMix, input, kFollowPan}) ||
                                    (rule.get({kInputPan, input, kPanMode}) == kBalanceMode &&
                                     rule.isOn({kInputToMix, input ^ 1, kFollowPan}));
            // The pan is reset to 0 where it is set by hand; a pan that follows the input is left
            // alone.
            if (mix != otherMix && !followsPan) rule.set({kInputToMixPan, input, mix / 2}, 0);
        }
    }
    rule.sendCommand();
}
