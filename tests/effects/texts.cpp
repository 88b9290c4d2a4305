/*
 * Checks how effect values read as text, and how types, numbers and parameters lead to one
 * another. Some tests compare chosen values with the exact text, padding included. Others walk
 * through the tables of types, so that a type or parameter added there is covered without a new
 * row. What a text depends on besides its value, such as the sampling rate and the frame rate,
 * comes in by EffectTextContext.
 */
#include "console/SourceFiles/effects/effecttempo.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "tests/effects/effectcase.h"

#include <QCryptographicHash>

namespace {

TEST(EffectTexts, EveryValueOfEveryParameterReadsAsItself) {
    for (int type = 0; type < kEffectTypes; ++type)
        for (int p = 0; p < effectParameters(type); ++p) {
            const EffectKind kind = effectKind(type, p);
            if (kind == EffectKind::None) continue; // equalizers have their own texts
            // Long ranges are only sampled: with a step of 97, a text is compared with that of the
            // value 97 below it, and the last value need not be reached.
            const int last = effectParameterMax(type, p, true), step = last > 60000 ? 97 : 1;
            EffectTextContext context{3, 30, type, 10};
            // Holds the text of the value before. It starts empty, so the first value has nothing
            // to differ from.
            std::string before;
            for (int value = 0; value <= last; value += step) {
                const std::string text(effectText(context, kind, value).view());
                ASSERT_GE(text.size(), 7u);
                ASSERT_NE(text.find_first_not_of(' '), std::string::npos)
                    << type << ' ' << effectParameter(kind).label << ' ' << value;
                ASSERT_NE(text, before) << type << ' ' << effectParameter(kind).label << ' ' << value;
                before = text;
            }
        }
}

// Scenes and libraries keep them by their place: in another order, every stored effect would be a different
// one.
TEST(EffectTypes, KeepTheOrderOfTheirParameters) {
    QByteArray order;
    for (int type = 0; type < kEffectTypes; ++type, order += '\n')
        for (int p = 0; p < effectParameters(type); ++p) (order += effectParameter(type, p)->label) += '|';
    // Each label ends with a bar and each type with a new line, so renaming a label changes the
    // hash just as moving one does.
    EXPECT_EQ(QCryptographicHash::hash(order, QCryptographicHash::Md5).toHex(),
              "59edc129948e2ebba3b1096c99c1e842")
        << order.toStdString();
}

TEST(EffectTexts, ReadAsOnTheConsole) {
    using enum EffectKind;
    struct Case {
        EffectKind kind;
        std::int32_t value;
        const char* text;
        EffectTextContext context = {};
    };
    // Stored values count steps. For InfluenceLeftRight 3200 is the centre and a step is 0.1 m, so
    // 3199 reads L0.1m and 6400 reads R320.0m. FrameLength begins at one frame: 3599 means 3600
    // frames, which at 24 per second are 150.00.
    const Case cases[] = {
        {ReverbTime, 83, "  99.0s "},
        {Hpf, 0, "  Thru  "},
        {Hpf, 104, " 8.00kHz"},
        {Lpf, 100, " 16.0kHz"},
        {GateLevel, 0, "   OFF  "},
        {GateLevel, 1, "   -60dB"},
        {Hold, 0, " 0.02ms "},
        {Hold, 215, "  981ms ", {3}},
        {Decay, 159, "  42.3s "},
        {FeedbackGain, 99, "     0% "},
        {FeedbackGain, 100, "    +1% "},
        {DelayRight, 13500, "1350.0ms"},
        {FrequencyNote, 7, "  \x92\x93    "},
        {NoteFeedbackLeft, 0, " ----   "},
        {Frequency, 39, "  2.00Hz"},
        {EqFrequency, 0, "  100 Hz"},
        {EqQuality, 20, "   1.0  "},
        {Phase, 63, "354.38dg"},
        {Loop, 131000, "2729.2ms"},
        {MidiTrigger, 61, "   C 6  "},
        {ExpanderRatio, 15, "  \x10\x11:1  "},
        {Ceiling, 61, "   OFF  "},
        {Ceiling, 60, "   0.0dB"},
        {KestaReverbTime, 0, "  0.30s ", {1, 30, 58, 30}},
        {KestaHpf, 52, " 8.00kHz"},
        {TorvasInput, 0, "-180.0dB"},
        {TorvasInput, 5, "-96.12dB"},
        {TorvasInput, 200, "     0dB"},
        {MakeUp, 1, "    ON "},
        {RecordBias, 0, " -1.00  "},
        {LowBandFrequency, 0, " 16.0 Hz"},
        {LowBandFrequency, 136, " 40.0kHz"},
        {GalenRatio1, 120, "    \x10\x11  "},
        {Aspect, 0, " 1/4.0  "},
        {Aspect, 60, " 4.0/1  "},
        {FrameLength, 3599, "150.00  ", {1, 24}},
        {TravelSpeed, 127, "1000km/h"},
        {InfluenceLeftRight, 3199, "  L0.1m "},
        {InfluenceLeftRight, 3200, "CENTER  "},
        {InfluenceLeftRight, 6400, "R320.0m "},
        {FadeTime, 0, "   0.1s "},
        {SpindaSpeed, 0, "  SYNC  "},
        {Manual, 250, " 10.00  "},
    };
    for (const Case& each : cases)
        EXPECT_EQ(effectText(each.context, each.kind, each.value).view(), each.text)
            << effectParameter(each.kind).label << ' ' << each.value;
}

TEST(EffectTexts, RangesFollowTheSamplingRate) {
    const auto range = [](int rate, EffectKind kind) {
        const EffectRangeTexts texts = effectRangeTexts({rate}, kind);
        return texts.min + ".." + texts.max;
    };
    EXPECT_EQ(range(0, EffectKind::Hold), "0.02m..2.13");
    EXPECT_EQ(range(3, EffectKind::Hold), "0.01m..981m");
    EXPECT_EQ(range(1, EffectKind::Decay), "5m..42.3");
    EXPECT_EQ(range(2, EffectKind::Decay), "3m..23.0");
    // The loop is limited in samples, so its time depends on the rate: 131000 samples at 44.1 kHz
    // last 2970 ms. Rate 3 allows 262000, which at 96 kHz last 2729 ms.
    EXPECT_EQ(range(0, EffectKind::Loop), "0.0..2970m");
    EXPECT_EQ(range(3, EffectKind::Loop), "0.0..2729m");
}

TEST(EffectNotes, FindBackToThemselvesAtEveryTempo) {
    // A time is a whole number, and its rounding may not carry a note over to its neighbour at any
    // tempo.
    for (int tempo = kLowestTempo; tempo <= kHighestTempo; ++tempo)
        for (int note = 0; note <= 14; ++note)
            ASSERT_EQ(timeToNote(noteToTime(note, tempo), tempo), note) << tempo;
}

TEST(EffectNumbers, LeadToEveryParameterAndBack) {
    for (int type = 0; type < kEffectTypes; ++type) {
        for (int p = 0; p < effectParameters(type); ++p) {
            const int number = effectNumberOfAddress(type, kEffect, kEffectParam1 + p);
            const auto [exists, where] = effectAddressOfNumber(type, number);
            ASSERT_TRUE(where) << type << ' ' << p;
            EXPECT_EQ(*where, std::pair(kEffect, kEffectParam1 + p)) << type;
        }
        // Finds the way back only as long as no two types share a name.
        EXPECT_EQ(findEffectTypeByName(effectType(type)->name), type);
    }
    // Numbers have gaps and aren't indices: for type 9, 13 leads to the ninth parameter and 8 to
    // none.
    EXPECT_EQ(effectAddressOfNumber(9, 13).where->second, kEffectParam9);
    EXPECT_FALSE(effectAddressOfNumber(9, 8).exists);
    EXPECT_FALSE(effectAddressOfNumber(0, 66).exists); // no tempo
    EXPECT_EQ(findEffectTypeByName("echo"), -1);
}

} // namespace
