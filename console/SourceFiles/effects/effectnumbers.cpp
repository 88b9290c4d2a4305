/*
 * Translates both ways between the numbers of an effect's controls and the module and parameter
 * behind them. Two tables cover the numbers 0 to 31: the first follows the parameters each type
 * has, with kOrders replacing whole rows, and the second is its inverse. Numbers from 64 on come
 * from kSpecials, searched in order and filtered by type. Address lookups try the numbered
 * parameters first and then the special rows, and nothing changes once the tables are filled.
 */
#include "console/SourceFiles/effects/effectnumbers.h"

#include "console/SourceFiles/effects/effectparameters.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/rules/channelkind.h"

#include <algorithm>
#include <iterator>

namespace {

// Where the numbers of a type don't follow its parameters: the parameter of each number.
struct Order {
    // Unused places hold -1 and must be written out: a place left off would become 0, which is a
    // type of its own.
    std::int8_t types[4];
    // Indexed by number, with -1 for a number that is left out. In the first row, {1, 0, 2, ...},
    // number 0 is parameter 1 and number 1 is parameter 0.
    std::int8_t parameters[32];
};
// A type without a row keeps number n for parameter n. A row replaces the whole order, so a
// parameter it doesn't list has no number. A list must not end in parameter 0, since trailing
// zeros are cut off.
constexpr Order kOrders[] = {
    {{0, 1, 2, 3}, {1, 0, 2, 3, 4, 5, 8, 9, 6, 7, 10, 11, 12, 13}},
    {{4, 5, 6, 27}, {0, 1, 2, 3, 4, 5, 6, -1, 7, 8, 9, 10}},
    {{8, -1, -1, -1}, {0, 1, 2, 3, 4, 5, 6, -1, -1, -1, -1, -1, -1, 7, 8, 9}},
    {{9, -1, -1, -1}, {0, 1, 2, 3, 4, 5, 6, 7, -1, -1, -1, -1, -1, 8, 9, 10}},
    {{12, 13, -1, -1}, {0, 1, 2, 3, 4, -1, 12, 13, 5, 6, 9, 7, 8, 10, 11}},
    {{14, 16, -1, -1}, {0, 1, 2, 3, -1, -1, 11, 12, 4, 5, 8, 6, 7, 9, 10}},
    {{15, -1, -1, -1}, {0, 1, 2, 3, 4, 5, 10, 11, 6, 7, 8, 9}},
    {{17, -1, -1, -1}, {0, 1, 2, -1, -1, -1, 10, 11, 3, 4, 7, 5, 6, 8, 9}},
    {{18, -1, -1, -1}, {0, 1, 2, 3, 4, -1, 5, 6}},
    {{19, -1, -1, -1},
     {0, 1, 2, 3, 4, 5, -1, 12, 6, 7, 8, 9, 10, 11, -1, -1, -1, -1, -1, -1, -1, 13, 14, 15}},
    {{21, -1, -1, -1}, {0, 1, 2, 3, -1, -1, 4, 5}},
    {{22, -1, -1, -1}, {0, 1, 2, 3, 4, 5, 6, -1, -1, -1, -1, -1, -1, -1, 7, 8}},
    {{24, -1, -1, -1}, {0, 1, 2, 3, 4, 5, 6, 11, 7, 10, 8, 9}},
    {{26, -1, -1, -1}, {0, 1, 2, 3, 4, 5, -1, -1, 6, 7, 10, 8, 9, 11, 12}},
    {{28, 29, 30, 31}, {1, 0, 2, 3, 4, 7, 5, 6, 8, 9, 10, 11, 12, -1, 13, 14}},
    {{32, 33, 34, -1}, {1, 0, 2, 3, 4, 7, 5, 6, 8, 9, 10, 11, -1, -1, 12, 13}},
    {{35, 36, -1, -1},
     {0, 1, 2, 3, 4, 7, 5, 6, 8, 9, 10, 11, 12, 13, 14, -1, -1, -1, -1, -1, 15, 16, 17, 18}},
    {{37, 38, -1, -1},
     {0, 1, 2, 3, 4, 7, 5, 6, 9, 8, 10, 11, 12, -1, -1, -1, -1, -1, -1, -1, 13, 14, 15, 16}},
    {{39, -1, -1, -1}, {0, 1, 2, 3, 4, 11, 12, 13, 5, 6, 7, 8, 9, 10}},
    {{40, -1, -1, -1}, {0, 3, 6, 9, 1, 4, 7, 10, 2, 5, 8, 11}},
    {{41, -1, -1, -1}, {0, 1, 4, 2, 3, 5, 6, 7, 8, 9, 10, 11, -1, 12, 13, 14}},
    {{42, 44, -1, -1}, {0, 1, 2, 3, 4, 5, 6, 9, 7, 8}},
    {{45, 46, 47, -1}, {0, 1, 2, 3, 4, 5, 6, -1, 7, 8}},
    {{49, -1, -1, -1}, {0,  1, 2, 3, 20, 21, 22, 23, 8,  9,  11, 10, 12, 13, -1,
                        19, 4, 5, 6, 7,  -1, -1, -1, -1, 14, 16, 15, 17, 18}},
    {{50, -1, -1, -1}, {0, 1, 2, 3, 4, 5, 6, 7, 8, -1, 9, 14, 11, 12, 13, 10}},
    {{51, -1, -1, -1}, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 15, 12, 13, 14, 11}},
    {{52, -1, -1, -1}, {0, 4, 1, 2, 3, 5, 6, -1, 7, 11, 8, 9, 10, 12, 13}},
    {{53, -1, -1, -1}, {0, 4, 1, 2, 3, 5, 6}},
    {{54, -1, -1, -1}, {0, 1, 2, 3, 4, 5, -1, 12, 6, 7, 8, 9, 10, 11}},
    {{56, -1, -1, -1},
     {4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 0, 1, 2, 3, 20, 21, 22, 23, 24, 25}},
    {{57, -1, -1, -1}, {0, 1, 4, 5, 10, -1, 8, 9, 2, 3, 6, 7}},
    {{58, 59, 60, -1}, {0, 1, 2, 3, 7, 4, 5, 6, 8, 9}},
    {{61, -1, -1, -1}, {0, 1, 2, 11, 12, 13, 14, 15, 3, 4, 5, 6, 7, 8, 9, 10}},
    {{64, -1, -1, -1}, {0,  1,  2,  3,  4,  5,  6,  7,  8,  -1, 9,  10, 11, 12, 13, 14,
                        15, 16, 17, 18, 19, 20, 21, 22, 23, 24, -1, 25, 26, 27, 28}},
    {{67, -1, -1, -1}, {0, 1, 4, 5, 6, -1, -1, 12, 2, 3, 7, 8, 9, 10, 11}},
};

using Numbers = std::array<std::array<std::int8_t, 32>, kEffectTypes>;

const Numbers kParameterOfNumber = [] {
    Numbers table;
    // Writes each cell, which the table needs because it is declared without initial values.
    for (int type = 0; type < kEffectTypes; ++type)
        for (int n = 0; n < 32; ++n)
            table[type][n] = static_cast<std::int8_t>(effectKind(type, n) == EffectKind::None ? -1 : n);
    for (const Order& order : kOrders)
        for (const int type : order.types)
            if (type >= 0) {
                // For type 53, with seven entries, last falls from 32 to 7.
                int last = 32; // zeros after the list are no parameters
                while (last > 1 && order.parameters[last - 1] == 0) --last;
                // Clears the default order first: the list may be shorter, and a leftover entry
                // could give one parameter two numbers.
                table[type].fill(-1);
                std::copy_n(order.parameters, last, table[type].begin());
            }
    return table;
}();

// Relies on variables of a file being initialized in the order of their definition:
// kParameterOfNumber is filled by now. With the two swapped this would read zeros.
const Numbers kNumberOfParameter = [] {
    Numbers table;
    for (int type = 0; type < kEffectTypes; ++type) {
        table[type].fill(-1);
        // Should two numbers share a parameter, the higher one would remain. Type 53 has parameter
        // 4 at number 1, so its entry 4 becomes 1.
        for (int n = 0; n < 32; ++n)
            if (const int parameter = kParameterOfNumber[type][n]; parameter >= 0)
                table[type][parameter] = static_cast<std::int8_t>(n);
    }
    return table;
}();

using Special = SpecialEffectNumber;
using enum SpecialEffectNumber::Text;
using enum SpecialEffectNumber::Control;
// Static members, not enumerators, so the using enum lines don't bring them in.
constexpr auto AnyType = Special::AnyType, WithTempo = Special::WithTempo;

// The first match wins, so rows may share a number only if no type is in both, such as 97 for type
// 62 and 97 for type 63. Each addressed row covers a single number, because address lookups return
// the row's parameter without adding the distance from first.
constexpr Special kSpecials[] = {
    {64, 64, {AnyType}, "MIX BAL.", kEffect, kEffectMix, Percent, Value, true},
    {65, 65, {AnyType}, "BYPASS", kEffect, kEffectBypass, OffOn, Value, true},
    {66, 66, {WithTempo}, "BPM", kEffect, kEffectBPM, Plain, Value, true},
    {67, 67, {WithTempo}, "MIDI CLK", kBackupEffect, kEffectMidiClkFlag, OffOn, Value, true},
    {68, 68, {WithTempo}, "TAPTEMPO", kNoModule, 0, NoText, TapTempo, false},
    {69, 69, {41}, "PLAY", kBackupEffect, kEffectPlayFlag, OffOn, Play, false},
    {70, 70, {41}, "REC", kBackupEffect, kEffectRecFlag, OffOn, Record, false},
    {71, 71, {41}, "PROGRESS", kBackupEffect, kEffectRecTimer, NoText, Value, false},
    {72, 72, {43}, "JOY CTRL", kBackupKeySelect, kKeySelectEffLink, OffOn, Value, true},
    // The pads move two numbered parameters each.
    {73, 74, {43}, "POS", kEffect, kEffectParam1 + 9, Plain, Position, false},
    {75, 76, {43}, "ER", kEffect, kEffectParam1 + 12, Plain, Reflections, false},
    {77, 78, {43}, "REV", kEffect, kEffectParam1 + 16, Plain, Reverb, false},
    {79, 79, {45}, "TRIGGER", kBackupEffect, kEffectPanTrig, OffOn, Value, true},
    {80, 80, {45}, "RESET", kNoModule, 0, NoText, Reset, false},
    {81, 81, {49, 50, 51, 61}, "LOW", kEffect, kEffectParam30, OffOn, Value, true},
    {82, 82, {49, 50, 51, 61}, "MID", kEffect, kEffectParam31, OffOn, Value, true},
    {83, 83, {49, 50, 51, 61}, "HIGH", kEffect, kEffectParam32, OffOn, Value, true},
    {84, 84, {49, 50, 51, 61}, "GR METER", kNoModule, 0, NoText, BandReduction, false},
    {85, 85, {50, 51}, "GR SEL", kBackupEffect, kEffectGRSelect, ReductionMeter, Value, true},
    {86, 86, {56}, "FLAT", kNoModule, 0, NoText, Flat, false},
    {87, 87, {56}, "CLEAN", kEffect, kEffectParam27, NoText, Value, true},
    {88, 88, {56}, "DRIVE", kEffect, kEffectParam27, NoText, Value, true},
    {89, 89, {56}, "", kNoModule, 0, NoText, Curve, false},
    {90, 90, {53, 55}, "GR METER", kNoModule, 0, NoText, Reduction, false},
    {91, 91, {52, 54}, "GR METER", kNoModule, 0, NoText, TwoReductions, false},

    // Effects that move a source or the field around the listener
    {92, 92, {62, 63}, "", kNoModule, 0, NoText, Value, false},
    {93, 93, {62, 63, 64}, "JOY CTRL", kBackupKeySelect, kKeySelectEffLink, OffOn, Value, false},
    {94, 96, {62}, "", kEffect, kEffectParam17, NoText, Value, false}, // three buttons, one value
    {94, 96, {63, 64}, "", kEffect, kEffectParam9, NoText, Value, false},
    {97, 97, {62}, "", kEffect, kEffectParam28, NoText, Value, false}, // a flag within the value
    {97, 97, {63}, "", kEffect, kEffectParam17, NoText, Value, false},
    {98, 98, {62}, "", kEffect, kEffectParam20, NoText, Value, false},
    {98, 98, {63}, "", kEffect, kEffectParam11, NoText, Value, false},
    {99, 101, {62}, "", kNoModule, 0, NoText, Value, false},
    {102, 102, {63}, "", kEffect, kEffectParam10, NoText, Value, false},
    {103, 103, {62}, "", kEffect, kEffectParam28, NoText, Value, false}, // times, in two parameters
    {104, 104, {63}, "", kEffect, kEffectParam17, NoText, Value, false},
    {105, 105, {63}, "", kEffect, kEffectParam19, NoText, Value, false},
    {106, 106, {63}, "", kEffect, kEffectParam21, NoText, Value, false},
    {107, 108, {64}, "", kEffect, kEffectParam30, NoText, Value, false}, // two buttons, one value
    {109, 109, {62}, "", kNoModule, 0, NoText, Value, false},
    {110, 110, {63}, "", kNoModule, 0, NoText, Value, false},
    {111, 111, {64}, "", kNoModule, 0, NoText, Value, false},
    {112, 116, {62}, "", kEffect, kEffectParam28, NoText, Value, false},
    {117, 130, {63}, "", kEffect, kEffectParam17, NoText, Value, false},
    {131, 131, {64}, "", kEffect, kEffectParam30, NoText, Value, false},
};

} // namespace

// Unknown types belong to nothing, not even to AnyType rows. The markers count only in the first
// place.
bool SpecialEffectNumber::belongsTo(int type) const {
    if (!effectType(type)) return false;
    if (types[0] == AnyType) return true;
    if (types[0] == WithTempo) return hasTempo(type);
    // Type 0 has to be refused before the search: unused places in types are 0, so it would match
    // each row that lists fewer than four types.
    return type && std::find(std::begin(types), std::end(types), type) != std::end(types);
}

const SpecialEffectNumber* specialEffectNumber(int type, int number) {
    for (const Special& special : kSpecials)
        if (number >= special.first && number <= special.last && special.belongsTo(type)) return &special;
    return nullptr;
}

int effectParameterOfNumber(int type, int number) {
    return effectType(type) && number >= 0 && number < 32 ? kParameterOfNumber[type][number] : -1;
}

// A parameter with a place in the type's order gets that number even if a special row names it
// too.
int effectNumberOfAddress(int type, int module, int parameter) {
    if (!effectType(type)) return kNoEffectNumber;
    if (const int p = parameter - kEffectParam1; module == kEffect && p >= 0 && p < 32)
        if (const int number = kNumberOfParameter[type][p]; number >= 0) return number;
    // Rows without addressed are passed over, such as PLAY, although its module and parameter are
    // set. CLEAN and DRIVE share a parameter, and the earlier row, 87, answers here for both.
    for (const Special& special : kSpecials)
        if (special.addressed && special.module == module && special.parameter == parameter &&
            special.belongsTo(type))
            return special.first;
    return kNoEffectNumber;
}

// The result is empty when the type lacks the number, as with 40, which neither table covers.
// Number 68 on a type with tempo exists but has no address.
EffectNumberAddress effectAddressOfNumber(int type, int number) {
    if (const int parameter = effectParameterOfNumber(type, number); parameter >= 0)
        return {true, std::pair(kEffect, kEffectParam1 + parameter)};
    const Special* const special = specialEffectNumber(type, number);
    if (!special) return {};
    // Covers the rows with kNoModule as well as those that name a parameter but don't give it out,
    // such as the pads.
    if (!special->addressed) return {true, {}};
    return {true, std::pair(special->module, special->parameter)};
}
