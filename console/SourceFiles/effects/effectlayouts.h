/*
 * Gives for each type of effect the list of its parameter kinds, where the place in the list is
 * the place of the value in the unit: entry 0 belongs to kEffectParam1, entry 1 to the one after
 * it. Stored scenes carry only values, so moving, inserting or removing an entry changes what
 * existing data means. A kind may occur in many lists, at different places. Where a list has Sync,
 * its notes follow directly and end the list. An EffectRecord holds 32 values, and the longest
 * list, fieldRotation, takes 29 of them.
 */
#pragma once

#include "console/SourceFiles/effects/effectkinds.h"

// The parameters of each type of effect, in the order in which scenes and libraries keep their values.
namespace effectlayout {

using enum EffectKind;

// The only list with EarlyDelay and GateLevel. Its 14 entries put InitialDelay first, whereas
// stereoReverb and octaReverb start with ReverbTime, so values can't be copied between them by
// index.
inline constexpr EffectKind reverb[] = {InitialDelay, ReverbTime, HighRatio, LowRatio,   Diffusion,
                                        Density,      Hpf,        Lpf,       EarlyDelay, EarlyBalance,
                                        GateLevel,    Attack,     Hold,      Decay};
// InitialDelay stands at 3 here and not at 0 as in reverb.
inline constexpr EffectKind earlyReflections[] = {ReflectionType, RoomSize, Liveness,    InitialDelay,
                                                  Diffusion,      Density,  EarlyNumber, FeedbackGain,
                                                  HighRatio,      Hpf,      Lpf};
// Matches earlyReflections entry by entry except for the first, where GateType replaces
// ReflectionType; a change to the order of one would break that match.
inline constexpr EffectKind gateReverb[] = {GateType,  RoomSize, Liveness,    InitialDelay,
                                            Diffusion, Density,  EarlyNumber, FeedbackGain,
                                            HighRatio, Hpf,      Lpf};
// One delay at 0 and its note at 6, right behind Sync.
inline constexpr EffectKind monoDelay[] = {MonoDelay, FeedbackGain, HighRatio, Hpf, Lpf, Sync, DelayTimeNote};
// Each note lies eight entries after its delay: DelayLeft at 0 has NoteLeft at 8, DelayRight at 1
// has NoteRight at 9.
inline constexpr EffectKind stereoDelay[] = {
    DelayLeft, DelayRight, FeedbackGainLeft, FeedbackGainRight, HighRatio, Hpf,
    Lpf,       Sync,       NoteLeft,         NoteRight};
// Has both a delay and a frequency, hence two notes behind Sync: DelayNote at 9 and ModulationNote
// at 10.
inline constexpr EffectKind modulatedDelay[] = {ModulatedDelay, FeedbackGain, HighRatio,     Frequency,
                                                Depth,          SmoothWave,   Hpf,           Lpf,
                                                Sync,           DelayNote,    ModulationNote};
// The four delays take 0 to 3 and their notes 12 to 15 in the same order, so a note is found by
// adding 12: ThreeDelayCenter at 1 belongs to ThreeNoteCenter at 13.
inline constexpr EffectKind delayLCR[] = {ThreeDelayLeft,
                                          ThreeDelayCenter,
                                          ThreeDelayRight,
                                          ThreeFeedbackDelay,
                                          LevelLeft,
                                          LevelCenter,
                                          LevelRight,
                                          FeedbackGain,
                                          HighRatio,
                                          Hpf,
                                          Lpf,
                                          Sync,
                                          ThreeNoteLeft,
                                          ThreeNoteCenter,
                                          ThreeNoteRight,
                                          ThreeNoteFeedback};
// The distance from delay to note is 12, as in delayLCR, but the order is left, right, feedback
// left, feedback right: FeedbackDelayRight at 3 has its note at 15. Entries 8 to 11 are the same
// in both lists.
inline constexpr EffectKind echo[] = {DelayLeft,
                                      DelayRight,
                                      FeedbackDelayLeft,
                                      FeedbackDelayRight,
                                      FeedbackGainLeft,
                                      FeedbackGainRight,
                                      LeftToRightFeedback,
                                      RightToLeftFeedback,
                                      HighRatio,
                                      Hpf,
                                      Lpf,
                                      Sync,
                                      NoteLeft,
                                      NoteRight,
                                      NoteFeedbackLeft,
                                      NoteFeedbackRight};
// Two depths, AmDepth and PmDepth, where flange and symphonic have the single Depth. This moves
// ModulationDelay to 3.
inline constexpr EffectKind chorus[] = {
    Frequency,          AmDepth,       PmDepth,     ModulationDelay, SmoothWave,
    LowShelfFrequency,  LowShelfGain,  EqFrequency, EqGain,          EqQuality,
    HighShelfFrequency, HighShelfGain, Sync,        FrequencyNote};
// From SmoothWave at 4 to the end the entries stand where chorus has them; only 1 to 3 differ.
inline constexpr EffectKind flange[] = {
    Frequency,    Depth,        ModulationDelay, FeedbackGain, SmoothWave,         LowShelfFrequency,
    LowShelfGain, EqFrequency,  EqGain,          EqQuality,    HighShelfFrequency, HighShelfGain,
    Sync,         FrequencyNote};
// Lacks the FeedbackGain of flange, so everything from SmoothWave on sits one place earlier: Sync
// is at 11 instead of 12.
inline constexpr EffectKind symphonic[] = {
    Frequency,     Depth,       ModulationDelay, SmoothWave, LowShelfFrequency,
    LowShelfGain,  EqFrequency, EqGain,          EqQuality,  HighShelfFrequency,
    HighShelfGain, Sync,        FrequencyNote};
// Has the two shelves but no equalizer band between them, so HighShelfFrequency follows
// LowShelfGain directly, at 8.
inline constexpr EffectKind phaser[] = {
    Frequency,         Depth,        FeedbackGain,       Offset,        Phase, Stage,
    LowShelfFrequency, LowShelfGain, HighShelfFrequency, HighShelfGain, Sync,  FrequencyNote};
// Shares its order with symphonic from LowShelfFrequency at 4 to the end.
inline constexpr EffectKind autoPan[] = {
    Frequency,     Depth,       Direction,    PanWave,   LowShelfFrequency,
    LowShelfGain,  EqFrequency, EqGain,       EqQuality, HighShelfFrequency,
    HighShelfGain, Sync,        FrequencyNote};
// The order of autoPan without Direction, so each entry from PanWave on is one place lower:
// PanWave is at 2, Sync at 10.
inline constexpr EffectKind tremolo[] = {Frequency,          Depth,         PanWave, LowShelfFrequency,
                                         LowShelfGain,       EqFrequency,   EqGain,  EqQuality,
                                         HighShelfFrequency, HighShelfGain, Sync,    FrequencyNote};
// A single voice with plain kinds; the numbered kinds of dualPitch are separate ones, although
// both lists share PitchMode and Sync.
inline constexpr EffectKind hqPitch[] = {Pitch, Fine, PitchDelay, FeedbackGain, PitchMode, Sync, PitchNote};
// Two voices of six entries each, so the second is found by adding 6: Delay1 at 4, Delay2 at 10.
// PitchMode and Sync serve both, and the two notes end the list at 14 and 15.
inline constexpr EffectKind dualPitch[] = {Pitch1,    Fine1, PitchLevel1, Pan1, Delay1, FeedbackGain1,
                                           Pitch2,    Fine2, PitchLevel2, Pan2, Delay2, FeedbackGain2,
                                           PitchMode, Sync,  Note1,       Note2};
// Drive is the same kind as in distortion and ampSimulation, here at 4. There is no Sync, hence no
// note.
inline constexpr EffectKind rotary[] = {Rotate, RotarySpeed, Slow, Fast, Drive, Acceleration, Low, High};
// The one note, FmNote at 5, has a kind of its own; OscillatorFrequency at 1 has no note in the
// list.
inline constexpr EffectKind ringModulation[] = {RingSource, OscillatorFrequency, FmFrequency, FmDepth, Sync,
                                                FmNote};
// Shares FilterType, Offset, Resonance and Level with dynaFilter, in the same order but one place
// earlier, from 3 to 6.
inline constexpr EffectKind modulatedFilter[] = {Frequency, Depth, Phase, FilterType,   Offset,
                                                 Resonance, Level, Sync,  FrequencyNote};
// These five entries return unchanged as the start of distortionThenDelay.
inline constexpr EffectKind distortion[] = {DistortionType, Drive, Master, Tone, NoiseGate};
// AmpType comes first and moves DistortionType, Drive and Master to 1, 2 and 3, one place later
// than in distortion. NoiseGate is last, at 11.
inline constexpr EffectKind ampSimulation[] = {AmpType,     DistortionType, Drive,     Master,
                                               Bass,        Middle,         Treble,    CabinetDepth,
                                               EqFrequency, EqGain,         EqQuality, NoiseGate};
// The first four entries, TriggerSource to Decay, are common to the three dyna lists. Decay is the
// kind that reverb has at 13.
inline constexpr EffectKind dynaFilter[] = {TriggerSource, Sense,  FilterDirection, Decay,
                                            FilterType,    Offset, Resonance,       Level};
// Offset and FeedbackGain at 4 and 5 stand as in dynaPhaser; the shelves and the band start at 6.
inline constexpr EffectKind dynaFlange[] = {
    TriggerSource,     Sense,        FilterDirection, Decay,  Offset,    FeedbackGain,
    LowShelfFrequency, LowShelfGain, EqFrequency,     EqGain, EqQuality, HighShelfFrequency,
    HighShelfGain};
// Stage at 6 pushes the shelves one place further than in dynaFlange, and there is no equalizer
// band.
inline constexpr EffectKind dynaPhaser[] = {
    TriggerSource,     Sense,        FilterDirection,    Decay,        Offset, FeedbackGain, Stage,
    LowShelfFrequency, LowShelfGain, HighShelfFrequency, HighShelfGain};
// Entries 0 to 6 form the reverb, 7 the mix, and the rest the chorus. The reverb part is the same
// in all seven lists that join a reverb with a second effect behind it.
inline constexpr EffectKind reverbPlusChorus[] = {
    InitialDelay, ReverbTime, HighRatio, Diffusion,       Density,    Hpf,  Lpf,          ReverbChorus,
    Frequency,    AmDepth,    PmDepth,   ModulationDelay, SmoothWave, Sync, FrequencyNote};
// Differs from reverbPlusChorus only at 7, where ReverbBalance replaces ReverbChorus; the Plus and
// Then lists of flange and symphonic pair up in the same way.
inline constexpr EffectKind reverbThenChorus[] = {
    InitialDelay, ReverbTime, HighRatio, Diffusion,       Density,    Hpf,  Lpf,          ReverbBalance,
    Frequency,    AmDepth,    PmDepth,   ModulationDelay, SmoothWave, Sync, FrequencyNote};
// FeedbackGain at 11 belongs to the flange half. With it the list is as long as the chorus one,
// and Sync stays at 13.
inline constexpr EffectKind reverbPlusFlange[] = {
    InitialDelay, ReverbTime, HighRatio,       Diffusion,    Density,    Hpf,  Lpf,          ReverbFlange,
    Frequency,    Depth,      ModulationDelay, FeedbackGain, SmoothWave, Sync, FrequencyNote};
// ReverbBalance at 7 is the kind that the other Then lists with a reverb in front use too.
inline constexpr EffectKind reverbThenFlange[] = {
    InitialDelay, ReverbTime, HighRatio,       Diffusion,    Density,    Hpf,  Lpf,          ReverbBalance,
    Frequency,    Depth,      ModulationDelay, FeedbackGain, SmoothWave, Sync, FrequencyNote};
// Without FeedbackGain the list has 14 entries, and Sync moves to 12, against 13 in the flange and
// chorus versions.
inline constexpr EffectKind reverbPlusSymphonic[] = {
    InitialDelay,    ReverbTime, HighRatio, Diffusion,       Density,    Hpf,  Lpf,
    ReverbSymphonic, Frequency,  Depth,     ModulationDelay, SmoothWave, Sync, FrequencyNote};
// Apart from the mix at 7, entry for entry the same as reverbPlusSymphonic.
inline constexpr EffectKind reverbThenSymphonic[] = {
    InitialDelay,  ReverbTime, HighRatio, Diffusion,       Density,    Hpf,  Lpf,
    ReverbBalance, Frequency,  Depth,     ModulationDelay, SmoothWave, Sync, FrequencyNote};
// Has no Plus counterpart here. Direction and PanWave stand at 10 and 11, where the symphonic
// version has ModulationDelay and SmoothWave.
inline constexpr EffectKind reverbThenPan[] = {InitialDelay, ReverbTime, HighRatio,     Diffusion,    Density,
                                               Hpf,          Lpf,        ReverbBalance, Frequency,    Depth,
                                               Direction,    PanWave,    Sync,          FrequencyNote};
// The three delays at 0 to 2 use their own Short kinds, but the left and right notes are those of
// stereoDelay. A note lies 16 after its delay: ShortFeedbackDelay at 2, NoteFeedback at 18.
inline constexpr EffectKind delayPlusEarly[] = {ShortDelayLeft,
                                                ShortDelayRight,
                                                ShortFeedbackDelay,
                                                FeedbackGain,
                                                HighRatio,
                                                Hpf,
                                                Lpf,
                                                DelayEarly,
                                                ReflectionType,
                                                RoomSize,
                                                Liveness,
                                                InitialDelay,
                                                Diffusion,
                                                Density,
                                                EarlyNumber,
                                                Sync,
                                                NoteLeft,
                                                NoteRight,
                                                NoteFeedback};
// Only entry 7 sets it apart from delayPlusEarly: DelayBalance instead of DelayEarly. InitialDelay
// at 11 belongs to the reflections, not to the delay.
inline constexpr EffectKind delayThenEarly[] = {ShortDelayLeft,
                                                ShortDelayRight,
                                                ShortFeedbackDelay,
                                                FeedbackGain,
                                                HighRatio,
                                                Hpf,
                                                Lpf,
                                                DelayBalance,
                                                ReflectionType,
                                                RoomSize,
                                                Liveness,
                                                InitialDelay,
                                                Diffusion,
                                                Density,
                                                EarlyNumber,
                                                Sync,
                                                NoteLeft,
                                                NoteRight,
                                                NoteFeedback};
// Both halves have a high ratio, so DelayHigh at 4 and ReverbHigh at 10 are used in place of
// HighRatio. Notes lie 14 after their delays: 0 and 14, 1 and 15, 2 and 16.
inline constexpr EffectKind delayPlusReverb[] = {
    ShortDelayLeft, ShortDelayRight, ShortFeedbackDelay, FeedbackGain, DelayHigh, Hpf,     Lpf,
    DelayReverb,    InitialDelay,    ReverbTime,         ReverbHigh,   Diffusion, Density, Sync,
    NoteLeft,       NoteRight,       NoteFeedback};
// DelayBalance at 7 is the only difference from delayPlusReverb.
inline constexpr EffectKind delayThenReverb[] = {
    ShortDelayLeft, ShortDelayRight, ShortFeedbackDelay, FeedbackGain, DelayHigh, Hpf,     Lpf,
    DelayBalance,   InitialDelay,    ReverbTime,         ReverbHigh,   Diffusion, Density, Sync,
    NoteLeft,       NoteRight,       NoteFeedback};
// Entries 0 to 4 are those of distortion, 5 to 9 the first five of modulatedDelay. The filters and
// the wave of modulatedDelay are left out, so DelayBalance follows at 10.
inline constexpr EffectKind distortionThenDelay[] = {
    DistortionType, Drive,     Master, Tone,         NoiseGate, ModulatedDelay, FeedbackGain,
    HighRatio,      Frequency, Depth,  DelayBalance, Sync,      DelayNote,      ModulationNote};
// Grouped by quantity and not by filter: the second filter has its type at 1, frequency at 4,
// level at 7 and resonance at 10, so one filter is read in steps of three.
inline constexpr EffectKind multiFilter[] = {Type1,        Type2,      Type3,        Frequency1,
                                             Frequency2,   Frequency3, FilterLevel1, FilterLevel2,
                                             FilterLevel3, Resonance1, Resonance2,   Resonance3};
// The three Samples entries at 12 to 14 lie seven places after Start, End and Loop, and
// CEffectDisp::parameter() subtracts that 7 to read the points. Moving either group alone would
// make it read other values.
inline constexpr EffectKind freeze[] = {RecordMode, RecordDelay, TriggerLevel, TriggerMask, PlayMode,
                                        Start,      End,         Loop,         LoopNumber,  Pitch,
                                        Fine,       MidiTrigger, Samples,      Samples,     Samples};
// ShortInitialDelay at 2 is a different kind from the InitialDelay of reverb.
inline constexpr EffectKind stereoReverb[] = {ReverbTime, ReverbType,  ShortInitialDelay, HighRatio,
                                              LowRatio,   Diffusion,   Density,           Hpf,
                                              Lpf,        EarlyBalance};
// The three radii stand at the end, at 20 to 22, away from the positions they are named after at
// 9, 12 and 16. Only the early and reverb groups have a level, so their Control entries come at
// the fourth place of the group and PositionControl at the third.
inline constexpr EffectKind reverb51[] = {ReverbTime,
                                          ReverbType,
                                          HighRatio,
                                          Diffusion,
                                          Density,
                                          Hpf,
                                          Lpf,
                                          Divergence,
                                          RoomSize,
                                          PositionLeftRight,
                                          PositionFrontRear,
                                          PositionControl,
                                          EarlyLeftRight,
                                          EarlyFrontRear,
                                          EarlyLevel,
                                          EarlyControl,
                                          ReverbLeftRight,
                                          ReverbFrontRear,
                                          ReverbLevel,
                                          ReverbControl,
                                          PositionRadius,
                                          EarlyRadius,
                                          ReverbRadius};
// The same ten entries in the same order as stereoReverb.
inline constexpr EffectKind octaReverb[] = {ReverbTime, ReverbType,  ShortInitialDelay, HighRatio,
                                            LowRatio,   Diffusion,   Density,           Hpf,
                                            Lpf,        EarlyBalance};
// Shares TriggerLevel and TriggerMask with freeze, one place earlier at 1 and 2. Despite Time and
// TurnSpeed it has no Sync and no note.
inline constexpr EffectKind autoPan51[] = {PanSource,     TriggerLevel, TriggerMask, Time, TurnSpeed,
                                           TurnDirection, TurnOffset,   Hpf,         Lpf};
// The first five entries follow chorus, with SurroundModulationDelay for ModulationDelay. Hpf and
// Lpf take the place of the shelves and the band, which brings Sync to 7.
inline constexpr EffectKind chorus51[] = {
    Frequency, AmDepth, PmDepth, SurroundModulationDelay, SmoothWave, Hpf, Lpf, Sync, FrequencyNote};
// Also nine entries; from SmoothWave at 4 on, the same as chorus51.
inline constexpr EffectKind flange51[] = {
    Frequency, Depth, SurroundModulationDelay, FeedbackGain, SmoothWave, Hpf, Lpf, Sync, FrequencyNote};
// One entry shorter than flange51 for want of FeedbackGain, so Sync is at 6.
inline constexpr EffectKind symphonic51[] = {
    Frequency, Depth, SurroundModulationDelay, SmoothWave, Hpf, Lpf, Sync, FrequencyNote};
// The curve number in CEffectDisp::IsParamChanged() checks 24 parameters, exactly the entries of
// this list; an added entry would escape it. The attack follows the release here, while
// compressor51 has the attack first.
inline constexpr EffectKind bandDynamics[] = {LowGain,
                                              MiddleGain,
                                              HighGain,
                                              Presence,
                                              ExpanderThreshold,
                                              ExpanderRatio,
                                              ExpanderRelease,
                                              ExpanderBypass,
                                              CompressorThreshold,
                                              CompressorRatio,
                                              CompressorRelease,
                                              CompressorAttack,
                                              CompressorKnee,
                                              CompressorBypass,
                                              LimiterThreshold,
                                              LimiterRelease,
                                              LimiterAttack,
                                              LimiterKnee,
                                              LimiterBypass,
                                              Lookup,
                                              LowMiddleCrossover,
                                              MiddleHighCrossover,
                                              Slope,
                                              Ceiling};
// The crossovers stand at 11 and 12, against 20 and 21 in bandDynamics, so a rule for them has to
// go by kind and not by place.
inline constexpr EffectKind compressor51[] = {
    LowGain, MiddleGain, HighGain, Presence,           Threshold,           Ratio, Attack, Release,
    Knee,    Lookup,     Ceiling,  LowMiddleCrossover, MiddleHighCrossover, Slope, KeyLink};
// CompanderType at 9 moves Lookup and all that follows one place up from compressor51; the
// crossovers are at 12 and 13. Entry 8 is Width instead of Knee.
inline constexpr EffectKind compander51[] = {
    LowGain, MiddleGain,    HighGain, Presence, Threshold,          CompanderRatio,      Attack, Release,
    Width,   CompanderType, Lookup,   Ceiling,  LowMiddleCrossover, MiddleHighCrossover, Slope,  KeyLink};
// Two equal groups of seven: TorvaRatio1 at 1, TorvaRatio2 at 8.
inline constexpr EffectKind torva[] = {
    TorvaInput1, TorvaRatio1, TorvaAttack1, TorvaRelease1, TorvaOutput1, TorvaMakeUp1, TorvaSideHpf1,
    TorvaInput2, TorvaRatio2, TorvaAttack2, TorvaRelease2, TorvaOutput2, TorvaMakeUp2, TorvaSideHpf2};
// One group in the order of a torva half, but with kinds of its own.
inline constexpr EffectKind torvas[] = {TorvasInput,  TorvasRatio, TorvasAttack, TorvasRelease,
                                        TorvasOutput, MakeUp,      SideHpf};
// Two groups of six, then StereoLink at 12 for both: GalenRatio1 at 4, GalenRatio2 at 10.
inline constexpr EffectKind galen[] = {
    GalenThreshold1, GalenKnee1,   GalenAttack1,  GalenRelease1, GalenRatio1,  GalenOutput1, GalenThreshold2,
    GalenKnee2,      GalenAttack2, GalenRelease2, GalenRatio2,   GalenOutput2, StereoLink};
// The order of one galen group, without a link.
inline constexpr EffectKind galens[] = {GalensThreshold, GalensKnee,  GalensAttack,
                                        GalensRelease,   GalensRatio, GalensOutput};
// Six bands of four entries, so band b, counted from 0, starts at 4 * b: Middle3Gain is 3 * 4 + 2
// = 14. The outer bands start with a type, the middle ones with a quality. Three common entries
// follow from 24.
inline constexpr EffectKind marlo[] = {
    LowBandType,    LowBandFrequency, LowBandGain,    LowBandSwitch,     Middle1Quality, Middle1Frequency,
    Middle1Gain,    Middle1Switch,    Middle2Quality, Middle2Frequency,  Middle2Gain,    Middle2Switch,
    Middle3Quality, Middle3Frequency, Middle3Gain,    Middle3Switch,     Middle4Quality, Middle4Frequency,
    Middle4Gain,    Middle4Switch,    HighBandType,   HighBandFrequency, HighBandGain,   HighBandSwitch,
    MarloInput,     MarloOutput,      Algorithm};
// The record side takes 0 to 3 and the repro side 4 to 7. They are not parallel: RecordBias at 3
// faces ReproLow at 7.
inline constexpr EffectKind reelo[] = {RecordDeck, RecordLevel, RecordHigh, RecordBias, ReproDeck, ReproLevel,
                                       ReproHigh,  ReproLow,    TapeSpeed,  TapeKind,   MakeUp};
// Only HighRatio and Diffusion are kinds found in other lists; the rest are its own, even for the
// filters at 8 and 9.
inline constexpr EffectKind kesta[] = {KestaReverbTime, KestaInitialDelay, HighRatio,  KestaLowRatio,
                                       Diffusion,       KestaRoomSize,     KestaDecay, KestaLowFrequency,
                                       KestaHpf,        KestaLpf};
// Thresholds exist for each band at 3 to 5, while ratio, attack, release and knee are single
// entries. The crossovers are at 11 and 12 as in compressor51, but Ceiling comes before Lookup.
inline constexpr EffectKind bandCompressor[] = {
    LowGain,     MiddleGain,   HighGain,  LowThreshold, MiddleThreshold,    HighThreshold,       BandsRatio,
    BandsAttack, BandsRelease, BandsKnee, Bypass,       LowMiddleCrossover, MiddleHighCrossover, Slope,
    Ceiling,     Lookup};
// Source and listener each start with left-right, front-rear and direction, but SourceType at 3
// puts the listener at 4 to 6. With 27 entries, five of a record's 32 values lie behind the last
// parameter, and write() sends changes there to the console.
inline constexpr EffectKind roomReflections[] = {
    SourceLeftRight,   SourceFrontRear,   SourceDirection,  SourceType,   ListenerLeftRight,
    ListenerFrontRear, ListenerDirection, JoystickTarget,   Scale,        Aspect,
    WallReflection,    ReflectionLpf,     SourceMode,       ListenerMode, DelayOn,
    AirAbsorption,     AutoTransport,     InitialDirection, Auto,         PlaybackMode,
    FrameLength,       Key1Frame,         Key2Frame,        Smooth,       DivergenceFront,
    DivergenceRear,    FrontRearLink};
// The divergence pair and its link stand at 12 to 14 and are followed by Joystick; in
// roomReflections and fieldRotation these three end the list.
inline constexpr EffectKind autoDoppler[] = {
    TravelSpeed,     Doppler,        AirAbsorption, Distance, InfluenceLeftRight, InfluenceFrontRear,
    Angle,           Curve,          AutoTransport, AutoMute, TravelPlaybackMode, FadeTime,
    DivergenceFront, DivergenceRear, FrontRearLink, Joystick};
// The keys are not laid out alike. Those of Radius and RadiusRatio are neighbours, at 11 and 12
// and at 15 and 16, but the offset keys are X and Y pairs, at 19 and 20 and at 23 and 24, with
// speed and playback between them. Three values of a record remain behind the list.
inline constexpr EffectKind fieldRotation[] = {Degree,
                                               DegreeStep,
                                               RotationDistance,
                                               Joystick,
                                               Radius,
                                               RadiusRatio,
                                               XOffset,
                                               YOffset,
                                               AutoTransport,
                                               DegreeSpeed,
                                               DegreePlayback,
                                               RadiusKey1,
                                               RadiusKey2,
                                               RadiusSpeed,
                                               RadiusPlayback,
                                               RadiusRatioKey1,
                                               RadiusRatioKey2,
                                               RadiusRatioSpeed,
                                               RadiusRatioPlayback,
                                               XOffsetKey1,
                                               YOffsetKey1,
                                               OffsetSpeed,
                                               OffsetPlayback,
                                               XOffsetKey2,
                                               YOffsetKey2,
                                               OffsetInterpolation,
                                               DivergenceFront,
                                               DivergenceRear,
                                               FrontRearLink};
// The shortest list; a record's values from index 2 on count as lying behind the parameters.
inline constexpr EffectKind spinda[] = {SpindaMode, SpindaSpeed};
// Shares no kind with phaser: speed, depth and stage have their own Vintage kinds.
inline constexpr EffectKind vintagePhaser[] = {VintageSpeed, Manual,      VintageDepth, Feedback,
                                               Color,        VintageMode, VintageStage};
// Rates and shapes come first in pairs, then the A group at 4 to 6 and the B group at 7 to 9.
// SyncB at 11 is not the Sync kind, and no note follows it.
inline constexpr EffectKind dualPhaser[] = {Rate1,  Shape1,    Rate2,   Shape2, DepthA, FeedbackA, SwitchA,
                                            DepthB, FeedbackB, SwitchB, SweepB, SyncB,  InMode};

} // namespace effectlayout
