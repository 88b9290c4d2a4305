#include "memapi/marks.h"

#include "memapi/livemark.h"
#include "memapi/modulechannels.h"
#include "memapi/stdimemapi.h"
#include "memapi/vocabulary.h"
#include "platform/online.h"

#include <algorithm>
#include <atomic>

namespace {

// Also of those before a memory was built anew.
Marks::Mark newMark() {
    static std::atomic<Marks::Mark> last = 0;
    return ++last;
}

struct Buses {
    ChannelKind kind;
    bool arePaired; // a parameter for two of them
};
std::optional<Buses> busesBehind(int module) {
    if (const auto kind = modules::inputSends.kindOf(module)) return Buses{*kind, false};
    if (const auto kind = modules::inputSendPans.kindOf(module)) return Buses{*kind, true};
    if (modules::toMatrix.kindOf(module)) return Buses{kMatrices, false};
    if (modules::toMatrixPan.kindOf(module)) return Buses{kMatrices, true};
    return {};
}

} // namespace

const Marks* Marks::of(const IMemAPI& memory) {
    const auto* const api = dynamic_cast<const StdIMemAPI*>(&memory);
    return api ? api->marks() : nullptr;
}

Marks::Marks()
    : channels(newMark()) {
    for (auto& space : things)
        for (Thing& each : space) each = {newMark()};
}

Marks::Thing Marks::thing(int space, int number) const {
    const bool exists = space >= 0 && space < Spaces && number >= 0 && number < Numbers;
    return exists ? things[std::size_t(space)][std::size_t(number)] : Thing{};
}

Marks::Mark Marks::at(int space, int number) const { return thing(space, number).mark; }

int Marks::placeOf(int space, Mark mark) const {
    if (space < 0 || space >= Spaces || !mark) return -1;
    const auto& all = things[std::size_t(space)];
    const auto found = std::ranges::find(all, mark, &Thing::mark);
    return found == all.end() ? -1 : int(found - all.begin());
}

std::array<Marks::Thing, 3> Marks::thingsBehind(const ParamAddress& at) const {
    if (at.module >= kModuleCount) return {};
    std::array<Thing, 3> all{thing(kChannelsOfModule[at.module], at.instance)};
    if (const auto buses = busesBehind(at.module)) {
        const int number = buses->arePaired ? 2 * at.parameter : busOfSend(at.parameter);
        all[1] = thing(buses->kind, number);
        if (buses->arePaired) all[2] = thing(buses->kind, number + 1);
    }
    return all;
}

Marks::Owners Marks::ownersOf(const ParamAddress& at) const {
    const auto [channel, bus, second] = thingsBehind(at);
    return {channel.mark, bus.mark, second.mark, std::max({channel.settings, bus.settings, second.settings})};
}

bool Marks::isOthersSince(const ParamAddress& at, Mark then) const {
    if (then == channels) return false;
    if (at.module >= kPatchOutOmniOutSrc && at.module <= kPatchOutD2trSrc) return true;
    return std::ranges::any_of(thingsBehind(at), [then](const Thing& each) { return each.arrived > then; });
}

std::optional<ParamAddress> Marks::find(ParamAddress at, const Owners& its) const {
    if (its.channel) {
        const int place = placeOf(kChannelsOfModule[at.module], its.channel);
        if (place < 0) return {};
        at.instance = std::uint16_t(place);
    }
    if (const auto buses = busesBehind(at.module); buses && its.bus) {
        const int bus = placeOf(buses->kind, its.bus);
        if (bus < 0) return {};
        if (!buses->arePaired) {
            at.parameter = std::uint16_t(sendParameter(bus, partOfSend(at.parameter)));
        } else {
            if (bus % 2 || this->at(buses->kind, bus + 1) != its.secondBus) return {};
            at.parameter = std::uint16_t(bus / 2);
        }
    }
    return at;
}

void Marks::moved(int space, int first, std::span<const int> from) {
    std::vector<Thing> now;
    for (const int source : from) now.push_back(thing(space, source));
    std::ranges::copy(now, things.at(std::size_t(space)).begin() + first);
}

void Marks::shifted(int space, int from, int to, int width) {
    const auto begin = things.at(std::size_t(space)).begin();
    if (from < to)
        std::rotate(begin + from, begin + from + width, begin + to + width);
    else
        std::rotate(begin + to, begin + from, begin + from + width);
    if (space > kDCAs) return;
    channels = newMark();
    std::for_each(begin + std::min(from, to), begin + std::max(from, to) + width,
                  [this](Thing& each) { each.arrived = channels; });
}

void Marks::replaced(int space, int first, int last) {
    for (int number = std::max(first, 0); number <= std::min(last, Numbers - 1); ++number)
        things.at(std::size_t(space))[std::size_t(number)] = {newMark()};
}

void Marks::settingsReplaced(ChannelKind kind, int first, int last) {
    channels = newMark();
    for (int number = std::max(first, 0); number <= std::min(last, Numbers - 1); ++number)
        things[kind][std::size_t(number)].settings = things[kind][std::size_t(number)].arrived = channels;
}

Marks::Mark Marks::contentsAt(int space, int number) const { return thing(space, number).settings; }

void Marks::contentsReplaced(int space, int number) {
    things.at(std::size_t(space))[std::size_t(number)].settings = newMark();
}

void Marks::stayed(int space, int number, const Marks& before) {
    const Thing same = before.thing(space, number);
    if (const int elsewhere = placeOf(space, same.mark); elsewhere >= 0)
        replaced(space, elsewhere, elsewhere);
    things.at(std::size_t(space))[std::size_t(number)] = same;
}

bool Marks::isKept(int library, int called) const {
    const Live& its = live.at(std::size_t(library));
    return its.called == called && its.values == at(ofEntries(library), kLiveMark);
}

void Marks::keepLive(int library, int called) {
    const int space = ofEntries(library);
    if (!isKept(library, called))
        live.at(std::size_t(library)) = {at(space, kLiveMark), at(space, called), called};
}

int Marks::placeOfLive(int library, int called) const {
    return isKept(library, called) ? placeOf(ofEntries(library), live[std::size_t(library)].entry) : called;
}

Marks::Mark markOfMix(const IMemAPI& memory) {
    const MemLocker lock(memory);
    const Marks* const all = Marks::of(memory);
    if (!all) return 0;
    Marks::Mark latest = all->channelsAsAWhole(); // a later mark is a higher one
    for (int library = kSceneLibrary; library <= kHeadAmpLibrary; ++library)
        latest = std::max(latest, all->at(Marks::ofEntries(library), kLiveMark));
    return latest;
}

MixThere mixThere(const IMemAPI& memory) {
    const MemLocker lock(memory);
    const unsigned online = memory.MAPI_online();
    return {markOfMix(memory), (online & Online::Unsure) != 0, (online & Online::Fading) != 0};
}

int placeOfSoundingScene(const IMemAPI& memory, int called) {
    const MemLocker lock(memory);
    const Marks* const all = Marks::of(memory);
    return all ? all->placeOfLive(kSceneLibrary, called) : called;
}

// ---- Held

Held::Held(IMemAPI& memory, int space, int number)
    : memory(&memory)
    , space(space)
    , number(number) {
    const MemLocker lock(memory);
    const Marks* const all = Marks::of(memory);
    if (!all) return;
    mark = all->at(space, number);
    contents = all->contentsAt(space, number);
}

std::optional<int> Held::place() const {
    if (!memory) return {};
    const MemLocker lock(*memory);
    const Marks* const all = Marks::of(*memory);
    const int now = all ? all->placeOf(space, mark) : number;
    return now < 0 ? std::nullopt : std::optional(now);
}

bool Held::isOverwritten() const {
    if (!memory) return false;
    const MemLocker lock(*memory);
    const std::optional<int> now = place();
    return now && Held(*memory, space, *now).contents != contents;
}
