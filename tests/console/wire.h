#pragma once

#include <QByteArray>
#include <QByteArrayView>

#include <compare>
#include <cstdint>
#include <optional>

// The console's side of the wire. Nothing here is shared with the editor, so that neither can hide a mistake
// of the other.
namespace wire {

inline constexpr std::uint8_t Maker = 0x7D;
inline constexpr std::uint8_t Family = 0x3E;
inline constexpr std::uint8_t Model = 0x11;

// The high half of a message's third byte; the low half is the device number.
enum Class : std::uint8_t { Dump = 0x00, Change = 0x10, DumpRequest = 0x20, Request = 0x30 };

// Whose message it is: all bear the device's number and its maker's byte.
struct Device {
    Device(int number, std::uint8_t maker = Maker)
        : number(number)
        , maker(maker) {}
    int number;
    std::uint8_t maker;
};

struct Address {
    int element = 0;
    int parameter = 0;
    int channel = 0;
    auto operator<=>(const Address&) const = default;
};

class Writer {
public:
    // For classes other than Dump this writes the model byte as well.
    Writer(Class kind, Device device);

    Writer& byte(int v);
    Writer& word(int v);            // 14 bits
    Writer& value(std::int32_t v);  // a parameter's value
    Writer& result(std::int32_t v); // an answer's code: the same five bytes, but with the sign carried on
    Writer& name(QByteArrayView v); // 8 characters
    Writer& address(const Address& a);
    Writer& bytes(QByteArrayView v);
    QByteArray end();

private:
    QByteArray message;
};

// Reads never leave the message. After a read past its end everything returns 0 and ok() is false.
class Reader {
public:
    explicit Reader(QByteArrayView v)
        : rest(v) {}

    int byte();
    int word();
    std::int32_t value();
    QByteArray name();
    Address address();
    bool ok() const { return good; }
    bool atEnd() const { return good && rest.isEmpty(); }
    QByteArrayView remaining() const { return rest; }

private:
    QByteArrayView rest;
    bool good = true;
};

QByteArray pack(QByteArrayView eightBit);
QByteArray unpack(QByteArrayView sevenBit);
int checksum(QByteArrayView bytes);

// What a message is about, for those who watch the cable.
Class kindOf(QByteArrayView message);
struct Record {
    char type = 0;
    int number = 0;
    bool operator==(const Record&) const = default;
    bool isScene() const { return type == 'M' && number < 0x200; }
};
inline constexpr Record WholeMix{'M', 0x200};
std::optional<Record> askedRecord(QByteArrayView message);
bool asksForMix(QByteArrayView message);
std::optional<Address> askedValue(QByteArrayView message);
// A record comes as one packet or several.
struct Packet {
    Record record;
    int last = 0, index = 0;
};
std::optional<Packet> packetIn(QByteArrayView message);
bool isPacketOf(const Record& record, QByteArrayView message);

QByteArray alive(Device device);
QByteArray parameterChange(Device device, const Address& a, std::int32_t value);
// A command or answer; operands follow by the writer.
Writer command(Device device, QByteArrayView name, QByteArrayView block);
QByteArray dumpPacket(Device device, int type, int block, int last, int index, QByteArrayView data);

// A block as the editor expects it: cut into packets.
inline constexpr int MostBytesOfPacket = 3556;
QList<QByteArray> dump(Device device, int type, int block, QByteArrayView data);

} // namespace wire
