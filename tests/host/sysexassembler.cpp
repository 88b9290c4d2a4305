/*
 * Feeds an assembler with pieces of a MIDI stream and compares what its callback gets with the
 * whole messages expected. Real-time bytes inside a message are left out of it, while another
 * status byte makes it void.
 */
#include "host/midi/sysexassembler.h"
#include "tests/bytes.h"

#include <gtest/gtest.h>

#include <QList>

TEST(SysExAssembler, DeliversWholeMessagesOnly) {
    // Start, filling and end together make exactly LongestMessage bytes. The row "one byte more"
    // takes off the end and adds a data byte and a new end; that message is dropped, but the next
    // one must still arrive.
    const QByteArray longest = '\xF0' + QByteArray(SysExAssembler::LongestMessage - 2, 1) + '\xF7';
    const struct {
        const char* what;
        QList<QByteArray> pieces;
        QList<QByteArray> delivered;
    } cases[] = {
        {"one piece", {bytes("F00102F7")}, {bytes("F00102F7")}},
        {"byte by byte", {bytes("F0"), bytes("01"), bytes("F7")}, {bytes("F001F7")}},
        {"two in one piece", {bytes("F001F7F002F7")}, {bytes("F001F7"), bytes("F002F7")}},
        {"real time inside", {bytes("F001F8"), bytes("FE02FFF7")}, {bytes("F00102F7")}},
        {"real time and notes between", {bytes("F8904050F001F7903000")}, {bytes("F001F7")}},
        {"a start before the end", {bytes("F00102F003F7")}, {bytes("F003F7")}},
        {"a note before the end", {bytes("F001904050F7F002F7")}, {bytes("F002F7")}},
        {"an end alone", {bytes("F7"), bytes("F001F7")}, {bytes("F001F7")}},
        {"the longest", {longest}, {longest}},
        {"one byte more", {longest.chopped(1) + "\1\xF7", bytes("F001F7")}, {bytes("F001F7")}},
    };
    for (const auto& c : cases) {
        QList<QByteArray> delivered;
        // A new assembler for each row, so that an unfinished message can't run into the next.
        SysExAssembler assembler([&](const QByteArray& m) { delivered.append(m); });
        for (const QByteArray& piece : c.pieces) assembler.feed(piece);
        EXPECT_TRUE(delivered == c.delivered) << c.what;
    }
}
