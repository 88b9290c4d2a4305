#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <array>
#include <vector>

class CMixerMemory;

// What the memory announces. The numbers up to 56 that are missing here have lists too, but are never posted.
enum MemEvent : std::uint8_t {
    kEntryStored = 0,
    kEntryRecalled = 1,
    kEntryLoaded = 2,
    kEntryCleared = 3,
    kStoreDone = 4, // also: store undo, clear undo
    kEntryTitleSet = 5,
    kEntryAttributeChanged = 7,
    kEditCutDone = 8,
    kEditCopied = 9,
    kEditPasted = 10,
    kEditCleared = 11,
    kEditInsertDone = 12,
    kEditUndoDone = 13,
    kSceneInPatchLinkSet = 15,
    kSceneOutPatchLinkSet = 16,
    kSceneHALinkSet = 17,
    kSceneCommentSet = 18,
    kSceneMidiSet = 19,
    kSceneDateTimeSet = 20,
    kSceneGpiOutSet = 21,
    kSceneRemoteSet = 22,
    kGlobalCopied = 24,
    kGlobalPasted = 25,
    kChannelsPaired = 26, // module, channel 1, channel 2, 1 for reset mode
    kKindsMarked = 27,    // tracked kinds marked, module, parameter, instance
    kValueStored = 28,    // value, module, parameter, instance
    kRecallStarting = 29,
    kEditCutStarting = 31,
    kApplyRulesChanged = 32, // new flag
    kLibraryUndoStarting = 33,
    kEditUndoStarting = 34,
    kEditInsertStarting = 35,
    kChannelsUnpaired = 36, // module, channel 1, channel 2, 0
    kCollectionChanged = 37,
    kLibraryChanged = 38,
    kPreRecallStep = 43,
    kCueCleared = 45,
    kNumberMapReplaced = 50,
    kEntryParameterWritten = 54,
    kChangeRefused = 55, // code
    kChannelCopyPaste = 56,
    kEventCount
};

struct MemEventRecord {
    MemEvent event;
    CMixerMemory* memory;
    std::array<std::int32_t, 6> payload;
    ChangeKinds kinds; // of the operation; tells the editor's own changes from those of the console
};

using MemAPICallback = void (*)(const MemEventRecord&);

struct MemAPICallbackRec {
    ChangeKinds mask; // called only for events whose kinds share a bit
    MemAPICallback callback;
};

// The callbacks for one event, in the order in which they were added. They may add and remove callbacks: an
// added one hears from the next event on, a removed one is not called any more.
class EventList {
public:
    bool add(ChangeKinds mask, MemAPICallback callback);
    // Removes the first record with this callback.
    bool remove(MemAPICallback callback);
    bool empty() const { return callbacks.empty(); }
    void post(const MemEventRecord& record);

private:
    std::vector<MemAPICallbackRec> callbacks;
    int walks = 0; // while positive, removed records stay as gaps
    bool gaps = false;
};
