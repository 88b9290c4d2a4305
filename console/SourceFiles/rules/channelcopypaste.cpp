#include "console/SourceFiles/rules/channelcopypaste.h"
#include "console/SourceFiles/rules/activity.h"
#include "console/SourceFiles/rules/channelkind.h"

namespace {
struct Settings {
    ByKind module;
    ParameterRange parameters = {};
    bool ownOnly = false; // the user's copying and clearing leave it alone
};
constexpr bool kOwnOnly = true;
constexpr ParameterRange kDynamicsSwitches{kDynaOn, kAutoOn}, kDynamicsValues{kDynaFilterOn, kDynaThreshold};

// In the order in which they are pasted.
constexpr Settings kSettings[] = {
    {{kNoModule, kMixPostToStereo}},
    {modules::stMonoLCR},
    {modules::lcr},
    {modules::fadeTime, single(kFadeLevelOn)},
    {modules::insert},
    {kInputDirectOut},
    {kInputPhase, {}, kOwnOnly},
    {modules::on},
    {kInputPan, single(kChannelPan)},
    {modules::balance},
    {modules::fader},
    {modules::attenuator, single(kAtt)},
    {kInputDyna1Link},
    {kInputDynamics1, kDynamicsSwitches},
    {kInputDynamics1, kDynamicsValues},
    {modules::dynamicsLink},
    {modules::dynamics, kDynamicsSwitches},
    {modules::dynamics, kDynamicsValues},
    {modules::eqLink.ofOutputs()},
    {kInputHPF},
    {modules::eq},
    {kInputSurround, single(kSurroundDirection)},
    {kInputSurround, {kSurroundLFE, kSurroundDivLink}},
    {kInputMute},
    {kInputDCA},
    {modules::toMatrix.ofOutputs()},
    {modules::toMatrixPan.ofOutputs()},
    {modules::toStereo},
    {modules::toMono},
    {modules::mute.ofOutputs()},
    {modules::dca.ofOutputs()},
    {kInputToMix},
    {kInputToMixPan},
    {kInputToMatrix},
    {kInputToMatrixPan},
    {modules::name.ofOutputs(), {}, kOwnOnly},
    {modules::icon.ofOutputs(), {}, kOwnOnly},
};
// Only a moved input takes these along.
constexpr Settings kPositionSettings[] = {
    {kGroupID_Input},
    {kRP_Input_Fader},
    {kPatchInInput},
    {kPatchInInsertInput},
    {kNameInputChannel},
    {kIconInputChannel},
    {kUK_Input_Processing, {kGuestKey, kCurrentKey}},
    {kUK_Input_On_Fad, {kGuestKey, kCurrentKey}},
    {kUK_HA, {kGuestKey, kCurrentKey}},
    {kSetupRecallSafeIn},
    {kSceneFocusRecallIn},
    {kSetupFaderStart},
    {kMuteSafeInput},
    {kBackupInputHA},
    {kBackupActiveInputOn},
    {kInputDynamics1, single(kDynaKeyIn)},
    {kInputDynamics2, single(kDynaKeyIn)},
};

constexpr int kLastFixedKeyIn = 5; // the later ones count from the channel
constexpr Module kSourcesOfOutputs[] = {kPatchOutOmniOutSrc, kPatchOutSlotOutSrc, kPatchOutRackSrc};

// What every source sends to a bus belongs to the bus as well.
struct Sends {
    Module module;
    std::optional<SendPart> part; // else the pan to its pair of buses
    int parameterFor(int bus) const { return part ? sendParameter(bus, *part) : bus / 2; }
};
constexpr Sends kMixSends[] = {
    {kInputToMix, kSendLevel}, {kInputToMix, kSendOn}, {kInputToMix, kSendPos}, {kInputToMixPan, {}}};
constexpr Sends kMatrixSends[] = {
    {kInputToMatrix, kSendLevel}, {kMixToMatrix, kSendLevel},  {kStereoToMatrix, kSendLevel},
    {kInputToMatrix, kSendOn},    {kInputToMatrix, kSendPos},  {kInputToMatrixPan, {}},
    {kMixToMatrix, kSendOn},      {kMixToMatrix, kSendPos},    {kMixToMatrixPan, {}},
    {kStereoToMatrix, kSendOn},   {kStereoToMatrix, kSendPos}, {kStereoToMatrixPan, {}}};

std::span<const Sends> sendsTo(int kind) {
    if (kind == kMixes) return kMixSends;
    return kind == kMatrices ? std::span<const Sends>(kMatrixSends) : std::span<const Sends>();
}

bool isKind(int kind) { return kind >= kInputs && kind <= kStereoOuts; }
bool isChannel(int kind, int channel) {
    return channel >= 0 && channel < channelsOf(ChannelKind(kind)).count;
}

// Every value of a channel that a slot keeps, always in the same order.
template <class Work> void forEachSetting(const Values& v, int kind, int slot, int channel, Work work) {
    const bool position =
        slot == CChannelCopyPaste::PositionSlot || slot == CChannelCopyPaste::PartnerPositionSlot;
    for (const Settings& row : position ? std::span<const Settings>(kPositionSettings) : kSettings) {
        const Module module = row.module[ChannelKind(kind)];
        if (module != kNoModule && (!row.ownOnly || slot != CChannelCopyPaste::UserSlot))
            row.parameters.forEach(v, module, [&](int p) { work(At{module, channel, p}, false); });
    }
    if (!position)
        for (const Sends& row : sendsTo(kind))
            for (int source = 0; source < v.count(row.module); ++source)
                work(At{row.module, source, row.parameterFor(channel)}, true);
}

bool isAmong(std::span<const Settings> rows, const ParamAddress& at, bool own = kOwnOnly) {
    const int kind = kChannelsOfModule[at.module];
    return isKind(kind) && std::ranges::any_of(rows, [&](const Settings& row) {
               return row.module[ChannelKind(kind)] == at.module && row.ownOnly <= own &&
                      row.parameters.contains(at.parameter);
           });
}

bool isStereo(int kind, int channel) {
    return kind == kStereoOuts || (kind == kInputs && isStereoInput(channel));
}
} // namespace

bool CChannelCopyPaste::isMoved(const ParamAddress& at) {
    return isAmong(kSettings, at) || isAmong(kPositionSettings, at);
}
bool CChannelCopyPaste::isPasted(const ParamAddress& at) { return isAmong(kSettings, at, !kOwnOnly); }

int CChannelCopyPaste::renumbered(const ParamAddress& at, int value, const std::function<int(int)>& placeOf) {
    const auto [module, parameter, instance] = at;
    const bool isKeyIn = (module == kInputDynamics1 || module == kInputDynamics2) && parameter == kDynaKeyIn;
    if (isKeyIn && value > kLastFixedKeyIn && placeOf(instance) != instance) return 1;
    if (!std::ranges::count(kSourcesOfOutputs, module)) return value;
    for (const int firstPort : {patches::DirectOuts, patches::InputInsertOuts})
        if (const int input = value - firstPort; input >= 0 && input < kFirstStereoInput)
            return firstPort + placeOf(input);
    return value;
}

void CChannelCopyPaste::announce(Operation operation, int kind, int a, int b) {
    if (operation == Moved) memory.marks.shifted(kind, a, b, isStereo(kind, a) ? 2 : 1);
    if (operation == Pasted || operation == Cleared)
        memory.marks.settingsReplaced(ChannelKind(kind), a, a + b - 1);
    memory.post(kChannelCopyPaste, Change::All, {operation, kind, a, b});
}

int CChannelCopyPaste::Copy(int kind, int channel, Slot slot, bool quiet) {
    if (!isKind(kind)) return WrongKind;
    if (!isChannel(kind, channel)) return WrongChannel;
    CapturedChannel& captured = captures[slot];
    captured.kind = kind;
    captured.values.clear();
    const Values v(memory, Change::None);
    forEachSetting(v, kind, slot, channel, [&](At at, bool) { captured.values.push_back(v.get(at)); });
    if (!quiet) announce(Copied, kind, channel, 1);
    return 0;
}

int CChannelCopyPaste::Paste(int kind, int first, int count, ChangeKinds kinds, Slot slot, bool noFilter,
                             bool quiet) {
    if (!isKind(kind)) return WrongKind;
    if (count < 1 || !isChannel(kind, first) || count > channelsOf(ChannelKind(kind)).count - first)
        return WrongChannel;
    const CapturedChannel& captured = captures[slot];
    if (captured.kind != kind) return WrongKind;

    constexpr int settingsFilter = 0, sendsFilter = 15;
    const Values v(memory, kinds);
    const bool filtered = !noFilter && (kind == kMixes || kind == kMatrices);
    const bool pasteSettings = !filtered || v.isOn({kSetupPasteFilterOut, settingsFilter});
    const bool pasteSends = !filtered || v.isOn({kSetupPasteFilterOut, sendsFilter});
    const bool position = slot == PositionSlot || slot == PartnerPositionSlot;
    for (int channel = first; channel < first + count; ++channel) {
        const std::int32_t* value = captured.values.data();
        forEachSetting(v, kind, slot, channel, [&](At at, bool send) {
            const std::int32_t stored = *value++;
            if (!(send ? pasteSends : pasteSettings)) return;
            if (position)
                v.set(at, stored);
            else
                v.setWithRules(at, stored, slot == UserSlot ? kRequested : kFromRule);
        });
    }
    if (!quiet) announce(Pasted, kind, first, count);
    return 0;
}

int CChannelCopyPaste::Clear(int kind, int first, int count, ChangeKinds kinds, bool quiet) {
    if (!isKind(kind)) return WrongKind;
    if (!isChannel(kind, first)) return WrongChannel;
    if (!quiet) announce(Cleared, kind, first, count); // while the settings are still there
    const Values v(memory, kinds);
    const int end = std::min<std::int64_t>(std::int64_t{first} + count, channelsOf(ChannelKind(kind)).count);
    for (int channel = first; channel < end; ++channel)
        forEachSetting(v, kind, UserSlot, channel, [&v](At at, bool send) {
            if (!send)
                v.setWithRules(at, v.element(at.module).GetInstanceDefault(at.index, at.parameter), kFromApi);
        });
    return 0;
}

// -- moving a channel --

namespace {
// The channels that a move concerns. One or two wide, they all go one step, and the moved one jumps to the
// far end.
struct MovedRange {
    int from, to;
    int width;

    int step() const { return from < to ? width : -width; }
    int first() const { return std::min(from, to); }
    int end() const { return std::max(from, to) + width; }
    bool contains(int channel) const { return channel >= first() && channel < end(); }
    // Where a channel of the range ends up.
    int placeOf(int channel) const {
        const int place = channel - step();
        return contains(place) ? place : to + (channel - from);
    }
};

void makeRoom(const Values& v, int kind, CChannelCopyPaste::Slot slot, const MovedRange& range) {
    for (int place = range.from; place != range.to; place += range.step())
        for (int side = 0; side < range.width; ++side) {
            std::vector<std::int32_t> values;
            forEachSetting(v, kind, slot, place + range.step() + side,
                           [&](At at, bool) { values.push_back(v.get(at)); });
            auto value = values.begin();
            forEachSetting(v, kind, slot, place + side, [&](At at, bool) { v.set(at, *value++); });
        }
}

// Outputs that carry a channel's direct out or insert out keep carrying it.
void renumberPatches(const Values& v, const MovedRange& range) {
    const auto placeOf = [&](int input) { return range.contains(input) ? range.placeOf(input) : input; };
    for (const Module module : kSourcesOfOutputs)
        for (int i = 0; i < v.count(module); ++i)
            for (int p = 0; p < v.parameters(module); ++p) {
                const int source = v.get({module, i, p});
                const int now = CChannelCopyPaste::renumbered(paramAddress(module, p, i), source, placeOf);
                if (now != source) v.setWithRules({module, i, p}, now);
            }
}

// The selected channel stays selected, wherever it was moved.
void reselect(const Values& v, ChannelKind kind, const MovedRange& range) {
    const int number = channelsOf(kind).firstSelection;
    const auto follow = [&](int parameter, int first) {
        const At selected{kBackupKeySelect, 0, parameter};
        const int channel = v.get(selected) - first;
        if (range.contains(channel)) v.set(selected, first + range.placeOf(channel));
    };
    follow(kKeySelectSelCh, number);
    if (kind == kInputs) return follow(kKeySelectIn, number);
    follow(kKeySelectOut, number - channelsOf(kMixes).firstSelection);
    if (kind == kMixes) follow(kKeySelectMix, 0);
    if (kind == kMatrices) follow(kKeySelectMatrix, 0);
}

// A pair of stereo inputs without a group of its choice belongs to the group of its place.
void returnStereoGroups(const Values& v) {
    for (int input = kFirstStereoInput; input < channelsOf(kInputs).count; ++input)
        if (v.get({kGroupID_Input, input & ~1}) >= kFirstStereoGroup)
            v.set({kGroupID_Input, input}, ownGroupOf(input));
}

void repairKeyIns(const Values& v, const MovedRange& range) {
    for (int channel = range.first(); channel < range.end(); ++channel)
        for (const Module dynamics : {kInputDynamics1, kInputDynamics2})
            if (v.get({dynamics, channel, kDynaKeyIn}) > kLastFixedKeyIn)
                v.set({dynamics, channel, kDynaKeyIn}, 1);
}
} // namespace

int CChannelCopyPaste::Move(int kind, int from, int to, ChangeKinds kinds, bool quiet) {
    if (!isKind(kind)) return WrongKind;
    if (!isChannel(kind, from) || !isChannel(kind, to) || isStereo(kind, from) != isStereo(kind, to))
        return WrongChannel;
    const bool pair = isStereo(kind, from);
    const MovedRange range = pair ? MovedRange{from & ~1, to & ~1, 2} : MovedRange{from, to, 1};
    if (range.from == range.to || !isChannel(kind, range.end() - 1)) return WrongChannel;

    const Values v(memory, kinds);
    const auto moveAll = [&](Slot slot, Slot partnerSlot) {
        Copy(kind, range.from, slot, Quiet);
        if (pair) Copy(kind, range.from + 1, partnerSlot, Quiet);
        makeRoom(v, kind, slot, range);
        Paste(kind, range.to, 1, kinds, slot, true, Quiet);
        if (pair) Paste(kind, range.to + 1, 1, kinds, partnerSlot, true, Quiet);
    };
    moveAll(PositionSlot, PartnerPositionSlot);
    moveAll(MovedSlot, MovedPartnerSlot);
    updateAllActiveOnMirrors(v);
    reselect(v, ChannelKind(kind), range);

    if (kind == kInputs) renumberPatches(v, range);
    copyNewlyLinkedFromLeaders(v, readSelectorMasks());
    if (kind == kInputs) {
        if (pair) returnStereoGroups(v);
        repairKeyIns(v, range);
    }
    if (!quiet) announce(Moved, kind, range.from, range.to);
    return 0;
}
