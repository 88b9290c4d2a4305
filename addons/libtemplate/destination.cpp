#include "addons/libtemplate/destination.h"

#include "addons/libtemplate/cells.h"

#include <algorithm>

namespace library {
namespace {

// Effects that only the first of two neighbouring units can run, and those that live outside the library.
constexpr int heavyEffects[] = {19, 42};
constexpr bool needsPlugIn(int entry) { return entry >= 49 && entry <= 57; }

} // namespace

bool Destination::isOutputChannel() const { return channel >= firstOutputChannel; }

bool Destination::offers(Number kind, int which) const {
    if (which < 0 || which >= int(racks.size())) return false;
    switch (kind) {
    case Dynamics:
        return which == 0 || (which == 1 && !isOutputChannel());
    case GraphicEqualizers:
        return racks[which] == GEQ31 || racks[which] == Varo15;
    case Effects:
        return racks[which] == Effect;
    default:
        return false;
    }
}

bool mayStore(Number kind, const Destination& from) {
    return (kind != GraphicEqualizers && kind != Effects) || from.offers(kind, from.target);
}

bool mayRecall(Number kind, const Destination& to, int entry, int type) {
    switch (kind) {
    case Dynamics:
        return fitsDynamics(type, to.target != 0, to.channel);
    case GraphicEqualizers:
        if (!to.offers(kind, to.target)) return false;
        return entry == 0 || to.racks[to.target] == (type == 0 ? Destination::GEQ31 : Destination::Varo15);
    case Effects: {
        const bool second = to.target == 5 || to.target == 7;
        const bool heavy = std::ranges::find(heavyEffects, entry) != std::end(heavyEffects);
        return to.offers(kind, to.target) && !(second && heavy) && !needsPlugIn(entry);
    }
    default:
        return true;
    }
}

bool mayLeave(Number kind, int entry) {
    return !(kind == GraphicEqualizers && entry == 0) && !(kind == Effects && needsPlugIn(entry));
}

bool isOfOtherChannelType(const Destination& to, int entry, int type) {
    constexpr int firstMatrix = 72, firstStereo = 80, end = 83;
    if (entry == 0 || !to.isOutputChannel() || to.channel >= end) return false;
    return type != (to.channel >= firstStereo ? 2 : to.channel >= firstMatrix ? 1 : 0);
}

} // namespace library
