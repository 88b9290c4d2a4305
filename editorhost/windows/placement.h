#pragma once

#include <QRect>

#include <optional>
#include <span>

// A window that stands in the workspace, with its frame.
struct StandingWindow {
    QRect place;
    bool onTop = false; // what lies beneath it can't be seen
};

inline constexpr int kCascadeStep = 24; // shows the title bar of the window beneath

// The largest part of the area that lies beside all of these windows.
QRect roomBeside(std::span<const StandingWindow> windows, const QRect& area);

// Where a window goes: as near as possible to where it is wanted, or else to a free place. If there is none, it
// covers others, but its title bar and its first controls are in view.
QPoint placeFor(const QSize& size, const QRect& area, std::span<const StandingWindow> others,
                std::optional<QPoint> wanted = {});
