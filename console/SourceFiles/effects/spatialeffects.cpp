/*
 * Brings the parameters of a spatial effect back into agreement after one of them has changed.
 * settleSpatialEffect() picks the rules by the record's type and passes on the changed parameter's
 * number; its new value must already be stored. The rules rewrite dependent values in place:
 * directions and key frames in a room, times and nearest point of a passing source, or a stepped
 * angle. Each of the three ends with a pair of divisions that may be linked.
 */
#include "console/SourceFiles/effects/spatialeffects.h"

#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/rules/lookup.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace {

using Values32 = std::array<std::int32_t, 32>;

// Two walls whose reflections may be divided alike.
void linkDivisions(Values32& v, int changed, int front) {
    // Front, rear and link stand side by side. The wall that was changed passes its value on; when
    // the link itself is switched on the front one wins, so 5 and 9 become 5 and 5.
    const int rear = front + 1, link = front + 2;
    if (changed < front || changed > link || v[link] != 1) return;
    v[front] = v[rear] = v[changed == rear ? rear : front];
}

// -- a source and a listener in a room --

struct Place {
    int x = 0, y = 0; // to the right, to the front

    bool operator==(const Place&) const = default;
};

// In whole degrees, clockwise from the front, as a table of 128 steps to 45 degrees gives them.
int bearing(Place from, Place to) {
    const int x = to.x - from.x, y = to.y - from.y;
    const int longer = std::max(std::abs(x), std::abs(y)), shorter = std::min(std::abs(x), std::abs(y));
    if (!longer) return 180;
    // The integer division cuts the ratio to whole steps. For x = 10 and y = -20 there are 64 of
    // them, which is 27 degrees from the rear and so 153 from the front.
    const double steps = shorter * 128 / longer;
    const int within = static_cast<int>(std::lround(std::atan(steps / 128) * 180 / std::numbers::pi));
    const int fromFront = std::abs(x) < std::abs(y) ? within : 90 - within; // to the nearer end of that axis
    const int angle = y < 0 ? 180 - fromFront : fromFront;
    // Just left of straight ahead this gives 360 and not 0, which the caller has to fold.
    return x < 0 ? 360 - angle : angle;
}

// A room that is longer in one direction is narrower in the other.
Place halfRoom(int aspect) {
    constexpr int square = 30, half = 63;
    const int stretch = std::clamp(aspect, 0, 2 * square) - square;
    // Runs from 63 for a square, at aspect 30, down to 10 at both ends. Aspect 60 leaves 53 to 73
    // for x and 0 to 126 for y.
    const int narrow = ((((10240 / (std::abs(stretch) + 10)) * 280 - 28735) >> 11) + 1) >> 1;
    return stretch >= 0 ? Place{narrow, half} : Place{half, narrow};
}

void settleRoom(Values32& v, int changed) {
    enum { SourceX, SourceY, SourceDirection, ListenerX = 4, ListenerY, ListenerDirection };
    enum { Aspect = 9, SourceMode = 12, ListenerMode, Length = 20, FirstKey, SecondKey, Front = 24 };
    constexpr int facing = 2;

    // The key frames of a movement come one after the other, and within its length.
    if (changed >= Length && changed <= SecondKey) {
        // The first key gives way, whichever was changed, unless the second is 0: length 50 with
        // keys 80 and 0 becomes length 80 with keys 80 and 80.
        if (v[FirstKey] > v[SecondKey]) {
            if (v[SecondKey])
                v[FirstKey] = v[SecondKey];
            else
                v[SecondKey] = v[FirstKey];
        }
        v[Length] = std::max(v[Length], v[SecondKey]);
    }

    const bool moved = changed == SourceX || changed == SourceY || changed == ListenerX ||
                       changed == ListenerY || changed == Aspect || changed == SourceMode ||
                       changed == ListenerMode;
    if (moved) {
        constexpr int centre = 63;
        const Place half = halfRoom(v[Aspect]);
        const auto place = [&](int x, int y) {
            return Place{std::clamp(v[x], centre - half.x, centre + half.x),
                         std::clamp(v[y], centre - half.y, centre + half.y)};
        };
        // Positions are held inside the room for this reckoning only. The stored ones stay, so a
        // room made wide again gives the old directions back.
        const Place source = place(SourceX, SourceY), listener = place(ListenerX, ListenerY);
        // Directions are stored with the front at 180.
        const auto direction = [](Place from, Place to) { return (bearing(from, to) + 180) % 360; };
        if (source != listener) {
            if (v[SourceMode] == facing) v[SourceDirection] = direction(source, listener);
            if (v[ListenerMode] == facing) v[ListenerDirection] = direction(listener, source);
        }
    }
    linkDivisions(v, changed, Front);
}

// -- a source that passes --

constexpr int kStartTime = 16, kPassingTime = 18, kEndTime = 20; // in the parameters behind the last one

void limitTimes(Values32& v, int changed) {
    const auto time = [&](int at) { return unpackTime(v[at], v[at + 1]); };
    const std::int32_t start = std::min(time(kStartTime), 51119999);
    std::int32_t passing = time(kPassingTime), end = std::max(time(kEndTime), start);
    // A changed start, in either of its two words, pulls both other times onto it.
    if (changed < kPassingTime) passing = end = start;
    end = std::min({end, start + 71999, 51191999});
    passing = std::min(std::clamp(passing, start - 720000, start + 720000), 51839999);
    packTime(start, v[kStartTime], v[kStartTime + 1]);
    for (const auto& [at, moment] : {std::pair(kPassingTime, passing), std::pair(kEndTime, end)}) {
        // packTime() keeps the flag bit that it finds, so it has to be cleared first; the start
        // above keeps its own.
        v[at] = 0; // without the flag
        packTime(moment, v[at], v[at + 1]);
    }
}

// Where x^3 + px = q.
struct Roots {
    double of[3];
    int count;
};
Roots solveCubic(double p, double q) {
    const double discriminant = q * q / 4 + p * p * p / 27;
    if (discriminant >= 0) {
        const double root = std::sqrt(discriminant);
        return {{std::cbrt(q / 2 + root) - std::cbrt(root - q / 2)}, 1};
    }
    // Three real roots, in rising order: for p = -7 and q = 6 they are -2, -1 and 3.
    const double length = 2 * std::sqrt(-p / 3), angle = std::atan2(std::sqrt(-discriminant), q / 2);
    const auto root = [&](int turn) { return length * std::cos((angle + turn * 2 * std::numbers::pi) / 3); };
    return {{root(1), root(-1), root(0)}, 3};
}

// The source's path is a parabola through the point of its greatest influence. Stores the point of it that is
// nearest to the centre.
void findNearestPoint(Values32& v) {
    constexpr int centre = 3200, straight = 64, nearestX = 26, nearestY = 27;
    const auto x0 = static_cast<float>(std::clamp(v[4], 0, 2 * centre) - centre);
    const auto y0 = static_cast<float>(std::clamp(v[5], 0, 2 * centre) - centre);
    const double angle = (180 - std::clamp(v[6], 0, 359)) * std::numbers::pi / 180;
    const int bend = std::clamp(v[7], 0, 2 * straight) - straight;
    // The curvature doubles with every 8 steps of bend, up to 0.0025 at 64. A bend of 0 is handled
    // apart, since the formula would still give it a slight curve.
    const auto curve = static_cast<float>(
        bend ? std::copysign(0.005 * std::exp2((std::abs(bend) - 72) * 0.125), bend) : 0.0);
    const double cosine = std::cos(angle), sine = std::sin(angle);

    // The centre as seen from the path
    const auto along = static_cast<float>(-(x0 * cosine + y0 * sine));
    const auto across = static_cast<float>(x0 * sine - y0 * cosine);
    double nearest = along;
    if (curve != 0) {
        const double c = curve, scale = 2 * c * c;
        // At s the squared distance is (s - along)^2 + (c * s^2 - across)^2. Its derivative set to
        // zero and divided by 2 * c^2 is this cubic, so a straight path must not come here.
        const Roots roots = solveCubic((1 - 2 * c * across) / scale, along / scale);
        nearest = roots.of[0];
        if (roots.count == 3) {
            const auto distance = [&](double s) {
                return std::pow(s - along, 2) + std::pow(c * s * s - across, 2);
            };
            const auto& [r1, r2, r3] = roots.of;
            const double d1 = distance(r1), d2 = distance(r2), d3 = distance(r3);
            // Of two that are as near, the one that the source reaches first.
            if (d3 <= d1 - 1 && d3 <= d2 - 1)
                nearest = r3;
            else if (std::abs(d3 - d1) < 1 && d3 <= d2 - 1)
                nearest = std::min(r1, r3);
            else if (std::abs(d3 - d2) < 1 && d3 <= d1 - 1)
                nearest = std::min(r2, r3);
            else
                nearest = d1 < d2 ? r1 : r2;
        }
    }
    const double x = x0 + nearest * cosine - curve * nearest * nearest * sine;
    const double y = y0 + nearest * sine + curve * nearest * nearest * cosine;
    if (!std::isfinite(x) || !std::isfinite(y)) return;
    const auto stored = [](double place) {
        // The parameters have the centre at 3200 but the stored point has it at 6400, so y = -300
        // becomes 6100.
        return static_cast<std::int32_t>(std::clamp(place + 2 * centre, 0.0, 16383.0));
    };
    v[nearestX] = stored(x);
    v[nearestY] = stored(y);
}

void settleDoppler(Values32& v, int changed) {
    if (changed >= kStartTime && changed <= kEndTime + 1) limitTimes(v, changed);
    if (changed == 0 || (changed >= 4 && changed <= 7) ||
        (changed >= kPassingTime && changed <= kEndTime + 1))
        findNearestPoint(v);
    linkDivisions(v, changed, 12);
}

// -- the field that turns --

void settleRotation(Values32& v, int changed) {
    enum { Degree, Step };
    constexpr int steps[] = {1, 2, 3, 6, 10, 20, 30, 45, 60, 90, 120};
    if (changed == Degree || changed == Step) {
        const int step = lookUp(steps, v[Step], 1);
        // Rounds to the nearest multiple of the step, with 360 folded to 0: at a step of 45, 100
        // becomes 90 and 350 becomes 0. This needs steps that divide 360.
        v[Degree] = ((v[Degree] & 0xFFFF) + step / 2) % 360 / step * step;
    }
    linkDivisions(v, changed, 26);
}

} // namespace

std::int32_t unpackTime(std::int32_t first, std::int32_t second) {
    return (first & (kTimeFlag - 1)) << 14 | (second & 0x3FFF);
}

void packTime(std::int32_t time, std::int32_t& first, std::int32_t& second) {
    // The upper 13 bits go here, the lower 14 into the second: 100000 becomes 6 and 1696.
    first = (first & kTimeFlag) | (time >> 14 & (kTimeFlag - 1));
    second = time & 0x3FFF;
}

void settleSpatialEffect(EffectRecord& record, int parameter) {
    switch (record.type) {
    case kRoomReflections:
        return settleRoom(record.values, parameter);
    case kAutoDoppler:
        return settleDoppler(record.values, parameter);
    case kFieldRotation:
        return settleRotation(record.values, parameter);
    default:
        return;
    }
}
