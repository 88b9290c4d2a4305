#pragma once

#include "console/SourceFiles/memorytypes.h"
#include "schema/parameters.h"

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

class CMixerMemory;
class Values;

// What link groups share: kSelectorMask and kMixMatrixSelectorMask of kGroupSelectorMask.
struct LinkMasks {
    std::uint32_t selector = 0;
    std::uint32_t sends = 0;

    // of selector; with EQ go attenuator and HPF
    enum Category : std::uint32_t {
        HeadAmp = 0x01,
        Dynamics1 = 0x02,
        Dynamics2 = 0x04,
        EQ = 0x08,
        On = 0x10,
        Fader = 0x20,
        Insert = 0x40,
        DirectOut = 0x80,
        Always = 0x3FFFFFFF,
    };

    // of sends: parts of a send in the low bits, then a bit for each bus
    static constexpr std::uint32_t MixParts = 0x3, MatrixParts = 0xC;
    static constexpr std::uint32_t LevelParts = 0x5, OnParts = 0xA;
    static constexpr std::uint32_t MixBuses = 0xFFFF0, MatrixBuses = 0xFF00000;
    static constexpr std::uint32_t mixBus(int bus) { return 0x10u << bus; }
    static constexpr std::uint32_t matrixBus(int bus) { return 0x100000u << bus; }
    // The buses that stand beside these, each pair's other one.
    static constexpr std::uint32_t besides(std::uint32_t buses) {
        constexpr std::uint32_t firstOfPairs = (MixBuses | MatrixBuses) & 0x55555555;
        return (buses & firstOfPairs) << 1 | (buses >> 1 & firstOfPairs);
    }
};

// The channels that took over a change; none when no value changed.
class Followers {
public:
    const std::uint8_t* begin() const { return channels.data(); }
    const std::uint8_t* end() const { return channels.data() + count; }
    bool refused() const { return isRefused; }

    void add(int channel) { channels[count++] = channel; }
    static Followers refusal() {
        Followers none;
        none.isRefused = true;
        return none;
    }

private:
    std::array<std::uint8_t, 56> channels;
    std::uint8_t count = 0;
    bool isRefused = false;
};

// Link groups of input channels, and copying, pasting, moving and clearing a channel.
class CChannelCopyPaste {
public:
    explicit CChannelCopyPaste(CMixerMemory& memory)
        : memory(memory) {}

    // -- link groups: kGroupID 1 to 30, of which the stereo inputs own the last four --

    // Gives a change that is not stored yet to the other members of the channel's group, without running
    // their rules. In a relative group faders keep their distances from the values in kRP_Input_Fader, and a
    // head amp moves by the same step; when a member can't go so far the step, and with it the change, gets
    // smaller. Refused when no step is left.
    Followers PropagateToGroup(const Values&, ParamRecord& change);

    // A channel enters a group, or leaves for 0, and takes over what the group shares. The caller stores the
    // number.
    void joinLinkGroup(const Values&, ParamRecord& change);
    // Distances are measured anew from the present faders: of one group, or with 0 of all.
    void resetRelativeBaselines(const Values&, int group, int alsoChannel = -1);
    // In every group the member with the lowest number gives the others what the masks name.
    void copyNewlyLinkedFromLeaders(const Values&, const LinkMasks&);
    LinkMasks readSelectorMasks() const;

    // -- channels, by ChannelKind; they return 0 or one of these codes --

    enum Result { WrongKind = -995, WrongChannel = -997 };
    enum Operation { Copied, Pasted, Moved, Cleared };
    // Where captured settings are kept; only the first is the user's.
    enum Slot { UserSlot, MovedSlot, MovedPartnerSlot, PositionSlot, PartnerPositionSlot, SlotCount };
    static constexpr bool Quiet = true; // posts no event

    int Copy(int kind, int channel, Slot slot = UserSlot, bool quiet = false);
    int Paste(int kind, int first, int count, ChangeKinds kinds, Slot slot = UserSlot, bool noFilter = false,
              bool quiet = false);
    // The channels between make room.
    int Move(int kind, int from, int to, ChangeKinds kinds, bool quiet = false);
    int Clear(int kind, int first, int count, ChangeKinds kinds, bool quiet = false);
    // Whether a value of a channel goes with it to another place, and whether the user's pasting and clearing
    // replace it.
    static bool isMoved(const ParamAddress& at);
    static bool isPasted(const ParamAddress& at);
    // A value that was set while some inputs had other places, and may name them by their numbers.
    static int renumbered(const ParamAddress& at, int value, const std::function<int(int)>& placeOf);

private:
    struct CapturedChannel {
        static constexpr int Empty = -1;
        int kind = Empty;
        std::vector<std::int32_t> values;
    };

    void copyLinkedParameters(const Values&, const LinkMasks&, int destination, int source);
    int findFirstGroupMember(int group) const;
    bool isRelative(int group) const;
    bool isJoining(int channel) const {
        return channel == m_excludeFromPresentGroup[0] || channel == m_excludeFromPresentGroup[1];
    }
    void announce(Operation, int kind, int a, int b);

    CMixerMemory& memory;
    std::array<int, 2> m_excludeFromPresentGroup = {-1, -1}; // left alone while they join a group
    std::array<CapturedChannel, SlotCount> captures;
};
