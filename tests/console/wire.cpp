#include "tests/console/wire.h"

#include <QList>

namespace wire {

Writer::Writer(Class kind, Device device) {
    byte(0xF0).byte(device.maker).byte(kind | device.number).byte(Family);
    if (kind != Dump) byte(Model);
}

Writer& Writer::byte(int v) {
    message.append(char(v));
    return *this;
}

Writer& Writer::word(int v) { return byte(v >> 7 & 0x7F).byte(v & 0x7F); }

Writer& Writer::value(std::int32_t v) {
    const auto u = std::uint32_t(v);
    return byte(u >> 28).byte(u >> 21 & 0x7F).byte(u >> 14 & 0x7F).byte(u >> 7 & 0x7F).byte(u & 0x7F);
}

Writer& Writer::result(std::int32_t v) {
    return byte(v >> 28 & 0x7F).byte(v >> 21 & 0x7F).byte(v >> 14 & 0x7F).byte(v >> 7 & 0x7F).byte(v & 0x7F);
}

Writer& Writer::name(QByteArrayView v) {
    message.append(v.toByteArray().leftJustified(8, '_', true));
    return *this;
}

Writer& Writer::address(const Address& a) { return word(a.element).word(a.parameter).word(a.channel); }

Writer& Writer::bytes(QByteArrayView v) {
    message.append(v);
    return *this;
}

QByteArray Writer::end() {
    byte(0xF7);
    return std::move(message);
}

int Reader::byte() {
    if (rest.isEmpty()) {
        good = false;
        return 0;
    }
    const int v = std::uint8_t(rest.front());
    rest = rest.sliced(1);
    return v;
}

int Reader::word() {
    const int high = byte();
    return high << 7 | byte();
}

std::int32_t Reader::value() {
    std::uint32_t v = 0;
    for (int i = 0; i < 5; ++i) v = v << 7 | std::uint32_t(byte());
    return std::int32_t(v);
}

QByteArray Reader::name() {
    if (rest.size() < 8) {
        rest = {};
        good = false;
        return {};
    }
    const QByteArray v = rest.first(8).toByteArray();
    rest = rest.sliced(8);
    return v;
}

Address Reader::address() {
    const int element = word();
    const int parameter = word();
    return {element, parameter, word()};
}

QByteArray pack(QByteArrayView eightBit) {
    QByteArray out;
    for (qsizetype at = 0; at < eightBit.size(); at += 7) {
        const QByteArrayView group = eightBit.sliced(at, std::min<qsizetype>(7, eightBit.size() - at));
        int tops = 0;
        for (qsizetype i = 0; i < group.size(); ++i) tops |= (group[i] & 0x80) >> (i + 1);
        out.append(char(tops));
        for (const char c : group) out.append(char(c & 0x7F));
    }
    return out;
}

QByteArray unpack(QByteArrayView sevenBit) {
    QByteArray out;
    for (qsizetype i = 0; i < sevenBit.size(); ++i) {
        const qsizetype inGroup = i % 8;
        if (inGroup == 0) continue;
        const int tops = sevenBit[i - inGroup];
        out.append(char((tops << inGroup & 0x80) | sevenBit[i]));
    }
    return out;
}

int checksum(QByteArrayView bytes) {
    int sum = 0;
    for (const char c : bytes) sum += std::uint8_t(c);
    return -sum & 0x7F;
}

Class kindOf(QByteArrayView message) { return Class(message.size() > 2 ? message[2] & 0x70 : 0); }

std::optional<Record> askedRecord(QByteArrayView message) {
    if (kindOf(message) != DumpRequest) return std::nullopt;
    Reader rest(message.sliced(5));
    const int type = rest.byte();
    return Record{char(type), rest.word()};
}

bool asksForMix(QByteArrayView message) { return askedRecord(message) == WholeMix; }

std::optional<Address> askedValue(QByteArrayView message) {
    if (kindOf(message) != Request || message[5] != 0x01) return std::nullopt;
    return Reader(message.sliced(6)).address();
}

std::optional<Packet> packetIn(QByteArrayView message) {
    if (message.size() < 12 || kindOf(message) != Dump) return std::nullopt;
    Reader rest(message.sliced(7));
    Packet packet;
    packet.record.type = char(rest.byte());
    packet.record.number = rest.word();
    packet.last = rest.byte();
    packet.index = rest.byte();
    return packet;
}

bool isPacketOf(const Record& record, QByteArrayView message) {
    const std::optional<Packet> packet = packetIn(message);
    return packet && packet->record == record;
}

QByteArray alive(Device device) { return Writer(Change, device).byte(0x7F).end(); }

QByteArray parameterChange(Device device, const Address& a, std::int32_t value) {
    return Writer(Change, device).byte(0x01).address(a).value(value).end();
}

Writer command(Device device, QByteArrayView name, QByteArrayView block) {
    Writer w(Change, device);
    w.byte(0x00).name(name).name(block);
    return w;
}

QByteArray dumpPacket(Device device, int type, int block, int last, int index, QByteArrayView data) {
    const QByteArray packed = pack(data);
    QByteArray counted;
    counted.append(char(Model)).append(char(type));
    counted.append(char(block >> 7 & 0x7F)).append(char(block & 0x7F));
    counted.append(char(last & 0x7F)).append(char(index & 0x7F)).append(packed);
    return Writer(Dump, device).word(int(counted.size())).bytes(counted).byte(checksum(counted)).end();
}

QList<QByteArray> dump(Device device, int type, int block, QByteArrayView data) {
    QList<QByteArray> packets;
    const int last = int((data.size() + MostBytesOfPacket - 1) / MostBytesOfPacket) - 1;
    for (int i = 0; i <= last; ++i) {
        const qsizetype from = qsizetype(i) * MostBytesOfPacket;
        const qsizetype size = std::min<qsizetype>(MostBytesOfPacket, data.size() - from);
        packets.append(dumpPacket(device, type, block, last, i, data.sliced(from, size)));
    }
    return packets;
}

} // namespace wire
