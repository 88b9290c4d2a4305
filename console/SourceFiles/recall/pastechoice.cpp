/*
 * Plans a global paste as a list of writes, without changing either scene. For the requested kind,
 * a range of modules is walked value by value, and a handler decides on each from the chosen
 * channels, the filter items and the pairing in the receiving scene. A value that passes is queued
 * as copied, sometimes with a second write for the other half of a pair or a 0 that breaks a link.
 * Handlers share nothing but this queue, whose order counts: where a place occurs twice, the later
 * write wins.
 */
#include "console/SourceFiles/recall/pastechoice.h"

#include "memapi/vocabulary.h"

namespace {
// The instances of kSetupGlobalPasteFilterIn and ...Out.
enum Item {
    // As a filter item it lets every module through that passes doesn't rule out. As a result of
    // itemOf it means that a module has no item of its own.
    kAll,
    kAttenuatorItem,
    kEQItem,
    kDynamics1Item,
    kDynamics2Item, // and those of outputs
    // Number 5 is left out. The items are instance numbers of the filter modules, so none may
    // shift.
    kFaderItem = 6,
    kOnItem,
    kPanItem,
    kInsertItem,
    kMixSendItem,
    kMixSendOnItem,
    kMatrixSendItem,
    kMatrixSendOnItem,
    kNameItem,
    kSendsToOutputsItem, // what all channels send to the chosen outputs
    kHeadAmpItem,
    kPatchItem,
    // This is 18, which puts mix 3 at item 21 and the first matrix at 34.
    kFirstMixItem, // one for each bus
    kFirstMatrixItem = kFirstMixItem + 16
};
constexpr Module kIn = kSetupGlobalPasteFilterIn, kOut = kSetupGlobalPasteFilterOut;

template <class... Modules> constexpr bool isOneOf(Module module, Modules... modules) {
    return ((module == modules) || ...);
}

// Pairs and links stay those of the scene.
constexpr bool isNeverPasted(Module module) {
    // What counts is whether a kind is found, not which one. passes asks this before kAll, so even
    // a paste of everything leaves these modules alone.
    return modules::pair.kindOf(module) || modules::dynamicsLink.kindOf(module) ||
           modules::eqLink.kindOf(module);
}

constexpr int itemOf(Module module) {
    constexpr std::pair<ByKind, Item> items[] = {
        {modules::insert, kInsertItem},
        {modules::on, kOnItem},
        {kInputPan, kPanItem},
        {modules::balance, kPanItem},
        {modules::fader, kFaderItem},
        {modules::attenuator, kAttenuatorItem},
        {kInputDyna1Pair, kDynamics1Item},
        {kInputDynamics1, kDynamics1Item},
        {modules::dynamicsPair, kDynamics2Item},
        {modules::dynamics, kDynamics2Item},
        {kInputHPF, kEQItem},
        {modules::eq, kEQItem},
    };
    for (const auto& [modules, item] : items)
        if (modules.kindOf(module)) return item;
    // Modules that aren't in the table, such as kInputMS or kInputSurround, are pasted only with
    // kAll.
    return kAll;
}

// The flag that makes the dynamics of two channels work as one.
constexpr Module pairOfDynamics(Module dynamics) {
    if (dynamics == kInputDynamics1) return kInputDyna1Pair;
    const auto kind = modules::dynamics.kindOf(dynamics);
    // outputSetting relies on kNoModule to recognize modules that are no dynamics.
    return kind ? modules::dynamicsPair[*kind] : kNoModule;
}

std::optional<ChannelKind> outputOf(Module module) {
    // The ranges depend on the order of the Module values. Modules outside of them are named one
    // by one, and a new one has to be added here or output will skip it.
    if ((module >= kMixPostToStereo && module <= kMixDCA) ||
        isOneOf(module, kMixPair, kMixBusType, kMixFromInPanLink))
        return kMixes;
    if ((module >= kMatrixFadeTime && module <= kMatrixDCA) ||
        isOneOf(module, kMatrixPair, kMatrixBusType, kMatrixFromInPanLink))
        return kMatrices;
    if (module >= kStereoPair && module <= kStereoDCA) return kStereoOuts;
    return {};
}

// The sends and pans of all channels to a kind of buses.
struct Sends {
    Module module;
    ChannelKind from, to;
    // Decides how a parameter is read: with pan it stands for two buses, 2 * p and 2 * p + 1,
    // otherwise for one part of the send to a single bus.
    bool pan;
};
constexpr Sends kSends[] = {
    {kInputToMix, kInputs, kMixes, false},
    {kInputToMixPan, kInputs, kMixes, true},
    {kInputToMatrix, kInputs, kMatrices, false},
    {kInputToMatrixPan, kInputs, kMatrices, true},
    {kMixToMatrix, kMixes, kMatrices, false},
    {kMixToMatrixPan, kMixes, kMatrices, true},
    {kStereoToMatrix, kStereoOuts, kMatrices, false},
    {kStereoToMatrixPan, kStereoOuts, kMatrices, true},
};

const Sends* sendsOf(Module module) {
    for (const Sends& row : kSends)
        if (row.module == module) return &row;
    return nullptr;
}

class PasteChoice {
public:
    PasteChoice(const Values& v, const IncomingScene& copied)
        : v(v)
        , copied(copied) {}

    std::vector<PastedValue> of(CGlobalPaste::Kind kind) {
        switch (kind) {
        case CGlobalPaste::Inputs:
            forModules(kInputPair, kInputToMatrixPan, &PasteChoice::input);
            // These units don't belong to channels by index, so all of them are taken, whichever
            // inputs are chosen.
            if (isOn(kIn, kHeadAmpItem)) forModules(kVESKA, kVESKA, &PasteChoice::paste);
            break;
        case CGlobalPaste::Outputs:
            forModules(kMixPair, kStereoDCA, &PasteChoice::output);
            break;
        case CGlobalPaste::RacksAndDCAs:
            forModules(kDCAMute, kPEQ, &PasteChoice::rackOrDCA);
            break;
        case CGlobalPaste::PatchesAndNames:
            forModules(kPatchInInput, kIconStereoChannel, &PasteChoice::patchOrName);
            break;
        }
        // Empties the member, so an object is good for one call.
        return std::move(writes);
    }

private:
    // Includes last. Instances are the innermost loop, so both halves of a pair come one after the
    // other for the same parameter.
    void forModules(int first, int last, void (PasteChoice::*choose)(At)) {
        for (int module = first; module <= last; ++module)
            for (int p = 0; p < v.parameters(Module(module)); ++p)
                for (int i = 0; i < v.count(Module(module)); ++i) (this->*choose)({Module(module), i, p});
    }

    void paste(At at) { write(at, copied.get(at)); }
    void write(At at, std::int32_t value) { writes.push_back({at, value}); }
    bool isChosen(ChannelKind kind, int index) const { return v.isOn(pasteSwitch(kind, index)); }
    bool isOn(Module filter, int item) const { return v.isOn({filter, item}); }

    bool passes(At at, Module filter) const {
        if (isNeverPasted(at.module)) return false;
        return isOn(filter, kAll) || (itemOf(at.module) != kAll && isOn(filter, itemOf(at.module)));
    }

    // -- sends --

    bool isFixedBus(ChannelKind buses, int bus) const {
        // The type is that of the receiving scene, not of the copied one.
        return v.get({modules::busType[buses], bus}) == kFixedLevelBus;
    }

    // Paired buses are chosen together.
    bool passesBus(ChannelKind buses, int bus, Module filter) const {
        const int first = buses == kMixes ? kFirstMixItem : kFirstMatrixItem;
        const auto partner = pairedWith(v, buses, bus);
        // With mixes 4 and 5 paired, item 22 alone lets the sends to both through.
        return isOn(filter, first + bus) || (partner && isOn(filter, first + *partner));
    }

    void pasteSend(At at, const Sends& sends, Module filter) {
        const int bus = busOfSend(at.parameter);
        const bool on = partOfSend(at.parameter) == kSendOn;
        // Parameters below kFirstSend, kFollowPan among them, belong to the channel and not to a
        // bus, so no bus or send item can choose them.
        if (at.parameter < kFirstSend) {
            if (isOn(filter, kAll) && filter == kIn) paste(at);
            return;
        }
        // A bus of fixed level takes nothing but the switch of a send.
        if (!on && isFixedBus(sends.to, bus)) return;
        const bool toOutputs = filter == kOut && isOn(kOut, kSendsToOutputsItem);
        const int item = sends.to == kMixes ? (on ? kMixSendOnItem : kMixSendItem)
                                            : (on ? kMatrixSendOnItem : kMatrixSendItem);
        if (!isOn(filter, kAll) && !toOutputs && !(isOn(filter, item) && passesBus(sends.to, bus, filter)))
            return;

        // A pair of buses has the sends of its first one.
        const bool paired = isPaired(v, sends.to, bus);
        // For paired buses 6 and 7 the value of 6 is written to both. Without this return 7 would
        // also plan its own value.
        if (paired && bus & 1) return;
        paste(at);
        if (paired) write({at.module, at.index, twinSend(at.parameter)}, copied.get(at));
    }

    void pastePan(At at, const Sends& sends, Module filter) {
        // Parameter 3 is the pan between buses 6 and 7. The type of the first one speaks for both.
        const int bus = 2 * at.parameter;
        if (isFixedBus(sends.to, bus)) return;
        const bool toOutputs = filter == kOut && isOn(kOut, kSendsToOutputsItem);
        if (!isOn(filter, kAll) && !toOutputs) {
            const bool follows =
                sends.module == kInputToMixPan && copied.isOn({kInputToMix, at.index, kFollowPan});
            // A pan that follows the channel's own needs the pan item in addition to the send
            // item.
            if (follows && !isOn(filter, kPanItem)) return;
            if (!isOn(filter, sends.to == kMixes ? kMixSendItem : kMatrixSendItem)) return;
            if (!passesBus(sends.to, bus, filter) && !passesBus(sends.to, bus + 1, filter)) return;
        }
        paste(at);
    }

    // -- inputs --

    void input(At at) {
        if (!isChosen(kInputs, at.index)) return;
        // True also for channels that aren't paired. Values that only make sense for two channels
        // are then held back.
        const bool alone = !isChosen(kInputs, at.index ^ 1);
        const int p = at.parameter;
        switch (at.module) {
        case kInputHA: // the amp is not where the channel is
            return;
        case kInputPhase:
            if (isOn(kIn, kAll) || isOn(kIn, kHeadAmpItem)) paste(at);
            return;
        case kInputFadeTime:
            if (p != kFadeLevelOn) return;
            break;
        case kInputMS:
        case kInputDyna1Pair:
        case kInputDyna2Pair:
            // This also keeps the copied flag from undoing the 0 that releaseDynamics plans.
            if (alone) return;
            break;
        case kInputAttenuator:
            if (alone && p == kAttGang) return;
            break;
        case kInputSurround:
            if (alone && (p == kSurroundLink || p == kSurroundPattLink)) return;
            break;
        case kInputPan:
            if (alone) return p == kPanMode ? void() : loneInputPan(at);
            break;
        case kInputToMixPan:
            if (alone && (v.isOn({kInputToMix, at.index, kFollowPan}) ||
                          v.isOn({kInputToMix, at.index ^ 1, kFollowPan})))
                return loneInputPan(at);
            break;
        case kInputDynamics1:
        case kInputDynamics2:
            // Asks passes first, so that a pair is not broken up when the filter keeps the
            // dynamics out anyway.
            if (alone && passes(at, kIn)) releaseDynamics(at.module, at.index);
            break;
        default:
            break;
        }
        if (const Sends* const sends = sendsOf(at.module))
            sends->pan ? pastePan(at, *sends, kIn) : pasteSend(at, *sends, kIn);
        else if (passes(at, kIn))
            paste(at);
    }

    // The pan of one half of a pair. As a balance it is that of both.
    void loneInputPan(At at) {
        const At mode{kInputPan, at.index, kPanMode};
        const bool isBalance = copied.get(mode) == kBalanceMode;
        // The mode itself isn't pasted for a lone channel, so a pan is of use only if both scenes
        // have a balance here or neither has.
        if (isBalance != (v.get(mode) == kBalanceMode)) return;
        // The size shows afterwards whether the filter let the value through. Only then does the
        // neighbour get one.
        const std::size_t before = writes.size();
        if (const Sends* const sends = sendsOf(at.module))
            pastePan(at, *sends, kIn);
        else if (passes(at, kIn))
            paste(at);
        if (isBalance && writes.size() > before)
            write({at.module, at.index ^ 1, at.parameter}, copied.get({kInputPan, at.index, kChannelPan}));
    }

    // Dynamics that work as one can't have settings of two scenes.
    void releaseDynamics(Module dynamics, int index) {
        // Planned once for every parameter of the dynamics, which does no harm, as the value is 0
        // each time.
        for (const int each : {index, index ^ 1}) write({pairOfDynamics(dynamics), each}, 0);
    }

    // -- outputs --

    void output(At at) {
        if (const Sends* const sends = sendsOf(at.module)) {
            const int bus = sends->pan ? 2 * at.parameter : busOfSend(at.parameter);
            // One pan lies between two buses, so choosing one of them isn't enough.
            const bool toBoth = isChosen(sends->to, bus) && isChosen(sends->to, bus ^ 1);
            const bool toChosen = sends->pan
                                      ? toBoth && !(sends->module == kInputToMixPan &&
                                                    v.isOn({kInputToMix, at.index, kFollowPan}))
                                      : at.parameter >= kFirstSend &&
                                            (isChosen(sends->to, bus) ||
                                             (isPaired(v, sends->to, bus) && isChosen(sends->to, bus ^ 1)));
            // A mix or stereo output that is chosen brings its own sends, by the usual items.
            // Inputs are no outputs, so their sends come only by way of the chosen bus.
            const bool fromChosen = sends->from != kInputs && isChosen(sends->from, at.index);
            if (fromChosen || (toChosen && isOn(kOut, kSendsToOutputsItem)))
                sends->pan ? pastePan(at, *sends, kOut) : pasteSend(at, *sends, kOut);
            return;
        }
        if (const auto kind = outputOf(at.module); kind && isChosen(*kind, at.index))
            outputSetting(at, *kind);
    }

    void outputSetting(At at, ChannelKind kind) {
        const auto partner = partnerOf(kind, at.index);
        const bool both = partner && isChosen(kind, *partner);
        // These settings concern both halves and are dropped unless both are chosen.
        const bool ofPair = at.module == modules::balance[kind] ||
                            isOneOf(at.module, kMixDynaPair, kMatrixDynaPair, kStereoDynaPair);
        if (!passes(at, kOut) || (ofPair && !both)) return;
        if (at.module == kMixFadeTime && at.parameter != kFadeLevelOn) return;

        const bool paired = isPaired(v, kind, at.index);
        const std::int32_t value = copied.get(at);
        // Within a pair the gang can be switched on by a paste, but not off.
        if (paired && at.module == modules::attenuator[kind] && at.parameter == kAttGang && value != 1)
            return;
        if (partner && !both && pairOfDynamics(at.module) != kNoModule) releaseDynamics(at.module, at.index);
        // Two that were single become a pair with the settings of the first.
        const bool fromFirst = paired && both && !ofPair && !copied.isOn({modules::pair[kind], at.index});
        // The write for the even one has already covered this one.
        if (fromFirst && at.index & 1) return;
        write(at, value);
        // If mix 3 alone is chosen and paired with 2, its value goes to 2 as well, so that the
        // pair stays alike.
        if (fromFirst || (paired && !both)) write({at.module, *partner, at.parameter}, value);

        if (at.module == modules::busType[kind] && value == kFixedLevelBus && both) {
            const Module sends = modules::inputSends[kind];
            // When two buses change to a fixed level, the position of each input's send to them is
            // set to 0.
            for (int i = 0; i < v.count(sends); ++i)
                for (const int bus : {at.index, *partner}) write({sends, i, sendParameter(bus, kSendPos)}, 0);
        }
    }

    // -- the others --

    void rackOrDCA(At at) {
        const auto isRackChosen = [this](int rack) {
            // The DCAs come first in this selection and the racks behind them, so rack 0 has the
            // index that equals the number of DCAs.
            return v.isOn({kSetupGlobalPasteChSelOthers, channelsOf(kDCAs).count + rack});
        };
        const auto typeOf = [this](int rack) { return copied.get({kRackMount, rack, kRackMountType}); };
        switch (at.module) {
        case kDCAMute:
        case kDCAFadeTime:
        case kDCAFader:
        case kDCAAssignNum:
        case kDCAName:
            if (isChosen(kDCAs, at.index)) paste(at);
            return;
        case kRackMount:
            if (isRackChosen(at.index)) paste(at);
            return;
        case kPEQ:
            // Settings are taken only if the copied scene had such a unit in this rack; otherwise
            // they would belong to nothing that was mounted.
            if (isRackChosen(at.index) && typeOf(at.index) == kParametricEQ) paste(at);
            return;
        case kEffect: {
            // Effects are counted from their own first rack, the selection and the mounts from the
            // first of all.
            const int rack = at.index + kFirstEffectRack;
            const bool ofUnit = at.parameter == kEffectMode || at.parameter == kEffectUtility ||
                                at.parameter == kEffectReserved;
            if (!ofUnit && isRackChosen(rack) && typeOf(rack) == kInternalEffect) paste(at);
            return;
        }
        case kGEQ: {
            const bool graphic = holdsGEQ(typeOf(at.index));
            if (at.parameter == kGEQType || !isRackChosen(at.index) || !graphic) return;
            if (isRackChosen(at.index ^ 1)) return paste(at);
            // Linked to the other one it would change with it.
            for (const int each : {at.index, at.index ^ 1}) write({kGEQ, each, kGEQLink}, 0);
            // The copied link is left out, as it would come after the 0 and could switch the link
            // on again.
            if (at.parameter != kGEQLink) paste(at);
            return;
        }
        default:
            return;
        }
    }

    void patchOrName(At at) {
        const bool ofInputs =
            isOneOf(at.module, kPatchInInput, kPatchInInsertInput, kNameInputChannel, kIconInputChannel);
        const bool isName = isOneOf(at.module, kNameInputChannel, kIconInputChannel) ||
                            (at.module >= kNameMixModule && at.module <= kIconStereoChannel);
        const bool isCascade = at.module >= kPatchInCascadeMix && at.module <= kPatchInCascadeCue;
        // No channel selection is asked here: the item of the filter brings the names or patches
        // of all channels on its side.
        if (isCascade || !isOn(ofInputs ? kIn : kOut, isName ? kNameItem : kPatchItem)) return;
        paste(at);

        // An equalizer is there to be heard.
        const auto kind = modules::insertPatch.kindOf(at.module);
        // Each rack has two outs, so port 5 belongs to rack 2. A negative port is a source that
        // comes before the racks.
        const int port = copied.get(at) - patches::RackOuts;
        // The mount is read from the receiving scene, since this kind of paste doesn't bring any
        // racks.
        if (kind && port >= 0 && holdsGEQ(v.get({kRackMount, port / 2, kRackMountType})))
            write({modules::insert[*kind], at.index, kInsertOn}, 1);
    }

    const Values& v;
    const IncomingScene& copied;
    std::vector<PastedValue> writes;
};
} // namespace

// Tells only what the filter allows, not whether any input is chosen.
bool pastesHeadAmps(const Values& v) { return v.isOn({kIn, kAll}) || v.isOn({kIn, kHeadAmpItem}); }

std::vector<PastedValue> choosePastedValues(const Values& v, const IncomingScene& copied,
                                            CGlobalPaste::Kind kind) {
    return PasteChoice(v, copied).of(kind);
}
