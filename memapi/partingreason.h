#pragma once

#include <QString>

// Why editor and console are apart.
struct PartingReason {
    enum Kind {
        SessionOpened,      // from a file
        SessionBegun,       // without the console's mix
        ChangedOffline,     // something
        ChangedAlone,       // a setting, while the console didn't hear it
        MayBeChangedAlone,  // as nobody knows whether the console has heard it
        RecalledAlone,      // an entry
        AnotherConsole,     // has answered
        AnotherShow,        // was the console's mix from
        CameBackEmpty,      // the console
        CameBackAsAtFirst,  // at the scene that it begins with, which may have been recalled
        CameBackWithoutMix, // or with hardly any of it
        BrokeOff,           // a transfer
    };

    Kind kind = SessionOpened;
    QString about = {};     // the setting or the entry
    bool mixIsLost = false; // the console came back without its own, and hasn't got it again
};

QString wordsFor(const PartingReason& reason); // as a part of a sentence
QString lineFor(const PartingReason& reason);  // the same, and where to go on
