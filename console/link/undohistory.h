#pragma once

#include "console/SourceFiles/memorytypes.h"
#include "memapi/marks.h"

#include <QString>

#include <deque>
#include <functional>
#include <optional>
#include <span>
#include <vector>

class CMixerMemory;

// One act of the user: what it has changed, with all that followed from it.
struct UndoStep {
    struct Change {
        ParamAddress at;
        std::int32_t before, after;
        Marks::Owners owners; // whose value it is, whatever number they have now

        bool operator==(const Change&) const = default;
    };
    // A preset that was recalled into a channel or a rack; its window takes that back, too.
    struct Preset {
        int library, entry;
        int into; // the record of live values

        bool operator==(const Preset&) const = default;
    };

    // A cause stands before its effects. With values of a type goes the type itself, and with a type that
    // changes all its values: some have the same number as before, but it means something else.
    // Empty, it is an act of which nothing can come back. It stays a step, or the keys would reach past it.
    std::vector<Change> changes;
    std::optional<Preset> preset;
    unsigned number = 0; // its own, also when it is taken back and done again
    // Who may still add to it: an act or a control's run, and whoever changes what was announced.
    const void* run = nullptr;
    bool announced = false;

    const Change* find(const ParamAddress& at) const;
    void add(const CMixerMemory& memory, std::span<const ParamValue> overwritten);
    // Each value goes where its channel and its bus have gone. Those that somebody has replaced there drop
    // out.
    void follow(const CMixerMemory& memory);
    // Whether the act has ended where it began, as when a fader is back where it was.
    bool isNone() const;
    // Whether a value is still what this step has made of it, and so nobody else's.
    bool stands(const CMixerMemory& memory, const Change& change) const;

private:
    bool hasChangedTypeOf(const ParamAddress& at) const;
};

// The acts of this user that can be taken back, and those taken back, which are acts as well: either key
// takes the newest of its list, puts back what still stands as that one has left it, and what this has
// changed becomes the newest of the other list.
class UndoHistory {
public:
    static constexpr std::size_t Limit = 1024; // of each list; the oldest step goes first

    enum List { Undo, Redo };

    // -- acts, which may hold others --
    // Those of the same run are one, as long as the values stand as it has left them. One that can't be
    // undone ends the history. Whatever changes no setting is no act.
    void beginAct(const void* run, bool canBeUndone);
    void endAct();
    void endRun(const void* of = nullptr); // whichever it is, if none is named
    // What was overwritten when the user set a value. Answers the step that it belongs to, if it is any.
    UndoStep* record(const CMixerMemory& memory, const ParamAddress& cause,
                     std::vector<ParamValue> overwritten);
    // The values before an act that is only coming: it is what changes them next.
    void announce(const CMixerMemory& memory, std::vector<ParamValue> before);

    // -- steps --
    // Channels and buses may have got other numbers since the last time.
    void follow(const CMixerMemory& memory);
    // The other list stays as it is, so that redo remains possible after another act.
    UndoStep& push(List list, UndoStep step);
    std::optional<UndoStep> takeNewest(List list);
    const UndoStep* newest(List list) const;
    // The last recall of such a preset that stands.
    UndoStep* lastRecall(const std::function<bool(const UndoStep::Preset&)>& which);
    // Whether the key would take this step next, and nothing was done since it was taken back.
    bool isNext(List list, unsigned number) const;
    void clear(const QString& why = {});
    const QString& whyEnded() const { return ended; }

private:
    UndoStep& stepFor(const ParamAddress& cause, std::span<const ParamValue> overwritten);

    std::deque<UndoStep> lists[2];
    unsigned steps = 0;
    Marks::Mark channels = 0; // as they stand in all steps
    struct {
        int depth = 0;
        const void* run = nullptr; // one that ends with the act, unless a control goes on with it
        bool canBeUndone = true;
    } act;         // under way
    QString ended; // why, if that isn't plain
};
