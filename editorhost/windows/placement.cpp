#include "editorhost/windows/placement.h"

#include <algorithm>
#include <iterator>
#include <tuple>
#include <vector>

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

} // namespace

QRect roomBeside(std::span<const StandingWindow> windows, const QRect& area) {
    QRect room = area;
    for (const auto& [place, onTop] : windows) {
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
    for (const auto& [place, onTop] : others) {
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
