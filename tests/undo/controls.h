#pragma once

#include "memapi/memproxy.h"
#include "tests/undo/plainhistory.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QLineEdit>

#include <map>

// What a hand finds in a window.

// Keys that would end the work: leaving the console, and fetching everything anew.
inline constexpr const char* leftAlone[] = {"online_offline_btn", "resync_btn"};

inline bool isWithinReach(const QWidget& control, const QWidget& window) {
    if (!control.isVisible() || !control.isEnabled()) return false;
    const QWidget* const top = window.childAt(control.mapTo(&window, control.rect().center()));
    return top && (top == &control || control.isAncestorOf(top));
}

// Controls of one sort have one name, but for their numbers.
inline std::vector<std::vector<QWidget*>> controlsOf(QWidget& window) {
    std::map<QString, std::vector<QWidget*>> sorts;
    for (QWidget* each : window.findChildren<QWidget*>()) {
        const bool isControl = dynamic_cast<TMemProxy*>(each) || qobject_cast<QAbstractButton*>(each) ||
                               qobject_cast<QLineEdit*>(each) || qobject_cast<QAbstractItemView*>(each) ||
                               each->property("editable").toBool();
        if (!isControl || !isWithinReach(*each, window) || std::ranges::count(leftAlone, each->objectName()))
            continue;
        QString sort = each->metaObject()->className() + each->objectName();
        sorts[sort.removeIf([](QChar letter) { return letter.isDigit(); })].push_back(each);
    }
    std::vector<std::vector<QWidget*>> all;
    for (auto& [sort, controls] : sorts) all.push_back(std::move(controls));
    return all;
}

inline std::string describe(const QWidget& control) {
    std::string text = (control.metaObject()->className() + (' ' + control.objectName())).toStdString();
    if (const auto* proxy = dynamic_cast<const TMemProxy*>(&control); proxy && proxy->memAPIReady())
        text += " at " + nameOf(paramAddress(proxy->element, proxy->parameter, proxy->channel));
    return text;
}

inline std::vector<ParamAddress> changesBetween(const Settings& before, const Settings& after) {
    std::vector<ParamAddress> all;
    for (std::size_t i = 0; i < after.size(); ++i)
        if (after[i] != before[i]) all.push_back(settingAddresses()[i]);
    return all;
}
