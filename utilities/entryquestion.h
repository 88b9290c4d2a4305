#pragma once

#include <QByteArray>
#include <QString>

#include <functional>
#include <vector>

class QWidget;

// The entry under a number of a library.
struct LibraryPlace {
    int number = 0;
    QByteArray record; // empty: so is the place
    QString title;
    bool unsure = false;    // the console may hold another entry there
    bool missing = false;   // but is known to hold none
    QString titleThere;     // or another one of this title, else null
    bool newThere = false;  // or may have got one since that was seen. RECALL would only show it
    bool onlyThere = false; // or is known to hold one, while there is none here
};

// The live values that an act stores, or recalls into.
struct MixThere {
    unsigned mark = 0;   // another one when they are others
    bool unsure = false; // the console may have others
    bool fading = false; // or its faders are still on their way
};

enum class EntryAct {
    Recall,
    Store,    // the question says what that replaces,
    StoreMix, // and here also by what
    Clear,    // the question says what that removes
    Change,   // any other that gives places other entries
};

inline constexpr char kEntryIsGone[] = "That has been removed meanwhile.";
inline constexpr char kEntryIsOnlyThere[] = "(at the console)"; // instead of its title
inline constexpr char kEntryIsAnother[] = "Something else has been stored there meanwhile.";

// The question before an act on entries, with No as its default. It is put when it is `wanted`, and whenever
// the console may hold, or store, something else than is seen here. If a place changes while it stands, it is
// put again; so it is for an act that stores live values or recalls into them, once `mix` says that these are
// others. False as well when the parent or all that it was about is gone by then, or when the console has no
// such entry to recall.
bool confirmEntryAct(
    QWidget* parent, EntryAct act, const QString& question, bool wanted,
    const std::function<std::vector<LibraryPlace>()>& places,
    const std::function<MixThere()>& mix = [] { return MixThere(); });
