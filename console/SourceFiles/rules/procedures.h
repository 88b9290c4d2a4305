#pragma once

#include "console/SourceFiles/rules/channelkind.h"

#include <initializer_list>

// The rules behind RelatedProcTable. Each is asked before a change is stored and may change its value; false
// stores nothing. They are grouped by the file that holds them.
namespace rules {

// inputs.cpp
bool linkedInput(Rule&);
bool inputOn(Rule&);
bool inputDCA(Rule&);
bool inputDynamics(Rule&);
bool inputEQ(Rule&);
bool inputFader(Rule&);
bool inputLCR(Rule&);
bool stereoInputHalf(Rule&);

// inputsends.cpp
bool inputPan(Rule&);
bool inputSendPan(Rule&, ChannelKind);
bool inputSend(Rule&, ChannelKind);
bool busType(Rule&, ChannelKind);
bool panLink(Rule&, ChannelKind);
bool mixMinus(Rule&);

// linkgroups.cpp
bool joinLinkGroup(Rule&);
bool groupBecomesRelative(Rule&);
bool linkSelectorChanges(Rule&);

// outputs.cpp
bool outputShared(Rule&, ChannelKind);
bool outputDCA(Rule&, ChannelKind);
bool outputDynamics(Rule&, ChannelKind);
bool outputEQ(Rule&, ChannelKind);
bool outputOn(Rule&, ChannelKind);
bool outputSend(Rule&, ChannelKind);
bool fader(Rule&, ChannelKind);
bool balance(Rule&, ChannelKind);
bool attenuator(Rule&, ChannelKind);
bool mixLCR(Rule&);
bool mixToMatrixPan(Rule&);
bool stereoToMatrixPan(Rule&);
bool stereoOutputHalf(Rule&);

// stereopairs.cpp
bool channelPair(Rule&, ChannelKind);

// headamps.cpp
bool inputPatch(Rule&);
bool ownHeadAmp(Rule&);
bool headAmpOfInput(Rule&);
bool externalHeadAmp(Rule&);
bool externalHeadAmpPort(Rule&);
bool externalHeadAmpSetup(Rule&);
bool externalHeadAmpType(Rule&);

// cue.cpp
bool cue(Rule&);
bool soleCue(Rule&);
bool cueSetup(Rule&);
bool useCue(Rule&);

// surface.cpp
bool screenPage(Rule&);
bool surfaceKey(Rule&);
bool matrixShortCut(Rule&);
bool mixShortCut(Rule&);
bool remoteLearn(Rule&);

// rack.cpp
bool rackMount(Rule&);
bool insertPatch(Rule&);
bool rackSource(Rule&);
bool graphicEQ(Rule&);

// focus.cpp
bool inputRecallMode(Rule&);
bool outputRecallMode(Rule&, ChannelKind);
bool switchesOff(Rule&, Module rival);
bool focusMaster(Rule&);
bool fadeTimeMaster(Rule&);

// monitor.cpp
bool monitorSource(Rule&);
bool monitorDelay(Rule&);
bool surroundMonitorBus(Rule&);
bool surroundMonitor(Rule&);
bool surroundBusAssign(Rule&);

// setup.cpp
bool text(Rule&);
bool libraryTitle(Rule&);
bool operationLock(Rule&);
bool date(Rule&);
bool samplingRate(Rule&);
bool cascade(Rule&);
bool timeCodeFrameRate(Rule&);
bool timeCodeEvent(Rule&);
bool effect(Rule&);
bool userDefinedKey(Rule&);
bool preference(Rule&);
bool preferenceNumber(Rule&);
bool userLevel(Rule&);
bool pasteFilter(Rule&);
bool pasteOutputs(Rule&);
bool midiPort(Rule&);
bool midiThruPort(Rule&);
bool remotePort(Rule&);
bool gpiFunction(Rule&);
bool alwaysZero(Rule&);
bool muteMaster(Rule&);
bool outputTrim(Rule&);
bool remoteFunction(Rule&);
bool meterSetup(Rule&);
bool oscillator(Rule&);
bool talkback(Rule&);
bool talkbackDimmer(Rule&);
bool geqFaderAssign(Rule&);
bool indicator(Rule&);
bool libraryState(Rule&);

// -- what several of them do --

// The parameters that mean something else with each dynamics type take their defaults.
void resetDynamics(const Values&, Module dynamics, int index);
void countDCAMembers(const Values&, int group, std::initializer_list<ChannelKind>, int counter);
void countOutputsOfDCA(const Values&, int group);
void updateLCRIndicator(const Rule&, int indicator);
// The twin moves by the same step as the changed value; where it can't go on, both stop.
void moveTogether(Rule&, At twin);

} // namespace rules
