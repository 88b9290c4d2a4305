#pragma once

#include <QString>
#include <QUuid>

#include <optional>

// What the program was asked to do on its command line.
struct Options {
    QString session;
    QString socket; // the console's; empty: the machine's MIDI ports
    bool listMidi = false;
    QUuid addOn; // of the window to open; null: none
    int entry = 0;
    QString screenshot;
    std::optional<int> quitAfter; // milliseconds

    // Ends the program itself after --help and mistakes. Needs no screen, only a core application.
    static Options ofCommandLine();
};
