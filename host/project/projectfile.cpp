#include "host/project/projectfile.h"

#include "platform/savefile.h"

#include <QFile>
#include <QtEndian>

#include <algorithm>
#include <array>

// The file: 8 bytes of signature, the version, then for each plug-in its class id (16 bytes), the length, the
// CRC-32 and the bytes. All numbers have 32 bits, big-endian.

namespace {

constexpr QByteArrayView Signature("TALVO2\r\n");
constexpr quint32 Version = 1;
constexpr qsizetype PartHeader = 16 + 4 + 4;
constexpr qint64 LargestFile = 256 * 1024 * 1024;

constexpr auto CrcTable = [] {
    std::array<quint32, 256> table{};
    for (quint32 i = 0; i < 256; ++i) {
        quint32 c = i;
        for (int bit = 0; bit < 8; ++bit) c = c & 1 ? 0xEDB88320u ^ c >> 1 : c >> 1;
        table[i] = c;
    }
    return table;
}();

quint32 crc32(QByteArrayView bytes) {
    quint32 c = ~0u;
    for (const char b : bytes) c = CrcTable[(c ^ quint8(b)) & 0xFF] ^ c >> 8;
    return ~c;
}

void putNumber(QByteArray& out, quint32 v) {
    char bytes[4];
    qToBigEndian(v, bytes);
    out.append(bytes, sizeof bytes);
}

// The front of the rest; callers have checked that it is there.
QByteArrayView take(QByteArrayView& rest, qsizetype size) {
    const QByteArrayView front = rest.first(size);
    rest = rest.sliced(size);
    return front;
}

quint32 takeNumber(QByteArrayView& rest) { return qFromBigEndian<quint32>(take(rest, 4).data()); }

} // namespace

QByteArray ProjectFile::part(const QUuid& plugin) const {
    const auto found = std::ranges::find(parts, plugin, &Part::plugin);
    return found == parts.end() ? QByteArray() : found->data;
}

void ProjectFile::setPart(const QUuid& plugin, const QByteArray& data) {
    const auto found = std::ranges::find(parts, plugin, &Part::plugin);
    if (found == parts.end())
        parts.push_back({plugin, data});
    else
        found->data = data;
}

QByteArray ProjectFile::encode() const {
    QByteArray out = Signature.toByteArray();
    putNumber(out, Version);
    for (const Part& part : parts) {
        out += part.plugin.toRfc4122();
        putNumber(out, quint32(part.data.size()));
        putNumber(out, crc32(part.data));
        out += part.data;
    }
    return out;
}

std::optional<ProjectFile> ProjectFile::decode(QByteArrayView rest) {
    if (rest.size() < Signature.size() + 4 || take(rest, Signature.size()) != Signature ||
        takeNumber(rest) != Version)
        return std::nullopt;
    ProjectFile file;
    while (!rest.isEmpty()) {
        if (rest.size() < PartHeader) return std::nullopt;
        const QUuid plugin = QUuid::fromRfc4122(take(rest, 16));
        const quint32 size = takeNumber(rest);
        const quint32 sum = takeNumber(rest);
        if (size > quint64(rest.size())) return std::nullopt;
        const QByteArrayView data = take(rest, size);
        if (crc32(data) != sum) return std::nullopt;
        file.parts.push_back({plugin, data.toByteArray()});
    }
    return file;
}

std::optional<ProjectFile> ProjectFile::read(const QString& path, QString* error) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        *error = QString("Can't open %1: %2").arg(path, file.errorString());
        return std::nullopt;
    }
    // Asked before reading, since anything may be given as a project.
    auto project = file.size() <= LargestFile ? decode(file.read(file.size())) : std::nullopt;
    if (!project) *error = QString("%1 is damaged or no project of this program").arg(path);
    return project;
}

bool ProjectFile::write(const QString& path, QString* error) const {
    QSaveFile file(path);
    const QByteArray bytes = encode();
    if (file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && commitWhole(file))
        return true;
    *error = QString("Can't save %1: %2").arg(path, whyNotSaved(file));
    return false;
}
