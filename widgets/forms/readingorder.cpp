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

struct Cut {
    int space;
    std::size_t at; // 0 where there is none
};

// Sorts the widgets along the axis, and finds the widest space between them that nothing bridges.
Cut widestSpace(std::span<QWidget*> widgets, Qt::Orientation axis) {
    std::ranges::stable_sort(widgets, {}, [axis](QWidget* each) { return along(*each, axis).begin; });
    constexpr int overlap = 3; // frames of neighbours may touch
    Cut widest{-overlap, 0};
    int end = along(*widgets.front(), axis).end;
    for (std::size_t i = 1; i < widgets.size(); ++i) {
        const Span span = along(*widgets[i], axis);
        if (span.begin - end > widest.space) widest = {span.begin - end, i};
        end = std::max(end, span.end);
    }
    return widest;
}

// Row by row, unless they are columns of a list, which stand far apart; and first apart what has the widest
// space between, since sections lie further apart than the controls in them.
void arrange(std::span<QWidget*> widgets) {
    if (widgets.size() < 2) return;
    constexpr int farApart = 70;
    const Cut columns = widestSpace(widgets, Qt::Horizontal);
    Cut cut = widestSpace(widgets, Qt::Vertical);
    const bool isList =
        columns.space > cut.space + farApart && columns.at > 1 && widgets.size() - columns.at > 1;
    if (!cut.at || isList) cut = widestSpace(widgets, Qt::Horizontal);
    if (!cut.at) return;
    arrange(widgets.first(cut.at));
    arrange(widgets.subspan(cut.at));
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
    arrange(children);
    Widgets controls;
    for (QWidget* child : children) controls.insert(controls.end(), found[child].begin(), found[child].end());
    return controls;
}

} // namespace

QWidget* nextInReadingOrder(QWidget& panel, bool next) {
    QWidget* const focused = QApplication::focusWidget();
    // Names are typed one after the other.
    const auto isName = [](const QWidget& widget) {
        const auto* name = qobject_cast<const CNameEditor*>(&widget);
        return name && !name->isReadOnly();
    };
    Widgets controls;
    if (focused && isName(*focused)) controls = controlsIn(panel, isName);
    const bool typing = controls.size() > 1;
    if (!typing)
        controls = controlsIn(panel, [=](const QWidget& widget) {
            return &widget == focused || (widget.focusPolicy() & Qt::TabFocus && !widget.focusProxy());
        });
    if (!next) std::ranges::reverse(controls);
    const auto current = std::ranges::find(controls, focused);
    const auto after = current == controls.end() ? controls.begin() : std::next(current);
    if (after != controls.end()) return *after;
    if (typing && next) return &panel;
    return controls.empty() ? nullptr : controls.front();
}

} // namespace forms
