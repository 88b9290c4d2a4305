/*
 * Builds the texts and numbers that parameter values are shown as, and hands out views into them.
 * Scale functions work out the numbers, text functions turn each into a string, and the two make
 * functions file the results under the ids of valuetable, each with one or more variants. The
 * first request builds a whole set, and later ones only look up. Position is meaning here: an
 * entry added or dropped in the middle shifts all that follow, and a text table and its number
 * table have to stay in step.
 */
#include "console/SourceFiles/valuetexts.h"

#include "console/SourceFiles/preferrednumbers.h"
#include "memapi/faderlaw.h"
#include "memapi/valuetables.h"

#include <algorithm>
#include <array>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <map>
#include <vector>

namespace {

using Texts = std::vector<std::string>;
using Numbers = std::vector<float>;

// With a decimal point, wherever the program runs.
template <class... Args> std::string format(const char* pattern, Args... args) {
    // Created once and kept for the life of the program.
    static const locale_t plain = newlocale(LC_NUMERIC_MASK, "C", nullptr);
    // uselocale switches the calling thread alone, so other threads keep their own decimal sign.
    // The former locale has to be put back before returning.
    const locale_t usual = uselocale(plain);
    char text[32];
    // Anything beyond 31 characters is cut off.
    std::snprintf(text, sizeof text, pattern, args...);
    uselocale(usual);
    return text;
}

// "pattern" for each number from first to last.
Texts run(const char* pattern, int first, int last) {
    Texts texts;
    for (int i = first; i <= last; ++i) texts.push_back(format(pattern, i));
    return texts;
}

// The order of the parts fixes the position of each text, so it must not be changed.
Texts join(std::initializer_list<Texts> parts) {
    Texts texts;
    for (const Texts& part : parts) texts.insert(texts.end(), part.begin(), part.end());
    return texts;
}

Texts prefixed(const std::string& prefix, Texts texts) {
    for (std::string& text : texts) text.insert(0, prefix);
    return texts;
}

template <class Value, class Show> Texts show(const std::vector<Value>& values, Show text) {
    Texts texts;
    for (const Value value : values) texts.push_back(text(value));
    return texts;
}

// -- scales --

Numbers steps(float first, float last, float step) {
    Numbers numbers;
    // Rounded, because 0.1f is not exact: -18 to 0 has to give 180 steps, hence 181 numbers.
    const int count = static_cast<int>(std::lround((last - first) / step));
    // Multiplying from the start each time keeps the rounding errors of the step from adding up.
    for (int i = 0; i <= count; ++i) numbers.push_back(first + static_cast<float>(i) * step);
    return numbers;
}

// Faders, shifted by some decibels. Silence reads as a little less than the lowest level.
Numbers faderScale(float shift = 0) {
    Numbers numbers;
    // Levels come in hundredths of a decibel. Anything below -14100 is raised to it, so silence
    // reads as -141 plus the shift.
    for (const int level : faderLevels())
        numbers.push_back(static_cast<float>(std::max(level, -14100)) / 100 + shift);
    return numbers;
}

// For displays that know only a quarter of the fader's values.
Numbers quarterOf(const Numbers& fader) {
    Numbers quarter;
    // Spreads 256 positions evenly over indices 0 to 1023: 1 maps to 4 and 255 to 1023. The fader
    // scale must therefore have at least 1024 entries.
    for (int i = 0; i < 256; ++i) quarter.push_back(fader[std::lround(i * 1023 / 255.0)]);
    return quarter;
}

// The preferred numbers of a decade, repeated.
float preferred(std::span<const float> decade, int index) {
    // The whole division counts full decades and the remainder picks the number. With twenty
    // numbers, index 25 is entry 5 times 10, so 1.8 becomes 18.
    const int count = static_cast<int>(decade.size());
    return decade[index % count] * static_cast<float>(std::pow(10.0, index / count));
}

// Forty steps to a decade, from 16 Hz to 23.6 kHz.
Numbers frequencies() {
    Numbers numbers;
    // Starting at index 8 skips the first part of the decade, so position 0 is 1.6 times 10, or 16
    // Hz.
    for (int i = 0; i < 128; ++i) numbers.push_back(preferred(kPreferredNumbers, i + 8) * 10);
    return numbers;
}

// Twenty steps to a decade, from the narrowest band to the widest.
Numbers qualities() {
    constexpr std::array<float, 20> decade = {1,    1.1f, 1.2f, 1.4f, 1.6f, 1.8f, 2,    2.2f, 2.5f, 2.8f,
                                              3.2f, 3.5f, 4,    4.5f, 5,    5.6f, 6.3f, 7,    8,    9};
    Numbers numbers;
    // Runs downwards over 41 values, from 100 / 10 = 10 to 1 / 10 = 0.1.
    for (int i = 40; i >= 0; --i) numbers.push_back(preferred(decade, i) / 10);
    return numbers;
}

// Coarse levels: single decibels around nominal level, wider steps below.
Numbers coarseLevels() {
    // Makes 48 levels: 7 here, 10 in steps of two from -40 to -22, and 31 single ones from -20 to
    // 10. The text table shows the first as silence.
    Numbers numbers = {-95, -80, -70, -60, -55, -50, -45};
    for (int level = -40; level < -20; level += 2) numbers.push_back(static_cast<float>(level));
    for (int level = -20; level <= 10; ++level) numbers.push_back(static_cast<float>(level));
    return numbers;
}

// Sixteen entries, in the same order as the texts of the Ratio table; change both together.
Numbers ratios() { return {1, 1.1f, 1.3f, 1.5f, 1.7f, 2, 2.5f, 3, 3.5f, 4, 5, 6, 8, 10, 20, INFINITY}; }

// The processors count samples: a geometric row, but each entry at least a step longer than the one before,
// so that no two read the same at any sampling rate.
std::vector<double> sampleScale(int count, double first, double last, double step) {
    std::vector<double> samples;
    for (int i = 0; i < count; ++i) {
        // The exponent runs from 0 to 1, which needs a count of at least 2.
        const double wanted = std::round(first * std::pow(last / first, i / (count - 1.0)));
        // At the start of the hold scale the geometric steps round to less than one sample, so the
        // minimum step takes over and gives 1, 2, 3 until the curve grows faster.
        samples.push_back(samples.empty() ? wanted : std::max(wanted, samples.back() + step));
    }
    return samples;
}

using TimeScale = std::array<std::vector<int>, 4>;

// Gives one row of times for each sampling rate. With 100000 units per second a time is in
// hundredths of a millisecond: 48 samples at 48000 make 100, or 1 ms.
TimeScale timeScale(const std::vector<double>& samples, double unitsPerSecond) {
    constexpr double rates[] = {44100, 48000, 88200, 96000};
    TimeScale scale;
    for (std::size_t rate = 0; rate < scale.size(); ++rate)
        for (const double count : samples)
            scale[rate].push_back(static_cast<int>(std::lround(count * unitsPerSecond / rates[rate])));
    return scale;
}

const TimeScale& holdScale() {
    // Has to be static, since holdTimes hands out views into it.
    static const TimeScale scale = timeScale(sampleScale(216, 1, 94208, 1), 100000);
    return scale;
}
const TimeScale& decayScale() {
    // The step of 96 samples is a whole millisecond at 96000, the highest rate, so neighbouring
    // times differ even there.
    static const TimeScale scale = timeScale(sampleScale(160, 256, 2031616, 96), 1000);
    return scale;
}

// -- how a scale reads --

std::string holdText(int hundredths) {
    // Takes hundredths of a millisecond and cuts digits off instead of rounding: 227 reads 2.27ms,
    // 1234 reads 12.3ms and 150000 reads 1.50 s.
    const int ms = hundredths / 100;
    if (ms < 10) return format("%d.%02dms", ms, hundredths % 100);
    if (ms < 100) return format("%d.%dms", ms, hundredths / 10 % 10);
    return ms < 1000 ? format("%dms", ms) : format("%d.%02d s", ms / 1000, ms / 10 % 100);
}

std::string decayText(int ms) {
    if (ms < 1000) return format("%dms", ms);
    // The limit is where two decimals would round up to 10.00: 9994 still reads 9.99 s, while 9995
    // reads 10.0 s.
    return format(ms < 9995 ? "%.2f s" : "%.1f s", ms / 1000.0);
}

std::string frequencyText(float hertz) {
    // The limits lie half a unit below each change of format, so rounding cannot add a digit:
    // 999.5 already reads 1.00kHz, not 1000Hz.
    if (hertz < 99.5f) return format("%.1fHz", hertz);
    if (hertz < 999.5f) return format("%.0fHz", hertz);
    return format(hertz < 9995 ? "%.2fkHz" : "%.1fkHz", hertz / 1000);
}

// From 0.995 on, two decimals would round to 1.00, so one decimal takes over and gives 1.0.
std::string qualityText(float q) { return format(q < 0.995f ? "%.2f" : "%.1f", q); }

Texts levelTexts(const Numbers& levels, const char* pattern, const char* silence) {
    Texts texts = show(levels, [=](float level) {
        // A tiny remainder from the float steps counts as zero, so it cannot show as -0.0. Below,
        // the plus sign that some patterns add is removed from zero too.
        const bool zero = std::fabs(level) < 0.001f;
        std::string text = format(pattern, zero ? 0.f : level);
        return zero && text[0] == '+' ? text.substr(1) : text;
    });
    // The first level is the lowest and takes its own text, so the list must not be empty.
    texts[0] = silence;
    return texts;
}

Texts padded(Texts texts, std::size_t count) {
    // Fills up with empty texts to a fixed length, as from 41 to 48 for the equalizer's Q. A
    // longer list would be cut.
    texts.resize(count);
    return texts;
}

// -- channels and ports --

// Consoles that pair channels vertically list 1, 25, 2, 26 and so on.
Texts interleaved(const Texts& channels) {
    Texts texts;
    // Pairs each channel with the one half the list further on: of 48, index 0 goes with 24. An
    // odd last one would be dropped.
    for (std::size_t i = 0; i < channels.size() / 2; ++i) {
        texts.push_back(channels[i]);
        texts.push_back(channels[i + channels.size() / 2]);
    }
    return texts;
}

Texts channels(const char* prefix, bool interleave = false) {
    const Texts texts = prefixed(prefix, run("%d", 1, 48));
    return interleave ? interleaved(texts) : texts;
}

Texts stereoInputs() {
    return {"STIN1L", "STIN1R", "STIN2L", "STIN2R", "STIN3L", "STIN3R", "STIN4L", "STIN4R"};
}

// Sixteen ports to a slot, so three slots give 48 texts, from 1-1 to 3-16 after the name.
Texts slots(const std::string& name, int count) {
    Texts texts;
    for (int slot = 1; slot <= count; ++slot)
        for (int port = 1; port <= 16; ++port)
            texts.push_back(name + std::to_string(slot) + '-' + std::to_string(port));
    return texts;
}

// Racks 5 to 8 can hold an effect, whose two sides are left and right.
Texts racks(const std::string& name) {
    Texts texts;
    for (int rack = 1; rack <= 8; ++rack)
        for (const char* side : rack < 5 ? std::array{"A", "B"} : std::array{"L(A)", "R(B)"})
            texts.push_back(name + std::to_string(rack) + side);
    return texts;
}

Texts none() { return {"NONE"}; }
Texts monitors() { return {"MONITOR L", "MONITOR R", "MONITOR C"}; }

Texts inputSources(const char* slot, const char* rack) {
    // NONE takes position 0, so inputs start at 1, stereo inputs at 49, slots at 57 and racks at
    // 105.
    return join({none(), run("IN%2d", 1, 48), stereoInputs(), slots(slot, 3), racks(rack)});
}

Texts outputPorts(const char* slot, const char* rack, Texts twoTrack) {
    // After the racks, which end at position 80, the two-track outputs take 81 and 82.
    return join({none(), run("OMNI%2d", 1, 16), slots(slot, 3), racks(rack), std::move(twoTrack)});
}

Texts outputSources() {
    const Texts inserts =
        join({run("INS MIX%d", 1, 16), run("INS MTRX%d", 1, 8), {"INS STL", "INS STR", "INS M(C)"}});
    const Texts cascade = join({run("CAS MIX%d", 1, 16),
                                run("CAS MTRX%d", 1, 8),
                                {"CAS STL", "CAS STR", "CAS M(C)", "CAS CUE L", "CAS CUE R"}});
    // Mixes start at position 1, matrices at 17, stereo and mono at 25, monitors at 28, direct
    // outs at 31, channel inserts at 79, the other inserts at 127 and the cascade at 154.
    return join({none(),
                 run("MIX%d", 1, 16),
                 run("MATRIX%d", 1, 8),
                 {"ST L", "ST R", "MONO(C)"},
                 monitors(),
                 channels("DIR CH"),
                 channels("INS CH"),
                 inserts,
                 cascade});
}

// The insert points of a console with 24 mixes and two stereo outputs.
Texts largeInserts(bool interleave) {
    return join({channels("INS CH", interleave),
                 prefixed("INS ", stereoInputs()),
                 run("INS MIX%d", 1, 24),
                 run("INS MTRX%d", 1, 8),
                 {"INS STAL", "INS STAR", "INS STBL", "INS STBR"},
                 {"INS MON L", "INS MON R", "INS MON C"}});
}

Texts largeOutputSources(bool interleave) {
    return join({none(),
                 run("MIX%d", 1, 24),
                 run("MATRIX%d", 1, 8),
                 {"ST A L", "ST A R", "ST B L", "ST B R"},
                 channels("DIR CH", interleave),
                 prefixed("DIR ", stereoInputs()),
                 largeInserts(interleave),
                 monitors(),
                 {"OSC", "TALKBACK"}});
}

Texts effectReturns() {
    Texts texts;
    for (int effect = 1; effect <= 8; ++effect)
        for (const char* side : {"L", "R"}) texts.push_back(format("FX%d%s", effect, side));
    return texts;
}

Texts largeChannels(bool interleave) {
    Texts returns = effectReturns();
    // Keeps the first eight returns only, FX1L to FX4R.
    returns.resize(8);
    return join({none(), channels("CH", interleave), stereoInputs(), returns, largeInserts(interleave)});
}

Texts channelNames(bool smallModel) {
    Texts texts = join({run("CH%2d", 1, 48),
                        stereoInputs(),
                        run("MIX%2d", 1, 16),
                        run("MATRIX%d", 1, 8),
                        {"ST L", "ST R", "MONO(C)"}});
    // The small model shows dashes for channels 33 to 48. They stay in the list so that stereo
    // inputs and buses keep their positions.
    if (smallModel) std::fill_n(texts.begin() + 32, 16, "----");
    return texts;
}

Texts twoTrackPorts() { return {"2TD1L", "2TD1R", "2TD2L", "2TD2R", "2TD3L", "2TD3R"}; }

// -- fixed lists --

Texts effectPrograms() {
    // The numbers in the texts start at 1, positions at 0, so program 001 is entry 0.
    return {
        "001 REVERB HALL",  "002 REVERB ROOM",  "003 REVERB STAGE", "004 REVERB PLATE", "005 EARLY REF.",
        "006 GATE REVERB",  "007 REVERSE GATE", "008 MONO DELAY",   "009 STEREO DELAY", "010 MOD.DELAY",
        "011 DELAY LCR",    "012 ECHO",         "013 CHORUS",       "014 FLANGE",       "015 SYMPHONIC",
        "016 PHASER",       "017 AUTO PAN",     "018 TREMOLO",      "019 HQ.PITCH",     "020 DUAL PITCH",
        "021 ROTARY",       "022 RING MOD.",    "023 MOD.FILTER",   "024 DISTORTION",   "025 AMP SIMULATE",
        "026 DYNA FILTER",  "027 DYNA FLANGE",  "028 DYNA PHASER",  "029 REV+CHORUS",   "030 REV->CHORUS",
        "031 REV+FLANGE",   "032 REV->FLANGE",  "033 REV+SYMPHO\t", "034 REV->SYMPHO",  "035 REV->PAN",
        "036 DELAY+ER",     "037 DELAY->ER",    "038 DELAY+REV",    "039 DELAY->REV",   "040 DIST->DELAY",
        "041 MULTI FILTER", "042 FREEZE",       "043 ST REVERB",    "044 M.BAND DYNA",  "045 M.BAND COMP",
        "046 KESTA HALL",   "047 KESTA ROOM",   "048 KESTA PLATE",  "049 TORVA",        "050 TORVAS",
        "051 GALEN",        "052 GALENS",       "053 MARLO",        "054 REELO"};
}

Texts channelIcons() {
    return {"Kick",     "Snare",    "Hi-Hat",   "Tom",       "DrumKit",   "Perc.",    "A.Bass",   "Strings",
            "E.Bass",   "A.Guitar", "E.Guitar", "BassAmp",   "GuitarAmp", "Trumpet",  "Trombone", "Saxophone",
            "Piano",    "Organ",    "Keyboard", "Male",      "Female",    "Choir",    "Dynamic",  "Condenser",
            "Wireless", "Podium",   "Wedge",    "2way",      "In-Ear",    "Effector", "Media1",   "Media2",
            "VTR",      "Mixer",    "PC",       "Processor", "Audience",  "Star1",    "Star2",    "Blank"};
}

using TextTables = std::map<int, std::vector<Texts>>;

TextTables makeTextTables() {
    using namespace valuetable;
    // Each table is a list of variants, and most have just one. Hold and decay times have one for
    // each sampling rate; some channel and port lists have a second for another model or for
    // paired channels.
    TextTables tables;
    const Numbers fader = faderScale();
    tables[SurroundModes] = {{"STEREO", "3-1ch", "5.1ch", "6.1ch"}};
    Texts left = run("L%d", 1, 63);
    // Turned round so that the list runs from L63 down to L1. Center then falls on position 63 and
    // R63 on 126.
    std::ranges::reverse(left);
    tables[Pan] = {join({left, {"Center"}, run("R%d", 1, 63)})};
    tables[Level] = {levelTexts(fader, "%.2fdB", "-InfdB")};
    for (const auto& times : holdScale()) tables[HoldTime].push_back(show(times, holdText));
    for (const auto& times : decayScale()) tables[DecayTime].push_back(show(times, decayText));
    tables[Ratio] = {{"1:1", "1.1:1", "1.3:1", "1.5:1", "1.7:1", "2:1", "2.5:1", "3:1", "3.5:1", "4:1", "5:1",
                      "6:1", "8:1", "10:1", "20:1", "Inf:1"}};
    tables[NegativeGain] = {levelTexts(steps(-18, 0, 0.1f), "%.1fdB", "-18.0dB")};
    tables[Knee] = {{"HARD", "1", "2", "3", "4", "5"}};
    // The text table is filled up to 48 entries, but the number table of the same id keeps its 41;
    // a position valid in one may lie past the end of the other.
    tables[EqualizerQ] = {padded(show(qualities(), qualityText), 48)};
    tables[Frequency] = {padded(show(frequencies(), frequencyText), 132)};
    tables[LevelTo10] = {levelTexts(faderScale(-10), "%.2fdB", "-InfdB")};
    tables[HeadAmpSlots] = {
        {"NONE", "SLOT1 1- 8", "SLOT1 9-16", "SLOT2 1- 8", "SLOT2 9-16", "SLOT3 1- 8", "SLOT3 9-16"}};
    tables[InputPorts] = {inputSources("SLOT", "RACK")};
    tables[Sources] = {outputSources()};
    tables[LargeOutputSources] = {largeOutputSources(false), largeOutputSources(true)};
    tables[LargeInserts] = {join({none(), largeInserts(false)}), join({none(), largeInserts(true)})};
    // Positions 0 to 255 are the bytes themselves in hexadecimal; the four special entries follow
    // from 256 to 259.
    tables[MidiBytes] = {join({run("%02X", 0, 255), {"SW", "ENC/FAD", "NOP", "END"}})};
    tables[ChannelNames] = {channelNames(false), channelNames(true)};
    tables[ExternalInputs] = {join({none(), slots("S", 4), twoTrackPorts()})};
    tables[KeyIns] = {join({none(), effectReturns(), slots("S", 4), twoTrackPorts()})};
    tables[CoarseLevel] = {levelTexts(coarseLevels(), "%+.0fdB", "-InfdB")};
    tables[QuarterLevel] = {padded(levelTexts(quarterOf(fader), "%.2fdB", "-InfdB"), 258)};
    tables[LargeChannelNames] = {largeChannels(false), largeChannels(true)};
    tables[PlainLevel] = {levelTexts(fader, "%.2f", "-Inf")};
    // Here the two-track outputs come before the racks, unlike in outputPorts, so positions from
    // 65 on do not carry over between the two.
    tables[DirectOutPorts] = tables[DirectOutDestinations] = {
        join({none(), run("OMNI%2d", 1, 16), slots("SLOT", 3), {"2TROUT L", "2TROUT R"}, racks("RACK")})};
    tables[RackDestinations] = {join({none(),
                                      run("CH%d", 1, 48),
                                      stereoInputs(),
                                      channels("INS CH"),
                                      run("INS MIX%d", 1, 16),
                                      run("INS MTRX%d", 1, 8),
                                      {"INS STL", "INS STR", "INS M(C)"}})};
    tables[OutputPorts] = {outputPorts("SLOT", "RACK", {"2TROUT L", "2TROUT R"})};
    tables[ShortInputPorts] = {inputSources("S", "R")};
    tables[ShortOutputPorts] = {outputPorts("S", "R", {"2TR L", "2TR R"})};
    tables[TwoDigits] = {run("%02d", 0, 99)};
    tables[ThreeDigits] = {run("%03d", 0, 199)};
    tables[TransportProtocols] = {{" - ", "MMC", "RS422"}};
    // PLAY and STOP take 0 and 1, so locate point 1 is position 2 and point 20 is position 21.
    tables[TransportCommands] = {join({{"PLAY", "STOP"}, run("PLAY(LOCATE%2d)", 1, 20)})};
    tables[EffectPrograms] = {effectPrograms()};
    // The pattern forces a sign: position 60 reads +6.0dB, and position 0 has none.
    tables[Gain] = {levelTexts(steps(0, 18, 0.1f), "%+.1fdB", "0.0dB")};
    tables[Width] = {run("%ddB", 1, 90)};
    tables[Icons] = {channelIcons()};
    return tables;
}

// Only tables whose entries measure something have numbers; find returns an empty view for the
// others.
std::map<int, std::vector<Numbers>> makeNumberTables() {
    using namespace valuetable;
    std::map<int, std::vector<Numbers>> tables;
    tables[SurroundModes] = tables[Level] = tables[PlainLevel] = {faderScale()};
    // Position 63 is 0, where the text table has Center; left is negative.
    tables[Pan] = {steps(-63, 63, 1)};
    for (const auto& times : holdScale()) {
        Numbers& milliseconds = tables[HoldTime].emplace_back();
        // The hold scale is in hundredths of a millisecond, the table in milliseconds.
        for (const int time : times) milliseconds.push_back(static_cast<float>(time) / 100);
    }
    // Decay times are whole milliseconds already and need only the change of type.
    for (const auto& times : decayScale()) tables[DecayTime].emplace_back(times.begin(), times.end());
    tables[Ratio] = {ratios()};
    tables[NegativeGain] = {steps(-18, 0, 0.1f)};
    tables[EqualizerQ] = {qualities()};
    tables[Frequency] = {frequencies()};
    tables[LevelTo10] = {faderScale(-10)};
    tables[CoarseLevel] = {coarseLevels()};
    tables[QuarterLevel] = {quarterOf(faderScale())};
    tables[Gain] = {steps(0, 18, 0.1f)};
    tables[Width] = {steps(1, 90, 1)};
    return tables;
}

template <class Entry>
std::span<const Entry> find(const std::map<int, std::vector<std::vector<Entry>>>& tables, int table,
                            int variant) {
    const auto found = tables.find(table);
    // An unknown table gives an empty view, so callers have to check the size before indexing.
    if (found == tables.end()) return {};
    const auto& variants = found->second;
    // A negative variant turns into a huge unsigned number, so it falls back to variant 0 just
    // like one that is too high.
    return variants[static_cast<std::size_t>(variant) < variants.size() ? variant : 0];
}

std::span<const int> atRate(const TimeScale& scale, int samplingRate) {
    // Rates 0 to 3 stand for 44100, 48000, 88200 and 96000; anything outside takes the nearest
    // end.
    return scale[std::clamp(samplingRate, 0, 3)];
}

} // namespace

std::span<const std::string> findValueTextTable(int table, int variant) {
    // Built on the first call and never changed afterwards, so the views returned stay valid while
    // the program runs.
    static const TextTables tables = makeTextTables();
    return find(tables, table, variant);
}

std::span<const float> findValueNumberTable(int table, int variant) {
    static const auto tables = makeNumberTables();
    return find(tables, table, variant);
}

std::span<const int> holdTimes(int samplingRate) { return atRate(holdScale(), samplingRate); }
std::span<const int> decayTimes(int samplingRate) { return atRate(decayScale(), samplingRate); }
