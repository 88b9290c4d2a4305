#pragma once

#include "console/SourceFiles/effects/effectparameters.h"

#include <string>
#include <string_view>

class CMixerMemory;

// What else a value's text may depend on.
struct EffectTextContext {
    int samplingRate = 1; // 0 to 3: 44.1, 48, 88.2 and 96 kHz
    int framesPerSecond = 30;
    int type = 0;
    int roomSize = 0; // of the simulated rooms

    static EffectTextContext of(const CMixerMemory&, int unit);
};

// Up to 8 characters as on the console's own display: six for the value, aligned to the right, and two for
// its unit. The bytes 10 and 11 (hexadecimal) together are the sign for infinity.
class EffectText {
public:
    // A note is better shown as a picture than with these characters.
    enum Symbol : std::uint8_t { Plain, TimeNote, FrequencyNote };

    Symbol symbol = Plain;
    std::string_view view() const { return characters; }

    // -- writing --
    static constexpr int valueWidth = 6, width = 8;
    void put(std::string_view value);     // aligned to the right
    void putWhole(std::string_view text); // and nothing else
    void putLeft(std::string_view value, int at);
    void putUnit(const char* unit); // a single blank ends the text
    void putNumber(std::int64_t value, int decimals, bool withPlus = false);

private:
    char characters[width + 1] = "        ";
};

EffectText effectText(const EffectTextContext&, EffectKind, std::int32_t value);

// The ends of a parameter's range in short: no blanks, no unit.
struct EffectRangeTexts {
    std::string min, max;
};
EffectRangeTexts effectRangeTexts(const EffectTextContext&, EffectKind);
