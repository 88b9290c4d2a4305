#include "tests/bytes.h"
#include "tests/console/blocks.h"
#include "tests/console/simconsole.h"
#include "tests/events.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;

namespace {

// A console and what it said.
struct Line {
    QByteArray ask(const char* hex) {
        console.receive(bytes(hex));
        console.settle();
        return std::exchange(said, {});
    }

    QByteArray said;
    SimConsole console{[this](const QByteArray& m) { said += m; }};
};

} // namespace

// The messages as they are written down for the console, byte for byte.
TEST(Wire, SaysExactlyTheseBytes) {
    const struct {
        QByteArray message;
        const char* hex;
    } cases[] = {
        {wire::alive(0), "F0 id 10 3E 117FF7"},
        {wire::alive(5), "F0 id 15 3E 117FF7"},
        {wire::parameterChange(0, {60, 22, 5}, 120), "F0 id 10 3E 1101003C001600050000000078F7"},
        {wire::parameterChange(2, {437, 1, 0}, -1), "F0 id 12 3E 11010335000100000F7F7F7F7FF7"},
        {wire::command(0, "RLibStr_", "DYNA____").word(42).word(1283).result(-11).end(),
         "F0 id 10 3E 1100 524C69625374725F 44594E415F5F5F5F 002A 0A03 7F7F7F7F75 F7"},
        {wire::dumpPacket(0, 'S', 0x201, 0, 0, bytes("80010203")),
         "F0 id 00 3E 000B 11 53 0401 00 00 4000010203 51 F7"},
    };
    for (const auto& c : cases) EXPECT_EQ(c.message.toHex(' '), bytes(c.hex).toHex(' '));
}

TEST(Wire, PacksAndSumsAsTheConsoleDoes) {
    EXPECT_EQ(wire::pack(bytes("8001020304 05FF7F")), bytes("4100010203 04057F007F"));
    EXPECT_EQ(wire::unpack(bytes("4100010203 04057F007F")), bytes("8001020304 05FF7F"));
    EXPECT_EQ(wire::checksum(bytes("115302")), 0x1A);
    EXPECT_EQ(wire::checksum({}), 0);

    const QByteArray scene(wire::sceneSize(), '\x81');
    const QList<QByteArray> packets = wire::dump(0, 'M', 0x200, scene);
    ASSERT_EQ(packets.size(), 5);
    EXPECT_EQ(packets[0].size(), 4078);
    EXPECT_EQ(packets[4].size(), 4 + 2 + 6 + (520 + 75) + 2);
    EXPECT_EQ(wire::dump(0, 'M', 0x200, scene.first(3556)).size(), 1);
}

TEST(SimConsole, AnswersWhatTheEditorAsks) {
    Line line;
    line.console.setValue({60, 22, 5}, 120);
    for (const int entry : {41, 42, 60}) line.console.setBlock('Y', entry, QByteArray(44, char(entry)));
    const struct {
        const char* asked;
        const char* answer;
    } cases[] = {
        {"F0 id 30 3E 1101 003C00160005 F7", "F0 id 10 3E 1101 003C00160005 0000000078 F7"},
        {"F0 id 30 3E 1100 4C69624578697374 44594E415F5F5F5F 0000 F7",
         "F0 id 10 3E 1100 4C69624578697374 44594E415F5F5F5F 01 0000 0029 002A F7"},
        {"F0 id 30 3E 1100 4C69624578697374 44594E415F5F5F5F 003D F7",
         "F0 id 10 3E 1100 4C69624578697374 44594E415F5F5F5F 00 003D 0000 0000 F7"},
        // Stores what the second dynamics of channel 3 hold, then clears it again.
        {"F0 id 10 3E 1100 4C69625374725F5F 44594E415F5F5F5F 002B 0A03 F7",
         "F0 id 10 3E 1100 524C69625374725F 44594E415F5F5F5F 002B 0A03 0000000000 F7"},
        {"F0 id 10 3E 1100 4C6962436C725F5F 44594E415F5F5F5F 002B 002B 002B F7",
         "F0 id 10 3E 1100 524C6962436C725F 44594E415F5F5F5F 002B 0000 0000 0000000000 F7"},
        {"F0 id 10 3E 1100 4C69624174726274 44594E415F5F5F5F 0029 0245 0000 0000 0000000001 F7",
         "F0 id 10 3E 1100 524C696241747262 44594E415F5F5F5F 0000000000 F7"},
        // A dump of one packet, with a right and a wrong sum.
        {"F0 id 00 3E 000B 11 53 0401 00 00 4000010203 51 F7",
         "F0 id 10 3E 1100 5242756C6B526376 4D49584552534554 0401 0000000000 F7"},
        {"F0 id 00 3E 000B 11 53 0401 00 00 4000010203 52 F7",
         "F0 id 10 3E 1100 5242756C6B526376 4D49584552534554 0401 7F7F7F7F7E F7"},
        // Nothing for another device, another maker, or a message cut short.
        {"F0 id 31 3E 1101 003C00160005 F7", ""},
        {"F0 7E 30 3E 1101 003C00160005 F7", ""},
        {"F0 id 30 3E 1101 003C0016 F7", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(line.ask(c.asked).toHex(' '), bytes(c.answer).toHex(' ')) << c.asked;
    EXPECT_EQ(line.console.block('S', 0x201), bytes("80010203"));
    EXPECT_EQ(line.console.block('Y', 43), QByteArray());
    EXPECT_EQ(line.console.messages().size(), qsizetype(std::size(cases)));
}

TEST(SimConsole, SendsABlockBackAsItCame) {
    Line line;
    QByteArray scene(wire::sceneSize(), '\0');
    for (qsizetype i = 0; i < scene.size(); ++i) scene[i] = char(i * 7);
    const QList<QByteArray> packets = wire::dump(0, 'M', 12, scene);
    for (const QByteArray& packet : packets) line.console.receive(packet);
    line.console.settle();
    line.said.clear();
    EXPECT_EQ(line.ask("F0 id 20 3E 11 4D 000C F7"), packets.join());
}

TEST(SimConsole, GoesWrongOnDemand) {
    Line line;
    const char* request = "F0 id 30 3E 1101 003C00160005 F7";
    const QByteArray good = line.ask(request);
    line.console.setFault(SimConsole::Fault::Drop, 1, 1);
    EXPECT_EQ(line.ask(request), good);
    EXPECT_EQ(line.ask(request), "");
    line.console.setFault(SimConsole::Fault::Repeat);
    EXPECT_EQ(line.ask(request), good + good);
    line.console.setFault(SimConsole::Fault::Corrupt);
    EXPECT_EQ(line.ask(request), good);
    line.ask("F0 id 00 3E 000B 11 53 0401 00 00 4000010203 51 F7");
    const char* dumpRequest = "F0 id 20 3E 11 53 0401 F7";
    EXPECT_EQ(line.ask(dumpRequest), bytes("F0 id 00 3E 000B 11 53 0401 00 00 4000010203 50 F7"));
    EXPECT_EQ(line.ask(dumpRequest), bytes("F0 id 00 3E 000B 11 53 0401 00 00 4000010203 51 F7"));
    line.console.setSilent(true);
    EXPECT_EQ(line.ask(request), "");
}

TEST(SimConsole, SendsMetersWhileAsked) {
    std::mutex mutex;
    std::vector<QByteArray> said;
    SimConsole console([&](const QByteArray& m) {
        const std::lock_guard lock(mutex);
        said.push_back(m);
    });
    const auto heard = [&] {
        const std::lock_guard lock(mutex);
        return said;
    };
    console.setLevels(
        [](int group, int channel, int) { return group == 16 ? channel == 0 || channel == 2 : channel; });
    console.receive(bytes("F0 id 30 3E 1121 05 00 00 00 02 F7"));
    console.receive(bytes("F0 id 30 3E 1121 10 7F 00 00 01 F7"));
    EXPECT_TRUE(eventually([&] { return heard().size() >= 6; }));
    console.receive(bytes("F0 id 30 3E 1121 7F 00 00 00 00 F7"));
    EXPECT_THAT(heard(), testing::Contains(bytes("F0 id 10 3E 1121 05 00 7F 00 01 F7")));
    EXPECT_THAT(heard(), testing::Contains(bytes(
                             "F0 id 10 3E 1121 10 7F 7F 00000005 00000005 00000005 00000005 00000005 F7")));
    const auto isSilent = [&] {
        const auto before = heard().size();
        std::this_thread::sleep_for(200ms);
        return heard().size() == before;
    };
    EXPECT_TRUE(eventually(isSilent)); // one may still be on its way
}

// Or an editor on a slow cable would wait for its answers for ever.
TEST(SimConsole, LetsItsMetersWait) {
    std::atomic<int> meters = 0, answers = 0;
    SimConsole console([&](const QByteArray& m) { ++(m[5] == 0x21 ? meters : answers); });
    for (const char* group : {"00", "01", "02", "03", "05", "0F"})
        console.receive(bytes("F0 id 30 3E 1121" + QByteArray(group) + "00 00 00 38 F7"));
    ASSERT_TRUE(eventually([&] { return meters > 6; }));
    console.setCable(5000); // of which they want 9,000
    for (int asked = 1; asked <= 5; ++asked) {
        const int before = meters;
        EXPECT_TRUE(eventually([&] { return meters > before + 6; }));
        console.receive(bytes("F0 id 30 3E 1101 003C 0016 0005 F7"));
        const int since = meters;
        EXPECT_TRUE(eventually([&] { return answers == asked; }));
        EXPECT_LE(meters - since, 2);
    }
}
