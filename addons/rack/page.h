#pragma once

#include "addons/common/editorwindow.h"

#include <span>

// A column of equal units, each an editor window of its own kind that stands for one of the console's
// racks or head amps.
template <class Unit> class UnitPage : public EditorWindow {
public:
    // A unit for each of the tops.
    UnitPage(AddOn& addOn, const forms::Form& form, std::span<const int> tops)
        : EditorWindow(addOn, form) {
        int number = 0;
        for (const int top : tops) {
            auto* const unit = new Unit(addOn, number++);
            unit->setParent(this);
            unit->move(10, top);
            units.push_back(unit);
        }
    }

protected:
    // The units bind themselves, each to its own channel.
    void memoryAttached(IMemAPI& api) override {
        for (Unit* unit : units) unit->attachMemAPI(&api);
    }

private:
    std::vector<Unit*> units;
};
