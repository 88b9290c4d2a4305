// The simulated console as a MIDI device: it offers the ports "NAME In:port" and "NAME Out:port" to a JACK
// server.

#include "tests/console/desk/deskstore.h"
#include "tests/console/script.h"
#include "tests/console/simconsole.h"

#include <rtmidi/RtMidi.h>

#include <iostream>
#include <string>

int main(int argc, char** argv) {
    const std::string name = argc == 2 ? argv[1] : "";
    if (name.empty() || name.starts_with('-')) {
        std::cerr << "usage: simconsole_jack NAME\n";
        return 2;
    }
    try {
        RtMidiOut out(RtMidi::UNIX_JACK, name + " Out");
        out.openVirtualPort("port");
        const auto send = [&](const QByteArray& message) {
            out.sendMessage(reinterpret_cast<const unsigned char*>(message.constData()),
                            size_t(message.size()));
            // JACK loses what doesn't fit into a period.
            std::this_thread::sleep_for(message.size() * std::chrono::microseconds(1));
        };
        SimConsole console(send, std::make_unique<DeskStore>());
        RtMidiIn in(RtMidi::UNIX_JACK, name + " In");
        in.ignoreTypes(false, true, true);
        in.setCallback(
            [](double, std::vector<unsigned char>* m, void* self) {
                const QByteArray message(reinterpret_cast<const char*>(m->data()), qsizetype(m->size()));
                static_cast<SimConsole*>(self)->receive(message);
            },
            &console);
        in.openVirtualPort("port");
        console.setAliveEvery(std::chrono::seconds(1));
        std::cout << "listening" << std::endl;
        for (std::string line; std::getline(std::cin, line) && line != "quit";)
            std::cout << runLine(console, QByteArray::fromStdString(line)).toStdString() << std::endl;
        in.closePort();
    } catch (const RtMidiError& error) {
        std::cerr << "simconsole_jack: " << error.what() << '\n';
        return 1;
    }
}
