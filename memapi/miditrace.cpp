#include "memapi/miditrace.h"

#include "schema/parameters.h"

#include <QByteArray>
#include <QLoggingCategory>

namespace {

Q_LOGGING_CATEGORY(midi, "talvo.midi", QtWarningMsg)

// Of a message without its first byte. The head of a value or record tells which one it is.
bool holdsPassword(std::span<const std::uint8_t> message) {
    constexpr int record = 0x00, value = 0x10, parameter = 0x01, ofUsers = 's';
    const int kind = message[1] & 0xF0;
    if (kind == record) return message[6] == ofUsers;
    const int element = message[5] << 7 | message[6];
    return kind == value && message[4] == parameter &&
           (element == kBackupOperationLock ||
            (element >= kUK_Password_Admin && element <= kUK_Password_Create));
}

} // namespace

void traceMidi(char direction, std::span<const std::uint8_t> message) {
    if (!midi().isDebugEnabled()) return;
    if (!message.empty() && message.front() == 0xF0) message = message.subspan(1);
    constexpr std::size_t head = 11;
    const bool isHidden = message.size() > head && holdsPassword(message);
    const auto shown = isHidden ? message.first(head) : message;
    const QByteArray bytes(reinterpret_cast<const char*>(shown.data()), qsizetype(shown.size()));
    qCDebug(midi, "%c f0 %s%s", direction, bytes.toHex(' ').constData(), isHidden ? " ..." : "");
}
