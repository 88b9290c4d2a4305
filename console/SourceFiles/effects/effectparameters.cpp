/*
 * Describes the parameters of effects and answers questions about them: kind, range, starting
 * value and link to the tempo. A type and an index lead through effectKind to a kind, and the kind
 * is the index of the row in kKinds that holds label, unit, range, format and initial value.
 * Exceptions are laid over that table: kInitial for types that start otherwise, hiddenMax for
 * parameters behind the described ones, and limits that depend on the sampling rate. An unknown
 * type has no parameters, so the queries find nothing for it.
 */
#include "console/SourceFiles/effects/effectparameters.h"

#include "console/SourceFiles/effects/effecttempo.h"
#include "console/SourceFiles/effects/effecttypes.h"
#include "console/SourceFiles/mem_mixer.h"

#include <algorithm>

namespace {

using enum EffectFormat;

// Lists: entry n reads n.
constexpr const char* ReflectionType[] = {"S-Hall", "L-Hall", "Random", "Revers", "Plate", "Spring"};
constexpr const char* GateType[] = {"Type-A", "Type-B"};
// 0 is OFF and 1 is ON, so rows with an initial value of 1, such as DOPPLER, start switched on.
constexpr const char* OffOn[] = {"OFF", "ON"};
constexpr const char* Wave[] = {"Sine", "Tri", "Square"};
// A view of the first two entries of Wave, which leaves out the square wave for SmoothWave. It
// holds no strings of its own: reordering Wave changes this list too.
constexpr std::span SineTriangle = std::span(Wave).first(2);
// The stored value is the place in the list, not the number of stages: the initial 2 reads "6".
constexpr const char* Stages[] = {"2", "4", "6", "8", "10", "12", "14", "16"};
constexpr const char* Direction[] = {"L<->R", "L-->R", "L<--R", "Turn L", "Turn R"};
// A stored 0 reads "Turn L" here but "L<->R" in Direction. An entry appended to Direction would
// push "Turn L" out of this view.
constexpr std::span TurnDirection = std::span(Direction).last(2);
constexpr const char* UpDown[] = {"UP", "DOWN"};
constexpr const char* StopStart[] = {"STOP", "START"};
constexpr const char* SlowFast[] = {"SLOW", "FAST"};
constexpr const char* OscillatorSelf[] = {"OSC", "SELF"};
constexpr const char* InputMidi[] = {"INPUT", "MIDI"};
// TYPE 1 to TYPE 3 start with 0, 2 and 1, which makes the three filters LPF, BPF and HPF.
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
// ExpanderRatio and Ratio use all 16 entries and start at 5, "2:1", and at 6, "2.5:1".
constexpr const char* Ratio[] = {"1:1",   "1.1:1", "1.3:1", "1.5:1", "1.7:1", "2:1",  "2.5:1", "3:1",
                                 "3.5:1", "4:1",   "5:1",   "6:1",   "8:1",   "10:1", "20:1",  "\x10\x11:1"};
// Drops the last of the 16 entries, so the places run from 0 to 14. The count is fixed: a ratio
// inserted further up pushes "20:1" out unless the 15 is raised as well.
constexpr std::span FiniteRatio = std::span(Ratio).first(15);
constexpr const char* KeyLink[] = {"5.1", "5.0", "3+2", "2+2"};
constexpr const char* Slope[] = {"-6dB", "-12dB"};
constexpr const char* SoftHard[] = {"Soft", "Hard"};
// A separate scale from Ratio: 0 reads "2:1" here and "1:1" there, so values can't be carried from
// one to the other.
constexpr const char* FixedRatio[] = {"2:1", "4:1", "8:1", "12:1", "20:1"};
constexpr const char* TapeDeck[] = {"Swss70", "Swss78", "Swss85", "Amer70"};
// The row has the unit "ps", so that entry and unit together read 15ips or 30ips.
constexpr const char* TapeSpeed[] = {"15i", "30i"};
constexpr const char* TapeKind[] = {"Old", "New"};
// The row starts at 2, "LSH-1"; the same value in the list of the high band is "HSH-1".
constexpr const char* LowBandType[] = {"HPF-2", "HPF-1", "LSH-1", "LSH-2"};
constexpr const char* HighBandType[] = {"LPF-2", "LPF-1", "HSH-1", "HSH-2"};
// GalensKnee, GalenKnee1 and GalenKnee2 read from this list and start at "MEDIUM"; the other knees
// are plain numbers from 0 to 5.
constexpr const char* Knee[] = {"SOFT", "MEDIUM", "HARD"};
constexpr const char* SourceWidth[] = {"OMNI", "WIDE", "NARROW"};
constexpr const char* SourceMode[] = {"MANUAL", "FORWRD", "LIS"};
// Differs from SourceMode in the last entry alone, where each list names the other side: "SRC"
// here, "LIS" there.
constexpr const char* ListenerMode[] = {"MANUAL", "FORWRD", "SRC"};
// "OFF" is the middle entry, 1, and not 0 as in OffOn. JoystickTarget and Auto start there.
constexpr const char* StickTarget[] = {"SRC", "OFF", "LIS"};
constexpr const char* DegreeStep[] = {"1", "2", "3", "6", "10", "20", "30", "45", "60", "90", "120"};
constexpr const char* RadiusRatio[] = {"0.10", "0.20", "0.30", "0.40", "0.50", "0.60", "0.70",
                                       "0.80", "0.90", "1.00", "1.11", "1.25", "1.43", "1.67",
                                       "2.00", "2.50", "3.33", "5.00", "10.0"};
// Used by RotationDistance, not by Distance, which is a number from 0 to 100. With "OFF" at 0 the
// text of each later entry equals its place, so the initial 5 reads "5".
constexpr const char* Distance[] = {"OFF", "1", "2", "3", "4", "5", "6", "7", "8", "9", "10"};
constexpr const char* Interpolation[] = {"LINEAR", "CIRCLE"};
constexpr const char* Transport[] = {"STOP", "PLAY", "RTZ"};
constexpr const char* PlaybackMode[] = {"ONCE", "GO&REV", "LOOP"};
// TravelPlaybackMode doesn't offer "LOOP"; the values 0 and 1 mean the same in both lists.
constexpr std::span OnceOrBack = std::span(PlaybackMode).first(2);
constexpr const char* Shape[] = {"Sine", "Square"};
constexpr const char* Sweep[] = {"LFO1", "LFO2"};
constexpr const char* SweepPhase[] = {"NORM", "REV"};

using Kind = EffectKind;
// Row n describes the kind whose enum value is n. In a row with a list the value is a place in
// that list. In the others the raw value runs from 0 to max and the offset shifts it: FB.GAIN with
// max 198 and offset -99 covers -99 to 99, and its initial 99 is 0. Initial values are raw too, so
// a new offset calls for a new initial value. A bare ReverbTime or Decay in a row is an
// EffectFormat, while Kind::ReverbTime is the kind.
constexpr EffectParameterKind kKinds[] = {
    // kind, label, unit, max, offset, format, decimals, initial; or: kind, label, list, initial, unit
    {Kind::ReverbTime, "REV TIME", "s ", 83, 0, ReverbTime, 1, 23},
    {Kind::InitialDelay, "INI.DLY", "ms", 5000, 0, Number, 1, 300},
    {Kind::HighRatio, "HI.RATIO", "  ", 9, 1, Number, 1, 6},
    {Kind::LowRatio, "LO.RATIO", "  ", 23, 1, Number, 1, 11},
    {Kind::Diffusion, "DIFF. ", "  ", 10, 0, Number, 0, 10},
    {Kind::Density, "DENSITY", "% ", 100, 0, Number, 0, 100},
    {Kind::EarlyDelay, "E/R DLY", "ms", 1000, 0, Number, 1, 100},
    {Kind::EarlyBalance, "E/R BAL.", "% ", 100, 0, Number, 0, 45},
    {Kind::Hpf, "HPF", "Hz", 104, 0, HighPass, 0, 0},
    {Kind::Lpf, "LPF", "Hz", 101, 16, LowPass, 0, 101},
    {Kind::GateLevel, "GATE LVL", "dB", 61, -61, GateLevel, 0, 0},
    {Kind::Attack, "ATTACK", "ms", 120, 0, Number, 0, 30},
    {Kind::Hold, "HOLD", "s ", 215, 0, Hold, 0, 116},
    {Kind::Decay, "DECAY", "s ", 159, 0, Decay, 0, 71},
    {Kind::ReflectionType, "TYPE", ReflectionType},
    {Kind::GateType, "TYPE", GateType},
    {Kind::RoomSize, "ROOMSIZE", "  ", 199, 1, Number, 1, 19},
    {Kind::Liveness, "LIVENESS", "  ", 10, 0, Number, 0, 5},
    {Kind::EarlyNumber, "ER NUM.", "  ", 18, 1, Number, 0, 18},
    {Kind::FeedbackGain, "FB.GAIN", "% ", 198, -99, Signed, 0, 99},
    {Kind::FeedbackGainLeft, "FB.G L", "% ", 198, -99, Signed, 0, 99},
    {Kind::FeedbackGainRight, "FB.G R", "% ", 198, -99, Signed, 0, 99},
    {Kind::LeftToRightFeedback, "L->R FBG", "% ", 198, -99, Signed, 0, 99},
    {Kind::RightToLeftFeedback, "R->L FBG", "% ", 198, -99, Signed, 0, 99},
    {Kind::MonoDelay, "DELAY", "ms", 27300, 0, Number, 1, 5000},
    {Kind::ModulatedDelay, "DELAY", "ms", 27250, 0, Number, 1, 5000},
    {Kind::ThreeDelayLeft, "DELAY L", "ms", 27300, 0, Number, 1, 2500},
    {Kind::ThreeDelayCenter, "DELAY C", "ms", 27300, 0, Number, 1, 5000},
    {Kind::ThreeDelayRight, "DELAY R", "ms", 27300, 0, Number, 1, 7500},
    {Kind::ThreeFeedbackDelay, "FB.DLY", "ms", 27300, 0, Number, 1, 5000},
    {Kind::DelayLeft, "DELAY L", "ms", 13500, 0, Number, 1, 5000},
    {Kind::DelayRight, "DELAY R", "ms", 13500, 0, Number, 1, 2500},
    {Kind::FeedbackDelayLeft, "FB.DLY L", "ms", 13500, 0, Number, 1, 5000},
    {Kind::FeedbackDelayRight, "FB.DLY R", "ms", 13500, 0, Number, 1, 2500},
    {Kind::ShortDelayLeft, "DELAY L", "ms", 10000, 0, Number, 1, 2500},
    {Kind::ShortDelayRight, "DELAY R", "ms", 10000, 0, Number, 1, 5000},
    {Kind::ShortFeedbackDelay, "FB.DLY", "ms", 10000, 0, Number, 1, 5000},
    {Kind::DelayTimeNote, "NOTE", "  ", 14, 0, Note, 0, 0},
    {Kind::FrequencyNote, "NOTE", "  ", 12, 2, Note, 0, 0},
    {Kind::Sync, "SYNC", OffOn},
    {Kind::ThreeNoteLeft, "NOTE L", "  ", 14, 0, Note, 0, 0},
    {Kind::ThreeNoteCenter, "NOTE C", "  ", 14, 0, Note, 0, 0},
    {Kind::ThreeNoteRight, "NOTE R", "  ", 14, 0, Note, 0, 0},
    {Kind::DelayNote, "DLY.NOTE", "  ", 14, 0, Note, 0, 0},
    {Kind::ModulationNote, "MOD.NOTE", "  ", 12, 2, Note, 0, 0},
    {Kind::ThreeNoteFeedback, "NOTE FB", "  ", 14, 0, Note, 0, 0},
    {Kind::NoteFeedbackLeft, "NOTE FBL", "  ", 13, 0, Note, 0, 0},
    {Kind::NoteFeedbackRight, "NOTE FBR", "  ", 13, 0, Note, 0, 0},
    {Kind::Frequency, "FREQ.", "Hz", 799, 1, Fivefold, 2, 19},
    {Kind::Slow, "SLOW", "Hz", 199, 1, Fivefold, 2, 15},
    {Kind::Fast, "FAST", "Hz", 199, 1, Fivefold, 2, 132},
    {Kind::FmFrequency, "FM FREQ.", "Hz", 799, 1, Fivefold, 2, 19},
    {Kind::OscillatorFrequency, "OSC FREQ", "Hz", 50000, 0, Number, 1, 4400},
    {Kind::Depth, "DEPTH", "% ", 100, 0, Number, 0, 50},
    {Kind::SmoothWave, "WAVE", SineTriangle},
    {Kind::PanWave, "WAVE", Wave},
    {Kind::LevelLeft, "LEVEL L", "% ", 200, -100, Signed, 0, 200},
    {Kind::LevelCenter, "LEVEL C", "% ", 200, -100, Signed, 0, 200},
    {Kind::LevelRight, "LEVEL R", "% ", 200, -100, Signed, 0, 200},
    {Kind::ModulationDelay, "MOD.DLY", "ms", 5000, 0, Number, 1, 100},
    {Kind::LowShelfFrequency, "LSH F", "Hz", 103, 1, Frequency, 0, 27},
    {Kind::LowShelfGain, "LSH G", "dB", 48, -24, SignedFivefold, 1, 24},
    {Kind::EqFrequency, "EQ F", "Hz", 76, 28, Frequency, 0, 40},
    {Kind::EqGain, "EQ G", "dB", 48, -24, SignedFivefold, 1, 24},
    {Kind::EqQuality, "EQ Q", "  ", 40, 0, EqQuality, 0, 20},
    {Kind::HighShelfFrequency, "HSH F", "Hz", 100, 16, Frequency, 0, 88},
    {Kind::HighShelfGain, "HSH G", "dB", 48, -24, SignedFivefold, 1, 24},
    {Kind::AmDepth, "AM DEPTH", "% ", 100, 0, Number, 0, 50},
    {Kind::PmDepth, "PM DEPTH", "% ", 100, 0, Number, 0, 50},
    {Kind::Offset, "OFFSET", "  ", 100, 0, Number, 0, 50},
    {Kind::Phase, "PHASE", "dg", 63, 0, Phase, 2, 16},
    {Kind::Stage, "STAGE", Stages, 2},
    {Kind::Direction, "DIR.", Direction},
    {Kind::FilterDirection, "DIR.", UpDown},
    {Kind::Pitch, "PITCH", "  ", 24, -12, Signed, 0, 12},
    {Kind::Pitch1, "PITCH 1", "  ", 48, -24, Signed, 0, 24},
    {Kind::Pitch2, "PITCH 2", "  ", 48, -24, Signed, 0, 24},
    {Kind::Fine, "FINE", "  ", 100, -50, Signed, 0, 50},
    {Kind::Fine1, "FINE 1", "  ", 100, -50, Signed, 0, 50},
    {Kind::Fine2, "FINE 2", "  ", 100, -50, Signed, 0, 50},
    {Kind::PitchLevel1, "LEVEL 1", "% ", 200, -100, Signed, 0, 200},
    {Kind::PitchLevel2, "LEVEL 2", "% ", 200, -100, Signed, 0, 200},
    {Kind::FeedbackGain1, "FB.G 1", "% ", 198, -99, Signed, 0, 99},
    {Kind::FeedbackGain2, "FB.G 2", "% ", 198, -99, Signed, 0, 99},
    {Kind::Note1, "NOTE 1", "  ", 13, 0, Note, 0, 0},
    {Kind::Note2, "NOTE 2", "  ", 13, 0, Note, 0, 0},
    {Kind::PitchMode, "MODE", "  ", 9, 1, Number, 0, 4},
    {Kind::PitchDelay, "DELAY", "ms", 10000, 0, Number, 1, 0},
    {Kind::Delay1, "DELAY 1", "ms", 10000, 0, Number, 1, 0},
    {Kind::Delay2, "DELAY 2", "ms", 10000, 0, Number, 1, 0},
    {Kind::Pan1, "PAN 1", "  ", 126, 0, LeftRight, 0, 0},
    {Kind::Pan2, "PAN 2", "  ", 126, 0, LeftRight, 0, 126},
    {Kind::Rotate, "ROTATE", StopStart, 1},
    {Kind::RotarySpeed, "SPEED", SlowFast},
    {Kind::Low, "LOW", "  ", 100, 0, Number, 0, 70},
    {Kind::High, "HIGH", "  ", 100, 0, Number, 0, 70},
    {Kind::Acceleration, "ACCEL", "  ", 10, 0, Number, 0, 5},
    {Kind::Drive, "DRIVE", "  ", 100, 0, Number, 0, 30},
    {Kind::RingSource, "SOURCE", OscillatorSelf},
    {Kind::TriggerSource, "SOURCE", InputMidi},
    {Kind::FmDepth, "FM DEPTH", "% ", 100, 0, Number, 0, 50},
    {Kind::FmNote, "FM NOTE ", "  ", 12, 2, Note, 0, 0},
    {Kind::FilterType, "TYPE", FilterType},
    {Kind::Resonance, "RESO.", "  ", 20, 0, Number, 0, 5},
    {Kind::Level, "LEVEL", "  ", 100, 0, Number, 0, 70},
    {Kind::DistortionType, "DST TYPE", DistortionType},
    {Kind::AmpType, "AMP TYPE", AmpType},
    {Kind::Master, "MASTER", "  ", 100, 0, Number, 0, 50},
    {Kind::Tone, "TONE", "  ", 20, -10, Signed, 0, 10},
    {Kind::NoiseGate, "N.GATE", "  ", 20, 0, Number, 0, 0},
    {Kind::Bass, "BASS", "  ", 100, 0, Number, 0, 50},
    {Kind::Middle, "MIDDLE", "  ", 100, 0, Number, 0, 50},
    {Kind::Treble, "TREBLE", "  ", 100, 0, Number, 0, 50},
    {Kind::CabinetDepth, "CAB DEP", "% ", 100, 0, Number, 0, 50},
    {Kind::Sense, "SENSE", "  ", 100, 0, Number, 0, 50},
    {Kind::ReverbBalance, "REV.BAL", "% ", 100, 0, Number, 0, 50},
    {Kind::ReverbChorus, "REV/CHO", "% ", 100, 0, Number, 0, 50},
    {Kind::ReverbFlange, "REV/FLG", "% ", 100, 0, Number, 0, 50},
    {Kind::ReverbSymphonic, "REV/SYM", "% ", 100, 0, Number, 0, 50},
    {Kind::DelayBalance, "DLY.BAL", "% ", 100, 0, Number, 0, 50},
    {Kind::DelayEarly, "DLY/ER", "% ", 100, 0, Number, 0, 50},
    {Kind::DelayReverb, "DLY/REV", "% ", 100, 0, Number, 0, 50},
    {Kind::Type1, "TYPE 1", FilterType},
    {Kind::Type2, "TYPE 2", FilterType, 2},
    {Kind::Type3, "TYPE 3", FilterType, 1},
    {Kind::Frequency1, "FREQ. 1", "Hz", 110, 6, Frequency, 0, 34},
    {Kind::Frequency2, "FREQ. 2", "Hz", 110, 6, Frequency, 0, 62},
    {Kind::Frequency3, "FREQ. 3", "Hz", 110, 6, Frequency, 0, 90},
    {Kind::FilterLevel1, "LEVEL 1", "  ", 100, 0, Number, 0, 70},
    {Kind::FilterLevel2, "LEVEL 2", "  ", 100, 0, Number, 0, 70},
    {Kind::FilterLevel3, "LEVEL 3", "  ", 100, 0, Number, 0, 70},
    {Kind::Resonance1, "RESO. 1", "  ", 20, 0, Number, 0, 5},
    {Kind::Resonance2, "RESO. 2", "  ", 20, 0, Number, 0, 5},
    {Kind::Resonance3, "RESO. 3", "  ", 20, 0, Number, 0, 5},
    {Kind::RecordMode, "REC MODE", RecordMode},
    {Kind::RecordDelay, "REC DLY", "ms", 2000, -1000, Signed, 0, 1000},
    {Kind::TriggerLevel, "TRG LVL", "dB", 60, -60, Signed, 0, 46},
    {Kind::TriggerMask, "TRG MASK", "ms", 1000, 0, Number, 0, 100},
    {Kind::PlayMode, "PLY MODE", PlayMode},
    {Kind::Start, "START", "ms", 262000, 0, Samples, 1, 0},
    {Kind::End, "END", "ms", 262000, 0, Samples, 1, 131000},
    {Kind::Loop, "LOOP", "ms", 262000, 0, Samples, 1, 0},
    {Kind::Samples, "[SAMPLE]", "  ", 262000, 0, Number, 0, 0},
    {Kind::LoopNumber, "LOOP NUM", "  ", 100, 0, Number, 0, 0},
    {Kind::MidiTrigger, "MIDI TRG", "  ", 62, 0, MidiTrigger, 0, 0},
    {Kind::ShortInitialDelay, "INI.DLY", "ms", 1000, 0, Number, 1, 100},
    {Kind::ReverbType, "REV TYPE", ReverbType},
    {Kind::Divergence, "DIV.", "% ", 100, 0, Number, 0, 50},
    {Kind::PositionLeftRight, "POS L/R", "  ", 126, 0, LeftRight, 0, 63},
    {Kind::PositionFrontRear, "POS F/R", "  ", 126, 0, FrontRear, 0, 63},
    {Kind::EarlyLeftRight, "ER L/R", "  ", 126, 0, LeftRight, 0, 63},
    {Kind::EarlyFrontRear, "ER F/R", "  ", 126, 0, FrontRear, 0, 63},
    {Kind::ReverbLeftRight, "REV L/R", "  ", 126, 0, LeftRight, 0, 63},
    {Kind::ReverbFrontRear, "REV F/R", "  ", 126, 0, FrontRear, 0, 63},
    {Kind::EarlyLevel, "ER LVL", "% ", 100, 0, Number, 0, 100},
    {Kind::ReverbLevel, "REV LVL", "% ", 100, 0, Number, 0, 100},
    {Kind::PositionControl, "POS CTRL", StickControl},
    {Kind::EarlyControl, "ER CTRL", StickControl},
    {Kind::ReverbControl, "REV CTRL", StickControl},
    {Kind::PanSource, "SOURCE", PanTrigger},
    {Kind::Time, "TIME", "s ", 100, 0, Number, 1, 10},
    {Kind::TurnSpeed, "SPEED", "Hz", 799, 1, Fivefold, 2, 19},
    {Kind::TurnDirection, "DIR.", TurnDirection},
    {Kind::TurnOffset, "OFFSET", "dg", 360, -180, Signed, 0, 180},
    {Kind::LowGain, "LOW GAIN", "dB", 1080, -960, Signed, 1, 960},
    {Kind::MiddleGain, "MID GAIN", "dB", 1080, -960, Signed, 1, 960},
    {Kind::HighGain, "HI. GAIN", "dB", 1080, -960, Signed, 1, 960},
    {Kind::Presence, "PRESENCE", "  ", 20, -10, Signed, 0, 10},
    {Kind::ExpanderThreshold, "EXP.THRE", "dB", 300, -540, Signed, 1, 0},
    {Kind::CompressorThreshold, "CMP.THRE", "dB", 240, -240, Signed, 1, 140},
    {Kind::LimiterThreshold, "LIM.THRE", "dB", 120, -120, Signed, 1, 120},
    {Kind::ExpanderRatio, "EXP.RAT", Ratio, 5},
    {Kind::CompressorRatio, "CMP.RAT", FiniteRatio, 6},
    {Kind::ExpanderRelease, "EXP.REL", "s ", 159, 0, Decay, 0, 64},
    {Kind::CompressorRelease, "CMP.REL", "s ", 159, 0, Decay, 0, 64},
    {Kind::LimiterRelease, "LIM.REL", "s ", 159, 0, Decay, 0, 64},
    {Kind::CompressorAttack, "CMP.ATK", "ms", 120, 0, Number, 0, 30},
    {Kind::LimiterAttack, "LIM.ATK", "ms", 120, 0, Number, 0, 0},
    {Kind::CompressorKnee, "CMP.KNEE", "  ", 5, 0, Number, 0, 2},
    {Kind::LimiterKnee, "LIM.KNEE", "  ", 5, 0, Number, 0, 2},
    {Kind::ExpanderBypass, "EXP.BYP", OffOn},
    {Kind::CompressorBypass, "CMP.BYP", OffOn},
    {Kind::LimiterBypass, "LIM.BYP", OffOn},
    {Kind::Lookup, "LOOKUP", "ms", 1000, 0, Number, 1, 0},
    {Kind::KeyLink, "KEY LINK", KeyLink},
    {Kind::LowMiddleCrossover, "L-M XOVR", "Hz", 103, 1, Frequency, 0, 39},
    {Kind::MiddleHighCrossover, "M-H XOVR", "Hz", 103, 1, Frequency, 0, 87},
    {Kind::Slope, "SLOPE", Slope, 1},
    {Kind::Ceiling, "CEILING", "dB", 61, -60, Ceiling, 1, 61},
    {Kind::Threshold, "THRE.", "dB", 240, -240, Signed, 1, 140},
    {Kind::Release, "RELEASE", "s ", 159, 0, Decay, 0, 64},
    {Kind::Knee, "KNEE", "  ", 5, 0, Number, 0, 2},
    {Kind::Ratio, "RATIO", Ratio, 6},
    {Kind::CompanderRatio, "RATIO", FiniteRatio, 6},
    {Kind::CompanderType, "TYPE", SoftHard},
    {Kind::SurroundModulationDelay, "MOD.DLY", "ms", 4000, 0, Number, 1, 100},
    {Kind::Width, "WIDTH", "dB", 89, 1, Number, 0, 5},
    {Kind::NoteLeft, "NOTE L", "  ", 13, 0, Note, 0, 0},
    {Kind::NoteRight, "NOTE R", "  ", 13, 0, Note, 0, 0},
    {Kind::NoteFeedback, "NOTE FB", "  ", 13, 0, Note, 0, 0},
    {Kind::PitchNote, "NOTE", "  ", 13, 0, Note, 0, 0},
    {Kind::DelayHigh, "DELAY HI", "  ", 9, 1, Number, 1, 9},
    {Kind::ReverbHigh, "REV HI", "  ", 9, 1, Number, 1, 6},
    {Kind::PositionRadius, "POS RAD.", "  ", 63, 0, Number, 0, 0},
    {Kind::EarlyRadius, "ER RAD.", "  ", 63, 0, Number, 0, 0},
    {Kind::ReverbRadius, "REV RAD.", "  ", 63, 0, Number, 0, 0},
    {Kind::KestaReverbTime, "REV TIME", "s ", 69, 0, RoomReverbTime, 2, 23},
    {Kind::KestaRoomSize, "ROOMSIZE", "  ", 28, 0, Number, 0, 28},
    {Kind::KestaInitialDelay, "INI.DLY", "ms", 1250, 0, Number, 1, 200},
    {Kind::KestaLowRatio, "LO.RATIO", "  ", 13, 1, Number, 1, 10},
    {Kind::KestaDecay, "DECAY", "  ", 53, 0, Number, 0, 26},
    {Kind::KestaHpf, "HPF", "Hz", 52, 0, RoomHighPass, 0, 0},
    {Kind::KestaLpf, "LPF", "Hz", 26, 34, RoomLowPass, 0, 26},
    {Kind::KestaLowFrequency, "LO.FREQ.", "Hz", 58, 1, RoomFrequency, 0, 27},
    {Kind::TorvasInput, "INPUT", "dB", 200, 0, Attenuation, 1, 100},
    {Kind::TorvasRatio, "RATIO", FixedRatio},
    {Kind::TorvasAttack, "ATTACK", "ms", 200, 0, FastAttack, 2, 100},
    {Kind::TorvasRelease, "RELEASE", "ms", 200, 0, FastRelease, 2, 100},
    {Kind::TorvasOutput, "OUTPUT", "dB", 200, 0, Attenuation, 0, 100},
    {Kind::MakeUp, "MAKE UP", OffOn, 0, " "},
    {Kind::SideHpf, "SIDE HPF", OffOn, 0, " "},
    {Kind::TorvaInput1, "INPUT 1", "dB", 200, 0, Attenuation, 1, 100},
    {Kind::TorvaRatio1, "RATIO 1", FixedRatio},
    {Kind::TorvaAttack1, "ATTACK 1", "ms", 200, 0, FastAttack, 2, 100},
    {Kind::TorvaRelease1, "RELEASE1", "ms", 200, 0, FastRelease, 2, 100},
    {Kind::TorvaOutput1, "OUTPUT 1", "dB", 200, 0, Attenuation, 0, 100},
    {Kind::TorvaMakeUp1, "MAKE UP1", OffOn, 0, " "},
    {Kind::TorvaSideHpf1, "SIDEHPF1", OffOn, 0, " "},
    {Kind::TorvaInput2, "INPUT 2", "dB", 200, 0, Attenuation, 1, 100},
    {Kind::TorvaRatio2, "RATIO 2", FixedRatio},
    {Kind::TorvaAttack2, "ATTACK 2", "ms", 200, 0, FastAttack, 2, 100},
    {Kind::TorvaRelease2, "RELEASE2", "ms", 200, 0, FastRelease, 2, 100},
    {Kind::TorvaOutput2, "OUTPUT 2", "dB", 200, 0, Attenuation, 0, 100},
    {Kind::TorvaMakeUp2, "MAKE UP2", OffOn, 0, " "},
    {Kind::TorvaSideHpf2, "SIDEHPF2", OffOn, 0, " "},
    {Kind::RecordDeck, "REC DEC", TapeDeck},
    {Kind::RecordLevel, "REC LVL", "dB", 1140, -960, Signed, 1, 960},
    {Kind::RecordHigh, "REC HI", "dB", 120, -60, Signed, 1, 60},
    {Kind::RecordBias, "REC BIAS", "  ", 40, -20, SignedFivefold, 2, 20},
    {Kind::ReproDeck, "REPR DEC", TapeDeck},
    {Kind::ReproLevel, "REPR LVL", "dB", 1140, -960, Signed, 1, 960},
    {Kind::ReproHigh, "REPR HI", "dB", 120, -60, Signed, 1, 60},
    {Kind::ReproLow, "REPR LO", "dB", 120, -60, Signed, 1, 60},
    {Kind::TapeSpeed, "TP SPEED", TapeSpeed, 0, "ps"},
    {Kind::TapeKind, "TP KIND ", TapeKind},
    {Kind::LowBandType, "LO  TYPE", LowBandType, 2},
    {Kind::LowBandFrequency, "LO   F", "Hz", 136, -4, BandFrequency, 0, 32},
    {Kind::LowBandGain, "LO   G", "dB", 360, -180, Signed, 1, 180},
    {Kind::LowBandSwitch, "LO   SW", OffOn, 1, " "},
    {Kind::Middle1Quality, "MID1 Q", "  ", 60, 0, BandQuality, 2, 12},
    {Kind::Middle1Frequency, "MID1 F", "Hz", 136, -4, BandFrequency, 0, 48},
    {Kind::Middle1Gain, "MID1 G", "dB", 360, -180, Signed, 1, 180},
    {Kind::Middle1Switch, "MID1 SW", OffOn, 1, " "},
    {Kind::Middle2Quality, "MID2 Q", "  ", 60, 0, BandQuality, 2, 12},
    {Kind::Middle2Frequency, "MID2 F", "Hz", 136, -4, BandFrequency, 0, 64},
    {Kind::Middle2Gain, "MID2 G", "dB", 360, -180, Signed, 1, 180},
    {Kind::Middle2Switch, "MID2 SW", OffOn, 1, " "},
    {Kind::Middle3Quality, "MID3 Q", "  ", 60, 0, BandQuality, 2, 12},
    {Kind::Middle3Frequency, "MID3 F", "Hz", 136, -4, BandFrequency, 0, 80},
    {Kind::Middle3Gain, "MID3 G", "dB", 360, -180, Signed, 1, 180},
    {Kind::Middle3Switch, "MID3 SW", OffOn, 1, " "},
    {Kind::Middle4Quality, "MID4 Q", "  ", 60, 0, BandQuality, 2, 12},
    {Kind::Middle4Frequency, "MID4 F", "Hz", 136, -4, BandFrequency, 0, 96},
    {Kind::Middle4Gain, "MID4 G", "dB", 360, -180, Signed, 1, 180},
    {Kind::Middle4Switch, "MID4 SW", OffOn, 1, " "},
    {Kind::HighBandType, "HI  TYPE", HighBandType, 2},
    {Kind::HighBandFrequency, "HI   F", "Hz", 136, -4, BandFrequency, 0, 112},
    {Kind::HighBandGain, "HI   G", "dB", 360, -180, Signed, 1, 180},
    {Kind::HighBandSwitch, "HI   SW", OffOn, 1, " "},
    {Kind::MarloInput, "INPUT", "dB", 360, -180, Signed, 1, 180},
    {Kind::MarloOutput, "OUTPUT", "dB", 360, -180, Signed, 1, 180},
    {Kind::Algorithm, "ALGOTYPE", "  ", 1, 0, Number, 0, 0},
    {Kind::GalensThreshold, "THRE.", "dB", 300, -300, Twofold, 1, 200},
    {Kind::GalensKnee, "KNEE", Knee, 1},
    {Kind::GalensAttack, "ATTACK", "ms", 283, 0, SmoothAttack, 2, 100},
    {Kind::GalensRelease, "RELEASE", "ms", 300, 0, SmoothRelease, 1, 100},
    {Kind::GalensRatio, "RATIO", "  ", 120, 0, FineRatio, 2, 40},
    {Kind::GalensOutput, "OUTPUT", "dB", 300, -100, Twofold, 1, 100},
    {Kind::GalenThreshold1, "THRE. 1", "dB", 300, -300, Twofold, 1, 200},
    {Kind::GalenKnee1, "KNEE 1", Knee, 1},
    {Kind::GalenAttack1, "ATTACK 1", "ms", 283, 0, SmoothAttack, 2, 100},
    {Kind::GalenRelease1, "RELEASE1", "ms", 300, 0, SmoothRelease, 1, 100},
    {Kind::GalenRatio1, "RATIO 1", "  ", 120, 0, FineRatio, 2, 40},
    {Kind::GalenOutput1, "OUTPUT 1", "dB", 300, -100, Twofold, 1, 100},
    {Kind::GalenThreshold2, "THRE. 2", "dB", 300, -300, Twofold, 1, 200},
    {Kind::GalenKnee2, "KNEE 2", Knee, 1},
    {Kind::GalenAttack2, "ATTACK 2", "ms", 283, 0, SmoothAttack, 2, 100},
    {Kind::GalenRelease2, "RELEASE2", "ms", 300, 0, SmoothRelease, 1, 100},
    {Kind::GalenRatio2, "RATIO 2", "  ", 120, 0, FineRatio, 2, 40},
    {Kind::GalenOutput2, "OUTPUT 2", "dB", 300, -100, Twofold, 1, 100},
    {Kind::StereoLink, "ST LINK", OffOn},
    {Kind::LowThreshold, "LOW THRE", "dB", 540, -540, Signed, 1, 440},
    {Kind::MiddleThreshold, "MID THRE", "dB", 540, -540, Signed, 1, 440},
    {Kind::HighThreshold, "HI. THRE", "dB", 540, -540, Signed, 1, 440},
    {Kind::BandsRatio, "RATIO", FiniteRatio, 6},
    {Kind::BandsAttack, "ATTACK", "ms", 120, 0, Number, 0, 30},
    {Kind::BandsRelease, "RELEASE", "s ", 159, 0, Decay, 0, 64},
    {Kind::BandsKnee, "KNEE", "  ", 5, 0, Number, 0, 2},
    {Kind::Bypass, "BYPASS", OffOn},
    {Kind::SourceLeftRight, "SRC L/R", "  ", 126, 0, LeftRight, 0, 63},
    {Kind::SourceFrontRear, "SRC F/R", "  ", 126, 0, RearFront, 0, 63},
    {Kind::SourceDirection, "SRC DIR", "dg", 359, -180, Signed, 0, 180},
    {Kind::SourceType, "SRC TYPE", SourceWidth},
    {Kind::ListenerLeftRight, "LIS L/R", "  ", 126, 0, LeftRight, 0, 63},
    {Kind::ListenerFrontRear, "LIS F/R", "  ", 126, 0, RearFront, 0, 43},
    {Kind::ListenerDirection, "LIS DIR", "dg", 359, -180, Signed, 0, 180},
    {Kind::JoystickTarget, "JOYSTICK", StickTarget, 1},
    {Kind::Scale, "SCALE", "m ", 260, 40, Number, 1, 60},
    {Kind::Aspect, "ASPECT", "  ", 60, 0, Aspect, 0, 30},
    {Kind::WallReflection, "WALL REF", "% ", 100, 0, Number, 0, 50},
    {Kind::ReflectionLpf, "REF LPF", "Hz", 101, 16, LowPass, 0, 101},
    {Kind::SourceMode, "SRC MODE", SourceMode},
    {Kind::ListenerMode, "LIS MODE", ListenerMode},
    {Kind::DelayOn, "DELAY", OffOn, 1},
    {Kind::InitialDirection, "INI.DIR", "dg", 359, -180, Signed, 0, 180},
    {Kind::Auto, "AUTO", StickTarget, 1},
    {Kind::PlaybackMode, "PB MODE", PlaybackMode},
    {Kind::FrameLength, "FRM LEN", "  ", 3599, 1, Frames, 0, 0},
    {Kind::Key1Frame, "KEY1FRM", "  ", 3599, 0, Frames, 0, 0},
    {Kind::Key2Frame, "KEY2FRM", "  ", 3599, 0, Frames, 0, 0},
    {Kind::Smooth, "SMOOTH", OffOn},
    {Kind::TravelSpeed, "SPEED", "/h", 127, 0, TravelSpeed, 0, 40},
    {Kind::Doppler, "DOPPLER", OffOn, 1},
    {Kind::Distance, "DISTANCE", "  ", 100, 0, Number, 0, 50},
    {Kind::InfluenceLeftRight, "INFL L/R", "m ", 6400, 0, FieldLeftRight, 0, 3200},
    {Kind::InfluenceFrontRear, "INFL F/R", "m ", 6400, 0, FieldFrontRear, 0, 3200},
    {Kind::Angle, "ANGLE", "dg", 359, -180, Signed, 0, 180},
    {Kind::Curve, "CURVE", "  ", 128, -64, Signed, 0, 64},
    {Kind::AutoMute, "AUTOMUTE", OffOn},
    {Kind::TravelPlaybackMode, "PB MODE", OnceOrBack},
    {Kind::FadeTime, "FADETIME", "s ", 99, 1, Number, 1, 9},
    {Kind::Degree, "DEGREE", "dg", 359, 0, Number, 0, 0},
    {Kind::DegreeStep, "DEG STEP", DegreeStep, 0, "dg"},
    {Kind::RotationDistance, "DISTANCE", Distance, 5},
    {Kind::Joystick, "JOYSTICK", OffOn},
    {Kind::Radius, "RADIUS", "  ", 62, 1, Number, 0, 31},
    {Kind::RadiusRatio, "R.RATIO", RadiusRatio, 9},
    {Kind::XOffset, "X OFFSET", "  ", 126, 0, LeftRight, 0, 63},
    {Kind::YOffset, "Y OFFSET", "  ", 126, 0, RearFront, 0, 63},
    {Kind::DegreeSpeed, "DEG  SPD", "  ", 127, -64, Signed, 0, 64},
    {Kind::DegreePlayback, "DEG  PB", PlaybackMode},
    {Kind::RadiusKey1, "RADI KY1", "  ", 62, 1, Number, 0, 31},
    {Kind::RadiusKey2, "RADI KY2", "  ", 62, 1, Number, 0, 31},
    {Kind::RadiusSpeed, "RADI SPD", "  ", 127, -64, Signed, 0, 64},
    {Kind::RadiusPlayback, "RADI PB", PlaybackMode},
    {Kind::RadiusRatioKey1, "RRAT KY1", RadiusRatio, 9},
    {Kind::RadiusRatioKey2, "RRAT KY2", RadiusRatio, 9},
    {Kind::RadiusRatioSpeed, "RRAT SPD", "  ", 127, -64, Signed, 0, 64},
    {Kind::RadiusRatioPlayback, "RRAT PB", PlaybackMode},
    {Kind::XOffsetKey1, "XOFS KY1", "  ", 126, 0, LeftRight, 0, 63},
    {Kind::YOffsetKey1, "YOFS KY1", "  ", 126, 0, RearFront, 0, 63},
    {Kind::OffsetSpeed, "OFS  SPD", "  ", 127, -64, Signed, 0, 64},
    {Kind::OffsetPlayback, "OFS  PB", PlaybackMode},
    {Kind::XOffsetKey2, "XOFS KY2", "  ", 126, 0, LeftRight, 0, 63},
    {Kind::YOffsetKey2, "YOFS KY2", "  ", 126, 0, RearFront, 0, 63},
    {Kind::OffsetInterpolation, "OFS  IP", Interpolation},
    {Kind::AirAbsorption, "AIR ABS", "  ", 100, 0, Number, 0, 50},
    {Kind::AutoTransport, "AUTO STA", Transport},
    {Kind::DivergenceFront, "DIV F", "% ", 100, 0, Number, 0, 50},
    {Kind::DivergenceRear, "DIV R", "% ", 100, 0, Number, 0, 50},
    {Kind::FrontRearLink, "F/R LINK", OffOn, 1},
    {Kind::SpindaMode, "MODE", "  ", 3, 1, Number, 0, 0},
    {Kind::SpindaSpeed, "SPEED", "Hz", 251, 0, Speed, 0, 60},
    {Kind::VintageSpeed, "SPEED", "Hz", 251, 0, Speed, 0, 60},
    {Kind::Manual, "MANUAL", "  ", 250, 0, Fourfold, 2, 125},
    {Kind::VintageDepth, "DEPTH", "  ", 250, 0, Fourfold, 2, 125},
    {Kind::Feedback, "FEEDBACK", "  ", 250, 0, Fourfold, 2, 125},
    {Kind::Color, "COLOR", "  ", 250, 0, Fourfold, 2, 125},
    {Kind::VintageMode, "MODE", "  ", 1, 1, Number, 0, 0},
    {Kind::VintageStage, "STAGE", "  ", 3, 2, Twofold, 0, 1},
    {Kind::Rate1, "RATE 1", "Hz", 251, 0, FirstRate, 0, 60},
    {Kind::Shape1, "SHAPE 1", Shape},
    {Kind::Rate2, "RATE 2", "Hz", 251, 0, SecondRate, 0, 60},
    {Kind::Shape2, "SHAPE 2", Shape},
    {Kind::DepthA, "DEPTH A", "  ", 250, 0, PhaserDepth, 2, 125},
    {Kind::FeedbackA, "FB A", "  ", 250, 0, Fourfold, 2, 125},
    {Kind::SwitchA, "SW A", OffOn},
    {Kind::DepthB, "DEPTH B", "  ", 250, 0, PhaserDepth, 2, 125},
    {Kind::FeedbackB, "FB B", "  ", 250, 0, Fourfold, 2, 125},
    {Kind::SwitchB, "SW B", OffOn},
    {Kind::SweepB, "SWEEP B", Sweep},
    {Kind::SyncB, "SYNC B", SweepPhase},
    {Kind::InMode, "IN MODE", "  ", 3, 1, Number, 0, 0},
};

// effectParameter indexes the table with the kind and checks nothing, so the order is checked
// here, when compiling. The lambda takes each row by reference because the place is worked out
// from its address; a copy would have another one. A new kind needs its row at the matching place.
static_assert(std::ranges::all_of(kKinds, [](const EffectParameterKind& each) {
    return &each - kKinds == static_cast<std::ptrdiff_t>(each.kind); // or a row stands in another one's place
}));

// Compares with spans of the enum, so the order of EffectKind matters: the first takes in the 13
// kinds from MonoDelay to ShortFeedbackDelay, the second PitchDelay, Delay1 and Delay2. A kind
// inserted inside a span joins it. Initial and modulation delays lie outside both. Frequencies are
// found by their format instead, which leaves out OscillatorFrequency, a plain Number, and the EQ
// gains, which are SignedFivefold.
constexpr bool canFollowTempo(const EffectParameterKind& parameter) {
    const Kind kind = parameter.kind;
    return (kind >= Kind::MonoDelay && kind <= Kind::ShortFeedbackDelay) ||
           (kind >= Kind::PitchDelay && kind <= Kind::Delay2) || parameter.format == Fivefold; // frequencies
}

// Where a type starts with another value than the kind.
struct Initial {
    std::uint8_t type;
    // Matched by kind rather than by place, so a row still holds when the type's parameters are
    // rearranged.
    EffectKind kind;
    // Raw, as in kKinds: 129 for a feedback gain with offset -99 is +30, and 10 for a modulation
    // delay with one decimal is 1.0 ms.
    std::int32_t value;
};
// What isn't listed takes the initial value in kKinds. Types 8 and 11 have two rows each, as the
// left and right gains are separate kinds. A row has no effect unless the type really has that
// kind.
constexpr Initial kInitial[] = {
    // shorter rooms than a hall
    {1, Kind::ReverbTime, 12},
    {2, Kind::ReverbTime, 17},
    {3, Kind::ReverbTime, 15},
    {59, Kind::KestaRoomSize, 19},
    {60, Kind::KestaRoomSize, 15},
    // delays that repeat
    {7, Kind::FeedbackGain, 129},
    {8, Kind::FeedbackGainLeft, 129},
    {8, Kind::FeedbackGainRight, 129},
    {9, Kind::FeedbackGain, 129},
    {10, Kind::FeedbackGain, 129},
    {11, Kind::FeedbackGainLeft, 129},
    {11, Kind::FeedbackGainRight, 129},
    {35, Kind::FeedbackGain, 119},
    {36, Kind::FeedbackGain, 119},
    {37, Kind::FeedbackGain, 119},
    {38, Kind::FeedbackGain, 119},
    {39, Kind::FeedbackGain, 119},
    // flanges are close to the sound they follow
    {13, Kind::ModulationDelay, 10},
    {30, Kind::ModulationDelay, 10},
    {31, Kind::ModulationDelay, 10},
    {47, Kind::SurroundModulationDelay, 10},
};

// The starting value before anything is derived from other parameters; effectParameterDefault adds
// that for notes, Samples and two hidden parameters. kInitial is searched first because its rows
// are exceptions to the general value.
std::int32_t ownDefault(int type, int parameter) {
    const EffectKind kind = effectKind(type, parameter);
    for (const Initial& initial : kInitial)
        if (initial.type == type && initial.kind == kind) return initial.value;
    // None is tested before the table is indexed. It stands for parameters the type doesn't
    // describe, and those start with 0.
    return kind == EffectKind::None ? 0 : effectParameter(kind).initial;
}

// What a type keeps behind its last parameter.
std::int32_t hiddenMax(int type, int parameter) {
    // Both ends count. The result is a bool, and where it is returned as it is, it becomes the
    // max: 1 inside the span, 0 outside.
    const auto within = [&](int first, int last) { return parameter >= first && parameter <= last; };
    // 0x3FFF is 16383, so each of the two parameters takes 14 bits.
    constexpr std::int32_t half = 0x3FFF; // of a value that takes two parameters
    // Reached only for parameters whose kind is None, so the indices here lie behind those the
    // type describes. A max of 0 leaves no value but 0.
    switch (type) {
    // These four types also have the special numbers 81 to 83, LOW, MID and HIGH, at
    // kEffectParam30 to kEffectParam32; counted from 0 those are 29 to 31.
    case 49:
    case 50:
    case 51:
    case 61:
        return within(29, 31); // bands heard alone
    case kReelo:
        // 2280 is twice 1140: effectParameterDefault starts parameter 12 with the sum of two
        // defaults and parameter 11 with a single one.
        return parameter == 11 ? 1140 : parameter == 12 ? 2280 : 0;
    case kRoomReflections:
        // The same span as that of the special numbers 112 to 116, which begin at kEffectParam28,
        // or 27 counted from 0.
        return within(27, 31) ? half : 0;
    case kAutoDoppler:
        // 14 parameters, as many as the special numbers 117 to 130, which begin at kEffectParam17,
        // or 16 counted from 0.
        return within(16, 29) ? half : 0;
    case kFieldRotation:
        // True becomes a max of 1, which makes this one a switch; any other hidden parameter of
        // the type gets 0.
        return parameter == 29;
    default:
        return 0;
    }
}

} // namespace

bool hasDoubleRate(const CMixerMemory& memory) {
    // Only bit 1 counts: raw values 2 and 3 mean double rate, 0 and 1 don't. The masked value is 0
    // or 2 and turns into false or true on return.
    return memory[kBackupCurrentFs].GetRawValue(0, kCurrentFs) & 2;
}

// Hidden parameters aren't counted. An unknown type gives 0, so loops over its parameters do
// nothing.
int effectParameters(int type) {
    const EffectType* const of = effectType(type);
    return of ? static_cast<int>(of->parameters.size()) : 0;
}

EffectKind effectKind(int type, int parameter) {
    // Also keeps the next line from following a null pointer: an unknown type has 0 parameters, so
    // no index passes. Negative indices must be caught before the cast to size_t, which would make
    // them huge.
    if (parameter < 0 || parameter >= effectParameters(type)) return EffectKind::None;
    return effectType(type)->parameters[static_cast<std::size_t>(parameter)];
}

// Decides whether the type gets the special numbers 66 to 68 for BPM, MIDI clock and tap tempo.
// Speed and FirstRate count besides Note, so a type can have a tempo and still get no links from
// tempoLinks, which looks for Note alone.
bool hasTempo(int type) {
    for (int p = 0; p < effectParameters(type); ++p) {
        // The pointer is used without a check, which relies on no type listing None among its
        // parameters.
        const EffectFormat format = effectParameter(type, p)->format;
        if (format == Note || format == Speed || format == FirstRate) return true;
    }
    return false;
}

// Pairs by order: the first note belongs to the first value that can follow the tempo, the second
// note to the second value, and so on. With delays at 0 and 1 and notes at 8 and 9 the links are
// {0, 8} and {1, 9}. Values beyond the number of notes stay without a link.
std::vector<TempoLink> tempoLinks(int type) {
    std::vector<int> values;
    std::vector<TempoLink> links;
    for (int p = 0; p < effectParameters(type); ++p) {
        const EffectParameterKind& parameter = *effectParameter(type, p);
        if (canFollowTempo(parameter)) values.push_back(p);
        // links.size() is the number of notes paired so far and thus the place of the next value.
        // Each value must come before its note in the type's parameters; otherwise values has no
        // such entry yet and the index runs past its end.
        if (parameter.format == Note) links.push_back({values[links.size()], p});
    }
    return links;
}

// Takes only kinds that have a row. None must be sorted out first, as the callers here do. The
// reference leads into the constant table, so it stays valid.
const EffectParameterKind& effectParameter(EffectKind kind) { return kKinds[static_cast<std::size_t>(kind)]; }

// Null for an unknown type and for any index behind the described parameters, even for a hidden
// one that has a max.
const EffectParameterKind* effectParameter(int type, int parameter) {
    const EffectKind kind = effectKind(type, parameter);
    return kind == EffectKind::None ? nullptr : &effectParameter(kind);
}

// Time notes have a max of 13 or 14 in kKinds and frequency notes 12, and this is what tells them
// apart. A time note given a max of 12 would have its default worked out with frequencyToNote.
bool isFrequencyNote(int type, int parameter) {
    const EffectParameterKind* const kind = effectParameter(type, parameter);
    return kind && kind->format == EffectFormat::Note && kind->max == 12;
}

// The rate matters for two groups only: freeze points together with Samples, and band frequencies.
// A raw value that is allowed at double rate can therefore be too high at the normal one.
std::int32_t effectParameterMax(int type, int parameter, bool doubleRate) {
    const EffectKind kind = effectKind(type, parameter);
    if (kind == EffectKind::None) return hiddenMax(type, parameter);
    // 262000 is also what kKinds gives START, END, LOOP and Samples; at the normal rate half of it
    // remains. END starts at 131000, which fits within both limits.
    if (isFreezePoint(kind) || kind == EffectKind::Samples) return doubleRate ? 262000 : 131000;
    const EffectParameterKind& parameters = effectParameter(kind);
    // Band frequencies lose their top 12 steps at the normal rate, 136 becoming 124. Other kinds
    // that get this far keep the max of their row.
    return parameters.format == EffectFormat::BandFrequency && !doubleRate ? 124 : parameters.max;
}

std::int32_t effectParameterDefault(int type, int parameter) {
    // A linked note doesn't use its own initial value, which is 0 in the table. It is worked out
    // from the default of its delay or frequency at kInitialTempo, so that the two belong together
    // from the start. Going through ownDefault means that an exception added to kInitial for such
    // a value would reach its note too.
    for (const auto& [value, note] : tempoLinks(type))
        if (note == parameter)
            return isFrequencyNote(type, note) ? frequencyToNote(ownDefault(type, value), kInitialTempo)
                                               : timeToNote(ownDefault(type, value), kInitialTempo);
    // Samples takes the default of the parameter seven places before it, so that distance is part
    // of the type's layout: a parameter added between the two would break it. With fewer than
    // seven before it the index is negative and ownDefault gives 0.
    if (effectKind(type, parameter) == EffectKind::Samples) return ownDefault(type, parameter - 7);
    // Parameters 11 and 12 are hidden and have no kind, so they are told by type and index. They
    // must be caught before the last line, which would give 0.
    if (type == kReelo && parameter == 11) return ownDefault(type, 1);
    // Two defaults of 960, for example, would make 1920, which is under the 2280 that hiddenMax
    // allows.
    if (type == kReelo && parameter == 12) return ownDefault(type, 1) + ownDefault(type, 5);
    return ownDefault(type, parameter);
}
