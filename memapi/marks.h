#pragma once

#include "memapi/address.h"
#include "memapi/channelkinds.h"

#include <array>
#include <bitset>
#include <optional>
#include <span>

class IMemAPI;

// Knows which channel, bus or library entry stands under which number.
//
// A number isn't a name: somebody else may give it to another thing at any time. So each thing has a mark
// that nothing else ever had, and keeps it under all the numbers that it gets. Whoever remembers a number
// beyond the present operation remembers the mark with it and asks, in the same hold of the API lock in which
// he acts. So nobody has to be told in time. Whoever gives things other numbers says so here, where he does
// it.
class Marks {
public:
    using Mark = std::uint32_t; // 0 is nothing's

    // Things are numbered within their space: channels by ChannelKind, entries by library.
    static constexpr int ofChannels(ChannelKind kind) { return kind; }
    static constexpr int ofEntries(int library) { return kDCAs + 1 + library; }

    Marks();

    Mark at(int space, int number) const;
    int placeOf(int space, Mark mark) const; // -1 when it is gone

    // The owners of a value: a channel, and of a send also the bus.
    struct Owners {
        Mark channel = 0, bus = 0, secondBus = 0; // one pan goes to two buses
        Mark settings = 0;                        // another after theirs were replaced as a whole

        bool operator==(const Owners&) const = default;
    };
    Owners ownersOf(const ParamAddress& at) const;
    // Where that value stands now; nothing when its channel or bus is gone.
    std::optional<ParamAddress> find(ParamAddress at, const Owners& its) const;
    // Changes whenever any channel gets another place or is replaced.
    Mark channelsAsAWhole() const { return channels; }
    // Whether another channel's value has come there since channelsAsAWhole() was `then`. What feeds a port
    // is named by its number, and so belongs to them all.
    bool isOthersSince(const ParamAddress& at, Mark then) const;

    // Where the entry stands whose values are live, by the number that the console calls it; -1 when it is
    // gone.
    int placeOfLive(int library, int called) const;
    // Changes whenever an entry is stored or loaded there as a whole.
    Mark contentsAt(int space, int number) const;
    // Whether the channel or rack in this parameter of the selection was last chosen by somebody else.
    bool isOthersSelection(int parameter) const { return othersSelections.test(std::size_t(parameter)); }

    static const Marks* of(const IMemAPI& memory); // null in a memory without

    // -- whoever changes the numbers --
    // The place first + i now has what was at from[i].
    void moved(int space, int first, std::span<const int> from);
    // A channel or an entry, or two side by side, went to another place, and those between have closed up.
    void shifted(int space, int from, int to, int width = 1);
    void replaced(int space, int first, int last);                // others stand there now
    void settingsReplaced(ChannelKind kind, int first, int last); // the same channels, made anew
    void contentsReplaced(int space, int number);                 // of an entry that stays the same to others
    // What stands there is still what stood there `before`, whatever was said since.
    void stayed(int space, int number, const Marks& before);
    // Entries are about to change at the console. Until the next recall or store, it goes on calling the one
    // whose values are live as it does now.
    void keepLive(int library, int called);
    void selected(int parameter, bool byOthers) { othersSelections.set(std::size_t(parameter), byOthers); }
    // The console was told another number for the entry whose values are live.
    void callLive(int library, int called) { live.at(std::size_t(library)).called = called; }

private:
    static constexpr int Spaces = 16, Numbers = 320;
    struct Thing {
        Mark mark = 0;
        Mark settings = 0; // the channels as a whole when they were replaced; of an entry, its contents
        Mark arrived = 0;  // the channels as a whole when this came here, or its settings did
    };
    Thing thing(int space, int number) const;
    // Of a value: the channel, and the one or two buses that a send goes to.
    std::array<Thing, 3> thingsBehind(const ParamAddress& at) const;

    struct Live {
        Mark values = 0, entry = 0;
        int called = 0;
    };
    bool isKept(int library, int called) const;

    std::array<std::array<Thing, Numbers>, Spaces> things;
    std::array<Live, Spaces - kDCAs - 1> live; // by library
    Mark channels;
    std::bitset<64> othersSelections; // by parameter
};

// A thing that somebody remembers, whatever number it gets. In a memory without marks it keeps its number.
class Held {
public:
    Held() = default; // nothing
    Held(IMemAPI& memory, int space, int number);

    std::optional<int> place() const; // now
    // Something else has been stored there since, which belongs to whoever did it.
    bool isOverwritten() const;

private:
    IMemAPI* memory = nullptr;
    int space = 0, number = 0; // which it had then
    Marks::Mark mark = 0, contents = 0;
};
