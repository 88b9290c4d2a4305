#include "host/options.h"

#include <QCommandLineParser>

#include <cstdio>
#include <cstdlib>

namespace {

[[noreturn]] void refuse(const QString& reason) {
    std::fprintf(stderr, "talvo2: %s\nTry --help.\n", qPrintable(reason));
    std::exit(2);
}

// A session manager and the toolkit's users give options that the application object takes for itself.
QStringList ownArguments() {
    static const QStringList ofToolkit{"-platform", "-session", "-style", "-display", "-geometry"};
    QStringList own;
    const QStringList all = QCoreApplication::arguments();
    for (qsizetype i = 0; i < all.size(); ++i) ofToolkit.contains(all[i]) ? void(++i) : own.append(all[i]);
    return own;
}

} // namespace

Options Options::ofCommandLine() {
    QCommandLineParser parser;
    parser.setApplicationDescription("The editor of the TALVO V2 mixing console.");
    parser.addHelpOption();
    parser.addPositionalArgument("session", "The session to open.", "[SESSION]");
    parser.addOptions({
        {"midi", "How to reach the console: 'system' (the machine's MIDI ports) or 'socket:PATH'.", "way",
         "system"},
        {"list-midi", "Lists the machine's MIDI ports."},
        {"open", "Opens an editor window, for example \"{95304B36-33F5-4803-B8D7-8DFFC9E2C22B};1\".",
         "CLASSID;ENTRY"},
        {"screenshot", "Writes a picture of the window, just before --quit-after or else after a second.",
         "file"},
        {"quit-after", "Ends the program by itself.", "ms"},
    });
    parser.process(ownArguments());

    Options options;
    const QStringList sessions = parser.positionalArguments();
    if (sessions.size() > 1) refuse("only one session can be opened");
    options.session = sessions.value(0);
    options.listMidi = parser.isSet("list-midi");
    options.screenshot = parser.value("screenshot");

    const QString midi = parser.value("midi");
    if (midi.startsWith("socket:") && midi.size() > 7)
        options.socket = midi.sliced(7);
    else if (midi != "system")
        refuse(QString("--midi takes 'system' or 'socket:PATH', not '%1'").arg(midi));

    if (parser.isSet("open")) {
        const QStringList parts = parser.value("open").split(';');
        options.addOn = QUuid(parts.value(0));
        bool isNumber = false;
        options.entry = parts.value(1).toInt(&isNumber);
        if (parts.size() != 2 || options.addOn.isNull() || !isNumber)
            refuse(QString("--open takes 'CLASSID;ENTRY', not '%1'").arg(parser.value("open")));
    }
    if (parser.isSet("quit-after")) {
        bool isNumber = false;
        options.quitAfter = parser.value("quit-after").toInt(&isNumber);
        if (!isNumber || *options.quitAfter < 0) refuse("--quit-after takes milliseconds");
    }
    return options;
}
