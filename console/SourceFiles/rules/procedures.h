#pragma once

#include "console/SourceFiles/rules/channelkind.h"

#include <initializer_list>

// The rules behind RelatedProcTable. Each runs before a change is stored, and may change its value or decline
// it. They are grouped by the file that holds them.
namespace rules {

// inputs.cpp
void linkedInput(Rule&);
void inputOn(Rule&);
void inputDCA(Rule&);
void inputDynamics(Rule&);
void inputEQ(Rule&);
void inputFader(Rule&);
void inputLCR(Rule&);
void stereoInputHalf(Rule&);

// inputsends.cpp
void inputPan(Rule&);
void inputSendPan(Rule&);
void inputSend(Rule&);
void busType(Rule&, ChannelKind);
void panLink(Rule&, ChannelKind);
void mixMinus(Rule&);

// linkgroups.cpp
void joinLinkGroup(Rule&);
void groupBecomesRelative(Rule&);
void linkSelectorChanges(Rule&);

// outputs.cpp
void outputShared(Rule&, ChannelKind);
void outputDCA(Rule&, ChannelKind);
void outputDynamics(Rule&, ChannelKind);
void outputEQ(Rule&, ChannelKind);
void outputOn(Rule&, ChannelKind);
void outputSend(Rule&, ChannelKind);
void fader(Rule&, ChannelKind);
void balance(Rule&, ChannelKind);
void attenuator(Rule&, ChannelKind);
void mixLCR(Rule&);
void mixToMatrixPan(Rule&);
void stereoToMatrixPan(Rule&);
void stereoOutputHalf(Rule&);

// stereopairs.cpp
void channelPair(Rule&, ChannelKind);

// headamps.cpp
void inputPatch(Rule&);
void ownHeadAmp(Rule&);
void headAmpOfInput(Rule&);
void externalHeadAmp(Rule&);
void externalHeadAmpPort(Rule&);
void externalHeadAmpSetup(Rule&);
void externalHeadAmpType(Rule&);

// cue.cpp
void cue(Rule&);
void soleCue(Rule&);
void cueSetup(Rule&);
void useCue(Rule&);

// surface.cpp
void screenPage(Rule&);
void surfaceKey(Rule&);
void matrixShortCut(Rule&);
void mixShortCut(Rule&);
void remoteLearn(Rule&);

// rack.cpp
void rackMount(Rule&);
void insertPatch(Rule&);
void rackSource(Rule&);
void graphicEQ(Rule&);

// focus.cpp
void inputRecallMode(Rule&);
void outputRecallMode(Rule&, ChannelKind);
void switchesOff(Rule&, Module rival);
void focusMaster(Rule&);
void fadeTimeMaster(Rule&);

// monitor.cpp
void monitorSource(Rule&);
void monitorDelay(Rule&);
void surroundMonitorBus(Rule&);
void surroundMonitor(Rule&);
void surroundBusAssign(Rule&);

// setup.cpp
void text(Rule&);
void libraryTitle(Rule&);
void operationLock(Rule&);
void date(Rule&);
void samplingRate(Rule&);
void cascade(Rule&);
void timeCodeFrameRate(Rule&);
void timeCodeEvent(Rule&);
void effect(Rule&);
void userDefinedKey(Rule&);
void preference(Rule&);
void preferenceNumber(Rule&);
void userLevel(Rule&);
void pasteFilter(Rule&);
void pasteOutputs(Rule&);
void midiPort(Rule&);
void midiThruPort(Rule&);
void remotePort(Rule&);
void gpiFunction(Rule&);
void alwaysZero(Rule&);
void muteMaster(Rule&);
void outputTrim(Rule&);
void remoteFunction(Rule&);
void meterSetup(Rule&);
void oscillator(Rule&);
void talkback(Rule&);
void talkbackDimmer(Rule&);
void geqFaderAssign(Rule&);
void indicator(Rule&);
void libraryState(Rule&);

// -- what several of them do --

// The parameters that mean something else with each dynamics type take their defaults.
void resetDynamics(const Values&, Module dynamics, int index);
void countDCAMembers(const Values&, int group, std::initializer_list<ChannelKind>, int counter);
void countOutputsOfDCA(const Values&, int group);
void updateLCRIndicator(const Rule&, int indicator);
// The twin moves by the same step as the changed value; where it can't go on, both stop.
enum Way { kSameWay = 1, kOtherWay = -1 };
void moveTogether(Rule&, At twin, Way = kSameWay);

} // namespace rules
