#include "utilities/container.h"

#include <gtest/gtest.h>

#include <random>

namespace {

QByteArray sample() {
    CMwtDataEncoder encoder;
    encoder.Start(QByteArray("Show"), 0x05);
    encoder.SetData(0x51, 0, "abc");
    encoder.SetData(0x51, 1, "");
    encoder.SetData(0x52, -2, "wxyz");
    return encoder.End();
}

std::string contents(const QByteArray& file) {
    CMwtDataDecoder decoder;
    if (!decoder.Start(file)) return "closed";
    std::string text = decoder.name().toStdString();
    while (const auto record = decoder.GetData())
        text += " " + std::to_string(record->kind) + "/" + std::to_string(record->tag) + "=" +
                record->data.toStdString();
    return text + (decoder.damaged() ? " damaged" : "");
}

QByteArray hex(const char* text) { return QByteArray::fromHex(text); }

} // namespace

TEST(Container, HasTheFormThatTheConsoleReads) {
    const QByteArray expected =
        hex("01000000 00000028 0200 05 c0 0002 0000") + QByteArray("Show").leftJustified(32, '\0') +
        hex("02000000 00000010 0051 0000 00000048 0052 0000 00000084"
            "01000000 00000008 0200 51 00 0002 0000 02000000 00000010 0000 0000 00000070 0001 0000 0000007c"
            "03010000 00000004 61626300 03000000 00000000"
            "01000000 00000008 0200 52 00 0001 0000 02000000 00000008 fffe 0000 000000a4"
            "03000000 00000004 7778797a");
    EXPECT_EQ(sample().toHex(' '), expected.toHex(' '));
    EXPECT_EQ(contents(sample()), "Show 81/0=abc 81/1= 82/-2=wxyz");
}

TEST(Container, TakesOnlyWhatItCanHold) {
    CMwtDataEncoder encoder;
    EXPECT_FALSE(encoder.Start(0, 0x01));
    EXPECT_TRUE(encoder.Start(QByteArray(40, 'n'), 0x31)); // a library file
    EXPECT_TRUE(encoder.SetData(0x31, 7, "eq"));
    EXPECT_FALSE(encoder.SetData(0x3C, 8, "other"));
    EXPECT_EQ(contents(encoder.End()), std::string(32, 'n') + " 49/7=eq");

    EXPECT_TRUE(encoder.Start(9, 0x05));
    EXPECT_FALSE(encoder.SetData(0x04, 0, "a container"));
    EXPECT_EQ(contents(encoder.End()), "");
}

TEST(Container, TellsALaterVersionFromDamage) {
    constexpr int version = 8, root = 10, flags = 11;
    const struct {
        int offset;
        char value;
        bool opens, tooNew;
    } cases[] = {{version, 1, true, false}, // an earlier one
                 {version + 1, 1, false, true},
                 {root, 0x51, false, false}, // holds no containers
                 {flags, char(0x80), false, false}};
    for (const auto& [offset, value, opens, tooNew] : cases) {
        QByteArray file = sample();
        file[offset] = value;
        bool told = !tooNew;
        CMwtDataDecoder decoder;
        EXPECT_EQ(decoder.Start(file, &told), opens) << offset;
        EXPECT_EQ(told, tooNew) << offset;
    }
}

TEST(Container, StaysWithinDamagedFiles) {
    const QByteArray whole = sample();
    for (int size = 0; size < whole.size(); ++size) {
        const std::string found = contents(QByteArray(whole.constData(), size));
        EXPECT_TRUE(found == "closed" || found.ends_with(" damaged")) << size << found;
    }
    std::mt19937 random(1);
    for (int i = 0; i < 100'000; ++i) {
        QByteArray file = whole;
        for (int changes = 1 + int(random() % 3); changes > 0; --changes)
            file[qsizetype(random() % whole.size())] = char(random());
        CMwtDataDecoder decoder;
        if (decoder.Start(file))
            while (decoder.GetData()) {
            }
    }
}
