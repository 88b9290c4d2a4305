/*
 * Runs the steps around storing and recalling one channel's record. Before a recall, the channel's
 * links and, for inputs, its pan mode and attenuator gang are saved in the operation's scratch,
 * put to rest where needed, and a filter is set for what the record may write. Afterwards the
 * saved values return, and only then do the recalled links take effect with their rules. Storing
 * adds what the channel's own parameters lack: bus arrangements and head amp settings. Recalls of
 * entry 0 take another path, with default names and icons.
 */
#include "console/SourceFiles/recall/proceduretables.h"
#include "console/SourceFiles/rules/channelkind.h"
#include "console/SourceFiles/rules/headamps.h"

namespace {
constexpr int kInitialEntry = 0;

// What the recall leaves here for the time after it.
enum Scratch { kOwnPanMode, kOwnAttGang, kFirstLink };

// Of inputs, the links of the second dynamics.
constexpr ByKind kLinks[] = {modules::dynamicsLink, modules::eqLink};
bool isLink(int module) { return kLinks[0].kindOf(module) || kLinks[1].kindOf(module); }
bool isNameOrIcon(int module) { return modules::name.kindOf(module) || modules::icon.kindOf(module); }

// The filters keep names and icons of the initial entry out of the recall, so their defaults are
// written here, with rules.
void resetNames(const RecordOperation& recall, const Values& v, ChannelKind kind) {
    const auto reset = [&](Module module, int parameter) {
        v.setWithRules({module, recall.channel, parameter},
                       v.element(module).GetInstanceDefault(recall.channel, parameter), recall.origin);
    };
    for (const int name : {kNameShort1, kNameShort2}) reset(modules::name[kind], name);
    reset(modules::icon[kind], kIconID);
}

// Linked processors would pass the recalled settings on to other channels, so the links rest meanwhile.
void suspendLinks(RecordOperation& recall, const Values& v, ChannelKind kind) {
    // Scratch places follow the order of kLinks, and restoreLinks walks them in the same order.
    int place = kFirstLink;
    for (const ByKind& links : kLinks) {
        const At at{links[kind], recall.channel};
        recall.scratch[place++] = v.get(at);
        // Only a link that is about to change is cleared. With 3 stored and 5 in the record it
        // becomes 0; with 3 in both it stays. A record without the value compares as unequal, so
        // the link is cleared then too.
        if (recall.incoming({at.module, kLink, 0}) != v.get(at)) v.set(at, 0);
    }
}
void restoreLinks(const RecordOperation& recall, const Values& v, ChannelKind kind) {
    int place = kFirstLink;
    for (const ByKind& links : kLinks) {
        const At at{links[kind], recall.channel};
        // The old link returns first, without rules, so that the rules of the next step see a
        // change from the old link to the recalled one and not from 0.
        v.set(at, recall.scratch[place++]);
        if (const auto incoming = recall.incoming({at.module, kLink, 0}))
            v.setWithRules(at, *incoming, recall.origin);
    }
}

// The second bus of a pair has its sends from the first, and pans that are linked have theirs from the input.
bool followsOtherSend(const Values& v, const ParamAddress& at) {
    for (const ChannelKind kind : {kMixes, kMatrices}) {
        // Buses count from 0, so an odd one is the second of its pair: the send to bus 1 is held
        // back while buses 0 and 1 are paired, the send to bus 0 never is.
        if (at.module == modules::inputSends[kind] && at.parameter >= kFirstSend) {
            const int bus = busOfSend(at.parameter);
            return bus & 1 && isPaired(v, kind, bus);
        }
        // One pan parameter stands for two buses: parameter 3 asks about the pair that begins with
        // bus 6.
        if (at.module == modules::inputSendPans[kind])
            return isPaired(v, kind, 2 * at.parameter) && v.isOn({modules::panLink[kind], 2 * at.parameter});
    }
    return false;
}

// The library keeps beside a channel how the buses were arranged that it feeds.
void copyBeside(const RecordOperation& store, Module from, Module to) {
    // Change::None leaves no marks, so these copies are not announced to observers or the console.
    Values(store.memory, Change::None).copyModule(from, to);
}
} // namespace

void recall::releaseKeyInCue(const RecordOperation& recall, ChangeKinds kinds) {
    // A console that has recalled this itself has released the cue too. Told late, it would lose a newer one.
    const Values v(recall.memory, kinds | Change::Observers | (recall.kinds & Change::Console));
    // Without a recall mark on the first input dynamics there is nothing to settle.
    if (!v.element(kInputDynamics1).HasChangeKinds(Change::Recall)) return;
    constexpr int lastWithKeyIn = 1;
    for (int input = 0; input < channelsOf(kInputs).count; ++input) {
        if (!v.isOn({kSetupCueKeyIn, input})) continue;
        // Types 0 and 1 keep the cue; from 2 on it is released.
        if (v.get({kInputDynamics1, input, kDynaType}) > lastWithKeyIn)
            v.setWithRules({kSetupCueKeyIn, input}, 0);
        return; // there is only one
    }
}

void recall::afterDynamics(RecordOperation& recall) { releaseKeyInCue(recall, recallKinds(recall.kinds)); }

void recall::storeInputChannel(RecordOperation& store) {
    copyBeside(store, kSceneSurroundMode, kBackupSurroundMode);
    copyBeside(store, kMixPair, kBackupMixPair);
    copyBeside(store, kMixBusType, kBackupMixBusType);
    copyBeside(store, kSetupSurrBusGroup, kBackupSurrBusGroup);
    copyBeside(store, kSetupSurrBusAssign, kBackupSurrBusAssign);
}

// The head amp is wherever the input was patched to.
void recall::afterStoringInputChannel(RecordOperation& store) {
    const Values v(store.memory, store.kinds);
    const auto headAmp = inpatchToVESKA(store.memory, v.get({kPatchInInput, store.channel}));
    // Amends the record, not the memory. Addresses within the record name the parameter second and
    // the instance last, and its single channel is instance 0 whichever input it came from. An
    // input without a head amp stores 0 for both values.
    store.amend({kInputHA, kHAPhantom, 0}, headAmp ? v.get(headAmp->phantom) : 0);
    store.amend({kInputHA, kHAGain, 0}, headAmp ? v.get(headAmp->gain) : 0);
}

void recall::beforeInputChannel(RecordOperation& recall) {
    const Values v(recall.memory, recallKinds(recall.kinds));
    const int input = recall.channel;
    // This change is meant to last: unlike pan mode, gang and links, the group isn't brought back
    // by afterInputChannel.
    v.setWithRules({kGroupID_Input, input}, 0, recall.origin);
    const At panMode{kInputPan, input, kPanMode}, attGang{kInputAttenuator, input, kAttGang};
    recall.scratch[kOwnPanMode] = v.get(panMode);
    recall.scratch[kOwnAttGang] = v.get(attGang);
    if (!isStereoInput(input)) {
        v.set(panMode, 0);
        v.set(attGang, 0);
    }
    suspendLinks(recall, v, kInputs);
    // Tells afterInputChannel that scratch is filled; without it nothing is restored.
    recall.saved = true;

    // The filter is used after this function has returned, so it holds copies. Head amps and links
    // are kept out because afterInputChannel deals with them. The initial entry also loses names
    // and icons; other entries lose the sends and pans that follow another one.
    recall.admits = [v, initial = recall.entry == kInitialEntry](const ParamAddress& at) {
        if (at.module == kInputHA || isLink(at.module)) return false;
        return initial ? !isNameOrIcon(at.module) : !followsOtherSend(v, at);
    };
}

void recall::afterInputChannel(RecordOperation& recall) {
    const Values v(recall.memory, recallKinds(recall.kinds));
    const int input = recall.channel;
    if (recall.saved) {
        // The channel's own pan mode and gang win over whatever the record has written meanwhile.
        v.set({kInputPan, input, kPanMode}, recall.scratch[kOwnPanMode]);
        v.set({kInputAttenuator, input, kAttGang}, recall.scratch[kOwnAttGang]);
        restoreLinks(recall, v, kInputs);
    }
    if (recall.entry == kInitialEntry) {
        if (v.isOn({kSetupPreference, kNominalFaders}))
            v.setWithRules({kInputFader, input}, kNominalLevel, recall.origin);
        // In the initial entry, sends to buses of the fixed level type are switched off.
        for (int mix = 0; mix < v.count(kMixBusType); ++mix)
            if (v.get({kMixBusType, mix}) == kFixedLevelBus)
                v.setWithRules({kInputToMix, input, sendParameter(mix, kSendOn)}, 0, recall.origin);
        resetNames(recall, v, kInputs);
    }
    updateVESKAFromPatch(v);
    // The filter kept these values from kInputHA; they go to kBackupInputHA under this input. A
    // record that lacks them changes nothing.
    if (recall.entry != kInitialEntry)
        for (const int p : {kHAPhantom, kHAGain})
            if (const auto stored = recall.incoming(paramAddress(kInputHA, p, 0)))
                v.setWithRules({kBackupInputHA, input, p}, *stored, recall.origin);
    releaseKeyInCue(recall, v.kinds);
}

namespace {
// The record kinds of output channels are numbered from the mixes on.
constexpr ChannelKind outputOf(const RecordOperation& operation) {
    // Kind 0 gives kMixes, so ChannelKind must list the outputs from there in the order of the
    // record kinds.
    return static_cast<ChannelKind>(kMixes + operation.kind);
}
} // namespace

void recall::storeOutputChannel(RecordOperation& store) {
    storeVariant(store);
    copyBeside(store, kMatrixPair, kBackupMatrixPair);
}

void recall::beforeOutputChannel(RecordOperation& recall) {
    const ChannelKind kind = outputOf(recall);
    suspendLinks(recall, Values(recall.memory, recallKinds(recall.kinds)), kind);
    recall.saved = true;
    // Links wait for restoreLinks. Names and icons are held back only for the initial entry; other
    // entries bring theirs.
    recall.admits = [initial = recall.entry == kInitialEntry](const ParamAddress& at) {
        return !isLink(at.module) && !(initial && isNameOrIcon(at.module));
    };
}

void recall::afterOutputChannel(RecordOperation& recall) {
    const Values v(recall.memory, recallKinds(recall.kinds));
    if (recall.saved) restoreLinks(recall, v, outputOf(recall));
    if (recall.entry == kInitialEntry) resetNames(recall, v, outputOf(recall));
}

void recall::storeVariant(RecordOperation& store) {
    // Kept once per library, under its number, so the next store in that library overwrites it.
    Values(store.memory, store.kinds).set({kBackupLibraryExtra, store.owner.number(), kVariant}, store.kind);
}
