#pragma once

#include "console/link/protocol/framing.h"

#include <optional>

// The messages that keep editor and console in step while both run.

// A channel number that stands for every channel of the element.
inline constexpr int kEveryChannel = 126;

SysExMessage parameterChange(int device, int element, int parameter, int channel, std::uint32_t value);
SysExMessage parameterRequest(int device, int element, int parameter, int channel);
SysExMessage bulkRequest(int device, char dataType, int blockNumber);
// A record travels in packets of at most so many bytes.
inline constexpr int kPacketSize = 3556;
inline constexpr int kMostPackets = 127;
constexpr int packetsOf(std::span<const std::byte> record) {
    return int((record.size() + kPacketSize - 1) / kPacketSize);
}
SysExMessage bulkPacket(int device, char dataType, int blockNumber, std::span<const std::byte> record,
                        int packet);
// Asks for the levels of a group of meters, for a while.
SysExMessage meterRequest(int device, int group, int point, int count);
SysExMessage meterStop(int device);
SysExMessage timeCodeRequest(int device, bool on);

// What arrived from the console. The body starts behind the byte that tells the topic and ends with F7; that
// of a bulk dump starts with its byte count.
struct IncomingMessage {
    enum class Kind { Foreign, Alive, Parameter, Command, Meter, TimeCode, BulkDump };

    Kind kind = Kind::Foreign;
    std::span<const std::uint8_t> body;
};

// Takes a whole message without its F0. Messages of other devices and makers are Foreign, and so is whatever
// doesn't end with F7.
IncomingMessage readIncoming(std::span<const std::uint8_t> message, int device, std::uint8_t maker);
// A console says by itself that it is alive, whichever it is.
struct SignOfLife {
    int device = 0;
    std::uint8_t maker = 0;
};
std::optional<SignOfLife> readSignOfLife(std::span<const std::uint8_t> message);

struct ReceivedChange {
    int element = 0;
    int parameter = 0;
    int channel = 0;
    std::span<const std::uint8_t> values; // 5 bytes each: one value, or one for every channel

    int valueCount() const { return int(values.size() / 5); }
    std::int32_t value(int index) const;
};

std::optional<ReceivedChange> readParameterChange(std::span<const std::uint8_t> body);

struct MeterData {
    int group = 0;
    int point = 0;        // kAllPoints for all of the group
    int firstChannel = 0; // kAllPoints counts as 0
    std::span<const std::uint8_t> values;

    static constexpr int kAllPoints = 0x7F;
};

std::optional<MeterData> readMeterData(std::span<const std::uint8_t> body);
