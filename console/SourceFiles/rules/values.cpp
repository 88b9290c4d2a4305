/*
 * Loops over whole modules for the helpers in Values. Writes go through set(), so they run no
 * further rules.
 */
#include "console/SourceFiles/rules/values.h"

bool Values::anyOn(Module module) const {
    for (int i = 0; i < count(module); ++i)
        if (isOn({module, i})) return true;
    return false;
}

void Values::setAll(Module module, int parameter, std::int32_t value) const {
    for (int i = 0; i < count(module); ++i) set({module, i, parameter}, value);
}

void Values::copyModule(Module from, Module to) const {
    // The target's size sets the bounds, so the source must be at least as large.
    for (int i = 0; i < count(to); ++i)
        for (int p = 0; p < parameters(to); ++p) copy({from, i, p}, {to, i, p});
}

void Values::setToTypeDefaults(Module module, int index) const {
    for (int p = 0; p < parameters(module); ++p) set({module, index, p}, element(module).GetDefaultValue(p));
}
