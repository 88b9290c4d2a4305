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

// -- lists: entry n reads n --

constexpr int kLongestList = 19;
struct List {
    EffectFormat format;
    const char* texts[kLongestList]; // null behind the last
};
using enum EffectFormat;
constexpr List kLists[] = {
    {ReflectionType, {"S-Hall", "L-Hall", "Random", "Revers", "Plate", "Spring", "Type-A", "Type-B"}},
    {OffOn, {"OFF", "ON"}},
    {Wave, {"Sine", "Tri", "Square"}},
    {Stages, {"2", "4", "6", "8", "10", "12", "14", "16"}},
    {Direction, {"L<->R", "L-->R", "L<--R", "Turn L", "Turn R"}},
    {UpDown, {"UP", "DOWN"}},
    {StopStart, {"STOP", "START"}},
    {SlowFast, {"SLOW", "FAST"}},
    {OscillatorSelf, {"OSC", "SELF"}},
    {InputMidi, {"INPUT", "MIDI"}},
    {FilterType, {"LPF", "HPF", "BPF"}},
    {DistortionType, {"DST1", "DST2", "OVD1", "OVD2", "CRUNCH"}},
    {AmpType,
     {"STK-M1", "STK-M2", "THRASH", "MIDBST", "CMB-PG", "CMB-VR", "CMB-DX", "CMB-TW", "MINI", "FLAT"}},
    {RecordMode, {"MANUAL", "INPUT"}},
    {PlayMode, {"MOMENT", "CONTI.", "INPUT"}},
    {ReverbType, {"Hall", "Room", "Stage", "Plate"}},
    {StickControl, {"OFF", "NORMAL", "INVERT"}},
    {PanTrigger, {"OFF", "HOLD", "INPUT1", "INPUT2", "INPUT3", "INPUT4", "INPUT5", "INPUT6", "MIDI"}},
    {Ratio,
     {"1:1", "1.1:1", "1.3:1", "1.5:1", "1.7:1", "2:1", "2.5:1", "3:1", "3.5:1", "4:1", "5:1", "6:1", "8:1",
      "10:1", "20:1", "\x10\x11:1"}},
    {KeyLink, {"5.1", "5.0", "3+2", "2+2"}},
    {Slope, {"-6dB", "-12dB"}},
    {SoftHard, {"Soft", "Hard"}},
    {FixedRatio, {"2:1", "4:1", "8:1", "12:1", "20:1"}},
    {TapeDeck, {"Swss70", "Swss78", "Swss85", "Amer70"}},
    {TapeSpeed, {"15i", "30i"}},
    {TapeKind, {"Old", "New"}},
    {LowBandType, {"HPF-2", "HPF-1", "LSH-1", "LSH-2"}},
    {HighBandType, {"LPF-2", "LPF-1", "HSH-1", "HSH-2"}},
    {Knee, {"SOFT", "MEDIUM", "HARD"}},
    {SourceWidth, {"OMNI", "WIDE", "NARROW"}},
    {SourceMode, {"MANUAL", "FORWRD", "LIS"}},
    {ListenerMode, {"MANUAL", "FORWRD", "SRC"}},
    {StickTarget, {"SRC", "OFF", "LIS"}},
    {DegreeStep, {"1", "2", "3", "6", "10", "20", "30", "45", "60", "90", "120"}},
    {RadiusRatio,
     {"0.10", "0.20", "0.30", "0.40", "0.50", "0.60", "0.70", "0.80", "0.90", "1.00", "1.11", "1.25", "1.43",
      "1.67", "2.00", "2.50", "3.33", "5.00", "10.0"}},
    {Distance, {"OFF", "1", "2", "3", "4", "5", "6", "7", "8", "9", "10"}},
    {Interpolation, {"LINEAR", "CIRCLE"}},
    {Transport, {"STOP", "PLAY", "RTZ"}},
    {PlaybackMode, {"ONCE", "GO&REV", "LOOP"}},
    {Shape, {"Sine", "Square"}},
    {Sweep, {"LFO1", "LFO2"}},
    {SweepPhase, {"NORM", "REV"}},
};

constexpr auto kListOf = [] {
    std::array<const List*, static_cast<std::size_t>(SweepPhase) + 1> lists = {};
    for (const List& list : kLists) lists[static_cast<std::size_t>(list.format)] = &list;
    return lists;
}();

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

int at(const Scale& numbers, std::int64_t n) {
    return numbers[static_cast<std::size_t>(std::clamp<std::int64_t>(n, 0, std::ssize(numbers) - 1))];
}

std::string_view entryOf(std::span<const std::string> texts, std::int64_t n) {
    return n >= 0 && n < std::ssize(texts) ? texts[static_cast<std::size_t>(n)] : std::string_view();
}
constexpr int kQualityTexts = 9;

int timeAt(std::span<const int> times, std::int64_t n) {
    return times.empty()
               ? 0
               : times[static_cast<std::size_t>(std::clamp<std::int64_t>(n, 0, std::ssize(times) - 1))];
}

// In tenths of a second.
const Scale& reverbTimes() {
    static const Scale numbers =
        join({steps(3, 50, 1), steps(55, 100, 5), steps(110, 200, 10), steps(250, 950, 50), {990}});
    return numbers;
}

// The speed of modulators in thousandths of a hertz; the first entry follows the other modulator.
Scale speeds(int slowest, int fastest) { return join({{0}, geometric(251, slowest, fastest)}); }

// In tenths of a decibel for the first five, then in hundredths.
const Scale& attenuations() {
    static const Scale numbers = scale(201, [](int n) {
        if (n < 2) return n ? 1380.0 : 1800.0;
        return std::log10(200.0 / n) * (n < 5 ? 600 : 6000);
    });
    return numbers;
}

// Hundredths up to 10, tenths up to 100, then whole numbers.
constexpr int kInfiniteRatio = 3000;
const Scale& fineRatios() {
    static const Scale numbers = join(
        {geometric(86, 100, 975, 5), geometric(29, 100, 990), {100, 150, 200, 300, 500, kInfiniteRatio}});
    return numbers;
}

// Microseconds up to 10 ms, then hundredths of a millisecond.
const Scale& fastAttacks() {
    constexpr int microseconds = 105;
    static const Scale numbers = [] {
        const auto entry = [](int n) { return 22 + 50378 * std::pow(n / 200.0, 2.5); };
        return join({apart(scale(microseconds, entry)),
                     scale(201 - microseconds, [=](int n) { return entry(n + microseconds) / 10; })});
    }();
    return numbers;
}
const Scale& smoothAttacks() {
    static const Scale numbers = join({geometric(214, 10, 9999), geometric(70, 1000, 8000)});
    return numbers;
}

// Hundredths of a millisecond
const Scale& fastReleases() {
    static const Scale numbers = geometric(201, 5000, 60000);
    return numbers;
}
// Tenths of a millisecond
const Scale& smoothReleases() {
    static const Scale numbers = geometric(301, 100, 20000);
    return numbers;
}

constexpr int kLowestBandFrequency = -4; // 16 Hz, in steps from 20 Hz
constexpr int kRoomFrequencies[] = {
    20,   22,   25,   28,   32,   36,   40,    45,    50,    56,    63,    70,    80,   90,   100,  110,
    125,  140,  160,  180,  200,  225,  250,   280,   315,   355,   400,   450,   500,  560,  630,  700,
    800,  900,  1000, 1100, 1200, 1400, 1600,  1800,  2000,  2200,  2500,  2800,  3200, 3600, 4000, 4500,
    5000, 5600, 6300, 7000, 8000, 9000, 10000, 11000, 12000, 14000, 16000, 18000, 20000};

// Kilometres an hour
const Scale& travelSpeeds() {
    static const Scale numbers = [] {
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
    return numbers;
}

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
bool putPlace(EffectText& text, std::int64_t n, char before, char after) {
    constexpr int centre = 3200;
    const std::int64_t distance = std::abs(n - centre);
    if (!distance) {
        text.putLeft("CENTER  ", 0);
        return false;
    }
    text.put((n < centre ? before : after) + std::to_string(distance / 10) + '.' +
             std::to_string(distance % 10));
    return true;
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
    text.putNumber(static_cast<std::int64_t>(factor * at(reverbTimes(), n) * 10 + 0.5), 2);
}

std::int64_t tenthMilliseconds(std::int64_t samples, int samplingRate) {
    constexpr double perTenth[] = {4.41, 4.8, 8.82, 9.6};
    return static_cast<std::int64_t>(static_cast<double>(samples) / lookUp(perTenth, samplingRate, 4.8) +
                                     0.5);
}

// Writes the value; false when that took the room of the unit too.
bool putValue(EffectText& text, const EffectTextContext& context, const EffectParameterKind& kind,
              std::int32_t value) {
    const std::int64_t n = std::int64_t{value} + kind.offset;
    const auto thru = [&](bool open) {
        if (open) text.putLeft("  Thru  ", 0);
        return open;
    };
    const auto off = [&](bool without) {
        if (without) text.putLeft("   OFF  ", 0);
        return without;
    };
    const auto speed = [&](const Scale& speeds) {
        if (n)
            text.putNumber(at(speeds, n), 3);
        else
            text.putLeft("  SYNC  ", 0);
        return n != 0;
    };

    switch (kind.format) {
    case Number:
        text.putNumber(n, kind.decimals);
        break;
    case Signed:
        text.putNumber(n, kind.decimals, true);
        break;
    case HalfDecibels:
    case TapeBias:
        text.putNumber(n * 5, kind.decimals, true);
        break;
    case Rate:
        text.putNumber(n * 5, kind.decimals);
        break;
    case ReverbTime:
        text.putNumber(at(reverbTimes(), n), kind.decimals);
        break;
    case RoomReverbTime:
        putRoomReverb(text, context, n);
        break;
    case Hold:
        putHold(text, timeAt(holdTimes(context.samplingRate), n));
        break;
    case Decay:
        putDecay(text, timeAt(decayTimes(context.samplingRate), n));
        break;
    case Samples:
        text.putNumber(tenthMilliseconds(n, context.samplingRate), 1);
        break;
    case Tenths:
        text.putNumber(n, 1);
        break;
    case Frames: {
        char frames[16];
        std::snprintf(frames, sizeof frames, "%03d.%02d", static_cast<int>(n / context.framesPerSecond),
                      static_cast<int>(n % context.framesPerSecond));
        text.put(frames);
        break;
    }
    case Note:
        text.symbol = kind.offset ? EffectText::FrequencyNote : EffectText::TimeNote;
        putNote(text, n);
        break;

    // -- levels and ratios --
    case GateLevel:
        if (off(n == 0)) return false;
        text.putNumber(n - 61, 0);
        break;
    case Ceiling:
        if (off(n == 1)) return false;
        text.putNumber(n, 1, true);
        break;
    case Threshold:
        text.putNumber(2 * n - 600, 1);
        break;
    case OutputGain:
        text.putNumber(2 * n - 200, 1);
        break;
    case Attenuation:
        text.putNumber(-at(attenuations(), n), n < 5 ? 1 : n < 200 ? 2 : 0);
        break;
    case FineRatio:
        if (at(fineRatios(), n) == kInfiniteRatio)
            text.put("\x10\x11");
        else
            text.putNumber(at(fineRatios(), n), n < 86 ? 2 : n < 115 ? 1 : 0);
        break;

    // -- frequencies --
    case HighPass:
        if (thru(n == 0)) return false;
        putPreferred(text, n);
        break;
    case LowPass:
        if (thru(n == kind.max)) return false;
        putPreferred(text, n + 16);
        break;
    case LowFrequency:
        putPreferred(text, n + 1);
        break;
    case FilterFrequency:
        putPreferred(text, n + 6);
        break;
    case HighFrequency:
        putPreferred(text, n + 16);
        break;
    case EqFrequency:
        putPreferred(text, n + 28);
        break;
    case BandFrequency:
        putPreferred(text, n + kLowestBandFrequency);
        break;
    case RoomHighPass:
        if (thru(n == 0)) return false;
        putRoomFrequency(text, n);
        break;
    case RoomLowPass:
        if (thru(n == 60)) return false;
        putRoomFrequency(text, n);
        break;
    case RoomFrequency:
        putRoomFrequency(text, n);
        break;
    case EqQuality:
        text.put(entryOf(findValueTextTable(kQualityTexts), n));
        break;
    case BandQuality:
        text.putNumber(std::lround(50 * std::exp2(static_cast<double>(n) / 12)), 2);
        break;

    // -- times --
    case FastAttack:
        text.putNumber(at(fastAttacks(), n), n < 105 ? 3 : 2);
        break;
    case FastRelease:
        text.putNumber(at(fastReleases(), n), kind.decimals);
        break;
    case SmoothAttack:
        text.putNumber(at(smoothAttacks(), n), n < 214 ? 3 : 2);
        break;
    case SmoothRelease:
        text.putNumber(at(smoothReleases(), n), kind.decimals);
        break;

    // -- phasers --
    case Phase:
        text.putNumber((n * 5625 + 5) / 10, 2);
        break;
    case PhaserStages:
        text.putNumber(2 * n + 4, 0);
        break;
    case Amount:
        text.putNumber(4 * n, 2);
        break;
    case PhaserDepth:
        text.putNumber(100 + (n * 18 + 2) / 5, 2);
        break;
    case Speed: {
        static const Scale numbers = speeds(100, 10000);
        return speed(numbers);
    }
    case FirstRate: {
        static const Scale numbers = speeds(67, 20000);
        return speed(numbers);
    }
    case SecondRate: {
        static const Scale numbers = speeds(111, 20000);
        return speed(numbers);
    }

    // -- places --
    case LeftRight:
        putPosition(text, n, 'L', 'R');
        break;
    case FrontRear:
        putPosition(text, n, 'F', 'R');
        break;
    case RearFront:
        putPosition(text, n, 'R', 'F');
        break;
    case FieldLeftRight:
        return putPlace(text, n, 'L', 'R');
    case FieldFrontRear:
        return putPlace(text, n, 'R', 'F');
    case Aspect:
        putAspect(text, n);
        break;
    case TravelSpeed:
        text.put(std::to_string(at(travelSpeeds(), n)) + "km");
        break;
    case MidiTrigger:
        putMidiTrigger(text, n);
        break;

    default: {
        const List* const list = kListOf[static_cast<std::size_t>(kind.format)];
        if (const char* const entry = list ? lookUp(list->texts, n) : nullptr) text.put(entry);
    }
    }
    return true;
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
    if (number == kNoKind) return text;
    const EffectParameterKind& kind = effectParameter(number);
    if (putValue(text, context, kind, std::clamp(value, 0, kind.max))) text.putUnit(kind.unit);
    return text;
}

EffectRangeTexts effectRangeTexts(const EffectTextContext& context, EffectKind number) {
    if (number == kNoKind) return {};
    const EffectParameterKind& kind = effectParameter(number);
    const auto end = [&](std::int32_t value) { return shortened(effectText(context, number, value), kind); };
    if (!isFreezePoint(number)) return {end(0), end(kind.max)};
    const bool doubleRate = context.samplingRate & 2;
    const std::int64_t longest = tenthMilliseconds(doubleRate ? 262000 : 131000, context.samplingRate);
    return {end(0), std::to_string(longest / 10) + 'm'};
}
