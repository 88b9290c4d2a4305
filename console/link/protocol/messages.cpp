#include "console/link/protocol/messages.h"

#include "memapi/consolemaker.h"

#include <algorithm>

namespace {

// Up to the byte that says what the message is about: a topic, or the data type of a block.
template <class Subject> SysExMessage begin(MessageClass kind, int device, Subject subject) {
    SysExMessage message;
    putSysExHeader(message, kind, device);
    message.append(kConsoleModel);
    message.append(std::uint8_t(subject));
    return message;
}

SysExMessage end(SysExMessage message, std::initializer_list<int> lastBytes = {}) {
    for (int byte : lastBytes) message.append(std::uint8_t(byte));
    message.append(kSysExEnd);
    return message;
}

// The bytes up to the closing F7, when all of them may stand inside a message.
std::optional<std::span<const std::uint8_t>> dataUpToEnd(SysExReader& reader) {
    const auto rest = reader.remaining();
    if (rest.empty()) return std::nullopt;
    reader.skip(rest.size() - 1);
    if (!reader.finish()) return std::nullopt;
    return rest.first(rest.size() - 1);
}

} // namespace

SysExMessage parameterChange(int device, int element, int parameter, int channel, std::uint32_t value) {
    SysExMessage message = begin(MessageClass::Data, device, MessageTopic::Parameter);
    putAddress14(message, element, parameter, channel);
    putValue32(message, value);
    return end(std::move(message));
}

SysExMessage parameterRequest(int device, int element, int parameter, int channel) {
    SysExMessage message = begin(MessageClass::Request, device, MessageTopic::Parameter);
    putAddress14(message, element, parameter, channel);
    return end(std::move(message));
}

SysExMessage bulkRequest(int device, char dataType, int blockNumber) {
    SysExMessage message = begin(MessageClass::BulkRequest, device, dataType);
    putWord14(message, blockNumber);
    return end(std::move(message));
}

SysExMessage bulkPacket(int device, char dataType, int blockNumber, std::span<const std::byte> record,
                        int packet) {
    const auto rest = record.subspan(std::size_t(packet) * kPacketSize);
    const auto data = rest.first(std::min<std::size_t>(rest.size(), kPacketSize));
    constexpr int countedHead = 6; // from the model byte to the packet's number
    const std::span source(reinterpret_cast<const std::uint8_t*>(data.data()), data.size());
    const int counted = countedHead + int(packedSize(source.size()));
    SysExMessage message;
    message.reserve(counted + 8);
    putSysExHeader(message, MessageClass::BulkDump, device);
    putWord14(message, counted);
    const qsizetype first = message.size();
    message.append(kConsoleModel);
    message.append(std::uint8_t(dataType));
    putWord14(message, blockNumber);
    message.append(std::uint8_t(packetsOf(record) - 1));
    message.append(std::uint8_t(packet));
    message.resize(first + counted);
    pack8to7(source, message.data() + first + countedHead);
    message.append(sysExChecksum({message.constData() + first, std::size_t(counted)}));
    return end(std::move(message));
}

SysExMessage meterRequest(int device, int group, int point, int count) {
    return end(begin(MessageClass::Request, device, MessageTopic::Meter),
               {group, point, count >> 8, 0, count & 0xFF});
}

SysExMessage meterStop(int device) {
    return end(begin(MessageClass::Request, device, MessageTopic::Meter), {0x7F, 0, 0, 0, 0});
}

SysExMessage timeCodeRequest(int device, bool on) {
    return end(begin(MessageClass::Request, device, MessageTopic::TimeCode), {on ? 0 : 0x7F});
}

std::optional<SignOfLife> readSignOfLife(std::span<const std::uint8_t> message) {
    constexpr int devices = 16;
    if (message.size() < 2 || !isMaker(message[0])) return {};
    const SignOfLife sign{message[1] % devices, message[0]};
    if (readIncoming(message, sign.device, sign.maker).kind != IncomingMessage::Kind::Alive) return {};
    return sign;
}

IncomingMessage readIncoming(std::span<const std::uint8_t> message, int device, std::uint8_t maker) {
    using Kind = IncomingMessage::Kind;
    if (message.size() < 6 || message.back() != kSysExEnd) return {};
    if (message[0] != maker || message[2] != kConsoleFamily) return {};
    if (message[1] == (int(MessageClass::BulkDump) | device)) return {Kind::BulkDump, message.subspan(3)};
    if (message[1] != (int(MessageClass::Data) | device) || message[3] != kConsoleModel) return {};

    const auto body = message.subspan(5);
    switch (MessageTopic(message[4])) {
    case MessageTopic::Alive:
        return {body.size() == 1 ? Kind::Alive : Kind::Foreign, body};
    case MessageTopic::Parameter:
        return {Kind::Parameter, body};
    case MessageTopic::Command:
        return {Kind::Command, body};
    case MessageTopic::Meter:
        return {Kind::Meter, body};
    case MessageTopic::TimeCode:
        return {Kind::TimeCode, body};
    }
    return {};
}

std::int32_t ReceivedChange::value(int index) const {
    return SysExReader(values.subspan(std::size_t(index) * 5, 5)).value32();
}

std::optional<ReceivedChange> readParameterChange(std::span<const std::uint8_t> body) {
    SysExReader reader(body);
    ReceivedChange change;
    change.element = reader.word14();
    change.parameter = reader.word14();
    change.channel = reader.word14();
    const auto values = dataUpToEnd(reader);
    if (!values || values->empty() || values->size() % 5 != 0) return std::nullopt;
    change.values = *values;
    return change;
}

std::optional<MeterData> readMeterData(std::span<const std::uint8_t> body) {
    SysExReader reader(body);
    MeterData data;
    data.group = reader.byte();
    data.point = reader.byte();
    data.firstChannel = reader.byte();
    const auto values = dataUpToEnd(reader);
    if (!values) return std::nullopt;
    data.values = *values;
    return data;
}
