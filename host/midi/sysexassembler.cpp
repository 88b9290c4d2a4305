#include "host/midi/sysexassembler.h"

void SysExAssembler::feed(QByteArrayView bytes) {
    constexpr quint8 Start = 0xF0, End = 0xF7, FirstRealTime = 0xF8;
    for (const char c : bytes) {
        const auto byte = quint8(c);
        if (byte >= FirstRealTime) continue;
        if (byte == Start) {
            message = QByteArray(1, c);
        } else if (message.isEmpty()) {
            continue;
        } else if (byte < 0x80 || byte == End) {
            message.append(c);
            if (byte == End)
                deliver(std::exchange(message, {}));
            else if (message.size() >= LongestMessage)
                message.clear();
        } else {
            message.clear(); // another status byte ends the message without its end
        }
    }
}
