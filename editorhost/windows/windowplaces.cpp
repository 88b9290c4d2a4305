// Where the editor windows stand in the workspace.

#include "editorhost/windows/editorwindows.h"

#include "editorhost/windows/editorframe.h"
#include "editorhost/windows/placement.h"
#include "platform/workspace.h"

#include <algorithm>

#include <QScrollBar>
#include <QStyle>

namespace {

constexpr int kNarrowest = 280; // of a tiled window: five channel strips

} // namespace

void EditorWindows::place(EditorFrame& frame, const EditorKey& key, const OpenRequest& request) {
    if (frame.isMinimized()) frame.showNormal();
    if (!frame.isHidden()) return bringIntoView(frame);
    frame.setWish(wishOf(frame, key, request));
    stand(frame);
    scrollHome();
}

Wish EditorWindows::wishOf(const EditorFrame& frame, const EditorKey& key, const OpenRequest& request) const {
    // Older projects know a maximised window by its size.
    const QRect saved = request.place ? frame.fromSaved(*request.place) : QRect();
    const bool fillsAll = saved == area->viewport()->rect();
    if (request.place && !fillsAll) return {saved, request.maximised};
    const bool isTaken = std::ranges::any_of(
        windows, [&](const OpenWindow& each) { return each.key == key && !isHidden(each.window); });
    if (const auto last = lastWishes.constFind(key.text());
        !request.place && !isTaken && last != lastWishes.constEnd())
        return *last;
    const QRect view = viewFor(frame);
    const QSize size = frame.limits().fit(frame.size().boundedTo(roomBeside(onTop(), view).size()));
    return {{placeFor(size, view, othersThan(&frame)), frame.wish().place.size()}, fillsAll};
}

void EditorWindows::bringIntoView(EditorFrame& frame) {
    const QRect now = frame.place();
    const QPoint scrolled = now.topLeft() - frame.pos();
    const auto goesTo = [&](const QRect& view) {
        return placeFor(now.size(), view, othersThan(&frame), now.topLeft());
    };
    if (goesTo(area->viewport()->rect().translated(scrolled)) == now.topLeft()) return;
    Wish wish = frame.wish();
    if (!wish.maximised) wish.place.moveTopLeft(goesTo(viewFor(frame)));
    frame.setWish(wish);
    stand(frame);
    scrollHome();
}

// From over the edge, where its names or its buttons would be out of reach. The next start would have to put
// it elsewhere.
void EditorWindows::takeBack(EditorFrame& frame) {
    const QRect now = frame.place();
    const QRect seen = viewOf(frame.limits().least).translated(now.topLeft() - frame.pos());
    const bool hasRoom = now.width() <= seen.width() && now.height() <= seen.height();
    if (!frame.isNormal() || !hasRoom || seen.contains(now)) return;
    Wish wish = frame.wish();
    wish.place.moveTopLeft(placeFor(now.size(), seen, onTop(&frame), now.topLeft()));
    frame.setWish(wish);
    frame.stand({wish.place.topLeft(), now.size()});
}

void EditorWindows::stand(EditorFrame& frame) {
    if (frame.isNormal()) frame.stand(standing(frame.wish(), frame.limits(), viewFor(frame), onTop(&frame)));
}

void EditorWindows::fillRoomAgain() {
    for (EditorFrame* frame : frames())
        if (frame->wish().maximised) stand(*frame);
}

void EditorWindows::follow(EditorFrame& frame) {
    if (!frame.isNormal()) return;
    const QRect view = viewFor(frame), now = frame.place();
    const SizeLimits limits = frame.limits();
    QRect place = standing(frame.wish(), limits, view, onTop(&frame));
    const QPoint wished = frame.wish().place.topLeft();
    if (!frame.wish().maximised && place.topLeft() != now.topLeft() && place.topLeft() != wished) {
        place = {now.topLeft(), limits.fit(frame.wish().place.size()).boundedTo(view.size())};
        // A bar for scrolling takes room, but not from the names at a window's foot. The window may get one
        // of its own then, and would need the workspace's for good if that made it wider.
        if (const QRect all = viewOf({}); all.contains(now))
            place = place.intersected({all.topLeft(), QPoint(all.right(), view.bottom())});
        place.setSize(limits.fit(place.size()));
    }
    frame.stand(place);
}

void EditorWindows::followView() {
    if (!area) return;
    const auto covers = [](const std::vector<StandingWindow>& top, const EditorFrame* frame) {
        return std::ranges::any_of(top,
                                   [&](const auto& each) { return each.place.intersects(frame->place()); });
    };
    const std::vector<StandingWindow> before = onTop();
    for (EditorFrame* frame : frames())
        if (frame->staysOnTop()) stand(*frame);
    const std::vector<StandingWindow> after = onTop();
    for (EditorFrame* frame : frames()) {
        if (frame->staysOnTop()) continue;
        // One on top that had to move covers nothing that it didn't before.
        covers(after, frame) && !covers(before, frame) ? stand(*frame) : follow(*frame);
    }
}

// So that one sees what has been opened or put somewhere. Whatever stands beyond keeps its place.
void EditorWindows::scrollHome() {
    area->horizontalScrollBar()->setValue(0);
    area->verticalScrollBar()->setValue(0);
}

std::vector<StandingWindow> EditorWindows::othersThan(const EditorFrame* frame) const {
    std::vector<StandingWindow> others;
    for (const EditorFrame* each : frames()) {
        const QRect place = each->place();
        const bool isMoved = each->isNormal() && place.topLeft() != each->wish().place.topLeft();
        if (each != frame) others.push_back({place, each->staysOnTop(), isMoved});
    }
    return others;
}

std::vector<StandingWindow> EditorWindows::onTop(const EditorFrame* butNot) const {
    std::vector<StandingWindow> windows = othersThan(butNot);
    std::erase_if(windows, [](const StandingWindow& each) { return !each.onTop; });
    return windows;
}

QRect EditorWindows::viewFor(const EditorFrame& frame) const {
    const QRect view = viewOf(frame.limits().least);
    // A bar that another window brings moves none that stays on top.
    return frame.staysOnTop() ? view : area->viewport()->rect() & view;
}

QRect EditorWindows::viewOf(const QSize& largest) const {
    QSize view = area->maximumViewportSize();
    const int bar = area->style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    const QSize bars(largest.height() > view.height() ? bar : 0, largest.width() > view.width() ? bar : 0);
    return {{}, view - bars};
}

// ---- In order

std::vector<EditorFrame*> EditorWindows::arrangeable() const {
    std::vector<EditorFrame*> found;
    for (EditorFrame* frame : frames())
        if (!frame->staysOnTop() && !frame->isMinimized()) found.push_back(frame);
    return found;
}

void EditorWindows::tile() {
    const std::vector<EditorFrame*> open = arrangeable();
    QSize largest;
    for (const EditorFrame* frame : open) largest = largest.expandedTo(frame->limits().least);
    const QRect room = roomBeside(onTop(), viewOf(largest));
    std::vector<Tile> tiles;
    for (const EditorFrame* frame : open) {
        const SizeLimits limits = frame->limits();
        const QSize size =
            limits.fit({frame->contentWidth(), std::min(frame->wish().place.height(), room.height())});
        tiles.push_back({size, std::min(size.width(), std::max(limits.least.width(), kNarrowest))});
    }
    const std::vector<QRect> places = tiled(tiles, room);
    for (std::size_t i = 0; i < open.size(); ++i) {
        const QSize size(open[i]->wishFor(places[i].size()).width(), open[i]->wish().place.height());
        open[i]->setWish({{places[i].topLeft(), size}});
        open[i]->stand(places[i]);
    }
    scrollHome();
}

void EditorWindows::cascade() {
    QPoint next = roomBeside(onTop(), viewOf({})).topLeft();
    for (EditorFrame* frame : arrangeable()) {
        frame->setWish({{next, frame->wish().place.size()}});
        stand(*frame);
        next += QPoint(kCascadeStep, kCascadeStep);
    }
    scrollHome();
}
