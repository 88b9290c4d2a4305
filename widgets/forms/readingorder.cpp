#include "widgets/forms/readingorder.h"

#include "widgets/controls/nameeditor.h"

#include <QApplication>
#include <QWidget>

#include <algorithm>
#include <functional>
#include <map>
#include <span>
#include <vector>

namespace forms {

namespace {

using Widgets = std::vector<QWidget*>;

struct Span {
    int begin;
    int end;
};

Span along(const QWidget& widget, Qt::Orientation axis) {
    const QRect box = widget.geometry();
    return axis == Qt::Vertical ? Span{box.top(), box.bottom()} : Span{box.left(), box.right()};
}

// The widgets in groups that don't overlap along the axis, in order.
std::vector<Widgets> split(Widgets widgets, Qt::Orientation axis) {
    constexpr int slack = 3; // frames of neighbours may touch
    std::ranges::stable_sort(widgets, {}, [axis](QWidget* each) { return along(*each, axis).begin; });
    std::vector<Widgets> groups;
    int end = 0;
    for (QWidget* widget : widgets) {
        const Span span = along(*widget, axis);
        if (groups.empty() || span.begin + slack > end) {
            groups.emplace_back();
            end = span.end;
        }
        groups.back().push_back(widget);
        end = std::max(end, span.end);
    }
    return groups;
}

Widgets joined(std::span<const Widgets> groups) {
    Widgets all;
    for (const Widgets& group : groups) all.insert(all.end(), group.begin(), group.end());
    return all;
}

// The free space between two groups side by side.
int gap(const Widgets& left, const Widgets& right) {
    int end = 0;
    for (const QWidget* each : left) end = std::max(end, along(*each, Qt::Horizontal).end);
    return along(*right.front(), Qt::Horizontal).begin - end;
}

// Row by row. What has no common rows is parted where the space is widest, since sections lie further apart
// than the controls in them.
void arrange(const Widgets& widgets, Widgets& ordered) {
    const std::vector<Widgets> rows = split(widgets, Qt::Vertical);
    if (rows.size() > 1) {
        for (const Widgets& row : rows) arrange(row, ordered);
        return;
    }
    const std::vector<Widgets> columns = split(widgets, Qt::Horizontal);
    if (columns.size() < 2) {
        ordered.insert(ordered.end(), widgets.begin(), widgets.end());
        return;
    }
    std::size_t widest = 1;
    for (std::size_t i = 2; i < columns.size(); ++i)
        if (gap(columns[i - 1], columns[i]) > gap(columns[widest - 1], columns[widest])) widest = i;
    const std::span all(columns);
    arrange(joined(all.first(widest)), ordered);
    arrange(joined(all.subspan(widest)), ordered);
}

using Takes = std::function<bool(const QWidget&)>; // the focus

Widgets controlsIn(const QWidget& parent, const Takes& takes) {
    // What is printed between the controls has no say in their order.
    std::map<QWidget*, Widgets> found;
    Widgets children;
    for (QObject* child : parent.children()) {
        auto* const widget = qobject_cast<QWidget*>(child);
        if (!widget || widget->isWindow() || widget->isHidden() || !widget->isEnabled()) continue;
        Widgets controls;
        if (takes(*widget)) controls.push_back(widget);
        for (QWidget* inner : controlsIn(*widget, takes)) controls.push_back(inner);
        if (controls.empty()) continue;
        found[widget] = std::move(controls);
        children.push_back(widget);
    }
    Widgets ordered, controls;
    arrange(children, ordered);
    for (QWidget* child : ordered) controls.insert(controls.end(), found[child].begin(), found[child].end());
    return controls;
}

} // namespace

bool focusNextInReadingOrder(QWidget& panel, bool next) {
    QWidget* const focused = QApplication::focusWidget();
    Widgets controls;
    // Names are typed one after the other.
    const auto isName = [](const QWidget& widget) { return qobject_cast<const CNameEditor*>(&widget); };
    if (focused && isName(*focused)) controls = controlsIn(panel, isName);
    if (controls.size() < 2)
        controls = controlsIn(panel, [=](const QWidget& widget) {
            return &widget == focused || (widget.focusPolicy() & Qt::TabFocus && !widget.focusProxy());
        });
    if (!next) std::ranges::reverse(controls);
    const auto current = std::ranges::find(controls, focused);
    const auto after = current == controls.end() ? controls.begin() : std::next(current);
    QWidget* const target = after != controls.end() ? *after : controls.empty() ? nullptr : controls.front();
    if (!target || target == focused) return false;
    target->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

} // namespace forms
