#include "host/midi/socketbackend.h"
#include "host/midi/systembackend.h"
#include "host/options.h"
#include "host/program.h"
#include "host/window/look.h"

#include <QApplication>

#include <cstdio>
#include <cstring>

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
    // Needs no screen.
    if (argc == 2 && std::strcmp(argv[1], "--list-midi") == 0) return listMidi();
    QApplication application(argc, argv);
    QApplication::setApplicationName("talvo2");
    QApplication::setQuitOnLastWindowClosed(false);
    const Options options = Options::ofCommandLine();
    if (options.listMidi) return listMidi();

    applyLook(application);
    Program program(backendFor(options));
    return program.start(options) ? program.run() : 1;
}
