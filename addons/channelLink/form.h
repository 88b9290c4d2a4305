#pragma once

#include "widgets/forms/form.h"

// The map of the link groups over the keys that say what the members of a group share.
namespace channellink {

// The inputs, and the stereo inputs by pairs.
constexpr int units = 52, inputs = 48;
constexpr int channelOf(int unit) { return unit < inputs ? unit : 2 * unit - inputs; }

// Groups count from 1, "A". Stereo inputs without a group have a number of their own each.
constexpr int lastGroup = 26;
constexpr int noGroupOf(int unit) { return unit < inputs ? 0 : lastGroup + 1 + unit - inputs; }

// Keys in the order of the bits that they switch.
extern const QStringList selectorKeys;
QStringList busKeys();

extern const forms::Form form;

} // namespace channellink
