#include "host/midi/socketbackend.h"
#include "host/midi/systembackend.h"
#include "host/options.h"
#include "host/program.h"
#include "host/window/look.h"

#include <QApplication>

#include <cstdio>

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

std::unique_ptr<MidiBackend> backendFor(const Options& options) {
    if (options.socket.isEmpty()) return std::make_unique<SystemBackend>();
    return std::make_unique<SocketBackend>(options.socket);
}

} // namespace

int main(int argc, char** argv) {
    QCoreApplication::setApplicationName("talvo2");
    Options options;
    {
        // Whatever needs no screen is done before the application asks for one.
        const QCoreApplication application(argc, argv);
        options = Options::ofCommandLine();
        if (options.listMidi) return listMidi();
    }
    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);

    applyLook();
    Program program(backendFor(options));
    return program.start(options) ? program.run() : 1;
}
