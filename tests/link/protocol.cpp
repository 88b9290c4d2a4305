#include "console/link/protocol/answers.h"
#include "console/link/protocol/bulkblocks.h"
#include "console/link/protocol/messages.h"
#include "tests/bytes.h"
#include "tests/console/blocks.h"
#include "tests/console/wire.h"

#include <gtest/gtest.h>

#include <QList>

#include <random>

namespace {

using Bytes = std::span<const std::uint8_t>;

QByteArray bytes(const SysExMessage& message) {
    return {reinterpret_cast<const char*>(message.data()), message.size()};
}
Bytes view(const QByteArray& array) {
    return {reinterpret_cast<const std::uint8_t*>(array.data()), std::size_t(array.size())};
}
// As the port delivers it: without the F0.
IncomingMessage incoming(const QByteArray& message, int device = 0) {
    return readIncoming(view(message).subspan(std::min<std::size_t>(1, std::size_t(message.size()))), device,
                        wire::Maker);
}

} // namespace

TEST(Protocol, BuildsExactlyTheseMessages) {
    SysExMessage store;
    putCommandHeader(store, "LibStr__", "DYNA____", 0);
    putWord14(store, 42);
    putWord14(store, 1283);
    SysExMessage usage;
    putCommandHeader(usage, "LibExist", "DYNA____", 3, true);
    putWord14(usage, 300);
    SysExMessage negative;
    putValue32(negative, -1);

    const struct {
        SysExMessage message;
        const char* hex;
    } cases[] = {
        {parameterChange(0, 60, 22, 5, 120), "F0 id 10 3E 1101 003C 0016 0005 0000000078 F7"},
        {parameterChange(2, 437, 1, 0, std::uint32_t(-1)), "F0 id 12 3E 1101 0335 0001 0000 0F7F7F7F7F F7"},
        {parameterRequest(0, 437, 0, 0), "F0 id 30 3E 1101 0335 0000 0000 F7"},
        {meterRequest(0, 16, 0x7F, 1), "F0 id 30 3E 1121 10 7F 00 00 01 F7"},
        {meterStop(7), "F0 id 37 3E 1121 7F 00 00 00 00 F7"},
        {timeCodeRequest(0, true), "F0 id 30 3E 112B 00 F7"},
        {timeCodeRequest(0, false), "F0 id 30 3E 112B 7F F7"},
        {store, "F0 id 10 3E 1100 4C69625374725F5F 44594E415F5F5F5F 002A 0A03"},
        {usage, "F0 id 33 3E 1100 4C69624578697374 44594E415F5F5F5F 022C"},
        {negative, "7F7F7F7F7F"},
    };
    for (const auto& c : cases) EXPECT_EQ(bytes(c.message).toHex(' '), bytes(c.hex).toHex(' '));
}

TEST(Protocol, PacksAndSums) {
    const QByteArray eight = bytes("800102030405FF7F"), seven = bytes("410001020304057F007F");
    QByteArray packed(qsizetype(packedSize(8)), '\0');
    auto* data = reinterpret_cast<std::uint8_t*>(packed.data());
    EXPECT_EQ(pack8to7(view(eight), data), 10u);
    EXPECT_EQ(packed, seven);
    EXPECT_EQ(unpack7to8(view(packed), data), unpackedSize(10)); // over its source
    EXPECT_EQ(packed.first(8), eight);
    EXPECT_EQ(sysExChecksum(view(bytes("115302"))), 0x1A);
    EXPECT_EQ(sysExChecksum({}), 0);
}

TEST(Protocol, FindsBulkBlocks) {
    EXPECT_EQ(findBulkBlock(7, 0x305)->part, 2u);
    EXPECT_EQ(findBulkBlock(7, 0x700), nullptr);
    EXPECT_EQ(findBulkBlockByKind(7)->blockBase, 0x200);
    EXPECT_EQ(findBulkBlockByName("UDEF_GST")->blockBase, 0x204);
    EXPECT_EQ(findBulkBlockByName("LIB_NUM"), nullptr);
    EXPECT_EQ(bulkBlockTable(BulkTable::Console).size(), 31u);
    EXPECT_EQ(bulkBlockTable(BulkTable::ConsoleFile).size(), 20u);
    EXPECT_EQ(bulkBlockTable(BulkTable::UserKeyFile).size(), 5u);
}

TEST(Protocol, TellsIncomingMessagesApart) {
    using Kind = IncomingMessage::Kind;
    const struct {
        QByteArray message;
        Kind kind;
    } cases[] = {
        {wire::alive(3), Kind::Alive},
        {wire::alive(0), Kind::Foreign},
        {wire::parameterChange(3, {60, 22, 5}, 120), Kind::Parameter},
        {wire::command(3, "RLibStr_", "DYNA____").end(), Kind::Command},
        {wire::dumpPacket(3, 'S', 0x201, 0, 0, "x"), Kind::BulkDump},
        {bytes("F0 id 13 3E 1121 05 00 7F 00 01 F7"), Kind::Meter},
        {bytes("F0 id 13 3E 112B 01 02 03 04 F7"), Kind::TimeCode},
        {bytes("F0 id 13 3E 1122 01 F7"), Kind::Foreign},
        {bytes("F0 7E 13 3E 117F F7"), Kind::Foreign},
        {bytes("F0 id 13 3E 117F 00 F7"), Kind::Foreign},
    };
    for (const auto& c : cases) EXPECT_EQ(incoming(c.message, 3).kind, c.kind) << c.message.toHex(' ').data();
}

TEST(Protocol, HearsAnyConsoleThatIsAlive) {
    const struct {
        const char* hex;
        std::optional<std::pair<int, int>> deviceAndMaker;
    } cases[] = {
        {"F0 01 10 3E 117F F7", {{0, 0x01}}},
        {"F0 7D 1F 3E 117F F7", {{15, 0x7D}}},
        {"F0 00 10 3E 117F F7", {}}, // begins a longer number
        {"F0 7E 10 3E 117F F7", {}}, // for any device
        {"F0 7F 10 3E 117F F7", {}},
        {"F0 80 10 3E 117F F7", {}},
        {"F0 01 30 3E 117F F7", {}},
        {"F0 01 10 3E 127F F7", {}},
        {"F0 01 10 3E 117F 00 F7", {}},
        {"F0 01 10 3E 1101 F7", {}},
        {"F0 10 3E 117F F7", {}},
        {"F0 F7", {}},
        {"F0", {}},
    };
    for (const auto& c : cases) {
        const QByteArray message = bytes(c.hex);
        std::optional<std::pair<int, int>> heard;
        if (const auto sign = readSignOfLife(view(message).subspan(1))) heard = {sign->device, sign->maker};
        EXPECT_EQ(heard, c.deviceAndMaker) << c.hex;
    }
}

TEST(Protocol, ReadsParameterChangesWholeOrNotAtAll) {
    const QByteArray message = wire::parameterChange(0, {60, 22, 5}, -120);
    const auto change = readParameterChange(incoming(message).body);
    ASSERT_TRUE(change);
    EXPECT_EQ(std::tuple(change->element, change->parameter, change->channel), std::tuple(60, 22, 5));
    ASSERT_EQ(change->valueCount(), 1);
    EXPECT_EQ(change->value(0), -120);

    for (qsizetype length = 0; length < message.size() - 1; ++length) {
        const QByteArray cut = message.first(length);
        EXPECT_EQ(incoming(cut).kind, IncomingMessage::Kind::Foreign) << length;
        EXPECT_FALSE(readParameterChange(incoming(cut + '\xF7').body)) << length;
    }
    EXPECT_FALSE(readParameterChange(incoming(bytes("F0 id 10 3E 1101 003C 0016 0005 0000800078 F7")).body));
}

TEST(Protocol, ReadsAnswers) {
    const auto answer = [](const char* name) { return wire::command(0, name, "SCENE___"); };
    const struct {
        const AnswerLayout& layout;
        QByteArray message;
        std::optional<Result> result;
    } cases[] = {
        {Answers::bulkPacket, answer("RBulkPkt").word(42).word(0).end(), 0},
        {Answers::bulkReceived, answer("RBulkRcv").word(42).result(-6).end(), -6},
        {Answers::libraryCleared, answer("RLibClr_").word(42).word(0).word(0).result(-11).end(), -11},
        {Answers::libraryStored, answer("RLibStr_").word(42).word(512).result(0).end(), 0},
        {Answers::libraryAttribute, answer("RLibAtrb").result(-1).end(), -1},
        {Answers::libraryStored, answer("RLibStr_").word(41).word(512).result(0).end(), {}},
        {Answers::libraryStored, answer("RLibClr_").word(42).word(512).result(0).end(), {}},
        {Answers::libraryStored, answer("RLibStr_").word(42).word(512).result(0).byte(0).end(), {}},
    };
    for (const auto& c : cases) {
        const Bytes body = incoming(c.message).body;
        EXPECT_EQ(readAnswer(c.layout, "SCENE___", 42, body), c.result) << c.message.data();
        EXPECT_FALSE(readAnswer(c.layout, "DYNA____", 42, body));
        for (std::size_t length = 0; length < body.size(); ++length)
            EXPECT_FALSE(readAnswer(c.layout, "SCENE___", 42, body.first(length)));
    }

    const QByteArray usage = answer("LibExist").byte(1).word(0).word(41).word(42).end();
    const auto read = readLibraryUsage("SCENE___", 0, incoming(usage).body);
    ASSERT_TRUE(read);
    EXPECT_EQ(std::tuple(read->more, read->firstUsed, read->lastUsed), std::tuple(true, 41, 42));
}

TEST(Protocol, CollectsTheBlockOfABulkDump) {
    QByteArray scene(wire::sceneSize(), '\0');
    for (qsizetype i = 0; i < scene.size(); ++i) scene[i] = char(i * 7);
    const QList<QByteArray> packets = wire::dump(0, 'M', 12, scene);
    BulkReceiver receiver('M', 12);
    for (int i = 0; i < 4; ++i) {
        EXPECT_FALSE(receiver.add(incoming(packets[i]).body));
        EXPECT_FALSE(receiver.add(incoming(packets[i]).body)); // repeated
        EXPECT_EQ(receiver.packetCount(), i + 1);
    }
    EXPECT_FALSE(receiver.add(incoming(wire::dumpPacket(0, 'M', 13, 4, 4, "x")).body));
    QByteArray corrupt = packets[4];
    corrupt[corrupt.size() - 2] = char(corrupt[corrupt.size() - 2] ^ 1);
    EXPECT_EQ(receiver.add(incoming(corrupt).body), kWrongChecksum);
    EXPECT_EQ(receiver.add(incoming(packets[4]).body), S_OK);
    EXPECT_TRUE(std::ranges::equal(receiver.data(), view(scene)));

    const struct {
        const char* body;
        Result result;
    } malformed[] = {
        {"F7", kNoData},
        {"0005 11 53 0401 00 00 F7", kWrongLength},               // less than its own head
        {"000C 11 53 0401 00 00 4000010203 51 F7", kWrongLength}, // more than there is
        {"000A 11 53 0401 00 00 4000010203 51 F7", kWrongLength}, // less than there is
        {"000B 12 53 0401 00 00 4000010203 51 F7", kWrongLength},
    };
    for (const auto& m : malformed)
        EXPECT_EQ(BulkReceiver('S', 0x201).add(view(bytes(m.body))), m.result) << m.body;
}

// Anything may come over the wire; the address sanitizer watches what is read.
TEST(Protocol, SurvivesNoise) {
    const QList<QByteArray> seeds = {
        wire::parameterChange(0, {60, 22, 126}, 120),
        wire::command(0, "RLibStr_", "DYNA____").word(42).word(3).result(0).end(),
        wire::command(0, "LibExist", "DYNA____").byte(1).word(0).word(41).word(42).end(),
        wire::dumpPacket(0, 'S', 0x201, 0, 0, "12345678"),
        bytes("F0 id 10 3E 1121 05 00 7F 00 01 F7"),
    };
    std::minstd_rand random(1);
    const auto pick = [&](qsizetype below) { return qsizetype(random() % std::uint32_t(below)); };
    for (int i = 0; i < 1'000'000; ++i) {
        QByteArray message = seeds[pick(seeds.size())];
        for (qsizetype n = pick(4); n >= 0; --n) message[pick(message.size())] = char(random());
        if (pick(4) == 0) message.truncate(pick(message.size()));
        // Exactly as long as the message, so that a read past its end is one past an allocation.
        const std::vector<std::uint8_t> exact(message.begin(), message.end());
        const IncomingMessage read =
            readIncoming(exact.empty() ? Bytes() : Bytes(exact).subspan(1), 0, wire::Maker);
        readParameterChange(read.body);
        readMeterData(read.body);
        readAnswer(Answers::libraryStored, "DYNA____", 42, read.body);
        readLibraryUsage("DYNA____", 0, read.body);
        BulkReceiver('S', 0x201).add(read.body);
    }
}
