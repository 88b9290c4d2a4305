#pragma once

#include "console/SourceFiles/memorytypes.h"
#include "memapi/marks.h"

#include <deque>
#include <optional>
#include <span>
#include <vector>

class CMixerMemory;

// How the user's acts are taken back and done again:
//
// - A step is one act: for each value what it was, and what the act has made of it. What follows from an act
//   belongs to it, here and at the console.
// - Those done stand in one list, those taken back in another. Either key takes the newest step of its list
//   and brings back each value that still stands as that step has left it. Somebody else's stay.
// - What a key has changed is the newest step of the other list, and so is held to the same test.
// - A value belongs to its channel, wherever that goes.
struct UndoStep {
    struct Change {
        ParamAddress at;
        std::int32_t before, after;
        bool isOthers = false; // somebody else has set it since

        // Being equal isn't enough: a key has only two values.
        bool hasLeft(std::int32_t value) const { return value == after && !isOthers; }
        bool operator==(const Change&) const = default;
    };
    // An entry that was recalled into a channel or a rack. Its window takes that back, too.
    struct Recall {
        int library, entry;

        bool operator==(const Recall&) const = default;
    };

    // A cause stands before its effects. Some values mean something only together, and are here together:
    // those of a type with that type, and the words of a text.
    std::vector<Change> changes;
    std::optional<Recall> recall;
    unsigned number = 0; // its own, also when it is taken back and done again
    // Who may still add to the step: an act or a control's run, the one that changes what was announced, or
    // the console, which has yet to tell what it has made of the act.
    const void* run = nullptr;
    bool announced = false;
    int awaited = 0; // answers of the console

    const Change* find(const ParamAddress& at) const;
    void add(const CMixerMemory& memory, std::span<const ParamValue> overwritten);
    void addUnchanged(const CMixerMemory& memory, const ParamAddress& at);
    // Each value goes where its channel and its bus have gone since then, and names others by their new
    // numbers. Values whose channel or bus is gone drop out.
    void follow(const CMixerMemory& memory, const Marks& then);
    bool hasChanged() const; // or has it ended where it began, as when a fader is back where it was?
    // Whether a key passes the step over, as it has ended where it began. One of which nothing is left isn't
    // passed over: it was an act.
    bool isNone() const { return !changes.empty() && !awaited && !hasChanged(); }
    // Whether a value is still what this step has made of it, and so nobody else's.
    bool stands(const CMixerMemory& memory, const Change& change) const;

private:
    bool hasChangedTypeOf(const ParamAddress& at) const;
};

class UndoHistory {
public:
    static constexpr std::size_t Limit = 1024; // of each list; the oldest step goes first

    enum List { Undo, Redo };

    // -- acts, which may hold others --
    // Acts of the same run are one step, as long as the values stand as it has left them. An act that can't
    // be undone ends the history. Whatever changes no setting is no act.
    void beginAct(const void* run, bool canBeUndone, bool turns);
    void endAct();
    void endRun(const void* of = nullptr); // whichever it is, if none is named
    // Whether a hand is turning something: it goes on from what it sees.
    bool isTurning() const { return act.turns; }
    const void* run() const { return act.run; }
    bool canBeUndone() const { return act.canBeUndone; }
    // Records what was overwritten when the user set a value. Returns the step that this belongs to, if there
    // is one.
    UndoStep* record(const CMixerMemory& memory, const ParamAddress& cause,
                     std::vector<ParamValue> overwritten);
    // The values before an act that is only coming: it is what changes them next.
    void announce(const CMixerMemory& memory, std::vector<ParamValue> before);
    // A recall that is repeated changes nothing. It becomes one with that before it, so that there is
    // something to take back.
    void joinRecalls();
    // Somebody else has changed these values: they are his now.
    void leaveToOthers(const CMixerMemory& memory, std::span<const ParamValue> overwritten);
    // The console had left these values otherwise after that step, and later steps began from there. Returns
    // those that no later one has changed.
    std::vector<ParamAddress> correct(UndoStep& step, std::span<const ParamValue> told);

    // -- steps --
    // Channels and buses may have got other numbers since the last time.
    void follow(const CMixerMemory& memory);
    UndoStep& push(List list, UndoStep step); // and leaves the other list as it is
    std::optional<UndoStep> takeNewest(List list);
    const UndoStep* newest(List list) const;
    UndoStep* find(unsigned number); // among those done
    // Whether the key would take this step next, and nothing was done since it was taken back.
    bool isNext(List list, unsigned number) const;
    // The act that has ended the history may be left to a library's window, which can take it back.
    void clear(std::optional<int> leftToLibrary = {});
    std::optional<int> leftTo() const { return library; }

private:
    UndoStep& stepFor(const ParamAddress& cause, std::span<const ParamValue> overwritten);

    std::deque<UndoStep> lists[2];
    unsigned steps = 0;
    Marks channels; // as they stand in all steps
    struct {
        int depth = 0;
        const void* run = nullptr; // one that ends with the act, unless a control goes on with it
        bool canBeUndone = true;
        bool turns = false;
    } act; // under way
    std::optional<int> library;
};
