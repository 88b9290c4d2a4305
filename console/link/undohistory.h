#pragma once

#include "console/SourceFiles/memorytypes.h"

#include <QString>

#include <deque>
#include <optional>
#include <span>
#include <vector>

class CMixerMemory;

// One act of the user: what it has changed, with all that followed from it.
struct UndoStep {
    struct Change {
        ParamAddress at;
        std::int32_t before, after;
        bool isOthers = false; // another channel has come to stand there

        bool operator==(const Change&) const = default;
    };
    // A preset that was recalled into a channel or a rack; its window takes that back, too.
    struct Preset {
        int library, entry;

        bool operator==(const Preset&) const = default;
    };

    // A cause stands before its effects. With values of a type goes the type itself, and with a type that
    // changes all its values: some have the same number as before, but it means something else.
    std::vector<Change> changes;
    std::optional<Preset> preset;
    unsigned number = 0; // its own, also when it is taken back and done again
    // Why none of its values could be taken back. It stays a step, or the way back would reach past it.
    QString idle;

    Change* find(const ParamAddress& at);
    const Change* find(const ParamAddress& at) const { return const_cast<UndoStep*>(this)->find(at); }
    bool isDone() const; // nothing is left to take back, as when a fader is where it was

    std::size_t found = 0; // last, as moves of a fader overwrite the same values in the same order
};

// The acts of this user that can be taken back, and done again. Nothing is kept ahead of a change: a step
// begins with the first value that an act overwrites.
class UndoHistory {
public:
    static constexpr std::size_t Limit = 1024; // of each list; the oldest step goes first

    enum List { Undo, Redo };

    // -- acts, which may hold others --
    // Those of the same run are one, as long as the values stand as it has left them. One that can't be
    // undone ends the history. Whatever changes no setting is no act.
    void beginAct(const void* run, bool canBeUndone);
    void endAct();
    void endRun();
    void endRunOf(const void* which) {
        if (run == which) endRun();
    }
    // What was overwritten when the user set a value. Answers the step that it belongs to, if it is any.
    UndoStep* record(const CMixerMemory& memory, const ParamAddress& cause,
                     std::vector<ParamValue> overwritten);
    // The values before an act that is only coming: it is what changes them next.
    void expect(const CMixerMemory& memory, std::vector<ParamValue> before);

    // -- steps --
    // The other list stays as it is, so that redo remains possible after another act.
    UndoStep& push(List list, UndoStep step);
    std::optional<UndoStep> takeNewest(List list); // of those that change something
    const UndoStep* newest(List list) const;       // the same
    // Whether that one has this number and, to be done again, was taken back only just now.
    bool isNext(List list, unsigned number) const;
    void clear();
    // Somebody else has replaced these channels of a kind as a whole. Equal numbers are no equal values
    // there.
    void channelsReplaced(int kind, int first, int last);
    // Whether a value of a step from this list is still what the user has made of it. What he has done since
    // he took a step back doesn't keep it from being done again.
    bool stands(const CMixerMemory& memory, const UndoStep& step, const UndoStep::Change& change,
                List list) const;

private:
    // What the newest step of the undo list may still take in.
    enum class Grows { No, WithItsAct, WithItsRun, AsExpected };

    bool goesOn(const ParamAddress& cause, std::span<const ParamValue> settings) const;

    std::deque<UndoStep> lists[2];
    Grows grows = Grows::No;
    int acts = 0; // under way, one within the other
    bool undoable = true;
    const void* presentRun = nullptr;
    List latest = Undo;        // of the step that came last
    const void* run = nullptr; // of the newest step
    unsigned steps = 0;
};
