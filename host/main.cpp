#include "host/midi/socketbackend.h"
#include "host/midi/systembackend.h"
#include "host/options.h"
#include "host/program.h"
#include "host/window/look.h"

#include <QApplication>

#include <csignal>
#include <cstdio>
#include <cstdlib>

namespace {

int listMidi() {
    SystemBackend midi;
    if (const QString trouble = midi.trouble(); !trouble.isEmpty()) {
        std::fprintf(stderr, "talvo2: %s\n", qPrintable(trouble));
        return 1;
    }
    for (const auto direction : {MidiBackend::Input, MidiBackend::Output})
        for (const QString& name : midi.ports(direction))
            std::printf("%s %s\n", direction == MidiBackend::Input ? "in " : "out", qPrintable(name));
    return 0;
}

// The toolkit can't be asked whether there is a screen: it tries, and aborts the program if there is none.
std::unique_ptr<QApplication> applicationOnScreen(int& argc, char** argv) {
    static QByteArray warnings;
    const QtMessageHandler usual =
        qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
            if (type == QtFatalMsg) {
                std::fputs("talvo2: there is no screen to show the editor on (is DISPLAY right?)\n", stderr);
                std::_Exit(1);
            }
            warnings += qFormatLogMessage(type, context, text).toLocal8Bit() + '\n';
        });
    auto application = std::make_unique<QApplication>(argc, argv);
    qInstallMessageHandler(usual);
    std::fputs(warnings.constData(), stderr);
    return application;
}

std::unique_ptr<MidiBackend> backendFor(const Options& options) {
    if (options.socket.isEmpty()) return std::make_unique<SystemBackend>();
    return std::make_unique<SocketBackend>(options.socket);
}

} // namespace

int main(int argc, char** argv) {
    // A MIDI server that ends just as it is written to is an error of the port, not our end.
    std::signal(SIGPIPE, SIG_IGN);
    std::signal(SIGXFSZ, SIG_IGN); // nor is a file that may not grow so large
    QCoreApplication::setApplicationName("talvo2");
    Options options;
    {
        // Listing MIDI ports needs no screen, so it is done before the application asks for one.
        const QCoreApplication application(argc, argv);
        options = Options::ofCommandLine();
        if (options.listMidi) return listMidi();
    }
    const auto application = applicationOnScreen(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);

    applyLook();
    Program program(backendFor(options));
    return program.start(options) ? program.run() : 1;
}
