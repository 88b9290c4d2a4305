#pragma once

// What the console's racks can hold.
namespace racks {

enum Module { Blank, Equalizer31, Varo15, Effect }; // values of kRackMountType

constexpr int firstEffect = 4; // only the racks from this one on have effects

// Blank also for what can't be there or has no editor.
constexpr Module mounted(int type, int rack) {
    const bool known = type > Blank && (type < Effect || (type == Effect && rack >= firstEffect));
    return known ? Module(type) : Blank;
}
constexpr bool isEqualizer(int module) { return module == Equalizer31 || module == Varo15; }

} // namespace racks
