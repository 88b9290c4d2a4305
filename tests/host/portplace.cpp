/*
 * Checks that ports keep their names while others come and go. Each look passes the current
 * addresses together with the result of the look before.
 */
#include "host/midi/portplace.h"

#include <gtest/gtest.h>

#include <QStringList>

// A loose plug, and two interfaces of the same make.
TEST(PortNames, StayWithTheirPorts) {
    std::vector<PortPlace> known;
    const struct {
        const char* what;
        QStringList addresses, names;
    } looks[] = {
        {"both are there",
         {"USB MIDI 20:0", "USB MIDI 24:0", "Desk Out:port"},
         {"USB MIDI", "USB MIDI (2)", "Desk Out:port"}},
        {"the first goes", {"USB MIDI 24:0"}, {"USB MIDI (2)"}},
        {"it comes back, further down", {"USB MIDI 24:0", "USB MIDI 28:0"}, {"USB MIDI (2)", "USB MIDI"}},
        {"it was out and in since the last look", {"USB MIDI 24:0", "USB MIDI 32:0"}, {"USB MIDI (2)"}},
        {"so it is back now", {"USB MIDI 24:0", "USB MIDI 32:0"}, {"USB MIDI (2)", "USB MIDI"}},
    };
    for (const auto& look : looks) {
        std::vector<PortPlace> there;
        for (const QString& address : look.addresses) there.push_back({{}, address});
        // The result replaces what was known, which frees the names of ports that have gone.
        known = named(there, known);
        QStringList names;
        for (const PortPlace& place : known) names << place.name;
        EXPECT_EQ(names, look.names) << look.what;
    }
}
