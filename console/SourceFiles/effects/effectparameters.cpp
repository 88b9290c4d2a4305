#include "console/SourceFiles/effects/effectparameters.h"

#include "console/SourceFiles/effects/effecttempo.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/mem_mixer.h"

#include <iterator>

namespace {

using enum EffectFormat;

// Lists: entry n reads n.
constexpr const char* ReflectionType[] = {"S-Hall", "L-Hall", "Random", "Revers", "Plate", "Spring"};
constexpr const char* GateType[] = {"Type-A", "Type-B"};
constexpr const char* OffOn[] = {"OFF", "ON"};
constexpr const char* Wave[] = {"Sine", "Tri", "Square"};
constexpr std::span SineTriangle = std::span(Wave).first(2);
constexpr const char* Stages[] = {"2", "4", "6", "8", "10", "12", "14", "16"};
constexpr const char* Direction[] = {"L<->R", "L-->R", "L<--R", "Turn L", "Turn R"};
constexpr std::span TurnDirection = std::span(Direction).last(2);
constexpr const char* UpDown[] = {"UP", "DOWN"};
constexpr const char* StopStart[] = {"STOP", "START"};
constexpr const char* SlowFast[] = {"SLOW", "FAST"};
constexpr const char* OscillatorSelf[] = {"OSC", "SELF"};
constexpr const char* InputMidi[] = {"INPUT", "MIDI"};
constexpr const char* FilterType[] = {"LPF", "HPF", "BPF"};
constexpr const char* DistortionType[] = {"DST1", "DST2", "OVD1", "OVD2", "CRUNCH"};
constexpr const char* AmpType[] = {"STK-M1", "STK-M2", "THRASH", "MIDBST", "CMB-PG",
                                   "CMB-VR", "CMB-DX", "CMB-TW", "MINI",   "FLAT"};
constexpr const char* RecordMode[] = {"MANUAL", "INPUT"};
constexpr const char* PlayMode[] = {"MOMENT", "CONTI.", "INPUT"};
constexpr const char* ReverbType[] = {"Hall", "Room", "Stage", "Plate"};
constexpr const char* StickControl[] = {"OFF", "NORMAL", "INVERT"};
constexpr const char* PanTrigger[] = {"OFF",    "HOLD",   "INPUT1", "INPUT2", "INPUT3",
                                      "INPUT4", "INPUT5", "INPUT6", "MIDI"};
constexpr const char* Ratio[] = {"1:1",   "1.1:1", "1.3:1", "1.5:1", "1.7:1", "2:1",  "2.5:1", "3:1",
                                 "3.5:1", "4:1",   "5:1",   "6:1",   "8:1",   "10:1", "20:1",  "\x10\x11:1"};
constexpr std::span FiniteRatio = std::span(Ratio).first(15);
constexpr const char* KeyLink[] = {"5.1", "5.0", "3+2", "2+2"};
constexpr const char* Slope[] = {"-6dB", "-12dB"};
constexpr const char* SoftHard[] = {"Soft", "Hard"};
constexpr const char* FixedRatio[] = {"2:1", "4:1", "8:1", "12:1", "20:1"};
constexpr const char* TapeDeck[] = {"Swss70", "Swss78", "Swss85", "Amer70"};
constexpr const char* TapeSpeed[] = {"15i", "30i"};
constexpr const char* TapeKind[] = {"Old", "New"};
constexpr const char* LowBandType[] = {"HPF-2", "HPF-1", "LSH-1", "LSH-2"};
constexpr const char* HighBandType[] = {"LPF-2", "LPF-1", "HSH-1", "HSH-2"};
constexpr const char* Knee[] = {"SOFT", "MEDIUM", "HARD"};
constexpr const char* SourceWidth[] = {"OMNI", "WIDE", "NARROW"};
constexpr const char* SourceMode[] = {"MANUAL", "FORWRD", "LIS"};
constexpr const char* ListenerMode[] = {"MANUAL", "FORWRD", "SRC"};
constexpr const char* StickTarget[] = {"SRC", "OFF", "LIS"};
constexpr const char* DegreeStep[] = {"1", "2", "3", "6", "10", "20", "30", "45", "60", "90", "120"};
constexpr const char* RadiusRatio[] = {"0.10", "0.20", "0.30", "0.40", "0.50", "0.60", "0.70",
                                       "0.80", "0.90", "1.00", "1.11", "1.25", "1.43", "1.67",
                                       "2.00", "2.50", "3.33", "5.00", "10.0"};
constexpr const char* Distance[] = {"OFF", "1", "2", "3", "4", "5", "6", "7", "8", "9", "10"};
constexpr const char* Interpolation[] = {"LINEAR", "CIRCLE"};
constexpr const char* Transport[] = {"STOP", "PLAY", "RTZ"};
constexpr const char* PlaybackMode[] = {"ONCE", "GO&REV", "LOOP"};
constexpr std::span OnceOrBack = std::span(PlaybackMode).first(2);
constexpr const char* Shape[] = {"Sine", "Square"};
constexpr const char* Sweep[] = {"LFO1", "LFO2"};
constexpr const char* SweepPhase[] = {"NORM", "REV"};

constexpr EffectParameterKind kKinds[] = {
    // label, unit, max, offset, format, decimals, initial; or: label, list, initial, unit
    {"REV TIME", "s ", 83, 0, ReverbTime, 1, 23}, // 0
    {"INI.DLY", "ms", 5000, 0, Number, 1, 300},
    {"HI.RATIO", "  ", 9, 1, Number, 1, 6},
    {"LO.RATIO", "  ", 23, 1, Number, 1, 11},
    {"DIFF. ", "  ", 10, 0, Number, 0, 10},
    {"DENSITY", "% ", 100, 0, Number, 0, 100},
    {"E/R DLY", "ms", 1000, 0, Number, 1, 100},
    {"E/R BAL.", "% ", 100, 0, Number, 0, 45},
    {"HPF", "Hz", 104, 0, HighPass, 0, 0},
    {"LPF", "Hz", 101, 16, LowPass, 0, 101},
    {"GATE LVL", "dB", 61, -61, GateLevel, 0, 0}, // 10
    {"ATTACK", "ms", 120, 0, Number, 0, 30},
    {"HOLD", "s ", 215, 0, Hold, 0, 116},
    {"DECAY", "s ", 159, 0, Decay, 0, 71},
    {"TYPE", ReflectionType},
    {"TYPE", GateType},
    {"ROOMSIZE", "  ", 199, 1, Number, 1, 19},
    {"LIVENESS", "  ", 10, 0, Number, 0, 5},
    {"ER NUM.", "  ", 18, 1, Number, 0, 18},
    {"FB.GAIN", "% ", 198, -99, Signed, 0, 99},
    {"FB.G L", "% ", 198, -99, Signed, 0, 99}, // 20
    {"FB.G R", "% ", 198, -99, Signed, 0, 99},
    {"L->R FBG", "% ", 198, -99, Signed, 0, 99},
    {"R->L FBG", "% ", 198, -99, Signed, 0, 99},
    {"DELAY", "ms", 27300, 0, Number, 1, 5000},
    {"DELAY", "ms", 27250, 0, Number, 1, 5000},
    {"DELAY L", "ms", 27300, 0, Number, 1, 2500},
    {"DELAY C", "ms", 27300, 0, Number, 1, 5000},
    {"DELAY R", "ms", 27300, 0, Number, 1, 7500},
    {"FB.DLY", "ms", 27300, 0, Number, 1, 5000},
    {"DELAY L", "ms", 13500, 0, Number, 1, 5000}, // 30
    {"DELAY R", "ms", 13500, 0, Number, 1, 2500},
    {"FB.DLY L", "ms", 13500, 0, Number, 1, 5000},
    {"FB.DLY R", "ms", 13500, 0, Number, 1, 2500},
    {"DELAY L", "ms", 10000, 0, Number, 1, 2500},
    {"DELAY R", "ms", 10000, 0, Number, 1, 5000},
    {"FB.DLY", "ms", 10000, 0, Number, 1, 5000},
    {"NOTE", "  ", 14, 0, Note, 0, 0},
    {"NOTE", "  ", 12, 2, Note, 0, 0},
    {"SYNC", OffOn},
    {"NOTE L", "  ", 14, 0, Note, 0, 0}, // 40
    {"NOTE C", "  ", 14, 0, Note, 0, 0},
    {"NOTE R", "  ", 14, 0, Note, 0, 0},
    {"DLY.NOTE", "  ", 14, 0, Note, 0, 0},
    {"MOD.NOTE", "  ", 12, 2, Note, 0, 0},
    {"NOTE FB", "  ", 14, 0, Note, 0, 0},
    {"NOTE FBL", "  ", 13, 0, Note, 0, 0},
    {"NOTE FBR", "  ", 13, 0, Note, 0, 0},
    {"FREQ.", "Hz", 799, 1, Fivefold, 2, 19},
    {"SLOW", "Hz", 199, 1, Fivefold, 2, 15},
    {"FAST", "Hz", 199, 1, Fivefold, 2, 132}, // 50
    {"FM FREQ.", "Hz", 799, 1, Fivefold, 2, 19},
    {"OSC FREQ", "Hz", 50000, 0, Number, 1, 4400},
    {"DEPTH", "% ", 100, 0, Number, 0, 50},
    {"WAVE", SineTriangle},
    {"WAVE", Wave},
    {"LEVEL L", "% ", 200, -100, Signed, 0, 200},
    {"LEVEL C", "% ", 200, -100, Signed, 0, 200},
    {"LEVEL R", "% ", 200, -100, Signed, 0, 200},
    {"MOD.DLY", "ms", 5000, 0, Number, 1, 100},
    {"LSH F", "Hz", 103, 1, Frequency, 0, 27}, // 60
    {"LSH G", "dB", 48, -24, SignedFivefold, 1, 24},
    {"EQ F", "Hz", 76, 28, Frequency, 0, 40},
    {"EQ G", "dB", 48, -24, SignedFivefold, 1, 24},
    {"EQ Q", "  ", 40, 0, EqQuality, 0, 20},
    {"HSH F", "Hz", 100, 16, Frequency, 0, 88},
    {"HSH G", "dB", 48, -24, SignedFivefold, 1, 24},
    {"AM DEPTH", "% ", 100, 0, Number, 0, 50},
    {"PM DEPTH", "% ", 100, 0, Number, 0, 50},
    {"OFFSET", "  ", 100, 0, Number, 0, 50},
    {"PHASE", "dg", 63, 0, Phase, 2, 16}, // 70
    {"STAGE", Stages, 2},
    {"DIR.", Direction},
    {"DIR.", UpDown},
    {"PITCH", "  ", 24, -12, Signed, 0, 12},
    {"PITCH 1", "  ", 48, -24, Signed, 0, 24},
    {"PITCH 2", "  ", 48, -24, Signed, 0, 24},
    {"FINE", "  ", 100, -50, Signed, 0, 50},
    {"FINE 1", "  ", 100, -50, Signed, 0, 50},
    {"FINE 2", "  ", 100, -50, Signed, 0, 50},
    {"LEVEL 1", "% ", 200, -100, Signed, 0, 200}, // 80
    {"LEVEL 2", "% ", 200, -100, Signed, 0, 200},
    {"FB.G 1", "% ", 198, -99, Signed, 0, 99},
    {"FB.G 2", "% ", 198, -99, Signed, 0, 99},
    {"NOTE 1", "  ", 13, 0, Note, 0, 0},
    {"NOTE 2", "  ", 13, 0, Note, 0, 0},
    {"MODE", "  ", 9, 1, Number, 0, 4},
    {"DELAY", "ms", 10000, 0, Number, 1, 0},
    {"DELAY 1", "ms", 10000, 0, Number, 1, 0},
    {"DELAY 2", "ms", 10000, 0, Number, 1, 0},
    {"PAN 1", "  ", 126, 0, LeftRight, 0, 0}, // 90
    {"PAN 2", "  ", 126, 0, LeftRight, 0, 126},
    {"ROTATE", StopStart, 1},
    {"SPEED", SlowFast},
    {"LOW", "  ", 100, 0, Number, 0, 70},
    {"HIGH", "  ", 100, 0, Number, 0, 70},
    {"ACCEL", "  ", 10, 0, Number, 0, 5},
    {"DRIVE", "  ", 100, 0, Number, 0, 30},
    {"SOURCE", OscillatorSelf},
    {"SOURCE", InputMidi},
    {"FM DEPTH", "% ", 100, 0, Number, 0, 50}, // 100
    {"FM NOTE ", "  ", 12, 2, Note, 0, 0},
    {"TYPE", FilterType},
    {"RESO.", "  ", 20, 0, Number, 0, 5},
    {"LEVEL", "  ", 100, 0, Number, 0, 70},
    {"DST TYPE", DistortionType},
    {"AMP TYPE", AmpType},
    {"MASTER", "  ", 100, 0, Number, 0, 50},
    {"TONE", "  ", 20, -10, Signed, 0, 10},
    {"N.GATE", "  ", 20, 0, Number, 0, 0},
    {"BASS", "  ", 100, 0, Number, 0, 50}, // 110
    {"MIDDLE", "  ", 100, 0, Number, 0, 50},
    {"TREBLE", "  ", 100, 0, Number, 0, 50},
    {"CAB DEP", "% ", 100, 0, Number, 0, 50},
    {"SENSE", "  ", 100, 0, Number, 0, 50},
    {"REV.BAL", "% ", 100, 0, Number, 0, 50},
    {"REV/CHO", "% ", 100, 0, Number, 0, 50},
    {"REV/FLG", "% ", 100, 0, Number, 0, 50},
    {"REV/SYM", "% ", 100, 0, Number, 0, 50},
    {"DLY.BAL", "% ", 100, 0, Number, 0, 50},
    {"DLY/ER", "% ", 100, 0, Number, 0, 50}, // 120
    {"DLY/REV", "% ", 100, 0, Number, 0, 50},
    {"TYPE 1", FilterType},
    {"TYPE 2", FilterType, 2},
    {"TYPE 3", FilterType, 1},
    {"FREQ. 1", "Hz", 110, 6, Frequency, 0, 34},
    {"FREQ. 2", "Hz", 110, 6, Frequency, 0, 62},
    {"FREQ. 3", "Hz", 110, 6, Frequency, 0, 90},
    {"LEVEL 1", "  ", 100, 0, Number, 0, 70},
    {"LEVEL 2", "  ", 100, 0, Number, 0, 70},
    {"LEVEL 3", "  ", 100, 0, Number, 0, 70}, // 130
    {"RESO. 1", "  ", 20, 0, Number, 0, 5},
    {"RESO. 2", "  ", 20, 0, Number, 0, 5},
    {"RESO. 3", "  ", 20, 0, Number, 0, 5},
    {"REC MODE", RecordMode},
    {"REC DLY", "ms", 2000, -1000, Signed, 0, 1000},
    {"TRG LVL", "dB", 60, -60, Signed, 0, 46},
    {"TRG MASK", "ms", 1000, 0, Number, 0, 100},
    {"PLY MODE", PlayMode},
    {"START", "ms", 262000, 0, Samples, 1, 0},
    {"END", "ms", 262000, 0, Samples, 1, 131000}, // 140
    {"LOOP", "ms", 262000, 0, Samples, 1, 0},
    {"[SAMPLE]", "  ", 262000, 0, Number, 0, 0},
    {"LOOP NUM", "  ", 100, 0, Number, 0, 0},
    {"MIDI TRG", "  ", 62, 0, MidiTrigger, 0, 0},
    {"INI.DLY", "ms", 1000, 0, Number, 1, 100},
    {"REV TYPE", ReverbType},
    {"DIV.", "% ", 100, 0, Number, 0, 50},
    {"POS L/R", "  ", 126, 0, LeftRight, 0, 63},
    {"POS F/R", "  ", 126, 0, FrontRear, 0, 63},
    {"ER L/R", "  ", 126, 0, LeftRight, 0, 63}, // 150
    {"ER F/R", "  ", 126, 0, FrontRear, 0, 63},
    {"REV L/R", "  ", 126, 0, LeftRight, 0, 63},
    {"REV F/R", "  ", 126, 0, FrontRear, 0, 63},
    {"ER LVL", "% ", 100, 0, Number, 0, 100},
    {"REV LVL", "% ", 100, 0, Number, 0, 100},
    {"POS CTRL", StickControl},
    {"ER CTRL", StickControl},
    {"REV CTRL", StickControl},
    {"SOURCE", PanTrigger},
    {"TIME", "s ", 100, 0, Number, 1, 10}, // 160
    {"SPEED", "Hz", 799, 1, Fivefold, 2, 19},
    {"DIR.", TurnDirection},
    {"OFFSET", "dg", 360, -180, Signed, 0, 180},
    {"LOW GAIN", "dB", 1080, -960, Signed, 1, 960},
    {"MID GAIN", "dB", 1080, -960, Signed, 1, 960},
    {"HI. GAIN", "dB", 1080, -960, Signed, 1, 960},
    {"PRESENCE", "  ", 20, -10, Signed, 0, 10},
    {"EXP.THRE", "dB", 300, -540, Signed, 1, 0},
    {"CMP.THRE", "dB", 240, -240, Signed, 1, 140},
    {"LIM.THRE", "dB", 120, -120, Signed, 1, 120}, // 170
    {"EXP.RAT", Ratio, 5},
    {"CMP.RAT", FiniteRatio, 6},
    {"EXP.REL", "s ", 159, 0, Decay, 0, 64},
    {"CMP.REL", "s ", 159, 0, Decay, 0, 64},
    {"LIM.REL", "s ", 159, 0, Decay, 0, 64},
    {"CMP.ATK", "ms", 120, 0, Number, 0, 30},
    {"LIM.ATK", "ms", 120, 0, Number, 0, 0},
    {"CMP.KNEE", "  ", 5, 0, Number, 0, 2},
    {"LIM.KNEE", "  ", 5, 0, Number, 0, 2},
    {"EXP.BYP", OffOn}, // 180
    {"CMP.BYP", OffOn},
    {"LIM.BYP", OffOn},
    {"LOOKUP", "ms", 1000, 0, Number, 1, 0},
    {"KEY LINK", KeyLink},
    {"L-M XOVR", "Hz", 103, 1, Frequency, 0, 39},
    {"M-H XOVR", "Hz", 103, 1, Frequency, 0, 87},
    {"SLOPE", Slope, 1},
    {"CEILING", "dB", 61, -60, Ceiling, 1, 61},
    {"THRE.", "dB", 240, -240, Signed, 1, 140},
    {"RELEASE", "s ", 159, 0, Decay, 0, 64}, // 190
    {"KNEE", "  ", 5, 0, Number, 0, 2},
    {"RATIO", Ratio, 6},
    {"RATIO", FiniteRatio, 6},
    {"TYPE", SoftHard},
    {"MOD.DLY", "ms", 4000, 0, Number, 1, 100},
    {"WIDTH", "dB", 89, 1, Number, 0, 5},
    {"NOTE L", "  ", 13, 0, Note, 0, 0},
    {"NOTE R", "  ", 13, 0, Note, 0, 0},
    {"NOTE FB", "  ", 13, 0, Note, 0, 0},
    {"NOTE", "  ", 13, 0, Note, 0, 0}, // 200
    {"DELAY HI", "  ", 9, 1, Number, 1, 9},
    {"REV HI", "  ", 9, 1, Number, 1, 6},
    {"POS RAD.", "  ", 63, 0, Number, 0, 0},
    {"ER RAD.", "  ", 63, 0, Number, 0, 0},
    {"REV RAD.", "  ", 63, 0, Number, 0, 0},
    {"REV TIME", "s ", 69, 0, RoomReverbTime, 2, 23},
    {"ROOMSIZE", "  ", 28, 0, Number, 0, 28},
    {"INI.DLY", "ms", 1250, 0, Number, 1, 200},
    {"LO.RATIO", "  ", 13, 1, Number, 1, 10},
    {"DECAY", "  ", 53, 0, Number, 0, 26}, // 210
    {"HPF", "Hz", 52, 0, RoomHighPass, 0, 0},
    {"LPF", "Hz", 26, 34, RoomLowPass, 0, 26},
    {"LO.FREQ.", "Hz", 58, 1, RoomFrequency, 0, 27},
    {"INPUT", "dB", 200, 0, Attenuation, 1, 100},
    {"RATIO", FixedRatio},
    {"ATTACK", "ms", 200, 0, FastAttack, 2, 100},
    {"RELEASE", "ms", 200, 0, FastRelease, 2, 100},
    {"OUTPUT", "dB", 200, 0, Attenuation, 0, 100},
    {"MAKE UP", OffOn, 0, " "},
    {"SIDE HPF", OffOn, 0, " "}, // 220
    {"INPUT 1", "dB", 200, 0, Attenuation, 1, 100},
    {"RATIO 1", FixedRatio},
    {"ATTACK 1", "ms", 200, 0, FastAttack, 2, 100},
    {"RELEASE1", "ms", 200, 0, FastRelease, 2, 100},
    {"OUTPUT 1", "dB", 200, 0, Attenuation, 0, 100},
    {"MAKE UP1", OffOn, 0, " "},
    {"SIDEHPF1", OffOn, 0, " "},
    {"INPUT 2", "dB", 200, 0, Attenuation, 1, 100},
    {"RATIO 2", FixedRatio},
    {"ATTACK 2", "ms", 200, 0, FastAttack, 2, 100}, // 230
    {"RELEASE2", "ms", 200, 0, FastRelease, 2, 100},
    {"OUTPUT 2", "dB", 200, 0, Attenuation, 0, 100},
    {"MAKE UP2", OffOn, 0, " "},
    {"SIDEHPF2", OffOn, 0, " "},
    {"REC DEC", TapeDeck},
    {"REC LVL", "dB", 1140, -960, Signed, 1, 960},
    {"REC HI", "dB", 120, -60, Signed, 1, 60},
    {"REC BIAS", "  ", 40, -20, SignedFivefold, 2, 20},
    {"REPR DEC", TapeDeck},
    {"REPR LVL", "dB", 1140, -960, Signed, 1, 960}, // 240
    {"REPR HI", "dB", 120, -60, Signed, 1, 60},
    {"REPR LO", "dB", 120, -60, Signed, 1, 60},
    {"TP SPEED", TapeSpeed, 0, "ps"},
    {"TP KIND ", TapeKind},
    {"LO  TYPE", LowBandType, 2},
    {"LO   F", "Hz", 136, -4, BandFrequency, 0, 32},
    {"LO   G", "dB", 360, -180, Signed, 1, 180},
    {"LO   SW", OffOn, 1, " "},
    {"MID1 Q", "  ", 60, 0, BandQuality, 2, 12},
    {"MID1 F", "Hz", 136, -4, BandFrequency, 0, 48}, // 250
    {"MID1 G", "dB", 360, -180, Signed, 1, 180},
    {"MID1 SW", OffOn, 1, " "},
    {"MID2 Q", "  ", 60, 0, BandQuality, 2, 12},
    {"MID2 F", "Hz", 136, -4, BandFrequency, 0, 64},
    {"MID2 G", "dB", 360, -180, Signed, 1, 180},
    {"MID2 SW", OffOn, 1, " "},
    {"MID3 Q", "  ", 60, 0, BandQuality, 2, 12},
    {"MID3 F", "Hz", 136, -4, BandFrequency, 0, 80},
    {"MID3 G", "dB", 360, -180, Signed, 1, 180},
    {"MID3 SW", OffOn, 1, " "}, // 260
    {"MID4 Q", "  ", 60, 0, BandQuality, 2, 12},
    {"MID4 F", "Hz", 136, -4, BandFrequency, 0, 96},
    {"MID4 G", "dB", 360, -180, Signed, 1, 180},
    {"MID4 SW", OffOn, 1, " "},
    {"HI  TYPE", HighBandType, 2},
    {"HI   F", "Hz", 136, -4, BandFrequency, 0, 112},
    {"HI   G", "dB", 360, -180, Signed, 1, 180},
    {"HI   SW", OffOn, 1, " "},
    {"INPUT", "dB", 360, -180, Signed, 1, 180},
    {"OUTPUT", "dB", 360, -180, Signed, 1, 180}, // 270
    {"ALGOTYPE", "  ", 1, 0, Number, 0, 0},
    {"THRE.", "dB", 300, -300, Twofold, 1, 200},
    {"KNEE", Knee, 1},
    {"ATTACK", "ms", 283, 0, SmoothAttack, 2, 100},
    {"RELEASE", "ms", 300, 0, SmoothRelease, 1, 100},
    {"RATIO", "  ", 120, 0, FineRatio, 2, 40},
    {"OUTPUT", "dB", 300, -100, Twofold, 1, 100},
    {"THRE. 1", "dB", 300, -300, Twofold, 1, 200},
    {"KNEE 1", Knee, 1},
    {"ATTACK 1", "ms", 283, 0, SmoothAttack, 2, 100}, // 280
    {"RELEASE1", "ms", 300, 0, SmoothRelease, 1, 100},
    {"RATIO 1", "  ", 120, 0, FineRatio, 2, 40},
    {"OUTPUT 1", "dB", 300, -100, Twofold, 1, 100},
    {"THRE. 2", "dB", 300, -300, Twofold, 1, 200},
    {"KNEE 2", Knee, 1},
    {"ATTACK 2", "ms", 283, 0, SmoothAttack, 2, 100},
    {"RELEASE2", "ms", 300, 0, SmoothRelease, 1, 100},
    {"RATIO 2", "  ", 120, 0, FineRatio, 2, 40},
    {"OUTPUT 2", "dB", 300, -100, Twofold, 1, 100},
    {"ST LINK", OffOn}, // 290
    {"LOW THRE", "dB", 540, -540, Signed, 1, 440},
    {"MID THRE", "dB", 540, -540, Signed, 1, 440},
    {"HI. THRE", "dB", 540, -540, Signed, 1, 440},
    {"RATIO", FiniteRatio, 6},
    {"ATTACK", "ms", 120, 0, Number, 0, 30},
    {"RELEASE", "s ", 159, 0, Decay, 0, 64},
    {"KNEE", "  ", 5, 0, Number, 0, 2},
    {"BYPASS", OffOn},
    {"SRC L/R", "  ", 126, 0, LeftRight, 0, 63},
    {"SRC F/R", "  ", 126, 0, RearFront, 0, 63}, // 300
    {"SRC DIR", "dg", 359, -180, Signed, 0, 180},
    {"SRC TYPE", SourceWidth},
    {"LIS L/R", "  ", 126, 0, LeftRight, 0, 63},
    {"LIS F/R", "  ", 126, 0, RearFront, 0, 43},
    {"LIS DIR", "dg", 359, -180, Signed, 0, 180},
    {"JOYSTICK", StickTarget, 1},
    {"SCALE", "m ", 260, 40, Number, 1, 60},
    {"ASPECT", "  ", 60, 0, Aspect, 0, 30},
    {"WALL REF", "% ", 100, 0, Number, 0, 50},
    {"REF LPF", "Hz", 101, 16, LowPass, 0, 101}, // 310
    {"SRC MODE", SourceMode},
    {"LIS MODE", ListenerMode},
    {"DELAY", OffOn, 1},
    {"INI.DIR", "dg", 359, -180, Signed, 0, 180},
    {"AUTO", StickTarget, 1},
    {"PB MODE", PlaybackMode},
    {"FRM LEN", "  ", 3599, 1, Frames, 0, 0},
    {"KEY1FRM", "  ", 3599, 0, Frames, 0, 0},
    {"KEY2FRM", "  ", 3599, 0, Frames, 0, 0},
    {"SMOOTH", OffOn}, // 320
    {"SPEED", "/h", 127, 0, TravelSpeed, 0, 40},
    {"DOPPLER", OffOn, 1},
    {"DISTANCE", "  ", 100, 0, Number, 0, 50},
    {"INFL L/R", "m ", 6400, 0, FieldLeftRight, 0, 3200},
    {"INFL F/R", "m ", 6400, 0, FieldFrontRear, 0, 3200},
    {"ANGLE", "dg", 359, -180, Signed, 0, 180},
    {"CURVE", "  ", 128, -64, Signed, 0, 64},
    {"AUTOMUTE", OffOn},
    {"PB MODE", OnceOrBack},
    {"FADETIME", "s ", 99, 1, Number, 1, 9}, // 330
    {"DEGREE", "dg", 359, 0, Number, 0, 0},
    {"DEG STEP", DegreeStep, 0, "dg"},
    {"DISTANCE", Distance, 5},
    {"JOYSTICK", OffOn},
    {"RADIUS", "  ", 62, 1, Number, 0, 31},
    {"R.RATIO", RadiusRatio, 9},
    {"X OFFSET", "  ", 126, 0, LeftRight, 0, 63},
    {"Y OFFSET", "  ", 126, 0, RearFront, 0, 63},
    {"DEG  SPD", "  ", 127, -64, Signed, 0, 64},
    {"DEG  PB", PlaybackMode}, // 340
    {"RADI KY1", "  ", 62, 1, Number, 0, 31},
    {"RADI KY2", "  ", 62, 1, Number, 0, 31},
    {"RADI SPD", "  ", 127, -64, Signed, 0, 64},
    {"RADI PB", PlaybackMode},
    {"RRAT KY1", RadiusRatio, 9},
    {"RRAT KY2", RadiusRatio, 9},
    {"RRAT SPD", "  ", 127, -64, Signed, 0, 64},
    {"RRAT PB", PlaybackMode},
    {"XOFS KY1", "  ", 126, 0, LeftRight, 0, 63},
    {"YOFS KY1", "  ", 126, 0, RearFront, 0, 63}, // 350
    {"OFS  SPD", "  ", 127, -64, Signed, 0, 64},
    {"OFS  PB", PlaybackMode},
    {"XOFS KY2", "  ", 126, 0, LeftRight, 0, 63},
    {"YOFS KY2", "  ", 126, 0, RearFront, 0, 63},
    {"OFS  IP", Interpolation},
    {"AIR ABS", "  ", 100, 0, Number, 0, 50},
    {"AUTO STA", Transport},
    {"DIV F", "% ", 100, 0, Number, 0, 50},
    {"DIV R", "% ", 100, 0, Number, 0, 50},
    {"F/R LINK", OffOn, 1}, // 360
    {"MODE", "  ", 3, 1, Number, 0, 0},
    {"SPEED", "Hz", 251, 0, Speed, 0, 60},
    {"SPEED", "Hz", 251, 0, Speed, 0, 60},
    {"MANUAL", "  ", 250, 0, Fourfold, 2, 125},
    {"DEPTH", "  ", 250, 0, Fourfold, 2, 125},
    {"FEEDBACK", "  ", 250, 0, Fourfold, 2, 125},
    {"COLOR", "  ", 250, 0, Fourfold, 2, 125},
    {"MODE", "  ", 1, 1, Number, 0, 0},
    {"STAGE", "  ", 3, 2, Twofold, 0, 1},
    {"RATE 1", "Hz", 251, 0, FirstRate, 0, 60}, // 370
    {"SHAPE 1", Shape},
    {"RATE 2", "Hz", 251, 0, SecondRate, 0, 60},
    {"SHAPE 2", Shape},
    {"DEPTH A", "  ", 250, 0, PhaserDepth, 2, 125},
    {"FB A", "  ", 250, 0, Fourfold, 2, 125},
    {"SW A", OffOn},
    {"DEPTH B", "  ", 250, 0, PhaserDepth, 2, 125},
    {"FB B", "  ", 250, 0, Fourfold, 2, 125},
    {"SW B", OffOn},
    {"SWEEP B", Sweep}, // 380
    {"SYNC B", SweepPhase},
    {"IN MODE", "  ", 3, 1, Number, 0, 0},
};

// The kinds of a layout's parameters, in their order.
struct Layout {
    template <class... Kinds>
    constexpr Layout(Kinds... kinds)
        : parameters(sizeof...(kinds))
        , kinds{static_cast<std::int16_t>(kinds)...} {}

    int parameters;
    std::int16_t kinds[32];
};
constexpr Layout kLayouts[] = {
    {1, 0, 2, 3, 4, 5, 8, 9, 6, 7, 10, 11, 12, 13},
    {14, 16, 17, 1, 4, 5, 18, 19, 2, 8, 9},
    {15, 16, 17, 1, 4, 5, 18, 19, 2, 8, 9},
    {24, 19, 2, 8, 9, 39, 37},
    {30, 31, 20, 21, 2, 8, 9, 39, 197, 198},
    {25, 19, 2, 48, 53, 54, 8, 9, 39, 43, 44},
    {26, 27, 28, 29, 56, 57, 58, 19, 2, 8, 9, 39, 40, 41, 42, 45},
    {30, 31, 32, 33, 20, 21, 22, 23, 2, 8, 9, 39, 197, 198, 46, 47},
    {48, 67, 68, 59, 54, 60, 61, 62, 63, 64, 65, 66, 39, 38},
    {48, 53, 59, 19, 54, 60, 61, 62, 63, 64, 65, 66, 39, 38},
    {48, 53, 59, 54, 60, 61, 62, 63, 64, 65, 66, 39, 38},
    {48, 53, 19, 69, 70, 71, 60, 61, 65, 66, 39, 38},
    {48, 53, 72, 55, 60, 61, 62, 63, 64, 65, 66, 39, 38},
    {48, 53, 55, 60, 61, 62, 63, 64, 65, 66, 39, 38},
    {74, 77, 87, 19, 86, 39, 200},
    {75, 78, 80, 90, 88, 82, 76, 79, 81, 91, 89, 83, 86, 39, 84, 85},
    {92, 93, 49, 50, 97, 96, 94, 95},
    {98, 52, 51, 100, 39, 101},
    {48, 53, 70, 102, 69, 103, 104, 39, 38},
    {105, 97, 107, 108, 109},
    {106, 105, 97, 107, 110, 111, 112, 113, 62, 63, 64, 109},
    {99, 114, 73, 13, 102, 69, 103, 104},
    {99, 114, 73, 13, 69, 19, 60, 61, 62, 63, 64, 65, 66},
    {99, 114, 73, 13, 69, 19, 71, 60, 61, 65, 66},
    {1, 0, 2, 4, 5, 8, 9, 116, 48, 67, 68, 59, 54, 39, 38},
    {1, 0, 2, 4, 5, 8, 9, 115, 48, 67, 68, 59, 54, 39, 38},
    {1, 0, 2, 4, 5, 8, 9, 117, 48, 53, 59, 19, 54, 39, 38},
    {1, 0, 2, 4, 5, 8, 9, 115, 48, 53, 59, 19, 54, 39, 38},
    {1, 0, 2, 4, 5, 8, 9, 118, 48, 53, 59, 54, 39, 38},
    {1, 0, 2, 4, 5, 8, 9, 115, 48, 53, 59, 54, 39, 38},
    {1, 0, 2, 4, 5, 8, 9, 115, 48, 53, 72, 55, 39, 38},
    {34, 35, 36, 19, 2, 8, 9, 120, 14, 16, 17, 1, 4, 5, 18, 39, 197, 198, 199},
    {34, 35, 36, 19, 2, 8, 9, 119, 14, 16, 17, 1, 4, 5, 18, 39, 197, 198, 199},
    {34, 35, 36, 19, 201, 8, 9, 121, 1, 0, 202, 4, 5, 39, 197, 198, 199},
    {34, 35, 36, 19, 201, 8, 9, 119, 1, 0, 202, 4, 5, 39, 197, 198, 199},
    {105, 97, 107, 108, 109, 25, 19, 2, 48, 53, 119, 39, 43, 44},
    {122, 123, 124, 125, 126, 127, 128, 129, 130, 131, 132, 133},
    {134, 135, 136, 137, 138, 139, 140, 141, 143, 74, 77, 144, 142, 142, 142},
    {0, 146, 145, 2, 3, 4, 5, 8, 9, 7},
    {0, 146, 2, 4, 5, 8, 9, 147, 16, 148, 149, 156, 150, 151, 154, 157, 152, 153, 155, 158, 203, 204, 205},
    {0, 146, 145, 2, 3, 4, 5, 8, 9, 7},
    {159, 136, 137, 160, 161, 162, 163, 8, 9},
    {48, 67, 68, 195, 54, 8, 9, 39, 38},
    {48, 53, 195, 19, 54, 8, 9, 39, 38},
    {48, 53, 195, 54, 8, 9, 39, 38},
    {164, 165, 166, 167, 168, 171, 173, 180, 169, 172, 174, 176,
     178, 181, 170, 175, 177, 179, 182, 183, 185, 186, 187, 188},
    {164, 165, 166, 167, 189, 192, 11, 190, 191, 183, 188, 185, 186, 187, 184},
    {164, 165, 166, 167, 189, 193, 11, 190, 196, 194, 183, 188, 185, 186, 187, 184},
    {221, 222, 223, 224, 225, 226, 227, 228, 229, 230, 231, 232, 233, 234},
    {214, 215, 216, 217, 218, 219, 220},
    {278, 279, 280, 281, 282, 283, 284, 285, 286, 287, 288, 289, 290},
    {272, 273, 274, 275, 276, 277},
    {245, 246, 247, 248, 249, 250, 251, 252, 253, 254, 255, 256, 257, 258,
     259, 260, 261, 262, 263, 264, 265, 266, 267, 268, 269, 270, 271},
    {235, 236, 237, 238, 239, 240, 241, 242, 243, 244, 219},
    {206, 208, 2, 209, 4, 207, 210, 213, 211, 212},
    {164, 165, 166, 291, 292, 293, 294, 295, 296, 297, 298, 185, 186, 187, 188, 183},
    {299, 300, 301, 302, 303, 304, 305, 306, 307, 308, 309, 310, 311, 312,
     313, 356, 357, 314, 315, 316, 317, 318, 319, 320, 358, 359, 360},
    {321, 322, 356, 323, 324, 325, 326, 327, 357, 328, 329, 330, 358, 359, 360, 334},
    {331, 332, 333, 334, 335, 336, 337, 338, 357, 339, 340, 341, 342, 343, 344,
     345, 346, 347, 348, 349, 350, 351, 352, 353, 354, 355, 358, 359, 360},
    {361, 362},
    {363, 364, 365, 366, 367, 368, 369},
    {370, 371, 372, 373, 374, 375, 376, 377, 378, 379, 380, 381, 382},
};

constexpr bool canFollowTempo(EffectKind kind) {
    return (kind >= kFirstDelayKind && kind <= kLastDelayKind) ||
           (kind >= kFirstPitchDelayKind && kind <= kLastPitchDelayKind) ||
           kKinds[kind].format == Fivefold; // frequencies
}

// Where a type starts with another value than the kind.
struct Initial {
    std::uint8_t type, parameter;
    std::int32_t value;
};
constexpr Initial kInitial[] = {
    // shorter rooms than a hall
    {1, 1, 12},
    {2, 1, 17},
    {3, 1, 15},
    {59, 5, 19},
    {60, 5, 15},
    // delays that repeat
    {7, 1, 129},
    {8, 2, 129},
    {8, 3, 129},
    {9, 1, 129},
    {10, 7, 129},
    {11, 4, 129},
    {11, 5, 129},
    {35, 3, 119},
    {36, 3, 119},
    {37, 3, 119},
    {38, 3, 119},
    {39, 6, 119},
    // flanges are close to the sound they follow
    {13, 2, 10},
    {30, 10, 10},
    {31, 10, 10},
    {47, 2, 10},
};

std::int32_t ownDefault(int type, int parameter) {
    for (const Initial& initial : kInitial)
        if (initial.type == type && initial.parameter == parameter) return initial.value;
    const EffectKind kind = effectKind(type, parameter);
    return kind == kNoKind ? 0 : effectParameter(kind).initial;
}

// What a type keeps behind its last parameter.
std::int32_t hiddenMax(int type, int parameter) {
    const auto within = [&](int first, int last) { return parameter >= first && parameter <= last; };
    constexpr std::int32_t half = 0x3FFF; // of a value that takes two parameters
    switch (type) {
    case 49:
    case 50:
    case 51:
    case 61:
        return within(29, 31); // bands heard alone
    case kReelo:
        return parameter == 11 ? 1140 : parameter == 12 ? 2280 : 0;
    case kRoomReflections:
        return within(27, 31) ? half : 0;
    case kAutoDoppler:
        return within(16, 29) ? half : 0;
    case kFieldRotation:
        return parameter == 29;
    default:
        return 0;
    }
}

} // namespace

bool hasDoubleRate(const CMixerMemory& memory) {
    return memory[kBackupCurrentFs].GetRawValue(0, kCurrentFs) & 2;
}

int effectParameters(int type) {
    const EffectType* const of = effectType(type);
    return of && of->layout < std::size(kLayouts) ? kLayouts[of->layout].parameters : 0;
}

EffectKind effectKind(int type, int parameter) {
    if (parameter < 0 || parameter >= effectParameters(type)) return kNoKind;
    return static_cast<EffectKind>(kLayouts[effectType(type)->layout].kinds[parameter]);
}

bool hasTempo(int type) {
    for (int p = 0; p < effectParameters(type); ++p) {
        const EffectFormat format = effectParameter(type, p)->format;
        if (format == Note || format == Speed || format == FirstRate) return true;
    }
    return false;
}

std::vector<TempoLink> tempoLinks(int type) {
    std::vector<int> values;
    std::vector<TempoLink> links;
    for (int p = 0; p < effectParameters(type); ++p) {
        const EffectKind kind = effectKind(type, p);
        if (canFollowTempo(kind)) values.push_back(p);
        if (kKinds[kind].format == Note) links.push_back({values[links.size()], p});
    }
    return links;
}

const EffectParameterKind& effectParameter(EffectKind kind) { return kKinds[kind]; }

const EffectParameterKind* effectParameter(int type, int parameter) {
    const EffectKind kind = effectKind(type, parameter);
    return kind == kNoKind ? nullptr : &kKinds[kind];
}

bool isFrequencyNote(int type, int parameter) {
    const EffectParameterKind* const kind = effectParameter(type, parameter);
    return kind && kind->format == EffectFormat::Note && kind->max == 12;
}

std::int32_t effectParameterMax(int type, int parameter, bool doubleRate) {
    const EffectKind kind = effectKind(type, parameter);
    if (kind == kNoKind) return hiddenMax(type, parameter);
    if (isFreezePoint(kind) || kind == kSamplesKind) return doubleRate ? 262000 : 131000;
    if (kKinds[kind].format == EffectFormat::BandFrequency) return doubleRate ? 136 : 124;
    return kKinds[kind].max;
}

std::int32_t effectParameterDefault(int type, int parameter) {
    for (const auto& [value, note] : tempoLinks(type))
        if (note == parameter)
            return isFrequencyNote(type, note) ? frequencyToNote(ownDefault(type, value), kInitialTempo)
                                               : timeToNote(ownDefault(type, value), kInitialTempo);
    if (effectKind(type, parameter) == kSamplesKind) return ownDefault(type, parameter - 7);
    if (type == kReelo && parameter == 11) return ownDefault(type, 1);
    if (type == kReelo && parameter == 12) return ownDefault(type, 1) + ownDefault(type, 5);
    return ownDefault(type, parameter);
}
