#pragma once

#include <QRect>
#include <QWidget>

#include <optional>
#include <span>
#include <vector>

// Places are those of a window with its frame, in the workspace as it is before anybody scrolls it.

// What the user wants of a window. Only what he does with it changes this, and this is what is kept.
struct Wish {
    QRect place; // as wide or high as QWIDGETSIZE_MAX: as the window gets
    bool maximised = false;
};

struct SizeLimits {
    QSize least, most{QWIDGETSIZE_MAX, QWIDGETSIZE_MAX};

    QSize fit(const QSize& size) const { return size.boundedTo(most).expandedTo(least); }
};

struct StandingWindow {
    QRect place;
    bool onTop = false;   // what lies beneath it can't be seen
    bool isMoved = false; // from where its user wants it, as there is no room
};

inline constexpr int kCascadeStep = 24; // shows the title bar of the window beneath

// The largest part of the area that lies beside all of these windows.
QRect roomBeside(std::span<const StandingWindow> windows, const QRect& area);

// Where a window goes: as near as possible to where it is wanted, or else to a free place. If there is none,
// it covers others, but its title bar and its first controls are in view.
QPoint placeFor(const QSize& size, const QRect& area, std::span<const StandingWindow> others,
                std::optional<QPoint> wanted = {});

// Where a window stands: as wished if the view has room for that, and else whole in view, beside those on
// top. A maximised one fills the largest part that they leave.
QRect standing(const Wish& wish, const SizeLimits& limits, const QRect& view,
               std::span<const StandingWindow> onTop);

struct Tile {
    QSize size;
    int narrowest;
};

// Side by side, each no narrower than the others need. Those that come first give way first.
std::vector<QRect> tiled(std::vector<Tile> windows, const QRect& room);
