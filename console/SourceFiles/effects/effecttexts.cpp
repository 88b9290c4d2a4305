#include "console/SourceFiles/effects/effecttexts.h"

#include "console/SourceFiles/mem_mixer.h"
#include "console/SourceFiles/preferrednumbers.h"
#include "console/SourceFiles/rules/lookup.h"
#include "console/SourceFiles/valuetexts.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>
#include <vector>

// -- writing --

void EffectText::put(std::string_view value) {
    putLeft(value, std::max(0, valueWidth - static_cast<int>(value.size())));
}

void EffectText::putLeft(std::string_view value, int at) {
    std::copy_n(value.data(), std::min<std::size_t>(value.size(), width - at), characters + at);
}

void EffectText::putWhole(std::string_view text) {
    putLeft(text, 0);
    characters[std::min<std::size_t>(text.size(), width)] = '\0';
}

void EffectText::putUnit(const char* unit) {
    characters[valueWidth] = unit[0];
    characters[valueWidth + 1] = unit[0] ? unit[1] : '\0';
}

void EffectText::putNumber(std::int64_t value, int decimals, bool withPlus) {
    std::uint64_t left = value < 0 ? -static_cast<std::uint64_t>(value) : static_cast<std::uint64_t>(value);
    int at = valueWidth;
    const auto before = [&](char character) {
        if (at > 0) characters[--at] = character;
    };
    for (int digit = 0; digit <= decimals || left; ++digit, left /= 10) {
        if (digit && digit == decimals) before('.');
        before(static_cast<char>('0' + left % 10));
    }
    if (value < 0 || (withPlus && value > 0)) before(value < 0 ? '-' : '+');
}

namespace {

using enum EffectFormat;

// -- scales --

using Scale = std::vector<int>;

template <class Entry> Scale scale(int count, Entry entry) {
    Scale numbers;
    for (int n = 0; n < count; ++n) numbers.push_back(static_cast<int>(std::lround(entry(n))));
    return numbers;
}

// At least a step apart, so that no two read the same.
Scale apart(Scale numbers, int step = 1) {
    for (std::size_t n = 1; n < numbers.size(); ++n) numbers[n] = std::max(numbers[n], numbers[n - 1] + step);
    return numbers;
}

Scale geometric(int count, double first, double last, int step = 1) {
    return apart(scale(count,
                       [=](int n) {
                           const double wanted = first * std::pow(last / first, n / (count - 1.0));
                           return std::round(wanted / step) * step;
                       }),
                 step);
}

Scale join(std::initializer_list<Scale> parts) {
    Scale joined;
    for (const Scale& part : parts) joined.insert(joined.end(), part.begin(), part.end());
    return joined;
}

Scale steps(int first, int last, int step) {
    return scale((last - first) / step + 1, [=](int n) { return first + n * step; });
}

int at(std::span<const int> numbers, std::int64_t n) {
    return numbers[static_cast<std::size_t>(std::clamp<std::int64_t>(n, 0, std::ssize(numbers) - 1))];
}

std::string_view entryOf(std::span<const std::string> texts, std::int64_t n) {
    return n >= 0 && n < std::ssize(texts) ? texts[static_cast<std::size_t>(n)] : std::string_view();
}
constexpr int kQualityTexts = 9;

// In tenths of a second.
const Scale kReverbTimes =
    join({steps(3, 50, 1), steps(55, 100, 5), steps(110, 200, 10), steps(250, 950, 50), {990}});

// The speed of modulators in thousandths of a hertz; the first entry follows the other modulator.
Scale speeds(int slowest, int fastest) { return join({{0}, geometric(251, slowest, fastest)}); }

// In tenths of a decibel for the first five, then in hundredths.
const Scale kAttenuations = scale(201, [](int n) {
    if (n < 2) return n ? 1380.0 : 1800.0;
    return std::log10(200.0 / n) * (n < 5 ? 600 : 6000);
});

// Hundredths up to 10, tenths up to 100, then whole numbers.
constexpr int kInfiniteRatio = 3000;
const Scale kFineRatios =
    join({geometric(86, 100, 975, 5), geometric(29, 100, 990), {100, 150, 200, 300, 500, kInfiniteRatio}});

// Microseconds up to 10 ms, then hundredths of a millisecond.
const Scale kFastAttacks = [] {
    constexpr int microseconds = 105;
    const auto entry = [](int n) { return 22 + 50378 * std::pow(n / 200.0, 2.5); };
    return join({apart(scale(microseconds, entry)),
                 scale(201 - microseconds, [=](int n) { return entry(n + microseconds) / 10; })});
}();
const Scale kSmoothAttacks = join({geometric(214, 10, 9999), geometric(70, 1000, 8000)});

// Hundredths of a millisecond
const Scale kFastReleases = geometric(201, 5000, 60000);
// Tenths of a millisecond
const Scale kSmoothReleases = geometric(301, 100, 20000);

constexpr int kLowestBandFrequency = -4; // 16 Hz, in steps from 20 Hz
constexpr int kRoomFrequencies[] = {
    20,   22,   25,   28,   32,   36,   40,    45,    50,    56,    63,    70,    80,   90,   100,  110,
    125,  140,  160,  180,  200,  225,  250,   280,   315,   355,   400,   450,   500,  560,  630,  700,
    800,  900,  1000, 1100, 1200, 1400, 1600,  1800,  2000,  2200,  2500,  2800,  3200, 3600, 4000, 4500,
    5000, 5600, 6300, 7000, 8000, 9000, 10000, 11000, 12000, 14000, 16000, 18000, 20000};

// Kilometres an hour
const Scale kTravelSpeeds = [] {
    Scale fast = join({steps(3, 30, 1), steps(32, 90, 2)});
    for (int tens = 90; tens < 160; tens += 10)
        for (const int more : {3, 5, 7, 10}) fast.push_back(tens + more);
    return join(
        {fast,
         {163, 165, 167, 170, 175, 180},
         steps(190, 300, 10),
         {330, 350, 370, 400, 430, 450, 470, 500, 530, 550, 570, 600, 630, 650, 670, 700, 730, 750, 770},
         steps(800, 1000, 50)});
}();

// -- how they read --

// "20.0 ", " 100 ", "1.00k", "10.0k"
void putFrequency(EffectText& text, int decihertz) {
    EffectText digits;
    const bool kilo = decihertz >= 10000;
    if (!kilo) {
        digits.putNumber(decihertz < 1000 ? decihertz : decihertz / 10, decihertz < 1000);
        text.putLeft(digits.view().substr(2, 4), 1);
    } else {
        const bool two = decihertz < 100000;
        digits.putNumber(decihertz / (two ? 100 : 1000), two ? 2 : 1);
        text.putLeft(digits.view().substr(2, 4), 1);
        text.putLeft("k", 5);
    }
}

// Steps from 20 Hz
void putPreferred(EffectText& text, std::int64_t step) {
    constexpr int perDecade = 40, from10Hz = 12;
    int index = static_cast<int>(std::clamp<std::int64_t>(step, kLowestBandFrequency, 132)) + from10Hz;
    int decihertz = static_cast<int>(std::lround(kPreferredNumbers[index % perDecade] * 100));
    for (; index >= perDecade; index -= perDecade) decihertz *= 10;
    putFrequency(text, decihertz);
}

void putRoomFrequency(EffectText& text, std::int64_t n) {
    putFrequency(text, lookUp(kRoomFrequencies, n, 20000) * 10);
}

// Digits that don't fit are cut off, not rounded.
void putHold(EffectText& text, int hundredths) {
    if (hundredths < 1000)
        text.putNumber(hundredths, 2);
    else if (hundredths < 10000)
        text.putNumber(hundredths / 10, 1);
    else if (hundredths < 100000)
        text.putNumber(hundredths / 100, 0);
    else
        return text.putNumber(hundredths / 1000, 2);
    const std::string digits(text.view().substr(1, 5));
    text.putLeft(digits, 0);
    text.putLeft("m", 5);
}

void putDecay(EffectText& text, int ms) {
    if (ms >= 1000) return text.putNumber(ms < 10000 ? ms / 10 : ms / 100, ms < 10000 ? 2 : 1);
    text.put(std::to_string(ms) + 'm');
}

// To the left and right of a centre.
void putPosition(EffectText& text, std::int64_t n, char before, char after) {
    constexpr int centre = 63;
    if (n == centre) return text.put("CENTER");
    text.put((n < centre ? before : after) + std::to_string(std::abs(n - centre)));
}

// In tenths of a metre
void putPlace(EffectText& text, std::int64_t n, char before, char after) {
    constexpr int centre = 3200;
    const std::int64_t distance = std::abs(n - centre);
    if (!distance) return text.putWhole("CENTER  ");
    text.put((n < centre ? before : after) + std::to_string(distance / 10) + '.' +
             std::to_string(distance % 10));
}

void putMidiTrigger(EffectText& text, std::int64_t n) {
    constexpr int all = 62;
    if (n == 0 || n == all) return text.put(n ? "ALL" : "OFF");
    constexpr const char* notes[] = {"C ", "C#", "D ", "D#", "E ", "F ", "F#", "G ", "G#", "A ", "A#", "B "};
    text.put(notes[(n - 1) % 12] + std::to_string((n - 1) / 12 + 1));
}

// Wider than high to the left, higher than wide to the right.
void putAspect(EffectText& text, std::int64_t n) {
    constexpr int square = 30;
    if (n == square) return text.put("1/1");
    const auto tenths = std::abs(n - square) + 10;
    const std::string number = std::to_string(tenths / 10) + '.' + std::to_string(tenths % 10);
    text.put(n < square ? "1/" + number : number + "/1");
}

void putNote(EffectText& text, std::int64_t n) {
    if (n <= 0) return text.put(" ---- ");
    const auto glyph = static_cast<char>(0x80 + 2 * n);
    const char pair[] = {glyph, static_cast<char>(glyph + 1), ' ', ' '};
    text.put({pair, sizeof pair});
}

// Larger rooms sound longer at the same setting.
void putRoomReverb(EffectText& text, const EffectTextContext& context, std::int64_t n) {
    constexpr int usualSizes[] = {30, 19, 15}, firstRoomType = 58;
    const int smaller =
        static_cast<std::int8_t>(lookUp(usualSizes, context.type - firstRoomType, 30) - context.roomSize);
    const double factor = smaller > 0 ? std::pow(0.965, smaller) : std::pow(1.035, -smaller);
    text.putNumber(static_cast<std::int64_t>(factor * at(kReverbTimes, n) * 10 + 0.5), 2);
}

std::int64_t tenthMilliseconds(std::int64_t samples, int samplingRate) {
    constexpr double perTenth[] = {4.41, 4.8, 8.82, 9.6};
    return static_cast<std::int64_t>(static_cast<double>(samples) / lookUp(perTenth, samplingRate, 4.8) +
                                     0.5);
}

void putValue(EffectText& text, const EffectTextContext& context, const EffectParameterKind& kind,
              std::int32_t value) {
    const std::int64_t n = std::int64_t{value} + kind.offset;
    switch (kind.format) {
    case Number:
        return text.putNumber(n, kind.decimals);
    case Signed:
        return text.putNumber(n, kind.decimals, true);
    case Twofold:
        return text.putNumber(2 * n, kind.decimals);
    case Fourfold:
        return text.putNumber(4 * n, kind.decimals);
    case Fivefold:
        return text.putNumber(5 * n, kind.decimals);
    case SignedFivefold:
        return text.putNumber(5 * n, kind.decimals, true);

    // -- times --
    case ReverbTime:
        return text.putNumber(at(kReverbTimes, n), kind.decimals);
    case RoomReverbTime:
        return putRoomReverb(text, context, n);
    case Hold:
        return putHold(text, at(holdTimes(context.samplingRate), n));
    case Decay:
        return putDecay(text, at(decayTimes(context.samplingRate), n));
    case FastAttack:
        return text.putNumber(at(kFastAttacks, n), n < 105 ? 3 : 2);
    case FastRelease:
        return text.putNumber(at(kFastReleases, n), kind.decimals);
    case SmoothAttack:
        return text.putNumber(at(kSmoothAttacks, n), n < 214 ? 3 : 2);
    case SmoothRelease:
        return text.putNumber(at(kSmoothReleases, n), kind.decimals);
    case Samples:
        return text.putNumber(tenthMilliseconds(n, context.samplingRate), kind.decimals);
    case Frames: {
        char frames[16];
        std::snprintf(frames, sizeof frames, "%03d.%02d", static_cast<int>(n / context.framesPerSecond),
                      static_cast<int>(n % context.framesPerSecond));
        return text.put(frames);
    }
    case Note:
        text.symbol = kind.offset ? EffectText::FrequencyNote : EffectText::TimeNote;
        return putNote(text, n);

    // -- levels and ratios --
    case GateLevel:
        return value == 0 ? text.putWhole("   OFF  ") : text.putNumber(n, kind.decimals);
    case Ceiling:
        return value == kind.max ? text.putWhole("   OFF  ") : text.putNumber(n, kind.decimals, true);
    case Attenuation:
        return text.putNumber(-at(kAttenuations, n), n < 5 ? 1 : n < 200 ? 2 : 0);
    case FineRatio:
        if (at(kFineRatios, n) == kInfiniteRatio) return text.put("\x10\x11");
        return text.putNumber(at(kFineRatios, n), n < 86 ? 2 : n < 115 ? 1 : 0);

    // -- frequencies --
    case Frequency:
    case BandFrequency:
        return putPreferred(text, n);
    case HighPass:
        return value == 0 ? text.putWhole("  Thru  ") : putPreferred(text, n);
    case LowPass:
        return value == kind.max ? text.putWhole("  Thru  ") : putPreferred(text, n);
    case RoomFrequency:
        return putRoomFrequency(text, n);
    case RoomHighPass:
        return value == 0 ? text.putWhole("  Thru  ") : putRoomFrequency(text, n);
    case RoomLowPass:
        return value == kind.max ? text.putWhole("  Thru  ") : putRoomFrequency(text, n);
    case EqQuality:
        return text.put(entryOf(findValueTextTable(kQualityTexts), n));
    case BandQuality:
        return text.putNumber(std::lround(50 * std::exp2(static_cast<double>(n) / 12)), kind.decimals);

    // -- phasers --
    case Phase:
        return text.putNumber((n * 5625 + 5) / 10, kind.decimals);
    case PhaserDepth:
        return text.putNumber(100 + (n * 18 + 2) / 5, kind.decimals);
    case Speed:
    case FirstRate:
    case SecondRate: {
        static const Scale scales[] = {speeds(100, 10000), speeds(67, 20000), speeds(111, 20000)};
        const Scale& scale = scales[static_cast<int>(kind.format) - static_cast<int>(Speed)];
        return n ? text.putNumber(at(scale, n), 3) : text.putWhole("  SYNC  ");
    }

    // -- places --
    case LeftRight:
        return putPosition(text, n, 'L', 'R');
    case FrontRear:
        return putPosition(text, n, 'F', 'R');
    case RearFront:
        return putPosition(text, n, 'R', 'F');
    case FieldLeftRight:
        return putPlace(text, n, 'L', 'R');
    case FieldFrontRear:
        return putPlace(text, n, 'R', 'F');
    case Aspect:
        return putAspect(text, n);
    case TravelSpeed:
        return text.put(std::to_string(at(kTravelSpeeds, n)) + "km");
    case MidiTrigger:
        return putMidiTrigger(text, n);

    case List:
        if (n < std::ssize(kind.list)) text.put(kind.list[static_cast<std::size_t>(n)]);
    }
}

std::string shortened(const EffectText& text, const EffectParameterKind& kind) {
    std::string_view view = text.view();
    if (view.ends_with(kind.unit)) view.remove_suffix(std::strlen(kind.unit));
    std::string result(view);
    std::erase(result, ' ');
    return result;
}

} // namespace

EffectTextContext EffectTextContext::of(const CMixerMemory& memory, int unit) {
    constexpr int roomSize = 5;
    const int rate = memory[kSetupTCEventParams].GetRawValue(0, kTCEventFrameRate);
    return {memory[kBackupCurrentFs].GetRawValue(0, kCurrentFs),
            rate == 4   ? 25
            : rate == 5 ? 24
                        : 30,
            memory[kEffect].GetRawValue(unit, kEffectType),
            memory[kEffect].GetRawValue(unit, kEffectParam1 + roomSize) & 0xFF};
}

EffectText effectText(const EffectTextContext& context, EffectKind number, std::int32_t value) {
    EffectText text;
    if (number == EffectKind::None) return text;
    const EffectParameterKind& kind = effectParameter(number);
    text.putUnit(kind.unit); // some values take its room
    putValue(text, context, kind, std::clamp(value, 0, kind.max));
    return text;
}

EffectRangeTexts effectRangeTexts(const EffectTextContext& context, EffectKind number) {
    if (number == EffectKind::None) return {};
    const EffectParameterKind& kind = effectParameter(number);
    const auto end = [&](std::int32_t value) { return shortened(effectText(context, number, value), kind); };
    if (!isFreezePoint(number)) return {end(0), end(kind.max)};
    const bool doubleRate = context.samplingRate & 2;
    const std::int64_t longest = tenthMilliseconds(doubleRate ? 262000 : 131000, context.samplingRate);
    return {end(0), std::to_string(longest / 10) + 'm'};
}
