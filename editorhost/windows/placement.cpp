#include "editorhost/windows/placement.h"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <tuple>

namespace {

// A title bar with a readable part of its title; and with the tabs and the first controls below.
constexpr QSize kTitle{160, kCascadeStep}, kHead{240, 120};

int areaOf(const QRect& part) { return part.isEmpty() ? 0 : part.width() * part.height(); }

// Into the area as far as it fits, the upper left corner first.
QPoint within(const QRect& area, const QSize& size, const QPoint& at) {
    return {std::max(std::min(at.x(), area.right() + 1 - size.width()), area.left()),
            std::max(std::min(at.y(), area.bottom() + 1 - size.height()), area.top())};
}

// How bad a place is; what comes first counts most.
auto faults(const QRect& place, const QRect& area, std::span<const StandingWindow> others) {
    const QRect head(place.topLeft(), place.size().boundedTo(kHead));
    int headHidden = areaOf(head) - areaOf(head & area);
    int hidden = areaOf(place) - areaOf(place & area);
    int titlesCovered = 0, covered = 0;
    for (const StandingWindow& other : others) {
        const QRect common = place & other.place;
        if (other.onTop) {
            headHidden += areaOf(head & other.place);
            hidden += areaOf(common);
        }
        titlesCovered += areaOf(common & QRect(other.place.topLeft(), kTitle));
        covered += areaOf(common);
    }
    return std::tuple(headHidden, hidden, titlesCovered, covered, place.top(), place.left());
}

struct Tiling {
    std::vector<QRect> places;
    bool isClear = true; // all are whole in the room, and none covers another
};

// The highest first, as the others fill the gaps.
Tiling arrange(std::span<const Tile> windows, const QRect& room) {
    std::vector<std::size_t> order(windows.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, std::greater(), [&](auto i) { return windows[i].size.height(); });
    Tiling tiling{std::vector<QRect>(windows.size())};
    std::vector<StandingWindow> placed;
    for (const std::size_t i : order) {
        const QRect place(placeFor(windows[i].size, room, placed), windows[i].size);
        tiling.isClear =
            tiling.isClear && room.contains(place) &&
            std::ranges::none_of(placed, [&](const auto& other) { return other.place.intersects(place); });
        tiling.places[i] = place;
        placed.push_back({place});
    }
    return tiling;
}

} // namespace

QRect roomBeside(std::span<const StandingWindow> windows, const QRect& area) {
    QRect room = area;
    for (const auto& [place, onTop, isMoved] : windows) {
        if (!place.intersects(room)) continue;
        QRect left = room, right = room, above = room, below = room;
        left.setRight(place.left() - 1);
        right.setLeft(place.right() + 1);
        above.setBottom(place.top() - 1);
        below.setTop(place.bottom() + 1);
        room = std::ranges::max({left, right, above, below}, {}, areaOf);
    }
    return room;
}

QPoint placeFor(const QSize& size, const QRect& area, std::span<const StandingWindow> others,
                std::optional<QPoint> wanted) {
    if (wanted) {
        // The whole window must be seen, if need be moved aside; of one that is too large for that, the head.
        std::vector<StandingWindow> onTop;
        std::ranges::copy_if(others, std::back_inserter(onTop), &StandingWindow::onTop);
        const QPoint near = within(area, size, *wanted);
        for (const QPoint at : {near, within(roomBeside(onTop, area), size, near)})
            if (std::get<1>(faults({at, size}, area, others)) == 0) return at;
        if (std::get<0>(faults({near, size}, area, others)) == 0) return near;
    }
    // A free place touches the borders of the area or of other windows; otherwise one sees the others'
    // titles.
    std::vector<int> lefts{area.left(), area.right() + 1 - size.width()};
    std::vector<int> tops{area.top(), area.bottom() + 1 - size.height()};
    for (const auto& [place, onTop, isMoved] : others) {
        for (const int left : {place.right() + 1, place.left() - size.width(), place.left() + kCascadeStep})
            lefts.push_back(left);
        for (const int top : {place.bottom() + 1, place.top() - size.height(), place.top() + kCascadeStep})
            tops.push_back(top);
    }
    auto least = faults({area.topLeft(), size}, area, others);
    for (const int left : lefts)
        for (const int top : tops) least = std::min(least, faults({{left, top}, size}, area, others));
    return {std::get<5>(least), std::get<4>(least)};
}

QRect standing(const Wish& wish, const SizeLimits& limits, const QRect& view,
               std::span<const StandingWindow> onTop) {
    const QRect room = roomBeside(onTop, view);
    if (wish.maximised) return {room.topLeft(), limits.fit(room.size())};
    // It may lie beneath one on top, where the user had them both.
    const QRect wished(wish.place.topLeft(), limits.fit(wish.place.size()));
    if (view.contains(wished) && std::ranges::none_of(onTop, &StandingWindow::isMoved)) return wished;
    const QSize size = limits.fit(wished.size().boundedTo(room.size()));
    return {placeFor(size, view, onTop, wished.topLeft()), size};
}

std::vector<QRect> tiled(std::vector<Tile> windows, const QRect& room) {
    for (Tile& window : windows) {
        if (arrange(windows, room).isClear) break;
        int width = window.narrowest, tooWide = window.size.width();
        const auto fits = [&](int width) {
            window.size.setWidth(width);
            return arrange(windows, room).isClear;
        };
        if (!fits(width)) continue;
        while (tooWide - width > 1) {
            const int middle = std::midpoint(width, tooWide);
            (fits(middle) ? width : tooWide) = middle;
        }
        window.size.setWidth(width);
    }
    return arrange(windows, room).places;
}
